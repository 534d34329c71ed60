#pragma once

#include <algorithm>
#include <cmath>
#include <span>

namespace ZELM::QTX::internal {

// The intensity that stands for one count, next to nothing in any spectrum. That is 1, but where
// the intensities are scaled it is a millionth of the highest. These have decimals, and nothing
// above 100, as in percent, or a mean of 1, as in imaging.
inline double OneCount(std::span<const double> intensities) {
  constexpr double kWhole = 100.0 * (1.0 + 1e-6);  // in percent, rounded in single precision
  constexpr double kRounding = 0.01;
  double highest = 0.0, sum = 0.0;
  bool hasDecimals = false;
  for (const double value : intensities) {
    if (!std::isfinite(value)) continue;
    highest = std::max(highest, std::abs(value));
    sum += value;
    hasDecimals = hasDecimals || value != std::trunc(value);
  }
  const double mean = sum / static_cast<double>(intensities.size());
  const bool isScaled = highest <= kWhole || std::abs(mean - 1.0) < kRounding;
  return hasDecimals && isScaled ? 1e-6 * highest : 1.0;
}

}  // namespace ZELM::QTX::internal
