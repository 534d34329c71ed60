#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX::internal {

// A range of masses and the calibrator of the spectrum that it belongs to, as parameters hold them.
class CalibratedRange {
 public:
  // Masses from 0 on. Nothing compares the two ends.
  bool Set_StartMass(double mass) { return m_startMass.SetIf(mass >= 0.0, mass); }
  bool Get_StartMass(double& mass) const { return m_startMass.Get(mass); }
  bool Set_EndMass(double mass) { return m_endMass.SetIf(mass >= 0.0, mass); }
  bool Get_EndMass(double& mass) const { return m_endMass.Get(mass); }

  // Keeps a copy; refuses a calibrator without calibration. The pointer given out belongs to this
  // object.
  bool Set_Calibrator(const CCalibrator& calibrator) {
    if (calibrator.GetStrategyID() == CCalibrationConstants::NO_CALIBRATION) return false;
    m_calibrator = ClonePtr<CCalibrator>(calibrator);
    return true;
  }
  bool Get_Calibrator(CCalibrator*& calibrator) const {
    if (m_calibrator) calibrator = m_calibrator.get();
    return static_cast<bool>(m_calibrator);
  }

 private:
  Setting<double> m_startMass;
  Setting<double> m_endMass;
  ClonePtr<CCalibrator> m_calibrator;
};

}  // namespace ZELM::QTX::internal
