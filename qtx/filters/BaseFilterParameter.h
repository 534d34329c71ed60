#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/ClonePtr.h"
#include "qtx/foundation/Kind.h"
#include "qtx/foundation/Setting.h"

namespace ZELM::QTX {

// What all filters can be told: the range of masses that they work on, and the calibrator of the
// spectrum.
class CBaseFilterParameter : public CParameter {
 public:
  using Family = CBaseFilterParameter;

  // Masses from 0 on. Nothing compares the two ends.
  bool Set_StartMass(double mass) { return m_startMass.SetIf(mass >= 0.0, mass); }
  bool Get_StartMass(double& mass) const { return m_startMass.Get(mass); }
  bool Set_EndMass(double mass) { return m_endMass.SetIf(mass >= 0.0, mass); }
  bool Get_EndMass(double& mass) const { return m_endMass.Get(mass); }

  // Keeps a copy; refuses a calibrator without calibration. The pointer given out belongs to the
  // parameter.
  bool Set_Calibrator(const CCalibrator& calibrator);
  bool Get_Calibrator(CCalibrator*& calibrator) const;

  // A new object of the same class and contents, owned by the caller.
  CBaseFilterParameter* Copy() const { return DoCopy(); }

  // Takes over everything from an object of the same class, else range and calibrator alone.
  virtual CBaseFilterParameter& operator=(const CBaseFilterParameter& other);

 protected:
  CBaseFilterParameter() = default;
  CBaseFilterParameter(const CBaseFilterParameter&) = default;

  virtual CBaseFilterParameter* DoCopy() const = 0;
  virtual void InvalidateParameter() = 0;  // unsets everything
  void SetVariables(const CBaseFilterParameter& other);

 private:
  Setting<double> m_startMass;
  Setting<double> m_endMass;
  ClonePtr<CCalibrator> m_calibrator;
};

}  // namespace ZELM::QTX
