#include <boost/math/special_functions/erf.hpp>
#include <boost/math/tools/fraction.hpp>
#include <cfloat>
#include <cmath>
#include <numbers>

#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/internal/SaddlePoint.h"
#include "qtx/numerics/statistics/internal/TailProbability.h"

// A probability is computed as the tail on its own side of the bulk, where a series or a continued
// fraction converges fast. It comes as a factor to a kernel x^a e^-x or x^a (1 - x)^b, whose
// exponent is kept apart. So no digits are lost to 1 - p, and tails too small for a double still
// have their logarithm. The kernels are built from deviances, since the large logarithms of gamma
// functions would cancel.
//
// Quantiles are found by Newton's steps on the logarithm of the same tails.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Status = CQTXError::ERRORCODES;
using std::numbers::pi;
using std::numbers::sqrt2;

constexpr double kInfinity = CStatisticalFunctions::kInfinity;
constexpr double kNotANumber = CStatisticalFunctions::kNotANumber;

// From these parameters on the distribution is that of its limit.
constexpr double kManyDegreesOfFreedom = 400000.0;
constexpr double kLargeShape = 1000.0;
constexpr double kLargeBetaShapes = 1e10;

// The F distribution is that of its limit when one number of degrees of freedom dwarfs the other.
bool Dwarfs(double df, double other) { return df / kManyDegreesOfFreedom > std::fmax(other, 1.0); }

// Beyond these shapes the terms of the beta distribution overflow.
bool FitsBeta(double a, double b) { return std::fmax(a, b) <= 1e150; }

double OutOfRange(Status& status) {
  status = CQTXError::CSTATISTICAL_FUNCTIONS_RANGE;
  return kNotANumber;
}

// A quantile that lies above 0, or 0 with the code that tells of its loss.
double Positive(Status& status, double quantile) {
  if (quantile >= DBL_MIN || quantile != quantile) return quantile;
  status = CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW;
  return 0.0;
}

// A result in the class's own notation for infinities and what is not a number.
double Represented(double x) {
  return CStatisticalFunctions::IsNaN(x) ? kNotANumber
                                         : std::fmin(std::fmax(x, -kInfinity), kInfinity);
}

// The continued fraction of a generator of its terms, a over b.
template <class Terms>
double ContinuedFraction(Terms terms) {
  std::uintmax_t mostTerms = 100000;
  return boost::math::tools::continued_fraction_b(terms, DBL_EPSILON, mostTerms);
}

TailProbability NormalTail(double z) {
  constexpr double kAsymptotic = 37.0;  // erfc underflows soon after
  const double distance = std::abs(z);
  if (distance < kAsymptotic) return {z <= 0.0, 0.5 * std::erfc(distance / sqrt2)};
  const double s = 1.0 / (z * z);
  const double series = 1.0 - s * (1.0 - 3.0 * s * (1.0 - 5.0 * s * (1.0 - 7.0 * s)));
  return {z <= 0.0, series / (distance * std::sqrt(2.0 * pi)), -0.5 * z * z};
}

// ln(x^a e^-x / Gamma(a + 1))
double LogGammaKernel(double x, double a) {
  return -Deviance(a, x) - StirlingRemainder(a) - 0.5 * std::log(2.0 * pi * a);
}

// The gamma distribution with the shape a: a power series below the bulk, a continued fraction
// above.
TailProbability GammaTail(double x, double a) {
  const double kernel = LogGammaKernel(x, a);
  if (x <= 1.0 || x < a) {
    double sum = 1.0;
    double term = 1.0;
    for (double n = a + 1.0; term > DBL_EPSILON * sum; ++n) sum += term *= x / n;
    return {true, sum, kernel};
  }
  struct Terms {
    using result_type = std::pair<double, double>;
    double x, a, n = 0.0;
    result_type operator()() {
      const result_type term(n * (a - n), x - a + 2.0 * n + 1.0);
      ++n;
      return term;
    }
  };
  return {false, a / ContinuedFraction(Terms{x, a}), kernel};
}

