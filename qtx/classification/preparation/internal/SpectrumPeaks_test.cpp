/*
 * Measures one sample spectrum and checks four windows: two peaks, a small bump without a peak, a
 * window narrower than the point spacing, and a single peak. Matching and summing run on the same
 * model, which shows where they differ. Results are multiplied by the total ion current to compare
 * them with raw heights.
 */
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"

#include <gmock/gmock.h>

#include "qtx/classification/preparation/internal/TotalIonCurrent.h"
#include "qtx/testing/SampleSpectra.h"

namespace ZELM::QTX::internal {
namespace {

TEST(SpectrumPeaks, EveryWindowGetsItsHighestPeakOrASubstitute) {
  SampleSpectra samples{.scatter = 0.0};
  HostRun::Spectrum spectrum = samples.Measure({400, 900, 0, 600}, 1).spectra[0];
  // The five points cover 1375 to 1377. The line from 100 to 108 is at 104 in the middle, where
  // 110 stands 6 above it.
  std::ranges::copy(std::array{100, 102, 110, 106, 108}, spectrum.y.begin() + 750);
  CClassificationModelPrepArea model({}, 3.5, CClassificationPrepParameterArea::USER_PEAK_WIDTH);
  model.Set_SegmentWidth(400.0);
  model.Set_ThresholdSignal2Noise(10.0);
  model.Set_Masses({1070, 1375, 1400.0, 1520}, {1230, 1377, 1400.1, 1530});
  const double tic = CalculateTIC(spectrum.y);

  CPeakFinderResult matches;
  CFunction noise;
  ASSERT_EQ(FindAndMatchPeaks(model, spectrum.calibrator, spectrum.y, matches, noise),
            CQTXError::QTX_OK);
  ASSERT_EQ(matches.Size(), 4u);
  EXPECT_NEAR(matches.Get_XValue(0), 1225, 0.1);
  EXPECT_NEAR(matches.Get_Intensity(0) * tic, 1800, 60);
  EXPECT_EQ(matches.Get_XValue(1), 1376);
  EXPECT_DOUBLE_EQ(matches.Get_Intensity(1) * tic, 6);
  EXPECT_DOUBLE_EQ(matches.GetResultRef()[1].m_dBaseline * tic, 104);
  EXPECT_EQ(matches.Get_Intensity(2), 0);

  SpectrumPeaks peaks;
  ApplySumPeakFinder(AreaFinderSettings(model), spectrum.calibrator, spectrum.y, peaks);
  const std::vector<double> areas = SumPeakAreasInWindows(model, peaks.list);
  const double unit = Gaussian{0, samples.kSigma, 2}.Area() / tic;
  // Both peaks of the first window count here, 400 + 900, while the match took only the higher
  // one.
  EXPECT_NEAR(areas[0] / unit, 1300, 60);
  EXPECT_EQ(areas[1], 0);
  EXPECT_NEAR(areas[3] / unit, 600, 30);
}

}  // namespace
}  // namespace ZELM::QTX::internal
