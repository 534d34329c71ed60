/*
 * Checks the noise levels of CHistogramNoiseV2 on made-up spectra whose answer is known beforehand
 * or follows from another run. Nearly all tests pass a spectrum and a set of options to LevelsOf,
 * which turns the resulting function back into a curve of levels, and compare these levels, their
 * number or their average. The last two call CalculateNoise themselves, to reach the long
 * parameter list and the error answers. The random engines declared here keep their default seed,
 * so each run draws the same numbers.
 */
#include "qtx/noise/HistogramNoiseV2.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

#include "qtx/foundation/QTXError.h"
#include "qtx/noise/internal/NoiseCurve.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/NoisySpectrum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Options = CHistogramNoiseV2::Options;

// The levels of all segments.
NoiseCurve LevelsOf(const NoisySpectrum& spectrum, const Options& options) {
  // An average that is never written stays at -1, which makes the tolerance of the check below
  // negative, so that it fails.
  double average = -1.0;
  CFunction noise;
  EXPECT_EQ(CHistogramNoiseV2().CalculateNoise(spectrum.x, spectrum.y, 100, 3000, options, average,
                                               noise),
            1);
  // Reads the levels back from the function, at its own supporting positions, so that the tests
  // see what a caller would get from it. The average must be that of these same levels.
  NoiseCurve curve;
  noise.GetXValues(curve.positions);
  noise(curve.positions, curve.levels);
  EXPECT_NEAR(curve.Average(), average, 1e-9 * average);
  return curve;
}

// Noise that varies with the mass by more than a factor of ten.
NoisySpectrum VaryingNoise() {
  NoisySpectrum spectrum(20000, 10, 500);
  for (std::size_t i = 0; i < spectrum.y.size(); ++i) {
    // The factor runs between 0.2 and 2.2, a ratio of 11. Its period is some 1257 in mass, so the
    // levels rise and fall more than twice between 100 and 3000.
    spectrum.y[i] *= 1.2 + std::sin(spectrum.x[i] / 200.0);
  }
  return spectrum;
}

// Each switch must do the same as one step of NoiseCurve applied to the levels found without it.
// The expected curve therefore starts from the plain one again before each step; otherwise the
// steps would add up.
TEST(HistogramNoiseV2, ChangesTheLevelsOneStepPerSwitch) {
  const NoisySpectrum spectrum = VaryingNoise();
  const NoiseCurve plain = LevelsOf(spectrum, {});
  // Ends the test at once on another count, as the lambda below uses one index for two curves.
  ASSERT_EQ(plain.levels.size(), 20u);
  const auto expectLevels = [&](const Options& options, const NoiseCurve& expected) {
    const NoiseCurve noise = LevelsOf(spectrum, options);
    EXPECT_EQ(noise.positions, plain.positions);
    for (std::size_t i = 0; i < noise.levels.size(); ++i) {
      EXPECT_NEAR(noise.levels[i], expected.levels[i], 1e-9) << i;
    }
  };
  NoiseCurve expected = plain;
  expected.RiseToMaximum();
  // Without a difference here, a switch that is ignored would pass as well.
  EXPECT_NE(expected.levels, plain.levels);
  expectLevels({.monotoneNoiseFct = true}, expected);

  expected = plain;
  expected.FlattenToSmallest();
  expectLevels({.noiseFromSmallestSegment = true}, expected);

  expected = plain;
  // The floor is 30 up to mass 1000 and falls to nothing at 2000, so it is 15 at 1500. Only levels
  // below it change.
  expected.RaiseToChemicalNoise({0, 30, 1000, 2000});
  EXPECT_NE(expected.levels, plain.levels);
  expectLevels({.chemicalNoise = {0, 30, 1000, 2000}}, expected);

  expected = plain;
  expected.RaiseLowMasses();
  // The range already begins at 100, so the lower limit of 20 in this mode does not move the
  // segments, and the positions stay equal.
  expectLevels({.instrumentMode = INSTRUMENT_FRAGMENT_TOF}, expected);
}

TEST(HistogramNoiseV2, IsThreeDeviationsOnAnyBaseline) {
  NoisySpectrum spectrum(20000, 0, 0);
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 12.0);
  for (const double baseline : {0.0, 300.0}) {
    for (std::size_t i = 0; i < spectrum.y.size(); ++i) {
      // The baseline falls from about 254 at mass 100 to 2 at mass 3000. The expected noise stays
      // at 3 * 12 = 36, because heights above the neighbouring minima hardly notice so slow a
      // slope.
      spectrum.y[i] = baseline * std::exp(-spectrum.x[i] / 600.0) + noise(random);
    }
    EXPECT_NEAR(LevelsOf(spectrum, {}).Average(), 36.0, 4.0) << baseline;
  }
}

