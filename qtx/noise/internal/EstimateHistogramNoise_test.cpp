/*
 * Runs the estimators through their common entry point on synthetic spectra and compares the
 * average noise with the scatter put in. Most cases go through AverageNoise, which also demands
 * status 1, and change one setting at a time to show its effect. The last case calls the three
 * estimators directly and expects exactly the same numbers from the entry point, which pins both
 * the choice of estimator and the defaults passed on.
 */
#include "qtx/noise/internal/EstimateHistogramNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/noise/HistogramNoiseV3.h"
#include "qtx/numerics/internal/OneCount.h"
#include "qtx/testing/NoisySpectrum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

double AverageNoise(const NoisySpectrum& spectrum, const CHistogramNoiseParameter& settings) {
  // No noise level is negative, so an average that was never written fails the lower bounds of the
  // tests.
  double average = -1.0;
  CFunction noise;
  EXPECT_EQ(EstimateHistogramNoise(spectrum.x, spectrum.y, 100, 3000, settings,
                                   OneCount(spectrum.y), average, noise),
            1);
  return average;
}

TEST(EstimateHistogramNoise, RecoversTheNoiseUnderPeaksOfAnyHeight) {
  using Change = std::function<void(CHistogramNoiseParameter&)>;
  // Each change is applied to fresh settings, so the variants do not add up.
  const Change changes[] = {
      [](auto& p) { p.Set_UseOldHistogramNoise(true); },
      [](auto& p) { p.Set_PeaklessNoise(true); },
      [](auto& p) { p.Set_UseDiff(true); },
      [](auto& p) { p.Set_UseDiff(false); },
      [](auto& p) { p.Set_LimitDynamic(true); },
      [](auto& p) { p.Set_HistogramNoiseMode(CHistogramNoiseParameter::QUANTILE_MODE); },
      [](auto& p) { p.Set_LogScalingForNoise(true); },
  };
  for (const Change& change : changes) {
    CHistogramNoiseParameter settings;
    settings.Set_UseDistanceBasedCleanup(false);
    change(settings);
    for (const double sigma : {1.0, 20.0}) {
      const double noise = AverageNoise({50000, sigma, 100 * sigma}, settings);
      EXPECT_GT(noise, 1.5 * sigma);
      EXPECT_LT(noise, 3.0 * sigma);
      // With the third argument ten times as large, the average may move by a tenth at most; for a
      // sigma of 20 it has to stay between 30 and 60 in the first place.
      EXPECT_NEAR(AverageNoise({50000, sigma, 1000 * sigma}, settings), noise, 0.1 * noise);
    }
  }
}

TEST(EstimateHistogramNoise, PeaksWithoutLongFlanksCountAsNoise) {
  constexpr double kSigma = 20.0;
  const NoisySpectrum spectrum(50000, kSigma, 100 * kSigma);
  CHistogramNoiseParameter settings;
  settings.Set_PeaklessNoise(true);
  // The same spectrum gives less than 50 here and more than 70 below, once the flanks no longer
  // qualify as those of peaks.
  EXPECT_LT(AverageNoise(spectrum, settings), 2.5 * kSigma);
  settings.Set_PeaklessNoiseFactor(0.5);  // steeper than any flank
  EXPECT_GT(AverageNoise(spectrum, settings), 3.5 * kSigma);
  // Back to the default factor, so that the minimal width alone accounts for the second rise.
  settings.Set_PeaklessNoiseFactor(CHistogramNoiseParameter::kDefaultPeaklessNoiseFactor);
  settings.Set_PeaklessNoiseMinWidth(50);
  EXPECT_GT(AverageNoise(spectrum, settings), 3.5 * kSigma);
}

TEST(EstimateHistogramNoise, AMonotoneNoiseRisesToItsMaximum) {
  NoisySpectrum spectrum(20000, 10, 500);
  // Scales the intensities by a V with its low point at mass 1000: the factor is 1 there, 2.8 at
  // mass 100 and 5 at mass 3000. The noise thus falls before it rises, which a monotone curve must
  // not show.
  for (std::size_t i = 0; i < spectrum.y.size(); ++i)
    spectrum.y[i] *= 1.0 + std::abs(spectrum.x[i] - 1000.0) / 500.0;
  for (const bool isMonotone : {false, true}) {
    CHistogramNoiseParameter settings;
    settings.Set_MonotoneNoiseFct(isMonotone);
    double average;
    CFunction noise;
    EstimateHistogramNoise(spectrum.x, spectrum.y, 100, 3000, settings, OneCount(spectrum.y),
                           average, noise);
    std::vector<double> masses, levels;
    noise.GetXValues(masses);
    noise(masses, levels);
    // Only the levels before the largest one are compared; what follows the maximum may fall in
    // either mode.
    EXPECT_EQ(std::is_sorted(levels.begin(), std::ranges::max_element(levels)), isMonotone);
  }
}

TEST(EstimateHistogramNoise, OnlyTheDefaultOfAnInstrumentYieldsToTheUnit) {
  const NoisySpectrum scaled(20000, 1e-3, 1.0);
  CHistogramNoiseParameter settings;
  settings.Set_InstrumentMode(INSTRUMENT_REFLECTOR_TOF);
  // The whole spectrum is scaled to a sigma of about a thousandth, so a minimum meant for raw
  // counts would swamp it. The instrument's own default has to give way here, whereas the explicit
  // minimum of 1 below holds and becomes the average.
  EXPECT_LT(AverageNoise(scaled, settings), 0.01);
  settings.Set_MinimalNoise(1.0);
  EXPECT_EQ(AverageNoise(scaled, settings), 1.0);
}

TEST(EstimateHistogramNoise, ChoosesTheGeneration) {
  const NoisySpectrum spectrum(20000, 10, 500);
  CHistogramNoiseParameter settings;
  double v1, v2, v3;
  CFunction noise;
  // The literal arguments repeat the defaults of the settings. The comparisons below are exact, so
  // a changed default has to be changed here too.
  CHistogramNoise().CalculateNoise(spectrum.x, spectrum.y, 100, 3000, false, 20, 0, v1, noise);
  CHistogramNoiseV2().CalculateNoise(spectrum.x, spectrum.y, 100, 3000,
                                     CHistogramNoiseV2::Options::From(settings, 1.0), v2, noise);
  CHistogramNoiseV3().CalculateNoise(spectrum.x, spectrum.y, 100, 3000, 20, 0, {}, 1.1, 10, v3,
                                     noise);
  EXPECT_EQ(AverageNoise(spectrum, settings), v2);
  settings.Set_PeaklessNoise(true);
  EXPECT_EQ(AverageNoise(spectrum, settings), v3);
  // The peakless flag is still set, so this also checks that the old estimator takes precedence.
  settings.Set_UseOldHistogramNoise(true);
  EXPECT_EQ(AverageNoise(spectrum, settings), v1);
}

}  // namespace
}  // namespace ZELM::QTX
