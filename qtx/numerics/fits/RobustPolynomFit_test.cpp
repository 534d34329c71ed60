/*
 * Tests CRobustPolynomFit with exact polynomials, fixed coefficients, weights, outliers, point
 * sets that can't be fitted and error estimates with known formulas. The degrees are chosen so
 * that both ways of solving are used: elimination for up to three free coefficients and the
 * decomposition for more. Several tests reuse one object for fits in a row, so they also check
 * that Init() clears what the fit before has left. Random data come from a fixed seed.
 */
#include "qtx/numerics/fits/RobustPolynomFit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

// Ignores the status, so it also reads the coefficients after a failed fit.
Values Coefficients(const CRobustPolynomFit& fit) {
  Values coefficients;
  fit.GetCoefficients(coefficients);
  return coefficients;
}

// y = 1 + x + x^2 + ... at 0, 1, 2, ...
struct SumOfPowers {
  Values x, y;
  SumOfPowers(int points, int degree) {
    for (int i = 0; i < points; ++i) {
      double sum = 1.0;
      // For degree 2 at i = 3 the sum goes 1, 4, 13, which is 1 + 3 + 9.
      for (int k = 0; k < degree; ++k) sum = sum * i + 1.0;
      x.push_back(i);
      y.push_back(sum);
    }
  }
};

TEST(RobustPolynomFit, FindsThePolynomialOfExactData) {
  for (int degree = 0; degree <= 5; ++degree) {
    SCOPED_TRACE(degree);
    const SumOfPowers data(21, degree);
    CRobustPolynomFit fit;
    Values coefficients;
    ASSERT_EQ(fit.InitFitAndGetCoefficients(data.x, data.y, degree, coefficients),
              CQTXError::QTX_OK);
    EXPECT_THAT(coefficients, Pointwise(DoubleNear(1e-6), Values(degree + 1, 1.0)));
    Values values;
    fit.Eval(data.x, values);
    EXPECT_THAT(values, Pointwise(DoubleNear(1e-6), data.y));
  }
}

TEST(RobustPolynomFit, KeepsFixedCoefficients) {
  // 5 + 2 x + x^2 - x^3 + 0.5 x^4 with any of the coefficients given.
  const Values truth = {5.0, 2.0, 1.0, -1.0, 0.5};
  Values x, y;
  // Steps of 0.5 are exact in binary, so the end at 4 is reached precisely.
  for (double position = -3.0; position <= 4.0; position += 0.5) {
    x.push_back(position);
    y.push_back(5.0 + position * (2.0 + position * (1.0 + position * (-1.0 + position * 0.5))));
  }
  // Each bit frees one coefficient: 5 is binary 101 and frees those of x^0 and x^2. 0 is left out
  // because there would be nothing to solve.
  for (unsigned int free = 1; free < 32; ++free) {
    SCOPED_TRACE(free);
    CRobustPolynomFit fit;
    fit.Init(x, y, 4);
    for (unsigned int k = 0; k < 5; ++k) {
      const bool isFree = (free >> k) & 1;
      // The absurd 1e9 shows that the old value of a free coefficient has no influence on the fit.
      EXPECT_TRUE(fit.SetCoefficient(isFree ? 1e9 : truth[k], k));
      EXPECT_TRUE(fit.SetCoefficientFlag(isFree, k));
    }
    EXPECT_EQ(fit.Fit(), CQTXError::QTX_OK);
    EXPECT_THAT(Coefficients(fit), Pointwise(DoubleNear(1e-10), truth));
  }
}

TEST(RobustPolynomFit, WeightsCountAsRepeatedPoints) {
  CRobustPolynomFit weighted, repeated;
  weighted.Init({0.0, 1.0, 2.0}, {1.0, 5.0, 4.0}, 1);
  // Unscaled, these weights would give a second pivot of about 4e-18, which elimination takes for
  // singular.
  weighted.SetWeights({3e-9, 1e-9, 1e-9});
  repeated.Init({0.0, 0.0, 0.0, 1.0, 2.0}, {1.0, 1.0, 1.0, 5.0, 4.0}, 1);
  EXPECT_EQ(weighted.Fit(), CQTXError::QTX_OK);
  EXPECT_EQ(repeated.Fit(), CQTXError::QTX_OK);
  EXPECT_THAT(Coefficients(weighted), Pointwise(DoubleNear(1e-12), Coefficients(repeated)));
}

