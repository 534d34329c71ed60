#pragma once

#include <cstdint>

#include "qtx/chromatography/internal/finder/Chromatogram.h"
#include "qtx/chromatography/internal/finder/Events.h"
#include "qtx/chromatography/internal/finder/FinderRules.h"
#include "qtx/chromatography/internal/finder/TraceNoise.h"

namespace ZELM::QTX::internal {

// Reads events from the slopes of a trace. It looks for a start, then for the apex, then for the
// end; each is a run of points that rise, fall or stay level by the measure of a threshold. What
// the points at hand cannot decide is looked at again when there are more.
class EventDetector {
 public:
  void Restart();

  // Goes on through the points of the range.
  void Advance(const FinderSettings& settings, const Chromatogram& trace, const RunningNoise& noise,
               PointRange range);

  const Events& Found() const { return m_events; }

  // Closes the peak that is still open at the point `last`, in a list of the events found so far.
  void TerminateEvents(const FinderSettings& settings, const Chromatogram& trace, double threshold,
                       std::int64_t last, Events& events) const;

 private:
  enum class State { kSeekingStart, kSeekingApex, kSeekingEnd };
  class Scanner;

  void RunUpTo(const Scanner& scanner);
  void TreatOffset();

  Events m_events;
  State m_state = State::kSeekingStart;
  std::int64_t m_next = 0;       // the point to be examined next
  std::int64_t m_peakStart = 0;  // of the open group
};

}  // namespace ZELM::QTX::internal
