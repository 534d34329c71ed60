/*
 * Tests both wavelet filters through CFilterBase, as a caller would use them. Denoising is judged
 * by the distance to a known peak and by the energy left in each half of a signal, feature
 * extraction by five points that can be worked out by hand. The first test reuses x, y and the
 * settings from step to step, so the order of its runs matters.
 */
#include "qtx/filters/wavelets/internal/WaveletFilters.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>

#include "qtx/filters/FilterBase.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using Signal = std::vector<double>;

TEST(WaveletDenoising, LowersTheNoiseAndKeepsThePeak) {
  std::mt19937 random(1);
  Signal x, y(1000);
  const internal::Gaussian peak{500.0, 6.0, 200.0};
  for (int i = 0; i < 1000; ++i) y[i] = peak.At(i) + std::normal_distribution()(random);
  int error;
  CWaveletDenoisingVerbatimParameter settings;
  settings.Set_NoiseFunction(CFunction(CFunction::FM_LINEAR, {0.0}, {3.0}, error));
  // Far beyond the depth of 1000 points, so the filter takes 10 levels, as the signal is padded to
  // 1024 = 2^10.
  settings.Set_Level(4000);
  CFilterBase(CFilterBase::WAVELET_DENOISING, settings, error).Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::WAVELIB_DENOISING_PARAMETER);  // no positions

  // The refused run has already resized x to 1000. Without the clear the sizes would match and the
  // calibrator would not be asked for positions.
  x.clear();
  settings.Set_Calibrator(internal::Linear(100.0, 1.0));
  CFilterBase(CFilterBase::WAVELET_DENOISING, settings, error).Filter(&x, &y, error);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  ASSERT_EQ(y.size(), 1000u);
  double squares = 0.0;
  for (int i = 0; i < 1000; ++i) squares += std::pow(y[i] - peak.At(i), 2);
  EXPECT_LT(std::sqrt(squares / 1000.0), 0.4);

  for (double& value : y) value += 50.0;
  CFilterBase(CFilterBase::WAVELET_DENOISING).Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_NEAR(y[100], 0.0, 3.0);  // the baseline goes when the filter finds the noise itself

  // The setter accepts the undefined mode. The noise is found as before, so the failure comes from
  // the transform and has another code than the lack of positions above.
  settings.Set_DataExtensionMode(CWavelet::DATA_EXTENSION_MODE(5));
  CFilterBase(CFilterBase::WAVELET_DENOISING, settings, error).Filter(&x, &y, error);
  EXPECT_EQ(error, CQTXError::WAVELIB_DENOISING_OTHER_PROBLEMS);
}

TEST(WaveletDenoising, LocalNoiseLowersTheThresholdWhereItIsQuiet) {
  std::mt19937 random(1);
  Signal x(1024), y(1024), noise(1024);
  for (int i = 0; i < 1024; ++i) {
    x[i] = i;
    y[i] = std::normal_distribution()(random);
    // The values in y have the same spread in both halves. Only the stated noise differs, and
    // block scaling must react to that.
    noise[i] = i < 512 ? 1.0 : 3.0;
  }
  // What is left of both halves of the signal.
  const auto denoise = [&](CWaveletTransform::LOCAL_NOISE_ESTIMATION local) {
    int error;
    CWaveletDenoisingVerbatimParameter settings;
    settings.Set_NoiseFunction(CFunction(CFunction::FM_LINEAR, x, noise, error));
    settings.Set_ThresholdingCalc(CWaveletTransform::THRESHOLD_QUANTILE_80);
    settings.Set_LocalNoiseEstimation(local);
    Signal left = y;
    CFilterBase(CFilterBase::WAVELET_DENOISING, settings, error).Filter(&x, &left, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    const auto middle = left.begin() + 512;
    // Sums of squares, so a lower threshold shows as a larger number.
    return std::pair(std::inner_product(left.begin(), middle, left.begin(), 0.0),
                     std::inner_product(middle, left.end(), middle, 0.0));
  };
  const auto [quiet, loud] = denoise(CWaveletTransform::LOCAL_NOISE_NONE);
  const auto [quietByNoise, loudByNoise] = denoise(CWaveletTransform::LOCAL_NOISE_BLOCK_SCALED);
  EXPECT_GT(quietByNoise, 1.1 * quiet);
  EXPECT_LT(loudByNoise, 0.9 * loud);
}

TEST(WaveletFeatureExtraction, DescribesTheStretchOfEachCoefficient) {
  CWaveletFeatureExtractionParameter settings;
  settings.Set_FilterType(CWavelet::HAAR);
  int error;
  CFilterBase filter(CFilterBase::WAVELET_FEATURE_EXTRACTION, settings, error);
  Signal x = {100.7, 101.0, 102.2, 103.0, 104.9}, y = {1, 3, 5, 9, 2};
  filter.Filter(&x, &y, error);
  CWaveletFeatureExtractionResult result;
  filter.GetResult(result, error);
  ASSERT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(y.size(), 8u);
  // By hand: (1 - 3) / sqrt(2), (5 - 9) / sqrt(2) and, one level up, (1 + 3 - 5 - 9) / 2 = -5.
  EXPECT_THAT(
      result.GetDetailCoefficients(),
      testing::Pointwise(testing::DoubleNear(1e-12), {-std::sqrt(2.0), -std::sqrt(8.0), -5.0}));
  std::vector<std::array<int, 5>> features;
  for (const auto& [number, f] : result.GetCoefficient2PeakCharacteristic()) {
    features.push_back(
        {f.m_nType, f.m_nLevel, f.m_nLowerX, f.m_nUpperX, static_cast<int>(f.m_dIntensity)});
  }
  // A row holds type, level, lower x, upper x and intensity, and positions lose their fraction.
  // The approximation spans eight points, more than the five given, so its positions stay -1.
  EXPECT_EQ(features,
            (decltype(features){
                {0, 3, -1, -1, 0}, {1, 1, 100, 102, 3}, {1, 1, 102, 104, 9}, {1, 2, 100, 104, 5}}));

  CWaveletFeatureExtractionResult::cWaveletPeakInformation_t record;
  // The features are numbered 0 to 3, so 4 is the first unknown number.
  EXPECT_EQ(result.GetPeakCharacteristicForFeature(4, record), CQTXError::CCLASSIFICATION_INTERNAL);
  CFeatureExtractionResult base;
  filter.GetResult(base, error);
  EXPECT_EQ(error, CQTXError::UNKNOWN);
  filter.SetParameter(CFeatureExtractionParameter(), error);
  EXPECT_EQ(error, CQTXError::STANDARDFINDER_WRONG_PARAMETERCLASS);
}

}  // namespace
}  // namespace ZELM::QTX