TEST(RobustPolynomFit, OutliersLoseTheirInfluence) {
  SumOfPowers data(10, 1);
  CRobustPolynomFit fit;
  int iterations = 0;
  fit.Init(data.x, data.y, 1);
  EXPECT_EQ(fit.RobustFit(), CQTXError::QTX_OK);
  fit.GetIterations(iterations);
  // Exact data end the rounds at the check for rounding, before any weight changes.
  EXPECT_EQ(iterations, 1);

  data.y[3] += 50.0;
  fit.Init(data.x, data.y, 1);
  EXPECT_EQ(fit.RobustFit(), CQTXError::QTX_OK);
  EXPECT_THAT(Coefficients(fit), Pointwise(DoubleNear(1e-10), Values{1.0, 1.0}));
  Values weights;
  EXPECT_EQ(fit.GetWeights(weights), CQTXError::QTX_OK);
  EXPECT_EQ(weights[3], 0.0);
  // The nine points on the line have tapers close to 1 and share the sum of 1.
  EXPECT_NEAR(weights[0], 1.0 / 9.0, 1e-6);
  fit.GetIterations(iterations);
  // The mean square still includes the outlier, so the rounds end when the weights settle and not
  // through the check for an exact fit.
  EXPECT_GT(iterations, 1);
  EXPECT_LT(iterations, 100);
}

// Flight times of 50 to 100 us, one of them 100 ppm off.
TEST(RobustPolynomFit, OutliersAreFoundInEveryUnit) {
  for (const double unit : {1.0, 1e-3, 1e-9}) {  // in ns, in us, in s
    // Seeded inside the loop, so that all units see the same jitter.
    std::mt19937 random(1);
    std::normal_distribution<double> jitter(0.0, 0.01);
    Values x, y;
    for (int i = 0; i < 12; ++i) {
      x.push_back(40.0 + 4.0 * i);
      y.push_back(unit * (250.0 + 1200.0 * x[i] + jitter(random)));
    }
    // About 8.2 ns off, against a jitter of 0.01 ns. In seconds the square is 6.7e-17, which a
    // fixed limit of 1e-16 would put down to rounding.
    y[7] *= 1.0 + 1e-4;
    CRobustPolynomFit fit;
    fit.Init(x, y, 1);
    ASSERT_EQ(fit.RobustFit(), CQTXError::QTX_OK);
    EXPECT_NEAR(fit.Eval(60.0) / unit, 72250.0, 0.05);
  }
}

TEST(RobustPolynomFit, AnswersWhenThePointsDoNotDetermineTheCurve) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  CRobustPolynomFit fit;
  EXPECT_EQ(fit.Fit(), CQTXError::CDISTRIBUTIONS_ARRAY);
  EXPECT_EQ(fit.RobustFit(), CQTXError::CDISTRIBUTIONS_ARRAY);
  EXPECT_EQ(fit.Init({1.0, 2.0}, {1.0}, 2), CQTXError::CDISTRIBUTIONS_ARRAY);
  // The refused Init() has set the degree to 0, which leaves one coefficient.
  EXPECT_EQ(Coefficients(fit), Values{0.0});
  EXPECT_EQ(fit.Init({1.0, nan}, {1.0, 2.0}, 1), CQTXError::CDISTRIBUTIONS_ARRAY);

  // One position too few for each degree.
  for (int degree = 1; degree <= 4; ++degree) {
    Values x, y;
    for (int i = 0; i < 6; ++i) {
      // The remainder gives as many different positions as the degree, one fewer than the
      // coefficients. Six points are enough by number, so the status is UNKNOWN and not
      // CDISTRIBUTIONS_ARRAY. Since 10.1 and 0.7 are not exact in binary, rounding could make the
      // matrix look solvable.
      x.push_back(10.1 + 0.7 * (i % degree));
      y.push_back(i);
    }
    EXPECT_EQ(fit.Init(x, y, degree), CQTXError::QTX_OK);
    EXPECT_EQ(fit.Fit(), CQTXError::UNKNOWN) << degree;
    EXPECT_EQ(fit.RobustFit(), CQTXError::UNKNOWN) << degree;
    EXPECT_EQ(Coefficients(fit), Values(degree + 1, 0.0));
    EXPECT_EQ(fit.Eval(100.0), 0.0);
  }
  fit.Init({1.0, 2.0}, {1.0, 2.0}, 2);
  EXPECT_EQ(fit.Fit(), CQTXError::CDISTRIBUTIONS_ARRAY);
  EXPECT_EQ(fit.RobustFit(), CQTXError::CDISTRIBUTIONS_ARRAY);

  // The next data start afresh.
  Values coefficients;
  EXPECT_EQ(fit.InitFitAndGetCoefficients({1.0, 2.0}, {1.0, 2.0}, 1, coefficients),
            CQTXError::QTX_OK);
  fit.SetWeights({0.0, 0.0});
  // New weights alone make the old curve invalid, before any new fit.
  EXPECT_EQ(fit.Eval(1.0), 0.0);
  EXPECT_EQ(fit.Fit(), CQTXError::UNKNOWN);
  fit.SetWeights({1.0});
  EXPECT_EQ(fit.Fit(), CQTXError::CDISTRIBUTIONS_ARRAY);
}

