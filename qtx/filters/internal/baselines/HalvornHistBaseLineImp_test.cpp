#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace ZELM::QTX {
namespace {

double NoiseOf(const CHalvornHistBaseLineParameter& settings, std::vector<double> y) {
  CHalvornHistBaseLineImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  EXPECT_EQ(error, 1);
  const std::vector<double> before = y;
  filter.Filter(nullptr, &y, error);
  EXPECT_EQ(error, 1);
  EXPECT_EQ(y, before);
  CBaseLineResult result;
  filter.GetResult(result, error);
  double noise = -1.0;
  EXPECT_TRUE(result.Get_Noise(noise));
  CFunction none;
  EXPECT_FALSE(result.Get_BaseLineFunction(none));
  return noise;
}

CHalvornHistBaseLineParameter OfOrder(int order) {
  CHalvornHistBaseLineParameter settings;
  settings.Set_Derivative(order);
  return settings;
}

std::vector<double> NoiseWithPeaks(double sigma, double height) {
  std::mt19937 random;
  std::normal_distribution<double> normal(0.0, sigma);
  std::vector<double> y(50000);
  for (std::size_t i = 0; i < y.size(); ++i) {
    const double distance = static_cast<double>(i % 500) - 250.0;
    y[i] = normal(random) + height * std::exp(-distance * distance / 50.0);
  }
  return y;
}

TEST(HalvornHistBaseLine, NoiseGrowsWithTheNoiseAndNotWithThePeaks) {
  for (const int order : {0, 1, 2}) {
    const double noise = NoiseOf(OfOrder(order), NoiseWithPeaks(10.0, 1000.0));
    EXPECT_GT(noise, 5.0);
    EXPECT_LT(noise, 60.0);
    EXPECT_NEAR(NoiseOf(OfOrder(order), NoiseWithPeaks(10.0, 10000.0)), noise, 0.05 * noise);
    EXPECT_NEAR(NoiseOf(OfOrder(order), NoiseWithPeaks(1000.0, 1e5)), 100.0 * noise, noise);
  }
}

// Without a derivative the steps can be followed by hand: bins are thirds of a decade.
TEST(HalvornHistBaseLine, ThresholdIsTheUpperHalfMaximumOfTheHistogram) {
  std::vector<double> y(90, 12.0);  // bin 3: 10 to 21.5
  y.insert(y.end(), 60, -30.0);     // bin 4: 21.5 to 46.4
  y.insert(y.end(), 30, 60.0);      // bin 5: 46.4 to 100
  y.insert(y.end(), 40, 1e6);
  // Smoothed by the neighbours: 30, 110, 100, 50, 10 from bin 2 on; half of 110 lies at 4.9.
  const double sum = 90 * 144.0 + 60 * 900.0;
  EXPECT_NEAR(NoiseOf(OfOrder(0), y), 5.0 * std::sqrt(sum / 150), 1e-9);

  // A plateau over the bins 3 to 9. It begins at 4; two bins further lies 100.
  y = {};
  for (const double value : {12.0, 30.0, 60.0, 120.0, 300.0, 600.0, 1200.0}) {
    y.insert(y.end(), 30, value);
  }
  CHalvornHistBaseLineParameter settings = OfOrder(0);
  const double noise = 5.0 * std::sqrt((144.0 + 900.0 + 3600.0) / 3.0);
  EXPECT_NEAR(NoiseOf(settings, y), noise, 1e-9);
  settings.Set_Maximal2HistogramBins(false);
  EXPECT_GT(NoiseOf(settings, y), 5.0 * noise);

  // The edge between the bins 2 and 3 counts for bin 2 when it is reached from above: 10, 40, 50,
  // 40 and 10 from bin 1 on, and half of 50 lies at 4.5, which is above 30.
  y = {};
  for (int i = 0; i < 30; ++i) y.insert(y.end(), {12.0, 10.0});
  y.insert(y.end(), 30, 30.0);
  EXPECT_NEAR(NoiseOf(OfOrder(0), y), 5.0 * std::sqrt((144.0 + 100.0 + 900.0) / 3.0), 1e-9);
}

TEST(HalvornHistBaseLine, IsNowhereBelowTheFloors) {
  CHalvornHistBaseLineParameter settings;
  EXPECT_EQ(NoiseOf(settings, std::vector<double>(100)), 0.0);
  EXPECT_EQ(NoiseOf(settings, {}), 0.0);
  settings.Set_HalvornAnalyticalNoise(3.0);
  settings.Set_HalvornElectronicNoise(2.0);
  EXPECT_EQ(NoiseOf(settings, std::vector<double>(100)), 3.0);
  settings.Set_HalvornElectronicNoise(4.0);
  EXPECT_EQ(NoiseOf(settings, std::vector<double>(100)), 4.0);
  EXPECT_GT(NoiseOf(settings, NoiseWithPeaks(10.0, 1000.0)), 4.0);

  int error = 0;
  CHalvornHistBaseLineImp filter;
  filter.Filter(nullptr, nullptr, error);
  EXPECT_EQ(error, CQTXError::FILTER_NOTINIT);
  filter.SetParameter(CMedianBaseLineParameter(), error);
  EXPECT_EQ(error, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS);
}

}  // namespace
}  // namespace ZELM::QTX
