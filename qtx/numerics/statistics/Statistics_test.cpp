/*
 * Checks the descriptive statistics of CStatistics: moments, correlations, distances, principal
 * axes, ROC curves and groups of columns. Expected values are small enough to work out by hand, or
 * come from a slower direct count or from identities that the result must satisfy. Results are
 * returned through reference arguments, so many tests reuse the same variables, and unusable input
 * is recognised by emptied or unchanged outputs.
 */
#include "qtx/numerics/statistics/Statistics.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <boost/math/distributions/fisher_f.hpp>
#include <cmath>

#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Gt;
using testing::IsEmpty;
using testing::Pointwise;

using Vector = std::vector<double>;
using Rows = CStatistics::Rows;
using Groups = std::vector<std::set<unsigned int>>;

const CStatistics kStatistics;

TEST(Statistics, VarianceIsThatOfASample) {
  const struct {
    Vector x;
    double mean, variance;
  } cases[] = {{{}, 0.0, 0.0},
               {{5.0}, 5.0, 0.0},
               {{0.1, 0.1, 0.1}, 0.1, 0.0},
               {{1.0, 2.0, 3.0, 4.0}, 2.5, 5.0 / 3.0}};
  for (const auto& c : cases) {
    double mean, variance, sd;
    kStatistics.Variance(c.x, mean, variance);
    EXPECT_DOUBLE_EQ(mean, c.mean);
    EXPECT_DOUBLE_EQ(variance, c.variance);
    kStatistics.StdDev(c.x, sd);
    EXPECT_DOUBLE_EQ(sd, std::sqrt(c.variance));
  }
}

TEST(Statistics, WeightsRepeatValues) {
  double mean, variance, expectedMean, expectedVariance;
  EXPECT_TRUE(kStatistics.WeightedVariance({1, 2, 3, 4}, {1, 1, 1, 1}, mean, variance));
  kStatistics.Variance({1, 2, 3, 4}, expectedMean, expectedVariance);
  EXPECT_DOUBLE_EQ(mean, expectedMean);
  EXPECT_DOUBLE_EQ(variance, expectedVariance);
  // The mean is (2*1 + 1*4) / 3 = 2 and the weighted mean square (2*1 + 1*4) / 3 = 2. The
  // correction n / (n - 1) takes n = 2, the number of values and not the total weight, which
  // doubles it to 4.
  EXPECT_TRUE(kStatistics.WeightedVariance({1, 4}, {2, 1}, mean, variance));
  EXPECT_DOUBLE_EQ(mean, 2.0);
  EXPECT_DOUBLE_EQ(variance, 4.0);
  // Equal values with uneven weights must not let rounding push the variance below 0.
  EXPECT_TRUE(kStatistics.WeightedVariance({0.1, 0.1, 0.1}, {0.1, 0.7, 0.3}, mean, variance));
  EXPECT_GE(variance, 0.0);
  // A common negative sign cancels: -6 / -3 = 2.
  EXPECT_TRUE(kStatistics.WeightedVariance({1, 4}, {-2, -1}, mean, variance));
  EXPECT_DOUBLE_EQ(mean, 2.0);
  // Refused because the lengths differ; the next call is refused with weights that add up to 0.
  EXPECT_FALSE(kStatistics.WeightedVariance({1, 2, 3}, {1, 1, 1, 1}, mean, variance));
  EXPECT_FALSE(kStatistics.WeightedVariance({1, 2}, {1, -1}, mean, variance));
}

