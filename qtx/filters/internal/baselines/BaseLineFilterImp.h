#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

// Family of the strategies that take the baseline off a signal.
using CBaseLineFilterImp =
    internal::FilterFamily<CBaseLineResult, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS>;

namespace internal {

// Takes a baseline off the intensities of the points first to last, which lie at the masses x.
inline void SubtractBaseLine(const CFunction& baseLine, const std::vector<double>& x, int first,
                             int last, std::vector<double>& y) {
  // In blocks, which stay in the cache.
  std::array<double, 1024> levels;
  const std::size_t end = last + std::size_t{1};
  for (std::size_t start = first; start < end; start += levels.size()) {
    const std::size_t count = std::min(levels.size(), end - start);
    baseLine(std::span(x).subspan(start, count), std::span(levels).first(count));
    for (std::size_t i = 0; i < count; ++i) y[start + i] -= levels[i];
  }
}

}  // namespace internal

}  // namespace ZELM::QTX
