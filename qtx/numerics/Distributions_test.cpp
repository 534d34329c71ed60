/*
 * Checks CDistributions against small data sets whose answers can be worked out by hand, and
 * against random noise of known spread. Many of the methods return a status, 1 for success, and
 * write their results to outputs passed by pointer or reference. Several tests wrap a call in a
 * lambda that fills local variables of the test, so the expectations after a call read what it
 * left there and must stay ahead of the next call. Refused input is checked for its status and
 * often for its outputs, which are set to 0 in some cases and keep their values in others.
 */
#include "qtx/numerics/Distributions.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(Distributions, FitsALine) {
  const CDistributions distributions;
  double a = 7.0, b = 7.0, rab = 7.0;
  EXPECT_EQ(distributions.DoLinearRegression({1.0, 2.0, 3.0, 4.0, 5.0},
                                             {5.0, 8.0, 11.0, 14.0, 17.0}, &a, &b, &rab),
            1);
  EXPECT_DOUBLE_EQ(a, 2.0);
  EXPECT_DOUBLE_EQ(b, 3.0);
  // The correlation between the two coefficients, not between x and y: minus the sum of x, 15,
  // over the root of n = 5 times the sum of squares, 55.
  EXPECT_DOUBLE_EQ(rab, -15.0 / std::sqrt(5.0 * 55.0));

  EXPECT_EQ(distributions.DoLinearRegression({1.0}, {1.0, 2.0}, &a, &b, &rab),
            CQTXError::CDISTRIBUTIONS_ARRAY);
  // Arrays of different length are refused before any output is written, so a still holds the 2 of
  // the fit above.
  EXPECT_DOUBLE_EQ(a, 2.0);
  // Equal abscissae fix no slope. 0.1 has no exact binary form and three of them add up to
  // 0.30000000000000004, so a spread taken from rounded sums need not come out as exactly 0.
  EXPECT_EQ(distributions.DoLinearRegression({0.1, 0.1, 0.1}, {1.0, 2.0, 3.0}, &a, &b, &rab),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);
  EXPECT_EQ(a, 0.0);
  EXPECT_EQ(b, 0.0);
  // These abscissae are equal too, but their sum of squares is 0 and the correlation would divide
  // by it. This status takes precedence over that of the coefficients.
  EXPECT_EQ(distributions.DoLinearRegression({0.0, 0.0}, {1.0, 2.0}, &a, &b, &rab),
            CQTXError::CDISTRIBUTIONS_CORRELATION_ILLDEFINED);
  EXPECT_EQ(rab, 0.0);
}

TEST(Distributions, FitsAParabola) {
  const CDistributions distributions;
  double c0, c1, c2;
  // Sets the coefficients to 7 before each fit, so that a 0 found after a refusal must have been
  // written by the call.
  const auto fit = [&](const std::vector<double>& x, const std::vector<double>& y) {
    c0 = c1 = c2 = 7.0;
    return distributions.DoQuadraticRegression(x, y, &c0, &c1, &c2);
  };
  EXPECT_EQ(fit({1.0, 2.0, 3.0, 4.0}, {1.0, 4.0, 9.0, 16.0}), 1);
  EXPECT_NEAR(c0, 0.0, 1e-13);
  EXPECT_NEAR(c1, 0.0, 1e-13);
  EXPECT_NEAR(c2, 1.0, 1e-13);

  struct Case {
    std::vector<double> x, y;
    int status;
  };
  // Three coefficients need three different abscissae: the last two rows have only one and two of
  // them. The row with -1, 0 and 1 has three and is refused all the same by this overload.
  const Case refused[] = {
      {{1.0, 2.0, 3.0}, {1.0, 2.0}, CQTXError::CDISTRIBUTIONS_ARRAY},
      {{1.0, 2.0}, {1.0, 2.0}, CQTXError::CDISTRIBUTIONS_ARRAY_TOSMALL},
      {{-1.0, 0.0, 1.0}, {1.0, 0.0, 1.0}, CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED},
      {{0.1, 0.1, 0.1}, {1.0, 0.0, 1.0}, CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED},
      {{0.1, 0.3, 0.3}, {1.0, 0.0, 1.0}, CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED},
  };
  for (const Case& c : refused) {
    EXPECT_EQ(fit(c.x, c.y), c.status);
    EXPECT_EQ(c0, 0.0);
    EXPECT_EQ(c1, 0.0);
    EXPECT_EQ(c2, 0.0);
  }

  // The points (-1, 1), (0, 0) and (1, 1) are the data that the overload for two arrays refuses
  // above. The one for points accepts them, so the two are not interchangeable.
  std::vector<rPoint> points(3);
  for (int i = 0; i < 3; ++i) {
    points[i].x = i - 1;
    points[i].y = (i - 1) * (i - 1);
  }
  EXPECT_EQ(distributions.DoQuadraticRegression(points, &c0, &c1, &c2), 1);
  EXPECT_DOUBLE_EQ(c2, 1.0);
}