TEST(Statistics, RowsAndColumnsAreSamples) {
  Rows rows = {{1, 2, 7}, {3, 6, 7}};
  Vector means, sds;
  kStatistics.AverageAndStdDev(rows, means, sds);
  EXPECT_THAT(means, Pointwise(DoubleNear(1e-15), {10.0 / 3.0, 16.0 / 3.0}));
  // A null pointer stands for a row without values and gets a standard deviation of 0. For {3, 6,
  // 7} the squared deviations from 16/3 sum to 26/3, halved to 13/3.
  const std::vector<Vector*> pointers = {&rows[1], nullptr};
  kStatistics.AverageAndStdDev(pointers, means, sds);
  EXPECT_THAT(sds, Pointwise(DoubleNear(1e-15), {std::sqrt(13.0 / 3.0), 0.0}));

  // Now each column is a sample: {1, 3}, {2, 6} and {7, 7}.
  kStatistics.AverageAndStdDevWithTranspose(rows, means, sds);
  EXPECT_THAT(means, ElementsAre(2, 4, 7));
  EXPECT_THAT(sds, Pointwise(DoubleNear(1e-15), {std::sqrt(2.0), std::sqrt(8.0), 0.0}));
  // Changes the rows in place and returns the means and deviations, which StandardizeVector needs
  // below to treat a further sample alike.
  kStatistics.StandardizeData(rows, means, sds);
  const double unit = std::sqrt(0.5);
  // (1 - 2) / sqrt(2) and (2 - 4) / sqrt(8) are both -sqrt(0.5). The constant column is only
  // centred.
  EXPECT_THAT(rows[0], Pointwise(DoubleNear(1e-15), {-unit, -unit, 0.0}));
  Vector further = {2, 4, 9};
  kStatistics.StandardizeVector(means, sds, further);
  // The last column has deviation 0, so 9 - 7 = 2 stays undivided.
  EXPECT_THAT(further, ElementsAre(0, 0, 2));

  Rows equal(3, {0.1});
  kStatistics.StandardizeData(equal, means, sds);
  // Exactly 0, although the mean of three times 0.1 may be subject to rounding.
  EXPECT_EQ(equal, Rows(3, {0.0}));

  // No rows, or rows of unequal length with either the first or the second longer.
  for (Rows unusable : {Rows{}, Rows{{1, 2}, {3}}, Rows{{1}, {2, 3}}}) {
    const Rows before = unusable;
    kStatistics.StandardizeData(unusable, means, sds);
    EXPECT_THAT(means, IsEmpty());
    EXPECT_EQ(unusable, before);
  }
}

TEST(Statistics, CovarianceGoesAsFarAsTheShorterSample) {
  double covariance;
  // The mean of the longer sample takes in all five values, though only three pairs are summed:
  // (1-2)*(2-6) = 4, then 0*(-2) and 1*0, over 3 - 1.
  kStatistics.Covariance({1, 2, 3}, {2, 4, 6, 8, 10}, covariance);  // means 2 and 6
  EXPECT_DOUBLE_EQ(covariance, (4.0 + 0.0 + 0.0) / 2.0);
}

TEST(Statistics, CorrelatesTwoSamplesOrAllPairsOfRows) {
  // A constant or empty sample has correlation 0 instead of 0/0. In the third case 5 of the 6
  // pairs agree in order and 1 disagrees, so tau is (5 - 1) / 6.
  const struct {
    Vector x, y;
    double r, tau;
  } cases[] = {
      {{1, 2, 3}, {2, 4, 6}, 1.0, 1.0},
      {{1, 2, 3}, {7, 7, 7}, 0.0, 0.0},
      {{1, 2, 3, 4}, {1, 3, 2, 4}, 0.8, 4.0 / 6.0},
      {{}, {}, 0.0, 0.0},
  };
  for (const auto& c : cases) {
    double r, tau;
    kStatistics.Correlation(c.x, c.y, r);
    EXPECT_DOUBLE_EQ(r, c.r);
    kStatistics.KendallsTau(c.x, c.y, tau);
    EXPECT_DOUBLE_EQ(tau, c.tau);
  }
  // The third row is 10 - 2x of the first, so its correlations are those of the first with the
  // sign reversed, and its covariances are also doubled.
  const Rows rows = {{1, 2, 3, 4}, {1, 3, 2, 4}, {8, 6, 4, 2}};
  Rows matrix;
  kStatistics.CorrelationMatrix(rows, matrix);
  EXPECT_THAT(matrix[1], Pointwise(DoubleNear(1e-15), {0.8, 1.0, -0.8}));
  kStatistics.CovarianceMatrix(rows, matrix);
  // The first row has variance 5/3 and covariance 4/3 with the second. Times -2 these give -10/3
  // and -8/3, and the variance of the third row is 4 * 5/3.
  EXPECT_THAT(matrix[2], Pointwise(DoubleNear(1e-14), {-10.0 / 3.0, -8.0 / 3.0, 20.0 / 3.0}));
  kStatistics.KendallsTauMatrix(rows, matrix);
  EXPECT_THAT(matrix[1], Pointwise(DoubleNear(1e-15), {4.0 / 6.0, 1.0, -4.0 / 6.0}));
}

