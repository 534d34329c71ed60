/*
 * Runs the Haar filter on a noisy step, on zeros and on input that it refuses. The helper makes a
 * new filter for each call, so no result depends on memory kept from an earlier one.
 */
#include "qtx/filters/HaarSmoothImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;

int Filter(double compressionRate, std::vector<double>& signal) {
  CHaarSmoothParameter settings;
  settings.Set_CompressionRate(compressionRate);
  CHaarSmoothImp filter;
  int error = 0;
  filter.SetParameter(settings, error);
  filter.Filter(nullptr, &signal, error);
  return error;
}

TEST(HaarSmoothing, KeepsAStepAndLosesTheNoise) {
  std::mt19937 random(3);
  std::vector<double> signal(1000);
  for (int i = 0; i < 1000; ++i) signal[i] = (i < 500 ? 100.0 : 20.0) + random() % 3 - 1.0;
  // The rate asks for 0.02 * 1000 = 20 coefficients. The noise reaches 1, so the bound of 0.9
  // below fails if it stays in.
  EXPECT_EQ(Filter(0.02, signal), CQTXError::QTX_OK);
  for (int i = 0; i < 1000; ++i) {
    if (i > 490 && i < 510) continue;
    EXPECT_NEAR(signal[i], i < 500 ? 100.0 : 20.0, 0.9) << i;
  }

  // Without any term the mean is left.
  EXPECT_EQ(Filter(0.0, signal), CQTXError::QTX_OK);
  EXPECT_THAT(signal, Each(DoubleNear(signal[0], 1e-9)));
}

TEST(HaarSmoothing, TakesSignalsWithoutContent) {
  // Every coefficient is 0 here, so the search for a threshold runs to its end and gives 0.
  for (const std::size_t size : {1, 2, 3, 100}) {
    std::vector<double> zeros(size);
    EXPECT_EQ(Filter(0.5, zeros), CQTXError::QTX_OK);
    EXPECT_THAT(zeros, Each(0.0));
  }
  std::vector<double> signal{1.0, 2.0}, none;
  EXPECT_EQ(Filter(1.0, signal), CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  EXPECT_EQ(Filter(0.5, none), CQTXError::FILTER_INVALID_PARAMETER_VALUE);
}

}  // namespace
}  // namespace ZELM::QTX
