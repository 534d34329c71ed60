/*
 * Checks the peak shapes against numerical integration, a fine grid search and known values, and
 * the random functions against the statistics they should show. The single-point functions are
 * tested first and then serve as the reference for the vector forms and for the maximum and width.
 * Statistical bounds are several standard errors wide, so that chance alone hardly breaks them.
 */
#include "qtx/numerics/SpectrumFunction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/testing/Axis.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Shapes = CSpectrumFunction;

// The definition of the EMG: a Gaussian convolved with an exponential decay, by Simpson's rule.
double Convolution(double x, double sigma, double tau) {
  // Simpson's weights 1, 4, 2, ..., 4, 1 need an even number of steps. Ending at 45 tau drops a
  // remainder of the order of exp(-45), about 3e-20.
  constexpr int kSteps = 200000;
  constexpr double kEnd = 45.0;  // in tau
  const double step = kEnd / kSteps;
  double sum = 0.0;
  for (int i = 0; i <= kSteps; ++i) {
    const double t = i * step;
    const int weight = i == 0 || i == kSteps ? 1 : i % 2 == 0 ? 2 : 4;
    // t counts in units of tau, so the factor 1 / tau of the decay cancels against the step width.
    sum += weight * std::exp(-t) * Shapes::NormGaussian(x - tau * t, 0.0, sigma, 1.0);
  }
  return sum * step / 3.0;
}

TEST(SpectrumFunction, GaussianEndsAtSevenSigmaOnRequest) {
  EXPECT_EQ(Shapes::Gaussian(5.0, 5.0, 2.0, 3.0, 1), 3.0);
  EXPECT_DOUBLE_EQ(Shapes::Gaussian(19.0, 5.0, 2.0, 3.0, 1), 3.0 * std::exp(-24.5));
  EXPECT_EQ(Shapes::Gaussian(19.0002, 5.0, 2.0, 3.0, 1), 0.0);
  EXPECT_GT(Shapes::Gaussian(19.0002, 5.0, 2.0, 3.0, 0), 0.0);
  EXPECT_NEAR(Shapes::GaussianCDF(3.0, 7.0, 5.0, 2.0), 0.682689492137086, 1e-15);
}

TEST(SpectrumFunction, EMGIsTheConvolutionOfItsParts) {
  EXPECT_NEAR(Shapes::EMGaussian(0.0, 0.0, 1.0, 0.1, 1.0), 0.395, 5e-4);
  for (const double tau : {0.01, 0.1, 0.5, 1.0, 5.0, 50.0}) {
    for (const double x : {-4.0, -1.0, 0.0, 0.3, 1.0, 3.0, 20.0}) {
      const double expected = 7.0 * Convolution(x, 1.0, tau);
      // The absolute 1e-17 is for places where the curve has nearly vanished, as at x = 20 with
      // tau 0.01; a relative bound alone would be too strict there.
      EXPECT_NEAR(Shapes::EMGaussian(10.0 + x, 10.0, 1.0, tau, 7.0), expected,
                  1e-7 * expected + 1e-17)
          << "tau " << tau << ", x " << x;
    }
  }
  // With sigma 1 the tail begins to count at 1e-6. Just below, the plain Gaussian is returned,
  // hence the exact equality; just above, the general formula has to join it without a jump.
  EXPECT_EQ(Shapes::EMGaussian(0.4, 0.0, 1.0, 1e-9, 2.0), Shapes::NormGaussian(0.4, 0.0, 1.0, 2.0));
  EXPECT_NEAR(Shapes::EMGaussian(0.4, 0.0, 1.0, 1.01e-6, 2.0),
              Shapes::NormGaussian(0.4, 0.0, 1.0, 2.0), 1e-6);
}

