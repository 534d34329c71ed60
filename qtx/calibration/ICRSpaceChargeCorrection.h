#pragma once

#include <tuple>
#include <vector>

#include "qtx/calibration/CalibrateData.h"
#include "qtx/calibration/ICRCalibrationConstants.h"

namespace ZELM::QTX {

// The ions in an ICR cell repel each other, so that their frequencies shift with their number. A
// calibration with space-charge correction follows this shift by the total ion current (TIC) of
// each spectrum. It is fitted to several spectra at once, with CCalibrator::Calibrate(mode, data).

// The reference peaks of one spectrum: frequencies as raw data, masses, intensities, and the TIC.
class CICRSpaceChargeCorrectionCalibrateData : public CBaseCalibrateData {
 public:
  E_DATA_ID GetClassID() const override { return ICR_SPACE_CHARGE_CORRECTION_CALIBRATE_DATA; }

  void Set_IntensityData(const std::vector<double>& values) { m_vIntensityData = values; }
  void Get_IntensityData(std::vector<double>& values) const { values = m_vIntensityData; }
  void Set_ChargeData(const std::vector<int>& charges) { m_vChargeData = charges; }  // only kept
  void Get_ChargeData(std::vector<int>& charges) const { charges = m_vChargeData; }
  void Set_TIC(double tic) {
    m_dTIC = tic;
    m_bTICSet = true;
  }
  // Tells whether it was set, and writes 0 if not.
  bool Get_TIC(double& tic) const {
    tic = m_dTIC;
    return m_bTICSet;
  }
  // The number of peaks that have a frequency, a mass and an intensity.
  unsigned int Get_Size() const;

 private:
  std::vector<double> m_vIntensityData;
  std::vector<int> m_vChargeData;
  double m_dTIC = 0.0;
  bool m_bTICSet = false;
};

// ICR constants that hold at a reference TIC, the TIC factor, and how they change with the relative
// deviation r = (TIC - factor) / factor of a spectrum. The mode of the ICR constants chooses the
// law, from 0 to 6 as CICRCalibrationConstants has them, or with the TIC coefficients c0, c1, ...:
//
//   mode     law of mode   adapted coefficients
//   14       4             ML2 + c0 r
//   15       5             ML2 + c0 r
//   25, 35   5             ML2 + c0 r and ML1 + c1 r
//   13, 16   6             ML3 + c0 r
//   23, 26   6             ML3 + c0 r
//   33       6             ML3 + c0 r + c2 / r
//
// The modes 23, 26 and 35 also fit how a peak shifts with its own intensity, as c2 and c4; c3 is
// the largest intensity. Conversions do not use these. A quadratic law is mirrored at its turning
// point, so that every mass has one frequency; values that have no counterpart give kNoValue.
class CICRSpaceChargeCorrectionCalibrationConstants
    : public internal::ConstantsKind<CICRSpaceChargeCorrectionCalibrationConstants,
                                     CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION> {
 public:
  static constexpr double kNoValue = 0x1p1023;
  // The kinds of a one-point correction.
  static constexpr double kFrequencyShift = 1.0;
  static constexpr double kScaleInPPM = 2.0;

  // Every setter adapts the coefficients anew. A getter with a result writes only what was set.
  void Set_ICRCalibConstant(const CICRCalibrationConstants& constants);
  bool Get_ICRCalibConstant(CICRCalibrationConstants& constants) const;
  void Set_TIC(double tic);
  bool Get_TIC(double& tic) const;
  void Set_Data(const CICRCalibrationConstants& constants, double tic);
  bool Get_Data(CICRCalibrationConstants& constants, double& tic) const;
  void Set_TICFactor(double referenceTIC);
  void Get_TICFactor(double& referenceTIC) const { referenceTIC = m_dTICFactor; }
  // Missing coefficients count as 0. Without any, the ICR constants hold as they are.
  void Set_TICIntCoefficients(const std::vector<double>& coefficients);
  void Get_TICIntCoefficients(std::vector<double>& coefficients) const {
    coefficients = m_vTICIntCoefficients;
  }
  // A one-point correction as its kind and its value. It acts in the modes 3 to 6, 13, 15, 16 and
  // 25, and only when there are TIC coefficients.
  void Set_CalibCoefficients(const std::vector<double>& correction);
  void Get_CalibCoefficients(std::vector<double>& correction) const {
    correction = m_vCalibCoefficients;
  }
  // For those who change the members directly.
  void AdaptToTIC();

  CQTXError::ERRORCODES CheckCalibData() const override {
    return m_bICRCalibConstantSet ? m_ICRCalibConstant.CheckCalibData()
                                  : CQTXError::CALIBRATOR_DATAINVALID;
  }
  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  CICRCalibrationConstants m_ICRCalibConstant;
  bool m_bICRCalibConstantSet = false;
  double m_dTIC = 0.0;
  bool m_bTICSet = false;
  double m_dTICFactor = 1.0;
  std::vector<double> m_vTICIntCoefficients;
  std::vector<double> m_vCalibCoefficients;
  // What the conversions use.
  double m_dAdaptedML3 = 0.0;
  double m_dAdaptedML2 = 0.0;
  double m_dAdaptedML1 = 0.0;

  // Whether the TIC was set makes no difference to a comparison.
  static constexpr auto Fields() {
    using Self = CICRSpaceChargeCorrectionCalibrationConstants;
    return std::tuple(&Self::m_ICRCalibConstant, &Self::m_bICRCalibConstantSet, &Self::m_dTIC,
                      &Self::m_dTICFactor, &Self::m_vTICIntCoefficients,
                      &Self::m_vCalibCoefficients, &Self::m_dAdaptedML3, &Self::m_dAdaptedML2,
                      &Self::m_dAdaptedML1);
  }
  bool IsUsable() const { return m_bICRCalibConstantSet; }
  void SetAxisFrom(const CICRSpaceChargeCorrectionCalibrationConstants& other) {
    m_ICRCalibConstant.SetAxisFrom(other.m_ICRCalibConstant);
    if (other.m_bTICSet) Set_TIC(other.m_dTIC);
  }
};

}  // namespace ZELM::QTX
