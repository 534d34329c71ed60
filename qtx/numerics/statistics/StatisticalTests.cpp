/*
 * Computes p-values, test statistics and, for some tests, confidence intervals from samples of
 * numbers. The public tests first reset the result and the status, then refuse unusable sizes or
 * values, form their statistic, turn it into tail probabilities with CStatisticalFunctions, store
 * everything in the result and return the p-value. A refusal goes through Refuse, which sets the
 * code and yields 1. The small helpers at the top are shared: PValue picks the tail for the
 * alternative, and ConfidenceInterval is used by the t and Pearson tests. The rank-based tests
 * choose between an exact distribution and an approximation.
 */
#include "qtx/numerics/statistics/StatisticalTests.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/BrentSolver.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/internal/RankSum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Functions = CStatisticalFunctions;
using Status = CQTXError::ERRORCODES;
using Sample = std::vector<double>;

constexpr double kInfinity = Functions::kInfinity;
constexpr unsigned int kSmallSample = 50;  // below it, rank tests are exact unasked

// The p-value of a test that cannot be made.
double Refuse(Status& status, Status code) {
  status = code;
  return 1.0;
}

// From the probabilities of a statistic as low, and as high, as the one found.
double PValue(CStatisticalTests::T_TEST_METHOD method, double lowerTail, double upperTail) {
  if (method == CStatisticalTests::LESS) return lowerTail;
  if (method == CStatisticalTests::GREATER) return upperTail;
  // A discrete statistic counts the value found in both tails, so the doubled smaller tail can
  // exceed 1: tails of 0.6 and 0.55 would give 1.1. A method number other than LESS or GREATER
  // also ends up here.
  return std::min(2.0 * std::min(lowerTail, upperTail), 1.0);
}

// Both tails are computed on their own. Taking the upper one as 1 minus the lower would lose it
// for large z: at 10 it is 7.6e-24, while the lower tail rounds to 1.
double NormalPValue(Status& status, CStatisticalTests::T_TEST_METHOD method, double z) {
  return PValue(method, Functions::CumulativeNormalDistribution(status, z, 0.0, 1.0, true, false),
                Functions::CumulativeNormalDistribution(status, z, 0.0, 1.0, false, false));
}

double TPValue(Status& status, CStatisticalTests::T_TEST_METHOD method, double t, double df) {
  return PValue(method, Functions::CumulativeTDistribution(status, t, df, true, false),
                Functions::CumulativeTDistribution(status, t, df, false, false));
}

// Both ends start open, so code that fills in only one of them gets a one-sided interval.
struct Interval {
  double lower = -kInfinity;
  double upper = kInfinity;
};

// The interval around a standardised estimate, open on the side of the alternative. quantile(p) is
// that of the estimate's distribution.
template <class Quantile>
Interval ConfidenceInterval(CStatisticalTests::T_TEST_METHOD method, double estimate, double level,
                            Quantile&& quantile) {
  if (method == CStatisticalTests::LESS) return {-kInfinity, estimate + quantile(level)};
  if (method == CStatisticalTests::GREATER) return {estimate - quantile(level), kInfinity};
  // Half of the remaining probability goes to each side: a level of 0.95 asks for the quantile of
  // 0.975. Using the same q in both directions requires a distribution symmetric about 0, as the t
  // and the standard normal are.
  const double q = quantile(0.5 * (1.0 + level));
  return {estimate - q, estimate + q};
}

struct Moments {
  // The size is kept as a double so that terms such as n - 1.0 stay clear of unsigned arithmetic.
  // Mean and variance are filled in by the call.
  explicit Moments(const Sample& x) : n(x.size()) { CStatistics().Variance(x, mean, variance); }

  double n;
  double mean;
  double variance;
};

// The standard error of a mean or of a difference of means, with its degrees of freedom.
struct StandardError {
  double value;
  double df;
};

StandardError OfMean(const Moments& x) { return {std::sqrt(x.variance / x.n), x.n - 1.0}; }

