/*
 * Checks Mean against averages known exactly, and Quantile against the entry of the same rank in a
 * sorted copy. The 5000 values per case are enough for Quantile to try its sample first.
 */
#include "qtx/numerics/internal/Averages.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

TEST(Mean, IsExactForEqualValuesAndZeroWithoutValues) {
  EXPECT_EQ(Mean(std::vector<double>(7, 0.1)), 0.1);
  EXPECT_EQ(Mean(std::vector{1.0, 2.0, 6.0}), 3.0);
  EXPECT_EQ(Mean({}), 0.0);
}

TEST(Mean, OfTheFirstNumbersIsTheirMiddle) {
  std::vector<double> numbers;
  // The lengths cover sums with and without a remainder after blocks of eight.
  for (int last = 1; last <= 30; ++last) {
    numbers.push_back(last);
    EXPECT_EQ(Mean(numbers), (1 + last) / 2.0);
  }
}

TEST(Quantile, OfManyValuesIsThatOfSortedValues) {
  std::mt19937 generator(1);
  std::normal_distribution<double> normal;
  std::vector<double> noise(5000), steps(5000), ramp(5000), gaps(5000), scratch;
  for (std::size_t i = 0; i < noise.size(); ++i) {
    noise[i] = normal(generator);
    // Every sampled value is 1, though most values are 0. For the median both bounds become 1,
    // rank 2500 lies below them, and Quantile has to look at all values.
    steps[i] = static_cast<double>(i % 19 == 0);  // far from what a sample of them tells
    ramp[i] = -static_cast<double>(i);
    gaps[i] = i % 3 == 0 ? std::numeric_limits<double>::quiet_NaN() : noise[i];
  }
  for (const std::vector<double>& values : {noise, steps, ramp, gaps}) {
    std::vector<double> sorted = values;
    std::ranges::sort(sorted, AscendingNaNLast());
    for (const double level : {0.0, 0.02, 0.5, 0.65, 0.9, 1.0}) {
      // Level 0 would give rank 0, but ranks start at 1.
      const std::size_t rank = std::max(static_cast<std::size_t>(level * 5000.0 + 0.5), 1ul);
      const double expected = sorted[rank - 1];
      const double quantile = Quantile(values, level, scratch);
      EXPECT_TRUE(quantile == expected || (std::isnan(quantile) && std::isnan(expected)));
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
