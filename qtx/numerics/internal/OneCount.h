#pragma once

#include <algorithm>
#include <cmath>
#include <span>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {

// Whether a spectrum is normalised to a mean of 1, as in imaging.
inline bool HasMeanOfOne(std::span<const double> intensities) {
  return std::abs(Mean(intensities) - 1.0) < 0.01;
}

// The intensity that stands for one count, next to nothing in any spectrum. That is 1, but where
// the intensities are normalised, in percent or scaled to 1: these have decimals, the latter two
// nothing above 100, and there it is a millionth of the highest.
inline double OneCount(std::span<const double> intensities, bool isNormalised = false) {
  constexpr double kWhole = 100.0 * (1.0 + 1e-6);  // in percent, rounded in single precision
  double highest = 0.0;
  bool hasDecimals = false;
  for (const double value : intensities) {
    if (!std::isfinite(value)) continue;
    highest = std::max(highest, std::abs(value));
    hasDecimals = hasDecimals || value != std::trunc(value);
  }
  return hasDecimals && (isNormalised || highest <= kWhole) ? 1e-6 * highest : 1.0;
}

}  // namespace ZELM::QTX::internal
