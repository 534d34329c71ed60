#pragma once

#include <tuple>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

// The constants of one segment of a post-source-decay spectrum. Fragments keep the velocity of
// their parent but not its energy, and are recorded in segments of ever lower reflector voltage.
// The TOF constants of the parent spectrum turn a flight time into an apparent mass x, and the mass
// of the fragment is a polynomial in the root of x, whose effective coefficients follow from the
// voltages and the parent mass. The polynomial holds between the first and the last index of the
// segment.
//
// These constants are not fitted to reference masses; they come from the instrument.
class CPSDCalibrationConstants
    : public internal::ConstantsKind<CPSDCalibrationConstants, CCalibrationConstants::PSD> {
 public:
  using Vector = std::vector<double>;

  enum ENUM_PSD_MODE : int {
    PSD_NOT_SET = 0,
    PSD_COEFFICIENTS = 1,   // a polynomial for the apparent mass per parent mass
    PSD_SPC_OCP = 2,        // the same (SPC), and one that corrects the segment voltage (OCP)
    PSD_VOLTAGE_RATIO = 3,  // an ideal reflector: mass = x * segment voltage / reflector voltage
  };

  CPSDCalibrationConstants() { m_nCalibMode = 0; }

  // One form for each mode. The reflector voltage is that of the parent spectrum. The last form
  // changes nothing when the parent mass, the segment voltage or the reference voltage is missing.
  void Init(const CTOFCalibrationConstants& tof, double reflectorVoltage, double segmentVoltage,
            double parentMass, int first, int last);
  void Init(const CTOFCalibrationConstants& tof, const Vector& coefficients,
            double reflectorVoltage, double segmentVoltage, double parentMass, int first, int last);
  void Init(const CTOFCalibrationConstants& tof, const Vector& spc, const Vector& ocp,
            double reflectorVoltage, double segmentVoltage, double parentMass,
            double spcReferenceVoltage, int first, int last);

  // These two act only in the modes with coefficients.
  void Set_USegment(double segmentVoltage) {
    if (m_nPSDMode != PSD_VOLTAGE_RATIO) Change(segmentVoltage, m_dParentMass);
  }
  void Set_MParent(double parentMass) {
    if (m_nPSDMode != PSD_VOLTAGE_RATIO) Change(m_dSegmentVoltage, parentMass);
  }
  // These two also set their mode.
  void Set_PSDCoefficients(const Vector& coefficients);
  void Set_SPCOCPCoefficients(const Vector& spc, const Vector& ocp, double spcReferenceVoltage);

  ENUM_PSD_MODE Get_PSDMode() const;
  void Get_Data(CTOFCalibrationConstants& tof, Vector& coefficients, double& reflectorVoltage,
                double& segmentVoltage, double& parentMass, int& first, int& last) const;
  void Get_Data(CTOFCalibrationConstants& tof, Vector& spc, Vector& ocp, double& reflectorVoltage,
                double& segmentVoltage, double& parentMass, double& spcReferenceVoltage, int& first,
                int& last) const;

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  CTOFCalibrationConstants m_TOFConstants;
  int m_nPSDMode = PSD_NOT_SET;
  double m_dReflectorVoltage = 0.0;
  double m_dSegmentVoltage = 0.0;
  double m_dParentMass = 0.0;
  double m_dSPCReferenceVoltage = 0.0;
  double m_dFirstIndex = 0.0;
  double m_dLastIndex = 0.0;
  Vector m_vdEffectiveCoefficients;  // all that the conversions use; the setters derive them
  Vector m_vdPSDCoefficients;
  Vector m_vdSPCCoefficients;
  Vector m_vdOCPCoefficients;

  static constexpr auto Fields() {
    using Self = CPSDCalibrationConstants;
    return std::tuple(&Self::m_TOFConstants, &Self::m_nPSDMode, &Self::m_dReflectorVoltage,
                      &Self::m_dSegmentVoltage, &Self::m_dParentMass, &Self::m_dSPCReferenceVoltage,
                      &Self::m_dFirstIndex, &Self::m_dLastIndex, &Self::m_vdEffectiveCoefficients,
                      &Self::m_vdPSDCoefficients, &Self::m_vdSPCCoefficients,
                      &Self::m_vdOCPCoefficients);
  }
  bool IsUsable() const;
  void SetAxis(const CTOFCalibrationConstants& axis) {
    m_TOFConstants.SetAxisFrom(axis, m_dFirstIndex, m_dLastIndex);
  }
  void SetAxisFrom(const CPSDCalibrationConstants& other) {
    SetAxis(other.m_TOFConstants);
    Change(other.m_dSegmentVoltage, other.m_dParentMass);
  }

 private:
  void SetSegment(const CTOFCalibrationConstants& tof, double reflectorVoltage,
                  double segmentVoltage, double parentMass, int first, int last);
  void Change(double segmentVoltage, double parentMass);
  void DeriveCoefficients();
};

}  // namespace ZELM::QTX
