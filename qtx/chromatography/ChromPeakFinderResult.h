#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/chromatography/ChromPeakFinderParameter.h"
#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/chromatography/DetectionEvent.h"
#include "qtx/foundation/internal/Kind.h"

namespace ZELM::QTX {

namespace internal {
class EventPeakFinder;
}

// What CChromPeakFinder delivers: the peaks of a chromatogram, and the events that they were built
// from.
class CChromPeakFinderResult : public internal::ResultKind<CChromPeakFinderResult, CResult,
                                                           CResult::CHROM_PEAK_FINDER_RESULT> {
 public:
  using ENUM_SORTCRITERIA = CChromPeakFinderParameter::ENUM_SORTCRITERIA;

  const std::vector<tagChromPeakFinderResult>& GetResultRef() const { return m_peaks; }
  std::vector<tagChromPeakFinderResult>& GetResultRef() { return m_peaks; }
  std::vector<tagChromPeakFinderResult> GetResult() const { return m_peaks; }
  unsigned int GetCount() const { return static_cast<unsigned int>(m_peaks.size()); }

  // In the order of their data points. Without events the last one is a default event.
  std::vector<CDetectionEvent> GetEvents() const { return m_events; }
  unsigned int Get_NumberOfEvents() const { return static_cast<unsigned int>(m_events.size()); }
  const CDetectionEvent& Get_LastEvent() const;

  // Replaces the peaks, which then count as not sorted. The events stay.
  void SetResult(const std::vector<tagChromPeakFinderResult>& peaks);
  // Removes peaks and events.
  void ClearResult();

  bool IsSorted() const { return m_isSorted; }
  void SetSorted(bool isSorted) { m_isSorted = isSorted; }
  ENUM_SORTCRITERIA GetSortCriteria() const { return m_criterion; }
  void SetSortCriteria(ENUM_SORTCRITERIA criterion) { m_criterion = criterion; }
  // Whether the criterion is known and the first peak has the value that it goes by.
  bool SortCriteriaAvailable() const;

  // Sorts the peaks, and keeps the first `count`. Equal ones keep their order, and those without
  // the value come last. False, with the peaks as they were, when the criterion is not available.
  bool Sort(ENUM_SORTCRITERIA criterion);
  bool PartialSortResize(ENUM_SORTCRITERIA criterion, unsigned int count);

  // One peak that stands for all, with the values that all have. With a weight for every peak these
  // are weighted means. Otherwise heights, areas and baselines are sums, and the rest plain means.
  tagChromPeakFinderResult Average(const std::vector<double>& weights) const;

  // Tables with a line for each event or peak.
  void GetAsOstream(std::ostream& out, bool withoutNames = false) const;
  void GetEventsAsOstream(std::ostream& out, bool withoutNames = false) const;
  void GetPeaksAsOstream(std::ostream& out, bool withoutNames = false) const;

 private:
  friend class internal::EventPeakFinder;

  void ForgetOrder();

  std::vector<tagChromPeakFinderResult> m_peaks;
  std::vector<CDetectionEvent> m_events;
  bool m_isSorted = false;
  ENUM_SORTCRITERIA m_criterion = CChromPeakFinderParameter::SORT_RETTIME_ASC;
};

}  // namespace ZELM::QTX
