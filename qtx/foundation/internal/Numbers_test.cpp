/*
 * Checks the conversion to integers at and beyond their limits, and that sorting stays defined
 * when the data hold NaN.
 */
#include "qtx/foundation/internal/Numbers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <vector>

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(SaturatingCast, StaysInsideTheRange) {
  EXPECT_EQ(SaturatingCast<int>(-2.9), -2);
  EXPECT_EQ(SaturatingCast<int>(1e10), 2147483647);
  EXPECT_EQ(SaturatingCast<int>(-kInfinity), -2147483647 - 1);
  EXPECT_EQ(SaturatingCast<unsigned int>(-1.0), 0u);
  // The largest int64, 2^63 - 1, rounds up to 2^63 as a double, about 9.22e18; a plain cast of
  // anything from there on would be undefined.
  EXPECT_EQ(SaturatingCast<std::int64_t>(9.3e18), std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(SaturatingCast<int>(kNaN), 0);
  EXPECT_EQ(SaturatingCast<int>(kNaN, -1), -1);
}

TEST(NaNLast, OrdersAllValues) {
  std::vector<double> values = {kNaN, 2.0, kNaN, -kInfinity, 1.0};
  std::ranges::sort(values, AscendingNaNLast());
  // Compares the first three only: the NaNs behind them would make equal vectors compare as
  // unequal.
  EXPECT_EQ(std::vector(values.begin(), values.begin() + 3), (std::vector{-kInfinity, 1.0, 2.0}));
  std::ranges::sort(values, DescendingNaNLast());
  EXPECT_EQ(std::vector(values.begin(), values.begin() + 3), (std::vector{2.0, 1.0, -kInfinity}));
}

}  // namespace
}  // namespace ZELM::QTX
