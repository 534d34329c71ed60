/*
 * Checks the median baseline through CFilterBase: how much comes off, how many segments the
 * settings lead to, which points change and which errors come back. RunMedian applies one set of
 * settings, changes y in place and returns the result even after an error, so that tests can see
 * it is empty. CountSegments reads the number of segments back from the nodes of the baseline.
 */
#include "qtx/filters/internal/baselines/MedianBaseLineImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

CBaseLineResult RunMedian(const CMedianBaseLineParameter& settings, std::vector<double>* x,
                          std::vector<double>& y, int expectedError = 1) {
  int error = 0;
  CFilterBase filter(CFilterBase::MEDIAN_BASELINE, settings, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  filter.Filter(x, &y, error);
  EXPECT_EQ(error, expectedError);
  CBaseLineResult result;
  filter.GetResult(result, error);
  return result;
}

// The baseline has two nodes more than there are segments, so 17 nodes mean 15 segments.
std::size_t CountSegments(const CBaseLineResult& result) {
  CFunction baseLine;
  EXPECT_TRUE(result.Get_BaseLineFunction(baseLine));
  std::vector<double> nodes;
  baseLine.GetXValues(nodes);
  return nodes.size() - 2;
}

TEST(MedianBaseLine, TakesTheBaseLineOffTheWholeSpectrum) {
  SpectrumWithBaseLine spectrum(20000, 5.0, 0.0);
  for (const int modus : {0, 1, 2, 3, 4}) {
    CMedianBaseLineParameter settings;
    settings.Set_SegmentWidth(20.0);
    settings.Set_MedianBaseLineNoiseModus(
        static_cast<CMedianBaseLineParameter::ENUM_MEDIAN_BASELINE_NOISE_MODUS>(modus));
    std::vector<double> x = spectrum.x, y = spectrum.y;
    const CBaseLineResult result = RunMedian(settings, &x, y);
    // Without a calibrator in the settings the masses stay as they were.
    EXPECT_EQ(x, spectrum.x);
    double sum = 0.0;
    // The first and last point are looked at on their own, as an error there would vanish in the
    // mean over 20000 points.
    for (const std::size_t end : {std::size_t{0}, y.size() - 1}) EXPECT_NEAR(y[end], 0.0, 40.0);
    for (double value : y) sum += value;
    EXPECT_NEAR(sum / 20000.0, 0.0, 0.5);

    double noise = 0.0;
    CFunction noiseFunction;
    EXPECT_TRUE(result.Get_Noise(noise));
    EXPECT_TRUE(result.Get_NoiseFunction(noiseFunction));
    // A sigma of 5 is a width at half maximum of 11.8, which lies well within these bounds in each
    // modus.
    EXPECT_NEAR(noise, 12.5, 5.0);
    EXPECT_NEAR(noiseFunction(600.0, 1), noise, 0.2 * noise);
  }
}

// The masses span 1000, so a width of 100 gives 10 segments whatever the flatness. An old width
// goes before the new one, and one wider than the range leaves a single segment. Widths of 0 count
// as unset. Without a width there are at most as many segments as full thousands of index steps: 4
// for 5000 points, 19 for 20000, and at least 1.
TEST(MedianBaseLine, NumberOfSegmentsFollowsTheSettings) {
  const struct {
    std::size_t size;
    double flatness, width, oldWidth;  // negative: unset
    std::size_t segments;
  } cases[] = {
      {20000, -1, -1, -1, 15},   {5000, -1, -1, -1, 4},      {900, -1, -1, -1, 1},
      {20000, 0.0, -1, -1, 1},   {20000, 1.0, -1, -1, 19},   {20000, 1.0, 100, -1, 10},
      {20000, 1.0, 100, 200, 3}, {20000, 1.0, 100, 2000, 1}, {20000, -1, 0, 0, 15},
  };
  for (const auto& c : cases) {
    CMedianBaseLineParameter settings;
    if (c.flatness >= 0.0) settings.Set_Flatness(c.flatness);
    if (c.width >= 0.0) settings.Set_SegmentWidth(c.width);
    if (c.oldWidth >= 0.0) settings.Set_OldSegmentWidth(c.oldWidth);
    SpectrumWithBaseLine spectrum(c.size, 5.0, 0.0);
    EXPECT_EQ(CountSegments(RunMedian(settings, &spectrum.x, spectrum.y)), c.segments);
  }
}

TEST(MedianBaseLine, WorksInTheRangeOfMasses) {
  const SpectrumWithBaseLine spectrum(1001, 5.0, 0.0);
  // Mass is 100 + index, so 150 to 200 are the indices 50 to 100, and a lowest index of 70 cuts
  // off the first 20. A limit of -1 leaves its side open. A last of -1 means that no point
  // changes. That holds for starts outside the spectrum, which are errors, and for a start behind
  // the end, which is not.
  const struct {
    double start, end;
    int lowest, highest;  // of the index limits
    int first, last;      // that changed
    int error = CQTXError::QTX_OK;
  } cases[] = {
      {150, 200, -1, -1, 50, 100},
      {150, 200, 70, -1, 70, 100},
      {150, 5000, -1, 300, 50, 300},
      {150, 5000, -1, -1, 50, 1000},
      {50, 200, -1, -1, 0, -1, CQTXError::BASELINE_ARRAYSIZE},
      {200, 150, -1, -1, 0, -1},
      {2000, 3000, -1, -1, 0, -1, CQTXError::BASELINE_ARRAYSIZE},
      {1e7, 2e7, -1, -1, 0, -1, CQTXError::BASELINE_ARRAYSIZE},
      {1e300, 1e301, -1, -1, 0, -1, CQTXError::BASELINE_ARRAYSIZE},
  };
  for (const auto& c : cases) {
    CCalibrator calibrator(CLinearCalibrationConstants(100.0, 1.0));
    calibrator.SetIndexLimits(c.lowest, c.highest);
    CMedianBaseLineParameter settings;
    settings.Set_Calibrator(calibrator);
    settings.Set_StartMass(c.start);
    settings.Set_EndMass(c.end);
    // Asks for far more segments than there are points: 750 for the masses from 50 to 200. The
    // start outside must still be what is reported.
    if (c.error != CQTXError::QTX_OK) settings.Set_SegmentWidth(0.2);
    std::vector<double> x(1001), y = spectrum.y;
    const CBaseLineResult result = RunMedian(settings, &x, y, c.error);
    // The masses are written before the range is looked at, so they are there even when the filter
    // fails.
    EXPECT_EQ(x[1000], 1100.0);  // from the calibrator
    for (int i = 0; i < 1001; ++i) {
      // Works in both directions: each point in the range must change, and none outside it.
      EXPECT_EQ(y[i] != spectrum.y[i], c.first <= i && i <= c.last) << c.start << " " << i;
    }
    CFunction function;
    EXPECT_EQ(result.Get_BaseLineFunction(function), c.error == CQTXError::QTX_OK);
    EXPECT_EQ(result.Get_NoiseFunction(function), c.error == CQTXError::QTX_OK);
  }
}

TEST(MedianBaseLine, TakesSmallSpectraAndRefusesThoseThatDoNotFit) {
  for (const std::size_t size : {1, 2, 3, 30}) {
    // All masses are equal, so the range has no width and the segments have none either.
    std::vector<double> x(size, 100.0), y(size, 5.0);
    y[0] = 4.0;
    RunMedian({}, &x, y);
    // Something positive came off even the lowest point.
    EXPECT_LT(y[0], 4.0);
    // Runs on what the first call left in y, now without masses.
    RunMedian({}, nullptr, y);
  }
  std::vector<double> x(3, 100.0), y(4, 5.0), none;
  RunMedian({}, &x, y, CQTXError::FILTER_ARRAYSIZE);
  RunMedian({}, nullptr, none, CQTXError::FILTER_ARRAYSIZE);
  int error = 0;
  CMedianBaseLineImp().Filter(&x, nullptr, error);
  EXPECT_EQ(error, CQTXError::FILTER_POINTER);

  CMedianBaseLineImp().SetParameter(CTopHatBaseLineParameter(), error);
  EXPECT_EQ(error, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS);
}

}  // namespace
}  // namespace ZELM::QTX