StandardError OfDifference(const Moments& x, const Moments& y, bool equalVariances) {
  if (equalVariances) {
    // Each variance counts by its degrees of freedom. Sizes 10 and 20 with variances 4 and 9 give
    // (9 * 4 + 19 * 9) / 28 = 7.39.
    const double df = x.n + y.n - 2.0;
    const double pooled = ((x.n - 1.0) * x.variance + (y.n - 1.0) * y.variance) / df;
    return {std::sqrt(pooled * (1.0 / x.n + 1.0 / y.n)), df};
  }
  // Welch
  const double squareX = x.variance / x.n;
  const double squareY = y.variance / y.n;
  // Working with the share of x in the total keeps the squares below from overflowing. Equal
  // shares with 10 values each give 1 / (0.25 / 9 + 0.25 / 9) = 18 degrees of freedom. If both
  // variances are 0 the share is NaN; the error is then 0, and t_test refuses before it uses df.
  const double share = squareX / (squareX + squareY);
  const double df =
      1.0 / (share * share / (x.n - 1.0) + (1.0 - share) * (1.0 - share) / (y.n - 1.0));
  // In exact arithmetic df is never less than the smaller n - 1, and so at least 1. The maximum
  // catches a value that rounding leaves just below.
  return {std::sqrt(squareX + squareY), std::max(df, 1.0)};
}

// The rank-sum test gives other numbers no interval and no p-value of their own.
bool IsAlternative(CStatisticalTests::T_TEST_METHOD method) {
  // Depends on the order of the enumeration: LESS has to lie between these two, or it would not
  // count as an alternative.
  return CStatisticalTests::TWO_SIDED <= method && method <= CStatisticalTests::GREATER;
}

// The shift between the samples by Hodges and Lehmann: the median of all differences, and the
// differences that the quantiles of the rank sum point to.
void EstimateShift(Functions& functions, CWilcoxonTestResult& result, const Sample& x,
                   const Sample& y, CStatisticalTests::T_TEST_METHOD method, double alpha) {
  Sample differences;
  differences.reserve(x.size() * y.size());
  for (const double a : x) {
    for (const double b : y) differences.push_back(a - b);
  }
  // The median and both bounds are picked by position, so the differences must be in order.
  std::ranges::sort(differences);
  const std::size_t n = differences.size();
  // For an odd count both positions coincide, 2 and 2 for 5 differences; for an even one they are
  // the two in the middle, 2 and 3 for 6.
  result.Set_Estimate(0.5 * (differences[(n - 1) / 2] + differences[n / 2]));
  if (!IsAlternative(method)) return;

  // A status of its own keeps a code from the quantile out of the one that belongs to the p-value.
  auto status = CQTXError::QTX_OK;
  const double quantile =
      functions.QuantileWilcoxonDistribution(status, alpha, x.size(), y.size(), true, false);
  // Counts from 1, since the quantile can be 0. With two samples of 3 the lowest rank sum already
  // has probability 1/20 = 0.05; for an alpha of 0.025 the quantile is 0, and the interval then
  // runs from the smallest to the largest difference.
  const auto outside = SaturatingCast<std::size_t>(std::max(quantile, 1.0));
  Interval interval;
  // The bounds lie equally far from both ends: with outside = 3 they are the third smallest and
  // the third largest difference. The side of the alternative stays open, as in
  // ConfidenceInterval.
  if (method != CStatisticalTests::LESS) interval.lower = differences[outside - 1];
  if (method != CStatisticalTests::GREATER) interval.upper = differences[n - outside];
  result.Set_ConfInt(interval.lower, interval.upper);
}

