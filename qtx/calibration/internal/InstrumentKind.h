#pragma once

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX::internal {

// Whether a calibration type, as CCalibrator::GetStrategyID() gives it, is one of ICR spectra.
inline bool IsICR(int calibrationType) {
  return calibrationType == CCalibrationConstants::ICR ||
         calibrationType == CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION;
}

}  // namespace ZELM::QTX::internal