// ln(x^a y^b / (a B(a, b))) with y = 1 - x
double LogBetaKernel(double x, double y, double a, double b) {
  const double n = a + b;
  return -Deviance(a, n * x) - Deviance(b, n * y) + StirlingRemainder(n) - StirlingRemainder(a) -
         StirlingRemainder(b) + 0.5 * std::log(b / a / (2.0 * pi * n));
}

// With two large shapes the fraction below needs too many terms. The signed root of the deviance,
// moved by the skewness, is normal there.
TailProbability BetaTailOfLargeShapes(double x, double y, double a, double b) {
  const double n = a + b;
  const double root = std::sqrt(2.0 * (Deviance(a, n * x) + Deviance(b, n * y)));
  const double skew = (b - a) / (3.0 * std::sqrt(a * b) * std::sqrt(n));
  const TailProbability normal = NormalTail(std::copysign(root, b * x - a * y) + skew);
  const double kernel = normal.isLower ? LogBetaKernel(x, y, a, b) : LogBetaKernel(y, x, b, a);
  const double factor = std::exp(normal.Log() - kernel);
  return std::isnormal(factor) ? TailProbability{normal.isLower, factor, kernel} : normal;
}

// The beta distribution at x = 1 - y; both are given, so that neither loses digits next to 1.
TailProbability BetaTail(double x, double y, double a, double b) {
  if (std::fmin(a, b) > kLargeBetaShapes) return BetaTailOfLargeShapes(x, y, a, b);
  const bool isLower = x * (a + b + 2.0) <= a + 1.0;
  if (!isLower) {
    std::swap(x, y);
    std::swap(a, b);
  }
  // The fraction of A. R. DiDonato and A. H. Morris
  struct Terms {
    using result_type = std::pair<double, double>;
    double x, y, a, b, n = 0.0;
    result_type operator()() {
      const double place = a + 2.0 * n;
      const double shared = n == 0.0 ? 0.0 : n * (b - n) * x / (place - 1.0);
      const result_type term(
          shared * (a + n - 1.0) * (a + b + n - 1.0) * x / (place - 1.0),
          n + shared + (a + n) * (a * y - b * x + 1.0 + n * (1.0 + y)) / (place + 1.0));
      ++n;
      return term;
    }
  };
  return {isLower, a / ContinuedFraction(Terms{x, y, a, b}), LogBetaKernel(x, y, a, b)};
}

// The beta distribution at 1/(1 + odds), which is where F and t distributions meet it.
TailProbability BetaTailAtOdds(double odds, double a, double b) {
  return BetaTail(1.0 / (1.0 + odds), 1.0 / (1.0 + 1.0 / odds), a, b);
}

TailProbability TTail(double x, double df) {
  const TailProbability both = BetaTailAtOdds(x * x / df, 0.5 * df, 0.5);  // P[|T| > |x|]
  if (both.isLower) return {x <= 0.0, 0.5 * both.factor, both.exponent};
  return {x <= 0.0, 0.5 * (1.0 - both.Value())};
}

// The logarithm of a tail with its slope over the logarithm of x, or of x/(1 - x). That slope
// follows from the kernel, the exponent of the tails above.
struct LogProbability {
  double value;
  double slope;
};

// Where the logarithm of a tail reaches the target. All tails here are log-concave: no tangent lies
// below the curve, and Newton's steps converge from any start. The bound keeps them where
// exponentials of u are finite.
template <class Tail>
double Solve(Status& status, double u, double target, Tail&& tailAt) {
  constexpr double kLongestStep = 30.0;
  for (int i = 0; i < 1000; ++i) {
    const LogProbability tail = tailAt(u);
    const double step = (target - tail.value) / tail.slope;
    u += std::fmin(std::fmax(step, -kLongestStep), kLongestStep);
    // The next step would be of the order of this one squared.
    if (std::abs(step) <= 1e-9 + 1e-14 * std::abs(u)) return u;
  }
  status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
  return u;
}

double NormalQuantile(Status& status, const TailProbability& tail) {
  constexpr double kSmallest = 1e-300;
  const double sign = tail.isLower ? -1.0 : 1.0;
  const double p = tail.Value();
  if (p > kSmallest) return sign * sqrt2 * boost::math::erfc_inv(2.0 * p);
  const double log = tail.Log();
  return sign * Solve(status, std::sqrt(-2.0 * log), log, [](double z) {
           const double logTail = NormalTail(z).Log();
           return LogProbability{logTail, -z - 1.0 / z};
         });
}