// The same where the rank sum counts as normal: the shifts that bring it to the normal quantiles.
void EstimateShiftOfMany(CWilcoxonTestResult& result, const Sample& x, const Sample& y,
                         CStatisticalTests::T_TEST_METHOD method, double alpha, bool correct) {
  const auto [minX, maxX] = std::ranges::minmax(x);
  const auto [minY, maxY] = std::ranges::minmax(y);
  // At these two shifts the samples just stop overlapping, x entirely on one side of y. Moving the
  // shift between them takes the rank sum from one extreme to the other, so the search is confined
  // to this range.
  const double lowest = minX - maxY, highest = maxX - minY;
  // Scaled to the range for narrow data, and never coarser than 1e-4: a range of 0.01 is searched
  // to 1e-6.
  const double tolerance = 1e-4 * std::min(highest - lowest, 1.0);
  const auto shiftAt = [&](double z) {
    double shift;
    int error;
    CBrentSolver().FindRoot(lowest, highest, CWDiff(method, z, x, y, correct), tolerance, shift,
                            error);
    return shift;
  };
  // The estimate is the shift at which the standardised rank sum is 0, where neither sample lies
  // higher.
  result.Set_Estimate(shiftAt(0.0));
  if (!IsAlternative(method)) return;

  auto status = CQTXError::QTX_OK;
  const double z = Functions::QuantileNormalDistribution(status, alpha, 0.0, 1.0, false, false);
  // A larger shift lowers x and with it the rank sum, so the positive z belongs to the lower bound
  // and the negative one to the upper.
  result.Set_ConfInt(method == CStatisticalTests::LESS ? -kInfinity : shiftAt(z),
                     method == CStatisticalTests::GREATER ? kInfinity : shiftAt(-z));
}

// Sums over the groups of t equal values.
struct TieSums {
  // Takes the ranks by value because sorting them brings equal ones together and would destroy the
  // order the caller may still need. For 1, 2.5, 2.5, 4 the one group with t = 2 adds 2 to pairs,
  // 0 to triples and 2 * 1 * 9 = 18 to spread; single values add nothing.
  explicit TieSums(std::vector<double> ranks) {
    std::ranges::sort(ranks);
    for (auto first = ranks.begin(); first != ranks.end();) {
      const auto end = std::upper_bound(first, ranks.end(), *first);
      const double t = static_cast<double>(end - first);
      pairs += t * (t - 1.0);
      triples += t * (t - 1.0) * (t - 2.0);
      spread += t * (t - 1.0) * (2.0 * t + 5.0);
      first = end;
    }
  }

  double pairs = 0.0, triples = 0.0, spread = 0.0;
};

// Kendall's excess of concordant over discordant pairs, in units of its standard deviation when the
// two orders have nothing to do with each other. Tied values leave it less room.
double StandardisedKendall(double tau, double n, const TieSums& x, const TieSums& y) {
  // Counts each pair twice, like TieSums::pairs, so that the two can be subtracted.
  const double pairs = n * (n - 1.0);
  // Multiplying tau by the roots undoes its correction for ties and recovers the plain difference.
  // For n = 5 without ties, tau = 0.6 gives 0.5 * 0.6 * 20 = 6, that is 8 concordant and 2
  // discordant pairs.
  const double excess = 0.5 * tau * std::sqrt(pairs - x.pairs) * std::sqrt(pairs - y.pairs);
  // Without ties only the first term is left: 20 * 15 / 18 = 16.7 for n = 5, so an excess of 6 is
  // z = 1.47. With n = 2 no group of three exists, and the maximum turns what would be 0 / 0 into
  // 0.
  const double variance = (pairs * (2.0 * n + 5.0) - x.spread - y.spread) / 18.0 +
                          x.pairs * y.pairs / (2.0 * pairs) +
                          x.triples * y.triples / (9.0 * pairs * std::max(n - 2.0, 1.0));
  return excess / std::sqrt(variance);
}

}  // namespace

