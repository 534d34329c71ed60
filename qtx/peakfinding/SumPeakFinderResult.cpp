/*
 * Handles a peak list as parallel columns. Nearly every operation visits the columns through
 * PeakValues::ForEach or All, where each value knows its column and its flag, so that a row stays
 * one peak across all of them. Sorting derives one order of rows from the key column and applies
 * it to every column that is present. Flags and columns are separate state: several methods change
 * one without the other, so callers that fill columns have to set the flags too.
 */
#include "qtx/peakfinding/SumPeakFinderResult.h"

#include <algorithm>
#include <limits>

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// The keys to sort by; a peak without the value has NaN.
std::vector<double> KeysOf(const CSumPeakFinderResult& peaks, const PeakValue<double>& key) {
  // This is a copy, so replacing the markers leaves the list itself alone. Otherwise a marker such
  // as -1 would be ordered like a measured value.
  std::vector<double> keys = key.Column(peaks);
  for (double& number : keys) {
    if (key.IsMarker(number)) number = kNaN;
  }
  return keys;
}

}  // namespace

CSumPeakFinderResult::CSumPeakFinderResult(const CPeakFinderResult& records) { *this = records; }

CSumPeakFinderResult& CSumPeakFinderResult::operator=(const CPeakFinderResult& records) {
  records.ConvertToSumPeakFinderResult(*this);
  return *this;
}

unsigned int CSumPeakFinderResult::Size() const {
  std::size_t size = 0;
  PeakValues::ForEach([&](const auto& value) {
    if (!value.IsPresent(*this)) return;
    const std::size_t length = value.Column(*this).size();
    // A size of 0 also stands for nothing found yet, so the next column replaces it: lengths 5, 0
    // and 3 give 3, but 5, 3 and 0 give 0.
    size = size == 0 ? length : std::min(size, length);
  });
  return static_cast<unsigned int>(size);
}

void CSumPeakFinderResult::Resize(unsigned int count) {
  // Columns without a flag grow or shrink too, and no flag changes.
  PeakValues::ForEach([&](const auto& value) { value.Column(*this).resize(count); });
}

void CSumPeakFinderResult::Reserve(unsigned int count) {
  PeakValues::ForEach([&](const auto& value) { value.Column(*this).reserve(count); });
}

void CSumPeakFinderResult::Clear() {
  PeakValues::ForEach([&](const auto& value) {
    value.Column(*this).clear();
    value.SetPresent(*this, false);
  });
  NoteUnsorted();
}

bool CSumPeakFinderResult::SortCriteriaAvailable() const {
  const Value* key = SortKey(GetSortCriteria());
  return key != nullptr && key->IsPresent(*this);
}

bool CSumPeakFinderResult::Sort(ENUM_SORTCRITERIA order) {
  // The largest possible count keeps all the rows, which makes this a full sort.
  return KeepFirstRows(order, std::numeric_limits<std::size_t>::max());
}

bool CSumPeakFinderResult::PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) {
  // A count of 0 is refused before anything is touched.
  if (count == 0 || !KeepFirstRows(order, count)) return false;
  // Rows that only columns without a flag have left would come back as peaks without values.
  PeakValues::ForEach([&](const auto& value) {
    auto& column = value.Column(*this);
    if (column.size() > count) column.resize(count);
  });
  return true;
}

bool CSumPeakFinderResult::KeepFirstRows(ENUM_SORTCRITERIA order, std::size_t count) {
  const Value* key = SortKey(order);
  // All checks come before the first change, so a refused sort leaves the list as it was.
  if (key == nullptr || !key->IsPresent(*this)) return false;
  const std::size_t length = key->Column(*this).size();
  // The row numbers come from the key column and are applied to the others, so a present column of
  // another length would be read beyond its end or lose rows.
  const bool isRectangular = PeakValues::All([&](const auto& value) {
    return !value.IsPresent(*this) || value.Column(*this).size() == length;
  });
  if (!isRectangular) return false;

  // The order has to be complete before any column is rearranged, since the key column is among
  // them.
  const std::vector<unsigned int> rows =
      internal::SortedRows(KeysOf(*this, *key), DirectionOf(order), count);
  PeakValues::ForEach([&](const auto& value) {
    if (value.IsPresent(*this)) internal::TakeRows(value.Column(*this), rows);
  });
  SetSorted(true);
  SetSortCriteria(order);
  return true;
}

void CSumPeakFinderResult::OverwritePeakAttributes(unsigned int source, unsigned int destination) {
  if (std::max(source, destination) >= Size()) return;
  PeakValues::ForEach([&](const auto& value) {
    auto& column = value.Column(*this);
    // Size passes over an empty column that a filled one follows, so each column needs its own
    // check as well. With lengths 0 and 3, row 2 is within Size but not in the first column.
    if (value.IsPresent(*this) && std::max(source, destination) < column.size()) {
      column[destination] = column[source];
    }
  });
}

