/*
 * Checks baselines and noise against sums made anew, against spectra of known level and noise, and
 * against input that is hard to handle. PlainRound() repeats one round of the estimator from the
 * levels of the round before, and the first test walks through the history of VarianceNoise() with
 * it, two vectors to a round. The other tests look at results alone. A calibrator matters to the
 * estimate through the number of points it puts into a window.
 */
#include "qtx/noise/internal/VarianceNoise.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::IsEmpty;
using ::testing::Pointwise;
using ::testing::SizeIs;

using internal::Linear;

using Levels = VarianceNoiseEstimator::Levels;

// A round that adds up both windows anew at every step.
Levels PlainRound(const std::vector<double>& y, int width, double threshold, const Levels& before) {
  const auto sum = [](const std::map<int, double>& window) {
    double total = 0.0;
    for (const auto& [step, value] : window) total += value;
    return total;
  };
  const int size = static_cast<int>(y.size());
  Levels levels = before;
  std::map<int, double> intensities, squares;  // by the step that brought them
  double sigma = 0.0;
  for (int i = 0; i < size + width; ++i) {
    // The window holds the steps i - width + 1 to i. With a width of 0 the key i is not in the map
    // yet, so nothing ever leaves, as in the estimator.
    intensities.erase(i - width);
    squares.erase(i - width);
    const double bound = i < size ? before.noise[i] * 2.0 / 3.0 : 0.0;
    const bool enters = i < size && y[i] > threshold && y[i] - before.baseLine[i] <= bound;
    if (enters) intensities[i] = y[i];
    const int middle = i - width / 2;
    if (middle >= 0 && middle < size) {
      levels.baseLine[middle] = sum(intensities) / std::max(intensities.size() * 1.0, 1.0);
      const double residual = y[middle] - levels.baseLine[middle];
      // Past the last point the bound is 0, so only points not above their baseline still count.
      // The sigma is that of the step before.
      if ((enters || i >= size) && residual <= bound && !(i > width && residual > 2.0 * sigma)) {
        squares[i] = residual * residual;
      }
    }
    // An empty window gives 0 - 1.0 = -1.0 here, which the lower limit of 1 turns into a usable
    // divisor.
    sigma = std::sqrt(sum(squares) / std::max(squares.size() - 1.0, 1.0));
    if (i >= width) levels.noise[i - width] = 3.0 * sigma;
  }
  return levels;
}

TEST(VarianceNoise, EqualsPlainSumsOverItsWindows) {
  constexpr std::size_t kSize = 450;
  constexpr double kThreshold = 235.0;  // within the noise of the last points
  const std::vector<double> y = SpectrumWithBaseLine(kSize, 20.0, 3e3).y;
  // Windows from a seventh of the spectrum to more than all of it, then of one point and of none.
  for (const CCalibrator& calibrator :
       {Linear(0.0, 1.0), Linear(100.0, 1.0), Linear(900.0, 1.0), Linear(1500.0, 1.0),
        Linear(-224.0, 1.0), Linear(-224.5, 1.0)}) {
    // For the offset -224.5 the middle mass is 0.5 * (-224.5 + 224.5) = 0. Both limits around it
    // coincide, and the width is 0.
    const auto width = static_cast<int>(CountPointsAroundMiddle(calibrator, kSize));
    SCOPED_TRACE(width);
    const auto history = VarianceNoise(y, calibrator, true, true, true, kThreshold);
    ASSERT_GE(history.size(), 4u);
    // These are the levels from which the estimator starts here: a baseline of 0 and the largest
    // intensity as the noise.
    Levels expected{std::vector(kSize, 0.0), std::vector(kSize, std::ranges::max(y))};
    for (std::size_t i = 0; i < history.size(); i += 2) {
      expected = PlainRound(y, width, kThreshold, expected);
      // Running sums round differently from fresh ones, hence the tolerance.
      EXPECT_THAT(history[i], Pointwise(DoubleNear(1e-8), expected.baseLine));
      EXPECT_THAT(history[i + 1], Pointwise(DoubleNear(1e-8), expected.noise));
    }
  }
}

TEST(VarianceNoise, FindsTheNoiseUnderPeaksOfAnyHeight) {
  constexpr std::size_t kSize = 20000;
  const CCalibrator calibrator = Linear(100.0, 0.05);
  for (const double peakHeight : {1e3, 1e4}) {
    SpectrumWithBaseLine spectrum(kSize, 5.0, peakHeight);
    for (std::size_t i = 0; i < kSize; ++i) spectrum.y[i] += 50.0 - spectrum.baseLine[i];
    const auto levels = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
    ASSERT_THAT(levels, SizeIs(2));
    for (std::size_t i = 0; i < kSize; i += 500) {
      EXPECT_NEAR(levels[0][i], 50.0, 3.0);
      // The noise is given as three standard deviations, 3 * 5 = 15.
      EXPECT_NEAR(levels[1][i], 15.0, 6.0);
    }
  }
}

