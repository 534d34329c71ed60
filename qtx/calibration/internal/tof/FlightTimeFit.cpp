/*
 * Chooses which coefficients of a polynomial in the root of the mass are free, fits them to flight
 * times, and accepts only a result that can be turned back into masses. OfMode makes the choice
 * from the calibration mode and the reference masses, and Run carries it out. The two share a bit
 * mask in which bit p stands for the coefficient of power p. Coefficients that are not free enter
 * the fit with the caller's values.
 */
#include "qtx/calibration/internal/tof/FlightTimeFit.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/RobustPolynomFit.h"

namespace ZELM::QTX::internal {
namespace {

constexpr unsigned kOffset = FlightTimeFit::kConstant;
constexpr unsigned kRoot = FlightTimeFit::kRoot;
constexpr unsigned kSquare = FlightTimeFit::kSquare;
constexpr unsigned kLine = kOffset | kRoot;
constexpr unsigned kParabola = kLine | kSquare;

// What a calibration mode fits, by the number of reference masses.
struct Plan {
  CCalibrator::ENUM_CALIB_MODE mode;
  unsigned oneMass;
  unsigned twoMasses;
  unsigned moreMasses;
};

// The order of the rows is free, as they are searched by mode. A mode that keeps the offset with
// two masses spends both on the root and square terms.
constexpr Plan kPlans[] = {
    {CCalibrator::CALIB_DEFAULT, kRoot, kLine, kParabola},
    {CCalibrator::CALIB_OFFSET, kOffset, kOffset, kOffset},
    {CCalibrator::CALIB_SCALE, kRoot, kRoot, kRoot},
    {CCalibrator::CALIB_LINEAR, kRoot, kLine, kLine},
    {CCalibrator::CALIB_ROBUST, kRoot, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_OFFSET, kOffset, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_SCALE, kRoot, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_KEEP_OFFSET, kRoot, kRoot | kSquare, kParabola},
    {CCalibrator::CALIB_STRICTLY_LINEAR, kRoot, kLine, kLine},
};

// Fewer measurements do not tell outliers from the rest.
constexpr std::size_t kFewestPairsOfRobustFit = 10;

}  // namespace

FlightTimeFit FlightTimeFit::OfMode(CCalibrator::ENUM_CALIB_MODE mode,
                                    const std::vector<double>& masses) {
  const auto* plan = std::ranges::find(kPlans, mode, &Plan::mode);
  if (plan == std::end(kPlans) || masses.empty()) return {};
  // Repeated masses count once for the choice of terms: 500, 500 and 800 are two masses. The
  // robust fit counts all measurements instead.
  return {masses.size() == 1           ? plan->oneMass
          : DistinctCount(masses) <= 2 ? plan->twoMasses
                                       : plan->moreMasses,
          mode == CCalibrator::CALIB_ROBUST && masses.size() >= kFewestPairsOfRobustFit};
}

bool FlightTimeFit::Run(const std::vector<double>& massRoots,
                        const std::vector<double>& flightTimes,
                        std::vector<double>& coefficients) const {
  const bool hasMass = std::ranges::any_of(massRoots, [](double root) { return root > 0.0; });
  if (fitted == kNone || !hasMass) return false;

  CRobustPolynomFit fit;
  // The size of the vector sets the degree, and the check of the turning point reads the first
  // three entries.
  const int degree = static_cast<int>(coefficients.size()) - 1;
  if (fit.Init(massRoots, flightTimes, degree) != CQTXError::QTX_OK) return false;
  fit.SetCoefficients(coefficients);
  for (unsigned power = 0; power < coefficients.size(); ++power) {
    fit.SetCoefficientFlag((fitted >> power) & 1, power);
  }
  if ((isRobust ? fit.RobustFit() : fit.Fit()) != CQTXError::QTX_OK) return false;
  // The caller's vector is overwritten here, before the checks below, so it holds the new values
  // even when they return false.
  fit.GetCoefficients(coefficients);
  const auto slopeAt = [&](double root) {
    double slope = 0.0;
    // Horner's scheme for the derivative; three coefficients give c1 + 2 * c2 * root.
    for (std::size_t power = coefficients.size() - 1; power > 0; --power) {
      slope = slope * root + static_cast<double>(power) * coefficients[power];
    }
    return slope;
  };
  // Masses follow from the quadratic part, which gives none beyond its turning point.
  const auto isReached = [&](double flightTime) {
    // This is the discriminant of the quadratic for the root. With c1 = 100 and c2 = -1, times up
    // to 2500 from the offset are reached.
    return coefficients[1] * coefficients[1] +
               4.0 * coefficients[2] * std::abs(flightTime - coefficients[0]) >=
           0.0;
  };
  // Both checks are needed: with those numbers the slope is positive for roots below 50, yet a
  // scattered time may still lie beyond the turning point.
  return AllFinite(coefficients) && (!Fits(kRoot) || coefficients[1] > kSmallestSlope) &&
         std::ranges::all_of(massRoots, [&](double root) { return slopeAt(root) > 0.0; }) &&
         std::ranges::all_of(flightTimes, isReached);
}

}  // namespace ZELM::QTX::internal