TEST(HistogramNoiseV2, LooksAtWhatStandsAboveTheBaseline) {
  NoisySpectrum spectrum(20000, 10, 500);
  const NoiseCurve heights = LevelsOf(spectrum, {});
  const NoiseCurve corrected = LevelsOf(spectrum, {.subtractMorphologicalBaseline = true});
  const NoiseCurve intensities = LevelsOf(spectrum, {.useDiff = false});
  // Shifts the spectrum in place, so the three curves to compare with had to be taken before.
  // Heights and the subtracted opening cancel the shift of 1000, whereas plain intensities carry
  // it in full.
  for (double& y : spectrum.y) y += 1000;
  EXPECT_NEAR(LevelsOf(spectrum, {}).Average(), heights.Average(), 1e-6);
  EXPECT_NEAR(LevelsOf(spectrum, {.subtractMorphologicalBaseline = true}).Average(),
              corrected.Average(), 1e-6);
  EXPECT_NEAR(LevelsOf(spectrum, {.useDiff = false}).Average(), intensities.Average() + 1000, 1e-6);
}

TEST(HistogramNoiseV2, FromLogarithmsHoldsInAnyUnit) {
  constexpr double kUnit = 1e-4;
  const NoisySpectrum spectrum(20000, 10, 500);
  NoisySpectrum scaled = spectrum;
  for (double& y : scaled.y) y *= kUnit;
  for (const auto mode : {CHistogramNoiseParameter::kDefaultHistogramNoiseMode,
                          CHistogramNoiseParameter::QUANTILE_MODE}) {
    Options options{.logScaling = true, .minimalNoise = 1.0, .mode = mode};
    const double noise = LevelsOf(spectrum, options).Average();
    // The minimal noise has a unit too. Left at 1.0 it would lie far above the scaled levels,
    // which are ten thousand times smaller, and would replace them.
    options.minimalNoise = kUnit;
    EXPECT_NEAR(LevelsOf(scaled, options).Average() / kUnit, noise, 1e-6 * noise) << mode;
  }
}

TEST(HistogramNoiseV2, LimitsTheDynamicToThatOfTheResidual) {
  // The same noise everywhere, on a baseline whose smooth hump the levels follow.
  NoisySpectrum spectrum(20000, 10, 0);
  for (std::size_t i = 10000; i < 18000; ++i) {
    const double phase = static_cast<double>(i - 10000) / 8000 * std::numbers::pi;
    // The squared sine starts and ends at 0 without a kink and reaches 2000 at point 14000. Levels
    // made from intensities follow it, although the noise itself is the same throughout.
    spectrum.y[i] += 2000 * std::sin(phase) * std::sin(phase);
  }
  const auto dynamic = [&](const Options& options) {
    const std::vector<double> levels = LevelsOf(spectrum, options).levels;
    return *std::ranges::max_element(levels) / *std::ranges::min_element(levels);
  };
  EXPECT_GT(dynamic({.useDiff = false}), 50);
  EXPECT_LT(dynamic({.useDiff = false, .limitDynamic = true}), 8);
}

TEST(HistogramNoiseV2, LeavesOutIsotopes) {
  // Peaks of 1000 in pairs at the distance of isotopes, among small ones without a partner.
  NoisySpectrum spectrum(2001, 0, 0);
  for (std::size_t i = 0; i < spectrum.x.size(); ++i) {
    spectrum.x[i] = 100 + 0.05 * static_cast<double>(i);
    const std::size_t inGroup = i % 200;
    // The even points 22 to 60 of each group of 200 carry these peaks. Points are 0.05 apart, so
    // 22 pairs with 42, one mass unit on, and 40 with 60. The zeros between make each of them a
    // maximum of its own.
    const bool isIsotope = inGroup > 20 && inGroup <= 60 && i % 2 == 0;
    // The even points 102 to 116 span only 0.7 mass units, too little for a partner one unit away.
    // Their heights lie between 1 and 1.096, hence the limit of 2 below.
    const bool isNoise = inGroup > 100 && inGroup < 118 && i % 2 == 0;
    spectrum.y[i] = isIsotope ? 1000 : isNoise ? 1 + 0.001 * static_cast<double>(i * 7 % 97) : 0;
  }
  EXPECT_GT(LevelsOf(spectrum, {}).Average(), 100);
  EXPECT_LT(LevelsOf(spectrum, {.useDistanceBasedCleanup = true}).Average(), 2);
}

