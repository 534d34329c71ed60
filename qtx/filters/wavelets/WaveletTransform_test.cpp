/*
 * Tests the shrinkage, the two forms of denoising, the refusal of settings and the effect of
 * padding. The first two tests compare with values worked out by hand, the others look at the
 * returned codes and at the noise left in random data.
 */
#include "qtx/filters/wavelets/WaveletTransform.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <span>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {
namespace {

using enum CWaveLibError::ERRORCODES;
using enum CWaveletTransform::THRESHOLDING_MODE;
using enum CWaveletTransform::THRESHOLDING_CALC;
using enum CWaveletTransform::LOCAL_NOISE_ESTIMATION;
using Transform = CWaveletTransform;
using Signal = std::vector<double>;

TEST(WaveletTransform, ShrinksByTheThresholdOfEachRule) {
  // The magnitudes sum to 145, so their mean is 14.5; their squares sum to 10285, which leaves
  // 10285 - 10 * 210.25 = 8182.5 about the mean. The median is 5, doubled by the factor to 10, and
  // the highest noise, at the last detail, raises it to 12.
  const Signal details = {1, -2, 3, -4, 5, -6, 7, -8, 9, -100},
               noise = {1, 1, 1, 1, 1, 1, 1, 1, 1, 3};
  const struct {
    Transform::THRESHOLDING_CALC calc;
    Transform::LOCAL_NOISE_ESTIMATION local;
    double threshold;  // of the last detail
  } cases[] = {{THRESHOLD_NONE, LOCAL_NOISE_NONE, 0.0},
               {THRESHOLD_MEAN_STDDEV, LOCAL_NOISE_NONE, 2.0 * (14.5 + std::sqrt(8182.5 / 9.0))},
               {THRESHOLD_QUANTILE_40, LOCAL_NOISE_NONE, 8.0},
               {THRESHOLD_QUANTILE_80, LOCAL_NOISE_NONE, 16.0},
               {THRESHOLD_MAD, LOCAL_NOISE_NONE, 2.0 * 6.7 * 4.0},
               {THRESHOLD_QUANTILE_50, LOCAL_NOISE_BLOCK_SCALED, 12.0},
               {THRESHOLD_QUANTILE_50, LOCAL_NOISE_BLOCK_MEAN, 1.2}};
  for (const auto& [calc, local, threshold] : cases) {
    CWavelet::Coefficients c{{5.0}, {details}};
    ASSERT_EQ(Transform().DenoiseCore(c, {{}, {noise}}, SOFT_THRESHOLDING, calc, local, 2.0),
              WAVELIB_OK);
    // The detail -100 lies beyond each of these thresholds, so soft shrinkage adds the threshold
    // to it.
    EXPECT_NEAR(c.m_vvdDetail[0].back(), threshold - 100.0, 1e-12) << calc;
    EXPECT_EQ(c.m_vdApprox[0], 5.0);
  }
  // The median magnitude is 1: -0.5 falls below it, while 1 equals it and stays. Constant noise
  // does not move it.
  CWavelet::Coefficients c{{}, {{-3, -0.5, 1, 3}}};
  Transform().DenoiseCore(c, {{}, {{2, 2, 2, 2}}}, HARD_THRESHOLDING, THRESHOLD_QUANTILE_50,
                          LOCAL_NOISE_TRANSFORMED, 1.0);
  EXPECT_THAT(c.m_vvdDetail[0], testing::ElementsAre(-3, 0, 1, 3));
}

TEST(WaveletTransform, BothFormsDifferInTheMeanNoiseAlone) {
  for (const auto& [denoise, threshold] :
       {std::pair(&Transform::Denoise, 4.0), std::pair(&Transform::WavelibDenoise, 8.0 / 3.0)}) {
    // The block means are 2 and 6, so the thresholds are 8 / 2 and 8 / 3. The detail of 1 and 2,
    // about 0.7 in size, vanishes, and both points become their mean 1.5.
    Signal x = {10, -10, 1, 2}, noise = {1, 3, 5, 7};
    ASSERT_EQ((Transform().*denoise)(x, noise, 1, SOFT_THRESHOLDING, THRESHOLD_NONE,
                                     LOCAL_NOISE_BLOCK_MEAN, CWavelet::EXTEND_ZEROS, 1.0),
              WAVELIB_OK);
    const double left = 10.0 - threshold / std::sqrt(2.0);
    EXPECT_THAT(x, testing::Pointwise(testing::DoubleNear(1e-12), {left, -left, 1.5, 1.5}));
  }
  // At one level just the back halves count: (2 + 6) / 3 lies between the details 2 and 3. A
  // divisor of 2 would give 4 and clear both.
  Signal w = {9, 9, 3, 2}, noise = {0, 0, 2, 6};
  Transform().WavelibDenoiseCore(w, noise, 1, HARD_THRESHOLDING, THRESHOLD_NONE,
                                 LOCAL_NOISE_BLOCK_MEAN, 1.0);
  EXPECT_THAT(w, testing::ElementsAre(9, 9, 3, 0));
}

TEST(WaveletTransform, NamesTheSettingThatItRefuses) {
  const auto denoise = [](std::size_t noiseSize, int mode, int calc, int local) {
    Signal x(4, 1.0), noise(noiseSize);
    return Transform().Denoise(
        x, noise, 2, Transform::THRESHOLDING_MODE(mode), Transform::THRESHOLDING_CALC(calc),
        Transform::LOCAL_NOISE_ESTIMATION(local), CWavelet::EXTEND_ZEROS, 1.0);
  };
  EXPECT_EQ(denoise(0, 0, 2, -1), WAVELIB_OK);
  EXPECT_EQ(denoise(3, 0, 0, 0), WAVELIB_EXTNOISE_ARRAYSIZE);
  // Several settings are wrong at once, which pins down the order of the checks.
  EXPECT_EQ(denoise(4, 2, 8, 3), WAVELIB_DENOISING_LOCALNOISEEST);
  EXPECT_EQ(denoise(4, 2, 8, 0), WAVELIB_DENOISING_TRESHOLDMODE);
  EXPECT_EQ(denoise(4, 1, 8, 0), WAVELIB_DENOISING_TRESHOLDCALC);
}

// With 4097 points nearly half of the padded vector is zeros. Counted in, they would pull the
// median down and leave more of the noise.
TEST(WaveletTransform, NoiseIsThatOfTheSignalWithoutItsExtension) {
  // One point more than a power of two doubles the length.
  for (const std::size_t size : {4096, 4097}) {
    std::mt19937 random;
    std::normal_distribution<double> normal(0.0, 10.0);
    std::vector<double> x(size), none;
    for (double& value : x) value = normal(random);
    Transform().Denoise(x, none, 5, SOFT_THRESHOLDING, THRESHOLD_MAD, LOCAL_NOISE_NONE,
                        CWavelet::EXTEND_ZEROS, 1.0);
    // x stays padded, so only its front is measured.
    EXPECT_LT(
        std::sqrt(internal::SumOfSquares(std::span(x).first(size)) / static_cast<double>(size)),
        3.0)
        << size;
  }
}

}  // namespace
}  // namespace ZELM::QTX
