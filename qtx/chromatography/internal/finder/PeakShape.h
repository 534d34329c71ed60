#pragma once

#include <cstdint>
#include <vector>

#include "qtx/chromatography/internal/finder/Chromatogram.h"
#include "qtx/peakfinding/Area.h"

namespace ZELM::QTX::internal {

// The heights of a peak above whatever it stands on, and what is measured on them. All indices are
// those of the trace.
class PeakShape {
 public:
  // A width of -1 tells that neither side comes down far enough.
  struct Width {
    double width, start, end;
  };

  template <class Baseline>
  void Take(const Chromatogram& trace, PointRange range, const Baseline& baseline) {
    m_first = range.first;
    m_times.assign(trace.times.begin() + range.first, trace.times.begin() + range.last + 1);
    m_heights.resize(m_times.size());
    m_top = 0;
    for (std::int64_t i = 0; i < std::ssize(m_times); ++i) {
      m_heights[i] = trace.intensities[m_first + i] - baseline(m_times[i]);
      if (m_heights[i] > m_heights[m_top]) m_top = i;
    }
  }

  // The first of the highest points, and its height.
  std::int64_t Top() const { return m_first + m_top; }
  double Height() const { return m_heights[m_top]; }

  // What lies below the baseline takes nothing off.
  double Area(CArea::ENUM_STRATEGY strategy);
  double Skewness(std::int64_t apex) const;
  // Looks no farther than the limits. A side that is still above half the height there is continued
  // as a Gaussian, and one that has not fallen at all mirrors the other.
  Width WidthAtHalfHeight(PointRange limits) const;

 private:
  struct Crossing {
    double time;
    bool isFound;
  };
  Crossing HalfHeight(std::int64_t limit, int outward) const;

  std::int64_t m_first = 0;
  std::int64_t m_top = 0;
  std::vector<double> m_times;
  std::vector<double> m_heights;
  std::vector<double> m_scratch;
};

}  // namespace ZELM::QTX::internal
