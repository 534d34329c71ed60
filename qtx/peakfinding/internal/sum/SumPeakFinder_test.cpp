/*
 * Tests the summation search from detection and measurement of peaks to refinement, single
 * lookups, raw counts and errors. Most tests build a spectrum of Gaussians on a linear mass axis,
 * adjust the common settings and compare the peaks found with the known truth. The helper Detect
 * uses a new finder for each call, so tests about state kept between calls hold a finder of their
 * own. The helper also expects success, which is why failing searches are run on a finder
 * directly.
 */
#include "qtx/peakfinding/internal/sum/SumPeakFinder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderImp.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

// 100 data points for each unit of mass, from 1000 to 1050.
constexpr double kStep = 0.01;
// The last index, 5000, falls on mass 1050.
constexpr std::size_t kPoints = 5001;
// Index i has the mass 1000 + 0.01 i, so a peak at 1010 has its top at index 1000.
CCalibrator Calibrator() { return CCalibrator(CLinearCalibrationConstants(1000.0, kStep)); }

// Rounding to multiples of 1/1024 turns 0.3 into 307/1024, and the far tails, once below 1/2048,
// into exact zeros.
std::vector<double> Spectrum(const std::vector<Gaussian>& peaks) {
  std::vector<double> intensities(kPoints, 0.0);
  for (const Gaussian& peak : peaks) peak.AddTo(intensities, 1000.0, kStep);
  // Sums of such values are exact, from whichever side they are added up.
  for (double& intensity : intensities) intensity = std::round(intensity * 1024.0) / 1024.0;
  return intensities;
}

// A baseline that rises from 100 to 150.
void AddSlope(std::vector<double>& intensities) {
  // The baseline is 110 below a peak at 1010 and 140 below one at 1040.
  for (std::size_t i = 0; i < kPoints; ++i) intensities[i] += 100.0 + 0.01 * static_cast<double>(i);
}

// With a noise of 1 the signal-to-noise ratio of a peak equals its intensity, so a threshold of 3
// is also a least height of 3.
CSumPeakFinderParameter Settings(double peakWidth = 0.12) {
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(Calibrator());
  settings.Set_PeakWidth(peakWidth);
  settings.Set_Noise(1.0);
  settings.Set_ThreshSN(3.0);
  return settings;
}

