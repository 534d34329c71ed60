#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"

namespace ZELM::QTX::internal {

// The data points from first to last, both included.
struct PointRange {
  std::int64_t first, last;

  std::int64_t Count() const { return last - first + 1; }
};

// A trace as far as it has arrived, with its slopes and its smoothed form. No filter reaches from
// one segment into the next.
class Chromatogram {
 public:
  // The last point of the segment that has no end.
  static constexpr std::int64_t kNoBoundary = std::numeric_limits<std::int64_t>::max() / 2;

  Chromatogram();

  // Drops the points. The filters take the width, in points on either side.
  void Restart(std::int64_t smoothingWidth);
  void SetBoundaries(const std::vector<unsigned int>& lastPoints) { m_boundaries = lastPoints; }

  void Append(double time, double intensity);
  // Brings the slopes, and on request the smoothed trace and the residuals, up to the last point.
  void Filter(std::int64_t firstNew, bool smoothes);

  std::int64_t Size() const { return std::ssize(times); }
  // The last point whose slope and residual no further point will change, or -1.
  std::int64_t LastFinal() const { return m_derivative.LastValidIndex(); }

  // So many points decide the smoothed value of one. Fewer leave next to no residuals.
  std::int64_t WindowLength() const;

  std::size_t SegmentCount() const { return m_boundaries.size() + 1; }
  std::size_t SegmentOf(std::int64_t point) const {
    return std::ranges::lower_bound(m_boundaries, point, std::less<std::int64_t>()) -
           m_boundaries.begin();
  }
  std::size_t LastSegment() const { return SegmentOf(Size() - 1); }  // that has points
  std::int64_t Boundary(std::size_t segment) const {
    return segment < m_boundaries.size() ? m_boundaries[segment] : kNoBoundary;
  }
  // The points that a segment has so far.
  PointRange Points(std::size_t segment) const {
    return {segment == 0 ? 0 : Boundary(segment - 1) + 1, std::min(Boundary(segment), Size() - 1)};
  }

  std::vector<double> times;
  std::vector<double> intensities;
  std::vector<double> slopes;  // per point
  std::vector<double> smoothed;
  std::vector<double> residuals;  // what smoothing takes away

 private:
  std::vector<unsigned int> m_boundaries;
  std::int64_t m_smoothingWidth;
  IncrementalParabolaFilter m_derivative;
  IncrementalParabolaFilter m_smoothing;
};

}  // namespace ZELM::QTX::internal
