/*
 * Checks that the mean baseline comes off in place, that the reported curves and the average noise
 * agree with each other, and which error comes first when something is missing.
 */
#include "qtx/filters/internal/baselines/MeanBaseLineImp.h"

#include <gtest/gtest.h>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

TEST(MeanBaseLine, TakesTheMeanOffAndReportsTheNoise) {
  const SpectrumWithBaseLine spectrum(10001, 5.0, 0.0);
  std::vector<double> y = spectrum.y;
  CMeanBaselineParameter settings;
  // Index i becomes mass 100 + 0.1 * i, which matches the 10001 masses of the spectrum. So the
  // curves can be read at spectrum.x although the filter never gets it.
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 0.1)));
  settings.Set_StartMass(500.0);  // makes no difference
  int error = 0;
  CFilterBase filter(CFilterBase::MEAN_BASELINE, settings, error);
  filter.Filter(nullptr, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);

  CBaseLineResult result;
  filter.GetResult(result, error);
  CFunction baseLine, noiseFunction;
  double noise = 0.0;
  EXPECT_TRUE(result.Get_BaseLineFunction(baseLine));
  EXPECT_TRUE(result.Get_NoiseFunction(noiseFunction));
  EXPECT_TRUE(result.Get_Noise(noise));
  double sum = 0.0;
  for (std::size_t i = 0; i < y.size(); ++i) {
    // What was taken off, added again, must give the original intensity.
    EXPECT_NEAR(y[i] + baseLine(spectrum.x[i], 1), spectrum.y[i], 1e-6);
    sum += noiseFunction(spectrum.x[i], 1);
  }
  // The single noise value is the mean of the noise curve over all points.
  EXPECT_NEAR(noise, sum / 10001.0, 1e-6);
}

TEST(MeanBaseLine, NeedsACalibratorAndASpectrum) {
  CMeanBaseLineImp filter;
  std::vector<double> y{1.0, 2.0}, none;
  int error = 0;
  filter.Filter(nullptr, &y, error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOCALIB);
  // No calibrator is set here either, but the spectrum is checked first, so its error wins.
  filter.Filter(nullptr, nullptr, error);
  EXPECT_EQ(error, CQTXError::FILTER_POINTER);
  filter.Filter(nullptr, &none, error);
  EXPECT_EQ(error, CQTXError::FILTER_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
