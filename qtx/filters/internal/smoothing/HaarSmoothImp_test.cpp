/*
 * Checks the Haar smoothing from three sides: a noisy step whose edge must survive, a second
 * calculation of the same result with CFixedElementFunction, and signals at the limits, such as
 * zeros or no points. The tests go through Filter(), which gives a new filter its compression
 * rate, smoothes the signal in place and returns the error.
 */
#include "qtx/filters/internal/smoothing/HaarSmoothImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "qtx/numerics/functions/internal/FixedElementFunction.h"
#include "qtx/testing/SpectrumWithBaseLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::Pointwise;

// The error returned is that of the filtering, which overwrites whatever SetParameter() has
// written.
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
  EXPECT_EQ(Filter(0.02, signal), CQTXError::QTX_OK);
  for (int i = 0; i < 1000; ++i) {
    if (i > 490 && i < 510) continue;
    // The noise is -1, 0 or 1, so a tolerance of 0.9 fails for a signal that was not smoothed.
    EXPECT_NEAR(signal[i], i < 500 ? 100.0 : 20.0, 0.9) << i;
  }

  // Without any term the mean is left.
  EXPECT_EQ(Filter(0.0, signal), CQTXError::QTX_OK);
  EXPECT_THAT(signal, Each(DoubleNear(signal[0], 1e-9)));
}

TEST(HaarSmoothing, EqualsTheHaarFunctionWithoutItsSmallCoefficients) {
  for (const std::size_t size : {2, 3, 6, 1024, 1025, 1026, 3073, 5000}) {
    for (const double rate : {0.01, 0.3}) {
      const SpectrumWithBaseLine spectrum(size, 5.0, 1e3);
      CFixedElementFunction function(CFixedElementFunction::HAAR);
      int error = 0;
      function.Init(spectrum.x, spectrum.y, error);
      std::vector<double> coefficients = function.GetCoefficients();
      // Halved until at least rate * size coefficients exceed its half. Fewer than that exceed the
      // threshold itself: at most 307 for 1024 points and a rate of 0.3.
      double threshold = 1e16;
      const auto exceedsHalf = [&](double c) { return std::abs(c) > threshold / 2.0; };
      while (std::ranges::count_if(coefficients, exceedsHalf) < rate * size) threshold /= 2.0;
      const auto isSmall = [&](double c) { return std::abs(c) < threshold; };
      // The last coefficient stays, however small it is.
      std::replace_if(coefficients.begin(), coefficients.end() - 1, isSmall, 0.0);
      function.SetCoefficients(coefficients);
      std::vector<double> expected(size), signal = spectrum.y;
      function.Values(spectrum.x, expected);

      EXPECT_EQ(Filter(rate, signal), CQTXError::QTX_OK);
      EXPECT_THAT(signal, Pointwise(DoubleNear(1e-10), expected)) << size << " " << rate;
    }
  }
}

TEST(HaarSmoothing, TakesSignalsWithoutContent) {
  for (const std::size_t size : {1, 2, 3, 100}) {
    // No coefficient of zeros exceeds a threshold, so a search by halving, as in the test above,
    // would not end.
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
