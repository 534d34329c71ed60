/*
 * Drives the histogram noise filter through the CFilterBase facade, and directly for its error
 * codes. The filter writes the noise over the intensities, so the checks read the spectrum vector
 * after the run.
 */
#include "qtx/filters/internal/CalculateHistogramNoiseV2.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SmoothingParameter.h"

namespace ZELM::QTX {
namespace {

TEST(CalculateHistogramNoiseV2, GivesTheNoiseAtEveryPosition) {
  std::mt19937 random(5);
  std::vector<double> masses, spectrum;
  for (int i = 0; i < 20000; ++i) {
    masses.push_back(100.0 + 0.05 * i);
    // Peaks fill 8 of every 400 points, 2 percent, and add 5000; noise pulled up by them would
    // break the bound of 100 below.
    const bool isPeak = i % 400 < 8;
    spectrum.push_back(std::abs(std::normal_distribution<>(0.0, 10.0)(random)) +
                       (isPeak ? 5000.0 : 0.0));
  }
  const std::vector<double> before = spectrum;

  CFilterBase filter(CFilterBase::HISTOGRAM_NOISE);
  int error = CQTXError::QTX_OK;
  filter.Filter(&masses, &spectrum, error);
  EXPECT_EQ(spectrum, before);

  // Of the settings only the mass range is read, so those of a smoothing filter will do.
  const CSavitskyGolayParameter settings;
  filter.SetParameter(settings, error);
  filter.Filter(&masses, &spectrum, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  for (const double noise : spectrum) {
    ASSERT_GT(noise, 5.0);
    ASSERT_LT(noise, 100.0);
  }
}

TEST(CalculateHistogramNoiseV2, NoiseIsOneCountAtLeast) {
  // In percent or scaled to 1 a count is far less.
  const double percentWithRounding = std::nextafter(100.0, 101.0);
  for (const auto& [height, leastNoise] :
       {std::pair{1000.5, 1.0}, {percentWithRounding, 1e-4}, {0.5, 0.5e-6}}) {
    std::vector<double> masses, spectrum;
    for (int i = 0; i < 2000; ++i) {
      masses.push_back(i);
      spectrum.push_back(i % 100 == 50 ? height : 0.0);
    }
    const CSavitskyGolayParameter settings;
    int error = CQTXError::QTX_OK;
    CFilterBase filter(CFilterBase::HISTOGRAM_NOISE, settings, error);
    filter.Filter(&masses, &spectrum, error);
    EXPECT_NEAR(spectrum[1000], leastNoise, 1e-9 * leastNoise);
  }
}

TEST(CalculateHistogramNoiseV2, RefusesMissingAndUnequalVectors) {
  std::vector<double> masses(10), spectrum(9), none;
  CCalculateHistogramNoiseV2 filter;
  int error = CQTXError::QTX_OK;
  // Two empty vectors pass the size check and return before any work, with the error left as it
  // was.
  filter.Filter(&none, &none, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  filter.Filter(nullptr, &spectrum, error);
  EXPECT_EQ(error, CQTXError::FILTER_POINTER);
  filter.Filter(&masses, &spectrum, error);
  EXPECT_EQ(error, CQTXError::FILTER_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
