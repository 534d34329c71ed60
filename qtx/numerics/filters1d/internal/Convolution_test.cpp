/*
 * Checks Convolution against a plain double loop and on a signal with one NaN. Weights and signals
 * are small whole numbers and the scale is a power of two, so both ways of summing give the same
 * doubles and can be compared exactly.
 */
#include "qtx/numerics/filters1d/internal/Convolution.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace ZELM::QTX {

using namespace internal;

namespace {

// Small whole numbers, whose sums are exact in any order.
std::vector<double> WholeNumbers(int count) {
  // The seed is the count: equal counts give equal values, and a failure repeats.
  std::mt19937 random(count);
  std::vector<double> values(count);
  for (double& value : values) value = static_cast<double>(random() % 199) - 99.0;
  return values;
}

TEST(Convolution, EqualsPlainSumsForAnyWidthAndRange) {
  for (const int halfWidth : {0, 1, 8, 15, 16, 50, 64, 1100}) {
    const std::vector<double> weights = WholeNumbers(2 * halfWidth + 1);
    Convolution convolution(weights, Convolution::Outside::kEndValue, 0.25);
    for (const int size : {2500, 1, 9, 1024, 1025}) {
      const std::vector<double> signal = WholeNumbers(size);
      std::vector<double> expected(size);
      for (int i = 0; i < size; ++i) {
        for (int k = -halfWidth; k <= halfWidth; ++k) {
          // Clamping the index repeats the end values: with size 1, all weights fall on signal[0].
          expected[i] += 0.25 * weights[halfWidth + k] * signal[std::clamp(i + k, 0, size - 1)];
        }
      }
      std::vector<double> inPlace = signal;
      convolution.Apply(inPlace);
      EXPECT_EQ(inPlace, expected) << halfWidth << " " << size;

      const int first = size / 3, last = size - 1 - size / 5;
      // Places outside the range must keep the zeros of `part`; for size 9 the range is 3 to 7.
      std::fill_n(expected.begin(), first, 0.0);
      std::fill(expected.begin() + last + 1, expected.end(), 0.0);
      std::vector<double> part(size);
      convolution.Apply(signal, part, first, last);
      EXPECT_EQ(part, expected) << halfWidth << " " << size;
    }
  }
}

TEST(Convolution, SpreadsNaNOverItsWindowAlone) {
  for (const int halfWidth : {5, 50}) {
    std::vector<double> signal(1200, 1.0);
    signal[1020] = std::numeric_limits<double>::quiet_NaN();
    Convolution(std::vector<double>(2 * halfWidth + 1, 1.0)).Apply(signal);
    for (int i = 0; i < 1200; ++i) {
      // A running sum would carry the NaN on to the end. Half-width 5 allows it at 1015 to 1025
      // only.
      ASSERT_EQ(std::isnan(signal[i]), std::abs(i - 1020) <= halfWidth) << halfWidth << " " << i;
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