// Reduces the three forms of the test to one calculation. Paired samples become their differences
// and are then treated like a single sample, whose mean is compared with the given difference.
double CStatisticalTests::t_test(Status& status, CTTestResult& result, const Sample& x,
                                 const Sample& y, T_TEST_METHOD method, double confidenceLevel,
                                 double difference, bool paired, bool equalVariances) {
  result.Reset();
  status = CQTXError::QTX_OK;
  // Written as a negation so that NaN is refused too. The levels 0 and 1 are allowed.
  if (!(0.0 <= confidenceLevel && confidenceLevel <= 1.0)) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL);
  }
  const bool isOneSample = paired || y.empty();
  // A variance needs two values in each sample that takes part. Paired samples must also match one
  // to one.
  if (x.size() < 2 || (paired && x.size() != y.size()) || (!isOneSample && y.size() < 2)) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  }
  Sample first = x;
  if (paired) std::ranges::transform(x, y, first.begin(), std::minus());

  const Moments a(first);
  // Without a second sample its moments come from an empty one. The statistic below subtracts
  // b.mean all the same, so this relies on a mean of 0 for no values.
  const Moments b(isOneSample ? Sample() : y);
  const StandardError error = isOneSample ? OfMean(a) : OfDifference(a, b, equalVariances);
  // Examines the derived numbers as well, since the variance of large but finite values can
  // overflow.
  if (!IsTestable(x) || !IsTestable(y) || !IsTestable({error.value, difference})) {
    return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  }
  // Stored before the variance is checked, so that averages, deviations and an open interval
  // remain available when the next step refuses constant data. The p-value is then still 1 from
  // the reset.
  result.Set_Average(a.mean, b.mean);
  result.Set_StdDev(std::sqrt(a.variance), std::sqrt(b.variance));
  result.Set_ConfInt(-kInfinity, kInfinity);
  if (!(error.value > 0.0)) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  }
  const double t = (a.mean - b.mean - difference) / error.value;
  const double p = TPValue(status, method, t, error.df);
  // The interval is formed around t in units of the standard error. Scaling by that error and
  // adding the difference again centres it on a.mean - b.mean.
  const auto [lower, upper] = ConfidenceInterval(method, t, confidenceLevel, [&](double level) {
    return Functions::QuantileTDistribution(status, level, error.df, true, false);
  });
  result.Set_Values(p, t);
  result.Set_ConfInt(lower * error.value + difference, upper * error.value + difference);
  // A mere loss of digits in the distribution functions does not count as a failure of the test.
  // Other codes are passed on.
  if (status == CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION) status = CQTXError::QTX_OK;
  return p;
}

double CStatisticalTests::t_test(Status& status, CTTestResult& result, const Sample& x,
                                 T_TEST_METHOD method, double confidenceLevel, double mean) {
  // The empty second sample selects the one-sample form, and the mean to compare with takes the
  // place of the difference.
  return t_test(status, result, x, {}, method, confidenceLevel, mean, false, false);
}

double CStatisticalTests::wilcoxon_test(Status& status, CWilcoxonTestResult& result,
                                        const Sample& x, const Sample& y, T_TEST_METHOD method,
                                        double confidenceLevel, double difference, bool paired,
                                        bool exact, bool correct, bool confidenceInterval,
                                        Functions* distributions) {
  result.Reset();
  status = CQTXError::QTX_OK;
  // The level matters only if an interval is wanted. Unlike in t_test, 0 and 1 are excluded.
  if (confidenceInterval && !(0.0 < confidenceLevel && confidenceLevel < 1.0)) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL);
  }
  if (x.empty() || (paired && x.size() != y.size())) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  }
  if (paired || y.empty()) return Refuse(status, CQTXError::QTX_NO_IMPLEMENTATION);

  Sample shifted(x.size());
  // Only the test itself works on the shifted values. The estimate and its interval are taken from
  // the original x, so they give the whole shift and not what is left after the difference.
  std::ranges::transform(x, shifted.begin(), SubtractValue<double>(difference));
  if (!IsTestable(x) || !IsTestable(y) || !IsTestable(shifted)) {
    return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  }
  const RankSum rankSum(shifted, y);
  // The probability beyond each bound of the interval
  const double alpha = (1.0 - confidenceLevel) * (method == TWO_SIDED ? 0.5 : 1.0);
  // For a two-sided level of 0.95 alpha is 0.025, for a one-sided one 0.05. Both samples must be
  // small for the exact distribution to be chosen unasked, and ties rule it out in either case.
  const bool isSmall = x.size() < kSmallSample && y.size() < kSmallSample;
  if ((exact || isSmall) && !rankSum.hasTies && Functions::IsExactWilcoxon(x.size(), y.size())) {
    Functions own;
    // A caller may lend its own object for repeated tests; it is used but not owned. Otherwise a
    // local one serves this call.
    Functions& functions = distributions != nullptr ? *distributions : own;
    const auto tail = [&](double w, bool lowerTail) {
      return functions.CumulativeWilcoxonDistribution(status, w, x.size(), y.size(), lowerTail,
                                                      false);
    };
    const double w = rankSum.statistic;
    // The upper tail excludes its argument, so w - 1 is passed to get the probability of w or
    // more. The value found thus belongs to both tails, as PValue expects.
    const double p = PValue(method, tail(w, true), tail(w - 1.0, false));
    result.Set_Values(IsAlternative(method) ? p : 1.0, w);
    if (confidenceInterval) EstimateShift(functions, result, x, y, method, alpha);
    return result.Get_PValue();
  }
  // The standardisation divides by sigma, so this check has to come first. It concerns the
  // approximation only.
  if (rankSum.sigma == 0.0) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  const double z = rankSum.Standardised(method, correct);
  result.Set_Values(NormalPValue(status, IsAlternative(method) ? method : LESS, z),
                    rankSum.statistic);
  if (confidenceInterval) EstimateShiftOfMany(result, x, y, method, alpha, correct);
  return result.Get_PValue();
}

