#pragma once

#include <vector>

#include "qtx/chromatography/internal/finder/Events.h"
#include "qtx/chromatography/internal/finder/FinderRules.h"
#include "qtx/chromatography/internal/finder/LocalSlopes.h"
#include "qtx/chromatography/internal/finder/TraceNoise.h"
#include "qtx/filters/internal/baselines/HullBaseLine.h"

namespace ZELM::QTX::internal {

// The detector puts starts and ends where the slope passes its threshold, which is part of the way
// up a peak. This moves them down onto a baseline, and the valleys to their lowest points.
class PeakBorders {
 public:
  // Memory that serves one trace after the other.
  struct Buffers {
    std::vector<double> baseline;
    std::vector<double> spans;
    std::vector<double> outside;
    Events events;
    LocalSlopes lines;
    HullBaseLine hull;
    std::vector<HullWindow> peaks;
  };

  // The events form whole groups.
  PeakBorders(const FinderSettings& settings, Chromatogram& trace, const RunningNoise& noise,
              Events& events, Buffers& buffers)
      : m_settings(settings),
        m_trace(trace),
        m_y(trace.intensities),
        m_noise(noise),
        m_events(events),
        m_buffers(buffers),
        m_baseline(buffers.baseline) {}

  void Place();

 private:
  // A segment and the positions of its events, `end` being the one behind the last.
  struct Segment {
    std::size_t number;
    PointRange points;
    std::int64_t begin, end;
    double peakWidth = 0.0;
  };

  // The regression of a segment, and the slope below which the trace counts as level.
  struct Regression {
    std::int64_t length;
    double level;
  };

  void SplitAtDeepValleys();
  double TypicalPeakWidth(const Segment& segment);
  void FlattenEdges(const Segment& segment);
  std::int64_t PointsOfPeak(const Segment& segment, double part) const;
  PointRange WindowOf(std::int64_t position, const Segment& segment) const;
  template <class NewPoint>
  void MoveBorders(const Segment& segment, NewPoint newPoint);
  void MergeEndsAndStarts(const Segment& segment, std::int64_t length);
  void PlaceValleys();

  void PlaceOnHull(const Segment& segment);
  HullWindow BodyOfPeak(std::int64_t apex) const;
  double SubtractHull(const Segment& segment);

  void PlaceByRegression(const Segment& segment);
  bool IsLevel(std::int64_t point, const Regression& regression) const;
  std::int64_t BorderByRegression(std::int64_t position, std::int64_t limit,
                                  const Regression& regression, int outward) const;

  void RefineGroup(std::int64_t start, std::int64_t end);
  bool IsOnSlope(std::int64_t higher, std::int64_t lower) const;
  bool IsNearBorder(std::int64_t position) const;
  void MoveToCrossing(std::int64_t position, int outward, const EventLine& line);

  const FinderSettings& m_settings;
  Chromatogram& m_trace;
  const std::vector<double>& m_y;
  const RunningNoise& m_noise;
  Events& m_events;
  Buffers& m_buffers;
  std::vector<double>& m_baseline;
};

// Parts groups at the valleys that lie on the baseline.
void SplitAtBaseline(const Chromatogram& trace, Events& events);

}  // namespace ZELM::QTX::internal