TEST(Statistics, KendallsTauAgreesWithAllPairs) {
  CRandom random(3);
  const auto sign = [](double x) { return (x > 0.0) - (x < 0.0); };
  for (const unsigned int values : {3u, 10u, 1000u}) {  // many ties, some, hardly any
    Vector x(60), y(60);
    for (double& value : x) value = random.GetRandom(0u, values);
    for (double& value : y) value = random.GetRandom(0u, values);
    // The direct count of tau with ties: agreeing less disagreeing pairs, over the geometric mean
    // of the pairs untied in x and those untied in y.
    double sum = 0.0, untiedX = 0.0, untiedY = 0.0, tau;
    for (int i = 0; i < 60; ++i) {
      for (int j = 0; j < i; ++j) {
        const int a = sign(x[i] - x[j]), b = sign(y[i] - y[j]);
        // A tie in either sample has sign 0 and adds nothing to the sum.
        sum += a * b;
        untiedX += a * a;
        untiedY += b * b;
      }
    }
    kStatistics.KendallsTau(x, y, tau);
    EXPECT_NEAR(tau, sum / std::sqrt(untiedX * untiedY), 1e-14);
  }
}

TEST(Statistics, FindsTheCentroidAndTheDistancesOfPoints) {
  Vector centroid;
  double mean, max, min;
  kStatistics.CalculateCentroidAndDistances({{0, 0}, {3, 4}, {6, 8}}, centroid, mean, max, min);
  EXPECT_THAT(centroid, ElementsAre(3, 4));
  // The distances are those between the points, not to the centroid: 5, 5 and 10, with mean 20/3.
  EXPECT_THAT((Vector{mean, max, min}), ElementsAre(20.0 / 3.0, 10, 5));
  kStatistics.CalculateCentroidAndDistances({{3, 4}}, centroid, mean, max, min);
  EXPECT_THAT(centroid, ElementsAre(3, 4));
  // Without any distance above 0 the maximum still comes back positive, while mean and minimum are
  // 0.
  EXPECT_THAT((Vector{mean, max, min}), ElementsAre(0, Gt(0), 0));
  kStatistics.CalculateCentroidAndDistances({{3, 4}, {3, 4}}, centroid, mean, max, min);
  EXPECT_THAT((Vector{mean, max, min}), ElementsAre(0, Gt(0), 0));
  kStatistics.CalculateCentroidAndDistances({{3, 4}, {5}}, centroid, mean, max, min);
  EXPECT_THAT(centroid, IsEmpty());
}

TEST(Statistics, PrincipalAxesDiagonaliseTheCovariance) {
  const Vector data[] = {{1, 2, 3, 4, 5, 6, 7, 8, 9, 11},
                         {3, 1, 4, 1, 5, 9, 2, 6, 5, 3},
                         {30, 1, 24, 1, 15, -9, 2, 6, 5, 30},
                         {1, 1, 1, 1, 1, 1, 1, 1, 1, 1},
                         {2, 4, 6, 8, 10, 12, 14, 16, 18, 22}};
  // All 25 pairings include a sample with itself, a constant one and an exact multiple or nearly
  // so, where the shorter axis shrinks to almost nothing.
  for (const Vector& x : data) {
    for (const Vector& y : data) {
      std::pair<double, double> mean, a, b;
      double factor, varianceX, varianceY, covariance;
      kStatistics.MiniPCA(x, y, mean, a, b, factor, 0.95);
      kStatistics.Variance(x, varianceX);
      kStatistics.Variance(y, varianceY);
      kStatistics.Covariance(x, y, covariance);
      // The matrix with columns a and b, times its transpose, must be the covariance matrix. This
      // and the next two checks cover its three distinct entries.
      EXPECT_NEAR(a.first * a.first + b.first * b.first, varianceX, 1e-12);
      EXPECT_NEAR(a.second * a.second + b.second * b.second, varianceY, 1e-12);
      EXPECT_NEAR(a.first * a.second + b.first * b.second, covariance, 1e-12);
      // The axes are perpendicular, with the longer first. Each points towards non-negative x,
      // which settles the sign that the covariance leaves open.
      EXPECT_NEAR(a.first * b.first + a.second * b.second, 0.0, 1e-12);
      EXPECT_GE(std::hypot(a.first, a.second), std::hypot(b.first, b.second));
      EXPECT_GE(std::min(a.first, b.first), 0.0);
      const double quantile = boost::math::quantile(boost::math::fisher_f(2.0, 8.0), 0.95);
      // For n = 10 points this is 2(n-1)/(n-2) times the F quantile with 2 and n-2 degrees of
      // freedom.
      EXPECT_NEAR(factor, 2.0 * 9.0 / 8.0 * quantile, 1e-12);
    }
  }
  std::pair<double, double> mean, a, b;
  double factor = -1.0;
  kStatistics.MiniPCA({1, 2}, {1, 3}, mean, a, b, factor, 1.0);
  // A level of 1, whose quantile is infinite, leaves the factor as the caller set it.
  EXPECT_EQ(factor, -1.0);
  kStatistics.MiniPCA({1, 2}, {1, 3}, mean, a, b, factor, 0.5);
  // Two points leave n - 2 = 0 degrees of freedom, and the factor is 0.
  EXPECT_EQ(factor, 0.0);
}

