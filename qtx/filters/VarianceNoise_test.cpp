/*
 * Runs VarianceNoise on generated spectra and checks the shape and the values of what it returns.
 * When baseline and noise are both asked for, the baseline comes first and its noise second.
 * Linear() builds the calibrator that each call needs beside the intensities.
 */
#include "qtx/filters/VarianceNoise.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/SpectrumWithBaseLine_testing.h"

namespace ZELM::QTX {
namespace {

using ::testing::Each;
using ::testing::IsEmpty;
using ::testing::SizeIs;

CCalibrator Linear(double massAtZero, double step) {
  return CCalibrator(CLinearCalibrationConstants(massAtZero, step));
}

TEST(VarianceNoise, FindsTheNoiseUnderPeaksOfAnyHeight) {
  constexpr std::size_t kSize = 20000;
  const CCalibrator calibrator = Linear(100.0, 0.05);
  for (const double peakHeight : {1e3, 1e4}) {
    SpectrumWithBaseLine spectrum(kSize, 5.0, peakHeight);
    // Takes the spectrum's own baseline out and puts a constant 50 in, so that one expected level
    // holds at every point.
    for (std::size_t i = 0; i < kSize; ++i) spectrum.y[i] += 50.0 - spectrum.baseLine[i];
    const auto levels = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
    ASSERT_THAT(levels, SizeIs(2));
    for (std::size_t i = 0; i < kSize; i += 500) {
      EXPECT_NEAR(levels[0][i], 50.0, 3.0);
      // 15 is three times the 5.0 that the spectrum was made with, and must hold for peaks ten
      // times as high too.
      EXPECT_NEAR(levels[1][i], 15.0, 6.0);
    }
  }
}

TEST(VarianceNoise, PassesOverIntensitiesThatAreNoNumbers) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const CCalibrator calibrator = Linear(100.0, 0.05);
  SpectrumWithBaseLine spectrum(20000, 5.0, 1e3);
  const auto expected = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
  // Each value overwrites the same point, so there is one hole at a time. A NaN level would fail
  // as well, since no comparison with NaN holds.
  for (const double hole : {kInfinity, -kInfinity, std::numeric_limits<double>::quiet_NaN()}) {
    spectrum.y[3000] = hole;
    const auto levels = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
    for (std::size_t i = 0; i < spectrum.y.size(); i += 500) {
      ASSERT_NEAR(levels[0][i], expected[0][i], 1.0) << hole;
      ASSERT_NEAR(levels[1][i], expected[1][i], 1.0) << hole;
    }
  }
}

TEST(VarianceNoise, GivesTheVectorsAskedFor) {
  const SpectrumWithBaseLine spectrum(5000, 5.0, 1e3);
  const CCalibrator calibrator = Linear(100.0, 0.2);
  const auto history = VarianceNoise(spectrum.y, calibrator, false, true, false, 0.0);
  const auto both = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
  const auto noise = VarianceNoise(spectrum.y, calibrator, false, false, false, 0.0);
  // The history holds pairs, at least two of them, and its last pair is what the plain call
  // returns.
  EXPECT_GE(history.size(), 4u);
  EXPECT_EQ(history.size() % 2, 0u);
  ASSERT_THAT(both, SizeIs(2));
  EXPECT_THAT(noise, testing::ElementsAre(both[1]));
  EXPECT_EQ(history[history.size() - 2], both[0]);
  EXPECT_EQ(history.back(), both[1]);
}

TEST(VarianceNoise, StaysANumberAfterStretchesOfLargeIntensities) {
  // The squares of large residuals leave a rest in the running sum when they leave the window.
  std::vector<double> y(3000);
  // Bursts of 300 points are followed by 700 exact zeros, where a rest below 0 would have no real
  // root.
  for (std::size_t i = 0; i < y.size(); ++i) {
    y[i] = i % 1000 < 300 ? 1e6 * std::sin(0.1 * static_cast<double>(i)) : 0.0;
  }
  for (const double massAtZero : {20.0, 100.0, 1000.0}) {
    for (const auto& levels : VarianceNoise(y, Linear(massAtZero, 0.1), false, true, false, 0.0)) {
      for (const double level : levels) ASSERT_TRUE(std::isfinite(level));
    }
  }
}

TEST(VarianceNoise, TakesAnySpectrum) {
  const CCalibrator calibrator = Linear(100.0, 1.0);
  EXPECT_THAT(VarianceNoise({}, calibrator, true, false, false, 0.0), IsEmpty());
  // Nothing lies below two thirds of the largest intensity.
  for (const auto& levels :
       VarianceNoise(std::vector<double>(100, 7.0), calibrator, true, false, false, 0.0)) {
    // Two thirds of 7 is 4.67, so no point qualifies and both levels are 0.
    EXPECT_THAT(levels, Each(0.0));
  }
  // Only intensities above the threshold make the baseline.
  std::vector<double> y(1000);
  for (std::size_t i = 0; i < y.size(); i += 2) y[i] = 5.0;
  // This peak lifts the largest intensity to 100, so that the fives lie below two thirds of it.
  // The zeros are not above the threshold of 0.0 and must not pull the baseline under 5.
  y[500] = 100.0;
  EXPECT_NEAR(VarianceNoise(y, calibrator, true, false, true, 0.0)[0][300], 5.0, 1e-9);
  // One point, and a window much wider than the spectrum.
  EXPECT_THAT(VarianceNoise({3.0}, calibrator, true, false, false, 0.0), SizeIs(2));
  EXPECT_THAT(VarianceNoise({3.0, 1.0, 2.0}, Linear(1e6, 1e-9), true, false, false, 0.0),
              SizeIs(2));
}

}  // namespace
}  // namespace ZELM::QTX
