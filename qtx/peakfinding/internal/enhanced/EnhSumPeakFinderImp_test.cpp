/*
 * Searches synthetic spectra, mostly sums of Gaussians on an even mass axis, with the enhanced
 * summation finder and compares the peaks with the Gaussians put in. Settings holds the width of
 * the model, Spectrum makes the intensities and Detect runs the search; MakeFinder serves where
 * one finder has to take several spectra in turn. The axis starts at mass 1000 in steps of 0.01,
 * so that mass 1003 is point 300. One test leaves the finder out and checks the constants of the
 * peak model against sums of sampled points.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/peakfinding/internal/enhanced/EnhSumPeakModel.h"
#include "qtx/testing/ElectrosprayPeaks.h"
#include "qtx/testing/PeakSearch.h"

namespace ZELM::QTX {
namespace {

using namespace peak_search;
using Parameter = CEnhSumPeakFinderParameter;
constexpr auto kEnhanced = CFinderBase::ENH_SUM_PEAK_FINDER;

// The model is as wide as the peak, which leaves only the error of placing a top between two
// points. A top right on a point has to come back almost exactly.
TEST(EnhSumPeakFinder, GivesBackGaussians) {
  for (const double sigma : {0.04, 0.06, 0.1, 0.14}) {
    for (double fraction = 0.0; fraction < 1.0; fraction += 0.05) {
      SCOPED_TRACE(testing::Message() << sigma << " " << fraction);
      const Peaks peaks = Detect(kEnhanced, Settings<Parameter>(sigma),
                                 Spectrum({{1003.0 + fraction * kStep, sigma, 1000.0}}));
      ASSERT_EQ(peaks.size(), 1u);
      EXPECT_NEAR(peaks[0].m_dDoubleIndex, 300.0 + fraction, fraction == 0.0 ? 1e-6 : 0.015);
      EXPECT_NEAR(peaks[0].m_dIntensity, 1000.0, fraction == 0.0 ? 1e-4 : 6.0);
    }
  }
}

TEST(EnhSumPeakFinder, UncoversAPeakOnTheFlankOfAnother) {
  const std::vector<double> y = Spectrum({{1003.0, 0.04, 1000.0}, {1003.08, 0.04, 300.0}});
  // Read backwards, the intensities never fall down to index 302, so the second peak, at point 308
  // and two standard deviations from the first, makes no maximum.
  ASSERT_TRUE(std::is_sorted(y.rbegin(), y.rend() - 302));  // it has no maximum of its own
  auto settings = Settings<Parameter>(0.04);
  settings.Set_PeakDistance(0.08);
  const Peaks peaks = Detect(kEnhanced, settings, y);
  ASSERT_EQ(peaks.size(), 2u);
  EXPECT_NEAR(peaks[0].m_dMass, 1003.0, 1e-4);
  EXPECT_NEAR(peaks[0].m_dIntensity, 1000.0, 1.0);
  EXPECT_NEAR(peaks[1].m_dMass, 1003.08, 0.003);
  EXPECT_NEAR(peaks[1].m_dIntensity, 300.0, 10.0);
}

TEST(EnhSumPeakFinder, FindsAWeakPeakBetweenStrongOnes) {
  constexpr double kSigma = 0.025, kWidth = kSigma * internal::kWidthOfSigma;
  auto settings = Settings<Parameter>(1.05 * kSigma);
  settings.Set_Noise(10.0);
  settings.Set_ThreshSN(10.0);
  const Peaks peaks = Detect(kEnhanced, settings,
                             Spectrum({{1003.0, kSigma, 1000.0},
                                       {1003.0 + kWidth, kSigma, 300.0},
                                       {1003.0 + 2.0 * kWidth, kSigma, 1000.0}}));
  // Further peaks are allowed, but none between the first strong peak and the weak one, which has
  // to be the second of the list.
  ASSERT_GE(peaks.size(), 3u);
  EXPECT_NEAR(peaks[1].m_dMass, 1003.0 + kWidth, kSigma);
}

// The model is a third too wide. Following the first peak in full, its subtraction leaves a false
// shoulder before the second.
TEST(EnhSumPeakFinder, FollowsAFlankThatFallsShortOfTheModelByTheDetectionLimit) {
  const std::vector<double> y = Spectrum({{1003.0, 0.03, 1000.0}, {1003.1, 0.03, 300.0}});
  auto settings = Settings<Parameter>(0.04);
  settings.Set_PeakDistance(0.1);
  EXPECT_EQ(Detect(kEnhanced, settings, y).size(), 3u);
  // flankLimit in the peak model grows in proportion to this limit, so the first peak's flanks,
  // steeper than the model's, may fall short of it by more.
  settings.Set_DetectionLimit(100.0);
  EXPECT_EQ(Detect(kEnhanced, settings, y).size(), 2u);
}

TEST(EnhSumPeakFinder, DropsTheLeftoversOfASubtractionAtAnArtifactLevel) {
  const std::vector<double> y = Spectrum({{1003.0, 0.04, 1000.0}, {1003.16, 0.04, 300.0}});
  auto settings = Settings<Parameter>(0.04);
  settings.Set_PeakDistance(0.16);
  EXPECT_GT(Detect(kEnhanced, settings, y).size(), 2u);
  // The core parameters cut any higher level to 1, so this is the strongest setting.
  settings.Set_ArtifactLevel(1.0);
  const Peaks peaks = Detect(kEnhanced, settings, y);
  ASSERT_EQ(peaks.size(), 2u);
  EXPECT_NEAR(peaks[0].m_dDoubleIndex, 300.0, 0.01);
  EXPECT_NEAR(peaks[0].m_dIntensity, 1000.0, 1.0);
  EXPECT_NEAR(peaks[1].m_dDoubleIndex, 316.0, 0.01);
  EXPECT_NEAR(peaks[1].m_dIntensity, 300.0, 1.0);
}

TEST(EnhSumPeakFinder, ListsAPeakOnceWhereSegmentsMeet) {
  auto settings = Settings<Parameter>(0.04);
  // These widths closely enclose the true one, 0.0942, so the segments hardly differ and the test
  // is about their borders.
  settings.Set_VaryingPeakWidth(0.094, 0.0944, 4);
  CFinderBase finder = MakeFinder(kEnhanced, settings);
  for (double mass = 1000.6; mass < 1005.4; mass += 0.0131) {
    const Peaks peaks = Detect(finder, Spectrum({{mass, 0.04, 100.0}}, 600));
    ASSERT_EQ(peaks.size(), 1u) << mass;
    EXPECT_NEAR(peaks[0].m_dMass, mass, 0.002);
  }
}

// There the points lie less and less densely.
TEST(EnhSumPeakFinder, FollowsWidthsOnAnAxisOfFlightTimes) {
  constexpr double kWidth = 0.5;
  // Mass is the square of the flight time here and runs from 700 to about 4416. The distance of
  // two points grows from 0.053 to 0.13 mass units, so the width of 0.5 covers more than nine
  // points at the start and fewer than four at the end.
  const double first = std::sqrt(700.0), step = 0.001;
  const CCalibrator calibrator(CTOFCalibrationConstants(first, step, 0.0, 1e12, 0.0));
  std::vector<double> x, y;
  calibrator.IndexToMass(0, 39999, x);
  std::mt19937 random(1);
  std::normal_distribution<double> noise;
  for (const double mass : x) {
    const double distance = std::remainder(mass - 740.0, 65.0);
    y.push_back(Gaussian{0.0, kWidth / internal::kWidthOfSigma, 1000.0}.At(distance) +
                noise(random));
  }
  auto settings = Settings<Parameter>(1.0);
  settings.Set_Calibrator(calibrator);
  settings.Set_Noise(3.0);
  settings.Set_VaryingPeakWidth(1.1 * kWidth, 1.11 * kWidth, 5);
  const Peaks peaks = Detect(kEnhanced, settings, y);
  // The last peak on the axis is at 740 + 56 * 65 = 4380, which makes 57.
  ASSERT_EQ(peaks.size(), 57u);
  for (const auto& peak : peaks) {
    EXPECT_LT(std::abs(std::remainder(peak.m_dMass - 740.0, 65.0)), 0.25 * kWidth);
    EXPECT_NEAR(peak.m_dIntensity, 1000.0, 200.0);
  }
}

// Peaks of such instruments are equally wide in data points, but not in units of mass.
TEST(EnhSumPeakFinder, TakesASingleWidthAtTheMeanDensityOfThePoints) {
  constexpr int kPoints = 1 << 16, kDistance = 500;
  constexpr double kSigma = 2.5;
  std::vector<double> y(kPoints, 0.0);
  // The peaks are made in data points, at 500, 1000 and so on up to 65500; the integer division
  // below gives their number, 131.
  for (int i = kDistance; i < kPoints; i += kDistance) {
    Gaussian{static_cast<double>(i), kSigma, 1000.0}.AddTo(y, 0.0, 1.0);
  }
  const CCalibrator frequencies = internal::SevenTesla(4.0, kPoints);
  const CCalibrator flightTimes(CTOFCalibrationConstants(30.0, 0.001, 0.0, 1e12, 0.0));
  for (const CCalibrator& calibrator : {frequencies, flightTimes}) {
    // The finder takes its width in mass units, so 2.5 points are converted at the mean distance
    // of two points, although the local distance differs along the axis.
    const double step =
        (calibrator.IndexToMass(kPoints - 1) - calibrator.IndexToMass(0)) / (kPoints - 1);
    auto settings = Settings<Parameter>(1.02 * kSigma * step);
    settings.Set_Calibrator(calibrator);
    const Peaks peaks = Detect(kEnhanced, settings, y);
    ASSERT_EQ(peaks.size(), kPoints / kDistance);
    for (const auto& peak : peaks) EXPECT_NEAR(peak.m_dIntensity, 1000.0, 50.0) << peak.m_dMass;
  }
}

// As in spectra of an ion trap: some single ions and a few peaks, and nothing elsewhere.
TEST(EnhSumPeakFinder, FindsPeaksBetweenZeros) {
  std::vector<double> y = Spectrum({{1040.0, 0.04, 1000.0}, {1043.0, 0.04, 300.0}}, 10000);
  for (double& intensity : y) intensity = std::round(intensity);
  // Eleven single ions, 91 points apart, lie around the peaks at points 4000 and 4300 and must not
  // be listed.
  for (int i = 3500; i < 4500; i += 91) y[i] += 2.0;
  const CMedianBaseLineParameter median;
  const CSlidingBaseLineParameter sliding;
  // The cast alone gives the list its element type; the inner braces keep the second pointer out
  // of the deduction.
  for (const CBaseLineParameter* baseLine :
       {static_cast<const CBaseLineParameter*>(&median), {&sliding}}) {
    Parameter settings;
    settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
    settings.Set_BaseLineParameter(baseLine);
    settings.Set_PeakWidth(0.1);
    settings.Set_ThreshSN(3.0);
    const Peaks peaks = Detect(kEnhanced, settings, y);
    ASSERT_EQ(peaks.size(), 2u);
    EXPECT_NEAR(peaks[0].m_dMass, 1040.0, 0.01);
    EXPECT_NEAR(peaks[1].m_dMass, 1043.0, 0.01);
  }
}

TEST(EnhSumPeakFinder, ListsAllPeaksAtPointsWhateverTheNumberInAList) {
  auto settings = Settings<Parameter>(0.04);
  settings.Set_MaxNumberOfPeaks(1);
  settings.Set_MaxNumberOfPeaksCriteria(Parameter::SORT_INTENSITY_DESC);
  CFinderBase finder = MakeFinder(kEnhanced, settings);
  std::vector<double> y = Spectrum({{1003.0, 0.04, 100.0}, {1006.0, 0.04, 1000.0}});
  CPeakFinderResult found;
  int error;
  finder.PreparePointDetect(nullptr, &y, error);
  // Asks for the weaker peak, which a list of one peak sorted by intensity leaves out.
  EXPECT_TRUE(finder.PointDetect(1003.0, found, error));
  EXPECT_EQ(Detect(finder, y).size(), 1u);
}

TEST(EnhSumPeakFinder, FindsNothingInARangeWithoutData) {
  for (const double start : {1009.95, 2000.0}) {
    auto settings = Settings<Parameter>(0.04);
    settings.Set_StartMass(start);
    EXPECT_TRUE(Detect(kEnhanced, settings, Spectrum({{1003.0, 0.04, 100.0}})).empty());
  }
}

TEST(EnhSumPeakFinder, ModelsTheSumsOfASampledGaussian) {
  const std::vector<double> y = Spectrum({{1001.0, 0.09 / internal::kWidthOfSigma, 1.0}});
  const CEnhSumPeakModelConstants model({Parameter(), 0.09, 1.0 / kStep, 1.0});
  // 0.09 mass units are 9 points, and 0.8 of them, rounded, give windows of 7. The core pair then
  // starts 4 and 3 points before the top, and the peak distance stays at its initial 5.
  ASSERT_EQ(model.core.m_nSWidth, 7);
  const auto sum = [&](int start) {
    return std::accumulate(&y[100 + start], &y[107 + start], 0.0);
  };
  const auto pair = [&](int place) { return sum(place - 4) + sum(place - 3); };
  // The sums of a peak half a point earlier.
  const std::vector<double> early = Spectrum({{1000.995, 0.09 / internal::kWidthOfSigma, 1.0}});
  // With the top half a point earlier, the same points give the model's windows at half places:
  // earlySum(3) is Window(3.5).
  const auto earlySum = [&](int start) {
    return std::accumulate(&early[100 + start], &early[107 + start], 0.0);
  };
  const double rho = sum(-3) / sum(-4) * sum(3) / sum(4);
  // The edge, core and following windows start at -11, -4 and 3 for a peak on the spot, and at
  // -16, -9 and -2 for one 5 points further on.
  const auto ratio = [&](double x) {
    const double core = x * sum(-4) / sum(3);
    return (x * sum(-11) / sum(-4) - sum(-16) / sum(-9)) * core / (core - sum(-9) / sum(-2));
  };
  // For flankLimit the half width of 4.5 rounds to 5, hence the starts 1 - 5 = -4 and -5 - 7 =
  // -12.
  const std::pair<double, double> constants[] = {
      {model.halfShiftGain, 4.0 * ((earlySum(-4) + earlySum(-3)) / pair(0) - 1.0)},
      {model.logSlope, std::log(sum(4) / sum(3))},
      {model.logCurvature, 2.0 * std::log(sum(4) / sum(3)) - 4.0 * std::log(earlySum(3) / sum(3))},
      {model.ratioLow, ratio(1.0 / std::sqrt(rho))},
      {model.ratioHigh, ratio(rho * rho)},
      {model.pair, pair(0)},
      {model.leftFlank, pair(-1)},
      {model.rightFlank, pair(1)},
      {model.tail[9], pair(9)},
      {model.behind, sum(3)},
      {model.forwardRatio, sum(4) / sum(3)},
      {model.backwardRatio, sum(2) / sum(3)},
      {model.edgeRatio, sum(-11) / sum(-4)},
      {model.coreRatio, sum(-4) / sum(3)},
      {model.edgeRatioAtDistance, sum(-16) / sum(-9)},
      {model.coreRatioAtDistance, sum(-9) / sum(-2)},
      {model.logRho, std::log(rho)},
      {model.flankLimit, sum(-4) - sum(-12)}};
  for (const auto& [constant, direct] : constants) EXPECT_NEAR(constant, direct, 1e-8);
}

TEST(EnhSumPeakFinder, GivesNoPartOfASaturatedPeakAWidthBeyondThePeak) {
  std::mt19937 random;
  std::normal_distribution<double> noise(100.0, 5.0);
  constexpr double kSigma = 0.064;
  std::vector<Gaussian> truth;
  for (int i = 0; i < 8; ++i) truth.push_back({1002.5 + 4.753 * i, kSigma, 5000.0});
  std::vector<double> y = Spectrum(truth, 4000);
  // A top of 5100 cut at 3600 is flat over about eleven points.
  for (double& intensity : y) intensity = std::min(intensity + noise(random), 3600.0);
  Parameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(3.0);
  settings.Set_PeakWidth(kSigma * internal::kWidthOfSigma);
  const Peaks peaks = Detect(kEnhanced, settings, y);
  EXPECT_GE(peaks.size(), truth.size());
  // At half of its cut height a peak is about 2.9 standard deviations wide, so 5 leaves room for
  // noise but not for a width that runs on past the peak.
  for (const auto& peak : peaks) EXPECT_LT(peak.m_dWidth, 5.0 * kSigma);
}

}  // namespace
}  // namespace ZELM::QTX
