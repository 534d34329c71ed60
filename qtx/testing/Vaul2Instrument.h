#pragma once

#include <cmath>

#include "qtx/calibration/Vaul2CalibrationConstants.h"

namespace ZELM::QTX::internal {

// An instrument in which all times scale with the root of the parent mass.
inline double VaulTime(double parent) { return 700.0 * std::sqrt(parent); }
inline double FragmentFlightTime(double fragment, double parent) {
  const double x = std::sqrt(fragment / parent);
  return VaulTime(parent) + std::sqrt(parent) * (20.0 + x * (900.0 + x * (60.0 - 8.0 * x)));
}

inline CVaul2CalibrationConstants Vaul2Measurement(double parent, bool usePolynomialRange = true) {
  CVaul2CalibrationConstants constants;
  constants.Set_CalibData({}, {}, {}, CVaul2CalibrationConstants::kInterpolate, 1);
  constants.Set_MeasData({20000.0, 1.0, 0.0, 1e6, 0.0}, parent, VaulTime(parent), 0, 60000,
                         usePolynomialRange);
  return constants;
}

// The instrument's own law, given for the parent 1600.
inline CVaul2CalibrationConstants ExactVaul2Constants(double parent) {
  CVaul2CalibrationConstants constants = Vaul2Measurement(parent);
  constants.Set_CalibData({{{800.0, 900.0, 1.5, -0.005}, 1600.0, 5.0, 41.0}},
                          {{0.0, 1.0}, 2465.0, 60.0, 2465.0}, {},
                          CVaul2CalibrationConstants::kInterpolate, 1);
  return constants;
}

}  // namespace ZELM::QTX::internal
