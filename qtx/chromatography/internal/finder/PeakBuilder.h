#pragma once

#include <span>
#include <vector>

#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/chromatography/internal/finder/Events.h"
#include "qtx/chromatography/internal/finder/FinderRules.h"
#include "qtx/chromatography/internal/finder/PeakShape.h"

namespace ZELM::QTX::internal {

// Turns events into peaks. The peaks of a group stand on the line from its start to its end, which
// breaks at valleys that reach below it; a small peak on the flank of a larger one, a rider, stands
// on a curve that follows that flank.
//
// Events come and go only within the stretch under one line, which is a short list of its own while
// it is worked on. No position outside it ever shifts.
class PeakBuilder {
 public:
  using Peak = tagChromPeakFinderResult;

  // Memory that serves one trace after the other.
  struct Buffers {
    Events stretch;
    PeakShape shape;
  };

  // The noise is that of each segment.
  PeakBuilder(const FinderSettings& settings, const Chromatogram& trace,
              std::span<const double> noise, std::vector<Peak>& peaks, Buffers& buffers);

  // Appends the peaks, and gives the events as these see them. False when the events make no sense.
  bool Build(const Events& events, Events& rewritten);

 private:
  bool ProcessGroup(std::span<const CDetectionEvent> group, Events& rewritten);
  bool DropPeaksWithoutApex();
  bool ProcessSubGroup(const EventLine& line);
  bool StartsRider(std::int64_t valley, const EventLine& line) const;
  std::int64_t NextBorder(std::int64_t position) const;
  unsigned char PutOnLine(CDetectionEvent& border, const EventLine& line) const;
  // Both put events around the current one, and give the position of the last that is done.
  std::int64_t SkimTail(const EventLine& line);
  std::int64_t SkimFront();
  bool IsRamp(const Peak& rider, PointRange range) const;

  Peak PeakOnLine(const EventLine& line, std::int64_t end, unsigned char endType);
  Peak Rider(const CDetectionEvent& start, const CDetectionEvent& end);
  template <class Baseline>
  void Measure(Peak& peak, PointRange limits, const Baseline& baseline) const;
  CDetectionEvent ApexOf(const Peak& rider) const;
  void Record(Peak peak);

  const FinderSettings& m_settings;
  const Chromatogram& m_trace;
  std::span<const double> m_noise;
  std::vector<Peak>& m_peaks;
  Events& m_stretch;
  PeakShape& m_shape;
  double m_firstTime = 0.0;
  double m_lastTime = std::numeric_limits<double>::max();

  // The walk through the stretch.
  std::int64_t m_position = 0;
  CDetectionEvent m_start, m_apex;
  unsigned char m_startType = ' ';
};

// Removes the peaks that fail a threshold of the settings.
void ApplyThresholds(const FinderSettings& settings, std::vector<tagChromPeakFinderResult>& peaks);

}  // namespace ZELM::QTX::internal
