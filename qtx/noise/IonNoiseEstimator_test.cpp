/*
 * Compares the sliding histogram of the estimator with a plain reference that sorts each window,
 * and its noise with the known spread of random data. SortedWindows has to follow the estimator's
 * ranks, window ends and last block exactly, so a change to one needs the same in the other. The
 * remaining tests cover values that are no numbers, spreads far below a digitizer step, very short
 * data and refused input.
 */
#include "qtx/noise/IonNoiseEstimator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/testing/Calibrators.h"

namespace ZELM::QTX {
namespace {

using Signal = std::vector<double>;

const CCalibrator kAxis = internal::Linear(100.0, 0.1);

// Sorts every window anew. The first five samples are above 0, so that the lower quartile stands
// one rank low.
void SortedWindows(const Signal& data, int skip, int half, bool isRobust, Signal& noise,
                   Signal& median) {
  Signal y, deviations, medians;
  for (std::size_t i = 0; i < data.size(); i += skip) y.push_back(data[i]);
  const int m = y.size(), fullBlocks = data.size() / skip;
  for (int i = 0; i < m; ++i) {
    // Near the end the last full window serves on. With 10 samples and a half of 2, sample 1 sees
    // 0 to 2, and sample 9 sees 5 to 9.
    const int centre = std::min(i, m - 1 - half), reach = std::min(centre, half), w = 2 * reach + 1;
    Signal window(y.begin() + centre - reach, y.begin() + centre + reach + 1);
    std::ranges::sort(window);
    // The rank w / 4 is 0 for one or three samples. There upper is the highest sample, so that
    // with 0.0 below, these positive samples are all in the band.
    const double lower = !isRobust ? window[0] : w < 5 ? 0.0 : window[w / 4 - 1];
    const double upper = window[static_cast<int>((isRobust ? 0.75 : 0.9) * w)];
    const double margin = isRobust ? 1.5 * (upper - lower) : 0.0;
    medians.push_back(window[w / 2]);
    deviations.push_back(
        lower - margin <= y[i] && y[i] <= upper + margin ? std::abs(y[i] - medians[i]) : -1.0);
  }
  for (std::size_t point = 0; point < data.size(); ++point) {
    const int i = point / skip;
    double sum = 0.0, count = 0.0;
    // The sample of a block that is not full counts for itself alone: 401 points with a skip of 2
    // give 200 full blocks, and sample 199 does not see sample 200.
    for (int j = std::max(i - half, 0); j <= std::min(i + half, std::max(i, fullBlocks - 1)); ++j) {
      if (deviations[j] >= 0.0) sum += deviations[j], ++count;
    }
    const double mass = 100.0 + 0.1 * (i * skip);
    // Without a deviation in reach, 0 / 0 gives NaN. std::max keeps it only as its first argument.
    noise.push_back(
        std::max(CIonNoiseParameter().Get_AADFactor() * (sum / count), 12.0 - 0.05 * mass));
    median.push_back(medians[i]);
  }
}

TEST(IonNoiseEstimator, EqualsSortedWindowsOnWholeNumbers) {
  std::mt19937 random(1);
  for (int run = 0; run < 60; ++run) {
    const int skip = 1 + run % 3, half = 2 + random() % 20;
    const bool isRobust = run % 2 == 1;
    Signal data(400 + random() % 3);
    for (std::size_t i = 0; i < data.size(); ++i) {
      // The level of -400 needs bins below zero, and 5000 lies above the 1000 bins that the call
      // asks for, so that the histogram has to grow while the window slides.
      const int level = i < 100 ? 30 : i < 200 ? -400 : i < 300 ? 5000 : 0;
      data[i] = level + static_cast<int>(random() % 9) + (random() % 20 == 0 ? 3000 : 0);
    }
    CIonNoiseParameter parameter(CSingleIonProperties(12.0, -0.05));
    parameter.Set_Skip(skip);
    Signal noise, median, expectedNoise, expectedMedian;
    const auto method = isRobust ? &CIonNoiseEstimator::CalculateMedianNoiseRobustAAD
                                 : &CIonNoiseEstimator::CalculateMedianNoiseAAD;
    ASSERT_EQ((CIonNoiseEstimator().*method)(data, kAxis, parameter, noise, median, 2 * half * skip,
                                             1000),
              CQTXError::QTX_OK);
    SortedWindows(data, skip, half, isRobust, expectedNoise, expectedMedian);
    ASSERT_EQ(median, expectedMedian) << run;
    ASSERT_THAT(noise, testing::Pointwise(testing::NanSensitiveDoubleNear(1e-9), expectedNoise))
        << run;
  }
}

TEST(IonNoiseEstimator, GivesThreeStandardDeviationsOfCountedIons) {
  std::mt19937 random(1);
  Signal data(10000);
  for (double& value : data) value = std::poisson_distribution(400.0)(random);
  // Neither this nor the infinity may enter the running sum of deviations, which would stay NaN
  // and spoil the average.
  data[5000] = std::nan("");
  data[6000] = HUGE_VAL;
  data[7000] = 999.7;  // in the upper half of the last bin
  for (const auto method : {CIonNoiseParameter::CALC_MEDIAN_ION_NOISE_POISSON,
                            CIonNoiseParameter::CALC_MEDIAN_NOISE_AAD,
                            CIonNoiseParameter::CALC_MEDIAN_NOISE_ROBUST_AAD}) {
    CIonNoiseParameter parameter;
    parameter.Set_CalculationMethod(method);
    CNoiseResultByVector result;
    CIonNoiseEstimator().CalculateNoise(data, kAxis, parameter, result);
    // Without the upper tenth, the mean deviation of a normal distribution is 0.87 of the whole.
    EXPECT_NEAR(result.Get_AverageNoise(),
                method == CIonNoiseParameter::CALC_MEDIAN_NOISE_AAD ? 52.0 : 59.5, 2.0);
  }
  // The last mass is 2000, so that the window is taken around 0 + 0.5 * 2000 = 1000.
  EXPECT_EQ(CIonNoiseEstimator().CalculateWindowWidth(internal::Linear(0.0, 1.0), Signal(2001)),
            1150u - 870u);
}

TEST(IonNoiseEstimator, FindsNoiseWithinAStepOfTheDigitizer) {
  std::mt19937 random(1);
  for (const double level : {0.0, 0.3, 10.3, 10.5}) {
    Signal data(10000);
    // Neighbours typically differ by 0.019, and an eighth of that gives bins of about 0.0024. Bins
    // of a whole step would hold nearly all values in one or two.
    for (double& value : data) value = std::normal_distribution(level, 0.02)(random);
    // The Poisson method cannot follow here, as it takes an ion to be at least one whole step.
    for (const auto method : {CIonNoiseParameter::CALC_MEDIAN_NOISE_AAD,
                              CIonNoiseParameter::CALC_MEDIAN_NOISE_ROBUST_AAD}) {
      CIonNoiseParameter parameter;
      parameter.Set_CalculationMethod(method);
      CNoiseResultByVector result;
      CIonNoiseEstimator().CalculateNoise(data, kAxis, parameter, result);
      EXPECT_NEAR(result.Get_AverageNoise(), 0.056, 0.005);
    }
  }
}

TEST(IonNoiseEstimator, TakesShortDataAndRefusesEndlessRanges) {
  CIonNoiseParameter parameter;
  parameter.Set_Skip(0);
  Signal noise, median;
  const auto run = [&](const Signal& data) {
    return CIonNoiseEstimator().CalculateNoise(data, kAxis, parameter, noise, median);
  };
  for (std::size_t size = 0; size < 6; ++size) {
    EXPECT_EQ(run(Signal(size, -0.2)), CQTXError::QTX_OK);
    EXPECT_EQ(noise.size(), size);
  }
  EXPECT_EQ(run({1.0, -HUGE_VAL, 2.0}), CQTXError::QTX_ALLOC);
  // The bins start at their limit of 2^22 and double to 2^24, and the upper quantile still lies
  // above them.
  EXPECT_EQ(run(Signal(9, 1e300)), CQTXError::QTX_ALLOC);
  parameter.Set_CalculationMethod(CIonNoiseParameter::CALC_METHOD(3));
  EXPECT_EQ(run({1.0}), CQTXError::QTX_NO_IMPLEMENTATION);
}

}  // namespace
}  // namespace ZELM::QTX
