/*
 * Checks CIntegration against integrals known in closed form and against its own overloads.
 * Polynomials show up to which power each number of points is exact, and an exponential shows
 * whether the reported error has the right size. Other tests run the ranges backwards, replace the
 * abscissae by indices and pass data that must be refused. Exact comparisons stand where two calls
 * must do the same arithmetic, and tolerances where rounding may differ.
 */
#include "qtx/numerics/Integration.h"

#include <gtest/gtest.h>

#include <cmath>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

std::vector<double> PowersOf(const std::vector<double>& x, int power) {
  std::vector<double> y;
  for (double value : x) y.push_back(std::pow(value, power));
  return y;
}

TEST(Integration, IsExactForThePolynomialsThatItClaims) {
  struct Case {
    std::vector<double> x;
    int highestPower;
  };
  // Two points allow a straight line, three a parabola and four a cubic. From five on, the fourth
  // difference corrects for quartics as well. Each row runs from 0.5 to 2, so one formula gives
  // the expected value: for power 2 it is (8 - 0.125) / 3 = 2.625.
  const Case cases[] = {{{0.5, 2.0}, 1},
                        {{0.5, 0.8, 2.0}, 2},
                        {{0.5, 0.8, 1.7, 2.0}, 3},
                        {{0.5, 0.6, 0.9, 1.7, 2.0}, 4},
                        {{0.5, 0.6, 0.9, 1.0, 1.7, 2.0}, 4},
                        {{0.5, 0.7, 0.8, 1.1, 1.2, 1.5, 1.9, 2.0}, 4}};
  const CIntegration integration;
  for (const Case& c : cases) {
    const unsigned int n = static_cast<unsigned int>(c.x.size());
    for (int power = 0; power <= c.highestPower; ++power) {
      SCOPED_TRACE(testing::Message() << n << " points, power " << power);
      const std::vector<double> y = PowersOf(c.x, power);
      const double expected = (std::pow(2.0, power + 1) - std::pow(0.5, power + 1)) / (power + 1);
      double integral, error, reversed, reversedError;
      ASSERT_EQ(integration.DiscrIntegr(c.x, y, n, integral, error), 1);
      EXPECT_NEAR(integral, expected, 1e-14);
      // Up to cubics the fourth differences vanish and so does the correction. For power 4 the
      // correction is what makes the integral exact, so it is not 0.
      EXPECT_TRUE(power == 4 || std::abs(error) < 1e-14);
      // Swapped indices run the same sum and change the sign at the end, hence the exact equality.
      // The error keeps its sign.
      ASSERT_EQ(integration.DiscrIntegrRange(c.x, y, n - 1, 0, reversed, reversedError), 1);
      EXPECT_EQ(reversed, -integral);
      EXPECT_EQ(reversedError, error);

      // Descending abscissae run the same way backwards.
      const std::vector<double> backX(c.x.rbegin(), c.x.rend()), backY(y.rbegin(), y.rend());
      ASSERT_EQ(integration.DiscrIntegr(backX, backY, n, integral, error), 1);
      EXPECT_NEAR(integral, -expected, 1e-14);
    }
  }
}

TEST(Integration, EstimatesItsError) {
  std::vector<double> x, y;
  for (int i = 0; i <= 20; ++i) {
    // Makes the widths uneven: 0.12, 0.12 and 0.06 in turn.
    x.push_back(0.1 * i + 0.02 * (i % 3));
    y.push_back(std::exp(x.back()));
  }
  double integral, error;
  ASSERT_EQ(CIntegration().DiscrIntegr(x, y, 21, integral, error), 1);
  const double expected = y.back() - y.front();
  EXPECT_NEAR(integral, expected, 1e-6);
  // The correction is already in the integral, so what remains must be smaller than it. Taken out
  // again, it must account for at least half of the deviation.
  EXPECT_LT(std::abs(integral - expected), std::abs(error));
  EXPECT_LT(std::abs(integral - error - expected), 2.0 * std::abs(error));
}

TEST(Integration, RefusesDataThatDefineNoIntegral) {
  const CIntegration integration;
  const std::vector<double> x = {0.0, 1.0, 1.0, 2.0, 3.0};
  double integral = 7.0, error = 7.0;
  EXPECT_EQ(integration.DiscrIntegr(x, x, 0, integral, error), CQTXError::UNKNOWN);
  EXPECT_EQ(integration.DiscrIntegr(x, {1.0}, 1, integral, error),
            CQTXError::CINTEGRATION_DIFFERENT_LENGTH);
  EXPECT_EQ(integration.DiscrIntegr(x, x, 6, integral, error),
            CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
  // The three refusals above return before the outputs are written, so both still hold 7.
  EXPECT_EQ(integral, 7.0);
  EXPECT_EQ(error, 7.0);
  // The fourth point brings in the method that needs strictly monotone abscissae, and it sets the
  // outputs to 0 before it finds the repeated 1.
  EXPECT_EQ(integration.DiscrIntegr(x, x, 4, integral, error),
            CQTXError::CINTEGRATION_POINTS_NOT_STRICTLY_MONOTONE);
  EXPECT_EQ(integral, 0.0);
  // Three points go to the parabola, which answers a width of 0 with an integral of 0 and the
  // status 1.
  EXPECT_EQ(integration.DiscrIntegr(x, x, 3, integral, error), 1);
  EXPECT_EQ(integral, 0.0);
  EXPECT_EQ(integration.DiscrIntegrFourPoint(x.data(), x.data(), 3, integral, error),
            CQTXError::CINTEGRATION_NOT_ENOUGH_POINTS);
}

TEST(Integration, TakesIndicesForMissingAbscissae) {
  const std::vector<double> x = {0.0, 1.0, 2.0, 3.0, 4.0, 5.0};
  const std::vector<double> y = {9.0, 1.0, 2.0, 5.0, 3.0, 9.0};
  const CIntegration integration;
  double integral, error, expected, expectedError;
  // The pairs cover forward, reversed and empty ranges of each length, so every branch by number
  // of points is met.
  for (unsigned int i1 = 0; i1 < 6; ++i1) {
    for (unsigned int i2 = 0; i2 < 6; ++i2) {
      EXPECT_EQ(integration.DiscrIntegrRange(y, i1, i2, integral, error), 1);
      EXPECT_EQ(integration.DiscrIntegrRange(x, y, i1, i2, expected, expectedError), 1);
      EXPECT_EQ(integral, expected);
      EXPECT_EQ(error, expectedError);
    }
  }
  EXPECT_EQ(integration.DiscrIntegrRange(y, 0, 6, integral, error),
            CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
}

TEST(Integration, SumsTrapezoidsOverIndices) {
  const std::vector<double> y = {9.0, 1.0, 2.0, 5.0, 9.0};
  double integral, error;
  EXPECT_EQ(CIntegration().TrapezIntegrOverIndex(y, 1, 3, integral, error), 1);
  // 1.5 + 3.5; the 9s beside the range must not enter.
  EXPECT_EQ(integral, 5.0);
  EXPECT_EQ(CIntegration().TrapezIntegrOverIndex(y, 2, 2, integral, error), 1);
  EXPECT_EQ(integral, 0.0);
  EXPECT_EQ(CIntegration().TrapezIntegrOverIndex(y, 0, 5, integral, error),
            CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
}

}  // namespace
}  // namespace ZELM::QTX