std::vector<tagPeakFinderResult> PeaksOf(SumPeakFinder& finder) {
  CPeakFinderResult peaks;
  int error;
  finder.GetResult(peaks, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return peaks.GetResult();
}

// Takes the intensities by value because the finder wants a pointer to data that it may change.
// The caller's spectrum stays as it was.
std::vector<tagPeakFinderResult> Detect(const CSumPeakFinderParameter& settings,
                                        std::vector<double> intensities) {
  CSumPeakFinderImp finder(settings);
  int error;
  finder.Detect(nullptr, &intensities, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return PeaksOf(finder);
}

// One decimal hides small shifts of the centre: 1010.04 becomes 1010.0.
std::vector<double> Masses(const std::vector<tagPeakFinderResult>& peaks) {
  std::vector<double> masses;
  for (const auto& peak : peaks) masses.push_back(std::round(peak.m_dMass * 10.0) / 10.0);
  return masses;
}

TEST(SumPeakFinder, MeasuresGaussianPeaks) {
  // The outer peaks lie 5 and 6 standard deviations from the ends, so they are still complete. The
  // one at 1003.004 has its top between two data points, at index 300.4.
  const std::vector<Gaussian> truth = {{1000.2, 0.04, 300.0},     // at the start
                                       {1003.004, 0.05, 1000.0},  // alone
                                       {1010.5, 0.05, 200.0},     // two that overlap
                                       {1010.75, 0.05, 150.0},
                                       {1049.7, 0.05, 100.0}};  // at the end
  std::vector<double> intensities = Spectrum(truth);
  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  CPeakFinderResult found;
  int error;
  finder.SetParameter(Settings(), error);
  finder.Detect(nullptr, &intensities, error);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  CFinderBase(finder).GetResult(found, error);  // copies have the peaks as well

  ASSERT_THAT(found.GetResultRef(), SizeIs(truth.size()));
  for (std::size_t i = 0; i < truth.size(); ++i) {
    const tagPeakFinderResult& peak = found.GetResultRef()[i];
    const double height = truth[i].height;
    // A tenth of a data point, 0.001 in mass, can only be met by a centre interpolated between the
    // points.
    EXPECT_NEAR(peak.m_dMass, truth[i].centre, 0.1 * kStep);
    EXPECT_NEAR(peak.m_dIntensity, height, 0.01 * height);
    EXPECT_NEAR(peak.m_dSNRatio, height, 0.01 * height);
    EXPECT_NEAR(peak.m_dWidth, truth[i].Width(), 0.01 * truth[i].Width());
    EXPECT_NEAR(peak.m_dArea, truth[i].Area(), 0.01 * truth[i].Area());
    // Exact equality holds because the limit lies on a data point and no baseline was taken off.
    EXPECT_EQ(peak.m_dStartIntensity, intensities[static_cast<std::size_t>(peak.m_dStartIdx)]);
    EXPECT_FALSE(peak.m_bBaseline || peak.m_bGoodness);
  }
  // Neighbours meet in the valley between them.
  EXPECT_EQ(found.GetResultRef()[2].m_dEndIdx, found.GetResultRef()[3].m_dStartIdx);
}

TEST(SumPeakFinder, FindsTheSamePeaksInMirroredData) {
  std::vector<double> intensities =
      Spectrum({{1010.0, 0.05, 500.0}, {1010.2, 0.06, 200.0}, {1030.007, 0.04, 100.0}});
  const auto peaks = Detect(Settings(), intensities);
  // Index i moves to 5000 - i, so the peak at index 1000 is found at 4000 and the order of the
  // peaks turns round. The results are reversed as well to pair them up again.
  std::ranges::reverse(intensities);
  auto mirrored = Detect(Settings(), intensities);
  std::ranges::reverse(mirrored);
  ASSERT_EQ(peaks.size(), mirrored.size());
  constexpr double kEnd = kPoints - 1;
  for (std::size_t i = 0; i < peaks.size(); ++i) {
    EXPECT_NEAR(peaks[i].m_dDoubleIndex, kEnd - mirrored[i].m_dDoubleIndex, 1e-6);
    // Start and end change places in the mirror. Limits may differ by one data point, centres
    // hardly at all.
    EXPECT_NEAR(peaks[i].m_dStartIdx, kEnd - mirrored[i].m_dEndIdx, 1.0);
    EXPECT_NEAR(peaks[i].m_dEndIdx, kEnd - mirrored[i].m_dStartIdx, 1.0);
    EXPECT_NEAR(peaks[i].m_dWidth, mirrored[i].m_dWidth, 1e-6);
  }
}

TEST(SumPeakFinder, TakesTheBaselineOffFirst) {
  std::vector<double> intensities = Spectrum({{1010.0, 0.05, 500.0}, {1040.0, 0.05, 200.0}});
  AddSlope(intensities);
  CSumPeakFinderParameter settings = Settings();
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  const auto peaks = Detect(settings, intensities);
  ASSERT_THAT(peaks, SizeIs(2));
  // Heights are those above the slope, while the slope itself, 110 and 140 at these masses, is
  // reported as the baseline.
  EXPECT_NEAR(peaks[0].m_dIntensity, 500.0, 5.0);
  EXPECT_NEAR(peaks[0].m_dBaseline, 110.0, 2.0);
  EXPECT_NEAR(peaks[1].m_dIntensity, 200.0, 2.0);
  EXPECT_NEAR(peaks[1].m_dBaseline, 140.0, 2.0);
}

TEST(SumPeakFinder, FindsWhatTheLimitsAllow) {
  const std::vector<double> intensities =
      Spectrum({{1010.0, 0.05, 500.0}, {1020.0, 0.05, 40.0}, {1030.0, 0.05, 1000.0}});
  // Each call changes fresh settings, so the limits are tested one at a time.
  const auto masses = [&](auto change) {
    CSumPeakFinderParameter settings = Settings();
    change(settings);
    return Masses(Detect(settings, intensities));
  };
  using Parameter = CSumPeakFinderParameter;
  EXPECT_THAT(masses([](Parameter&) {}), ElementsAre(1010.0, 1020.0, 1030.0));
  EXPECT_THAT(masses([](Parameter& p) { p.Set_StartMass(1015.0); }), ElementsAre(1020.0, 1030.0));
  EXPECT_THAT(masses([](Parameter& p) { p.Set_EndMass(1015.0); }), ElementsAre(1010.0));
  // Ten percent of the base peak of 1000 is 100, which the peak of 40 misses.
  EXPECT_THAT(masses([](Parameter& p) { p.Set_RelativeThresholdBasePeak(10.0); }),
              ElementsAre(1010.0, 1030.0));
  // With a noise of 1 this asks for a height of 100 and drops the same peak.
  EXPECT_THAT(masses([](Parameter& p) { p.Set_ThreshSN(100.0); }), ElementsAre(1010.0, 1030.0));
  // The two highest remain, and they come in the order of the criterion, not by mass.
  EXPECT_THAT(masses([](Parameter& p) {
                p.Set_MaxNumberOfPeaks(2);
                p.Set_MaxNumberOfPeaksCriteria(Parameter::SORT_INTENSITY_DESC);
              }),
              ElementsAre(1030.0, 1010.0));
}

TEST(SumPeakFinder, DoubtsANoiseBelowOne) {
  // Where the settings know next to no noise, half of what the baseline found takes its place.
  std::mt19937 random;
  std::normal_distribution<double> noise(100.0, 3.0);
  std::vector<double> intensities(kPoints);
  for (double& intensity : intensities) intensity = noise(random);
  CSumPeakFinderParameter settings = Settings();
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  // A noise of 0.5 would let pass whatever rises 1.5 above the baseline, half the standard
  // deviation of the data. The first run relies on the doubts being on by default.
  settings.Set_Noise(0.5);
  const std::size_t doubting = Detect(settings, intensities).size();
  // Once the doubts are off, the 0.5 is taken at its word and far more of the noise counts as
  // peaks.
  settings.Set_CheckNoiseAgainstOne(false);
  EXPECT_GT(Detect(settings, intensities).size(), 2 * doubting);
}

TEST(SumPeakFinder, AdaptsToEverySpectrum) {
  // The sums for 300 data points to the unit of mass would smear those of the next axis.
  const std::vector<double> intensities =
      Spectrum({{1010.0, 0.05, 500.0}, {1010.2, 0.05, 500.0}, {1010.4, 0.05, 500.0}});
  CSumPeakFinderImp finder(Settings());
  int error;
  // This axis has 1000 data points to the unit of mass, so a peak width of 0.12 spans 120 of them.
  // On the usual axis it spans 12, and the peaks lie only 20 apart. A summation width kept from
  // the first search would merge them.
  finder.GetParameters().Set_Calibrator(
      CCalibrator(CLinearCalibrationConstants(1000.0, 0.1 * kStep)));
  std::vector<double> first = intensities, second = intensities;
  finder.Detect(nullptr, &first, error);
  finder.GetParameters().Set_Calibrator(Calibrator());
  finder.Detect(nullptr, &second, error);
  EXPECT_THAT(PeaksOf(finder), SizeIs(3));
}

TEST(SumPeakFinder, FollowsWidthsThatGrowAlongTheSpectrum) {
  const std::vector<double> intensities = Spectrum({{1005.0, 0.04, 500.0}, {1045.0, 0.08, 500.0}});
  const auto detect = [&](int steps) {
    CSumPeakFinderParameter settings = Settings();
    // The range covers the true widths at half height, 2.35482 * 0.04 = 0.094 and 2.35482 * 0.08 =
    // 0.188.
    settings.Set_VaryingPeakWidth(0.09, 0.19, steps);
    return Detect(settings, intensities);
  };
  const auto peaks = detect(4);
  ASSERT_THAT(Masses(peaks), ElementsAre(1005.0, 1045.0));
  EXPECT_NEAR(peaks[0].m_dWidth, 2.35482 * 0.04, 0.001);
  EXPECT_NEAR(peaks[1].m_dWidth, 2.35482 * 0.08, 0.001);
  // More steps than data points do no harm.
  const auto others = detect(1000000);
  ASSERT_THAT(others, SizeIs(2));
  EXPECT_NEAR(others[0].m_dArea, peaks[0].m_dArea, 0.001 * peaks[0].m_dArea);
}

TEST(SumPeakFinder, ResolvesNarrowPeaksAtOneEndAndSmoothWideOnesAtTheOther) {
  std::vector<double> intensities =
      Spectrum({{1005.0, 0.02, 500.0}, {1005.1, 0.02, 500.0}, {1045.0, 0.4, 50.0}});
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 5.0);
  for (double& intensity : intensities) intensity += noise(random);
  CSumPeakFinderParameter settings = Settings(1.0);
  settings.Set_Noise(5.0);
  // With a noise of 5 a peak has to reach 35. The wide one, 50 high, passes, and the scatter of
  // single points seldom gets there.
  settings.Set_ThreshSN(7.0);
  // Sums for a width of 1.0 blur the two narrow peaks, only 0.1 apart, into one.
  EXPECT_THAT(Detect(settings, intensities), SizeIs(2));
  // Short sums at the low end part the narrow pair, while long ones at the high end still smooth
  // the wide peak.
  settings.Set_VaryingPeakWidth(0.05, 1.0, 8);
  EXPECT_THAT(Detect(settings, intensities), SizeIs(3));
}

TEST(SumPeakFinder, PartsDoubletsWhereWidthsVary) {
  // Sums over 0.8 of their own width would merge the wider two.
  const double narrow = 0.1 / kWidthOfSigma, wide = 0.5 / kWidthOfSigma;
  CSumPeakFinderParameter settings = Settings();
  settings.Set_VaryingPeakWidth(0.1, 0.5, 5);
  const auto peaks = Detect(settings, Spectrum({{1005.0, narrow, 500.0},
                                                {1005.15, narrow, 300.0},
                                                {1045.0, wide, 500.0},
                                                {1045.6, wide, 300.0}}));
  EXPECT_THAT(peaks, SizeIs(4));
}

TEST(SumPeakFinder, FindsPeaksInANarrowRange) {
  const std::vector<double> intensities = Spectrum({{1010.0, 0.05, 500.0}, {1010.5, 0.05, 500.0}});
  CSumPeakFinderParameter settings = Settings();
  // The smallest range holds about three data points, far fewer than the 12 of the peak width. The
  // largest ends at 1010.3 and still leaves out the neighbour at 1010.5.
  for (const double reach : {0.01, 0.1, 0.3}) {
    settings.Set_StartMass(1010.0 - reach);
    settings.Set_EndMass(1010.0 + reach);
    EXPECT_THAT(Masses(Detect(settings, intensities)), ElementsAre(1010.0));
  }
}

TEST(SumPeakFinder, HandsOutTheNoiseThatItUsed) {
  std::vector<double> intensities = Spectrum({{1010.0, 0.05, 500.0}});
  const auto noiseOf = [&](const CSumPeakFinderParameter& settings) {
    int error;
    // Starts at 7, a value that no search here produces, so that a noise written by the finder can
    // be told from one left untouched.
    CFunction noise(CFunction::FM_CONSTANT, {0.0, 1.0}, {7.0}, error);
    CSumPeakFinderImp(settings).Detect(nullptr, &intensities, error, noise);
    return noise(1010.0, 1);
  };
  CSumPeakFinderParameter settings = Settings();
  EXPECT_EQ(noiseOf(settings), 1.0);
  settings = CSumPeakFinderParameter();
  settings.Set_Calibrator(Calibrator());
  settings.Set_PeakWidth(0.12);
  // With neither a noise in the settings nor a baseline filter to find one, the function is
  // overwritten with 0.
  EXPECT_EQ(noiseOf(settings), 0.0);
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  // In this mode the same settings leave the caller's function as it was.
  EXPECT_EQ(noiseOf(settings), 7.0);
}

TEST(SumPeakFinder, LeavesOutWhatIsNotWanted) {
  CSumPeakFinderParameter settings = Settings();
  settings.Set_AreaStrategy(CArea::NO_AREAS);
  auto peaks = Detect(settings, Spectrum({{1010.0, 0.05, 500.0}}));
  ASSERT_THAT(peaks, SizeIs(1));
  // Widths do not depend on areas, but without an area strategy the limits of the peak are not
  // reported either.
  EXPECT_TRUE(peaks[0].m_bWidth && !peaks[0].m_bArea && !peaks[0].m_bStartIdx);

  // Without calibrator there are positions and intensities, and without noise no ratios.
  CSumPeakFinderParameter bare;
  // Areas and widths are switched off because a search for them would need the calibrator that is
  // missing here.
  bare.Set_CalculateArea(false);
  bare.Set_CalculateWidth(false);
  peaks = Detect(bare, Spectrum({{1010.0, 0.05, 500.0}}));
  ASSERT_THAT(peaks, SizeIs(1));
  EXPECT_TRUE(peaks[0].m_bDoubleIndex && peaks[0].m_bIntensity);
  EXPECT_FALSE(peaks[0].m_bMass || peaks[0].m_bSNRatio || peaks[0].m_bWidth);
}

TEST(SumPeakFinder, CountsIntensitiesFromTheLineBetweenTheLimits) {
  std::vector<double> intensities = Spectrum({{1010.0, 0.05, 500.0}});
  for (double& intensity : intensities) intensity += 100.0;
  CSumPeakFinderParameter settings = Settings();
  // The line between the limits lies at about 100, so the height counted from it is 500 and not
  // 600. The ratio follows the same height.
  settings.Set_AreaBaseline(CArea::LEVELS_AT_LIMITS);
  const auto peaks = Detect(settings, intensities);
  ASSERT_THAT(peaks, SizeIs(1));
  EXPECT_NEAR(peaks[0].m_dIntensity, 500.0, 1.0);
  EXPECT_NEAR(peaks[0].m_dSNRatio, 500.0, 1.0);

  // A shoulder lies below the line to the flank of its neighbour.
  for (const auto& peak :
       Detect(settings, Spectrum({{1010.0, 0.05, 500.0}, {1010.14, 0.03, 60.0}}))) {
    EXPECT_GT(peak.m_dIntensity, 0.0);
    EXPECT_TRUE(!peak.m_bArea || peak.m_dArea > 0.0);
  }
}

TEST(SumPeakFinder, LowersIntensitiesToTheirAreas) {
  // Flat tops are lower than a Gaussian of the same area and width.
  std::vector<double> intensities(kPoints);
  for (std::size_t i = 0; i < kPoints; ++i) {
    // A flat top around index 1000 that has fallen to 1/e ten data points to either side.
    intensities[i] = 500.0 * std::exp(-std::pow((static_cast<double>(i) - 1000.0) / 10.0, 4.0));
  }
  CSumPeakFinderParameter settings = Settings();
  settings.Set_IntensitiesFromAreaWidth(true);
  const auto measure = [&] { return Detect(settings, intensities); };
  const auto peaks = measure();
  ASSERT_THAT(peaks, SizeIs(1));
  // The height of a Gaussian with the measured area and width. Here the area is about 90.6 and the
  // width 0.1825, which gives 90.6 / 0.1825 * 0.9394 = 466.6 instead of 500.
  const double height =
      peaks[0].m_dArea / peaks[0].m_dWidth * 2.0 * std::sqrt(std::numbers::ln2 / std::numbers::pi);
  EXPECT_NEAR(height, 466.6, 1.0);
  EXPECT_NEAR(peaks[0].m_dIntensity, height, 1e-9);
  EXPECT_NEAR(peaks[0].m_dSNRatio, height, 1e-9);
  // With a noise of 1 the top of 500 would pass this threshold of about 467.6, but the lowered
  // intensity does not. The threshold therefore has to be applied to the lowered value.
  settings.Set_ThreshSN(height + 1.0);
  EXPECT_THAT(measure(), IsEmpty());

  // Peaks without a known noise stay.
  CSumPeakFinderParameter withoutNoise;
  withoutNoise.Set_Calibrator(Calibrator());
  withoutNoise.Set_IntensitiesFromAreaWidth(true);
  EXPECT_THAT(Detect(withoutNoise, Spectrum({{1010.0, 0.05, 500.0}})), SizeIs(1));
}

TEST(SumPeakFinder, SearchesForWideAndNarrowPeaks) {
  const std::vector<double> intensities = Spectrum(
      {{1010.0, 0.4, 500.0}, {1020.0, 0.03, 500.0}, {1020.25, 0.03, 400.0}, {1020.5, 0.03, 500.0}});
  CSumPeakFinderParameter settings = Settings();
  // At mass 1010 this resolution means a width of 1010 / 1100 = 0.918, close to the 0.94 of the
  // wide peak. The three narrow ones lie within 0.5 and merge into one.
  settings.Set_Resolution(1100.0, 2);
  EXPECT_THAT(Detect(settings, intensities), SizeIs(2));
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  const auto peaks = Detect(settings, intensities);
  EXPECT_THAT(Masses(peaks), ElementsAre(1010.0, 1020.0, 1020.3, 1020.5));
  // Peaks from searches with different widths must not overlap in the merged list.
  for (std::size_t i = 1; i < peaks.size(); ++i) {
    EXPECT_LE(peaks[i - 1].m_dEndIdx, peaks[i].m_dStartIdx);
  }

  settings.Set_MaxNumberOfPeaks(1);
  // Three of the peaks have a height of 500, so only the area can single out the wide one: 0.4 *
  // 500 against 0.03 * 500, before the common factor.
  settings.Set_MaxNumberOfPeaksCriteria(CPeakOrder::SORT_AREA_DESC);
  EXPECT_THAT(Masses(Detect(settings, intensities)), ElementsAre(1010.0));

  // The same with widths in mass units.
  settings = Settings(0.92);
  // 0.92 is the width that the resolution above gives near 1010, so the same four peaks are
  // expected.
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  EXPECT_THAT(Masses(Detect(settings, intensities)), ElementsAre(1010.0, 1020.0, 1020.3, 1020.5));

  // The short sums for narrow peaks see more of the noise.
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 10.0);
  std::vector<double> empty(kPoints);
  for (double& intensity : empty) intensity = noise(random);
  settings = Settings();
  settings.Set_Noise(30.0);
  // The threshold lies at 0.7 * 30 = 21, about twice the standard deviation of the data, so some
  // of the noise passes in both modes. The search for many widths may add less than half as many
  // again.
  settings.Set_ThreshSN(0.7);
  const std::size_t ofNoise = Detect(settings, empty).size();
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  EXPECT_LT(Detect(settings, empty).size(), 1.5 * ofNoise);

  // Widths that vary are searched for once.
  settings = CSumPeakFinderParameter();
  settings.Set_Calibrator(Calibrator());
  settings.Set_VaryingPeakWidth(0.91, 0.93, 5);
  const std::size_t once = Detect(settings, intensities).size();
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  // Iterating must make no difference here, so the narrow peaks that it would otherwise add stay
  // unfound.
  EXPECT_THAT(Detect(settings, intensities), SizeIs(once));
}

