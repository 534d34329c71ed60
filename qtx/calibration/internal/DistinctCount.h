#pragma once

#include <set>
#include <vector>

namespace ZELM::QTX::internal {

// How many coefficients the data at these places determine. Reference masses are often measured
// more than once.
inline std::size_t DistinctCount(const std::vector<double>& x) {
  return std::set<double>(x.begin(), x.end()).size();
}

}  // namespace ZELM::QTX::internal