TEST(Distributions, KeepsTheCurvatureOfANarrowMassRange) {
  // The abscissae span 0.19 around 3000. Their fourth powers are near 8.1e13, where neighbouring
  // doubles lie about 0.016 apart, while fourth powers of the distances from the middle stay below
  // 1e-4. Sums of plain powers would lose the curvature in rounding.
  std::vector<double> mass, y;
  for (int i = 0; i < 20; ++i) {
    mass.push_back(3000.0 + 0.01 * i);
    y.push_back(5.0 + 2.0 * std::pow(mass.back() - 3000.1, 2));
  }
  double c0, c1, c2;
  EXPECT_EQ(CDistributions().DoQuadraticRegression(mass, y, &c0, &c1, &c2), 1);
  EXPECT_NEAR(c2, 2.0, 1e-7);
  // The vertex of the parabola, where its slope c1 + 2 c2 x is 0: c1 is about -12000.4 and c2 is
  // 2, which gives 3000.1.
  EXPECT_NEAR(-c1 / (2.0 * c2), 3000.1, 1e-7);
}

// The first data set of Anscombe's quartet.
const std::vector<double> kAnscombeX = {10.0, 8.0, 13.0, 9.0, 11.0, 14.0, 6.0, 4.0, 12.0, 7.0, 5.0};
const std::vector<double> kAnscombeY = {8.04, 6.95, 7.58,  8.81, 8.33, 9.96,
                                        7.24, 4.26, 10.84, 4.82, 5.68};

TEST(Distributions, GivesTheStatisticsOfALine) {
  const CDistributions distributions;
  double a, b, r, t, seA, seB, s, xMean, sxx;
  const auto fit = [&](const std::vector<double>& x, const std::vector<double>& y) {
    return distributions.LinearRegressionStatistics(x, y, a, b, r, t, seA, seB, s, xMean, sxx);
  };
  ASSERT_EQ(fit(kAnscombeX, kAnscombeY), 1);
  // The tolerances here are half a unit of the last digit written, so a result has to round to the
  // figure shown.
  EXPECT_NEAR(a, 3.0001, 5e-5);
  EXPECT_NEAR(b, 0.5001, 5e-5);
  EXPECT_NEAR(r * r, 0.6665, 5e-5);
  // The slope over its standard error: 0.5001 / 0.1179 is about 4.24.
  EXPECT_NEAR(t, 4.241, 5e-4);
  EXPECT_NEAR(seA, 1.1247, 5e-5);
  EXPECT_NEAR(seB, 0.1179, 5e-5);
  EXPECT_NEAR(s, 1.237, 5e-4);
  EXPECT_DOUBLE_EQ(xMean, 9.0);
  EXPECT_DOUBLE_EQ(sxx, 110.0);

  double x0, se;
  // Asks for the x that belongs to the height of the line at 9. As 9 is the mean of x, the error
  // has no part that grows with the distance from the mean, and only the reciprocals of the counts
  // 1 and 11 remain under the root.
  EXPECT_EQ(distributions.InversePrediction(a + 9.0 * b, x0, se, a, b, 1, 11, xMean, s, sxx), 1);
  EXPECT_DOUBLE_EQ(x0, 9.0);
  EXPECT_DOUBLE_EQ(se, s / b * std::sqrt(1.0 + 1.0 / 11.0));
  // A count of 0 has no reciprocal, so the call is refused.
  EXPECT_EQ(distributions.InversePrediction(1.0, x0, se, a, b, 0, 11, xMean, s, sxx),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);

  struct Case {
    std::vector<double> x, y;
    double a, b;
  };
  // One or two points give no statistics, yet a and b are still set. A single point gets the line
  // through the origin, 6 / 2 = 3, or a level line where x is 0. Two points get the line through
  // both: slope (9 - 5) / (3 - 1) = 2 and intercept 5 - 2 = 3. With equal abscissae the first
  // point alone decides, since the mean height 7 would give 3.5.
  const Case small[] = {{{2.0}, {6.0}, 0.0, 3.0},
                        {{0.0}, {6.0}, 6.0, 0.0},
                        {{1.0, 3.0}, {5.0, 9.0}, 3.0, 2.0},
                        {{2.0, 2.0}, {6.0, 8.0}, 0.0, 3.0}};
  for (const Case& c : small) {
    EXPECT_EQ(fit(c.x, c.y), CQTXError::CDISTRIBUTIONS_ARRAY);
    EXPECT_EQ(a, c.a);
    EXPECT_EQ(b, c.b);
  }
  EXPECT_EQ(fit({0.1, 0.1, 0.1}, {1.0, 2.0, 3.0}),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);
  // Constant y has no spread, so the correlation would be 0 / 0. The fit still succeeds and
  // reports r as 1.
  EXPECT_EQ(fit({1.0, 2.0, 3.0}, {4.0, 4.0, 4.0}), 1);
  EXPECT_EQ(r, 1.0);
}

