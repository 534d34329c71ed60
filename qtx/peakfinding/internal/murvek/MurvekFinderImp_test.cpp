/*
 * Runs the Murvek finder on synthetic spectra and checks which maxima it lists and how it places
 * and measures them. Some tests take ready settings for a given standard deviation; those about
 * noise, saturation, counted ions and zeros build their own with a linear calibrator and a median
 * baseline, from which the finder has to get the noise itself. The random generators start from
 * fixed seeds, so that each run sees the same spectra.
 */
#include <gtest/gtest.h>

#include <random>

#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/testing/PeakSearch.h"

namespace ZELM::QTX {
namespace {

using namespace peak_search;
using Parameter = CMurvekPeakFinderParameter;
constexpr auto kMurvek = CFinderBase::MURVEK_FINDER;

// How far one has to descend from a point to reach a higher one, or an end of the spectrum.
double Prominence(const std::vector<double>& y, int top) {
  // Both walks pass points of equal height and stop before a higher one. In 0, 50, 20, 80, 0 the
  // 50 has 0 as its lowest point on the left and 20 on the right, so its prominence is 50 - 20 =
  // 30; a point on a slope gets 0.
  double left = y[top], right = y[top];
  for (int i = top; i >= 0 && y[i] <= y[top]; --i) left = std::min(left, y[i]);
  for (int i = top; i < std::ssize(y) && y[i] <= y[top]; ++i) right = std::min(right, y[i]);
  return y[top] - std::max(left, right);
}

TEST(MurvekFinder, FindsTheProminentMaxima) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> mass(1000.5, 1019.5), height(5.0, 200.0);
  auto settings = Settings<Parameter>(0.04);
  // The maxima expected below have to stand out by more than 30, three times this noise.
  settings.Set_Noise(10.0);
  for (int round = 0; round < 10; ++round) {
    std::vector<Gaussian> truth;
    // 70 peaks in 19 mass units often overlap, so the expected maxima are read from the summed
    // spectrum and not from this list.
    for (int i = 0; i < 70; ++i) truth.push_back({mass(random), 0.04, height(random)});
    const std::vector<double> y = Spectrum(truth, 2000);
    std::vector<int> prominent, found;
    for (int i = 0; i < std::ssize(y); ++i) {
      if (Prominence(y, i) > 30.0) prominent.push_back(i);
    }
    for (const auto& peak : Detect(kMurvek, settings, y)) found.push_back(peak.m_nPeakIndex);
    EXPECT_EQ(found, prominent);
  }
}

TEST(MurvekFinder, MeasuresAPeakByParabolaOrCentroid) {
  // The top lies 0.4 points behind point 300, so the nearest point alone would miss the tolerance
  // of 5e-4.
  const Gaussian truth{1003.004, 0.04, 1000.0};
  auto settings = Settings<Parameter>(0.04);
  for (const bool centroid : {false, true}) {
    if (centroid) settings.Set_CentroidPercent(50.0);
    const Peaks peaks = Detect(kMurvek, settings, Spectrum({truth}));
    ASSERT_EQ(peaks.size(), 1u);
    EXPECT_NEAR(peaks[0].m_dMass, 1003.004, 5e-4);
    EXPECT_NEAR(peaks[0].m_dWidth, 0.04 * internal::kWidthOfSigma, 0.003);
    // The area of a Gaussian is its height times sigma times the root of 2 pi: 1000 * 0.04 *
    // 2.5066 = 100.27.
    EXPECT_NEAR(peaks[0].m_dArea, 100.27, 2.0);
  }
}

TEST(MurvekFinder, TellsNoWidthFromValleyToValley) {
  const std::vector<double> y = Spectrum({{1003.0, 0.04, 1000.0}, {1009.0, 0.04, 1000.0}}, 1300);
  auto settings = Settings<Parameter>(0.04);
  settings.Set_CalculateWidth(false);
  for (const auto& peak : Detect(kMurvek, settings, y)) EXPECT_FALSE(peak.m_bWidth);

  // A Gaussian has 60.65 percent of its height one standard deviation from its centre.
  settings.Set_CentroidPercent(60.65);
  // The calculation of widths is still switched off, so both widths belong to the centroid: 0.08
  // at the cut level, two standard deviations, or 0.094 at half height.
  for (const bool atCutoff : {false, true}) {
    settings.Set_LimitCentroidWidthToCutoffWidth(atCutoff);
    const Peaks peaks = Detect(kMurvek, settings, y);
    ASSERT_EQ(peaks.size(), 2u);
    for (const auto& peak : peaks) {
      EXPECT_NEAR(peak.m_dWidth, 0.04 * (atCutoff ? 2.0 : internal::kWidthOfSigma), 0.002);
    }
  }
}

TEST(MurvekFinder, PlacesAPeakWithoutACentroidAtItsTop) {
  std::vector<double> y = Spectrum({{1003.004, 0.04, 1000.0}});
  for (double& intensity : y) intensity += 600.0;
  y[0] = 0.0;  // so that the signal stays above the cut level
  auto settings = Settings<Parameter>(0.04);
  // The cut level is 30 percent of 1600, that is 480, while the flanks come down only to 600, so
  // they never cross it.
  settings.Set_CentroidPercent(30.0);
  const Peaks peaks = Detect(kMurvek, settings, y);
  ASSERT_EQ(peaks.size(), 1u);
  EXPECT_NEAR(peaks[0].m_dMass, 1003.004, 5e-4);
}

TEST(MurvekFinder, PlacesASaturatedPeakInTheMiddleOfItsFlatTop) {
  Parameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_BaseLineParameter(&baseLine);
  std::mt19937 random;
  std::normal_distribution<double> noise(0.0, 2.0);
  std::vector<double> y = Spectrum({{1012.0, 0.1, 1e4}}, 3000);
  // The rising background is added before the cut at 4000. Once it is subtracted, the flat top
  // falls by about 0.1 per point, so its highest point tends to the left edge, some 13 points from
  // the middle.
  for (int i = 0; i < std::ssize(y); ++i) y[i] = std::min(y[i] + 0.1 * i + noise(random), 4000.0);
  const Peaks peaks = Detect(kMurvek, settings, y);
  ASSERT_EQ(peaks.size(), 1u);
  EXPECT_NEAR(peaks[0].m_dMass, 1012.0, kStep);
}

TEST(MurvekFinder, TakesTheNoiseOfEachSpectrumFromItsBaseLine) {
  Parameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_BaseLineParameter(&baseLine);
  CFinderBase finder = MakeFinder(kMurvek, settings);
  // One finder takes all three scales in turn, so a noise level kept from the spectrum before
  // would be wrong by a large factor.
  for (const double scale : {1.0, 100.0, 0.001}) {
    std::mt19937 random(1);
    std::normal_distribution<double> noise(50.0, 2.0);
    std::vector<double> y = Spectrum({{1012.0, 0.04, 100.0}}, 3000);
    for (double& intensity : y) intensity = scale * (intensity + noise(random));
    const Peaks peaks = Detect(finder, y);
    ASSERT_EQ(peaks.size(), 1u);
    EXPECT_NEAR(peaks[0].m_dIntensity / scale, 100.0, 8.0);
  }
}

TEST(MurvekFinder, TakesTheScatterOfCountedIonsForNoPeaks) {
  Parameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_BaseLineParameter(&baseLine);
  std::vector<Gaussian> lines;
  for (int i = 1; i <= 100; ++i) lines.push_back({kFirstMass + i, 0.05, 200.0});
  const std::vector<double> means = Spectrum(lines, 10200);
  // At a mean of 200 ions the counts scatter by about 14, though the zeros between the lines show
  // no noise. A height of 0.3 makes sure that one ion is not taken to be 1.
  for (const double heightOfOneIon : {1.0, 0.3}) {
    std::mt19937 random;
    std::vector<double> y;
    for (const double mean : means) {
      // A Poisson distribution needs a mean above zero, which the far flanks of the lines do not
      // have.
      y.push_back(heightOfOneIon * std::poisson_distribution(std::max(mean, 1e-9))(random));
    }
    EXPECT_NEAR(Detect(kMurvek, settings, y).size(), lines.size(), 2.0);
  }
}

TEST(MurvekFinder, PartsPeaksThatStandAloneAmongZeros) {
  Parameter settings;
  const CMedianBaseLineParameter baseLine;
  settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
  settings.Set_BaseLineParameter(&baseLine);
  std::vector<double> y = Spectrum({{1001.003, 0.013, 200.0}, {1001.046, 0.013, 150.0}}, 200);
  // Only the surroundings become zero; between the two tops, about four points apart, the
  // intensity stays above 90.
  for (double& intensity : y) intensity = intensity < 4.0 ? 0.0 : intensity;
  EXPECT_EQ(Detect(kMurvek, settings, y).size(), 2u);
}

TEST(MurvekFinder, KeepsToItsRangeAndNumberOfPeaks) {
  const auto y = Spectrum({{1002.0, 0.04, 900.0}, {1004.0, 0.04, 100.0}, {1006.0, 0.04, 300.0}});
  auto settings = Settings<Parameter>(0.04);
  // This leaves out the highest peak, at 1002, before the number is limited. In the other order it
  // would take the only place and the list would end up empty.
  settings.Set_StartMass(1003.0);
  settings.Set_MaxNumberOfPeaks(1);
  settings.Set_MaxNumberOfPeaksCriteria(Parameter::SORT_INTENSITY_DESC);
  const Peaks peaks = Detect(kMurvek, settings, y);
  ASSERT_EQ(peaks.size(), 1u);
  EXPECT_NEAR(peaks[0].m_dMass, 1006.0, 1e-6);
  settings.Set_StartMass(2000.0);
  EXPECT_TRUE(Detect(kMurvek, settings, y).empty());
}

}  // namespace
}  // namespace ZELM::QTX
