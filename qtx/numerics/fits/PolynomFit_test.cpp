/*
 * Tests CPolynomFit against results that can be worked out by hand: sums of powers, the closed
 * formulas for a line and the smallest coefficients of an underdetermined fit. Most tests go
 * through a helper that fits in its constructor and keeps the engine next to the results, so that
 * the curve can be evaluated or the engine run again. Later calls write into the same vectors, so
 * values needed for a comparison are copied first.
 */
#include "qtx/numerics/fits/PolynomFit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

// The errors and the status start at -1, a value no successful fit gives, so that a test can see
// whether a call has written to them.
struct Fit {
  CPolynomFit engine;
  Values coefficients, errors{-1.0};
  int status = -1;

  Fit(const Values& x, const Values& y, int degree) {
    engine.DoPolynomFit(x, y, degree, coefficients, errors, status);
  }
};

// The reference problem Wampler1 of the statistical reference datasets of NIST.
TEST(PolynomFit, ReachesCertifiedCoefficients) {
  Values x, y;
  for (int i = 0; i <= 20; ++i) {
    x.push_back(i);
    y.push_back(1.0 + i * (1.0 + i * (1.0 + i * (1.0 + i * (1.0 + i)))));
  }
  const Fit fit(x, y, 5);
  EXPECT_EQ(fit.status, CQTXError::QTX_OK);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-6), Values(6, 1.0)));
  // One step beyond the points: 1 + 21 + ... + 21^5 = (21^6 - 1) / 20 = 4288306.
  EXPECT_NEAR(fit.engine.Eval(21.0), 4288306.0, 1e-4);
  Values values;
  fit.engine.Eval(x, values);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-7), y));
}

TEST(PolynomFit, FewPointsHaveTheSmallestCoefficients) {
  const Fit fit({1.0, 2.0}, {1.0, 2.0}, 2);  // of 1, x / 2 and x^2 / 4
  // In powers of x / 2 the smallest solution is 3/7, 5/7, 6/7; going back to x divides the second
  // by 2 and the third by 4.
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-12), Values{3.0 / 7, 2.5 / 7, 1.5 / 7}));
  // Without enough points the result depends on the origin, so these values hold for powers of x /
  // 530 and not for positions moved to zero.
  const Fit farFromZero({500.0, 530.0}, {2.0, 11.0}, 2);
  EXPECT_THAT(farFromZero.coefficients,
              Pointwise(DoubleNear(1e-6), Values{-73.314110, 0.009711, 0.000282}));
}

TEST(PolynomFit, KeepsTheBendOfANarrowRangeFarFromZero) {
  for (const double start : {0.0, 1e3, 1e5, 1e6}) {
    Values x, y;
    for (int i = 0; i <= 10; ++i) {
      x.push_back(start + i);
      y.push_back(1.0 - 2.0 * i + 1.5 * i * i);
    }
    const Fit fit(x, y, 2);
    // 1 - 10 + 37.5 = 28.5. From 1e6 on, single terms reach about 1.5e12 and cancel, which costs
    // digits and explains the wide tolerance.
    EXPECT_NEAR(fit.engine.Eval(start + 5.0), 28.5, 0.01);
    EXPECT_NEAR(fit.coefficients[2], 1.5, 1e-6);
    EXPECT_NEAR(fit.errors[2], 1.0 / std::sqrt(858.0), 1e-6);  // the spread of the squares
  }
}

