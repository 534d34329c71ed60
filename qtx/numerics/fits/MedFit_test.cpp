/*
 * Checks order statistics and the line of least absolute deviation against answers found in
 * another way. Selection is compared with sorting, quantiles with cases worked by hand, and fitted
 * lines with a search over the lines through pairs of points. The random samples come from a fixed
 * seed. The last tests cover an outlier, input without a slope and a distant point that pulls hard
 * on the line.
 */
#include "qtx/numerics/fits/MedFit.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <random>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(MedFit, SelectsAsSortingDoes) {
  std::mt19937 generator(1);
  for (unsigned int n : {1u, 2u, 3u, 10u, 101u}) {
    std::vector<double> values(n);
    for (double& value : values) value = generator() % 20;
    std::vector<double> sorted = values;
    std::ranges::sort(sorted);
    for (unsigned int k = 1; k <= n; ++k) {
      // select() reorders its array, so each k starts from a fresh copy.
      std::vector<double> work = values;
      EXPECT_EQ(CMedFit().select(k, n, work.data()), sorted[k - 1]);
    }
    // A k outside 1 to n gives the nearest extreme. Reordering values does no harm here, since
    // sorted already holds the answers.
    EXPECT_EQ(CMedFit().select(0, n, values.data()), sorted.front());
    EXPECT_EQ(CMedFit().select(n + 1, n, values.data()), sorted.back());
  }
  EXPECT_EQ(CMedFit().select(1, 0, nullptr), 0.0);
}

TEST(MedFit, GivesTheValueAtALevel) {
  const std::vector<double> values = {5.0, 1.0, 4.0, 2.0, 3.0};
  struct Case {
    double level;
    int n;
    double quantile, meanAbsDev;
  };
  // With n = 4 the values are 5, 1, 4, 2: the median is the lower of the middle two, 2, and the
  // deviations 3, 1, 2, 0 average 1.5. An n of 9 is cut to the five values there are.
  const Case cases[] = {{0.5, 5, 3.0, 1.2}, {0.0, 5, 1.0, 2.0}, {1.0, 5, 5.0, 2.0},
                        {0.5, 4, 2.0, 1.5}, {0.5, 9, 3.0, 1.2}, {0.5, 0, 0.0, 0.0}};
  for (const Case& c : cases) {
    double quantile = -1.0, meanAbsDev = -1.0;
    EXPECT_EQ(CMedFit().medfit(values, c.n, &quantile, &meanAbsDev, c.level), 1);
    EXPECT_EQ(quantile, c.quantile);
    EXPECT_DOUBLE_EQ(meanAbsDev, c.meanAbsDev);
  }
  double untouched = 7.0;
  // NaN is neither below 0 nor above 1, so two plain comparisons with the limits would let it
  // through.
  for (double level : {-0.1, 1.5, kNaN}) {
    EXPECT_EQ(CMedFit().medfit(values, 5, &untouched, level),
              CQTXError::CENTRALSERVICES_MEDIANLEVEL);
  }
  EXPECT_EQ(untouched, 7.0);
}

double MeanDeviationFromLine(const std::vector<double>& x, const std::vector<double>& y,
                             double intercept, double slope) {
  double sum = 0.0;
  for (std::size_t i = 0; i < x.size(); ++i) sum += std::abs(y[i] - intercept - slope * x[i]);
  return sum / static_cast<double>(x.size());
}

// The best line passes through two of the points.
double SmallestMeanDeviation(const std::vector<double>& x, const std::vector<double>& y) {
  double best = HUGE_VAL;
  for (std::size_t i = 0; i < x.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      // Equal x would divide by zero. At least one pair must differ in x, or the result stays at
      // HUGE_VAL.
      if (x[i] == x[j]) continue;
      const double slope = (y[i] - y[j]) / (x[i] - x[j]);
      best = std::min(best, MeanDeviationFromLine(x, y, y[i] - slope * x[i], slope));
    }
  }
  return best;
}

