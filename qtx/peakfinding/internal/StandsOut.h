#pragma once

#include <algorithm>
#include <numeric>
#include <span>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// Whether a place in a spectrum is a peak and not only high. On a baseline, or on the steps that
// its subtraction has left, noise reaches any threshold. From a peak the signal falls on both sides
// within two peak widths, by a third of the threshold for each width. Peaks may be wider than the
// width that is given for all, up to eight times. Means over half a width keep the noise out of
// this. Place and width are in data points.
inline bool StandsOut(std::span<const double> y, int place, double width, double threshold) {
  const int last = static_cast<int>(y.size()) - 1;
  const auto meanAround = [&](int i, double wide) {
    const int half = static_cast<int>(0.25 * wide);
    const int from = std::max(i - half, 0), end = std::min(i + half, last) + 1;
    return std::accumulate(y.begin() + from, y.begin() + end, 0.0) / (end - from);
  };
  const double height = meanAround(place, width);
  const auto falls = [&](int direction) {
    for (double wide = width; wide <= 8.0 * width; wide *= 2.0) {
      for (const double widths : {0.5, 1.0, 1.5, 2.0}) {
        const double distant = std::clamp<double>(place + direction * widths * wide, 0.0, last);
        const double fall = height - meanAround(RoundedIndex(distant), wide);
        if (fall >= std::max(widths, 1.0) * threshold / 3.0) return true;
      }
    }
    return false;
  };
  return falls(-1) && falls(+1);
}

}  // namespace ZELM::QTX::internal
