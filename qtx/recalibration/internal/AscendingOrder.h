#pragma once

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// The positions of the values from the smallest to the largest; equal values keep their order, and
// NaN comes last.
inline std::vector<unsigned int> AscendingOrder(std::span<const double> values) {
  std::vector<unsigned int> positions(values.size());
  std::iota(positions.begin(), positions.end(), 0u);
  std::ranges::stable_sort(positions, AscendingNaNLast(),
                           [&](unsigned int i) { return values[i]; });
  return positions;
}

}  // namespace ZELM::QTX::internal