// The quantile of the gamma distribution with the shape a <= kLargeShape.
double GammaQuantile(Status& status, const TailProbability& tail, double a) {
  const double log = tail.Log();
  // The first term of the series, below the quantile, or the bound of Laurent and Massart above it.
  double start = (tail.On(true, true) + CStatisticalFunctions::LogGamma(status, a + 1.0)) / a;
  if (start < std::log(DBL_EPSILON)) return std::exp(start);
  if (!tail.isLower) start = std::log(a + std::sqrt(-2.0 * a * log) - log);
  return std::exp(Solve(status, start, log, [&](double logX) {
    const TailProbability reached = GammaTail(std::exp(logX), a);
    const double logTail = reached.On(tail.isLower, true);
    const double slope = a * std::exp(reached.exponent - logTail);
    return LogProbability{logTail, tail.isLower ? slope : -slope};
  }));
}

// The quantile x of the beta distribution as ln(x/(1 - x)).
double BetaQuantileLogit(Status& status, const TailProbability& tail, double a, double b) {
  // Next to 0 the lower tail is x^a / (a B(a, b)), and next to 1 the upper one likewise.
  const double logBeta = CStatisticalFunctions::LogBeta(status, a, b);
  const double farBelow = (tail.On(true, true) + std::log(a) + logBeta) / a;
  if (farBelow < std::log(DBL_EPSILON / (1.0 + b))) return farBelow;
  const double farAbove = (tail.On(false, true) + std::log(b) + logBeta) / b;
  if (farAbove < std::log(DBL_EPSILON / (1.0 + a))) return -farAbove;

  if (!tail.isLower) return -BetaQuantileLogit(status, {true, tail.factor, tail.exponent}, b, a);
  const double log = tail.Log();
  return Solve(status, std::fmin(farBelow, std::log(a / b)), log, [&](double logit) {
    const TailProbability reached = BetaTailAtOdds(std::exp(-logit), a, b);
    const double logTail = reached.On(true, true);
    const double exponentOfTail = reached.isLower ? a : b;
    return LogProbability{logTail, exponentOfTail * std::exp(reached.exponent - logTail)};
  });
}

}  // namespace

double CStatisticalFunctions::NormalDensity(Status& status, double x, double mean, double sigma,
                                            bool logScale) {
  if (!(sigma > 0.0)) return OutsideDomain(status);
  if (IsNaN(x) || IsNaN(mean)) return kNotANumber;
  const double z = (x - mean) / sigma;
  const double factor = 1.0 / (std::sqrt(2.0 * pi) * sigma);
  return Represented(logScale ? std::log(factor) - 0.5 * z * z : factor * std::exp(-0.5 * z * z));
}

double CStatisticalFunctions::TDensity(Status& status, double x, double df, bool logScale) {
  if (!(df > 0.0)) return OutsideDomain(status);
  if (IsNaN(x)) return kNotANumber;
  if (!IsFinite(x)) return TailZero(true, logScale);
  if (!IsFinite(df)) return NormalDensity(status, x, 0.0, 1.0, logScale);
  const double ratio = x * x / df;
  const double log = StirlingRemainder(0.5 * (df + 1.0)) - StirlingRemainder(0.5 * df) -
                     Deviance(0.5 * df, 0.5 * (df + 1.0)) - 0.5 * df * std::log1p(ratio) -
                     0.5 * std::log(2.0 * pi * (1.0 + ratio));
  return Represented(logScale ? log : std::exp(log));
}

double CStatisticalFunctions::CumulativeNormalDistribution(Status& status, double x, double mean,
                                                           double sigma, bool lowerTail,
                                                           bool logScale) {
  if (!(sigma >= 0.0)) return OutsideDomain(status);
  if (IsNaN(x) || IsNaN(mean)) return kNotANumber;
  const double z = (x - mean) / sigma;  // 0/0 at the step of a distribution without width
  if (!IsFinite(z)) return z < 0.0 ? TailZero(lowerTail, logScale) : TailOne(lowerTail, logScale);
  const double p = NormalTail(z).On(lowerTail, logScale);
  return std::abs(p) < DBL_MIN ? std::copysign(0.0, p) : p;  // subnormal numbers lack digits
}