TEST(SpectrumFunction, EMGMaximumAndWidthAreThoseOfTheCurve) {
  for (const double tau : {1e-9, 0.01, 0.1, 1.0, 10.0, 100.0}) {
    CSpectrumFunction function;
    double xMax, yMax, fwhm, left, right;
    function.EMGCharacteristics(xMax, yMax, fwhm, left, right, 500.0, 1.0, tau, 3.0);
    ASSERT_EQ(function.GetErrorCode(), CQTXError::QTX_OK);

    const auto curve = [=](double x) { return Shapes::EMGaussian(x, 500.0, 1.0, tau, 3.0); };
    const auto x = Axis(495.0, 1e-4, 150000);
    const double best = *std::ranges::max_element(x, {}, curve);
    // The curve is flat at its top: being 3e-4 sigma off changes a Gaussian by only about 4.5e-8
    // of its height. That is why yMax can have a much tighter bound than xMax.
    EXPECT_NEAR(xMax, best, 3e-4) << tau;
    EXPECT_NEAR(yMax, curve(best), 1e-7 * yMax);
    EXPECT_NEAR(curve(left), yMax / 2.0, 1e-6 * yMax);
    EXPECT_NEAR(curve(right), yMax / 2.0, 1e-6 * yMax);
    EXPECT_TRUE(left < xMax && xMax < right);
    EXPECT_DOUBLE_EQ(fwhm, right - left);

    // The same on an axis in another unit, or at another resolution.
    double xMaxScaled, yMaxScaled, fwhmScaled;
    // This works because the search tolerance is a fraction of sigma + tau; a fixed 1e-7 would be
    // a hundred times this sigma.
    function.EMGCharacteristics(xMaxScaled, yMaxScaled, fwhmScaled, 500e-9, 1e-9, tau * 1e-9, 3.0);
    EXPECT_NEAR(xMaxScaled * 1e9, xMax, 1e-4);
    EXPECT_NEAR(fwhmScaled * 1e9, fwhm, 1e-4);
  }
}

TEST(SpectrumFunction, EMGWithoutMaximumIsReported) {
  CSpectrumFunction function;
  double xMax = -1.0, yMax = -2.0, fwhm = -3.0;
  // A negative sigma makes both terms of the slope positive, and NaN fails every comparison, so
  // neither ever yields a bracket.
  for (const double sigma : {-1.0, std::numeric_limits<double>::quiet_NaN()}) {
    function.EMGCharacteristics(xMax, yMax, fwhm, 0.0, sigma, 1.0, 1.0);
    EXPECT_EQ(function.GetErrorCode(), CQTXError::CFUNCTIONS_EMGMAXIMUM_NOINCLUSION);
    EXPECT_EQ(xMax + yMax + fwhm, -6.0);
  }
  function.EMGMaximum(xMax, yMax, 0.0, 1.0, 1.0, 1.0);
  EXPECT_EQ(function.GetErrorCode(), CQTXError::QTX_OK);
}

TEST(SpectrumFunction, VectorFormsEqualTheSinglePoints) {
  const auto x = Axis(-10.0, 0.25, 81);
  const int n = static_cast<int>(x.size());
  const std::vector<float> xFloat(x.begin(), x.end());
  for (const bool add : {false, true}) {
    for (const int cut : {0, 1}) {
      // Starting from 1 tells writing from adding: the first has to wipe the 1, the second to keep
      // it.
      std::vector<double> gauss(n, 1.0), norm(n, 1.0), emg(n, 1.0);
      std::vector<float> mixed(n, 1.0f), single(n, 1.0f);
      Shapes::Gaussian(x.begin(), gauss.begin(), n, 0.5, 1.0, 4.0, add, cut);
      Shapes::Gaussian(x.begin(), mixed.begin(), n, 0.5, 1.0f, 4.0f, add, cut);
      Shapes::Gaussian(xFloat.begin(), single.begin(), n, 0.5f, 1.0f, 4.0f, add, cut);
      Shapes::NormGaussian(x.begin(), norm.begin(), n, 0.5, 1.0, 4.0, add, cut);
      Shapes::EMGaussian(x.begin(), emg.begin(), n, 0.5, 1.0, 0.8, 4.0, add, cut);
      for (int i = 0; i < n; ++i) {
        const double base = add ? 1.0 : 0.0;
        const double value = Shapes::Gaussian(x[i], 0.5, 1.0, 4.0, cut);
        // At 7 sigma a curve of height 4 is down to 4 * exp(-24.5), about 9.2e-11, so this bound
        // holds whichever way a position right at the cut is counted.
        EXPECT_NEAR(gauss[i], base + value, 1e-10);
        EXPECT_NEAR(mixed[i], base + value, 1e-6);
        EXPECT_NEAR(single[i], base + value, 1e-6);
        EXPECT_NEAR(norm[i], base + value * 0.3989422804014327, 1e-10);
        EXPECT_NEAR(emg[i], base + Shapes::EMGaussian(x[i], 0.5, 1.0, 0.8, 4.0), 1e-14);
      }
    }
  }
}