TEST(SumPeakFinder, TakesCentroidsAboveACutLevel) {
  // A tail on one side moves the centre of mass less, the higher the cut level.
  const std::vector<double> intensities = Spectrum({{1010.0, 0.05, 500.0}, {1010.08, 0.08, 100.0}});
  const auto measure = [&](double percent) {
    CSumPeakFinderParameter settings = Settings();
    // Only what lies above this percentage of the height counts for the centre. At 20 percent the
    // tail at 1010.08 still takes part, at 80 percent hardly.
    settings.Set_CentroidPercent(percent);
    return Detect(settings, intensities).at(0);
  };
  const tagPeakFinderResult low = measure(20.0);
  const tagPeakFinderResult high = measure(80.0);
  EXPECT_GT(low.m_dMass, high.m_dMass + 0.002);
  EXPECT_NEAR(high.m_dMass, 1010.0, 0.01);
  // The cut level moves the centre, while the intensity remains that of the highest data point.
  EXPECT_EQ(low.m_dIntensity, *std::ranges::max_element(intensities));
  EXPECT_NEAR(low.m_dWidth, 0.125, 0.01);
  // The area covers both Gaussians, each with height * sigma * sqrt(2 pi): (25 + 8) * 2.5066 =
  // 82.7.
  const double area = (500.0 * 0.05 + 100.0 * 0.08) * std::sqrt(2.0 * std::numbers::pi);
  EXPECT_NEAR(low.m_dArea, area, 0.01 * area);
}