// For a line, the variance of another point at x is s^2 (1 + 1 / n + (x - mean)^2 / sxx).
TEST(RobustPolynomFit, PredictionErrorIsThatOfARegression) {
  CRobustPolynomFit fit;
  EXPECT_EQ(fit.GetPredictionError(1.0, 1.0), -1.0);
  fit.Init({1.0, 2.0, 3.0, 4.0}, {2.0, 5.0, 5.0, 8.0}, 1);
  fit.Fit();  // y = 0.5 + 1.8 x with the residuals -0.3, 0.9, -0.9, 0.3
  // s^2 = (0.09 + 0.81 + 0.81 + 0.09) / (4 - 2) = 0.9, the mean is 2.5 and sxx is 5; t = 2 stands
  // in front.
  const double expected = 2.0 * std::sqrt(0.9 * (1.0 + 0.25 + 3.5 * 3.5 / 5.0));
  EXPECT_NEAR(fit.GetPredictionError(6.0, 2.0), expected, 1e-10);
  EXPECT_NEAR(fit.GetAbscissaError(1, 6.0, 2.0), expected / 1.8, 1e-10);
  EXPECT_EQ(fit.GetAbscissaError(0, 6.0, 2.0), -1.0);

  // A cubic through five points, with the leverage of its last point from the orthogonal
  // polynomial (1, -4, 6, -4, 1) / sqrt(70) that the cubic leaves out.
  fit.Init({0.0, 1.0, 2.0, 3.0, 4.0}, {1.0, 0.0, 0.0, 0.0, 0.0}, 3);
  fit.Fit();
  // The residuals are the left-out polynomial times 1 / sqrt(70), so their squares sum to 1 / 70
  // with one degree of freedom. The leverage of the last point is 1 - 1 / 70. Four coefficients
  // take this through the decomposition.
  EXPECT_NEAR(fit.GetPredictionError(4.0, 1.0), std::sqrt(1.0 / 70.0 * (2.0 - 1.0 / 70.0)), 1e-10);

  // As many points as coefficients.
  fit.Init({1.0, 2.0}, {2.0, 5.0}, 1);
  fit.Fit();
  EXPECT_EQ(fit.GetPredictionError(6.0, 2.0), -1.0);
  EXPECT_EQ(fit.GetAbscissaError(1, 6.0, 2.0), -1.0);
}

TEST(RobustPolynomFit, PreciseOrFewPointsKeepTheirCurve) {
  std::mt19937 random(1);
  const auto parabola = [](double x) { return 1.0 + 0.5 * x - 0.1 * x * x; };
  // Twelve precise points have residuals well below the least outlier of 1e-3. With four points
  // for three coefficients, losing two leaves too few, and the weights of the fit before must come
  // back.
  for (const auto& [points, sigma] : {std::pair(12, 1e-4), std::pair(4, 0.01)}) {
    for (int run = 0; run < 200; ++run) {
      std::vector<double> x, y;
      for (int i = 0; i < points; ++i) {
        x.push_back(i);
        y.push_back(parabola(i) + std::normal_distribution(0.0, sigma)(random));
      }
      CRobustPolynomFit fit;
      fit.Init(x, y, 2);
      ASSERT_EQ(fit.RobustFit(), CQTXError::QTX_OK);
      // The wide bound allows for noise and lost points but not for a curve that has come loose
      // from the data.
      for (const double at : x) ASSERT_NEAR(fit.Eval(at), parabola(at), 50.0 * sigma);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
