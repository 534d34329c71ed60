#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// Visits the places from first to end - 1 at which the condition holds, in noise for instance. The
// condition is best written without branches: which places it holds for is hard to foresee.
template <class Condition, class Visit>
void ForEachPlaceWhere(std::size_t first, std::size_t end, const Condition& holds,
                       const Visit& visit) {
  std::array<std::size_t, 256> places;
  while (first < end) {
    std::size_t count = 0;
    const std::size_t stop = std::min(end, first + places.size());
    for (; first < stop; ++first) {
      places[count] = first;
      count += holds(first) ? 1 : 0;
    }
    for (std::size_t k = 0; k < count; ++k) visit(places[k]);
  }
}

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

}  // namespace ZELM::QTX::internal