void CSumPeakFinderResult::SetEndPointIntensity(const std::vector<double>* intensities) {
  if (intensities == nullptr) return;
  // Taken once, before the intensity columns are resized and flagged, as these would then count
  // towards the size themselves.
  const std::size_t size = Size();
  const auto readIntensities = [&](const Value& index, const Value& intensity) {
    if (!index.IsPresent(*this)) return;
    const std::vector<double>& indices = index.Column(*this);
    std::vector<double>& heights = intensity.Column(*this);
    heights.resize(size);
    for (std::size_t i = 0; i < std::min(size, indices.size()); ++i) {
      // Where no intensity is found for an index, the row keeps its earlier value, or 0 if the
      // column has just grown.
      if (const double* height = FindIntensity(*intensities, indices[i])) heights[i] = *height;
    }
    intensity.SetPresent(*this, true);
  };
  readIntensities(PeakValues::kStartIdx, PeakValues::kStartIntensity);
  readIntensities(PeakValues::kEndIdx, PeakValues::kEndIntensity);
}

void CSumPeakFinderResult::Get_Peak(unsigned int i, tagPeakFinderResult& peak) const {
  // The bound is the length of DoubleIndex, not Size, because that column decides how many records
  // there are.
  if (i >= m_dDoubleIndex.size()) return;
  CopyRow(*this, i, peak, [](const auto& value, auto number) { return value.IsMarker(number); });
}

void CSumPeakFinderResult::ConvertToPeakFinderResult(CPeakFinderResult& records) const {
  records.Clear();
  // The records come out in the order of the rows, so a sorted list can pass on its criterion.
  if (IsSorted()) {
    records.SetSorted(true);
    records.SetSortCriteria(GetSortCriteria());
  }
  std::vector<tagPeakFinderResult>& peaks = records.GetResultRef();
  peaks.resize(m_dDoubleIndex.size());
  for (std::size_t i = 0; i < peaks.size(); ++i) Get_Peak(static_cast<unsigned int>(i), peaks[i]);
}

// A column that the list doesn't have yet, but that is filled, stays in step.
void CSumPeakFinderResult::KeepRows(const std::vector<unsigned int>& rows) {
  // The length must be read before the loop, since the first column to be cut would change it.
  // With 3 rows, a request for 2, 0 and 5 leaves rows 2 and 0.
  const std::size_t length = Size();
  std::vector<unsigned int> existing = rows;
  std::erase_if(existing, [length](unsigned int row) { return row >= length; });
  PeakValues::ForEach([&](const auto& value) {
    if (value.Column(*this).size() == length) internal::TakeRows(value.Column(*this), existing);
  });
}

void CSumPeakFinderResult::Erase(int first, int last) {
  // A negative start counts as 0. Together with the next check this makes last positive, so the
  // cast below can't wrap around. From -2 to 2 thus removes rows 0 and 1.
  first = std::max(first, 0);
  if (first >= last) return;
  PeakValues::ForEach([&](const auto& value) {
    auto& column = value.Column(*this);
    if (column.size() < static_cast<std::size_t>(last)) return;
    column.erase(column.begin() + first, column.begin() + last);
  });
}

void CSumPeakFinderResult::Push_back(const CSumPeakFinderResult& other) {
  // A vector can't insert a range of its own elements, as growing may move them. The copy has
  // another address, so the call doesn't repeat itself.
  if (&other == this) return Push_back(CSumPeakFinderResult(other));
  PeakValues::ForEach([&](const auto& value) {
    const auto& added = value.Column(other);
    auto& column = value.Column(*this);
    column.insert(column.end(), added.begin(), added.end());
  });
  NoteUnsorted();
}

bool CSumPeakFinderResult::CheckEquivalence(const CSumPeakFinderResult& other, double absMass,
                                            double absIndex, double absIntensity, double relMass,
                                            double relIndex, double relIntensity, double relWidth,
                                            double relArea, double relQuality) const {
  const internal::PeakTolerances tolerances{absMass,  absIndex, absIntensity,
                                            relMass,  relIndex, relIntensity,
                                            relWidth, relArea,  relQuality};
  return PeakValues::All([&](const auto& value) {
    // Both lists must have the value or both lack it; if both lack it, what their columns hold
    // doesn't matter. Otherwise rows are compared in order, and different lengths already count as
    // a difference.
    if (value.IsPresent(*this) != value.IsPresent(other)) return false;
    return !value.IsPresent(*this) ||
           std::ranges::equal(value.Column(*this), value.Column(other), [&](auto a, auto b) {
             return tolerances.Agree(value.quantity, a, b);
           });
  });
}

double CSumPeakFinderResult::GetCell(const Value& value, unsigned int i) const {
  const std::vector<double>& column = value.Column(*this);
  // NaN stands both for a value the list lacks and for a row beyond the column.
  return value.IsPresent(*this) && i < column.size() ? column[i] : kNaN;
}

void CSumPeakFinderResult::SetCell(const Value& value, unsigned int i, double number) {
  std::vector<double>& column = value.Column(*this);
  // The number is written even when the flag is off, and the flag stays off. Rows beyond the end
  // are ignored.
  if (i < column.size()) column[i] = number;
}

void CSumPeakFinderResult::GetCells(const Value& value, std::vector<double>& numbers) const {
  numbers = value.IsPresent(*this) ? value.Column(*this) : std::vector<double>();
}

void CSumPeakFinderResult::SetCells(const Value& value, const std::vector<double>& numbers) {
  std::vector<double>& column = value.Column(*this);
  // Copies only the length both have in common, so the column never grows: of 5 numbers for 3 rows
  // the last 2 are dropped, and 2 numbers leave the third row as it was.
  std::copy_n(numbers.begin(), std::min(numbers.size(), column.size()), column.begin());
}

}  // namespace ZELM::QTX
