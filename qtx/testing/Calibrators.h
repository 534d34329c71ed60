#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX::internal {

// A calibrator under which the mass grows evenly with the index.
inline CCalibrator Linear(double massAtZero, double massPerPoint) {
  return CCalibrator(CLinearCalibrationConstants(massAtZero, massPerPoint));
}

}  // namespace ZELM::QTX::internal
