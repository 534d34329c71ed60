/*
 * Checks CHistogramNoiseV3 on short signals that can be worked out by hand, on random ones against
 * a plain second implementation of the peak removal, and on simulated noise. NoiseOf places the
 * intensities at 0, 1, 2 and so on, runs the estimate and returns the average with the middles of
 * the intervals. WithoutPeaks is the reference for the removal: slower, but simple enough to
 * follow point by point.
 */
#include "qtx/noise/HistogramNoiseV3.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

struct Noise {
  double average;
  Values positions;
};

Noise NoiseOf(const Values& y, unsigned int maxSegments, double factor, unsigned int minWidth) {
  Values x;
  for (std::size_t i = 0; i < y.size(); ++i) x.push_back(static_cast<double>(i));
  Noise noise;
  CFunction function;
  // The range ends one past the last position, so that 100 points make a range of 100 and the
  // intervals get round edges.
  EXPECT_EQ(CHistogramNoiseV3().CalculateNoise(x, y, 0, static_cast<double>(y.size()), maxSegments,
                                               0.5, {}, factor, minWidth, noise.average, function),
            1);
  function.GetXValues(noise.positions);
  return noise;
}

// The median is the element of rank size / 2, counted from 1, with no averaging. Of 4, 1, 3, 2 it
// is the second smallest, 2, and of 5, 1, 3 the smallest, 1. A minimal width of 0 marks no point
// at all, so in the third case the last point counts too: rank 1 of three gives 3, doubled 6.
TEST(HistogramNoiseV3, TakesTwiceTheMedian) {
  // The last point never counts.
  EXPECT_EQ(NoiseOf({4, 1, 3, 2, 99}, 1, 1.1, 100).average, 4);
  EXPECT_EQ(NoiseOf({5, 1, 3, 99}, 1, 1.1, 100).average, 2);
  EXPECT_EQ(NoiseOf({7, 99, 3}, 1, 1.1, 0).average, 6);  // nothing would be left: nothing goes
  EXPECT_EQ(NoiseOf({}, 1, 1.1, 10).average, 0.5);
}

TEST(HistogramNoiseV3, CutsTheRangeIntoEqualIntervals) {
  EXPECT_EQ(NoiseOf(Values(100000, 1), 20, 1.1, 10).positions.size(), 20u);
  EXPECT_EQ(NoiseOf(Values(10000, 1), 20, 1.1, 10).positions.size(), 20u);
  // Short data may have max(3 * 1000 / 500, 4) = 6 intervals. For 100 points the 4 applies, even
  // though only 2 are asked for. Equal intensities have no strict maximum, so no peak interferes.
  EXPECT_EQ(NoiseOf(Values(1000, 1), 20, 1.1, 10).positions.size(), 6u);
  EXPECT_EQ(NoiseOf(Values(100, 1), 2, 1.1, 10).positions, Values({12.5, 37.5, 62.5, 87.5}));
  EXPECT_EQ(NoiseOf(Values(1000, 1), 1, 1.1, 10).positions, Values({500}));
}

// Four intervals of 25 arise, and only the outer two hold points, with levels 2 * 1 and 2 * 4. The
// line between their middles gives 4 and 6 for the others, so the average is 20 / 4 = 5.
TEST(HistogramNoiseV3, FillsEmptyIntervals) {
  Values x, y;
  for (int i = 0; i < 100; ++i) {
    x.push_back(i < 50 ? i * 0.1 : 90 + i * 0.1);  // 0 to 5 and 95 to 100
    y.push_back(i < 50 ? 1 : 4);
  }
  double average;
  CFunction noise;
  CHistogramNoiseV3().CalculateNoise(x, y, 0, 100, 20, 0, {}, 1.1, 10, average, noise);
  EXPECT_DOUBLE_EQ(noise(12.5, 1), 2);
  EXPECT_DOUBLE_EQ(noise(37.5, 1), 4);
  EXPECT_DOUBLE_EQ(noise(87.5, 1), 8);
  EXPECT_DOUBLE_EQ(average, 5);
}

