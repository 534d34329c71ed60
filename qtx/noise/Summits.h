#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX {

// A local maximum: a point, or a plateau of equal ones, with lower neighbours on both sides.
struct Summit {
  std::size_t first, last;

  std::size_t Middle() const { return first + (last - first) / 2; }
};

// The summits among the points `first` to `end - 1` that are not below the least value. The first
// and the last point of all need a lower neighbour on one side only; for the last one an equal
// neighbour will do.
std::vector<Summit> FindSummits(std::span<const double> values, std::size_t first, std::size_t end,
                                double leastValue);

// The height above the mean of the minima on either side. At the first and the last point it is the
// height above the neighbour.
double HeightAboveMinima(std::span<const double> values, const Summit& summit);

}  // namespace ZELM::QTX