double CStatisticalTests::anderson_darling_test(Status& status, CTestResult& result, Sample x) {
  constexpr std::size_t kSmallest = 8;
  result.Reset();
  status = CQTXError::QTX_OK;
  if (x.size() < kSmallest) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  double mean, sd;
  CStatistics().AverageAndStdDev(x, mean, sd);
  if (!IsTestable(x) || !Functions::IsFinite(sd)) {
    return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  }
  if (sd == 0.0) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  // The sum below pairs the smallest value with the largest, the second smallest with the second
  // largest and so on, which requires ascending order. The sample was taken by value for this.
  std::ranges::sort(x);

  const double n = x.size();
  double sum = 0.0;
  for (std::size_t i = 0; i < x.size(); ++i) {
    // Logarithms of the tails stay finite however far out a value lies.
    sum += (2.0 * i + 1.0) *
           (Functions::CumulativeNormalDistribution(status, x[i], mean, sd, true, true) +
            Functions::CumulativeNormalDistribution(status, x[x.size() - 1 - i], mean, sd, false,
                                                    true));
  }
  const double statistic = -n - sum / n;

  // R. B. D'Agostino and M. A. Stephens. The last formula turns upwards again: a floor follows.
  const double a = statistic * (1.0 + 0.75 / n + 2.25 / (n * n));
  // The four formulas join with hardly a step: at 0.2 the first two both give 0.884. The parabola
  // in the last exponent has its lowest point near 153 and would let p rise again behind it; the
  // constant is about its value at 10, exp(-53.9).
  const double p = a < 0.2    ? 1.0 - std::exp(-13.436 + 101.14 * a - 223.73 * a * a)
                   : a < 0.34 ? 1.0 - std::exp(-8.318 + 42.796 * a - 59.938 * a * a)
                   : a < 0.6  ? std::exp(0.9177 - 4.279 * a - 1.38 * a * a)
                   : a < 10.0 ? std::exp(1.2937 - 5.709 * a + 0.0186 * a * a)
                              : 3.7e-24;
  result.Set_Values(p, statistic);
  return p;
}

double CStatisticalTests::anova_test(Status& status, CTestResult& result,
                                     CStatistics::RowPointers groups, bool equalVariances) {
  // Passes false at the end, so that a constant group is refused here.
  return AnalyseVariance(status, result, groups, equalVariances, false);
}

