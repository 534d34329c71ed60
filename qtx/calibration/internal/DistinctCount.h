#pragma once

#include <set>
#include <vector>

namespace ZELM::QTX::internal {

// How many coefficients the data at these places determine: reference masses are often measured
// more than once. Counts no further than to the most that matter, as there may be a mass for every
// data point of a spectrum.
inline std::size_t DistinctCount(const std::vector<double>& x, std::size_t most = 8) {
  std::set<double> places;
  for (const double place : x) {
    if (places.size() >= most) break;
    places.insert(place);
  }
  return places.size();
}

}  // namespace ZELM::QTX::internal
