/*
 * Stores a clone of the given calibrator, lends it out by pointer, and carries range and
 * calibrator from one parameter to another.
 */
#include "qtx/filters/BaseFilterParameter.h"

namespace ZELM::QTX {

bool CBaseFilterParameter::Set_Calibrator(const CCalibrator& calibrator) {
  // A refused calibrator leaves the one stored before in place.
  if (calibrator.GetStrategyID() == CCalibrationConstants::NO_CALIBRATION) return false;
  m_calibrator = ClonePtr<CCalibrator>(calibrator);
  return true;
}

bool CBaseFilterParameter::Get_Calibrator(CCalibrator*& calibrator) const {
  // The object pointed to still belongs to this parameter. Without one the caller's pointer keeps
  // its value.
  if (m_calibrator) calibrator = m_calibrator.get();
  return static_cast<bool>(m_calibrator);
}

CBaseFilterParameter& CBaseFilterParameter::operator=(const CBaseFilterParameter& other) {
  SetVariables(other);
  return *this;
}

void CBaseFilterParameter::SetVariables(const CBaseFilterParameter& other) {
  m_startMass = other.m_startMass;
  m_endMass = other.m_endMass;
  m_calibrator = other.m_calibrator;
}

}  // namespace ZELM::QTX