TEST(SumPeakFinder, JoinsOverlappingPeaks) {
  // The third peak follows the second at a distance of one mass unit. A height of 0 leaves it out.
  const auto masses = [](double secondMass, double secondHeight, double thirdHeight) {
    CSumPeakFinderParameter settings = Settings(0.2);
    settings.Set_CentroidPercent(50.0);
    settings.Set_CentroidMultiplePeaks(true);
    return Masses(Detect(settings, Spectrum({{1010.0, 0.1, 100.0},
                                             {secondMass, 0.1, secondHeight},
                                             {secondMass + 1.0, 0.1, thirdHeight}})));
  };
  // Weighted by height, the centre is 1010 + 80 / 180 = 1010.44. Twice as far apart, the same two
  // peaks stay separate.
  EXPECT_THAT(masses(1011.0, 80.0, 0.0), ElementsAre(1010.4));  // their common centre
  EXPECT_THAT(masses(1012.0, 80.0, 0.0), ElementsAre(1010.0, 1012.0));
  // Falling peaks join whatever their height, rising ones above the cut level alone.
  EXPECT_THAT(masses(1011.0, 20.0, 60.0), SizeIs(1));
  // The cut level is 50, half of the first peak. A third peak of 60 rises above it and joins the
  // others, one of 40 does not.
  EXPECT_THAT(masses(1011.0, 20.0, 40.0), SizeIs(2));
}

