/*
 * Sorts, averages and prints the peaks and events of a result. Sorting turns the number of a
 * criterion into an entry of kSortKeys and a direction, and marks the peaks as sorted once that
 * has worked. Averaging walks kValues, the table of the peak's fields, so that each field follows
 * the same rule. Replacing or clearing the peaks also resets the sort state through ForgetOrder.
 */
#include "qtx/chromatography/ChromPeakFinderResult.h"

#include <numeric>
#include <ostream>
#include <type_traits>

#include "qtx/chromatography/internal/ChromPeakValues.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;
using namespace chrom_peak;

namespace {

// The criteria come in pairs, descending and ascending.
constexpr const ChromPeakValue<>* kSortKeys[] = {&kRetTime, &kArea, &kIntensity, &kSNRatio};

// Whether the peaks tell a noise, as their heights over their signal-to-noise ratios.
bool HaveNoise(const std::vector<Peak>& peaks) {
  // Ratios of 0 are left out of the sum, as they would divide by zero. Heights 10 and 30 with
  // ratios 0 and 4 give 0 + 7.5, which counts as a noise.
  double noise = 0.0;
  for (const Peak& peak : peaks) {
    if (!peak.Has_Intensity()) return false;
    if (peak.Get_SNRatio() != 0.0) noise += peak.Get_Intensity() / peak.Get_SNRatio();
  }
  return noise != 0.0;
}

template <class Row>
void WriteTable(std::ostream& out, const std::vector<Row>& rows, bool withoutNames) {
  // The names come from a row, so an empty table has no line of names either.
  if (!withoutNames && !rows.empty()) rows.front().GetNamesAsOstream(out);
  for (const Row& row : rows) row.GetAsOstream(out);
}

}  // namespace

const CDetectionEvent& CChromPeakFinderResult::Get_LastEvent() const {
  // Static, because the caller gets a reference that must outlive the call.
  static constexpr CDetectionEvent kNoEvent;
  return m_events.empty() ? kNoEvent : m_events.back();
}

void CChromPeakFinderResult::SetResult(const std::vector<Peak>& peaks) {
  m_peaks = peaks;
  ForgetOrder();
}

void CChromPeakFinderResult::ClearResult() {
  // Clearing a vector keeps its capacity, so a result that is filled again can reuse the memory.
  m_peaks.clear();
  m_events.clear();
  ForgetOrder();
}

void CChromPeakFinderResult::ForgetOrder() {
  m_isSorted = false;
  m_criterion = CChromPeakFinderParameter::SORT_RETTIME_ASC;
}

bool CChromPeakFinderResult::SortCriteriaAvailable() const {
  // The sign needs its own test: -1 / 2 is 0 in C++, which would pass as the first key.
  return m_criterion >= 0 && m_criterion / 2 < std::ssize(kSortKeys) &&
         kSortKeys[m_criterion / 2]->HasCells(m_peaks);
}

bool CChromPeakFinderResult::Sort(ENUM_SORTCRITERIA criterion) {
  return PartialSortResize(criterion, GetCount());
}

bool CChromPeakFinderResult::PartialSortResize(ENUM_SORTCRITERIA criterion, unsigned int count) {
  // Nothing to sort counts as success, whatever the criterion, and leaves the stored one alone.
  if (m_peaks.empty()) return true;
  m_criterion = criterion;
  // The check reads the member, so the criterion has to be stored before it.
  if (!SortCriteriaAvailable()) return false;
  SortRecords(m_peaks, *kSortKeys[criterion / 2],
              criterion % 2 == 0 ? SortDirection::kDescending : SortDirection::kAscending, count);
  m_isSorted = true;
  return true;
}

Peak CChromPeakFinderResult::Average(const std::vector<double>& weights) const {
  Peak average;
  if (m_peaks.empty()) return average;
  // Weights that do not match the number of peaks are ignored, and the plain average is taken.
  const bool isWeighted = weights.size() == m_peaks.size();
  double total = isWeighted ? std::accumulate(weights.begin(), weights.end(), 0.0) : GetCount();
  // Weights that cancel out are summed without a division: 2 and -2 on the times 1 and 3 give -4.
  if (total == 0.0) total = 1.0;

  ForEachField(kValues, [&]<class T>(const ChromPeakValue<T>& value) {
    double sum = 0.0;
    for (std::size_t i = 0; i < m_peaks.size(); ++i) {
      // Leaves only this field unset; the walk goes on with the next one.
      if (!value.IsSet(m_peaks[i])) return;
      sum += (isWeighted ? weights[i] : 1.0) * value.Get(m_peaks[i]);
    }
    if (isWeighted || value.combined == Combined::kMean) sum /= total;
    if constexpr (std::is_integral_v<T>) {
      // Adding a half makes the conversion round: indices 0 and 1 have the mean 0.5 and give 1.
      // Sums out of range, such as negative ones, end at the limit of the type.
      value.Set(average, SaturatingCast<T>(sum + 0.5));
    } else {
      value.Set(average, sum);
    }
  });
  // Comes after the walk, which may have set a ratio from peaks that tell no noise.
  if (!HaveNoise(m_peaks)) kSNRatio.Clear(average);
  return average;
}

void CChromPeakFinderResult::GetAsOstream(std::ostream& out, bool withoutNames) const {
  out << "Events:" << std::endl;
  GetEventsAsOstream(out, withoutNames);
  out << "PeakList:" << std::endl;
  GetPeaksAsOstream(out, withoutNames);
}

void CChromPeakFinderResult::GetEventsAsOstream(std::ostream& out, bool withoutNames) const {
  WriteTable(out, m_events, withoutNames);
}

void CChromPeakFinderResult::GetPeaksAsOstream(std::ostream& out, bool withoutNames) const {
  WriteTable(out, m_peaks, withoutNames);
}

}  // namespace ZELM::QTX
