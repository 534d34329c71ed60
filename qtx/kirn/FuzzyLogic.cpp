/*
 * Turns numbers into grades with ramps, Gaussian flanks and a logistic curve, and merges several
 * grades into one. Both Gaussian shapes go through one flank function, which falls back on the
 * linear ramp when the flank is too steep. The combinations differ in their strict part and in how
 * they take the mean; one blend weighs the two. Nothing is stored between calls.
 */
#include "qtx/kirn/FuzzyLogic.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX {
namespace {

constexpr double kSigmaOfHalfWidth = 0.849321800288019;  // 1 / sqrt(2 ln 2)
constexpr double kLogOf19 = 2.9444389791664403;          // the odds of 0.95 against 0.05

// Beyond a thousand standard deviations a flank gives way to the ramp through the same two points.
constexpr double kSteepestFlank = 0.001;

double Flank(double half, double full, double x, bool isOnFlank) {
  // With this sigma the exponent at half is -ln 2, which gives 0.5. At 1.5 times that distance
  // from full the grade is 2^-2.25, about 0.21.
  const double sigma = std::abs(full - half) * kSigmaOfHalfWidth;
  const double distance = std::abs(x - full);
  // The test for zero is needed for x == full, where the distance is 0 too and the Gaussian would
  // divide 0 by 0. The ramp then answers 0.5.
  if (kSteepestFlank * distance > sigma || sigma == 0.0) {
    // Starting at 2 * half - full puts half in the middle of the ramp, so it also gives 0.5 there
    // and 1 at full.
    return CFuzzyLogic::LinearMembership(2.0 * half - full, full, x);
  }
  return isOnFlank ? std::exp(-distance * distance / (2.0 * sigma * sigma)) : 1.0;
}

double Blend(double strict, double mean, double w) { return w * strict + (1.0 - w) * mean; }

}  // namespace

double CFuzzyLogic::LinearMembership(double a, double b, double x) {
  // A falling ramp works as well, since both differences change sign: a = 3, b = 1, x = 1.5 gives
  // -1.5 / -2 = 0.75.
  return a < b || a > b ? std::clamp((x - a) / (b - a), 0.0, 1.0) : 0.5;
}

double CFuzzyLogic::TrapezoidMembership(double a, double b, double c, double d, double x) {
  // Coming first, this keeps vertical sides from dividing by zero: with a == b, an x at a is
  // answered here.
  if (x <= a || x >= d) return 0.0;
  if (b <= x && x <= c) return 1.0;
  return x <= b ? (x - a) / (b - a) : (d - x) / (d - c);
}

double CFuzzyLogic::HalfGaussMembership(double a, double c, double x) {
  return Flank(a, c, x, (x < c && a < c) || (x > c && a > c));
}

double CFuzzyLogic::GaussTrapezoidMembership(double a, double b, double c, double d, double x) {
  if (x < b) return Flank(a, b, x, true);
  return x > c ? Flank(d, c, x, true) : 1.0;
}

double CFuzzyLogic::SigmoidMembership(double a, double b, double x) {
  // At x = b the exponent is ln 19, so the grade is 1 / (1 + 19) = 0.05. The curve rises when b
  // lies below a.
  return 1.0 / (1.0 + std::exp(-(x - a) * kLogOf19 / (a - b)));
}

double CFuzzyLogic::CompensatoryAnd2(double a, double b, double w) {
  return Blend(std::min(a, b), (a + b) / 2.0, w);
}

double CFuzzyLogic::CompensatoryAnd3(double a, double b, double c, double w) {
  return Blend(std::min({a, b, c}), (a + b + c) / 3.0, w);
}

double CFuzzyLogic::CompensatoryAnd4(double a, double b, double c, double d, double w) {
  return Blend(std::min({a, b, c, d}), (a + b + c + d) / 4.0, w);
}

double CFuzzyLogic::CompensatoryOr2(double a, double b, double w) {
  return Blend(std::max(a, b), (a + b) / 2.0, w);
}

double CFuzzyLogic::CompensatoryOr3(double a, double b, double c, double w) {
  return Blend(std::max({a, b, c}), (a + b + c) / 3.0, w);
}

double CFuzzyLogic::CompensatoryOr4(double a, double b, double c, double d, double w) {
  return Blend(std::max({a, b, c, d}), (a + b + c + d) / 4.0, w);
}

double CFuzzyLogic::CompensatoryDifference2(double a, double b, double w) {
  return Blend(std::abs(a - b), (a + b) / 2.0, w);
}

double CFuzzyLogic::WeightedCompensatoryOr2(double a, double wa, double c, double wc, double w) {
  // The weights shift only the mean, not the maximum, and their sum must not be 0. Grades 0.2 and
  // 0.6 with weights 1 and 3 have the mean 0.5; with w = 0.5 the result is 0.55.
  return Blend(std::max(a, c), (a * wa + c * wc) / (wa + wc), w);
}

}  // namespace ZELM::QTX