TEST(Distributions, LaysAParabolaThroughThreePoints) {
  double a, b, c;
  ASSERT_TRUE(
      CDistributions().QuadraticThroughThreePoints(1.0, 6.0, 2.0, 11.0, -1.0, 2.0, a, b, c));
  // Here a belongs to the square and c is the constant, the reverse of c0 to c2 in the regression:
  // 1 + 2 + 3 = 6 at x = 1, and 1 - 2 + 3 = 2 at x = -1.
  EXPECT_DOUBLE_EQ(a, 1.0);
  EXPECT_DOUBLE_EQ(b, 2.0);
  EXPECT_DOUBLE_EQ(c, 3.0);
  // The third point repeats x = 1 with another height, and no parabola passes through both.
  EXPECT_FALSE(
      CDistributions().QuadraticThroughThreePoints(1.0, 6.0, 2.0, 11.0, 1.0, 2.0, a, b, c));
}

TEST(Distributions, GivesMoments) {
  double mean, absDev, stdDev, variance, skewness, kurtosis;
  bool shapeValid;
  const auto moments = [&](const std::vector<double>& y, int n) {
    return CDistributions().Moment(y, n, &mean, &absDev, &stdDev, &variance, &skewness, &kurtosis,
                                   &shapeValid);
  };
  // n = 4 leaves out the 1000. The deviations from the mean 4 are -3, -2, -1 and 6: their sizes
  // add up to 12 and their squares to 50, which is divided by n - 1 = 3.
  ASSERT_EQ(moments({1.0, 2.0, 3.0, 10.0, 1000.0}, 4), 1);
  EXPECT_DOUBLE_EQ(mean, 4.0);
  EXPECT_DOUBLE_EQ(absDev, 3.0);
  EXPECT_DOUBLE_EQ(variance, 50.0 / 3.0);
  EXPECT_DOUBLE_EQ(stdDev, std::sqrt(50.0 / 3.0));
  EXPECT_TRUE(shapeValid);
  // The third and fourth powers add up to 180 and 1394 and are divided by n = 4, not by 3, which
  // gives 45 and 348.5. The kurtosis is the excess over the 3 of a normal distribution.
  EXPECT_DOUBLE_EQ(skewness, 45.0 / std::pow(50.0 / 3.0, 1.5));
  EXPECT_DOUBLE_EQ(kurtosis, 348.5 / std::pow(50.0 / 3.0, 2) - 3.0);

  // The mean has to be exactly 0.1 and the variance exactly 0, free of rounding. The shape divides
  // by powers of the variance, so it is marked as not valid and set to 0.
  ASSERT_EQ(moments({0.1, 0.1, 0.1}, 3), 1);
  EXPECT_EQ(mean, 0.1);
  EXPECT_EQ(variance, 0.0);
  EXPECT_FALSE(shapeValid);
  EXPECT_EQ(skewness, 0.0);
  EXPECT_EQ(kurtosis, 0.0);

  // A single value is refused, because the variance divides by n - 1.
  EXPECT_EQ(moments({1.0}, 1), CQTXError::CDISTRIBUTIONS_N_TOSMALL);
  EXPECT_EQ(moments({1.0, 2.0}, 3), CQTXError::CDISTRIBUTIONS_ARRAY);
}

