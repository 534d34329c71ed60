#pragma once

#include <algorithm>
#include <cmath>
#include <span>

namespace ZELM::QTX::internal {

// The intensity that stands for one count, next to nothing in any spectrum: 1 where all intensities
// are whole numbers. Others may come in any unit, so that it is at most a millionth of the highest.
inline double OneCount(std::span<const double> intensities) {
  const auto isWhole = [](double value) { return value == std::trunc(value); };
  if (std::ranges::all_of(intensities, isWhole)) return 1.0;
  double highest = 0.0;
  for (const double value : intensities) {
    const double height = std::abs(value);
    if (height > highest && std::isfinite(height)) highest = height;
  }
  return std::min(1.0, 1e-6 * highest);
}

}  // namespace ZELM::QTX::internal