TEST(SpectrumFunction, HalfHeightFunctorChangesSignOnEachFlank) {
  const CEMGFwhmFunctor functor(0.0, 1.0, 1.0, 1.0, 0.4);
  EXPECT_DOUBLE_EQ(functor(50.0), 0.2);
  EXPECT_LT(functor(0.8), 0.0);
  std::vector<double> y = {9.0, 9.0};
  functor({-60.0, 0.0}, y);
  // At -60 the EMG underflows to 0, which leaves half of 0.4. The second element stays 9 although
  // a second position was given.
  EXPECT_EQ(y, (std::vector{0.2, 9.0}));
  functor({}, y);
  EXPECT_EQ(y[0], 0.2);
}

TEST(SpectrumFunction, RandomNumbersFollowTheSeedAndTheirDistribution) {
  CSpectrumFunction function;
  function.SeedRandom(17);
  function.UniformRandom();
  // Copying after a draw shows that the copy takes over the current state of the generator, not
  // just its seed.
  CSpectrumFunction copy = function;
  double sum = 0.0, squares = 0.0;
  int within = 0;
  constexpr int kDraws = 100000;
  for (int i = 0; i < kDraws; ++i) {
    const double value = function.NormalRandom(10.0, 2.0);
    ASSERT_EQ(value, copy.NormalRandom(10.0, 2.0));
    sum += value - 10.0;
    squares += (value - 10.0) * (value - 10.0);
    within += std::abs(value - 10.0) < 2.0;
  }
  // The standard error of the mean is 2 / sqrt(100000) = 0.0063, so the bound is nearly five of
  // them; the two below are about five wide as well.
  EXPECT_NEAR(sum / kDraws, 0.0, 0.03);
  EXPECT_NEAR(squares / kDraws, 4.0, 0.09);
  EXPECT_NEAR(static_cast<double>(within) / kDraws, 0.6827, 0.0075);
}

TEST(SpectrumFunction, NoiseHasTheRequestedSize) {
  struct Case {
    double sigmaAbs, sigmaRel, countFactor, level, expected;
  };
  // At level 50 the spreads are 0.1 * 50 = 5 and sqrt(50 / 2) = 5; independent kinds add as
  // squares, so 3 and 0.08 * 50 = 4 give 5. Where 0 is expected the bound is 0 too, and the data
  // must come back unchanged.
  for (const auto& c : {Case{3.0, 0.0, 0.0, 50.0, 3.0}, Case{0.0, 0.1, 0.0, 50.0, 5.0},
                        Case{0.0, 0.0, 2.0, 50.0, 5.0}, Case{0.0, 0.0, 2.0, -50.0, 0.0},
                        Case{0.0, 0.0, 0.0, 50.0, 0.0}, Case{3.0, 0.08, 0.0, 50.0, 5.0}}) {
    std::vector<double> y(50000, c.level);
    CSpectrumFunction().NoiseToData(y, c.sigmaAbs, c.sigmaRel, c.countFactor);
    double squares = 0.0;
    for (const double value : y) squares += (value - c.level) * (value - c.level);
    EXPECT_NEAR(std::sqrt(squares / y.size()), c.expected, 0.02 * c.expected);
  }
}

TEST(SpectrumFunction, TestSpectraHaveTheirPeakWhereTheTypeSaysSo) {
  CSpectrumFunction function;
  std::vector<double> x, y;
  function.GenTestData(x, y, 2);
  ASSERT_EQ(x.size(), 100000u);
  ASSERT_EQ(y.size(), 100000u);
  EXPECT_EQ(x[0], 500.0);
  EXPECT_NEAR(x.back(), 2499.98, 1e-6);
  EXPECT_EQ(*std::ranges::max_element(y), 0.0);

  // 40000 points end at 1299.98, past the peak. Noise of a tenth of the height can move the
  // highest point off 1250, hence a bound of one sigma.
  function.GenTestData(x, y, 40000, 1);
  EXPECT_NEAR(x[std::ranges::max_element(y) - y.begin()], 1250.0, 0.05);
  function.GenTestData(x, y, 1000, 3);
  EXPECT_LT(*std::ranges::max_element(y), 100.0);
  function.GenTestData(x, y, -1, 1);
  EXPECT_TRUE(x.empty() && y.empty());
}

TEST(SpectrumFunction, AnEMGWithoutWidthIsItsExponential) {
  // The exponential alone: 1 / 2 * exp(-1 / 2) = 0.303265.
  EXPECT_NEAR(CSpectrumFunction::EMGaussian(1.0, 0.0, 0.0, 2.0, 1.0), 0.303265, 1e-6);
  EXPECT_EQ(CSpectrumFunction::EMGaussian(-1.0, 0.0, 0.0, 2.0, 1.0), 0.0);
}

}  // namespace
}  // namespace ZELM::QTX
