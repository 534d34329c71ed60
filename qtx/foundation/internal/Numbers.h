#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>

namespace ZELM::QTX::internal {

// The value truncated toward zero, or the nearest limit of Int when it lies outside. NaN gives the
// value that the caller names.
template <class Int>
constexpr Int SaturatingCast(double value, Int ofNaN = 0) {
  using Limits = std::numeric_limits<Int>;
  if (value != value) return ofNaN;
  // Limits::max() itself may round up to a double outside the range.
  if (value >= static_cast<double>(Limits::max())) return Limits::max();
  if (value <= static_cast<double>(Limits::min())) return Limits::min();
  return static_cast<Int>(value);
}

// The index of the data point nearest to a fractional index; halves go up. NaN gives the index that
// the caller names.
constexpr int RoundedIndex(double index, int ofNaN = 0) {
  return SaturatingCast<int>(index + 0.5, ofNaN);
}

inline bool AllFinite(std::span<const double> values) {
  return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

// The orders in which values are sorted: NaN comes last in both, so that sorting is defined for all
// data. Use them with std::stable_sort where equal values keep their order.
struct AscendingNaNLast {
  constexpr bool operator()(double a, double b) const { return a < b || (a == a && b != b); }
};
struct DescendingNaNLast {
  constexpr bool operator()(double a, double b) const { return a > b || (a == a && b != b); }
};

inline double SumOfSquares(std::span<const double> values) {
  return std::inner_product(values.begin(), values.end(), values.begin(), 0.0);
}

// The variance as mean of squares minus squared mean, which rounding can make slightly negative.
constexpr double VarianceFromMeans(double meanOfSquares, double mean) {
  const double variance = meanOfSquares - mean * mean;
  return variance < 0.0 ? 0.0 : variance;
}

}  // namespace ZELM::QTX::internal
