/*
 * Checks the moving fits of LocalSlopes against a separate regression of each window, and the
 * expected slope error against its steady fall and two closed values.
 */
#include "qtx/chromatography/internal/finder/LocalSlopes.h"

#include <gtest/gtest.h>

#include "qtx/numerics/Distributions.h"
#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX::internal {
namespace {

TEST(LocalSlopes, EqualARegressionOfEveryWindowEvenBehindATallPeak) {
  SimulatedTrace trace(150, {ElutionProfile::OfHeight(40, 2, 1e10)}, {1e3}, 1.0);
  // The quadratic term makes the spacing uneven, so each window has its own factor from time to
  // points.
  for (double& time : trace.times) time = 1e4 + 0.5 * time + 1e-3 * time * time;
  const PointRange range{5, 140};
  // 3 is the shortest window that is fitted; 136 is the whole range from 5 to 140, so all points
  // share one line.
  for (const std::int64_t length : {3, 8, 21, 136}) {
    LocalSlopes lines;
    lines.Restart(150);
    lines.Fit(trace.times, trace.intensities, range, length);
    for (std::int64_t i = range.first; i <= range.last; ++i) {
      // Near the edges the nearest full window counts: with 21 points, i = 5 starts at 5 and i =
      // 140 at 120.
      const std::int64_t first = std::clamp(i - length / 2, range.first, range.last - length + 1);
      const std::vector x(trace.times.begin() + first, trace.times.begin() + first + length);
      const std::vector y(&trace.intensities[first], &trace.intensities[first] + length);
      double slope, error, a, r, t, errorOfA, s, mean, sxx;
      CDistributions().LinearRegressionStatistics(x, y, a, slope, r, t, errorOfA, error, s, mean,
                                                  sxx);
      const double spacing = (x.back() - x.front()) / (length - 1.0);
      // The error is part of the scale, so a slope near 0 does not demand an exact match.
      const double tolerance = 1e-6 * (std::abs(slope) + error);
      EXPECT_NEAR(lines.slopes[i], slope * spacing, tolerance) << length << " " << i;
      EXPECT_NEAR(lines.errors[i], error * spacing, tolerance) << length << " " << i;
    }
  }
}

// The simulated values must fit between their neighbours from the formula, and n = 3 must lie
// below the 1.0 given for 2 points. For a million points the mean deviation is nearly 1, which
// leaves the root of 12 / n^3.
TEST(ExpectedSlopeError, FallsSteadilyTowardThatOfAKnownNoise) {
  for (int n = 3; n < 200; ++n) EXPECT_LT(ExpectedSlopeError(n), ExpectedSlopeError(n - 1)) << n;
  // Four degrees of freedom: the mean of their chi distribution is 3/4 of the root of 2 pi.
  EXPECT_NEAR(ExpectedSlopeError(6), 0.375 * std::sqrt(2.0 * std::numbers::pi / 17.5), 1e-14);
  EXPECT_NEAR(ExpectedSlopeError(1'000'000), std::sqrt(12e-18), 1e-14);
}

}  // namespace
}  // namespace ZELM::QTX::internal