double CStatisticalFunctions::QuantileNormalDistribution(Status& status, double p, double mean,
                                                         double sigma, bool lowerTail,
                                                         bool logScale) {
  if (!TailProbability::IsValid(p, logScale)) return OutsideDomain(status);
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  if (tail.IsZero()) return tail.isLower ? -kInfinity : kInfinity;
  if (!(sigma >= 0.0)) return OutsideDomain(status);
  if (sigma == 0.0) return Represented(mean);
  return Represented(mean + sigma * NormalQuantile(status, tail));
}

double CStatisticalFunctions::CumulativeTDistribution(Status& status, double x, double df,
                                                      bool lowerTail, bool logScale) {
  if (!(df > 0.0)) return OutsideDomain(status);
  if (IsNaN(x)) return kNotANumber;
  if (!IsFinite(x)) return x < 0.0 ? TailZero(lowerTail, logScale) : TailOne(lowerTail, logScale);
  if (df > kManyDegreesOfFreedom) {
    // Abramowitz and Stegun 26.7.8
    const double v = 0.25 / df;
    const double z = x * (1.0 - v) / std::hypot(1.0, std::sqrt(2.0 * v) * x);
    return CumulativeNormalDistribution(status, z, 0.0, 1.0, lowerTail, logScale);
  }
  return TTail(x, df).On(lowerTail, logScale);
}

double CStatisticalFunctions::QuantileTDistribution(Status& status, double p, double df,
                                                    bool lowerTail, bool logScale) {
  if (!TailProbability::IsValid(p, logScale)) return OutsideDomain(status);
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  if (tail.IsZero()) return tail.isLower ? -kInfinity : kInfinity;
  if (!(df >= 1.0)) return OutsideDomain(status);
  if (df > kManyDegreesOfFreedom) {
    const double v = 0.25 / df;
    const double z = NormalQuantile(status, tail);
    const double squeeze = (1.0 - v) * (1.0 - v) - 2.0 * v * z * z;
    return squeeze > 0.0 ? z / std::sqrt(squeeze) : std::copysign(kInfinity, z);
  }
  const auto both = TailProbability{true, 2.0 * tail.factor, tail.exponent}.Smaller();
  const double logOdds = -BetaQuantileLogit(status, both, 0.5 * df, 0.5);
  const double distance = std::sqrt(df) * std::exp(0.5 * logOdds);
  return Represented(tail.isLower ? -distance : distance);
}

double CStatisticalFunctions::CumulativeFDistribution(Status& status, double x, double df1,
                                                      double df2, bool lowerTail, bool logScale) {
  if (!(df1 > 0.0) || !(df2 > 0.0)) return OutsideDomain(status);
  if (IsNaN(x)) return kNotANumber;
  if (x <= 0.0) return TailZero(lowerTail, logScale);
  if (Dwarfs(df2, df1)) {
    return CumulativeChiSquareDistribution(status, x * df1, df1, lowerTail, logScale);
  }
  if (Dwarfs(df1, df2)) {
    return CumulativeChiSquareDistribution(status, df2 / x, df2, !lowerTail, logScale);
  }
  if (!FitsBeta(df1, df2)) return OutOfRange(status);
  return BetaTailAtOdds(x * df1 / df2, 0.5 * df2, 0.5 * df1).On(!lowerTail, logScale);
}

double CStatisticalFunctions::QuantileFDistribution(Status& status, double p, double df1,
                                                    double df2, bool lowerTail, bool logScale) {
  if (!(df1 > 0.0) || !(df2 > 0.0)) return OutsideDomain(status);
  if (!TailProbability::IsValid(p, logScale)) return OutsideDomain(status, 0.0);
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  if (tail.IsZero() && tail.isLower) return 0.0;
  if (Dwarfs(df2, df1)) {
    return QuantileChiSquareDistribution(status, p, df1, lowerTail, logScale) / df1;
  }
  if (Dwarfs(df1, df2)) {
    return df2 / QuantileChiSquareDistribution(status, p, df2, !lowerTail, logScale);
  }
  if (tail.IsZero()) return std::numeric_limits<double>::infinity();
  if (!FitsBeta(df1, df2)) return OutOfRange(status);
  const double logOdds = BetaQuantileLogit(status, tail, 0.5 * df1, 0.5 * df2);
  return Represented(Positive(status, df2 / df1 * std::exp(logOdds)));
}

