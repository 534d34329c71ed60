/*
 * Compares the sliding sums with a plain calculation that adds up both sides anew for each point.
 * Derivative() is that reference, Signal() makes the data and Filter() runs the filter on a copy
 * and expects success. The cases cover widths too large for the signal, very short signals and
 * widths that vary along the signal.
 */
#include "qtx/filters/internal/smoothing/SlidingSumDerivativeImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::Pointwise;

std::vector<double> Signal(int size) {
  std::vector<double> signal;
  for (int i = 0; i < size; ++i) signal.push_back(50.0 * std::sin(0.3 * i) + i % 5);
  return signal;
}

// The difference of the sums on both sides, one point at a time.
double Derivative(const std::vector<double>& signal, int k, int width) {
  const int last = static_cast<int>(signal.size()) - 1;
  double sum = 0.0;
  for (int j = 1; j <= width; ++j) {
    sum += signal[std::min(k + j, last)] - signal[std::max(k - j, 0)];
  }
  // A line of slope 1 adds 2j for each j, in all width * (width + 1), so the quotient is its
  // slope: (2 + 4) / 6 = 1 for a width of 2.
  return sum / (width * (width + 1));
}

std::vector<double> Filter(std::vector<double> signal, const CSlidingSumParameter& settings) {
  CSlidingSumDerivativeImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  filter.Filter(nullptr, &signal, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return signal;
}

TEST(SlidingSumDerivative, IsTheDifferenceOfTheSumsOnBothSides) {
  const struct {
    int size, width, usedWidth;
  } cases[] = {{100, 2, 2}, {100, 9, 9}, {10, 2, 2}, {8, 5, 3}, {6, 5, 1}, {3, 2, 1}};
  for (const auto& c : cases) {
    CSlidingSumParameter settings;
    settings.Set_SummationWidth(c.width);
    const std::vector<double> signal = Signal(c.size);
    std::vector<double> expected;
    for (int k = 0; k < c.size; ++k) {
      // Points nearer to an end than the width used take the derivative of the nearest point that
      // has full sums.
      const int inner = std::clamp(k, c.usedWidth, c.size - 1 - c.usedWidth);
      expected.push_back(Derivative(signal, inner, c.usedWidth));
    }
    EXPECT_THAT(Filter(signal, settings), Pointwise(DoubleNear(1e-11), expected)) << c.size;
  }
}

TEST(SlidingSumDerivative, TakesSignalsOfAnyLength) {
  EXPECT_TRUE(Filter({}, {}).empty());
  EXPECT_THAT(Filter({5.0}, {}), Each(0.0));
  // One point on either side gives (6 - 5) / (1 * 2) = 0.5 for both points.
  EXPECT_THAT(Filter({5.0, 6.0}, {}), Each(0.5));
  CSlidingSumParameter varying;
  // Holds a width of 0, one beyond the range of int and starts that lie behind the end of the
  // shorter signals. Only the length of the result is checked.
  varying.Set_VaryingSummationWidth({0, 1, 9}, {0, 4, 4000000000u});
  for (int size = 0; size < 30; ++size) EXPECT_EQ(Filter(Signal(size), varying).size(), size);
}

TEST(SlidingSumDerivative, WidthsMayVaryAlongTheSignal) {
  CSlidingSumParameter settings;
  settings.Set_VaryingSummationWidth({0, 40, 70}, {3, 8, 5});
  const std::vector<double> signal = Signal(100);
  const std::vector<double> derivative = Filter(signal, settings);
  for (int k = 0; k < 100; ++k) {
    // Each width ends as many points before the next start as its sums are long.
    const int width = k <= 37 ? 3 : k <= 62 ? 8 : 5;
    EXPECT_NEAR(derivative[k], Derivative(signal, std::clamp(k, 3, 94), width), 1e-11) << k;
  }
}

}  // namespace
}  // namespace ZELM::QTX
