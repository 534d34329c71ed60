/*
 * Maps the named accessors for mass, width, intensity, area and signal-to-noise ratio to cell and
 * column operations that a derived list implements, so how the numbers are stored is decided
 * there. Reading a whole column passes through GetColumn(), which turns a lack of memory into an
 * error code. The remaining helpers serve sorting, by translating an order into its key and
 * direction, and the lookup of an intensity at a fractional index.
 */
#include "qtx/peakfinding/internal/CommonPeakList.h"

#include <iterator>
#include <new>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX::internal {

double CommonPeakList::Get_XValue(unsigned int i) const { return GetCell(PeakValues::kMass, i); }
double CommonPeakList::Get_Width(unsigned int i) const { return GetCell(PeakValues::kWidth, i); }
double CommonPeakList::Get_Intensity(unsigned int i) const {
  return GetCell(PeakValues::kIntensity, i);
}
double CommonPeakList::Get_Area(unsigned int i) const { return GetCell(PeakValues::kArea, i); }
double CommonPeakList::Get_SNRatio(unsigned int i) const {
  return GetCell(PeakValues::kSNRatio, i);
}

void CommonPeakList::Set_XValue(unsigned int i, double mass) {
  SetCell(PeakValues::kMass, i, mass);
}
void CommonPeakList::Set_Width(unsigned int i, double width) {
  SetCell(PeakValues::kWidth, i, width);
}
void CommonPeakList::Set_Intensity(unsigned int i, double intensity) {
  SetCell(PeakValues::kIntensity, i, intensity);
}
void CommonPeakList::Set_Area(unsigned int i, double area) { SetCell(PeakValues::kArea, i, area); }
void CommonPeakList::Set_SNRatio(unsigned int i, double ratio) {
  SetCell(PeakValues::kSNRatio, i, ratio);
}

CQTXError::ERRORCODES CommonPeakList::Get_XValues(std::vector<double>& masses) const {
  return GetColumn(PeakValues::kMass, masses);
}
CQTXError::ERRORCODES CommonPeakList::Get_Widths(std::vector<double>& widths) const {
  return GetColumn(PeakValues::kWidth, widths);
}
CQTXError::ERRORCODES CommonPeakList::Get_Intensities(std::vector<double>& intensities) const {
  return GetColumn(PeakValues::kIntensity, intensities);
}
CQTXError::ERRORCODES CommonPeakList::Get_Areas(std::vector<double>& areas) const {
  return GetColumn(PeakValues::kArea, areas);
}
CQTXError::ERRORCODES CommonPeakList::Get_SNRatios(std::vector<double>& ratios) const {
  return GetColumn(PeakValues::kSNRatio, ratios);
}

// Unlike the getters of whole columns, these setters return nothing, so an exception from
// SetCells() goes on to the caller.
void CommonPeakList::Set_XValues(const std::vector<double>& masses) {
  SetCells(PeakValues::kMass, masses);
}
void CommonPeakList::Set_Widths(const std::vector<double>& widths) {
  SetCells(PeakValues::kWidth, widths);
}
void CommonPeakList::Set_Intensities(const std::vector<double>& intensities) {
  SetCells(PeakValues::kIntensity, intensities);
}
void CommonPeakList::Set_Areas(const std::vector<double>& areas) {
  SetCells(PeakValues::kArea, areas);
}
void CommonPeakList::Set_SNRatios(const std::vector<double>& ratios) {
  SetCells(PeakValues::kSNRatio, ratios);
}

// Only std::bad_alloc becomes an error code; other exceptions pass through.
CQTXError::ERRORCODES CommonPeakList::GetColumn(const Value& value,
                                                std::vector<double>& numbers) const {
  try {
    GetCells(value, numbers);
    return CQTXError::QTX_OK;
  } catch (const std::bad_alloc&) {
    return CQTXError::QTX_ALLOC;
  }
}

// Orders come in pairs, descending before ascending, and the pairs follow the sequence of kKeys.
// Order 4 gives 4 / 2 = 2, the intensity, and so does 5. A new order must keep this numbering and
// extend both the table and the upper limit.
const PeakValue<double>* CommonPeakList::SortKey(ENUM_SORTCRITERIA order) {
  static constexpr const Value* kKeys[] = {&PeakValues::kMass,      &PeakValues::kArea,
                                           &PeakValues::kIntensity, &PeakValues::kSNRatio,
                                           &PeakValues::kGoodness,  &PeakValues::kDoubleIndex};
  // The check has to come before the table is read, since a number outside the enumeration would
  // index past its ends.
  const bool isKnown = order >= SORT_MASS_DESC && order <= CPeakOrder::SORT_DOUBLEINDEX_ASC;
  return isKnown ? kKeys[order / 2] : nullptr;
}

// Even orders are descending and odd ones ascending. The range is not checked, so the answer has a
// meaning only where SortKey() finds a key.
internal::SortDirection CommonPeakList::DirectionOf(ENUM_SORTCRITERIA order) {
  return order % 2 == 1 ? internal::SortDirection::kAscending
                        : internal::SortDirection::kDescending;
}

// Restores the state of a new list. The order noted here is just the initial one and says nothing
// about the rows while m_isSorted is false.
void CommonPeakList::NoteUnsorted() {
  m_isSorted = false;
  m_order = SORT_GOODNESS_DESC;
}

// The result points into `intensities`, so it holds only until that vector is changed or
// destroyed. An empty vector gives null for each index.
const double* CommonPeakList::FindIntensity(const std::vector<double>& intensities, double index) {
  const int point = RoundedIndex(index, -1);
  const bool isInside = point >= 0 && point < std::ssize(intensities);
  return isInside ? &intensities[point] : nullptr;
}

}  // namespace ZELM::QTX::internal