TEST(Distributions, GivesWeightedMoments) {
  const double values[] = {9.0, 1.0, 3.0};
  const double weights[] = {9.0, 3.0, 1.0};
  double mean, meanOfSquares, stdDev;
  // Both indices are included, and the 9 at index 0 stays out: (3 * 1 + 1 * 3) / 4 = 1.5 and (3 *
  // 1 + 1 * 9) / 4 = 3. The variance is 3 - 1.5 * 1.5 = 0.75.
  CDistributions().WeightedMoments(values, weights, 1, 2, mean, meanOfSquares, stdDev);
  EXPECT_DOUBLE_EQ(mean, 1.5);
  EXPECT_DOUBLE_EQ(meanOfSquares, 3.0);
  EXPECT_DOUBLE_EQ(stdDev, std::sqrt(0.75));

  // Squares near 1e18 are doubles 128 apart, so the mean of squares less the squared mean cannot
  // show a variance of 0.25. It has to come from deviations.
  const double far[] = {1e9, 1e9 + 1.0};
  const double equal[] = {1.0, 1.0};
  CDistributions().WeightedMoments(far, equal, 0, 1, mean, meanOfSquares, stdDev);
  EXPECT_DOUBLE_EQ(stdDev, 0.5);
}

TEST(Distributions, AveragesStridedSamplesWhileTheyAgree) {
  struct Case {
    std::vector<double> y;
    unsigned int start, maxCount, stride;
    int populationVariance;
    double mean;
    unsigned int count;
  };
  // A further sample is kept only while it lowers the variance: 1, 3 and 2 give 2/3 after the 1 of
  // the first pair, and 50 would raise it. A stride of -1u steps backwards by unsigned wrap, from
  // index 3 to 2 to 1, and from index 0 it leaves the data. Where only one sample can be read, the
  // count keeps its 99. Equal samples do not lower a variance of 0, which ends the run at two even
  // for a stride of 0 and a huge maxCount.
  const Case cases[] = {
      {{1.0, 9.0, 3.0, 9.0, 2.0, 9.0, 50.0}, 0, 10, 2, 1, 2.0, 3},
      {{1.0, 9.0, 3.0, 9.0, 2.0, 9.0, 2.0}, 0, 3, 2, 1, 2.0, 3},
      {{1.0, 3.0, 4.0}, 0, 10, 1, 1, 2.0, 2},        // variances 1 and 14/9
      {{1.0, 3.0, 4.0}, 0, 10, 1, 0, 8.0 / 3.0, 3},  // and 7/9 when divided by 2
      {{1.0, 3.0, 4.0}, 2, 10, 1, 1, 4.0, 99},
      {{9.0, 4.0, 3.0, 1.0}, 3, 3, -1u, 0, 8.0 / 3.0, 3},
      {{1.0, 3.0, 4.0}, 0, 10, -1u, 1, 1.0, 99},
      {{0.1, 0.1, 0.1}, 0, 10, 1, 1, 0.1, 2},
      {{5.0, 3.0}, 0, 4000000000u, 0, 1, 5.0, 2},
  };
  for (const Case& c : cases) {
    double mean = -1.0;
    unsigned int count = 99;
    EXPECT_EQ(CDistributions().MeanOfStridedSamples(mean, c.y, c.start, c.maxCount, count, c.stride,
                                                    c.populationVariance),
              1);
    EXPECT_DOUBLE_EQ(mean, c.mean);
    EXPECT_EQ(count, c.count);
  }
  double mean;
  unsigned int count;
  EXPECT_EQ(CDistributions().MeanOfStridedSamples(mean, {1.0}, 1, 5, count, 1, 1), 2405);
}

