/*
 * Checks the statistical functions against tabulated values, against the same distributions in
 * Boost and against brute-force counts over small samples. Distributions builds one list that
 * pairs continuous distributions and their quantiles with a reference; one test compares both
 * tails on it, another feeds the quantiles back into the probabilities. Functions report through a
 * status passed by reference, so a test sets it before the call and reads it afterwards: kOK shows
 * whether a code appears, kPrecision whether a pending code survives or is cleared. Further tests
 * look at limits, refused arguments and the points where an exact calculation gives way to an
 * approximation.
 */
#include "qtx/numerics/statistics/StatisticalFunctions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <boost/math/distributions.hpp>
#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>
#include <string>

namespace ZELM::QTX {
namespace {

using F = CStatisticalFunctions;
using Status = CQTXError::ERRORCODES;

constexpr Status kOK = CQTXError::QTX_OK;
constexpr Status kDomain = CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN;
constexpr Status kRange = CQTXError::CSTATISTICAL_FUNCTIONS_RANGE;
constexpr Status kPrecision = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
constexpr Status kUnderflow = CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW;
// An IEEE input, which is unequal even to itself. F::kNotANumber is another matter: the tests
// compare results with it through EXPECT_EQ, which can only succeed for a value that equals
// itself.
constexpr double kIEEENaN = std::numeric_limits<double>::quiet_NaN();

// The tolerance scales with the expected value, so an expected 0 demands exactly 0, as for
// F::Gamma at -171. Where a correct result may lie close to 0, use EXPECT_NEAR with an absolute
// bound instead.
void ExpectClose(double value, double expected, double relative, const std::string& where = "") {
  EXPECT_NEAR(value, expected, relative * std::abs(expected)) << where;
}

TEST(StatisticalFunctions, ReachesKnownValuesWithTheirCodes) {
  using Function = double (*)(Status&, double);
  struct Case {
    Function function;
    double x, value;
    Status status;
  };
  // Near its pole at -3 the gamma function behaves like -1/6 divided by the distance, so 1e-9 away
  // from it the expected value is about -1.7e8. An IEEE NaN passes through F::Gamma as kNotANumber
  // without a code, whereas the poles themselves report kRange.
  const Case cases[] = {
      {F::Gamma, 1.0, 1.0, kOK},
      {F::Gamma, 0.5, std::sqrt(std::numbers::pi), kOK},
      {F::Gamma, 11.0, 3628800.0, kOK},
      {F::Gamma, -2.5, -0.94530872048294188, kOK},
      {F::Gamma, 0.0, F::kNotANumber, kRange},
      {F::Gamma, -3.0, F::kNotANumber, kRange},
      {F::Gamma, 172.0, F::kInfinity, kRange},
      {F::Gamma, -1e-310, -F::kInfinity, kRange},
      {F::Gamma, -171.0, 0.0, kUnderflow},
      {F::Gamma, -3.0 + 1e-9, -1.0 / 6.0 * 1e9, kPrecision},
      {F::Gamma, kIEEENaN, F::kNotANumber, kOK},
      {F::LogGamma, 100.0, 359.13420536957540, kOK},
      {F::LogGamma, -2.0, F::kInfinity, kRange},
      {F::LogGamma, 3e305, F::kInfinity, kRange},
      {F::LogGamma, -3.0 + 1e-9, std::log(1e9 / 6.0), kPrecision},
      {F::LogGammaCorrection, 10.0, 0.0083305634333628, kOK},
      {F::LogGammaCorrection, 9.99, F::kNotANumber, kDomain},
      {F::LogGammaCorrection, 1e307, 0.0, kUnderflow},
      {F::StirlingError, 0.0, 0.0, kOK},
      {F::StirlingError, 0.5, 0.15342640972002736, kOK},
      {F::StirlingError, 1.0, 0.08106146679532726, kOK},
      {F::StirlingError, 15.0, 0.005554733551962801, kOK},
      {F::StirlingError, -1.0, F::kNotANumber, kDomain},
      {F::Log1p, 1.0, std::numbers::ln2, kOK},
      {F::Log1p, -1.0, -F::kInfinity, kOK},
      {F::Log1p, -2.0, F::kNotANumber, kDomain},
      {F::Log1p, -0.9999999999, std::log(1e-10), kPrecision},
      {F::Expm1, 1e-20, 1e-20, kOK},
      {F::Expm1, 1000.0, F::kInfinity, kRange},
  };
  for (const Case& c : cases) {
    // A fresh status for each row keeps the code of one row from standing in for that of the next.
    Status status = kOK;
    // Rows with kPrecision get a wider tolerance because their argument is itself rounded. Near 3
    // doubles lie 4.4e-16 apart, so -3 + 1e-9 can be off by 2.2e-16. That is 2.2e-7 of the
    // distance to the pole, and as much of the result: within 1e-6, but far outside 2e-14.
    ExpectClose(c.function(status, c.x), c.value, c.status == kPrecision ? 1e-6 : 2e-14,
                std::to_string(&c - cases));
    EXPECT_EQ(status, c.status) << &c - cases;
  }
  // The logarithm is about ln(1e7) - ln(50!) = 16.1 - 148.5 = -132 here. The error carried over
  // from the rounded argument stays small beside that, so no precision code is expected, unlike at
  // -3 + 1e-9 in the table.
  Status status = kOK;
  F::LogGamma(status, -50.0 + 1e-7);  // next to a pole, but large
  EXPECT_EQ(status, kOK);
  // F::Atanh takes no status, so its result alone has to show the limits at 1 and -1 and an
  // argument beyond them.
  EXPECT_EQ(F::Atanh(1.0), F::kInfinity);
  EXPECT_EQ(F::Atanh(-1.0), -F::kInfinity);
  EXPECT_TRUE(F::IsNaN(F::Atanh(2.0)));
}

TEST(StatisticalFunctions, BetaAndBinomialsFollowFromGamma) {
  Status status = kOK;
  // Arguments are rounded to whole numbers first: 4.6 and 2.4 become 5 and 2, and 5 over 2 is 10.
  EXPECT_EQ(F::BinomialCoefficient(status, 4.6, 2.4), 10.0);
  // The result lies below 2^53, about 9.007e15, so a double holds it exactly and strict equality
  // is fair.
  EXPECT_EQ(F::BinomialCoefficient(status, 56.0, 28.0), 7648690600760440.0);
  ExpectClose(F::LogBinomialCoefficient(status, 56.0, 28.0), std::log(7648690600760440.0), 1e-14);
  // The bound is absolute because the logarithm can vanish: a = b = 1 gives 0, where a relative
  // tolerance would shrink to nothing.
  for (const auto& [a, b] : {std::pair(0.3, 0.01), {1.0, 1.0}, {2.5, 40.0}, {300.0, 12.0}}) {
    EXPECT_NEAR(F::LogBeta(status, a, b), std::lgamma(a) + std::lgamma(b) - std::lgamma(a + b),
                1e-12);
  }
  // A zero argument makes the function infinite. That counts as its value, not as a failure, and
  // leaves the status at kOK.
  EXPECT_EQ(F::LogBeta(status, 0.0, 1.0), F::kInfinity);
  EXPECT_EQ(status, kOK);
  EXPECT_TRUE(F::IsNaN(F::BinomialCoefficient(status, 5.0, 7.0)));
  EXPECT_EQ(status, kDomain);
  // The status still holds kDomain from the call before, so this also shows that a later code
  // replaces an earlier one.
  EXPECT_EQ(F::BinomialCoefficient(status, 2000.0, 1000.0), F::kInfinity);
  EXPECT_EQ(status, kRange);
  // The expected value is d * d / 2 with d = 1e-8. Rounding 1 + 1e-8 to a double already shifts d
  // by up to 1.1e-8 of itself and the square by twice that, hence the tolerance of 1e-7. The
  // status arrives here as kRange and has to leave as kOK, so the function clears it.
  ExpectClose(F::DevianceTerm(status, 1.0 + 1e-8, 1.0), 0.5e-16, 1e-7);
  EXPECT_EQ(status, kOK);
}

TEST(StatisticalFunctions, RoundsHalvesToEven) {
  EXPECT_EQ(F::RoundHalfEven(2.5), 2.0);
  EXPECT_EQ(F::RoundHalfEven(3.5), 4.0);
  EXPECT_EQ(F::RoundHalfEven(-2.5), -2.0);
  EXPECT_EQ(F::RoundHalfEven(1e300), 1e300);
  // 0.125 is exact in binary, so this is a real tie between 0.12 and 0.13; a number such as 0.135
  // would not be one.
  EXPECT_EQ(F::RoundToDigits(0.125, 2), 0.12);
  // Negative digits round to the left of the decimal point, -2 to whole hundreds. With -400 the
  // unit exceeds every double and nothing but 0 remains.
  EXPECT_EQ(F::RoundToDigits(-1234.0, -2), -1200.0);
  EXPECT_EQ(F::RoundToDigits(1234.0, -400), 0.0);
  // 1e308 is the largest power of ten that a double can hold, so more digits have to act like 308.
  EXPECT_EQ(F::RoundToDigits(0.1, 400), F::RoundToDigits(0.1, 308));
}

TEST(StatisticalFunctions, EvaluatesSeriesAndPolynomials) {
  const double coefficients[] = {1.0, 2.0, 3.0};  // 0.5 + 2x + 3(2x^2 - 1)
  Status status = kOK;
  // 0.5 + 2 * 0.5 + 3 * (2 * 0.25 - 1) = 0.5 + 1 - 1.5 = 0. The first coefficient counts by half.
  EXPECT_DOUBLE_EQ(F::ChebyshevEval(status, 0.5, coefficients, 3), 0.0);
  EXPECT_EQ(status, kOK);
  // The series is defined between -1 and 1 only, and 1.2 lies clearly outside.
  EXPECT_TRUE(F::IsNaN(F::ChebyshevEval(status, 1.2, coefficients, 3)));
  EXPECT_EQ(status, kDomain);
  EXPECT_TRUE(F::IsNaN(F::ChebyshevEval(status, 0.5, coefficients, 0)));
  // Counted from the end, the coefficient 3 alone stays within the bound 3.5, while 3 + 2 = 5
  // exceeds it; the coefficient that does so has index 1.
  EXPECT_EQ(F::ChebyshevInit(coefficients, 3, 3.5), 1);
  // Here the highest power comes first and the last argument is the degree, not the count: 2^2 + 2
  // * 2 + 3 = 11 uses all three coefficients. The monic form puts an unwritten leading 1 in front,
  // so degree 3 gives 8 + 4 + 4 + 3 = 19 from the same array.
  EXPECT_EQ(F::PolynomialValue(2.0, coefficients, 2), 11.0);
  EXPECT_EQ(F::MonicPolynomialValue(2.0, coefficients, 3), 19.0);
}

// One distribution with its parameters, beside the same of an independent library.
struct Distribution {
  std::string name;
  // With logScale the probability comes out as its natural logarithm; the quantile takes it in the
  // same form, so the two can be chained with equal flags.
  std::function<double(Status&, double x, bool lowerTail, bool logScale)> probability;
  std::function<double(Status&, double p, bool lowerTail, bool logScale)> quantile;
  // Delivers plain probabilities only, so a test that needs logarithms has to form them itself.
  std::function<double(double x, bool lowerTail)> reference;
  std::vector<double> grid;
};

// The upper tail goes through complement instead of 1 - cdf, which would leave 0 as soon as the
// lower tail rounds to 1. The distribution is captured by value because the lambda outlives the
// argument.
template <class Reference>
auto ReferenceOf(Reference distribution) {
  return [distribution](double x, bool lowerTail) {
    return lowerTail ? boost::math::cdf(distribution, x)
                     : boost::math::cdf(boost::math::complement(distribution, x));
  };
}

// The lambdas are stored in the list and called after the loops below have ended, so they must
// capture their parameters by value; a reference would dangle.
std::vector<Distribution> Distributions() {
  std::vector<Distribution> all;
  all.push_back({"normal",
                 [](Status& s, double x, bool lower, bool log) {
                   return F::CumulativeNormalDistribution(s, x, 1.0, 2.0, lower, log);
                 },
                 [](Status& s, double p, bool lower, bool log) {
                   return F::QuantileNormalDistribution(s, p, 1.0, 2.0, lower, log);
                 },
                 ReferenceOf(boost::math::normal(1.0, 2.0)),
                 {-73.0, -30.0, -8.0, -1.0, 0.99, 1.0, 1.3, 4.0, 12.0, 60.0, 75.0}});
  // All of these stay below 400000 degrees of freedom, beyond which DistributionsMeetTheirLimits
  // finds the limiting distribution in use, too coarse for a tolerance of 1e-12. They start at 1
  // because QuantileTDistribution refuses 0.5.
  for (const double df : {1.0, 1.5, 2.0, 5.0, 10.0, 73.5, 5000.0, 390000.0}) {
    all.push_back({"t " + std::to_string(df),
                   [df](Status& s, double x, bool lower, bool log) {
                     return F::CumulativeTDistribution(s, x, df, lower, log);
                   },
                   [df](Status& s, double p, bool lower, bool log) {
                     return F::QuantileTDistribution(s, p, df, lower, log);
                   },
                   ReferenceOf(boost::math::students_t(df)),
                   {-30.0, -5.0, -0.7, -1e-3, 0.0, 0.1, 1.0, 2.0, 9.0, 35.0}});
  }
  // Only the first pair names its type, and the braces after it follow suit. Capturing the
  // structured bindings in the lambdas below needs C++20.
  for (const auto& [df1, df2] : {std::pair(1.0, 1.0), {2.0, 8.0}, {7.0, 3.5}, {40.0, 900.0}}) {
    all.push_back({"F " + std::to_string(df1) + " " + std::to_string(df2),
                   [=](Status& s, double x, bool lower, bool log) {
                     return F::CumulativeFDistribution(s, x, df1, df2, lower, log);
                   },
                   [=](Status& s, double p, bool lower, bool log) {
                     return F::QuantileFDistribution(s, p, df1, df2, lower, log);
                   },
                   ReferenceOf(boost::math::fisher_f(df1, df2)),
                   {1e-6, 0.03, 0.5, 0.99, 1.5, 4.0, 20.0}});
  }
  for (const double df : {1.0, 2.0, 9.0, 150.0, 1990.0}) {
    // The mean of this distribution equals df, so the grid is laid out in multiples of it and
    // reaches both tails for 1 as well as for 1990 degrees of freedom.
    std::vector<double> grid;
    for (const double part : {0.1, 0.4, 0.9, 1.0, 1.1, 2.0, 5.0}) grid.push_back(part * df);
    all.push_back({"chi-square " + std::to_string(df),
                   [df](Status& s, double x, bool lower, bool log) {
                     return F::CumulativeChiSquareDistribution(s, x, df, lower, log);
                   },
                   [df](Status& s, double p, bool lower, bool log) {
                     return F::QuantileChiSquareDistribution(s, p, df, lower, log);
                   },
                   ReferenceOf(boost::math::chi_squared(df)), grid});
  }
  for (const auto& [a, b] : {std::pair(0.5, 0.5), {1.0, 3.0}, {0.7, 30.0}, {250.0, 100.0}}) {
    all.push_back({"beta " + std::to_string(a) + " " + std::to_string(b),
                   [=](Status& s, double x, bool lower, bool log) {
                     return F::CumulativeBetaDistribution(s, x, a, b, lower, log);
                   },
                   [=](Status& s, double p, bool lower, bool log) {
                     return F::QuantileBetaDistribution(s, p, a, b, lower, log);
                   },
                   ReferenceOf(boost::math::beta_distribution(a, b)),
                   {1e-9, 0.01, 0.3, 0.5, 0.71, 0.9, 0.999}});
  }
  return all;
}

TEST(StatisticalFunctions, DistributionsKeepTheirDigitsInBothTails) {
  for (const Distribution& d : Distributions()) {
    for (const double x : d.grid) {
      for (const bool lower : {true, false}) {
        const std::string where =
            d.name + " at " + std::to_string(x) + (lower ? " lower" : " upper");
        const double expected = d.reference(x, lower);
        Status status = kPrecision;  // a pending code stays and changes nothing
        ExpectClose(d.probability(status, x, lower, false), expected, 1e-12, where);
        // Close to 1 a probability no longer shows its distance from 1, so the logarithm is then
        // taken from the other tail. With an upper tail of 1e-20 the lower one rounds to 1 and its
        // logarithm to 0, while log1p(-1e-20) keeps -1e-20.
        const double logExpected =
            expected < 0.5 ? std::log(expected) : std::log1p(-d.reference(x, !lower));
        ExpectClose(d.probability(status, x, lower, true), logExpected, 1e-12, where + " log");
        EXPECT_EQ(status, kPrecision);
      }
    }
  }
}

TEST(StatisticalFunctions, QuantilesInvertDistributions) {
  for (const Distribution& d : Distributions()) {
    for (const double p : {1e-90, 1e-11, 0.003, 0.2, 0.5, 0.77, 0.999}) {
      for (const bool lower : {true, false}) {
        // Tiny upper tails are left out because a quantile may answer them with infinity:
        // QuantileGammaDistribution is expected to do so for 1e-13 further below.
        if (!lower && p < 1e-12) continue;
        for (const bool log : {false, true}) {
          const std::string where =
              d.name + " p " + std::to_string(p) + (lower ? " lower" : " upper");
          const double argument = log ? std::log(p) : p;
          Status status = kPrecision;
          const double x = d.quantile(status, argument, lower, log);
          const double found = d.probability(status, x, lower, log);
          // Shows how far the probability moves from one double to the next, which no quantile can
          // improve on. Stepping towards 0.4 stays inside the support of every distribution in the
          // list, including beta, which ends at 0 and 1.
          const double next = d.probability(status, std::nextafter(x, 0.4), lower, log);
          EXPECT_NEAR(found, argument, 1e-12 * std::abs(argument) + 2.0 * std::abs(next - found))
              << where;
          EXPECT_EQ(status, kPrecision);
        }
      }
    }
  }
}

TEST(StatisticalFunctions, DistributionsMeetTheirLimits) {
  Status status = kOK;
  const auto normal = [&](double x, bool lower, bool log) {
    return F::CumulativeNormalDistribution(status, x, 0.0, 1.0, lower, log);
  };
  EXPECT_EQ(normal(0.0, true, false), 0.5);
  EXPECT_EQ(normal(40.0, true, false), 1.0);
  // The true value is about 3.7e-350, below the smallest positive double. Its logarithm of -804.6
  // is an ordinary number, so the log scale has to be computed directly and not from the plain
  // result.
  EXPECT_EQ(normal(40.0, false, false), 0.0);
  ExpectClose(normal(-40.0, true, true), -804.60844201375976, 1e-14);
  // Far out the logarithm is -x * x / 2, here -5e19. The remaining terms come to about -24 and
  // vanish in the rounding.
  ExpectClose(normal(-1e10, true, true), -5e19, 1e-14);
  EXPECT_EQ(normal(F::kInfinity, false, true), -F::kInfinity);
  for (const double x : {4.9, 5.0, 5.1}) {  // without width, a step at the mean
    EXPECT_EQ(F::CumulativeNormalDistribution(status, x, 5.0, 0.0, true, false), x >= 5.0);
  }
  // The square of 1e200 overflows, and the many degrees of freedom lie beyond the change to the
  // limiting distribution; the tail must still come out as plain 0.
  EXPECT_EQ(F::CumulativeTDistribution(status, 1e200, 500000.0, false, false), 0.0);
  EXPECT_TRUE(F::IsNaN(normal(kIEEENaN, true, false)));
  EXPECT_TRUE(F::IsNaN(F::CumulativeGammaDistribution(status, kIEEENaN, 2.0, 1.0, true, false)));
  EXPECT_TRUE(F::IsNaN(F::CumulativeTDistribution(status, F::kNotANumber, 2.0, true, false)));
  ExpectClose(F::QuantileNormalDistribution(status, -5e19, 0.0, 1.0, true, true), -1e10, 1e-14);
  EXPECT_EQ(F::QuantileNormalDistribution(status, 0.3, 7.0, 0.0, true, false), 7.0);
  EXPECT_EQ(F::QuantileNormalDistribution(status, 0.0, 0.0, 1.0, true, false), -F::kInfinity);
  // On the log scale 0 means probability 1. With all of it in the upper tail, the quantile is the
  // lowest value there is.
  EXPECT_EQ(F::QuantileTDistribution(status, 0.0, 3.0, false, true), -F::kInfinity);
  EXPECT_EQ(F::QuantileTDistribution(status, 0.5, 3.0, true, false), 0.0);
  EXPECT_EQ(F::QuantileFDistribution(status, 1.0, 3.0, 5.0, true, false),
            std::numeric_limits<double>::infinity());
  EXPECT_EQ(F::QuantileGammaDistribution(status, 1e-13, 3.0, 5.0, false, false), F::kInfinity);
  EXPECT_EQ(status, kOK);

  // Many degrees of freedom go over into the limiting distribution with hardly a step.
  ExpectClose(F::CumulativeTDistribution(status, 2.0, 400001.0, false, false),
              F::CumulativeTDistribution(status, 2.0, 400000.0, false, false), 1e-10);
  // Half a degree of freedom shifts the mean by 0.5 in a standard deviation of 63, or 0.008. At
  // 1.6 deviations that alone changes the tail by about 1.6 %, so the tolerance cannot be much
  // below 0.02.
  ExpectClose(F::CumulativeChiSquareDistribution(status, 2100.0, 2000.5, false, false),
              F::CumulativeChiSquareDistribution(status, 2100.0, 2000.0, false, false), 0.02);
  ExpectClose(F::CumulativeFDistribution(status, 1.2, 30.0, 400001.0, false, false),
              F::CumulativeFDistribution(status, 1.2, 30.0, 400000.0, false, false), 1e-3);
  // 2500 lies beyond the change of method for chi-square only, 500000 beyond that for t as well.
  // Quantile and probability must change over together, or the round trip would miss its
  // tolerance.
  for (const double df : {2500.0, 500000.0}) {
    const double t = F::QuantileTDistribution(status, 0.01, df, true, false);
    ExpectClose(F::CumulativeTDistribution(status, t, df, true, false), 0.01, 1e-12);
    const double x = F::QuantileChiSquareDistribution(status, 0.01, df, true, false);
    ExpectClose(F::CumulativeChiSquareDistribution(status, x, df, true, false), 0.01, 1e-11);
  }
}

TEST(StatisticalFunctions, RefusesArgumentsOutsideTheDomain) {
  // Each call breaks one rule: no or negative width, degrees of freedom too small, a probability
  // above 1 (also 0.1 read as a logarithm) or NaN. The expected value differs by function, since
  // the F, gamma and beta quantiles answer with 0 and the others with kNotANumber.
  const std::pair<std::function<double(Status&)>, double> cases[] = {
      {[](Status& s) { return F::NormalDensity(s, 0, 0, 0, false); }, F::kNotANumber},
      {[](Status& s) { return F::TDensity(s, 0, 0, false); }, F::kNotANumber},
      {[](Status& s) { return F::CumulativeNormalDistribution(s, 0, 0, -1, true, false); },
       F::kNotANumber},
      {[](Status& s) { return F::CumulativeFDistribution(s, 1, 0, 1, true, false); },
       F::kNotANumber},
      {[](Status& s) { return F::CumulativeGammaDistribution(s, 1, 1, kIEEENaN, true, false); },
       F::kNotANumber},
      {[](Status& s) { return F::QuantileNormalDistribution(s, 1.5, 0, 1, true, false); },
       F::kNotANumber},
      {[](Status& s) { return F::QuantileTDistribution(s, 0.1, 0.5, true, false); },
       F::kNotANumber},
      {[](Status& s) { return F::QuantileFDistribution(s, 1.5, 1, 1, true, false); }, 0.0},
      {[](Status& s) { return F::QuantileGammaDistribution(s, 0.1, 1, 1, true, true); }, 0.0},
      {[](Status& s) { return F::QuantileBetaDistribution(s, kIEEENaN, 1, 1, true, true); }, 0.0},
      {[](Status& s) { return F().CumulativeWilcoxonDistribution(s, 1, 0, 5, true, false); },
       F::kNotANumber},
  };
  for (const auto& [call, value] : cases) {
    Status status = kOK;
    EXPECT_EQ(call(status), value) << &call - &cases[0].first;
    EXPECT_EQ(status, kDomain);
  }
}

TEST(StatisticalFunctions, DensitiesAreSlopesOfDistributions) {
  Status status = kOK;
  for (const double x : {-4.0, -0.3, 0.0, 1.7}) {
    ExpectClose(F::NormalDensity(status, x, 1.0, 2.0, false),
                boost::math::pdf(boost::math::normal(1.0, 2.0), x), 1e-14);
    // Densities accept 0.5 degrees of freedom, although QuantileTDistribution refuses them.
    for (const double df : {0.5, 3.0, 1e5}) {
      const double expected = boost::math::pdf(boost::math::students_t(df), x);
      ExpectClose(F::TDensity(status, x, df, false), expected, 1e-13);
      ExpectClose(F::TDensity(status, x, df, true), std::log(expected), 1e-13);
    }
  }
}

TEST(StatisticalFunctions, WilcoxonCountsAllArrangements) {
  // Every choice of the 4 places of the smaller sample among 9 is one arrangement.
  const int m = 4, n = 5;
  // The statistic runs from 0 to m * n = 20, so 21 counters are needed.
  std::vector<double> counts(m * n + 1, 0.0);
  // Each bit of places marks one of the 9 ranks. Of the 512 patterns the 126 with exactly 4 bits
  // set remain.
  for (unsigned int places = 0; places < 1u << (m + n); ++places) {
    if (std::popcount(places) != m) continue;
    // Starts at -10 so that the lowest choice, ranks 1 + 2 + 3 + 4, gives 0 and the highest, 6 + 7
    // + 8 + 9 = 30, gives 20.
    int statistic = -m * (m + 1) / 2;
    for (int rank = 1; rank <= m + n; ++rank) statistic += places >> (rank - 1) & 1 ? rank : 0;
    ++counts[statistic];
  }
  F functions;
  // Unlike the continuous distributions above, the Wilcoxon functions do not keep this pending
  // code: after the loop the status has to be kOK.
  Status status = kPrecision;
  double sum = 0.0;
  for (int k = 0; k <= m * n; ++k) {
    EXPECT_EQ(functions.WilcoxonCount(k, m, n), counts[k]);
    EXPECT_EQ(functions.WilcoxonCount(k, n, m), counts[k]);
    sum += counts[k] / 126.0;
    // An argument that rounding has left just below a whole number must still include that number,
    // hence k - 1e-8.
    ExpectClose(functions.CumulativeWilcoxonDistribution(status, k - 1e-8, m, n, true, false), sum,
                1e-14);
    EXPECT_NEAR(functions.CumulativeWilcoxonDistribution(status, k, m, n, false, false), 1.0 - sum,
                1e-14);
    // The sum carries rounding errors of its own, so the quantile needs some tolerance to return k
    // and not k + 1.
    EXPECT_EQ(functions.QuantileWilcoxonDistribution(status, sum, m, n, true, false), k);
  }
  EXPECT_EQ(status, kOK);
  EXPECT_EQ(functions.WilcoxonCount(-1, m, n), 0.0);
  EXPECT_EQ(functions.WilcoxonCount(m * n + 1, m, n), 0.0);
}

TEST(StatisticalFunctions, WilcoxonOfLargeSamplesIsNearlyNormal) {
  F functions;
  Status status = kOK;
  EXPECT_TRUE(F::IsExactWilcoxon(200, 200));
  EXPECT_FALSE(F::IsExactWilcoxon(600, 600));
  // Half of the arrangements lie below the middle.
  for (const auto& [m, n] : {std::pair(199, 225), {199, 1001}, {301, 401}, {421, 601}}) {
    // Each product m * n is odd, such as 199 * 225 = 44775. The distribution is symmetric, so the
    // values 0 to 22387 hold exactly half of the probability and none lies in the middle.
    EXPECT_NEAR(functions.CumulativeWilcoxonDistribution(status, m * n / 2, m, n, true, false), 0.5,
                1e-10);
  }
  EXPECT_TRUE(F::IsNaN(functions.WilcoxonCount(3, 600, 600)));
  for (const double size : {200.0, 600.0}) {
    const double q = functions.QuantileWilcoxonDistribution(status, 0.025, size, size, true, false);
    // The variance is m * n * (m + n + 1) / 12. For two samples of 200 sigma is 1156, and the
    // quantile is expected near 20000 - 2266 = 17734.
    const double sigma = std::sqrt(size * size * (2.0 * size + 1.0) / 12.0);
    EXPECT_NEAR(q, 0.5 * size * size - 1.959964 * sigma, 3.0);
    // The quantile is the smallest whole number whose cumulated probability reaches 0.025, so the
    // one before it must still fall short.
    EXPECT_GE(functions.CumulativeWilcoxonDistribution(status, q, size, size, true, false), 0.025);
    EXPECT_LT(functions.CumulativeWilcoxonDistribution(status, q - 1, size, size, true, false),
              0.025);
  }
}

TEST(StatisticalFunctions, KendallCountsInversions) {
  std::vector<int> items = {0, 1, 2, 3, 4};
  std::vector<double> counts(11, 0.0);
  // Starting from sorted items, next_permutation visits each of the 120 orders once and then
  // reports that none is left. Five items have 10 pairs, so inversions run from 0 to 10.
  do {
    int inversions = 0;
    for (int i = 0; i < 5; ++i) {
      for (int j = 0; j < i; ++j) inversions += items[j] > items[i];
    }
    ++counts[inversions];
  } while (std::ranges::next_permutation(items).found);

  std::vector<std::vector<double>> cache;
  // The first two entries check the edges: below the range the probability is 0, and NaN turns
  // into kNotANumber without spoiling its neighbours.
  std::vector<double> values = {-1.0, kIEEENaN}, expected = {0.0, F::kNotANumber};
  for (int k = 0; k <= 10; ++k) {
    EXPECT_EQ(F::KendallCount(k, 5, cache), counts[k]);
    values.push_back(k);
    expected.push_back(std::accumulate(counts.begin(), counts.begin() + k + 1, 0.0) / 120.0);
  }
  Status status = kPrecision;
  // The vector is both input and output: each value is replaced by its probability. The pending
  // code is cleared on the way.
  F::CumulativeKendallDistribution(status, values, 5);
  EXPECT_EQ(status, kOK);
  for (std::size_t i = 0; i < values.size(); ++i) EXPECT_DOUBLE_EQ(values[i], expected[i]);

  // The exact distribution and the approximation of larger sets meet.
  std::vector<double> exact = {0.5 * 170 * 169 / 2 - 1000.0};
  // The standard deviation grows nearly like n to the power 1.5. Scaling the distance of 1000 from
  // the mean accordingly puts both arguments at about the same 2.7 deviations, so their
  // probabilities can be compared.
  std::vector<double> approximate = {0.5 * 171 * 170 / 2 - 1000.0 * std::pow(171.0 / 170.0, 1.5)};
  F::CumulativeKendallDistribution(status, exact, 170);
  F::CumulativeKendallDistribution(status, approximate, 171);
  EXPECT_NEAR(exact[0], approximate[0], 1e-3);
}

TEST(StatisticalFunctions, ExtremeArgumentsGiveTheRightValueOrACode) {
  using F = CStatisticalFunctions;
  auto status = CQTXError::QTX_OK;
  // ln F is normal with the variance 2/df1 + 2/df2 here.
  EXPECT_NEAR(F::CumulativeFDistribution(status, 1.002, 1e6, 1e6, false, false), 0.158897, 1e-5);
  EXPECT_NEAR(F::QuantileFDistribution(status, 0.158897, 1e6, 1e6, false, false), 1.002, 1e-6);
  // With equal parameters the distribution is symmetric about 0.5, whatever their size.
  EXPECT_NEAR(F::CumulativeBetaDistribution(status, 0.5, 1e15, 1e15, true, false), 0.5, 1e-9);
  EXPECT_NEAR(
      F::CumulativeBetaDistribution(status, 0.250001, 1.0000001e10, 3.0000003e10, true, false),
      F::CumulativeBetaDistribution(status, 0.250001, 1e10, 3e10, true, false), 1e-7);
  // For a tiny first argument a the beta function is about 1 / a, so the logarithm is 200 * ln(10)
  // although gamma itself overflows for both arguments.
  EXPECT_NEAR(F::LogBeta(status, 1e-200, 1e200), 200.0 * std::log(10.0), 1e-9);
  EXPECT_NEAR(F::CumulativeGammaDistribution(status, 1e-307, 100.0, 1.0, true, true),
              100.0 * std::log(1e-307) - std::lgamma(101.0), 1e-8);
  // The product 200 * 280 = 56000 is even, so 28000 is the centre. By symmetry, at most 27999 is
  // as likely as at least 28001, and the two probabilities add up to 1.
  EXPECT_NEAR(F().CumulativeWilcoxonDistribution(status, 27999, 200, 280, true, false) +
                  F().CumulativeWilcoxonDistribution(status, 28000, 200, 280, true, false),
              1.0, 1e-11);
  EXPECT_EQ(status, CQTXError::QTX_OK);

  // Reads the code and clears the status in one step, so that each check below sees only the call
  // before it.
  const auto code = [&] { return std::exchange(status, CQTXError::QTX_OK); };
  F::CumulativeBetaDistribution(status, 0.5, F::kInfinity, 2.0, true, false);
  EXPECT_EQ(code(), CQTXError::CSTATISTICAL_FUNCTIONS_RANGE);
  F().CumulativeWilcoxonDistribution(status, 0, 2, 500001, true, false);
  EXPECT_EQ(code(), CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION);
  // For such a small shape the quantile is about p to the power 100000: 1e-100000 for 0.1 and
  // still 1e-4576 for 0.9. Both underflow to 0, which must be reported.
  for (const double p : {0.1, 0.9}) {
    EXPECT_EQ(F::QuantileGammaDistribution(status, p, 1e-5, 1.0, true, false), 0.0);
    EXPECT_EQ(code(), CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW);
    EXPECT_EQ(F::QuantileBetaDistribution(status, p, 1e-5, 2.0, true, false), 0.0);
    EXPECT_EQ(code(), CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW);
  }
}

}  // namespace
}  // namespace ZELM::QTX