// Covers the classical test and the one after Welch in a single pass over the moments. The two
// differ in the weights of the groups, in the divisor of the scatter between them and in the
// second degrees of freedom.
double internal::AnalyseVariance(Status& status, CTestResult& result,
                                 CStatistics::RowPointers groups, bool equalVariances,
                                 bool takesConstantGroups) {
  result.Reset();
  status = CQTXError::QTX_OK;
  if (groups.size() < 2) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  std::vector<Moments> moments;
  double largest = 0.0;
  for (const Sample* group : groups) {
    if (group == nullptr || group->size() < 2) {
      return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
    }
    // The variance is copied, because the reference that emplace_back returns becomes invalid when
    // the vector grows.
    const double variance = moments.emplace_back(*group).variance;
    if (!IsTestable(*group) || !Functions::IsFinite(variance)) {
      return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
    }
    if (variance == 0.0 && !takesConstantGroups) {
      return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
    }
    largest = std::max(largest, variance);
  }
  // Can only be reached when constant groups are accepted: if each of them is constant, there is
  // no scatter to measure the means by.
  if (largest == 0.0) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  // The mean of a constant group is exact: a weight without end, in whose place a very large one
  // can be summed.
  if (!equalVariances) {
    constexpr double kNextToNone = std::numeric_limits<double>::epsilon();
    // The floor is relative to the largest variance, so the units of the data make no difference.
    for (Moments& m : moments) m.variance = std::max(m.variance, kNextToNone * largest);
  }
  // Each group weighs by its size, or after Welch by the precision of its mean.
  const auto weight = [&](const Moments& m) { return equalVariances ? m.n : m.n / m.variance; };
  double weights = 0.0;
  double mean = 0.0;
  for (const Moments& m : moments) {
    weights += weight(m);
    mean += weight(m) * m.mean;
  }
  // With equal variances this is the mean of all values together; otherwise precise groups pull it
  // towards them.
  mean /= weights;

  const double k = groups.size();
  double between = 0.0;
  double within = 0.0;
  double n = 0.0;
  double uncertainty = 0.0;
  for (const Moments& m : moments) {
    between += weight(m) * (m.mean - mean) * (m.mean - mean) / (k - 1.0);
    within += (m.n - 1.0) * m.variance;
    n += m.n;
    const double others = 1.0 - weight(m) / weights;
    // Two groups of 10 with equal weights give 2 * 0.25 / 9 / 3 = 0.0185, and thus 1 / (3 *
    // 0.0185) = 18 for df2, the same as in OfDifference. For k = 2 the correction in f vanishes.
    uncertainty += others * others / (m.n - 1.0) / (k * k - 1.0);
  }
  const double f = equalVariances ? between / (within / (n - k))
                                  : between / (1.0 + 2.0 * (k - 2.0) * uncertainty);
  const double df2 = equalVariances ? n - k : 1.0 / (3.0 * uncertainty);
  // Only the upper tail counts, since differences between the means in whatever direction make f
  // larger.
  const double p = Functions::CumulativeFDistribution(status, f, k - 1.0, df2, false, false);
  result.Set_Values(p, f);
  return p;
}

double CStatisticalTests::kruskal_wallis_test(Status& status, CTestResult& result,
                                              CStatistics::RowPointers groups) {
  result.Reset();
  status = CQTXError::QTX_OK;
  const auto isMissing = [](const Sample* group) { return group == nullptr || group->empty(); };
  if (groups.size() < 2 || std::ranges::any_of(groups, isMissing)) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  }
  Sample all;
  // The groups are joined in their order, so the ranks of each one lie side by side. The loop
  // below relies on this when it walks through them with a single iterator.
  for (const Sample* group : groups) all.insert(all.end(), group->begin(), group->end());
  if (!IsTestable(all)) return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  const MidRanks ranked(all);
  if (ranked.AreAllTied()) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);

  double squares = 0.0;
  auto rank = ranked.ranks.begin();
  for (const Sample* group : groups) {
    const double sum = std::accumulate(rank, rank + group->size(), 0.0);
    squares += sum * sum / group->size();
    rank += group->size();
  }
  const double n = all.size();
  // For the groups {1, 2} and {3, 4} the rank sums are 3 and 7, squares is 4.5 + 24.5 = 29, and h
  // is 12 * 29 / 20 - 15 = 2.4. The divisor makes up for ties; it would be 0 if all values were
  // equal, which has been refused above.
  const double h =
      (12.0 * squares / (n * (n + 1.0)) - 3.0 * (n + 1.0)) / (1.0 - ranked.ties / (n * n * n - n));
  const double p =
      Functions::CumulativeChiSquareDistribution(status, h, groups.size() - 1.0, false, false);
  result.Set_Values(p, h);
  return p;
}

