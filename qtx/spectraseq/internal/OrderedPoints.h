#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

inline bool AreFiniteAndAscending(std::span<const double> masses) {
  // Between finite ends the order leaves no room for an infinity, and NaN fails every comparison.
  if (masses.empty()) return true;
  double disorder = 0.0;
  for (std::size_t k = 1; k < masses.size(); ++k)
    disorder = masses[k - 1] <= masses[k] ? disorder : 1.0;
  return disorder == 0.0 && std::isfinite(masses.front()) && std::isfinite(masses.back());
}

// The indices of the points whose mass is finite, in the order of their masses.
inline std::vector<unsigned int> OrderOfMasses(std::span<const double> masses) {
  std::vector<unsigned int> order;
  order.reserve(masses.size());
  for (unsigned int k = 0; k < masses.size(); ++k) {
    if (std::isfinite(masses[k])) order.push_back(k);
  }
  if (!AreFiniteAndAscending(masses)) {
    std::ranges::stable_sort(order, {}, [&](unsigned int k) { return masses[k]; });
  }
  return order;
}

}  // namespace ZELM::QTX::internal
