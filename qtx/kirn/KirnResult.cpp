/*
 * Keeps a list of isotope patterns together with the signals and compounds found along with them,
 * and sorts, copies and compares it. Two lists live side by side: the pattern records, on which
 * the cell accessors and the sorting work, and the plain peaks of the base class, which are
 * rebuilt from the records on assignment. Sorting first notes the wanted order, then asks the
 * first record whether it has the key, and only then moves rows. Replacing or appending records
 * withdraws the note that the list is sorted.
 */
#include "qtx/kirn/KirnResult.h"

#include <algorithm>
#include <limits>

#include "qtx/foundation/CompareVectors.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Order = CPeakOrder::ENUM_SORTCRITERIA;

// Stands for a value that a record does not have; as a sort key it puts the row at the end.
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

bool IsByIndex(Order order) {
  return order == Order::SORT_DOUBLEINDEX_DESC || order == Order::SORT_DOUBLEINDEX_ASC;
}
bool IsByArea(Order order) {
  return order == Order::SORT_AREA_DESC || order == Order::SORT_AREA_ASC;
}
bool IsByGoodness(Order order) {
  return order == Order::SORT_GOODNESS_DESC || order == Order::SORT_GOODNESS_ASC;
}

std::vector<double> ValuesOf(const std::vector<double>* vector) {
  return vector != nullptr ? *vector : std::vector<double>();
}

}  // namespace

CPeakFinderResult::CPeakFinderResult(const CKirnResult& patterns) { *this = patterns; }

// The area comes from the fitted pattern and the index from IndexIso. The call of Clear names its
// class because the function is virtual: for a CKirnResult as the target, the override would empty
// the pattern records instead of the plain peaks.
CPeakFinderResult& CPeakFinderResult::operator=(const CKirnResult& patterns) {
  CPeakFinderResult::Clear();
  GetResultRef().reserve(patterns.Size());
  for (const tagKirnFinderResult& pattern : patterns.GetResultRef()) {
    tagPeakFinderResult& peak = GetResultRef().emplace_back();
    peak.Set_PeakIndex(pattern.IndexIso);
    peak.Set_Mass(pattern.m_dMass);
    peak.Set_Intensity(pattern.m_dIntensity);
    peak.Set_SNRatio(pattern.m_dSNRatio);
    peak.Set_Width(pattern.m_dWidth);
    peak.Set_Goodness(pattern.m_dGoodness);
    peak.Set_Area(pattern.AreaPattern);
  }
  return *this;
}

CKirnResult& CKirnResult::operator=(const CKirnResult& other) {
  if (&other == this) return *this;
  // Picks the assignment from a CKirnResult, which rebuilds the plain peaks from the records of
  // the other list. It takes over no order, so the order is copied afterwards.
  CPeakFinderResult::operator=(other);
  SetSorted(other.IsSorted());
  SetSortCriteria(other.GetSortCriteria());
  m_vPeaks = other.m_vPeaks;
  m_vDeconvolutionResults = other.m_vDeconvolutionResults;
  m_bDeconvolutionResultsSet = other.m_bDeconvolutionResultsSet;
  m_NewCalibrator = other.m_NewCalibrator;
  SetResult(&other.m_vAbInitioBaseline, &other.m_vAverageDeviations, &other.m_vSimPeaks);
  return *this;
}

void CKirnResult::SetResult(const std::vector<tagKirnFinderResult>& peaks) {
  NoteUnsorted();
  m_vPeaks = peaks;
}

void CKirnResult::push_back_PeakItem(const tagKirnFinderResult& peak) {
  m_vPeaks.push_back(peak);
  SetSorted(false);
}

void CKirnResult::Clear() {
  m_vPeaks.clear();
  SetResult(nullptr, nullptr, nullptr);
  NoteUnsorted();
}

void CKirnResult::InvalidateResult() {
  for (tagKirnFinderResult& peak : m_vPeaks) peak.Invalidate();
  NoteUnsorted();
}

// A position past the end is ignored. The noted order stays as it is, even if the copied record no
// longer fits its neighbours.
void CKirnResult::OverwritePeakAttributes(unsigned int source, unsigned int destination) {
  if (source < Size() && destination < Size()) m_vPeaks[destination] = m_vPeaks[source];
}

bool CKirnResult::SortCriteriaAvailable() const {
  const Value* key = SortKey(GetSortCriteria());
  if (key == nullptr || m_vPeaks.empty()) return false;
  // Sorting by index reads IndexIso, so the flag of that field decides here and not the one behind
  // the key.
  return IsByIndex(GetSortCriteria()) ? m_vPeaks.front().m_bIndexIso : key->IsSet(m_vPeaks.front());
}

bool CKirnResult::Sort(ENUM_SORTCRITERIA order) { return PartialSortResize(order, Size()); }

