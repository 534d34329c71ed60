/*
 * Checks the estimator on simulated noise with peaks, on small sets whose cuts can be followed by
 * hand, and on empty, constant and non-finite data. Of wraps the call and starts both outputs at
 * -1, so that an expected 0 must have been written. SelectWithinBounds is also tested by itself.
 */
#include "qtx/numerics/MedianNoiseEstimator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

namespace ZELM::QTX {
namespace {

struct Estimate {
  double median = -1.0;
  double noise = -1.0;
};

Estimate Of(const std::vector<double>& values, int n) {
  Estimate estimate;
  EXPECT_EQ(CMedianNoiseEstimator().MedianNoiseEst(values, n, estimate.median, estimate.noise), 1);
  return estimate;
}

TEST(MedianNoiseEstimator, SeesTheNoiseUnderPeaks) {
  std::mt19937 generator(1);
  std::normal_distribution<double> normal(100.0, 5.0);
  std::vector<double> values(20000);
  for (std::size_t i = 0; i < values.size(); ++i) {
    values[i] = normal(generator) + (i % 10 == 0 ? 1e4 : 0.0);
  }
  // n lies far beyond the 20000 values and is cut back to them.
  const Estimate estimate = Of(values, 1 << 30);
  EXPECT_NEAR(estimate.median, 100.0, 0.2);
  EXPECT_NEAR(estimate.noise, 5.0, 0.2);
}

TEST(MedianNoiseEstimator, CutsMoreAboveTheMedianThanBelow) {
  // The cut above removes the outlier 9 and leaves both 4.
  const Estimate outlierAbove = Of({5.0, 5.0, 4.0, 5.0, 5.0, 4.0, 9.0}, 7);
  // The deviations add up to 6, and 6/7 is about 0.86. The first cut keeps 1.57 to 5.86, which
  // drops the 9. Two deviations of 1 among six values then give 1/3, and the wider cuts change
  // nothing.
  EXPECT_EQ(outlierAbove.median, 5.0);
  EXPECT_DOUBLE_EQ(outlierAbove.noise, std::sqrt(std::numbers::pi / 2.0) / 3.0);
  // In the mirror image both 6 go as well.
  const Estimate outlierBelow = Of({5.0, 5.0, 6.0, 5.0, 5.0, 6.0, 1.0}, 7);
  EXPECT_EQ(outlierBelow.median, 5.0);
  EXPECT_EQ(outlierBelow.noise, 0.0);
}

TEST(MedianNoiseEstimator, AnswersZeroNoiseForConstantAndNoData) {
  EXPECT_EQ(Of({0.1, 0.1, 0.1}, 3).noise, 0.0);
  EXPECT_EQ(Of({0.1, 0.1, 0.1}, 3).median, 0.1);
  EXPECT_EQ(Of({}, 3).median, 0.0);
  // A negative n counts as no data.
  EXPECT_EQ(Of({1.0}, -1).noise, 0.0);
}

TEST(MedianNoiseEstimator, SelectsAClosedInterval) {
  std::vector<double> buffer;
  unsigned int count = 9;
  EXPECT_EQ(CMedianNoiseEstimator().SelectWithinBounds({1.0, 4.0, 2.0, 3.0, 2.0}, 4, buffer, count,
                                                       2.0, 3.0),
            1);
  // n = 4 hides the last 2. The buffer grows to n, not to the count, and the matches keep their
  // order.
  ASSERT_EQ(count, 2u);
  EXPECT_EQ(buffer[0], 2.0);
  EXPECT_EQ(buffer[1], 3.0);
  EXPECT_EQ(buffer.size(), 4u);
}

TEST(MedianNoiseEstimator, LeavesOutValuesThatAreNotFinite) {
  std::vector<double> values = {9.0, 10.0, 11.0, 10.5, 9.5, 10.0, 10.2};
  double median, noise, medianWithHoles, noiseWithHoles;
  CMedianNoiseEstimator().MedianNoiseEst(values, 7, median, noise);
  values.insert(values.begin() + 2, {std::nan(""), HUGE_VAL});
  // n rises to 9 so that the same seven finite values are read.
  CMedianNoiseEstimator().MedianNoiseEst(values, 9, medianWithHoles, noiseWithHoles);
  EXPECT_EQ(medianWithHoles, median);
  EXPECT_EQ(noiseWithHoles, noise);
}

}  // namespace
}  // namespace ZELM::QTX