double CStatisticalFunctions::CumulativeChiSquareDistribution(Status& status, double x, double df,
                                                              bool lowerTail, bool logScale) {
  return CumulativeGammaDistribution(status, x, 0.5 * df, 2.0, lowerTail, logScale);
}

double CStatisticalFunctions::QuantileChiSquareDistribution(Status& status, double p, double df,
                                                            bool lowerTail, bool logScale) {
  return QuantileGammaDistribution(status, p, 0.5 * df, 2.0, lowerTail, logScale);
}

double CStatisticalFunctions::CumulativeGammaDistribution(Status& status, double x, double shape,
                                                          double scale, bool lowerTail,
                                                          bool logScale) {
  if (!(shape > 0.0) || !(scale > 0.0)) return OutsideDomain(status);
  if (IsNaN(x)) return kNotANumber;
  x /= scale;
  if (x <= 0.0) return TailZero(lowerTail, logScale);
  if (shape > kLargeShape) {
    // Wilson and Hilferty: the cube root is nearly normal.
    const double z = 3.0 * std::sqrt(shape) * (std::cbrt(x / shape) + 1.0 / (9.0 * shape) - 1.0);
    return CumulativeNormalDistribution(status, z, 0.0, 1.0, lowerTail, logScale);
  }
  if (x > 1e8 * shape) return TailOne(lowerTail, logScale);
  return GammaTail(x, shape).On(lowerTail, logScale);
}

double CStatisticalFunctions::QuantileGammaDistribution(Status& status, double p, double shape,
                                                        double scale, bool lowerTail,
                                                        bool logScale) {
  if (!TailProbability::IsValid(p, logScale)) return OutsideDomain(status, 0.0);
  if (!(shape > 0.0) || !(scale > 0.0)) return OutsideDomain(status);
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  const double lower = tail.On(true, false);
  if (lower < 1e-100) return tail.IsZero() ? 0.0 : Positive(status, 0.0);
  if (lower > 0.999999999999) return kInfinity;
  if (shape > kLargeShape) {
    const double z = NormalQuantile(status, tail);
    const double root = 1.0 - 1.0 / (9.0 * shape) + z / (3.0 * std::sqrt(shape));
    return Represented(scale * shape * root * root * root);
  }
  return Represented(Positive(status, scale * GammaQuantile(status, tail, shape)));
}

double CStatisticalFunctions::CumulativeBetaDistribution(Status& status, double x, double a,
                                                         double b, bool lowerTail, bool logScale) {
  if (!(a > 0.0) || !(b > 0.0)) return OutsideDomain(status);
  if (IsNaN(x)) return kNotANumber;
  if (x <= 0.0) return TailZero(lowerTail, logScale);
  if (x >= 1.0) return TailOne(lowerTail, logScale);
  if (!FitsBeta(a, b)) return OutOfRange(status);
  return Represented(BetaTail(x, 1.0 - x, a, b).On(lowerTail, logScale));
}

double CStatisticalFunctions::QuantileBetaDistribution(Status& status, double p, double a, double b,
                                                       bool lowerTail, bool logScale) {
  if (!TailProbability::IsValid(p, logScale)) return OutsideDomain(status, 0.0);
  if (!(a >= 0.0) || !(b >= 0.0)) return OutsideDomain(status);
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  if (tail.IsZero()) return tail.isLower ? 0.0 : 1.0;
  if (a == 0.0 || b == 0.0) return a == 0.0 ? 0.0 : 1.0;  // all lies in one point
  if (!FitsBeta(a, b)) return OutOfRange(status);
  const double logit = BetaQuantileLogit(status, tail, a, b);
  return Represented(Positive(status, 1.0 / (1.0 + std::exp(-logit))));
}

}  // namespace ZELM::QTX