double CStatisticalTests::kendall_correlation_test(Status& status,
                                                   CKendallsTauCorrTestResult& result,
                                                   const Sample& x, const Sample& y,
                                                   double /*confidenceLevel*/, T_TEST_METHOD method,
                                                   bool exact) {
  result.Reset();
  status = CQTXError::QTX_OK;
  if (x.size() != y.size() || x.size() < 2) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  }
  if (!IsTestable(x) || !IsTestable(y)) {
    return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  }
  const MidRanks rankedX(x), rankedY(y);
  if (rankedX.AreAllTied() || rankedY.AreAllTied()) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  }
  double tau;
  CStatistics().KendallsTau(x, y, tau);
  result.Set_KendallsTau(tau);

  const double n = x.size();
  const bool hasTies = rankedX.ties > 0.0 || rankedY.ties > 0.0;
  // Ties rule out the exact distribution, and so does a sample above its size limit, even when it
  // was asked for.
  if ((exact || n < kSmallSample) && !hasTies && n <= Functions::kLargestExactKendall) {
    const double pairs = 0.5 * n * (n - 1.0);
    // Tau is the difference of concordant and discordant pairs divided by their number, so for n =
    // 5 and tau = 0.6 there are 0.8 * 10 = 8 concordant ones. Rounding removes what the division
    // left behind.
    const double concordant = Functions::RoundToDigits(0.5 * (tau + 1.0) * pairs, 0.0);
    Sample tails = {concordant, pairs - concordant};  // the distribution is symmetric
    // Replaces both counts by their probabilities in place: first that of at most as many
    // concordant pairs as found, then that of at least as many.
    Functions::CumulativeKendallDistribution(status, tails, x.size());
    // The statistic reported is the number of concordant pairs here, but the standardised z in the
    // other branch.
    result.Set_Values(PValue(method, tails[0], tails[1]), concordant);
  } else {
    const double z = StandardisedKendall(tau, n, TieSums(rankedX.ranks), TieSums(rankedY.ranks));
    result.Set_Values(NormalPValue(status, method, z), z);
  }
  return result.Get_PValue();
}

double CStatisticalTests::pearson_correlation_test(Status& status, CPearsonCorrTestResult& result,
                                                   const Sample& x, const Sample& y,
                                                   double confidenceLevel, T_TEST_METHOD method) {
  result.Reset();
  status = CQTXError::QTX_OK;
  // Three values leave one degree of freedom for t; the interval needs a fourth.
  if (x.size() != y.size() || x.size() < 3) {
    return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE);
  }
  double r, sdX, sdY;
  CStatistics().Correlation(x, y, r, sdX, sdY);
  if (!IsTestable(x) || !IsTestable(y) || !IsTestable({sdX, sdY})) {
    return Refuse(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN);
  }
  if (sdX == 0.0 || sdY == 0.0) return Refuse(status, CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE);
  r = std::clamp(r, -1.0, 1.0);  // rounding can lead outside
  const double n = x.size();
  const double df = n - 2.0;
  // For n = 10 and r = 0.6 this is 2.83 * 0.6 / 0.8 = 2.12. A perfect correlation divides by 0 and
  // makes t infinite, with the sign of r.
  const double t = std::sqrt(df) * r / std::sqrt(1.0 - r * r);
  const double p = TPValue(status, method, t, df);
  result.Set_Values(p, t);
  result.Set_Correlation(r);
  result.Set_DegreesOfFreedom(df);
  // With three values the spread of the transformed correlation, 1 / sqrt(n - 3), would be
  // infinite. The interval then stays at 0 and 0.
  if (n < 4.0) return p;
  // The level is checked only here, so an unusable one costs the interval alone: the p-value and
  // the correlation are already stored and are returned beside the code.
  if (!(0.0 <= confidenceLevel && confidenceLevel <= 1.0)) {
    status = CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN;
    return p;
  }
  // Fisher's transformation makes the correlation nearly normal.
  const double sigma = 1.0 / std::sqrt(n - 3.0);
  const auto [lower, upper] =
      ConfidenceInterval(method, Functions::Atanh(r), confidenceLevel, [&](double level) {
        return sigma * Functions::QuantileNormalDistribution(status, level, 0.0, 1.0, true, false);
      });
  // Turns the bounds back into correlations. An open end becomes -1 or 1, so the interval never
  // leaves the possible range.
  result.Set_ConfInt(std::tanh(lower), std::tanh(upper));
  return p;
}

}  // namespace ZELM::QTX
