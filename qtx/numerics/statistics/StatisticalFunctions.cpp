/*
 * Computes gamma functions, binomial coefficients, elementary functions, roundings and series on
 * top of the C++ math library. Arguments are screened first, and Fail ends a calculation with a
 * code and a substitute result. The screens matter because kInfinity and kNotANumber are finite
 * doubles that would otherwise enter the arithmetic as ordinary numbers. Where large terms would
 * cancel, StirlingRemainder and Deviance take the place of the direct formula.
 */
#include "qtx/numerics/statistics/StatisticalFunctions.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/statistics/internal/SaddlePoint.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Status = CQTXError::ERRORCODES;

constexpr double kHalfPrecision = 0x1p-26;  // the square root of DBL_EPSILON

double Fail(Status& status, Status code, double result) {
  status = code;
  return result;
}

bool IsPoleOfGamma(double x) { return x <= 0.0 && x == std::floor(x); }

// Next to a negative integer half of the digits of x are lost, less where the result is a large
// logarithm.
bool IsNearPoleOfGamma(double x, double logarithm = 1.0) {
  // trunc(x - 0.5) is the integer nearest to a negative x: -2.9 gives -3. The distance is taken
  // relative to x, so -3 + 1e-9 gives 3.3e-10, below 1.5e-8, and counts as near. A logarithm of
  // -300 makes that zone 300 times narrower.
  return x < -0.5 && std::abs((x - std::trunc(x - 0.5)) * logarithm / x) < kHalfPrecision;
}

}  // namespace

double CStatisticalFunctions::Gamma(Status& status, double x) {
  constexpr double kLargest = 171.61447887182297;
  constexpr double kSmallest = -170.5674972726612;
  constexpr double kNearestToZero = 2.2474362225598545e-308;

  if (IsNaN(x)) return kNotANumber;
  if (x > kLargest) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, kInfinity);
  // Stands before the test for poles, so that -200 gives 0 with the underflow code although it is
  // a whole number.
  if (x < kSmallest) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW, 0.0);
  if (IsPoleOfGamma(x)) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, kNotANumber);
  if (std::abs(x) < kNearestToZero) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, std::copysign(kInfinity, x));
  }
  if (IsNearPoleOfGamma(x)) status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
  return std::tgamma(x);
}

double CStatisticalFunctions::LogGamma(Status& status, double x) {
  constexpr double kLargest = 2.5327372760800758e305;

  if (IsNaN(x)) return kNotANumber;
  if (IsPoleOfGamma(x) || std::abs(x) > kLargest) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, kInfinity);
  }
  int sign;  // std::lgamma would write it into a variable that all threads share
  const double logarithm = lgamma_r(x, &sign);
  if (IsNearPoleOfGamma(x, x < -10.0 ? logarithm : 1.0)) {
    status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
  }
  return logarithm;
}

double CStatisticalFunctions::LogBeta(Status& status, double a, double b) {
  const double p = std::min(a, b);
  const double q = std::max(a, b);
  if (IsNaN(a) || IsNaN(b) || p < 0.0) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  }
  if (p == 0.0) return kInfinity;
  if (!IsFinite(q)) return -kInfinity;
  // For larger q, LogGamma(q) and LogGamma(p + q) can be large and nearly equal, and their
  // difference would lose digits.
  if (q < 10.0) return LogGamma(status, p) + LogGamma(status, q) - LogGamma(status, p + q);
  // Stirling's formula for all three terms, with the linear parts cancelled by hand. The log1p
  // term is q ln(q / (p + q)), which stays accurate where p is small beside q.
  return StirlingRemainder(p) + StirlingRemainder(q) - StirlingRemainder(p + q) +
         0.5 * std::log(2.0 * std::numbers::pi / q) + (p - 0.5) * LogOfRatio(p, p + q) +
         q * std::log1p(-p / (p + q));
}

double CStatisticalFunctions::BinomialCoefficient(Status& status, double n, double k) {
  n = std::floor(n + 0.5);
  k = std::floor(k + 0.5);
  if (!(0.0 <= k && k <= n) || !IsFinite(n)) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  }
  k = std::min(k, n - k);
  long double count = 1.0;  // its range holds the product before the division
  for (double i = 1.0; i <= k; ++i) {
    // After step i, count is the coefficient of n - k + i over i, a whole number: 5 over 2 runs 1,
    // 4, 10. Dividing first would leave fractions.
    count = count * (n - k + i) / i;
    if (count > kInfinity) {
      return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, kInfinity);
    }
  }
  return std::floor(static_cast<double>(count) + 0.5);
}

double CStatisticalFunctions::LogBinomialCoefficient(Status& status, double n, double k) {
  return LogGamma(status, n + 1.0) - LogGamma(status, k + 1.0) - LogGamma(status, n - k + 1.0);
}

double CStatisticalFunctions::LogGammaCorrection(Status& status, double x) {
  constexpr double kUnderflow = 3.745194030963158e306;
  if (!(x >= 10.0)) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  if (x >= kUnderflow) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_UNDERFLOW, 0.0);
  return StirlingRemainder(x);
}