TEST(Distributions, LocatesAPeakByItsUpperHalf) {
  const double y[] = {99.0, 1.0, 1.0, 3.0, 9.0, 7.0, 1.0, 1.0};
  double centre, variance, stdDev;
  // Heights 2, 8, 6 and 0 at the indices 3 to 6.
  CDistributions().PeakMomentsAboveHalfMaximumLinear(y, 1, 7, centre, variance, stdDev);
  // The height 2 lies below the half maximum of 4, but counts as the neighbour of the upper half:
  // (3 * 2 + 4 * 8 + 5 * 6) / 16 = 4.25.
  EXPECT_DOUBLE_EQ(centre, 4.25);
  EXPECT_DOUBLE_EQ(variance, 7.0 / 16.0);
  EXPECT_DOUBLE_EQ(stdDev, std::sqrt(7.0 / 16.0));
  CDistributions().PeakMomentsAboveHalfMaximum(y, 1, 7, centre, variance, stdDev);
  // This variant weights by the squared heights 4, 64 and 36, which draws the centre towards the
  // top.
  EXPECT_DOUBLE_EQ(centre, (3.0 * 4.0 + 4.0 * 64.0 + 5.0 * 36.0) / 104.0);
  // Two equal values have no height above their base, and the centre is 0 instead of 0 / 0.
  CDistributions().PeakMomentsAboveHalfMaximum(y, 1, 2, centre, variance, stdDev);
  EXPECT_EQ(centre, 0.0);
}

TEST(Distributions, EstimatesNoiseFromDifferences) {
  const CDistributions distributions;
  // The fixed seed makes the noise the same on every run of one library; the tolerances allow for
  // the sampling error of 100000 values.
  std::mt19937 generator(1);
  std::normal_distribution<double> normal(0.0, 3.0);
  std::vector<double> y(100000);
  for (double& value : y) value = normal(generator);
  double plain = 0.0;
  EXPECT_EQ(distributions.NoiseFromLaggedDifferences(y, 0, 100000, 2, 1e9, 1e9, plain), 1);
  EXPECT_NEAR(plain, 3.0, 0.05);
  double sigma, sigmaOfSquares, sigmaOfCubes, sigmaOfFourths;
  EXPECT_EQ(distributions.NoiseFromLaggedDifferencesMoments(
                y, 0, 100000, 2, 1e9, 1e9, sigma, sigmaOfSquares, sigmaOfCubes, sigmaOfFourths),
            1);
  // Exact equality: the first of the four estimates must match the plain method to the last bit.
  EXPECT_EQ(sigma, plain);
  EXPECT_NEAR(sigmaOfSquares, 3.0, 0.05);
  EXPECT_NEAR(sigmaOfCubes, 3.0, 0.05);
  EXPECT_NEAR(sigmaOfFourths, 3.0, 0.05);

  // A peak raises the first estimate only.
  for (int i = 500; i < 510; ++i) y[i] = 1e4;
  // Ordinary differences spread by 3 times the root of 2, about 4.24, so limits of 20 spare them
  // and drop the four pairs that straddle an edge of the peak. Those four, each near 1e4, would
  // add about 0.4 to the mean absolute difference.
  EXPECT_EQ(distributions.NoiseFromLaggedDifferences(y, 0, 100000, 2, 20.0, 20.0, sigma), 1);
  EXPECT_NEAR(sigma, 3.0, 0.05);

  // A point without a value takes its pairs with it.
  y[2000] = std::numeric_limits<double>::quiet_NaN();
  EXPECT_EQ(distributions.NoiseFromLaggedDifferences(y, 0, 100000, 2, 20.0, 20.0, sigma), 1);
  EXPECT_NEAR(sigma, 3.0, 0.05);

  // Pairs begin at the start: 1 and 2, 2 and 4.
  const std::vector<double> steps = {100.0, 1.0, 2.0, 4.0, 100.0};
  EXPECT_EQ(distributions.NoiseFromLaggedDifferences(steps, 1, 4, 1, 1e9, 1e9, sigma), 1);
  // The mean absolute difference is (1 + 2) / 2 = 1.5. For normal noise it is 2 / sqrt(pi) times
  // the standard deviation, hence the factor. The end index 4 is excluded, which keeps both 100
  // out.
  EXPECT_DOUBLE_EQ(sigma, 0.5 * std::sqrt(std::acos(-1.0)) * 1.5);

  struct Case {
    unsigned int start, end, lag;
  };
  // None of these ranges holds a pair. With 32-bit unsigned numbers, 5 - 4000000000 would wrap to
  // 294967301, so the lag has to be compared with the length before any subtraction.
  for (const Case& c : {Case{0, 5, 5}, Case{0, 5, 4000000000u}, Case{3, 2, 0}, Case{9, 20, 1}}) {
    EXPECT_EQ(
        distributions.NoiseFromLaggedDifferences(steps, c.start, c.end, c.lag, 1e9, 1e9, sigma),
        CQTXError::CDISTRIBUTIONS_ARRAY_TOSMALL);
    EXPECT_EQ(sigma, 0.0);
  }
}