TEST(HistogramNoiseV2, IsotopesOverNothingAreNoNoise) {
  NoisySpectrum spectrum(50000, 0, 0);
  const double step = spectrum.x[1] - spectrum.x[0];
  for (int k = 0; k < 60; ++k) {
    const double mass = 150 + 45.3 * k, height = 500 + 50 * k;
    // Three peaks one mass unit apart, so that each has a neighbour at the distance of isotopes.
    // The lowest group is 500 high, far above the 100 that the noise must stay under.
    for (int i = 0; i < 3; ++i) Gaussian{mass + i, 0.1, height}.AddTo(spectrum.y, 100, step);
  }
  // Rounding turns the tails below 0.5 into exact zeros, which leaves nothing between the groups.
  for (double& y : spectrum.y) y = std::round(y);
  EXPECT_LT(LevelsOf(spectrum, {.useDistanceBasedCleanup = true}).Average(), 100);
}

TEST(HistogramNoiseV2, IsThatOfTheCodesOfADigitizerInAnyUnit) {
  NoisySpectrum codes(100000, 0, 0);
  std::mt19937 random;
  std::normal_distribution<double> noise(30.0, 2.0);
  for (double& y : codes.y) y = std::round(noise(random));
  const Options options{.useDiff = false, .subtractMorphologicalBaseline = true};
  const double expected = LevelsOf(codes, options).Average();
  // Multiples of these units are rounded in binary, so steps between neighbouring codes that were
  // equal may differ in their last digits. The levels must not depend on that.
  for (const double unit : {0.01, 1.0 / 3.0, 7.1}) {
    NoisySpectrum scaled = codes;
    for (double& y : scaled.y) y *= unit;
    EXPECT_NEAR(LevelsOf(scaled, options).Average() / unit, expected, 1e-9 * expected) << unit;
  }
}

TEST(HistogramNoiseV2, CutsTheSpectrumIntoSegments) {
  NoisySpectrum spectrum(321, 0, 0);
  for (std::size_t i = 1; i < 321; i += 2) {
    // Every odd point is a maximum between zeros, 160 in all. The remainders are the odd numbers
    // from 1 to 159, each twice, so the heights are spread evenly from 11 to 169 in a mixed order.
    spectrum.y[i] = 10 + static_cast<double>(i * 7919 % 160);
  }
  EXPECT_EQ(LevelsOf(spectrum, {}).levels.size(), 3u);
  EXPECT_EQ(LevelsOf(spectrum, {.maxSegments = 1}).levels.size(), 1u);
  EXPECT_EQ(LevelsOf(spectrum, {.mode = CHistogramNoiseParameter::QUANTILE_MODE}).levels.size(),
            1u);
}

TEST(HistogramNoiseV2, TakesItsOptionsInARow) {
  const NoisySpectrum spectrum = VaryingNoise();
  const Options options = {.useDiff = true,
                           .maxSegments = 15,
                           .minimalNoise = 2,
                           .monotoneNoiseFct = true,
                           .chemicalNoise = {0, 30, 1000, 2000},
                           .instrumentMode = INSTRUMENT_FRAGMENT_TOF};
  double average;
  CFunction noise;
  // The compiler can't notice two switches that have changed places in this list. Of the five in a
  // row after the mode only the third, the monotone one, is true, so a shift by one would show in
  // the average.
  const int status = CHistogramNoiseV2().CalculateNoise(
      spectrum.x, spectrum.y, 100, 3000, false, true, 15, 2, {0, 30, 1000, 2000}, average, noise,
      CHistogramNoiseParameter::NORMAL_MODE, false, false, true, false, false,
      INSTRUMENT_FRAGMENT_TOF);
  EXPECT_EQ(status, 1);
  EXPECT_NEAR(average, LevelsOf(spectrum, options).Average(), 1e-9);
}

TEST(HistogramNoiseV2, AnswersForTooFewAndUnequalData) {
  const CHistogramNoiseV2 estimator;
  double average = -1;
  CFunction noise;
  EXPECT_EQ(estimator.CalculateNoise({1, 2}, {1}, 0, 9, Options(), average, noise),
            CQTXError::CHISTOGRAMNOISE_ARRAYSIZE);
  EXPECT_EQ(average, -1);
  // Three points are too few for segments. The average is then the step of 4 between neighbouring
  // intensities, and the function remains untouched.
  EXPECT_EQ(estimator.CalculateNoise({1, 2, 3}, {1, 5, 9}, 0, 9, Options(), average, noise), 1);
  EXPECT_EQ(average, 4);
  EXPECT_EQ(noise(2, 1), 0);  // left as it was
  // The smoothing refuses empty data, and its status comes back before the average is written,
  // which therefore still holds the 4 of the call before.
  EXPECT_EQ(estimator.CalculateNoise({}, {}, 0, 9, {.limitDynamic = true}, average, noise),
            CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  EXPECT_EQ(average, 4);
}

}  // namespace
}  // namespace ZELM::QTX