TEST(MedFit, FindsTheLineOfLeastAbsoluteDeviation) {
  // In the first sample x is only 3 or 5. The best line passes y = 4 at 5 and anywhere from 0 to 1
  // at 3, so the deviations add up to 2 + 1 and their mean is 0.6.
  std::vector<std::pair<std::vector<double>, std::vector<double>>> samples = {
      {{5.0, 3.0, 5.0, 3.0, 5.0}, {4.0, 1.0, 2.0, 0.0, 4.0}},
      {{1.0, 2.0, 3.0, 4.0}, {0.0, 1.0, 1.0, 0.0}}};
  std::mt19937 generator(1);
  std::normal_distribution<double> normal;
  for (int sample = 0; sample < 300; ++sample) {
    // Whole numbers, which give many equal residuals, and others.
    const bool isWhole = sample % 2 == 0;
    std::vector<double> x(3 + sample % 12), y(x.size());
    for (double& value : x) value = isWhole ? generator() % 6 : 1000.0 + normal(generator);
    for (double& value : y) value = isWhole ? generator() % 6 : normal(generator);
    // Samples whose x are all equal have no slope, and would fail the status check below.
    if (std::ranges::min(x) < std::ranges::max(x)) samples.emplace_back(x, y);
  }

  for (const auto& [x, y] : samples) {
    const int n = static_cast<int>(x.size());
    double a, b, absDev;
    ASSERT_EQ(CMedFit().medfit(x, y, n, &a, &b, &absDev), 1);
    EXPECT_NEAR(absDev, MeanDeviationFromLine(x, y, a, b), 1e-10);
    // A slope that is off by t costs at most t times the mean deviation of x. The standard error of
    // the slope times the spread of x is the scatter of y at most.
    const double scatter = std::sqrt(std::inner_product(y.begin(), y.end(), y.begin(), 0.0) / n);
    EXPECT_NEAR(absDev, SmallestMeanDeviation(x, y), 0.01 * scatter + 1e-10)
        << testing::PrintToString(x) << testing::PrintToString(y);
  }
}

TEST(MedFit, IgnoresAnOutlier) {
  std::vector<double> x(50), y(50);
  std::iota(x.begin(), x.end(), 1.0);
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = 2.0 + 3.0 * x[i];
  double a, b, absDev;
  ASSERT_EQ(CMedFit().medfit(x, y, 50, &a, &b, &absDev), 1);
  EXPECT_NEAR(a, 2.0, 1e-12);
  EXPECT_NEAR(b, 3.0, 1e-13);
  EXPECT_NEAR(absDev, 0.0, 1e-12);

  // The point at x = 41 rises from 125 to 1000. Least squares would turn the slope from 3 to about
  // 4.3.
  y[40] = 1000.0;
  ASSERT_EQ(CMedFit().medfit(x, y, 50, &a, &b, &absDev), 1);
  EXPECT_NEAR(b, 3.0, 0.01 * 1.4);  // a hundredth of the standard error by least squares
}

TEST(MedFit, TakesTheMedianWhereNoSlopeIsDefined) {
  double a, b, absDev;
  // Three times 0.1 need not average to exactly 0.1 in binary, so rounding can make equal x look
  // spread out.
  EXPECT_EQ(CMedFit().medfit({0.1, 0.1, 0.1}, {5.0, 1.0, 2.0}, 3, &a, &b, &absDev),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);
  EXPECT_EQ(a, 2.0);
  EXPECT_EQ(b, 0.0);
  EXPECT_DOUBLE_EQ(absDev, 4.0 / 3.0);
  EXPECT_EQ(CMedFit().medfit({1.0, 2.0, 3.0}, {5.0, kNaN, 2.0}, 3, &a, &b, &absDev),
            CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED);
  EXPECT_EQ(CMedFit().medfit({1.0, 2.0, 3.0}, {5.0, 2.0}, 3, &a, &b, &absDev),
            CQTXError::CDISTRIBUTIONS_ARRAY);
}

TEST(MedFit, ReachesTheBestSlopeFromAfar) {
  std::vector<double> x = {2000.0}, y = {0.0};
  // These points lie on y = x between -1 and 1. The point at 2000 holds a least-squares slope near
  // 0, yet the least absolute deviation is at 1: slope 0 costs about 5000 in all, slope 1 only
  // 2000.
  for (int i = 0; i < 10000; ++i) y.push_back(x.emplace_back(-1.0 + i / 4999.5));
  double a, b, absDev;
  ASSERT_EQ(CMedFit().medfit(x, y, 10001, &a, &b, &absDev), CQTXError::QTX_OK);
  EXPECT_NEAR(b, 1.0, 1e-4);
}

}  // namespace
}  // namespace ZELM::QTX