// What is left when every maximum walks down both of its flanks on its own.
Values WithoutPeaks(const Values& y, double factor, int minWidth) {
  const int n = static_cast<int>(y.size());
  std::vector<bool> isPeak(n);
  for (int i = 1; i + 1 < n; ++i) {
    if (!(y[i - 1] < y[i] && y[i + 1] < y[i])) continue;
    // Marks a point when its outer neighbour is smaller than factor times the point itself. The
    // first and the last point of the signal are never marked.
    for (int j = i - 1; j >= 0 && factor * y[j + 1] > y[j]; --j) isPeak[j + 1] = true;
    for (int k = i + 1; k <= n - 2 && factor * y[k - 1] > y[k]; ++k) isPeak[k - 1] = true;
  }
  Values rest;
  for (int i = 0; i < n; ++i) {
    int first = i, last = i;
    while (first > 0 && isPeak[first - 1]) --first;
    while (last + 1 < n && isPeak[last + 1]) ++last;
    // A marked point stays if its whole run of marked points is too short.
    if (!isPeak[i] || last - first + 1 < minWidth) rest.push_back(y[i]);
  }
  // The last point is never marked, so it is always the final element here, the one that the
  // estimate leaves out.
  rest.pop_back();
  return rest;
}

TEST(HistogramNoiseV3, RemovesLongFlanks) {
  std::mt19937 random;
  std::exponential_distribution<double> step;
  for (int round = 0; round < 200; ++round) {
    Values y(200);
    for (std::size_t i = 0; i < y.size(); ++i) {
      y[i] = step(random) + 3 + 3 * std::sin(0.2 * static_cast<double>(i));
    }
    Values rest = WithoutPeaks(y, 1.5, 8);
    // At least one peak must have gone, or the comparison would say nothing about the removal.
    ASSERT_LT(rest.size(), y.size() - 1);
    std::ranges::sort(rest);
    EXPECT_EQ(NoiseOf(y, 1, 1.5, 8).average,
              2 * rest[std::max<std::size_t>(rest.size() / 2, 1) - 1]);
  }
}

TEST(HistogramNoiseV3, IsThatOfNormalNoiseCutOffAtZero) {
  std::mt19937 random;
  std::normal_distribution<double> noise;
  Values y(20000);
  // About half of the points are clipped to 0 and half lie above, so only the latter count. The
  // median of the absolute value of a normal variable is 0.6745 deviations.
  for (double& value : y) value = std::max(noise(random), 0.0);
  EXPECT_NEAR(NoiseOf(y, 20, 1.1, 10).average, 2 * 0.6745, 0.05);
  // Single ions on zeros are no noise.
  for (double& value : y) value = value > 1.5 ? 1.0 : 0.0;
  EXPECT_EQ(NoiseOf(y, 20, 1.1, 10).average, 0);
  // Nor are peaks, even where they are too narrow to be removed.
  for (int i = 0; i < 20000; ++i) y[i] = std::max(25.0 - std::pow(i % 80 - 5, 2), 0.0);
  EXPECT_EQ(NoiseOf(y, 20, 1.1, 10).average, 0);
}

TEST(HistogramNoiseV3, CountsThePointsOfACoarseDigitizerThatLieOnTheBaseLine) {
  std::mt19937 random;
  std::normal_distribution<double> noise(0, 2);
  Values y(20000);
  // About 23 % lie below 0 and 17 % on it. Neither reaches a quarter alone, so all points count
  // and the median is 1. Added together they would pass, and the median of the points above would
  // be 2.
  for (double& value : y) value = std::round(noise(random)) + 1;  // over its lower quartile
  EXPECT_EQ(NoiseOf(y, 1, 1.1, 10).average, 2 * 1);
}

TEST(HistogramNoiseV3, RefusesVectorsOfDifferentLengths) {
  double average = -1;
  CFunction noise;
  EXPECT_EQ(
      CHistogramNoiseV3().CalculateNoise({1, 2}, {1}, 0, 9, 20, 0, {}, 1.1, 10, average, noise),
      CQTXError::CHISTOGRAMNOISE_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
