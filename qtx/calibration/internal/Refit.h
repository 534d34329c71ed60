#pragma once

#include <memory>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX::internal {

// Recalibrates by the reference masses of one spectrum, which determine less than those that an
// instrument is calibrated with: what the mode does not fit stays as it is, where
// CCalibrator::Calibrate() may drop it. False when the new constants are not usable.
inline bool Refit(CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                  const std::vector<double>& raw, const std::vector<double>& mass) {
  const std::unique_ptr<CCalibratorImp> strategy(calibrator.GetStrategy());
  if (!strategy || !strategy->Refit(calibrator, mode, raw, mass)) return false;
  calibrator.SetCalibConstants(*strategy->GetCalibConstantsRef());
  return calibrator.GetCalibrationError() == CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX::internal