TEST(Statistics, ROCMeasuresSeparation) {
  std::vector<CStatistics::Coord_t> curve;
  double area;
  const auto passes = [&](double x, double y) {
    return std::ranges::any_of(curve, [&](const auto& p) { return p.x == x && p.y == y; });
  };
  // Positives may lie at the high or the low end: both separate perfectly, and the area is 1
  // rather than 0 for the second.
  for (const std::vector<unsigned int>& labels : {std::vector{1u, 1u, 0u, 0u}, {0u, 0u, 1u, 1u}}) {
    kStatistics.MiniROC({4, 3, 2, 1}, labels, curve, area);
    EXPECT_DOUBLE_EQ(area, 1.0);
    EXPECT_EQ(curve.size(), 6u);
    EXPECT_TRUE(passes(0.0, 1.0));
  }
  // 3 of the 4 pairs of a positive and a negative are in order.
  kStatistics.MiniROC({4, 3, 2, 1}, {1, 0, 1, 0}, curve, area);
  // Positives have 4 and 2, negatives 3 and 1; only 2 against 3 is out of order.
  EXPECT_DOUBLE_EQ(area, 0.75);
  // Only one class, or more labels than values. The curve and area of the call before must be
  // cleared.
  for (const std::vector<unsigned int>& unusable : {std::vector{1u, 1u}, {0u, 0u}, {0u, 1u, 1u}}) {
    kStatistics.MiniROC({4, 3}, unusable, curve, area);
    EXPECT_THAT(curve, IsEmpty());
    EXPECT_EQ(area, 0.0);
  }
}

TEST(Statistics, GroupsConnectedColumns) {
  Rows matrix(5, Vector(5, 0.1));
  Groups groups;
  // Columns 0 and 4 correlate by only 0.1 but are joined through column 2. The sign doesn't
  // matter, and 0.8 itself meets the threshold. Columns 1 and 3 have no partner and form no group.
  matrix[0][2] = matrix[2][0] = -0.9;
  matrix[2][4] = matrix[4][2] = 0.8;
  kStatistics.FindGroupsOfCorrelatedColumns(matrix, 0.8, groups);
  EXPECT_EQ(groups, (Groups{{0, 2, 4}}));
  // A row that is too short makes the matrix unusable, and the earlier groups are cleared.
  matrix[3].pop_back();
  kStatistics.FindGroupsOfCorrelatedColumns(matrix, 0.8, groups);
  EXPECT_THAT(groups, IsEmpty());

  Groups overlaps = {{1}};
  kStatistics.FindOverlappingGroups({{1, 2, 3}}, {{2, 3, 9}, {3, 7}}, overlaps);
  // New overlaps are appended to what the caller passed in. The single shared element 3 of the
  // second pairing is not listed.
  EXPECT_EQ(overlaps, (Groups{{1}, {2, 3}}));
}

TEST(Statistics, NormalQuantilesAreThePublishedCriticalValues) {
  EXPECT_NEAR(kStatistics.QuantileNormalDistribution(0.95, false), 1.6448536269514722, 1e-14);
  // Two-sided, 0.95 leaves 0.025 in each tail, so this is the quantile at 0.975.
  EXPECT_NEAR(kStatistics.QuantileNormalDistribution(0.95, true), 1.9599639845400545, 1e-14);
}

}  // namespace
}  // namespace ZELM::QTX
