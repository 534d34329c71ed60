#pragma once

#include <algorithm>
#include <numeric>
#include <span>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// Whether a place in a spectrum is a peak and not only high. On a baseline, or on the steps that
// its subtraction has left, noise reaches any threshold. From a peak the signal falls within two
// peak widths, by a third of the threshold for each width, in the mean of both sides, as a
// neighbour may hide the fall on one. Peaks may be up to eight times wider than the width that is
// given for all. Over such distances any slope falls on one side, so it has to fall on both. Means
// over half a width keep the noise out of this. Place and width are in data points.
inline bool StandsOut(std::span<const double> y, int place, double width, double threshold) {
  const int last = static_cast<int>(y.size()) - 1;
  const auto meanAround = [&](int i, double wide) {
    const int half = static_cast<int>(0.25 * wide);
    const int from = std::max(i - half, 0), end = std::min(i + half, last) + 1;
    return std::accumulate(y.begin() + from, y.begin() + end, 0.0) / (end - from);
  };
  const double height = meanAround(place, width);
  const auto fallPerWidth = [&](int direction, double wide) {
    const auto fall = [&](double widths) {
      const double distant = std::clamp<double>(place + direction * widths * wide, 0.0, last);
      return height - meanAround(RoundedIndex(distant), wide);
    };
    return std::max({fall(0.5), fall(1.0), fall(1.5) / 1.5, fall(2.0) / 2.0});
  };
  for (double wide = width; wide <= 8.0 * width; wide *= 2.0) {
    const double left = fallPerWidth(-1, wide), right = fallPerWidth(+1, wide);
    const bool isNoSlope = wide == width || std::min(left, right) >= 0.0;
    if (isNoSlope && left + right >= threshold / 1.5) return true;
  }
  return false;
}

}  // namespace ZELM::QTX::internal
