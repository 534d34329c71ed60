/*
 * Checks which noise the finder uses, what it hands back and how it fails when there is none. The
 * fixture holds calibrated settings and a spectrum of three equal peaks, which the tests change
 * before they run a search through DetectWith. Tests that pass a null pointer take ownership of
 * the noise that comes back and compare it with the peaks or the settings.
 */
#include "qtx/peakfinding/internal/sum/SumPeakFinderImpIonNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/testing/PeakSearch.h"

namespace ZELM::QTX {
namespace {

using namespace peak_search;

class SumPeakFinderIonNoise : public ::testing::Test {
 protected:
  SumPeakFinderIonNoise() {
    settings.Set_Calibrator(CCalibrator(CLinearCalibrationConstants(kFirstMass, kStep)));
    settings.Set_PeakWidth(0.12);
    settings.Set_ThreshSN(3.0);
  }

  // The type of the argument selects the overload: a result object is only read, while a pointer
  // variable may be filled. The error of the search stays in the fixture, and that of GetResult is
  // dropped. Sorting by mass lets tests address peaks by position.
  template <class Noise>
  Peaks DetectWith(Noise& noise) {
    CSumPeakFinderImpIonNoise finder(settings);
    finder.Detect(nullptr, &y, error, noise);
    CPeakFinderResult peaks;
    int ignored;
    finder.GetResult(peaks, ignored);
    peaks.Sort(CPeakOrder::SORT_MASS_ASC);
    return peaks.GetResult();
  }

  CSumPeakFinderParameter settings;
  std::vector<double> y =
      Spectrum({{1002.0, 0.05, 100.0}, {1005.0, 0.05, 100.0}, {1008.0, 0.05, 100.0}});
  int error = 0;
};

TEST_F(SumPeakFinderIonNoise, JudgesEachPeakByTheCallersNoiseAtItsPoint) {
  std::vector<double> levels(600, 10.0);  // ends before the third peak
  std::fill(levels.begin() + 400, levels.end(), 50.0);
  CNoiseResultByVector noise;
  noise.Set_NoiseResults(levels, 20.0, 10.0);
  const Peaks peaks = DetectWith(noise);
  // The first peak has a ratio of about 100 / 10 = 10 and passes the threshold of 3. The second
  // meets a noise of 50, gets only 2 and drops out. The third has no level, so its intensity
  // serves as its ratio.
  ASSERT_EQ(peaks.size(), 2u);
  EXPECT_DOUBLE_EQ(peaks[0].m_dSNRatio, peaks[0].m_dIntensity / 10.0);
  EXPECT_DOUBLE_EQ(peaks[1].m_dSNRatio, peaks[1].m_dIntensity);

  // A noise in the settings comes first, and the caller's pointer stays.
  settings.Set_Noise(5.0);
  INoiseEstimationResult* pointer = &noise;
  EXPECT_EQ(DetectWith(pointer).size(), 3u);
  EXPECT_EQ(pointer, &noise);

  // The noise of 5 is still in the settings, so this time a null pointer receives it, with half of
  // it as the least.
  pointer = nullptr;
  DetectWith(pointer);
  const std::unique_ptr<INoiseEstimationResult> used(pointer);
  EXPECT_EQ(used->Get_AverageNoise(), 5.0);
  EXPECT_EQ(used->Get_MinimalNoise(), 2.5);
}

TEST_F(SumPeakFinderIonNoise, DoubtsALeastNoiseBelowOne) {
  const double last = kFirstMass + kStep * (y.size() - 1);
  // The line from 0.4 to 5.6 has a mean of 3. Its least of 0.4 is below one, so with doubts half
  // the mean, 1.5, replaces it.
  settings.Set_Noise(CFunction(CFunction::FM_LINEAR, {kFirstMass, last}, {0.4, 5.6}, error));
  for (const auto& [doubts, least] : {std::pair(true, 1.5), std::pair(false, 0.4)}) {
    settings.Set_CheckNoiseAgainstOne(doubts);
    INoiseEstimationResult* pointer = nullptr;
    DetectWith(pointer);
    const std::unique_ptr<INoiseEstimationResult> used(pointer);
    EXPECT_NEAR(used->Get_MinimalNoise(), least, 1e-9);
  }
}

TEST_F(SumPeakFinderIonNoise, EstimatesTheNoiseOfCountedIons) {
  std::mt19937 random(1);
  // Counts scatter around 4 between the peaks and around 504 at a top of 100, so the noise grows
  // with the signal.
  for (double& intensity : y)
    intensity = std::poisson_distribution<>(4.0 + 5.0 * intensity)(random);
  settings.Set_NoiseEstimationParameters(CIonNoiseParameter());
  INoiseEstimationResult* pointer = nullptr;
  const Peaks peaks = DetectWith(pointer);
  const std::unique_ptr<INoiseEstimationResult> used(pointer);
  ASSERT_EQ(peaks.size(), 3u);
  for (const auto& peak : peaks) {
    EXPECT_DOUBLE_EQ(peak.m_dSNRatio,
                     peak.m_dIntensity / used->Get_NoiseByIndex(peak.m_nPeakIndex));
  }
  EXPECT_EQ(Detect(CFinderBase::SUM_PEAK_FINDER_ION_NOISE, settings, y).size(), 3u);
}

TEST_F(SumPeakFinderIonNoise, FindsNoPeaksInWhatIsLeftOfANoiseThatWasCutOff) {
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0.0, 10.0);
  y = Spectrum({{1020.0, 0.05, 500.0}, {1050.0, 0.05, 300.0}}, 10000);
  for (double& intensity : y) {
    intensity += noise(random);
    // Cutting at one standard deviation turns about 84 percent of the points between the peaks
    // into zeros, which hide the noise from the ion statistics.
    if (intensity < 10.0) intensity = 0.0;
  }
  settings.Set_NoiseEstimationParameters(CIonNoiseParameter());
  EXPECT_EQ(Detect(CFinderBase::SUM_PEAK_FINDER_ION_NOISE, settings, y).size(), 2u);
}

TEST_F(SumPeakFinderIonNoise, ReportsANoiseThatCannotBeEstimated) {
  settings.Set_NoiseEstimationParameters(CIonNoiseParameter());
  INoiseEstimationResult* pointer = nullptr;
  // Captures by reference, so each call sees the spectrum as it was last changed.
  const auto expectNoNoise = [&] {
    EXPECT_TRUE(DetectWith(pointer).empty());
    EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOISE);
    EXPECT_EQ(pointer, nullptr);
  };
  y[50] = -1e9;  // further from the others than a histogram reaches
  expectNoNoise();
  // With nothing but NaN there is no finite average either, and the pointer must stay null again.
  std::ranges::fill(y, std::nan(""));
  expectNoNoise();
}

TEST_F(SumPeakFinderIonNoise, NeedsACalibratorForANoiseOfItsOwn) {
  // Fresh settings have no calibrator, and the null pointer brings no noise that could do without
  // one.
  settings = CSumPeakFinderParameter();
  INoiseEstimationResult* pointer = nullptr;
  DetectWith(pointer);
  EXPECT_EQ(error, CQTXError::SUMPEAKFINDER_NOCALIB);
  EXPECT_EQ(pointer, nullptr);
}

}  // namespace
}  // namespace ZELM::QTX