bool CKirnResult::PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) {
  if (m_vPeaks.empty()) return true;
  // The order must be noted before the check, which reads it back. It therefore stays noted when
  // the answer is false, while the records keep their places. An empty list returns earlier and
  // notes nothing.
  SetSortCriteria(order);
  if (!SortCriteriaAvailable()) return false;

  std::vector<double> keys, areas;  // the areas break the ties of the goodness
  for (unsigned int row = 0; row < Size(); ++row) {
    const tagKirnFinderResult& peak = m_vPeaks[row];
    // Index and area are read from the fields of the pattern, as the general key stands for other
    // fields. A missing value becomes NaN: the masses 300, none, 100, NaN, 200 sort upwards to
    // 100, 200, 300, none, NaN.
    keys.push_back(IsByIndex(order)  ? (peak.m_bIndexIso ? peak.IndexIso : kNaN)
                   : IsByArea(order) ? (peak.m_bAreaPattern ? peak.AreaPattern : kNaN)
                                     : GetCell(*SortKey(order), row));
    if (IsByGoodness(order)) areas.push_back(peak.AreaPattern);
  }

  TakeRows(m_vPeaks, SortedRows(keys, DirectionOf(order), count, areas));
  SetSorted(true);
  return true;
}

void CKirnResult::SetResult(const std::vector<double>* baseline,
                            const std::vector<double>* averageDeviations,
                            const std::vector<double>* simPeaks) {
  m_vAbInitioBaseline = ValuesOf(baseline);
  m_vAverageDeviations = ValuesOf(averageDeviations);
  SetResultSimPeaks(simPeaks);
}

void CKirnResult::SetResultSimPeaks(const std::vector<double>* simPeaks) {
  m_vSimPeaks = ValuesOf(simPeaks);
}

// An empty list counts as set too; the getter then empties the vector of its caller.
void CKirnResult::SetDeconvolutionResults(const std::vector<CKirnDeconvolutionResults>& compounds) {
  m_vDeconvolutionResults = compounds;
  m_bDeconvolutionResultsSet = true;
}

bool CKirnResult::GetDeconvolutionResults(std::vector<CKirnDeconvolutionResults>& compounds) const {
  if (m_bDeconvolutionResultsSet) compounds = m_vDeconvolutionResults;
  return m_bDeconvolutionResultsSet;
}

bool CKirnResult::CheckEquivalence(const CKirnResult& other, double absMass, double absIndex,
                                   double absIntensity, double relMass, double relIndex,
                                   double relIntensity, double relWidth, double relArea,
                                   double relQuality) const {
  const auto agree = [&](const auto& a, const auto& b) {
    return a.CheckEquivalence(b, absMass, absIndex, absIntensity, relMass, relIndex, relIntensity,
                              relWidth, relArea, relQuality);
  };
  // The comparison is one-sided: an empty signal here agrees with any signal there, but not the
  // other way round. Lengths are compared first, so the element-wise checks get vectors of equal
  // size.
  const auto signalsAgree = [&](const std::vector<double>& a, const std::vector<double>& b) {
    using Compare = CCompareVectors<double>;
    if (a.empty()) return true;
    return a.size() == b.size() &&
           (!(absIntensity > 0.0) || Compare(absIntensity).CheckAbsVectorIdentity(a, b)) &&
           (!(relIntensity > 0.0) || Compare(relIntensity).CheckMeanRelativeVectorIdentity(a, b));
  };
  // Records are compared pair by pair in their present places, so the same patterns in another
  // order do not agree.
  return std::ranges::equal(m_vPeaks, other.m_vPeaks, agree) &&
         std::ranges::equal(m_vDeconvolutionResults, other.m_vDeconvolutionResults, agree) &&
         signalsAgree(m_vAbInitioBaseline, other.m_vAbInitioBaseline) &&
         signalsAgree(m_vAverageDeviations, other.m_vAverageDeviations) &&
         signalsAgree(m_vSimPeaks, other.m_vSimPeaks) && IsSorted() == other.IsSorted() &&
         GetSortCriteria() == other.GetSortCriteria();
}

double CKirnResult::GetCell(const Value& value, unsigned int i) const {
  return i < Size() && value.IsSet(m_vPeaks[i]) ? value.Get(m_vPeaks[i]) : kNaN;
}

void CKirnResult::SetCell(const Value& value, unsigned int i, double number) {
  if (i < Size()) value.Set(m_vPeaks[i], number);
}

// The first record decides for the whole column: without the value there, the answer is an empty
// vector. Later records without it give what their field holds, where GetCell would give NaN.
void CKirnResult::GetCells(const Value& value, std::vector<double>& numbers) const {
  const bool isKnown = !m_vPeaks.empty() && value.IsSet(m_vPeaks.front());
  numbers.resize(isKnown ? Size() : 0);
  for (std::size_t i = 0; i < numbers.size(); ++i) numbers[i] = value.Get(m_vPeaks[i]);
}

// The shorter side sets the limit: spare numbers are dropped, and spare records keep their values.
void CKirnResult::SetCells(const Value& value, const std::vector<double>& numbers) {
  for (std::size_t i = 0; i < numbers.size() && i < Size(); ++i) {
    value.Replace(m_vPeaks[i], numbers[i]);
  }
}

}  // namespace ZELM::QTX
