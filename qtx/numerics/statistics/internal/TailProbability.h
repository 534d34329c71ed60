#pragma once

#include <cmath>
#include <numbers>

#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX {

namespace internal {

// The probability of one tail of a distribution, factor * e^exponent, which keeps its digits where
// it is too small for a double. The flags lowerTail and logScale of the distribution functions are
// interpreted here and nowhere else.
struct TailProbability {
  bool isLower;
  double factor;
  double exponent = 0.0;

  static bool IsValid(double p, bool logScale) {
    return !CStatisticalFunctions::IsNaN(p) && (logScale ? p <= 0.0 : 0.0 <= p && p <= 1.0);
  }

  // The tail that a valid probability means, or the other one: whichever has at most one half.
  static TailProbability Smaller(double p, bool lowerTail, bool logScale) {
    if (!logScale) return TailProbability{lowerTail, p}.Smaller();
    if (p <= -std::numbers::ln2) return {lowerTail, 1.0, p};
    return {!lowerTail, -std::expm1(p)};
  }
  TailProbability Smaller() const {
    return Value() <= 0.5 ? *this : TailProbability{!isLower, 1.0 - Value()};
  }

  double Value() const { return std::fmin(std::exp(exponent) * factor, 1.0); }
  double Log() const { return Finite(std::fmin(exponent + std::log(factor), 0.0)); }
  bool IsZero() const { return Log() == -CStatisticalFunctions::kInfinity; }

  // The probability of the wanted tail on the wanted scale.
  double On(bool lowerTail, bool logScale) const {
    if (lowerTail == isLower) return logScale ? Log() : Value();
    return logScale ? Finite(std::log1p(-Value())) : 1.0 - Value();
  }

 private:
  static double Finite(double log) {
    return log < -CStatisticalFunctions::kInfinity ? -CStatisticalFunctions::kInfinity : log;
  }
};

}  // namespace internal

// The probabilities of the impossible and of the certain, on the wanted scale.
inline double TailZero(bool lowerTail, bool logScale) {
  return internal::TailProbability{true, 0.0}.On(lowerTail, logScale);
}
inline double TailOne(bool lowerTail, bool logScale) { return TailZero(!lowerTail, logScale); }

namespace internal {

// What distributions and quantiles answer to arguments outside their domain.
inline double OutsideDomain(CQTXError::ERRORCODES& status,
                            double result = CStatisticalFunctions::kNotANumber) {
  status = CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN;
  return result;
}

}  // namespace internal

}  // namespace ZELM::QTX
