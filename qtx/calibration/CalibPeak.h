#pragma once

#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX {

// A peak as the recalibration sees it. Signal-to-noise ratio and charge are optional.
class CCalibPeak {
 public:
  CCalibPeak() = default;
  CCalibPeak(double mass, double intensity) { Set_Data(mass, intensity); }
  CCalibPeak(double mass, double intensity, double sn) { Set_Data(mass, intensity, sn); }
  CCalibPeak(double mass, double intensity, double sn, int charge) {
    Set_Data(mass, intensity, sn, charge);
  }

  // Values that are not given stay as they were.
  void Set_Data(double mass, double intensity) {
    m_mass = mass;
    m_intensity = intensity;
  }
  void Set_Data(double mass, double intensity, double sn) {
    Set_Data(mass, intensity);
    Set_SN(sn);
  }
  void Set_Data(double mass, double intensity, double sn, int charge) {
    Set_Data(mass, intensity, sn);
    Set_Charge(charge);
  }
  void Set_SN(double sn) { m_sn.Set(sn); }
  void Set_Charge(int charge) { m_charge.Set(charge); }

  // True when the value was given; only then it is written.
  bool Get_Mass(double& mass) const {
    mass = m_mass;
    return true;
  }
  bool Get_Intensity(double& intensity) const {
    intensity = m_intensity;
    return true;
  }
  bool Get_SN(double& sn) const { return m_sn.Get(sn); }
  bool Get_Charge(int& charge) const { return m_charge.Get(charge); }

 private:
  double m_mass = 0.0;
  double m_intensity = 0.0;
  internal::Setting<double> m_sn{1.0};
  internal::Setting<int> m_charge;
};

}  // namespace ZELM::QTX