TEST(SumPeakFinder, EndsCentroidsInValleys) {
  CSumPeakFinderParameter settings = Settings();
  settings.Set_CentroidPercent(50.0);
  settings.Set_CentroidMultiplePeaks(true);
  // The first two peaks have a deep valley of about 10 between them. The last two still reach
  // about 325 halfway, above the 250 of half their height, so the valley has to end their
  // centroids instead of the cut level.
  settings.Set_CentroidMultiplePeaksConsiderValleys(true);
  // The last two part above half their height, where neither has a centroid of its own.
  const auto peaks = Detect(settings, Spectrum({{1010.0, 0.05, 500.0},
                                                {1010.3, 0.05, 400.0},
                                                {1020, 0.05, 9.0},
                                                {1030.0, 0.05, 500.0},
                                                {1030.15, 0.05, 500.0}}));
  ASSERT_THAT(Masses(peaks), ElementsAre(1010.0, 1010.3, 1020.0, 1030.0, 1030.1));
  EXPECT_NEAR(peaks[1].m_dMass, 1010.3, 0.001);
  // The full width of a single Gaussian, 2.35482 * 0.05, which shows that the neighbour adds
  // nothing.
  EXPECT_NEAR(peaks[1].m_dWidth, 0.1177, 0.002);

  // Peaks of two and a half data points have their limits above half their height.
  const double narrow = 0.025 / kWidthOfSigma;
  settings.Set_PeakWidth(0.025);
  // Moves the tops across the space between two data points in fifths, since with so few points
  // the width could depend on where the samples fall.
  for (const double shift : {0.0, 0.002, 0.004, 0.006, 0.008}) {
    const double mass = 1010.0 + shift;
    for (const auto& peak :
         Detect(settings, Spectrum({{mass, narrow, 500.0}, {mass + 0.05, narrow, 500.0}}))) {
      EXPECT_NEAR(peak.m_dWidth, 0.025, 0.005) << shift;
    }
  }
}

