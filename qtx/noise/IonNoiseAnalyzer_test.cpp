/*
 * Feeds small spectra to the analyzer and compares the peaks or the fitted lines with numbers
 * known beforehand. Peaks gather over the AddSpectrum calls. ComputeAnalysis then runs on the same
 * peaks several times, with new settings handed over in between.
 */
#include "qtx/noise/IonNoiseAnalyzer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using Peaks = std::vector<std::pair<double, double>>;

Peaks PeaksOf(const std::vector<double>& y, unsigned int left, unsigned int right,
              unsigned int minCounts) {
  CIonCharacterizationParameter settings(left, right);
  settings.Set_MinCounts(minCounts);
  CIonNoiseAnalyzer analyzer(settings, CCalibrator());
  analyzer.AddSpectrum(y);
  return analyzer.Get_Data();
}

TEST(IonNoiseAnalyzer, SumsEachMaximumUpToItsWindowOrAValley) {
  EXPECT_EQ(PeaksOf({0, 0, 5, 0, 0, 0, 3, 0, 0, 0}, 1, 2, 1), (Peaks{{2, 5}, {6, 3}}));
  // The valley of 1 lies below the minimal 2 counts and ends the first peak at 6. It goes to the
  // second, 1 + 3 = 4.
  EXPECT_EQ(PeaksOf({0, 0, 0, 6, 1, 3, 0, 0, 0, 0, 0, 0}, 2, 4, 2), (Peaks{{3, 6}, {5, 4}}));
  EXPECT_EQ(PeaksOf({0, 0, 4, 4, 0, 0}, 0, 0, 0), Peaks());
}

TEST(IonNoiseAnalyzer, EndsOnEverySpectrum) {
  std::mt19937 random(1);
  for (int run = 0; run < 3000; ++run) {
    std::vector<double> y(random() % 30);
    for (double& value : y) value = random() % 4;
    EXPECT_LE(PeaksOf(y, random() % 9, random() % 4, random() % 3).size(), 4 * y.size());
  }
}

TEST(IonNoiseAnalyzer, FindsHowTheAreaOfAnIonFallsWithItsMass) {
  const internal::ScratchFolder folder;
  // Two steps, as the right end is left out: i - 2 to i + 1 takes in both neighbours.
  CIonCharacterizationParameter settings(2);
  CIonNoiseAnalyzer analyzer(settings, internal::Linear(100.0, 1.0));
  std::mt19937 random(1);
  for (int spectrum = 0; spectrum < 20; ++spectrum) {
    std::vector<double> y(2000);
    for (int i = 5 + spectrum; i < 1990; i += 20) {
      // The neighbours have half the height, so that the area is twice y[i]: 20 + 10 + 10 = 40 at
      // mass 1000, without the scatter.
      y[i] = 0.5 * (50.0 - 0.01 * (100 + i) + std::uniform_real_distribution(-2.0, 2.0)(random));
      y[i - 1] = y[i + 1] = 0.5 * y[i];
    }
    analyzer.AddSpectrum(y);
  }
  EXPECT_EQ(analyzer.ComputeAnalysis().Get_IntersectMeanArea(), 0.0);  // no buckets
  settings.Set_NumOfBuckets(40);
  analyzer.Set_Parameters(settings);
  const CSingleIonProperties ion = analyzer.ComputeAnalysis();
  EXPECT_NEAR(ion.Get_IntersectMeanArea(), 50.0, 0.3);
  EXPECT_NEAR(ion.Get_SlopeMeanArea(), -0.01, 0.0003);
  EXPECT_NEAR(ion.Get_ResidualAreaForMass(1000.0), 1.0, 0.05);
  // The 0.9 quantile of a scatter from -2 to 2 is 1.6, on top of 40.
  EXPECT_NEAR(ion.Get_QuantilAreaForMass(1000.0), 41.6, 0.2);
  EXPECT_NEAR(ion.Get_Area2int(), 0.5, 1e-12);
  EXPECT_TRUE(std::filesystem::exists("ionSpectrumResiduals.dat"));
  // A level above 1 acts as 1, so that the two give the ends of the scatter, 40 - 2 and 40 + 2.
  for (const double level : {0.0, 7.0}) {
    settings.Set_QuantilValue(level);
    analyzer.Set_Parameters(settings);
    EXPECT_NEAR(analyzer.ComputeAnalysis().Get_QuantilAreaForMass(1000.0),
                level > 0.0 ? 42.0 : 38.0, 0.2);
  }
}

}  // namespace
}  // namespace ZELM::QTX
