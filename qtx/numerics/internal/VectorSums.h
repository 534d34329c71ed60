#pragma once

#include <algorithm>
#include <numeric>
#include <span>

namespace ZELM::QTX::internal {

// Of two vectors the shorter one tells how far a sum goes.

// The products are added up in their order.
inline double Dot(std::span<const double> a, std::span<const double> b) {
  return std::inner_product(a.data(), a.data() + std::min(a.size(), b.size()), b.data(), 0.0);
}

inline void AddMultiple(std::span<double> sum, double factor, std::span<const double> a) {
  for (std::size_t i = 0, length = std::min(sum.size(), a.size()); i < length; ++i) {
    sum[i] += factor * a[i];
  }
}

}  // namespace ZELM::QTX::internal
