#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TemperatureCompensatedConstants.h"

namespace ZELM::QTX::internal {

// What the calibration types, as CCalibrator::GetStrategyID() gives them, have in common.

inline bool IsICR(int type) {
  return type == CCalibrationConstants::ICR ||
         type == CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION;
}

inline bool IsPlainTOF(int type) {
  return type == CCalibrationConstants::TOF || type == CCalibrationConstants::TOF2;
}
inline bool IsTemperatureCompensatedTOF(int type) {
  return type == CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED_V1 ||
         type == CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED ||
         type == CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED;
}
inline bool IsSecondGenerationTOF(int type) {
  return type == CCalibrationConstants::TOF2 ||
         type == CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED;
}

// Calls use(constants, law) with a copy of the constants of a time-of-flight calibrator, in their
// own class, and with the law in them: CTOFCalibrationConstants, or CTOF2CalibrationConstants for
// the second generation. Without temperatures, the law is the constants themselves. Does nothing
// for other types.
template <class Use>
void UseTOFConstants(const CCalibrator& calibrator, Use use) {
  const int type = calibrator.GetStrategyID();
  const auto plain = [&](auto constants) {
    calibrator.GetCalibConstants(&constants);
    use(constants, constants);
  };
  const auto compensated = [&](auto constants) {
    calibrator.GetCalibConstants(&constants);
    use(constants, constants.m_TOFConstants);
  };
  if (IsPlainTOF(type)) {
    IsSecondGenerationTOF(type) ? plain(CTOF2CalibrationConstants())
                                : plain(CTOFCalibrationConstants());
  } else if (IsTemperatureCompensatedTOF(type)) {
    IsSecondGenerationTOF(type) ? compensated(CTOF2TemperatureCompensatedCalibrationConstants())
                                : compensated(CTOFTemperatureCompensatedCalibrationConstants());
  }
}

}  // namespace ZELM::QTX::internal
