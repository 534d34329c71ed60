#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// The flight time of an ion is a polynomial in the root of its mass. A calibration fits some of the
// coefficients and keeps the others.
struct FlightTimeFit {
  // The coefficients to fit, a bit for each power.
  enum Coefficients : unsigned { kNone = 0, kConstant = 1, kRoot = 2, kSquare = 4 };

  // Of the flight time over the root of the mass.
  static constexpr double kSmallestSlope = 1e-8;

  unsigned fitted = kNone;
  bool isRobust = false;  // leaves outliers out

  // What a calibration mode fits to reference masses, of which those that were measured several
  // times count once. A single mass should not be repeated: its line is not determined. Modes that
  // are no fit give kNone.
  static FlightTimeFit OfMode(CCalibrator::ENUM_CALIB_MODE mode, const std::vector<double>& masses);

  bool Fits(Coefficients coefficient) const { return (fitted & coefficient) != 0; }

  // Fits the coefficients, lowest power first. False when the data do not determine them, or give
  // a law in which the flight time does not grow with the root of the mass.
  bool Run(const std::vector<double>& massRoots, const std::vector<double>& flightTimes,
           std::vector<double>& coefficients) const;
};

}  // namespace ZELM::QTX::internal
