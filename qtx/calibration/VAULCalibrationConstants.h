#pragma once

#include <tuple>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

// The constants of a fragment spectrum of the VAUL tandem time-of-flight technique. The mass of a
// fragment is a polynomial in the root of its flight time less a time correction. The polynomial is
// determined once, for the parent of a calibrant (the calibration data), and is scaled to the
// parent mass of each spectrum (the measurement data). Both have to be set.
class CVAULCalibrationConstants
    : public internal::ConstantsKind<CVAULCalibrationConstants, CCalibrationConstants::VAUL> {
 public:
  using Vector = std::vector<double>;

  CVAULCalibrationConstants() { m_nCalibMode = 0; }

  // The coefficients begin with the constant. The domain is that of the corrected flight times;
  // beyond it the polynomial goes on along its tangents.
  void Set_CalibData(const Vector& coefficients, double parentMass, double domainLow,
                     double domainHigh);
  // Masses are looked for between the first and the last index or, with an open range, anywhere.
  void Set_MeasData(const CTOFCalibrationConstants& tof, double parentMass, double timeCorrection,
                    int first, int last, bool openRange);
  void Set_MeasData(const CTOFCalibrationConstants& tof, double parentMass, double timeCorrection) {
    Set_MeasData(tof, parentMass, timeCorrection, 0, 0, true);
  }
  void Set_Data(const Vector& coefficients, double calibrationParentMass, double domainLow,
                double domainHigh, const CTOFCalibrationConstants& tof, double parentMass,
                double timeCorrection, int first, int last) {
    Set_CalibData(coefficients, calibrationParentMass, domainLow, domainHigh);
    Set_MeasData(tof, parentMass, timeCorrection, first, last, false);
  }
  void Set_Data(const Vector& coefficients, double calibrationParentMass, double domainLow,
                double domainHigh, const CTOFCalibrationConstants& tof, double parentMass,
                double timeCorrection) {
    Set_CalibData(coefficients, calibrationParentMass, domainLow, domainHigh);
    Set_MeasData(tof, parentMass, timeCorrection);
  }

  // The time correction in use. Get_MeasData() goes on giving the one that was measured.
  void Set_TimeCorr(double timeCorrection) { m_dTimeCorr = timeCorrection; }
  void Get_TimeCorr(double& timeCorrection) const { timeCorrection = m_dTimeCorr; }
  void Get_MeasData(CTOFCalibrationConstants& tof, double& parentMass, double& timeCorrection,
                    int& first, int& last, bool& openRange) const;
  void Get_CalibData(CTOFCalibrationConstants& tof, Vector& coefficients, double& parentMass) const;
  void Get_CalibData(CTOFCalibrationConstants& tof, Vector& coefficients, double& parentMass,
                     double& domainLow, double& domainHigh) const;

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  CTOFCalibrationConstants m_TOFConstants;
  unsigned int m_nOrder = 0;
  int m_nFirstIndex = 0;
  int m_nLastIndex = 0;
  bool m_bOpenRange = false;
  double m_dDomainLow = 0.0;
  double m_dDomainHigh = 0.0;
  double m_dMeasTimeCorr = 0.0;
  double m_dTimeCorr = 0.0;
  double m_dCalibParentMass = 0.0;
  double m_dParentMass = 0.0;
  Vector m_vdCalibCoefficients;
  Vector m_vdEffectiveCoefficients;  // for the parent of the measurement; the setters derive them
  int m_nCalibDataSet = 0;
  int m_nMeasDataSet = 0;

  static constexpr auto Fields() {
    using Self = CVAULCalibrationConstants;
    return std::tuple(&Self::m_TOFConstants, &Self::m_nOrder, &Self::m_nFirstIndex,
                      &Self::m_nLastIndex, &Self::m_bOpenRange, &Self::m_dDomainLow,
                      &Self::m_dDomainHigh, &Self::m_dMeasTimeCorr, &Self::m_dTimeCorr,
                      &Self::m_dCalibParentMass, &Self::m_dParentMass, &Self::m_vdCalibCoefficients,
                      &Self::m_vdEffectiveCoefficients, &Self::m_nCalibDataSet,
                      &Self::m_nMeasDataSet);
  }
  bool IsUsable() const;  // the mass has to rise throughout the domain
  bool IsComplete() const { return m_nCalibDataSet == 1 && m_nMeasDataSet == 1; }
  void SetAxis(const CTOFCalibrationConstants& axis) {
    m_TOFConstants.SetAxisFrom(axis, m_nFirstIndex, m_nLastIndex);
    if (m_bOpenRange) m_nFirstIndex = m_nLastIndex = 0;
  }
  void SetAxisFrom(const CVAULCalibrationConstants& other) {
    SetAxis(other.m_TOFConstants);
    Set_MeasData(m_TOFConstants, other.m_dParentMass, other.m_dMeasTimeCorr, m_nFirstIndex,
                 m_nLastIndex, m_bOpenRange);
  }

 private:
  friend class CVAULCalibImp;
  void InitInternalData();
  // Takes a polynomial that holds for the parent of the measurement.
  void SetFitted(const Vector& coefficients, double domainLow, double domainHigh);
  bool HasParents() const;
};

}  // namespace ZELM::QTX