TEST(Distributions, DescribesBothSignsOfASignal) {
  double meanAbs, meanPositive, meanNegative, stdDev, rmsPositive, rmsNegative;
  double quantileSum, quantilePositive, quantileNegative;
  const auto split = [&](const std::vector<double>& y, unsigned int start, unsigned int end) {
    CDistributions().SignSplitStatistics(y, start, end, meanAbs, meanPositive, meanNegative, stdDev,
                                         rmsPositive, rmsNegative, quantileSum, quantilePositive,
                                         quantileNegative);
  };
  std::vector<double> y = {1e6};
  for (int i = 1; i <= 40; ++i) y.push_back(i);
  y.insert(y.end(), {-3.0, 0.0});
  // The start skips 1e6 and the end is cut back to the data, which leaves 42 values.
  split(y, 1, 100);
  EXPECT_DOUBLE_EQ(meanAbs, 823.0 / 42.0);
  EXPECT_DOUBLE_EQ(meanPositive, 20.5);
  // The 0 counts with the negative values, and the mean is given as a size: (3 + 0) / 2. The two
  // root mean squares below divide by all 42 values instead of those of their own sign.
  EXPECT_DOUBLE_EQ(meanNegative, 1.5);
  EXPECT_DOUBLE_EQ(rmsNegative, std::sqrt(9.0 / 42.0));
  EXPECT_DOUBLE_EQ(rmsPositive, std::sqrt(22140.0 / 42.0));
  EXPECT_NEAR(stdDev, std::sqrt(22149.0 / 42.0 - std::pow(817.0 / 42.0, 2)), 1e-12);
  EXPECT_EQ(quantilePositive, 38.0);
  EXPECT_EQ(quantileNegative, 3.0);
  EXPECT_EQ(quantileSum, 41.0);

  split({}, 0, 0);
  EXPECT_EQ(meanAbs, 0.0);
  EXPECT_EQ(quantileSum, 0.0);
}

TEST(Distributions, EndsWithValuesThatAreNotFinite) {
  const std::vector<double> x = {1.0, kNaN, 3.0, HUGE_VAL};
  double a, b, c;
  EXPECT_EQ(CDistributions().DoQuadraticRegression(x, x, &a, &b, &c),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);
  // Has no expectation, since returning at all is what is tested: comparisons with NaN are false,
  // and a search that waits for one to hold might run on.
  CDistributions().PeakMomentsAboveHalfMaximum(x.data(), 0, 3, a, b, c);
}

TEST(Distributions, MomentsOfValuesWithoutAVarianceAreNotFinite) {
  // NaN spreads through the sums, infinity less infinity is NaN, and 1e200 is finite but its
  // square overflows. The variance must show this and not pass for a usable number.
  for (const double value : {std::nan(""), HUGE_VAL, 1e200}) {
    double mean, absDev, stdDev, variance;
    CDistributions().Moment({1.0, value, 3.0}, 3, &mean, &absDev, &stdDev, &variance);
    EXPECT_FALSE(std::isfinite(variance)) << value;
  }
}

}  // namespace
}  // namespace ZELM::QTX
