/*
 * Runs the two top-hat baseline filters through CFilterBase on synthetic spectra and checks the
 * corrected intensities, the baseline, the noise and the error codes. A helper runs the filter
 * once as it is constructed and keeps the changed intensities, the result and the error, so that a
 * test only compares its fields. Noisy spectra are held to tolerances. Small hand-made ones,
 * without smoothing and with a window of a few points, are held to exact numbers.
 */
#include "qtx/filters/internal/baselines/TopHatBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "qtx/filters/FilterBase.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::Each;

constexpr CFilterBase::E_FilterMode kModes[] = {CFilterBase::TOP_HAT_BASELINE,
                                                CFilterBase::TOP_HAT2_BASELINE};

// The constructor takes the intensities by value and filters its own copy, so a caller can use one
// spectrum for several runs and compare input with output. The masses are not copied; a null x
// makes the indices serve as masses.
struct TopHat {
  std::vector<double> y;
  CBaseLineResult result;
  int error = 0;

  TopHat(CFilterBase::E_FilterMode mode, const CTopHatBaseLineParameter& settings,
         std::vector<double>* x, std::vector<double> intensities)
      : y(std::move(intensities)) {
    CFilterBase filter(mode, settings, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    filter.Filter(x, &y, error);
    int status;
    // The status is dropped because a refused run has no result to give; tests see that from the
    // getters returning false.
    filter.GetResult(result, status);
  }
};

TEST(TopHatBaseLine, GivesTheVarianceNoiseOverTheMassesOfItsCalibrator) {
  SpectrumWithBaseLine spectrum(2000, 5.0, 0.0);
  CTopHatBaseLineParameter settings;
  settings.Set_Calibrator(Linear(5000.0, 0.5));
  CFunction noise;
  TopHat(kModes[0], settings, &spectrum.x, spectrum.y).result.Get_NoiseFunction(noise);
  std::vector<double> masses;
  noise.GetXValues(masses);
  // Index 1000 of the calibrator lies at 5000 + 1000 * 0.5 = 5500.
  EXPECT_EQ(masses.at(1000), 5500.0);
}

TEST(TopHatBaseLine, LeavesThePeaksAndTheirNoise) {
  for (const auto mode : kModes) {
    for (const double peakHeight : {1e3, 1e4}) {
      SpectrumWithBaseLine spectrum(20000, 5.0, peakHeight);
      const TopHat run(mode, {}, &spectrum.x, spectrum.y);
      EXPECT_EQ(run.error, CQTXError::QTX_OK);
      CFunction baseLine, noise;
      double globalNoise;
      EXPECT_TRUE(run.result.Get_BaseLineFunction(baseLine));
      EXPECT_TRUE(run.result.Get_NoiseFunction(noise));
      EXPECT_TRUE(run.result.Get_Noise(globalNoise));
      // The same bounds hold for both peak heights: noise that took in the peaks would grow with
      // them.
      EXPECT_GT(globalNoise, 5.0);
      EXPECT_LT(globalNoise, 60.0);
      for (std::size_t i = 2100; i < 18000; i += 200) {
        EXPECT_NEAR(run.y[i], peakHeight, 80.0);
        EXPECT_NEAR(baseLine(spectrum.x[i], 1), spectrum.baseLine[i], 80.0);
      }
      // The opening of a smoothed spectrum can lie above a raw point, where a plain difference
      // would be negative.
      EXPECT_GE(std::ranges::min(run.y), 0.0);
    }
  }
}

TEST(TopHatBaseLine, NoiseComesFromTheEstimatorOfTheSettings) {
  SpectrumWithBaseLine spectrum(20000, 5.0, 1e3);
  std::vector<double> levels;
  // Values 0 to 2 turn on one switch each, and 3 turns on none, which leaves the default
  // estimator.
  for (const int estimator : {0, 1, 2, 3}) {
    CTopHatBaseLineParameter settings;
    settings.Set_PositiveValuesOnly(false);
    settings.Set_UseVarianceNoise(estimator == 0);
    settings.Set_UseOldHistogramNoise(estimator == 1);
    settings.Set_PeaklessNoise(estimator == 2);
    const TopHat run(CFilterBase::TOP_HAT_BASELINE, settings, &spectrum.x, spectrum.y);
    EXPECT_EQ(run.error, CQTXError::QTX_OK);
    double noise = 0.0;
    EXPECT_TRUE(run.result.Get_Noise(noise));
    // Each level must differ from those before it; in the first pass the list is empty and this
    // holds trivially.
    EXPECT_THAT(levels, Each(testing::Ne(noise)));
    EXPECT_GT(noise, 0.0);
    levels.push_back(noise);
  }
  CTopHatBaseLineParameter noNoise;
  noNoise.Set_NoNoiseCalculation(true);
  double noise;
  EXPECT_FALSE(TopHat(kModes[0], noNoise, &spectrum.x, spectrum.y).result.Get_Noise(noise));
}

// Without smoothing, and with a window of so many points in a spectrum of the masses 0 to 100.
CTopHatBaseLineParameter Window(double points) {
  CTopHatBaseLineParameter settings;
  settings.Set_Prefiltering(false);
  // At the middle mass, 50, a relative width of 0.02 spans one mass step, so 3 points need 0.06.
  settings.Set_MinimalRelativeWidthStructuringElement(0.02 * points);
  return settings;
}

TEST(TopHatBaseLine, OpensTheRangeAlone) {
  std::vector<double> y(101, 2.0);
  for (const int peak : {20, 50, 80}) y[peak] = 9.0;
  y[90] = 1.0;
  CTopHatBaseLineParameter settings = Window(3);
  settings.Set_StartMass(40.0);
  settings.Set_EndMass(95.0);
  const TopHat run(CFilterBase::TOP_HAT2_BASELINE, settings, nullptr, y);
  EXPECT_EQ(run.y[20], 9.0);
  EXPECT_EQ(run.y[39], 2.0);
  EXPECT_EQ(run.y[40], 0.0);
  // Window 3 is wider than the one-point peak, so the baseline below it is 2 and 9 - 2 = 7
  // remains. The equal peak at 20 lies before the range and keeps its 9.
  EXPECT_EQ(run.y[50], 7.0);
  EXPECT_EQ(run.y[80], 7.0);
  EXPECT_EQ(run.y[95], 0.0);
  EXPECT_EQ(run.y[96], 2.0);
}

TEST(TopHatBaseLine, ShiftsTheSpectrumByItsLowerMedian) {
  // Above the baseline of 1 the range has the heights 5 6 0 1 2 3 4 0 7, and a last point that does
  // not count.
  std::vector<double> y(101, 1.0);
  const double heights[] = {5, 6, 0, 1, 2, 3, 4, 0, 7, 9};
  for (int i = 0; i < 10; ++i) y[i] += heights[i];
  CTopHatBaseLineParameter settings = Window(5);
  settings.Set_SubtractMedian(true);
  settings.Set_StartMass(0.0);
  settings.Set_EndMass(9.0);
  const TopHat run(CFilterBase::TOP_HAT2_BASELINE, settings, nullptr, y);
  // Sorted, the nine heights are 0 0 1 2 3 4 5 6 7. The shift is 2, the one just below the middle,
  // so 5 becomes 3. With the last height, 9, counted as well, the lower median would be 3.
  EXPECT_EQ(run.y[0], 3.0);
  // Point 50 is outside the range: no baseline comes off, but the shift does, 1 - 2 = -1.
  EXPECT_EQ(run.y[50], -1.0);
  CFunction baseLine;
  run.result.Get_BaseLineFunction(baseLine);
  // The baseline takes up the shift: 1 + 2 = 3.
  EXPECT_EQ(baseLine(0.0, 1), 3.0);
}

TEST(TopHatBaseLine, RefusesWhatItCannotOpen) {
  const struct {
    std::size_t masses, size;
    double start, end;
    int error;
  } cases[] = {{3, 3, 2, 10, CQTXError::QTX_OK},
               {2, 2, 2, 10, CQTXError::FILTER_ARRAYSIZE},
               {4, 5, 2, 10, CQTXError::FILTER_ARRAYSIZE},
               {9, 9, 7, 3, CQTXError::FILTER_INVALID_PARAMETER_VALUE},
               {9, 9, 4, 4, CQTXError::FILTER_INVALID_PARAMETER_VALUE},
               {9, 9, 0, 8, CQTXError::FILTER_INVALID_PARAMETER_VALUE},
               {9, 9, 50, 60, CQTXError::FILTER_INVALID_PARAMETER_VALUE}};
  for (const auto mode : kModes) {
    for (const auto& c : cases) {
      std::vector<double> x(c.masses);
      // Masses start at 2, so nine points end at 10. A start of 0 is refused, while an end of 10
      // beyond three points is accepted.
      for (std::size_t i = 0; i < x.size(); ++i) x[i] = 2.0 + static_cast<double>(i);
      CTopHatBaseLineParameter settings;
      settings.Set_StartMass(c.start);
      settings.Set_EndMass(c.end);
      const std::vector<double> y(c.size, 4.0);
      const TopHat run(mode, settings, &x, y);
      EXPECT_EQ(run.error, c.error);
      CFunction baseLine;
      EXPECT_EQ(run.result.Get_BaseLineFunction(baseLine), c.error == CQTXError::QTX_OK);
      // A flat spectrum is all baseline, so success must change it and a refusal must leave it
      // untouched.
      EXPECT_EQ(run.y == y, c.error != CQTXError::QTX_OK);
    }
    int error = 0;
    CFilterBase(mode).Filter(nullptr, nullptr, error);
    EXPECT_EQ(error, CQTXError::FILTER_POINTER);
  }
}

}  // namespace
}  // namespace ZELM::QTX