// For a line through n points the variances are 1 / n + mean^2 / sxx and 1 / sxx.
TEST(PolynomFit, ErrorsFollowFromTheStandardDeviations) {
  const Values x = {1000.0, 1001.0, 1002.0, 1003.0};
  const Values y = {7.0, 3.0, 4.0, 1.0};
  Fit fit(x, y, 1);
  // The mean is 1001.5 and sxx = 2 (1.5^2 + 0.5^2) = 5.
  EXPECT_THAT(
      fit.errors,
      Pointwise(DoubleNear(1e-6), Values{std::sqrt(0.25 + 1001.5 * 1001.5 / 5.0), std::sqrt(0.2)}));
  const Values coefficients = fit.coefficients;
  const Values errors = fit.errors;
  // A common factor in the standard deviations cancels in the coefficients but multiplies their
  // errors.
  fit.engine.DoPolynomFitSigma(x, y, Values(4, 3.0), 1, fit.coefficients, fit.errors, fit.status);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-6), coefficients));
  EXPECT_THAT(fit.errors, Pointwise(DoubleNear(1e-6), Values{3.0 * errors[0], 3.0 * errors[1]}));

  // A point with a large standard deviation does not count.
  fit.engine.DoPolynomFitSigma({0.0, 1.0, 2.0, 3.0}, {1.0, 3.0, 5.0, 100.0}, {1.0, 1.0, 1.0, 1e9},
                               1, fit.coefficients, fit.errors, fit.status);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-8), Values{1.0, 2.0}));
}

TEST(PolynomFit, RefusesWhatCannotBeFitted) {
  // The shorter vector counts, so this is a fit without points.
  const Fit empty({}, {1.0}, 2);
  EXPECT_EQ(empty.status, CQTXError::CDISTRIBUTIONS_ARRAY);
  EXPECT_EQ(empty.coefficients, Values(3, 0.0));
  EXPECT_EQ(empty.errors, Values{-1.0});
  EXPECT_EQ(empty.engine.Eval(1.0), 0.0);
  EXPECT_EQ(Fit({1.0}, {1.0}, -1).status, CQTXError::CDISTRIBUTIONS_ARRAY);

  const double nan = std::numeric_limits<double>::quiet_NaN();
  for (const Fit& fit : {Fit({1.0, nan}, {1.0, 2.0}, 1), Fit({1.0, 2.0}, {1.0, nan}, 1)}) {
    EXPECT_EQ(fit.status, CQTXError::UNKNOWN);
    EXPECT_EQ(fit.coefficients, Values(2, 0.0));
  }
}

TEST(PolynomFit, RobustFormLeavesOutliersOut) {
  Values x, y;
  for (int i = 0; i < 10; ++i) {
    x.push_back(i);
    y.push_back(2.0 + 3.0 * i);
  }
  y[7] += 1000.0;
  Fit fit({}, {}, 1);
  Values sigma(10, 1.0);
  fit.engine.DoRobustPolynomFit(x, y, sigma, 1, fit.coefficients, fit.errors, fit.status);
  EXPECT_EQ(fit.status, CQTXError::QTX_OK);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(0.01), Values{2.0, 3.0}));
  double sum = 0.0;
  for (double weight : sigma) sum += weight;
  EXPECT_NEAR(sum, 1.0, 1e-12);
  EXPECT_LT(sigma[7], 0.01);

  for (double& value : y) value *= 1e-9;
  // The call before turned sigma into weights, so it is filled with 1 again.
  fit.engine.DoRobustPolynomFit(x, y, sigma = Values(10, 1.0), 1, fit.coefficients, fit.errors,
                                fit.status);
  EXPECT_THAT(fit.coefficients, Pointwise(DoubleNear(1e-11), Values{2e-9, 3e-9}));

  fit.engine.DoRobustPolynomFit(x, y, sigma = {1.0}, 1, fit.coefficients, fit.errors, fit.status);
  EXPECT_EQ(fit.status, CQTXError::CDISTRIBUTIONS_ARRAY);
}

TEST(PolynomFit, FewPointsNeedLittleMemoryAtAnyDegree) {
  CPolynomFit fit;
  std::vector<double> coefficients, errors;
  int status;
  // A square matrix for 100001 terms would take about 80 GB.
  fit.DoPolynomFit({0.25, 0.5, 1.0}, {3.0, 1.0, 2.0}, 100000, coefficients, errors, status);
  EXPECT_EQ(status, CQTXError::QTX_OK);
  EXPECT_NEAR(fit.Eval(0.5), 1.0, 1e-7);
}

}  // namespace
}  // namespace ZELM::QTX
