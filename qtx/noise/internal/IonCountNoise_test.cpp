/*
 * Checks the noise of simulated ion counts in several units, then inputs that must give 0.
 */
#include "qtx/noise/internal/IonCountNoise.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace ZELM::QTX::internal {
namespace {

TEST(IonCountNoise, IsTwoIonsInAnyUnit) {
  for (const double ion : {1e-4, 1.0, 50.0}) {
    std::mt19937 random;
    // A mean of 0.1 leaves about 90 percent of the points at 0, and some 95 percent of the others
    // hold one ion, so the lower quartile is one ion despite the peak.
    std::poisson_distribution<int> background(0.1), peak(300.0);
    std::vector<double> intensities(2000);
    for (double& value : intensities) value = ion * background(random);
    for (int i = 400; i < 420; ++i) intensities[i] = ion * peak(random);
    EXPECT_DOUBLE_EQ(IonCountNoise(intensities), 2.0 * ion);
  }
}

TEST(IonCountNoise, IsNothingWithoutZeros) {
  // Two of three values are positive, more than half.
  EXPECT_EQ(IonCountNoise(std::vector{3.0, 0.0, 4.0}), 0.0);
  EXPECT_EQ(IonCountNoise(std::vector(5, 0.0)), 0.0);
  EXPECT_EQ(IonCountNoise({}), 0.0);
}

}  // namespace
}  // namespace ZELM::QTX::internal
