/*
 * Checks the background functions on synthetic spectra with a known baseline and on straight noise
 * lines whose results can be worked out by hand. One test goes through ranges of numeric enum
 * values, so that a baseline filter without a decision in FilterOf makes it fail.
 */
#include "qtx/peakfinding/internal/SpectrumBackground.h"

#include <gtest/gtest.h>

#include <set>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Joins the points linearly. The function also answers beyond its last point: the line from 0 to 1
// is read at 600 below.
CFunction Line(const std::vector<double>& x, const std::vector<double>& y) {
  int error;
  return CFunction(CFunction::FM_LINEAR, x, y, error);
}

TEST(SpectrumBackground, TakesTheBaselineOff) {
  SpectrumWithBaseLine spectrum(20000, 5.0, 500.0);
  CMedianBaseLineParameter settings;
  // The 20000 points run from mass 100 to 1100, so index 10000 lies at about 600, the mass at
  // which the baseline function is read below.
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(100.0, 1000.0 / 19999.0)));
  SpectrumBackground background;
  // The subtraction overwrites its input, so it works on a copy, and spectrum.y stays as the
  // reference.
  std::vector<double> intensities = spectrum.y;
  ASSERT_EQ(background.SubtractBaseLine(&settings, intensities), CQTXError::QTX_OK);
  EXPECT_NEAR(intensities[10000], spectrum.y[10000] - spectrum.baseLine[10000], 10.0);
  EXPECT_NEAR((*background.baseLine)(600.0, 1), spectrum.baseLine[10000], 10.0);
  EXPECT_TRUE(background.noise && background.noiseFunction);

  // A noise that is known already stays.
  SpectrumBackground withNoise;
  // The level is 7 everywhere, so an exact comparison shows whether the filter's own noise has
  // replaced it.
  withNoise.noiseFunction = Line({0.0, 1.0}, {7.0, 7.0});
  intensities = spectrum.y;
  withNoise.SubtractBaseLine(&settings, intensities);
  EXPECT_EQ((*withNoise.noiseFunction)(600.0, 1), 7.0);
}

TEST(SpectrumBackground, LeavesSpectraAloneWithoutABaselineForThem) {
  const SpectrumWithBaseLine spectrum(1000, 5.0, 500.0);
  std::vector<double> intensities = spectrum.y;
  const CBaseLineParameter general;
  const CTangentialBaseLineParameter tangential;
  for (const CBaseLineParameter* settings :
       std::initializer_list<const CBaseLineParameter*>{nullptr, &general, &tangential}) {
    SpectrumBackground background;
    // The same vector passes through all three rounds without being restored, as none of them may
    // change it.
    EXPECT_EQ(background.SubtractBaseLine(settings, intensities), CQTXError::QTX_OK);
    EXPECT_EQ(intensities, spectrum.y);
    EXPECT_FALSE(background.baseLine || background.noise || background.noiseFunction);
  }
  // What a filter answers is passed on.
  std::vector<double> none;
  // Median settings do have a filter, so the empty vector gets as far as the filter, whose size
  // error must come back.
  const CMedianBaseLineParameter median;
  EXPECT_EQ(SpectrumBackground().SubtractBaseLine(&median, none), CQTXError::FILTER_ARRAYSIZE);
}

// A new filter for baselines gets its case in FilterOf, or is named here.
TEST(SpectrumBackground, HasAnAnswerForEveryBaselineFilter) {
  // These modes have no settings class in FilterOf. The loop below adds the ones that have.
  std::set<int> known{CFilterBase::TANGENTIAL_BASELINE, CFilterBase::MEAN_BASELINE,
                      CFilterBase::LOCAL_HISTOGRAM_BASELINE, CFilterBase::TOP_HAT2_BASELINE};
  for (int id = 0; id < 1000; ++id) {
    const auto mode = SpectrumBackground::FilterOf(CParameter::E_PARAMETER_CLASSES(id));
    if (mode) known.insert(*mode);
  }
  // A filter that delivers a baseline result without an error counts as a baseline filter and must
  // be known. Modes that answer with an error pass unchecked. Mode 0 is left out.
  for (int mode = 1; mode < 1000; ++mode) {
    CBaseLineResult result;
    int error = 0;
    CFilterBase(CFilterBase::E_FilterMode(mode)).GetResult(result, error);
    EXPECT_TRUE(error != CQTXError::QTX_OK || known.contains(mode)) << mode;
  }
}

TEST(SpectrumBackground, SamplesTheNoiseOverTheWholeSpectrum) {
  const CCalibrator calibrator(CLinearCalibrationConstants(100.0, 0.1));
  const CFunction noise = Line({100.0, 200.0}, {8.0, 2.0});
  // Index 1000 lies at mass 200, so the samples fall evenly from 8 to 2. The last one is the
  // least, and the mean is (8 + 2) / 2 = 5.
  const SampledNoise samples(noise, calibrator, 1000);
  EXPECT_DOUBLE_EQ(samples.least, 2.0);
  EXPECT_DOUBLE_EQ(samples.mean, 5.0);
  const SampledNoise ofOnePoint(noise, calibrator, 0);
  EXPECT_TRUE(ofOnePoint.least == 8.0 && ofOnePoint.mean == 8.0);
}

}  // namespace
}  // namespace ZELM::QTX
