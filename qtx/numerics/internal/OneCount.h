#pragma once

#include <algorithm>
#include <cmath>
#include <span>

namespace ZELM::QTX::internal {

// The intensity that stands for one count, next to nothing in any spectrum. That is 1, but where
// the intensities are in percent or scaled to 1: these have decimals and nothing above 100, and
// there it is a millionth of the highest. On request that also holds for spectra that are
// normalised to a mean of 1, as in imaging. With the noise around 0 their magnitudes have a mean of
// up to 2.
inline double OneCount(std::span<const double> intensities, bool mayHaveMeanOfOne = false) {
  constexpr double kWhole = 100.0 * (1.0 + 1e-6);  // in percent, rounded in single precision
  double highest = 0.0, sum = 0.0;
  bool hasDecimals = false;
  for (const double value : intensities) {
    if (!std::isfinite(value)) continue;
    highest = std::max(highest, std::abs(value));
    sum += std::abs(value);
    hasDecimals = hasDecimals || value != std::trunc(value);
  }
  const bool hasMeanOfOne = sum <= 2.0 * static_cast<double>(intensities.size());
  const bool isScaled = highest <= kWhole || (mayHaveMeanOfOne && hasMeanOfOne);
  return hasDecimals && isScaled ? 1e-6 * highest : 1.0;
}

}  // namespace ZELM::QTX::internal
