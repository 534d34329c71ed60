#pragma once

#include <optional>
#include <span>

#include "qtx/noise/internal/SortedValues.h"

namespace ZELM::QTX::internal {

// The stretch of a curve between two of its maxima. Its depth at a point is how far the curve lies
// below the lower maximum there.
struct Basin {
  std::size_t first = 0, last = 0;  // the two maxima
  // From the lower maximum to where the curve rises above it.
  std::size_t deepFirst = 0, deepLast = 0;
  double meanDepth = 0.0;
  double centroid = 0.0;  // of the depth
};

// The basin with the largest mean depth. The first basin lies between the two highest maxima; every
// maximum outside the basins so far, in the order of height, adds one towards each basin next to
// it. With less than two maxima the answer is an empty basin at index 0.
Basin FindDeepestBasin(std::span<const double> slope);

// The dense band of noise at the bottom of sorted values: the deepest basin of their slope.
struct NoiseBand {
  std::size_t centre;
  std::size_t first, last;  // the ranks over which it extends
  double top;  // the value at its end: beyond it the slope is over four times the smallest one
};

// None when there are less than three values, or all are equal.
std::optional<NoiseBand> FindNoiseBand(const SortedValues& sorted);

}  // namespace ZELM::QTX::internal
