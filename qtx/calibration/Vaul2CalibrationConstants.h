#pragma once

#include <tuple>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

// A power series, with the parent mass for which it holds and the range of its variable in which it
// was determined.
class CCalibPolynomial {
 public:
  CCalibPolynomial() = default;
  CCalibPolynomial(const std::vector<double>& coefficients, double parentMass, double low,
                   double high)
      : m_vdCoefficients(coefficients),
        m_dParentMass(parentMass),
        m_dRangeLow(low),
        m_dRangeHigh(high) {}
  CCalibPolynomial(const CCalibPolynomial&) = default;
  CCalibPolynomial& operator=(const CCalibPolynomial&) = default;
  virtual ~CCalibPolynomial() = default;

  bool operator==(const CCalibPolynomial& other) const;  // to 14 digits

  std::vector<double> m_vdCoefficients;  // the constant first
  double m_dParentMass = 0.0;
  double m_dRangeLow = 0.0;
  double m_dRangeHigh = 0.0;
};

// What does not start with the tag of a polynomial leaves it as it is.
std::ostream& operator<<(std::ostream& out, const CCalibPolynomial& polynomial);
std::istream& operator>>(std::istream& in, CCalibPolynomial& polynomial);

// The constants of a fragment spectrum of the VAUL2 technique, where one calibration serves all
// parent masses P. The calibration data are
//
// - a local polynomial for each parent of the calibrants: the flight time less the VAUL time, over
//   the root of the corrected fragment mass;
// - the global polynomial: the corrected over the true fragment mass, both scaled to one parent;
// - the C0 polynomial: the constant term of the local polynomials over the root of P.
//
// With the measurement data, which name the parent of the spectrum, they give the two polynomials
// that the conversions use. Both kinds of data have to be set, also before a calibrator is fitted
// to CVaul2CalibrateData.
class CVaul2CalibrationConstants
    : public internal::ConstantsKind<CVaul2CalibrationConstants, CCalibrationConstants::VAUL2> {
 public:
  // How the polynomial of the measurement follows from the local ones. Every other mode takes the
  // nearest, with the constant term of the C0 polynomial.
  static constexpr int kInterpolate = 0;         // between the two around the parent mass
  static constexpr int kNearestWithOwnTerm = 3;  // the nearest as it is

  CVaul2CalibrationConstants() { m_nCalibMode = 0; }

  // The local polynomials ascend by parent mass. Without useGlobalPolynomial, flight times are
  // turned into the corrected masses.
  void Set_CalibData(const std::vector<CCalibPolynomial>& localPolynomials,
                     const CCalibPolynomial& globalPolynomial,
                     const std::vector<double>& c0Coefficients, int interpolationMode,
                     int useGlobalPolynomial);
  void Get_CalibData(std::vector<CCalibPolynomial>& localPolynomials,
                     CCalibPolynomial& globalPolynomial, std::vector<double>& c0Coefficients,
                     int& interpolationMode, int& useGlobalPolynomial) const;
  // Flight times have a mass between the first and the last index or, with usePolynomialRange,
  // wherever the polynomial rises.
  void Set_MeasData(const CTOFCalibrationConstants& tof, double parentMass, double vaulTime,
                    int firstIndex, int lastIndex, bool usePolynomialRange);
  void Get_MeasData(CTOFCalibrationConstants& tof, double& parentMass, double& vaulTime,
                    int& firstIndex, int& lastIndex, bool& usePolynomialRange) const;

  // Single values; the polynomials of the measurement stay as they are. The time correction is what
  // the conversions take for the VAUL time.
  void Set_TOFCalibrationConstant(const CTOFCalibrationConstants& tof) { m_TOFConstants = tof; }
  void Get_TOFCalibrationConstant(CTOFCalibrationConstants& tof) const { tof = m_TOFConstants; }
  void Set_TimeCorr(double timeCorrection) { m_dTimeCorr = timeCorrection; }
  void Get_TimeCorr(double& timeCorrection) const { timeCorrection = m_dTimeCorr; }
  void Set_InterpolationMode(int mode) { m_nInterpolationMode = mode; }
  void Get_InterpolationMode(int& mode) const { mode = m_nInterpolationMode; }

  // The polynomials of the measurement.
  const CCalibPolynomial& Get_VaulPolynomial() const { return m_VaulPolynomial; }
  const CCalibPolynomial& Get_GlobalPolynomial() const { return m_GlobalPolynomial; }

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  CTOFCalibrationConstants m_TOFConstants;
  std::vector<CCalibPolynomial> m_vLocalPolynomials;
  CCalibPolynomial m_GlobalPolynomialRef;
  std::vector<double> m_vdC0Coefficients;
  int m_nInterpolationMode = kInterpolate;
  int m_nUseGlobalPolynomial = 0;
  double m_dVaulTime = 0.0;
  double m_dTimeCorr = 0.0;
  double m_dParentMass = 0.0;
  CCalibPolynomial m_VaulPolynomial;
  CCalibPolynomial m_GlobalPolynomial;
  int m_nFirstIndex = 0;
  int m_nLastIndex = 0;
  bool m_bUsePolynomialRange = false;
  int m_nCalibDataSet = 0;
  int m_nMeasDataSet = 0;

  static constexpr auto Fields() {
    using Self = CVaul2CalibrationConstants;
    return std::tuple(
        &Self::m_TOFConstants, &Self::m_vLocalPolynomials, &Self::m_GlobalPolynomialRef,
        &Self::m_vdC0Coefficients, &Self::m_nInterpolationMode, &Self::m_nUseGlobalPolynomial,
        &Self::m_dVaulTime, &Self::m_dTimeCorr, &Self::m_dParentMass, &Self::m_VaulPolynomial,
        &Self::m_GlobalPolynomial, &Self::m_nFirstIndex, &Self::m_nLastIndex,
        &Self::m_bUsePolynomialRange, &Self::m_nCalibDataSet, &Self::m_nMeasDataSet);
  }
  bool IsUsable() const;
  bool IsComplete() const { return m_nCalibDataSet == 1 && m_nMeasDataSet == 1; }
  void SetAxis(const CTOFCalibrationConstants& axis) {
    m_TOFConstants.SetAxisFrom(axis, m_nFirstIndex, m_nLastIndex);
  }
  void SetAxisFrom(const CVaul2CalibrationConstants& other) {
    SetAxis(other.m_TOFConstants);
    SetParent(other.m_dParentMass, other.m_dVaulTime);
  }

 private:
  friend class CVaul2CalibImp;

  void SetParent(double parentMass, double vaulTime) {
    Set_MeasData(m_TOFConstants, parentMass, vaulTime, m_nFirstIndex, m_nLastIndex,
                 m_bUsePolynomialRange);
  }
  void InitInternalData();
  // The index of the local polynomial whose parent is nearest to that of the measurement; there has
  // to be one.
  std::size_t NearestLocalPolynomial() const;
  void InterpolateFrom(std::size_t nearest);
};

}  // namespace ZELM::QTX
