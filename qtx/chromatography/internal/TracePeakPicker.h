#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/chromatography/internal/MassTrace.h"
#include "qtx/filters/FilterBase.h"

namespace ZELM::QTX::internal {

// Makes the settings those that suit mass traces, except for the smoothing width. A threshold of
// the signal-to-noise ratio that is set stays.
void FitToMassTraces(CChromPeakFinderParameter& parameter, double minimalNoise);

// The points first to last of a mass trace, and the peak that they form.
struct TracePart {
  unsigned int first, last;
  tagChromPeakFinderResult peak;
};

// Cuts a trace between those of its peaks, given in the order of time, that don't overlap and have
// a deep valley or a wide gap between them. The peaks of one part are merged. Parts of less than
// two points are dropped.
void SplitAtValleys(const MassTrace& trace, const std::vector<double>& times,
                    std::span<const tagChromPeakFinderResult> peaks, std::vector<TracePart>& parts);

// Runs a finder over one mass trace after the other, in the same memory.
class TracePeakPicker {
 public:
  // The filter, which may be missing, smoothes each trace first. When it fails it is passed over.
  TracePeakPicker(CChromPeakFinder& finder, CFilterBase* filter)
      : m_finder(finder), m_filter(filter) {}

  // makeTrace(x, y) appends the regular form of the trace; it is asked only when there are enough
  // points. Afterwards the trace has a peak, or there are parts, or neither. False when the finder
  // fails.
  template <class MakeTrace>
  bool Pick(MassTrace& trace, const std::vector<double>& times, std::size_t minPoints,
            MakeTrace makeTrace) {
    trace.Unset_Peak();
    m_parts.clear();
    m_x.clear();
    m_y.clear();
    if (trace.Get_NumberOfPoints() >= minPoints) makeTrace(m_x, m_y);
    return m_x.empty() || PickFromRegularTrace(trace, times);
  }

  const std::vector<TracePart>& Parts() const { return m_parts; }

 private:
  bool PickFromRegularTrace(MassTrace& trace, const std::vector<double>& times);
  void Smooth();

  CChromPeakFinder& m_finder;
  CFilterBase* m_filter;
  std::vector<double> m_x, m_y, m_unsmoothed;
  CChromPeakFinderResult m_result;
  std::vector<TracePart> m_parts;
};

}  // namespace ZELM::QTX::internal
