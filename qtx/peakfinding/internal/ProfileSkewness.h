#pragma once

#include <algorithm>
#include <cmath>
#include <span>

namespace ZELM::QTX::internal {

// How far a profile leans to the right of a position, given as an index. The positive values weigh
// their indices, as counts would. 1 for a profile without a spread.
inline double ProfileSkewness(std::span<const double> values, double position) {
  double total = 0.0, mean = 0.0;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const double weight = std::max(values[i], 0.0);
    total += weight;
    mean += weight * static_cast<double>(i);
  }
  if (values.size() < 2 || total <= 0.0) return 1.0;
  mean /= total;

  double spread = 0.0, lean = 0.0;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const auto index = static_cast<double>(i);
    const double square = std::max(values[i], 0.0) * (index - mean) * (index - mean);
    spread += square;
    lean += square * (index - position);
  }
  const double variance = spread / (total - 1.0);
  return variance > 0.0 ? lean / (variance * total * std::sqrt(variance)) : 1.0;
}

}  // namespace ZELM::QTX::internal