TEST(SumPeakFinder, RefinesItsPeaksByAFit) {
  // Both centres lie between data points, at indices 1000.4 and 1019.7, so the tolerance of 1e-4
  // takes a fit to meet.
  const std::vector<Gaussian> truth = {{1010.004, 0.05, 500.0}, {1010.197, 0.05, 400.0}};
  std::vector<double> masses;
  const std::vector<double> intensities = Spectrum(truth);
  Calibrator().IndexToMass(0, kPoints - 1, masses);
  CSumPeakFinderImp finder(Settings());
  // The search gets a copy that it may change. The fit gets the intensities as they were
  // generated.
  std::vector<double> y = intensities;
  int error;
  finder.Detect(nullptr, &y, error);
  finder.EnhanceResult(&masses, &intensities, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  const auto peaks = PeaksOf(finder);
  ASSERT_THAT(peaks, SizeIs(2));
  // The fit leaves the peaks by falling mass, hence the index 1 - i into the truth.
  for (int i : {0, 1}) {  // descending
    EXPECT_NEAR(peaks[i].m_dMass, truth[1 - i].centre, 1e-4);
    EXPECT_NEAR(peaks[i].m_dIntensity, truth[1 - i].height, 0.1);
    EXPECT_NEAR(peaks[i].m_dWidth, truth[1 - i].Width(), 1e-4);
  }
  // The fit needs the mass axis as well as the intensities.
  finder.EnhanceResult(nullptr, &intensities, error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_ARRAY);
}

TEST(SumPeakFinder, LooksForSinglePeaksInAPreparedSpectrum) {
  std::vector<double> intensities = Spectrum(
      {{1010.0, 0.05, 500.0}, {1010.4, 0.05, 200.0}, {1030.0, 0.05, 100.0}, {1045.0, 0.05, 50.0}});
  AddSlope(intensities);
  CSumPeakFinderParameter settings = Settings();
  const CMedianBaseLineParameter baseLine;
  settings.Set_BaseLineParameter(&baseLine);
  // A limit of one peak, the highest. Lookups must not be bound by it, or none but the peak of 500
  // could be found.
  settings.Set_MaxNumberOfPeaks(1);
  settings.Set_MaxNumberOfPeaksCriteria(CPeakOrder::SORT_INTENSITY_DESC);
  CSumPeakFinderImp finder(settings);
  CPeakFinderResult peak;
  int error = 0;
  // Before PreparePointDetect there is no spectrum to look in, and that is an error rather than a
  // peak not found.
  EXPECT_FALSE(finder.PointDetect(1010.0, peak, error));
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_ARRAY);

  finder.PreparePointDetect(nullptr, &intensities, error);
  // Gives the height of the peak found, or 0 if there is none within the tolerance. Finding none
  // is no error.
  const auto find = [&](double mass) {
    const bool isFound = finder.PointDetect(mass, peak, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    return isFound ? peak.GetResultRef().at(0).m_dIntensity : 0.0;
  };
  // Tolerances are a little above 10 at these masses.
  EXPECT_NEAR(find(1010.3), 200.0, 3.0);
  // The peak at 1030 is 6 away and the nearest, while those around 1010 are more than 13 away.
  // Before, at 1010.3, the nearer peak of 200 won over the higher one of 500.
  EXPECT_NEAR(find(1024.0), 100.0, 3.0);
  // A mass beyond the end of the spectrum is allowed. It lies 9 from the peak at 1045, and the
  // 1056 below lies 11 from it, out of reach.
  EXPECT_NEAR(find(1054.0), 50.0, 3.0);
  EXPECT_EQ(find(1056.0), 0.0);
  // The spectrum stays as it is.
  const double first = find(1010.0);
  // A second lookup gives exactly the same, so the baseline is not taken off anew each time.
  EXPECT_EQ(find(1010.0), first);

  // The number of peaks is limited again.
  finder.Detect(nullptr, &intensities, error);
  EXPECT_THAT(PeaksOf(finder), SizeIs(1));

  CBaseLineResult noPeakList;
  EXPECT_FALSE(finder.PointDetect(1010.0, noPeakList, error));
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_WRONG_RESULTCLASS);
  // Nothing was prepared here either, but the missing calibrator is what gets reported.
  CSumPeakFinderImp uncalibrated;
  EXPECT_FALSE(uncalibrated.PointDetect(1010.0, peak, error));
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOCALIB);
}

