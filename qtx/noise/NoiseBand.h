#pragma once

#include <optional>
#include <span>

#include "qtx/noise/SortedValues.h"

namespace ZELM::QTX {

// A stretch between two maxima of a curve of slopes, with the depth below the first of them.
struct Basin {
  std::size_t first = 0, last = 0;          // the two maxima
  std::size_t deepFirst = 0, deepLast = 0;  // the part that lies below the first maximum
  double meanDepth = 0.0;
  double centroid = 0.0;  // of the depth
};

// The basin with the largest mean depth. Basins grow from the highest maxima outwards, each up to
// the next higher one. With less than two maxima it is empty, at index 0.
Basin FindDeepestBasin(std::span<const double> slope);

// The dense band of noise at the bottom of sorted values: the deepest basin of their slope.
struct NoiseBand {
  std::size_t centre;
  std::size_t first, last;  // the ranks over which it extends
  double top;  // the value from which on the slope is more than four times the smallest one in it
};

// None when there are less than three values, or all are equal.
std::optional<NoiseBand> FindNoiseBand(const SortedValues& sorted);

}  // namespace ZELM::QTX
