/*
 * Builds spectra of normal noise with a fixed scatter, replaces all that lies below a chosen
 * height by a floor, and checks that the noise level is still recovered from what remains above.
 * The other cases set the limits: blank ends, a lone smooth peak and a bare floor must not pass
 * for noise that was cut off. The generators keep their default seed, so each run sees the same
 * values.
 */
#include "qtx/noise/internal/CutOffNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace ZELM::QTX {

using namespace internal;

namespace {

// Normal noise around 0 with peaks over it, where everything below a height became the floor.
std::vector<double> CutOff(double height, double floor, double peakHeight) {
  constexpr double kSigma = 10.0;
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, kSigma);
  std::vector<double> values;
  for (int i = 0; i < 5000; ++i) {
    const double distance = i % 100 - 50.0;
    // Every block of 100 points holds one peak at its middle, from one to seven times the given
    // height.
    const double peak = peakHeight * (1 + i / 100 % 7) * std::exp(-distance * distance / 18.0);
    const double value = peak + noise(random);
    // The floor is also added to the values that survive, so a floor of 128 shifts the whole
    // spectrum instead of only filling the gaps.
    values.push_back(floor + (value < height * kSigma ? 0.0 : value));
  }
  return values;
}

TEST(CutOffNoise, IsThatOfTheWholeSpectrum) {
  for (const double height : {0.0, 0.2, 1.0, 2.0, 3.0}) {
    for (const double peakHeight : {0.0, 100.0, 10000.0}) {
      for (const double floor : {0.0, 128.0}) {
        const std::vector<double> values = CutOff(height, floor, peakHeight);
        std::vector<double> scratch;
        EXPECT_TRUE(IsCutOff(values, floor));
        const double noise = NoiseOfCutOff(values, floor, scratch);
        // Three standard deviations of 10 would be 30; the bounds allow 40 percent either way. At
        // height 3 only about one noise value in 700 survives to judge from.
        EXPECT_GT(noise, 18.0) << height << " " << peakHeight;
        EXPECT_LT(noise, 42.0) << height << " " << peakHeight;
      }
    }
  }
}

TEST(CutOffNoise, IsNoneBesideABlankEnd) {
  std::mt19937 random;
  std::normal_distribution<double> noise(300.0, 10.0);
  std::vector<double> x(10000), y(10000);
  for (int i = 0; i < 10000; ++i) {
    x[i] = i;
    // The zeros are 30 percent of all points, more than the fifth that IsCutOff asks for, so only
    // the rule about blank ends can refuse this spectrum.
    y[i] = i < 3000 ? 0.0 : noise(random);
  }
  EXPECT_FALSE(FindCutOffNoise(x, y));
  std::ranges::reverse(y);
  EXPECT_FALSE(FindCutOffNoise(x, y));
  std::fill(y.begin() + 1000, y.end(), 0.0);  // might be a single peak
  EXPECT_TRUE(FindCutOffNoise(x, y));
}

TEST(CutOffNoise, IsNoneUnderALonePeak) {
  std::vector<double> values(1000), scratch;
  for (int i = 0; i < 1000; ++i) values[i] = 1e4 * std::exp(-0.01 * (i - 500) * (i - 500));
  // Leaves about 80 points around the summit, which fall smoothly to the floor without any
  // scatter.
  for (double& value : values) value = value < 1e-3 ? 0.0 : value;
  EXPECT_LT(NoiseOfCutOff(values, 0.0, scratch), 1.0);
}

TEST(CutOffNoise, IsNoneOnTheBareFloor) {
  std::vector<double> scratch;
  EXPECT_EQ(NoiseOfCutOff(std::vector<double>(100, 5.0), 5.0, scratch), 0.0);
  // Ten points are one too few, although all of them lie on the floor.
  EXPECT_FALSE(IsCutOff(std::vector<double>(10, 5.0), 5.0));
  EXPECT_FALSE(IsCutOff(CutOff(3.0, 0.0, 0.0), -1.0));
}

}  // namespace
}  // namespace ZELM::QTX