TEST(SumPeakFinder, TakesRawCounts) {
  std::vector<unsigned int> counts(200, 0);
  // These counts, 2^31 and 2^32 - 1, do not fit into a signed 32-bit integer and would turn
  // negative on the way through one.
  counts[99] = counts[101] = 2147483648u;
  counts[100] = 4294967295u;
  CSumPeakFinderParameter settings = Settings();
  settings.Set_CalculateArea(false);  // the arguments decide
  CSumPeakFinderImp finder(settings);
  int error;
  finder.DetectOTOF(counts.data(), 50, 199, error, true, true, false, false);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  const auto peaks = PeaksOf(finder);
  ASSERT_THAT(peaks, SizeIs(1));
  // Indices count from the first point of the range: 100 - 50 = 50.
  EXPECT_EQ(peaks[0].m_nPeakIndex, 50);
  EXPECT_EQ(peaks[0].m_dIntensity, 4294967295.0);
  EXPECT_TRUE(peaks[0].m_bArea);

  const auto errorOf = [&](const unsigned int* data, unsigned int first, unsigned int last) {
    finder.DetectOTOF(data, first, last, error, true, true, false, false);
    return error;
  };
  // Ranges that run backwards or hold a single point are refused.
  EXPECT_EQ(errorOf(counts.data(), 2, 1), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(errorOf(counts.data(), 1, 1), CQTXError::SUMPEAKFINDER_ARRAY);
  // The number of points, last - first + 1, would be 2^32 and wrap to 0 in 32 bits. The range has
  // to be refused before the data are read, as there are only 200 counts.
  EXPECT_EQ(errorOf(counts.data(), 0, 4294967295u), CQTXError::SUMPEAKFINDER_ARRAY);
  EXPECT_EQ(errorOf(nullptr, 0, 100), CQTXError::SUMPEAKFINDER_ARRAY);
}

TEST(SumPeakFinder, TakesMassesFarBeyondTheSpectrumForItsEnds) {
  const CCalibrator calibrator(CTOFCalibrationConstants(42000.0, 1.0, 0.0, 4e5, 0.0));
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(calibrator);
  // An infinite mass has no index of its own, so the limits have to become the first and the last
  // data point.
  settings.Set_StartMass(-INFINITY);
  settings.Set_EndMass(INFINITY);
  // The masses given to Spectrum only place the tops at indices 10 and 4990. The calibrator of the
  // search gives them other masses, so the peaks are merely counted.
  EXPECT_THAT(Detect(settings, Spectrum({{1000.1, 0.02, 500.0}, {1049.9, 0.02, 500.0}})),
              SizeIs(2));
}

TEST(SumPeakFinder, ForgetsTheSpectrumBefore) {
  std::vector<double> spectrum = Spectrum({{1010.0, 0.05, 500.0}});
  AddSlope(spectrum);
  CSumPeakFinderParameter settings;
  settings.Set_Calibrator(Calibrator());
  settings.Set_PeakWidth(0.12);
  // One finder serves for the whole test, since what it keeps from one search to the next is the
  // subject.
  CSumPeakFinderImp finder;
  int error;
  // The filter is kept, but not the noise that it found.
  for (const bool skipsNoise : {false, true}) {
    CTopHatBaseLineParameter topHat;
    topHat.Set_NoNoiseCalculation(skipsNoise);
    settings.Set_BaseLineParameter(&topHat);
    finder.SetParameter(settings, error);
    std::vector<double> intensities = spectrum;
    finder.Detect(nullptr, &intensities, error);
    // The first round finds a noise and gives ratios. The second calculates none, so a ratio there
    // could only come from the noise of the first.
    EXPECT_EQ(PeaksOf(finder).at(0).m_bSNRatio, !skipsNoise);
  }
  // A search without data fails, and it must not leave the peaks of the search before.
  finder.Detect(nullptr, nullptr, error);
  EXPECT_THAT(PeaksOf(finder), IsEmpty());

  // Baseline and noise are written into the memory of those of a longer, higher spectrum.
  const CTopHatBaseLineParameter topHat;
  settings.Set_BaseLineParameter(&topHat);
  finder.SetParameter(settings, error);
  // Twice as long and flat at 900, so a value left over at the end or not overwritten would show
  // in the next result.
  std::vector<double> other(2 * spectrum.size(), 900.0), intensities = spectrum;
  finder.Detect(nullptr, &other, error);
  finder.Detect(nullptr, &intensities, error);
  const auto used = PeaksOf(finder).at(0), fresh = Detect(settings, spectrum).at(0);
  // Compared exactly with a finder that has seen no other spectrum.
  EXPECT_EQ(used.m_dBaseline, fresh.m_dBaseline);
  EXPECT_EQ(used.m_dSNRatio, fresh.m_dSNRatio);
}

TEST(SumPeakFinder, RefusesWhatItCannotUse) {
  std::vector<double> none, intensities = Spectrum({{1010.0, 0.05, 500.0}});
  int error;
  CSumPeakFinderImp finder(Settings());
  finder.SetParameter(CMedianBaseLineParameter(), error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_WRONG_PARAMETERCLASS);
  finder.Detect(nullptr, nullptr, error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_ARRAY);
  finder.Detect(nullptr, &none, error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_ARRAY);
  // The assignment clears the error and passes the same variable on, so the value from the call
  // before cannot satisfy the check.
  finder.PreparePointDetect(nullptr, nullptr, error = 0);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_ARRAY);

  // A calibrator without usable constants, or in an error state, is no calibrator.
  CCalibrator failed = Calibrator();
  failed.SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
  for (const CCalibrator& calibrator :
       {failed, CCalibrator(), CCalibrator(CLinearCalibrationConstants(0.0, 0.0))}) {
    // Each calibrator is refused for another reason: an error state, no constants, or a step of 0
    // that would give each index the same mass.
    CSumPeakFinderParameter uncalibrated = Settings();
    uncalibrated.Set_Calibrator(calibrator);
    finder.SetParameter(uncalibrated, error);
    finder.Detect(nullptr, &intensities, error);
    EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOCALIB);
    EXPECT_THAT(PeaksOf(finder), IsEmpty());
    double mass;
    // The conversion of a single index reports the same error as the search.
    EXPECT_EQ(finder.DIndexToMass(100.0, mass), CQTXError::SUMPEAKFINDER_NOCALIB);
  }

  // Areas take a calibrator. A search for many widths leaves the settings alone when it fails.
  CSumPeakFinderParameter settings;
  settings.Set_Resolution(10000.0, 2);
  settings.Set_IterateDetectMode(CSumPeakFinderParameter::ITERATE_ON);
  finder.SetParameter(settings, error);
  finder.Detect(nullptr, &intensities, error);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOCALIB);
  double resolution;
  int points;
  // The failed search must leave the resolution in place, no summation width of its own behind and
  // the iteration still switched on.
  EXPECT_TRUE(finder.GetParameters().Get_Resolution(resolution, points));
  EXPECT_EQ(resolution, 10000.0);
  EXPECT_FALSE(finder.GetParameters().Get_SummationWidth(points));
  EXPECT_TRUE(finder.GetParameters().Has_IterateDetectValid());
}

}  // namespace
}  // namespace ZELM::QTX