double CStatisticalFunctions::StirlingError(Status& status, double n) {
  if (!(n >= 0.0)) return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  return n == 0.0 ? 0.0 : StirlingRemainder(n);
}

double CStatisticalFunctions::DevianceTerm(Status& status, double x, double np) {
  // Clears a pending code too, so a caller has to look at the status before this call.
  status = CQTXError::QTX_OK;
  return Deviance(x, np);
}

double CStatisticalFunctions::Log1p(Status& status, double x) {
  if (IsNaN(x) || x < -1.0) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  }
  if (x == -1.0) return -kInfinity;
  if (x < -1.0 + kHalfPrecision) status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
  return std::log1p(x);
}

double CStatisticalFunctions::Expm1(Status& status, double x) {
  if (IsNaN(x)) return kNotANumber;
  const double result = std::expm1(x);
  return result <= kInfinity ? result
                             : Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_RANGE, kInfinity);
}

double CStatisticalFunctions::Atanh(double x) {
  if (!IsFinite(x)) return x;
  if (std::abs(x) == 1.0) return std::copysign(kInfinity, x);
  return std::abs(x) > 1.0 ? kNotANumber : std::atanh(x);
}

// kNotANumber is a finite double, so without the test its powers would overflow or turn into
// ordinary numbers.
double CStatisticalFunctions::PowerInt(double x, int n) { return IsFinite(x) ? std::pow(x, n) : x; }

double CStatisticalFunctions::RoundHalfEven(double x) {
  constexpr double kLargestHalf = 2147483647.0;
  constexpr double kRoundingErrors = 10.0 * DBL_EPSILON;
  const double raised = std::abs(x) + 0.5;
  double rounded = std::floor(raised);
  // 2.5 is raised to 3, whose fraction is 0, and the odd 3 goes back to 2; 3.5 is raised to 4 and
  // stays. From kLargestHalf on, a half goes away from zero.
  const bool isHalf = std::abs(x) < kLargestHalf && raised - rounded < kRoundingErrors;
  if (isHalf && std::fmod(rounded, 2.0) == 1.0) --rounded;
  return std::copysign(rounded, x);
}

double CStatisticalFunctions::RoundToDigits(double x, double digits) {
  const int places = SaturatingCast<int>(std::floor(std::min(digits, 308.0) + 0.5));
  if (places < -308) return std::copysign(0.0, x);
  const double power = PowerInt(10.0, std::abs(places));
  if (places <= 0) return RoundHalfEven(x / power) * power;
  // Scales only the fraction, so that a large whole part neither overflows nor costs digits: 1.25
  // to one digit is 1 + RoundHalfEven(2.5) / 10 = 1.2.
  const double whole = std::trunc(x);
  return whole + RoundHalfEven((x - whole) * power) / power;
}

double CStatisticalFunctions::Truncate(double x) { return std::trunc(x); }

double CStatisticalFunctions::ChebyshevEval(Status& status, double x, const double* a, int n) {
  if (a == nullptr || n < 1 || n > 1000 || !(std::abs(x) <= 1.1)) {
    return Fail(status, CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN, kNotANumber);
  }
  // Clenshaw's recurrence
  double b0 = 0.0, b1 = 0.0, b2 = 0.0;
  for (int i = n - 1; i >= 0; --i) {
    b2 = b1;
    b1 = b0;
    b0 = 2.0 * x * b1 - b2 + a[i];
  }
  // Taking half of b0 - b2 is what makes the first coefficient count half: with n = 1 the result
  // is a[0] / 2.
  return 0.5 * (b0 - b2);
}

int CStatisticalFunctions::ChebyshevInit(const double* a, int n, double eta) {
  if (a == nullptr) return 0;
  double error = 0.0;
  for (int i = n - 1; i >= 0; --i) {
    // Chebyshev polynomials stay within 1 on [-1, 1], so this sum bounds what the terms from i on
    // contribute there.
    error += std::abs(a[i]);
    if (error > eta) return i;
  }
  return 0;
}

double CStatisticalFunctions::PolynomialValue(double x, const double* c, unsigned int n) {
  if (c == nullptr) return kNotANumber;
  // Horner's scheme reads n + 1 coefficients: {2, 3, 4} with n = 2 and x = 10 runs 2, 23, 234.
  double value = c[0];
  for (unsigned int i = 1; i <= n; ++i) value = value * x + c[i];
  return value;
}

double CStatisticalFunctions::MonicPolynomialValue(double x, const double* c, unsigned int n) {
  if (c == nullptr) return kNotANumber;
  // Reads only n coefficients, as the leading 1 is the starting value: {3, 4} at x = 10 runs 1,
  // 13, 134.
  double value = 1.0;
  for (unsigned int i = 0; i < n; ++i) value = value * x + c[i];
  return value;
}

}  // namespace ZELM::QTX