TEST(VarianceNoise, PassesOverIntensitiesThatAreNoNumbers) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const CCalibrator calibrator = Linear(100.0, 0.05);
  SpectrumWithBaseLine spectrum(20000, 5.0, 1e3);
  const auto expected = VarianceNoise(spectrum.y, calibrator, true, false, false, 0.0);
  // None of these may enter a running sum, where it would spoil all later steps: infinity minus
  // infinity is no number. The comparison with kAnyIntensity is strict, which keeps -infinity out.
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
  EXPECT_GE(history.size(), 4u);
  EXPECT_EQ(history.size() % 2, 0u);
  ASSERT_THAT(both, SizeIs(2));
  EXPECT_THAT(noise, testing::ElementsAre(both[1]));
  // A round that changes more than the one before is dropped before it reaches the history, so the
  // last pair is the result in either case.
  EXPECT_EQ(history[history.size() - 2], both[0]);
  EXPECT_EQ(history.back(), both[1]);
}

TEST(VarianceNoise, StaysANumberAfterStretchesOfLargeIntensities) {
  // The squares of large residuals leave a rest in the running sum when they leave the window.
  std::vector<double> y(3000);
  for (std::size_t i = 0; i < y.size(); ++i) {
    y[i] = i % 1000 < 300 ? 1e6 * std::sin(0.1 * static_cast<double>(i)) : 0.0;
  }
  // The windows have about 480, 700 and 3400 points. The first fits wholly into the 700 zeros,
  // where rounding may leave a sum slightly below 0, whose root would be no number.
  for (const double massAtZero : {20.0, 100.0, 1000.0}) {
    for (const auto& levels : VarianceNoise(y, Linear(massAtZero, 0.1), false, true, false, 0.0)) {
      for (const double level : levels) ASSERT_TRUE(std::isfinite(level));
    }
  }
}

TEST(VarianceNoise, MassesOfAFrequencyAxisMayHaveNoEnd) {
  CICRCalibrationConstants cell;
  cell.m_nCalibMode = 0;
  cell.m_dML1 = 1e8;
  cell.m_bTilt = true;
  cell.m_nTD = 100000;
  cell.m_dFRLow = 5e4;  // from m/z 100 to 2000
  cell.m_dSWh = 9.5e5;
  // The lowest frequency is 5e4 / 1e6 = 0.05 of the highest, above the limit of 0.001, so the end
  // masses are averaged: (100 + 2000) / 2 = 1050.
  EXPECT_NEAR(MassInTheMiddle(CCalibrator(cell), 100000), 1050.0, 1.0);
  cell.m_dSWh = 1e6;
  for (const double lowest : {0.0, 20.0, 500.0}) {
    cell.m_dFRLow = lowest;
    // The point in the middle has a frequency near 5e5, and 1e8 / 5e5 = 200. An average of the end
    // masses would follow the last one towards infinity.
    EXPECT_NEAR(MassInTheMiddle(CCalibrator(cell), 100000), 200.0, 0.3) << lowest;
  }
}

TEST(VarianceNoise, TakesAnySpectrum) {
  const CCalibrator calibrator = Linear(100.0, 1.0);
  EXPECT_THAT(VarianceNoise({}, calibrator, true, false, false, 0.0), IsEmpty());
  // Nothing lies below two thirds of the largest intensity.
  for (const auto& levels :
       VarianceNoise(std::vector<double>(100, 7.0), calibrator, true, false, false, 0.0)) {
    // All heights of 7 exceed the first bound, 7 * 2 / 3 = 4.67, so both windows stay empty, and
    // an empty window gives 0.
    EXPECT_THAT(levels, Each(0.0));
  }
  // Only intensities above the threshold make the baseline.
  std::vector<double> y(1000);
  for (std::size_t i = 0; i < y.size(); i += 2) y[i] = 5.0;
  // The peak makes the other points low: without it the bound would be 5 * 2 / 3 = 3.33, and no 5
  // would enter the baseline.
  y[500] = 100.0;
  EXPECT_NEAR(VarianceNoise(y, calibrator, true, false, true, 0.0)[0][300], 5.0, 1e-9);
  // One point, and a window much wider than the spectrum.
  EXPECT_THAT(VarianceNoise({3.0}, calibrator, true, false, false, 0.0), SizeIs(2));
  // The estimator limits the width to twice the number of points, 6 in this case.
  EXPECT_THAT(VarianceNoise({3.0, 1.0, 2.0}, Linear(1e6, 1e-9), true, false, false, 0.0),
              SizeIs(2));
}

}  // namespace
}  // namespace ZELM::QTX
