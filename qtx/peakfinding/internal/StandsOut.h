#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// Whether a place in a spectrum is a peak and not only high. On a baseline, or on the steps that
// its subtraction has left, noise reaches any threshold. From a peak the signal falls within two
// peak widths, on one side at least, by a third of the threshold for each width. Means over half a
// width keep the noise out of this. Place and width are in data points.
inline bool StandsOut(std::span<const double> y, int place, double width, double threshold) {
  const int last = static_cast<int>(y.size()) - 1;
  const int half = static_cast<int>(0.25 * width), reach = RoundedIndex(2.0 * width) + 1;
  const auto meanAround = [&](int i) {
    const int from = std::max(i - half, 0), end = std::min(i + half, last) + 1;
    return std::accumulate(y.begin() + from, y.begin() + end, 0.0) / (end - from);
  };
  const double height = meanAround(place);
  for (int i = std::max(place - reach, 0); i <= std::min(place + reach, last);
       i += std::max(half, 1)) {
    const double widths = std::max(std::abs(i - place) / width, 1.0);
    if (height - meanAround(i) >= widths * threshold / 3.0) return true;
  }
  return false;
}

}  // namespace ZELM::QTX::internal
