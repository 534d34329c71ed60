/*
 * Checks each hypothesis test against something reached by another route: published values, a
 * formula written out by hand, an enumeration of arrangements, or a second test that must agree. A
 * case calls the static test function with a status and a result object, then compares the
 * returned p-value, the status and the fields of the result. The samples at namespace scope are
 * constant and shared between cases, so a changed value shifts the expected numbers wherever that
 * sample is used. Later cases feed in unusable data and expect a particular status beside a
 * p-value of 1, which also pins down the order in which the checks are made.
 */
#include "qtx/numerics/statistics/StatisticalTests.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "qtx/numerics/statistics/Random.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/StatisticalTestParameters.h"
#include "qtx/numerics/statistics/internal/RankSum.h"

namespace ZELM::QTX {
namespace {

using Tests = CStatisticalTests;
using Status = CQTXError::ERRORCODES;
using Sample = std::vector<double>;

constexpr Status kOK = CQTXError::QTX_OK;
constexpr Status kLevel = CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL;
constexpr Status kSize = CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE;
constexpr Status kConstant = CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE;
constexpr Status kDomain = CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN;
constexpr double kInfinity = CStatisticalFunctions::kInfinity;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// Takes the sample by value, so the shared constants passed in stay as they are.
Sample Shifted(Sample x, double shift) {
  for (double& value : x) value += shift;
  return x;
}

// Additional hours of sleep with two drugs, published by Student in 1908.
const Sample kSleep1 = {0.7, -1.6, -0.2, -1.2, -0.1, 3.4, 3.7, 0.8, 0.0, 2.0};
// Pairs are matched by index, so the order of both lists matters to the paired cases. The means
// are 0.75 and 2.33, a mean difference of -1.58, which is the middle of the two-sided intervals
// below.
const Sample kSleep2 = {1.9, 0.8, 1.1, 0.1, -0.1, 4.4, 5.5, 1.6, 4.6, 3.4};

TEST(StatisticalTests, TTestReproducesStudentsSleepData) {
  const struct {
    Tests::T_TEST_METHOD method;
    bool paired, equalVariances;
    double t, p, lower, upper;
  } cases[] = {
      {Tests::TWO_SIDED, false, false, -1.8608, 0.07939, -3.3654832, 0.2054832},
      {Tests::TWO_SIDED, false, true, -1.8608, 0.07919, -3.363874, 0.203874},
      {Tests::TWO_SIDED, true, false, -4.0621, 0.002833, -2.4598858, -0.7001142},
      {Tests::LESS, true, false, -4.0621, 0.001416, -kInfinity, -0.8669947},
      {Tests::GREATER, true, false, -4.0621, 0.998584, -2.2930053, kInfinity},
  };
  // The p-value is compared relative to its size, as 0.0014 and 0.998 need different absolute
  // tolerances. The statistic is tabulated to four decimals, hence the 5e-5.
  for (const auto& c : cases) {
    Status status;
    CTTestResult result;
    const double p = Tests::t_test(status, result, kSleep1, kSleep2, c.method, 0.95, 0.0, c.paired,
                                   c.equalVariances);
    EXPECT_EQ(status, kOK);
    EXPECT_EQ(result.Get_PValue(), p);
    EXPECT_NEAR(p, c.p, 1e-3 * c.p);
    EXPECT_NEAR(result.Get_TestStatistic(), c.t, 5e-5);
    // LESS leaves the lower bound at minus infinity and GREATER the upper one at infinity. The
    // difference of two equal infinities is NaN, so the open side is left out of the comparison by
    // tolerance.
    if (c.method != Tests::LESS) {
      EXPECT_NEAR(result.Get_ConfInt1(), c.lower, 1e-6);
    }
    if (c.method != Tests::GREATER) {
      EXPECT_NEAR(result.Get_ConfInt2(), c.upper, 1e-6);
    }
    if (!c.paired) {
      EXPECT_DOUBLE_EQ(result.Get_Average2(), 2.33);
    }
  }
  Status status;
  CTTestResult one, two;
  // Testing one sample against a mean of 0.5 must equal the paired test against ten values of 0.5.
  // The p-values agree, but the first interval is about the mean (0.75) and the second about the
  // mean difference (0.25), so their bounds lie 0.5 apart.
  Tests::t_test(status, one, kSleep1, Tests::TWO_SIDED, 0.9, 0.5);
  Tests::t_test(status, two, kSleep1, Sample(10, 0.5), Tests::TWO_SIDED, 0.9, 0.0, true, false);
  EXPECT_DOUBLE_EQ(one.Get_PValue(), two.Get_PValue());
  EXPECT_DOUBLE_EQ(one.Get_ConfInt1(), two.Get_ConfInt1() + 0.5);
}

// For two groups F is the square of t and the p-values coincide, with pooled variances as well as
// after Welch. The sign of t is lost in F, so the t-test has to be two-sided.
TEST(StatisticalTests, AnalysisOfVarianceOfTwoGroupsIsATTest) {
  for (const bool equalVariances : {false, true}) {
    Status status;
    CTestResult f;
    CTTestResult t;
    const std::vector<const Sample*> groups = {&kSleep1, &kSleep2};
    Tests::anova_test(status, f, groups, equalVariances);
    EXPECT_EQ(status, kOK);
    Tests::t_test(status, t, kSleep1, kSleep2, Tests::TWO_SIDED, 0.95, 0.0, false, equalVariances);
    EXPECT_NEAR(f.Get_PValue(), t.Get_PValue(), 1e-13);
    EXPECT_NEAR(f.Get_TestStatistic(), std::pow(t.Get_TestStatistic(), 2), 1e-12);
  }
}

TEST(StatisticalTests, AnovaOfRatingsTakesAGroupThatDoesNotVary) {
  // A marker that one class lacks: F = (130 / 2) / (9.92 / 12) from the sums of squares.
  const Sample none = {0, 0, 0, 0, 0}, some = {5, 6, 7, 6, 5}, less = {4, 6, 5, 5, 7};
  const std::vector<const Sample*> groups = {&none, &some, &less};
  Status status;
  CTestResult result;
  // The public test refuses the constant group. The internal function called next gets the same
  // data and differs in its last argument, which admits such a group.
  EXPECT_EQ(Tests::anova_test(status, result, groups, true), 1.0);
  EXPECT_EQ(status, kConstant);
  internal::AnalyseVariance(status, result, groups, true, true);
  EXPECT_EQ(status, kOK);
  // The means 0, 5.8 and 5.4 give a sum of squares of 104.93 between the groups on 2 degrees of
  // freedom and 8 within them on 12, so F = 52.47 / 0.667 = 78.7.
  EXPECT_NEAR(result.Get_TestStatistic(), 78.7, 0.05);
  EXPECT_NEAR(result.Get_PValue(), 1.3e-7, 5e-9);

  // After Welch, as with a group that hardly varies.
  EXPECT_EQ(Tests::anova_test(status, result, groups, false), 1.0);
  EXPECT_EQ(status, kConstant);
  internal::AnalyseVariance(status, result, groups, false, true);
  EXPECT_EQ(status, kOK);
  CTestResult nearly;
  // The variance of this group is 2e-10 / 4 = 5e-11. Welch weighs a group by its size over its
  // variance, here 1e11, so the result is practically the limit that a variance of zero has to
  // reach.
  const Sample few = {0, 1e-5, 0, 0, -1e-5};
  Tests::anova_test(status, nearly, std::vector<const Sample*>{&few, &some, &less}, false);
  EXPECT_NEAR(result.Get_TestStatistic(), nearly.Get_TestStatistic(), 1e-5);
  EXPECT_NEAR(result.Get_PValue(), nearly.Get_PValue(), 1e-5 * nearly.Get_PValue());
}

// The p-value by trying all ways to deal out the values to two groups.
double PValueByEnumeration(const Sample& x, const Sample& y, Tests::T_TEST_METHOD method) {
  Sample all = x;
  all.insert(all.end(), y.begin(), y.end());
  // Marks which of the pooled values belong to x. With the true entries first this is the last
  // arrangement in lexicographic order, so stepping back with prev_permutation visits each choice
  // once. For 10 and 5 values that makes 3003 arrangements.
  std::vector<bool> isX(all.size(), false);
  std::fill_n(isX.begin(), x.size(), true);
  // Counts the pairs in which a value of x exceeds one of y, under the current marks. A tie adds
  // nothing here, whereas the tested function counts it as one half, so the two agree on data
  // without ties.
  const auto statistic = [&] {
    double exceeding = 0.0;
    for (std::size_t i = 0; i < all.size(); ++i) {
      for (std::size_t j = 0; j < all.size(); ++j)
        exceeding += isX[i] && !isX[j] && all[i] > all[j];
    }
    return exceeding;
  };
  // Must be taken before the loop, because the lambda reads the marks by reference and the loop
  // rearranges them.
  const double found = statistic();
  double count = 0.0, asLow = 0.0, asHigh = 0.0;
  do {
    ++count;
    // The observed arrangement is itself among those counted, so neither tail can be empty.
    asLow += statistic() <= found;
    asHigh += statistic() >= found;
  } while (std::prev_permutation(isX.begin(), isX.end()));
  if (method == Tests::LESS) return asLow / count;
  if (method == Tests::GREATER) return asHigh / count;
  // Both tails include the observed count, so twice the smaller one can exceed 1 and is capped.
  return std::min(2.0 * std::min(asLow, asHigh) / count, 1.0);
}

// Permeability constants of the human chorioamnion, from Hollander and Wolfe.
const Sample kAtTerm = {0.80, 0.83, 1.89, 1.04, 1.45, 1.38, 1.91, 1.64, 0.73, 1.46};
// No value occurs twice within or across the two samples. A tie would turn the test to the normal
// approximation, and the enumeration would no longer match it.
const Sample kEarlier = {1.15, 0.88, 0.90, 0.74, 1.21};

TEST(StatisticalTests, WilcoxonIsExactForSmallSamples) {
  for (const auto method : {Tests::TWO_SIDED, Tests::LESS, Tests::GREATER}) {
    Status status;
    CWilcoxonTestResult result;
    // The exact flag is false, yet the exact distribution is expected, since both samples are
    // below 50 values and free of ties.
    const double p = Tests::wilcoxon_test(status, result, kAtTerm, kEarlier, method, 0.95, 0.0,
                                          false, false, true, true);
    EXPECT_EQ(status, kOK);
    EXPECT_NEAR(p, PValueByEnumeration(kAtTerm, kEarlier, method), 1e-14);
    // Of the 50 pairs 35 have the larger value in kAtTerm: 9 against 0.74, 7 each against 0.88 and
    // 0.90, 6 each against 1.15 and 1.21.
    EXPECT_EQ(result.Get_TestStatistic(), 35.0);
    // The estimate is the median of the 50 pairwise differences. The middle two are 1.04 - 0.74 =
    // 0.30 and 1.46 - 1.15 = 0.31.
    EXPECT_NEAR(result.Get_Estimate(), 0.305, 1e-12);
    EXPECT_EQ(result.Get_ConfInt1() == -kInfinity, method == Tests::LESS);
    EXPECT_EQ(result.Get_ConfInt2() == kInfinity, method == Tests::GREATER);
    if (method == Tests::TWO_SIDED) {
      // Shifted to an end of its interval, the sample is just not rejected.
      for (const double bound : {result.Get_ConfInt1() + 1e-9, result.Get_ConfInt2() - 1e-9}) {
        EXPECT_GT(PValueByEnumeration(Shifted(kAtTerm, -bound), kEarlier, method), 0.05);
      }
      // At a bound the p-value jumps, because a pair of values changes its order there. Stepping
      // 1e-9 to either side avoids the tie at the bound itself, and just outside the shift is
      // rejected at 5%.
      for (const double bound : {result.Get_ConfInt1() - 1e-9, result.Get_ConfInt2() + 1e-9}) {
        EXPECT_LE(PValueByEnumeration(Shifted(kAtTerm, -bound), kEarlier, method), 0.05);
      }
    }
  }
}

TEST(StatisticalTests, WilcoxonOfTiesAndOfLargeSamplesIsNormal) {
  Status status;
  CWilcoxonTestResult result;
  // W = 1/2 where 3 is expected, 1/2 for continuity, sigma² = 6/12 (6 - 6/20) = 2.85
  const double p = Tests::wilcoxon_test(status, result, {1, 2, 4}, {4, 5}, Tests::TWO_SIDED, 0.95,
                                        0.0, false, true, true, false);
  // The pair of equal 4s counts one half and no other x exceeds a y. The tie also rules out the
  // exact distribution, although it is asked for.
  EXPECT_EQ(result.Get_TestStatistic(), 0.5);
  // The two-sided p-value of a normal z is erfc(|z| / sqrt(2)). Here |0.5 - 3| less the correction
  // of 0.5 leaves 2, which gives about 0.236.
  EXPECT_NEAR(p, std::erfc(2.0 / std::sqrt(2.85) / std::sqrt(2.0)), 1e-14);

  CRandom random(5);
  Sample x(600), y(600);
  for (double& value : x) value = random.Rand();
  for (double& value : y) value = random.Rand() + 0.1;
  Tests::wilcoxon_test(status, result, x, y, Tests::TWO_SIDED, 0.95, 0.0, false, true, true, true);
  EXPECT_EQ(status, kOK);
  EXPECT_LT(result.Get_PValue(), 1e-3);
  EXPECT_GT(result.Get_PValue(), 0.0);
  // The shift is that of x against y, so raising y by 0.1 makes it negative.
  EXPECT_NEAR(result.Get_Estimate(), -0.1, 0.04);
  EXPECT_LT(result.Get_ConfInt1(), result.Get_Estimate());
  EXPECT_GT(result.Get_ConfInt2(), result.Get_Estimate());

  // The exact interval and the one by search agree where both are at hand.
  x.resize(200);
  y.resize(200);
  CWilcoxonTestResult exact;
  Tests::wilcoxon_test(status, exact, x, y, Tests::TWO_SIDED, 0.95, 0.0, false, true, true, true);
  // Differs from the call before in the exact flag alone. With 200 values a side the samples are
  // past the size below which the exact distribution is taken unasked, so the flag decides.
  Tests::wilcoxon_test(status, result, x, y, Tests::TWO_SIDED, 0.95, 0.0, false, false, true, true);
  EXPECT_NEAR(exact.Get_PValue(), result.Get_PValue(), 1e-3);
  EXPECT_NEAR(exact.Get_Estimate(), result.Get_Estimate(), 1e-3);
  EXPECT_NEAR(exact.Get_ConfInt1(), result.Get_ConfInt1(), 1e-3);
  EXPECT_NEAR(exact.Get_ConfInt2(), result.Get_ConfInt2(), 1e-3);

  // Taking 1 from both 2s leaves three equal values, whose rank variance is 2/12 (4 - 24/6) = 0.
  // The answer is then minus the second argument instead of a division by zero.
  EXPECT_EQ(CWDiff(Tests::TWO_SIDED, 1.5, {2, 2}, {1}, true)(1.0), -1.5);  // all tied

  // The enumeration has int as its fixed underlying type, so the cast to a value without a name is
  // well defined. The statistic is still computed, while the upper bound reads 0 although the same
  // object held an interval before.
  const auto unknown = static_cast<Tests::T_TEST_METHOD>(3);
  EXPECT_EQ(Tests::wilcoxon_test(status, result, kAtTerm, kEarlier, unknown, 0.95, 0.0, false, true,
                                 true, true),
            1.0);
  EXPECT_EQ(result.Get_TestStatistic(), 35.0);
  EXPECT_EQ(result.Get_ConfInt2(), 0.0);
}

TEST(StatisticalTests, AndersonDarlingTellsNormalSamplesFromOthers) {
  Sample normal(100), exponential(100);
  for (int i = 0; i < 100; ++i) {
    // Quantiles at evenly spaced probabilities make an ideal normal sample without random numbers.
    // The next line does the same for the exponential distribution, in descending order, so the
    // result must not depend on the order of the input.
    normal[i] = CStatistics().QuantileNormalDistribution((i + 0.5) / 100.0, false);
    exponential[i] = -std::log((i + 0.5) / 100.0);
  }
  Sample withOutlier = normal;
  // One huge value in the middle inflates the standard deviation until the other 99 values
  // practically coincide. The p-value becomes tiny but must stay a positive number.
  withOutlier[50] = 1e6;
  Status status;
  CTestResult result;
  EXPECT_GT(Tests::anderson_darling_test(status, result, normal), 0.99);
  EXPECT_LT(Tests::anderson_darling_test(status, result, exponential), 1e-6);
  EXPECT_NEAR(Tests::anderson_darling_test(status, result, withOutlier), 3.7e-24, 1e-25);
  EXPECT_EQ(status, kOK);

  // The definition, with the distribution function written out.
  const Sample x = {148, 154, 158, 160, 161, 162, 166, 170, 182, 195, 236};
  double mean, sd, sum = 0.0;
  CStatistics().AverageAndStdDev(x, mean, sd);
  const auto phi = [&](double value) {
    return 0.5 * std::erfc((mean - value) / sd / std::sqrt(2));
  };
  // The sum pairs the i-th smallest value with the i-th largest, so x must be ascending. For i = 1
  // these are 148 and 236, with weight 1, and for i = 11 they have changed places, with weight 21.
  for (int i = 1; i <= 11; ++i) {
    sum += (2 * i - 1) * (std::log(phi(x[i - 1])) + std::log(1 - phi(x[11 - i])));
  }
  Tests::anderson_darling_test(status, result, x);
  // The reported statistic is the plain one, without a factor for the small sample.
  EXPECT_NEAR(result.Get_TestStatistic(), -11.0 - sum / 11.0, 1e-12);
  EXPECT_NEAR(result.Get_PValue(), 0.0104, 5e-4);
}

TEST(StatisticalTests, KruskalWallisFindsNoDifferenceInMucociliaryEfficiency) {
  const Sample normal = {2.9, 3.0, 2.5, 2.6, 3.2};
  const Sample obstructed = {3.8, 2.7, 4.0, 2.4};
  const Sample asbestosis = {2.8, 3.4, 3.7, 2.2, 2.0};
  const std::vector<const Sample*> groups = {&normal, &obstructed, &asbestosis};
  Status status;
  CTestResult result;
  Tests::kruskal_wallis_test(status, result, groups);
  EXPECT_EQ(status, kOK);
  // The rank sums are 36, 36 and 33, so H = 12 / (14 * 15) * (36²/5 + 36²/4 + 33²/5) - 3 * 15 =
  // 0.7714. For three groups the chi-squared tail is exp(-H / 2) = 0.68.
  EXPECT_NEAR(result.Get_TestStatistic(), 0.77143, 1e-5);
  EXPECT_NEAR(result.Get_PValue(), 0.68, 1e-3);
}

// Lightness and quality of canned tuna, from Hollander and Wolfe.
const Sample kLightness = {44.4, 45.9, 41.9, 53.3, 44.7, 44.1, 50.7, 45.2, 60.1};
// Belongs to kLightness by index. Neither list repeats a value, which keeps Kendall's test exact.
const Sample kQuality = {2.6, 3.1, 2.5, 5.0, 3.6, 4.0, 5.2, 2.8, 3.8};

TEST(StatisticalTests, CorrelationsReproduceThoseOfTunaQuality) {
  Status status;
  CKendallsTauCorrTestResult kendall;
  Tests::kendall_correlation_test(status, kendall, kLightness, kQuality, 0.95, Tests::GREATER,
                                  false);
  EXPECT_EQ(status, kOK);
  // The statistic is the number of concordant pairs. Of the 36 pairs 26 agree and 10 do not, so
  // tau = (26 - 10) / 36 = 0.444.
  EXPECT_EQ(kendall.Get_TestStatistic(), 26.0);
  EXPECT_NEAR(kendall.Get_KendallsTau(), 0.4444444, 1e-7);
  EXPECT_NEAR(kendall.Get_PValue(), 0.05972, 5e-6);

  CPearsonCorrTestResult pearson;
  Tests::pearson_correlation_test(status, pearson, kLightness, kQuality, 0.95, Tests::TWO_SIDED);
  EXPECT_EQ(status, kOK);
  EXPECT_NEAR(pearson.Get_TestStatistic(), 1.8411, 5e-5);
  EXPECT_NEAR(pearson.Get_Correlation(), 0.5711816, 5e-8);
  EXPECT_NEAR(pearson.Get_PValue(), 0.1082, 5e-5);
  // The interval is symmetric on the scale of atanh: 0.649 ± 1.96 / sqrt(9 - 3), carried back by
  // tanh.
  EXPECT_NEAR(pearson.Get_ConfInt1(), -0.1497426, 5e-8);
  EXPECT_NEAR(pearson.Get_ConfInt2(), 0.8955795, 5e-8);
  EXPECT_EQ(pearson.Get_DegreesOfFreedom(), 7.0);

  // A level of 1.5 spoils the interval alone: the p-value is as before, and the bound that the
  // reused object held is back at 0.
  Tests::pearson_correlation_test(status, pearson, kLightness, kQuality, 1.5, Tests::TWO_SIDED);
  EXPECT_EQ(status, kDomain);
  EXPECT_NEAR(pearson.Get_PValue(), 0.1082, 5e-5);
  EXPECT_EQ(pearson.Get_ConfInt2(), 0.0);
}

TEST(StatisticalTests, PerfectCorrelationKeepsItsInterval) {
  Status status;
  CPearsonCorrTestResult result;
  const Sample x = {0.1, 0.2, 0.3, 0.7, 1.1, 1.3};
  // These slopes bring rounding errors into y, so the computed correlation may miss ±1 by a hair.
  // At exactly ±1 atanh is infinite, and beyond it is NaN, which would fail the comparisons of the
  // bounds.
  for (const double slope : {-0.3, 0.1, 3.0}) {
    Sample y = x;
    for (double& value : y) value *= slope;
    Tests::pearson_correlation_test(status, result, x, y, 0.95, Tests::TWO_SIDED);
    const double sign = std::copysign(1.0, slope);
    EXPECT_NEAR(result.Get_Correlation(), sign, 1e-15);
    EXPECT_NEAR(result.Get_ConfInt1(), sign, 1e-6);
    EXPECT_NEAR(result.Get_ConfInt2(), sign, 1e-6);
    EXPECT_LT(result.Get_PValue(), 1e-12);
  }
}

TEST(StatisticalTests, KendallOfOrderedPairsIsOneArrangementOfAll) {
  Sample rising(25), falling(25);
  // One assignment fills both: rising holds i at index i, and falling holds the same values in
  // reverse.
  for (int i = 0; i < 25; ++i) falling[24 - i] = rising[i] = i;
  Status status;
  CKendallsTauCorrTestResult result;
  // The gamma function of 26 is 25!, so p is about 6.4e-26. The tolerance is relative to p, as an
  // absolute 1e-13 would accept even zero.
  const double p = 1.0 / std::tgamma(26.0);
  EXPECT_NEAR(
      Tests::kendall_correlation_test(status, result, rising, rising, 0.95, Tests::GREATER, false),
      p, 1e-13 * p);
  EXPECT_NEAR(
      Tests::kendall_correlation_test(status, result, rising, falling, 0.95, Tests::LESS, false), p,
      1e-13 * p);
}

TEST(StatisticalTests, KendallOfManyPairsIsNormal) {
  Sample x(400), y(400);
  for (int i = 0; i < 400; ++i) {
    x[i] = i;
    // 401 is prime, so the 400 remainders differ and y has no ties. Ties would change the variance
    // used below.
    y[i] = i * 167 % 401;
  }
  Status status;
  CKendallsTauCorrTestResult result;
  const double p =
      Tests::kendall_correlation_test(status, result, x, y, 0.95, Tests::TWO_SIDED, true);
  // Without ties the variance of tau is 2 (2n + 5) / (9n (n - 1)), and 2 * 805 = 1610 for n = 400.
  // The expected p-value has no correction for continuity, although exact was asked for.
  const double sigma = std::sqrt(1610.0 / (9.0 * 400.0 * 399.0));
  EXPECT_NEAR(p, std::erfc(std::abs(result.Get_KendallsTau()) / sigma / std::sqrt(2.0)), 1e-13);
  EXPECT_EQ(status, kOK);
}

TEST(StatisticalTests, KendallOfYesAndNoIsThatOfATable) {
  // Of 60 pairs 20 are (1, 1), 10 each (1, 0) and (0, 1). The number of the first kind is
  // hypergeometric when the two features have nothing to do with each other.
  Sample x, y;
  for (int i = 0; i < 60; ++i) {
    x.push_back(i < 30);
    y.push_back(i < 20 || i >= 50);
  }
  // Concordant less discordant pairs are 20 * 20 - 10 * 10 = 300 = 60 * (20 - 15). Kendall's score
  // is thus the excess of the first cell times 60, and both ways lead to the same z of about 2.56.
  const double both = 20.0, expected = 30.0 * 30.0 / 60.0;
  const double variance = 30.0 * 30.0 * 30.0 * 30.0 / (60.0 * 60.0 * 59.0);
  Status status;
  CKendallsTauCorrTestResult result;
  const double p =
      Tests::kendall_correlation_test(status, result, x, y, 0.95, Tests::TWO_SIDED, false);
  EXPECT_EQ(status, kOK);
  EXPECT_NEAR(p, std::erfc((both - expected) / std::sqrt(2.0 * variance)), 1e-12);
}

TEST(StatisticalTests, RefusedDataKeepThePValueOfOne) {
  const Sample none, one = {1}, two = {1, 2}, three = {1, 2, 3}, flat = {2, 2, 2},
                     bad = {1, kNaN, 3};
  // Checks that the returned and the stored p-value are both 1 and hands back the status, so that
  // each case below fits on a line.
  const auto t = [](const Sample& x, const Sample& y, double level, bool paired) {
    Status status;
    CTTestResult result;
    EXPECT_EQ(Tests::t_test(status, result, x, y, Tests::LESS, level, 0, paired, false), 1.0);
    EXPECT_EQ(result.Get_PValue(), 1.0);
    return status;
  };
  // Empty samples are also too small, so this shows that the level is checked first.
  EXPECT_EQ(t(none, none, 1.2, true), kLevel);
  // With paired set, an empty y is an error of size. Unpaired, it selects the test of one sample,
  // as in the case of flat and none below.
  EXPECT_EQ(t(three, none, 0.95, true), kSize);
  EXPECT_EQ(t(three, two, 0.95, true), kSize);
  EXPECT_EQ(t(three, one, 0.95, false), kSize);
  // All differences are 0. The level of 0 passes as a probability, or the status would be another.
  EXPECT_EQ(t(three, three, 0.0, true), kConstant);
  EXPECT_EQ(t(flat, none, 0.95, false), kConstant);
  // The mean of three times 0.1 is not exactly 0.1 in binary, so a tiny variance can arise from
  // rounding. It must still count as constant, even though the two means differ.
  EXPECT_EQ(t({0.1, 0.1, 0.1}, {0.7, 0.7, 0.7}, 0.95, false), kConstant);
  // The values are finite, but their squares exceed the range of a double, about 1.8e308.
  EXPECT_EQ(t({1e200, 2e200, 4e200}, three, 0.95, false), kDomain);
  EXPECT_EQ(t(bad, three, 0.95, false), kDomain);

  const auto wilcoxon = [](const Sample& x, const Sample& y, double level, bool paired) {
    Status status;
    CWilcoxonTestResult result;
    EXPECT_EQ(Tests::wilcoxon_test(status, result, x, y, Tests::TWO_SIDED, level, 0, paired, true,
                                   true, true),
              1.0);
    return status;
  };
  EXPECT_EQ(wilcoxon(two, two, 1.0, false), kLevel);
  // Unequal lengths are reported before the missing support for pairs. An empty x is an error of
  // size too, while an empty y means a single sample and is answered as not implemented.
  EXPECT_EQ(wilcoxon(two, three, 0.95, true), kSize);
  EXPECT_EQ(wilcoxon(none, two, 0.95, false), kSize);
  EXPECT_EQ(wilcoxon(two, none, 0.95, false), CQTXError::QTX_NO_IMPLEMENTATION);
  EXPECT_EQ(wilcoxon(two, two, 0.95, true), CQTXError::QTX_NO_IMPLEMENTATION);
  EXPECT_EQ(wilcoxon(flat, flat, 0.95, false), kConstant);
  EXPECT_EQ(wilcoxon(bad, two, 0.95, false), kDomain);

  const auto correlations = [](const Sample& x, const Sample& y) {
    Status pearson, kendall;
    CPearsonCorrTestResult r;
    CKendallsTauCorrTestResult tau;
    EXPECT_EQ(Tests::kendall_correlation_test(kendall, tau, x, y, 0.95, Tests::LESS, true), 1.0);
    EXPECT_EQ(Tests::pearson_correlation_test(pearson, r, x, y, 0.95, Tests::TWO_SIDED), 1.0);
    // Kendall's status comes first in the pair.
    return std::pair(kendall, pearson);
  };
  EXPECT_EQ(correlations(three, two), std::pair(kSize, kSize));
  EXPECT_EQ(correlations(one, one), std::pair(kSize, kSize));
  EXPECT_EQ(correlations(three, flat), std::pair(kConstant, kConstant));
  EXPECT_EQ(correlations(three, bad), std::pair(kDomain, kDomain));

  const auto groups = [](const std::vector<const Sample*>& data) {
    Status anova, kruskal;
    CTestResult result;
    EXPECT_EQ(Tests::anova_test(anova, result, data, true), 1.0);
    EXPECT_EQ(Tests::kruskal_wallis_test(kruskal, result, data), 1.0);
    return std::pair(anova, kruskal);
  };
  EXPECT_EQ(groups({&three}), std::pair(kSize, kSize));
  // A null pointer among the groups is answered with a status, like an empty group.
  EXPECT_EQ(groups({&three, nullptr}), std::pair(kSize, kSize));
  EXPECT_EQ(groups({&three, &none}), std::pair(kSize, kSize));
  EXPECT_EQ(groups({&flat, &flat}), std::pair(kConstant, kConstant));
  EXPECT_EQ(groups({&three, &bad}), std::pair(kDomain, kDomain));

  Status status;
  CTestResult result;
  // Parentheses give seven zeros, where braces would give the single value 7. These are constant
  // as well, so the size is checked before the variance.
  EXPECT_EQ(Tests::anderson_darling_test(status, result, Sample(7)), 1.0);
  EXPECT_EQ(status, kSize);
  EXPECT_EQ(Tests::anderson_darling_test(status, result, Sample(8)), 1.0);
  EXPECT_EQ(status, kConstant);
}

TEST(StatisticalTests, ParametersNameTheirTest) {
  EXPECT_EQ(CStatisticalTestParameters().GetTestType(), Tests::NOT_SET);
  EXPECT_EQ(CStatisticalTestParametersAnova().GetTestType(), Tests::ANOVA);
  CStatisticalTestParametersWilcoxon wilcoxon;
  EXPECT_EQ(wilcoxon.GetTestType(), Tests::WILCOXON);
  EXPECT_TRUE(wilcoxon.GetExact() && wilcoxon.GetCorrect() && wilcoxon.GetConfidenceIntervals());
  EXPECT_EQ(wilcoxon.GetConfidenceLevel(), 0.95);
  EXPECT_FALSE(CStatisticalTestParametersKendall().GetExact());
}

TEST(StatisticalTests, TheShiftOfTiedSamplesIgnoresHypothesisAndUnit) {
  // The search for the shift must use a tolerance that follows the scale of the data. One fit for
  // values around 10 would swamp a shift of 1e-6.
  for (const double unit : {1.0, 1e-7}) {
    std::vector<double> x = {11, 12, 12, 14, 15, 17, 18, 20}, y = {1, 2, 3, 3, 5, 6, 8, 9};
    for (std::size_t i = 0; i < x.size(); ++i) x[i] *= unit, y[i] *= unit;
    CQTXError::ERRORCODES status;
    CWilcoxonTestResult result;
    // The repeated 12 and 3 force the normal approximation. The hypothesis is the shift of 10
    // units itself, and the estimate must still come out as the full shift, not as the remainder
    // after subtracting it.
    CStatisticalTests::wilcoxon_test(status, result, x, y, CStatisticalTests::TWO_SIDED, 0.95,
                                     10.0 * unit, false, false, true, true);
    EXPECT_NEAR(result.Get_Estimate() / unit, 10.0, 0.01);  // as in R
  }
}

TEST(StatisticalTests, RefuseInfiniteAndConstantSamples) {
  constexpr auto kTwoSided = CStatisticalTests::TWO_SIDED;
  const std::vector<double> good = {1, 2, 4}, infinite = {1, HUGE_VAL, 3};
  CQTXError::ERRORCODES status;
  CWilcoxonTestResult ranks;
  // Ranks could place an infinite value, but the test refuses it all the same.
  CStatisticalTests::wilcoxon_test(status, ranks, infinite, good, kTwoSided, 0.95, 0.0, false, true,
                                   true, true);
  EXPECT_EQ(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  CTTestResult t;
  // The sample is fine here; the hypothetical mean is what is infinite.
  CStatisticalTests::t_test(status, t, good, kTwoSided, 0.95, HUGE_VAL);
  EXPECT_EQ(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  CPearsonCorrTestResult pearson;
  CStatisticalTests::pearson_correlation_test(status, pearson, good, {2, 2, 2}, 0.95, kTwoSided);
  EXPECT_EQ(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
}

}  // namespace
}  // namespace ZELM::QTX
