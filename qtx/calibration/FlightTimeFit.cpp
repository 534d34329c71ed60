/*
 * Fits flight time as a polynomial in the square root of the mass. OfMode turns a calibration mode
 * and the number of reference pairs into the set of coefficients to fit, and Run carries out that
 * fit, holding the remaining coefficients at the values passed in.
 */
#include "qtx/calibration/FlightTimeFit.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "qtx/foundation/Numbers.h"
#include "qtx/numerics/RobustPolynomFit.h"

namespace ZELM::QTX {
namespace {

constexpr unsigned kLine = FlightTimeFit::CONSTANT | FlightTimeFit::ROOT;
constexpr unsigned kParabola = kLine | FlightTimeFit::SQUARE;

struct Plan {
  CCalibrator::ENUM_CALIB_MODE mode;
  unsigned onePair;
  unsigned twoPairs;
  unsigned morePairs;
};

// The fewer the pairs, the fewer coefficients are freed, so that the pairs can determine them.
// CALIB_QUADRATIC_KEEP_OFFSET with two pairs fits root and square and holds the constant; from
// three pairs on it frees all three.
constexpr Plan kPlans[] = {
    {CCalibrator::CALIB_DEFAULT, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_OFFSET, FlightTimeFit::CONSTANT, FlightTimeFit::CONSTANT,
     FlightTimeFit::CONSTANT},
    {CCalibrator::CALIB_SCALE, FlightTimeFit::ROOT, FlightTimeFit::ROOT, FlightTimeFit::ROOT},
    {CCalibrator::CALIB_LINEAR, FlightTimeFit::ROOT, kLine, kLine},
    {CCalibrator::CALIB_ROBUST, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_OFFSET, FlightTimeFit::CONSTANT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_SCALE, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_KEEP_OFFSET, FlightTimeFit::ROOT,
     FlightTimeFit::ROOT | FlightTimeFit::SQUARE, kParabola},
    {CCalibrator::CALIB_STRICTLY_LINEAR, FlightTimeFit::ROOT, kLine, kLine},
};

// Fewer reference masses do not tell outliers from the rest.
constexpr std::size_t kFewestPairsOfRobustFit = 10;

}  // namespace

FlightTimeFit FlightTimeFit::OfMode(CCalibrator::ENUM_CALIB_MODE mode, std::size_t pairs) {
  const auto* plan = std::ranges::find(kPlans, mode, &Plan::mode);
  if (plan == std::end(kPlans) || pairs == 0) return {};
  // CALIB_ROBUST with 9 pairs still gets an ordinary parabola; with 10 the robust fit takes over.
  return {pairs == 1   ? plan->onePair
          : pairs == 2 ? plan->twoPairs
                       : plan->morePairs,
          mode == CCalibrator::CALIB_ROBUST && pairs >= kFewestPairsOfRobustFit};
}

bool FlightTimeFit::Run(const std::vector<double>& massRoots,
                        const std::vector<double>& flightTimes,
                        std::vector<double>& coefficients) const {
  constexpr double kSmallestSlope = 1e-8;
  // If all roots are 0, the slope has no effect on the flight times and cannot be determined.
  const bool hasMass = std::ranges::any_of(massRoots, [](double root) { return root > 0.0; });
  if (fitted == NONE || !hasMass) return false;

  CRobustPolynomFit fit;
  const int degree = static_cast<int>(coefficients.size()) - 1;
  if (fit.Init(massRoots, flightTimes, degree) != CQTXError::QTX_OK) return false;
  fit.SetCoefficients(coefficients);
  for (unsigned power = 0; power < coefficients.size(); ++power) {
    // Bit k frees the coefficient of power k. Bits beyond the given coefficients are ignored, so
    // two coefficients turn a parabola into a line.
    fit.SetCoefficientFlag((fitted >> power) & 1, power);
  }
  if ((isRobust ? fit.RobustFit() : fit.Fit()) != CQTXError::QTX_OK) return false;
  fit.GetCoefficients(coefficients);
  // A slope near 0 could not be inverted to get masses from times.
  return AllFinite(coefficients) && std::abs(coefficients[1]) > kSmallestSlope;
}

}  // namespace ZELM::QTX
