/*
 * Adapts ICR calibration constants to the total ion current (TIC) of a spectrum. Each setter
 * stores its input and calls AdaptToTIC, which derives the adapted ML1, ML2 and ML3 from the
 * untouched originals, so setters may come in any order and repeated calls do not accumulate. Text
 * input is the exception: it restores the adapted values as they were written.
 */
#include "qtx/calibration/ICRSpaceChargeCorrection.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/ConstantsText.h"
#include "qtx/calibration/internal/icr/ICRModes.h"

namespace ZELM::QTX {

using namespace internal;

using Constants = CICRSpaceChargeCorrectionCalibrationConstants;

unsigned int CICRSpaceChargeCorrectionCalibrateData::Get_Size() const {
  std::vector<double> frequencies, masses;
  Get_RawData(frequencies);
  Get_RefData(masses);
  // A point counts only if it has a frequency, a mass and an intensity, so the shortest list
  // decides.
  return static_cast<unsigned int>(
      std::min({frequencies.size(), masses.size(), m_vIntensityData.size()}));
}

void Constants::Set_ICRCalibConstant(const CICRCalibrationConstants& constants) {
  m_ICRCalibConstant = constants;
  m_bICRCalibConstantSet = true;
  AdaptToTIC();
}

bool Constants::Get_ICRCalibConstant(CICRCalibrationConstants& constants) const {
  if (m_bICRCalibConstantSet) constants = m_ICRCalibConstant;
  return m_bICRCalibConstantSet;
}

void Constants::Set_TIC(double tic) {
  m_dTIC = tic;
  m_bTICSet = true;
  AdaptToTIC();
}

bool Constants::Get_TIC(double& tic) const {
  if (m_bTICSet) tic = m_dTIC;
  return m_bTICSet;
}

void Constants::Set_Data(const CICRCalibrationConstants& constants, double tic) {
  Set_ICRCalibConstant(constants);
  Set_TIC(tic);
}

bool Constants::Get_Data(CICRCalibrationConstants& constants, double& tic) const {
  // Fetched before the test below, so that the constants are delivered even when no TIC is set.
  const bool hasConstants = Get_ICRCalibConstant(constants);
  return Get_TIC(tic) && hasConstants;
}

void Constants::Set_TICFactor(double referenceTIC) {
  m_dTICFactor = referenceTIC;
  AdaptToTIC();
}

void Constants::Set_TICIntCoefficients(const std::vector<double>& coefficients) {
  m_vTICIntCoefficients = coefficients;
  AdaptToTIC();
}

void Constants::Set_CalibCoefficients(const std::vector<double>& correction) {
  m_vCalibCoefficients = correction;
  AdaptToTIC();
}

void Constants::AdaptToTIC() {
  const ICRMode& mode = SpaceChargeMode(m_ICRCalibConstant.m_nCalibMode);
  ICRCoefficients adapted = CoefficientsOf(m_ICRCalibConstant);
  if (!m_vTICIntCoefficients.empty()) {
    const auto c = [this](std::size_t i) {
      // A short list is allowed; its missing coefficients count as 0.
      return i < m_vTICIntCoefficients.size() ? m_vTICIntCoefficients[i] : 0.0;
    };
    // The relative deviation from the reference: a TIC of 1.5e6 against 1e6 gives 0.5.
    const double r = m_bTICSet ? (m_dTIC - m_dTICFactor) / m_dTICFactor : 0.0;
    if (mode.Has(ICRMode::kTICInML3)) adapted.ml3 += c(0) * r;
    if (mode.Has(ICRMode::kTICInML2)) adapted.ml2 += c(0) * r;
    if (mode.Has(ICRMode::kTICInML1)) adapted.ml1 += c(1) * r;
    if (mode.Has(ICRMode::kInverseTICInML3) && c(2) != 0.0) adapted.ml3 += c(2) / r;

    if (mode.Has(ICRMode::kOnePoint) && m_vCalibCoefficients.size() >= 2) {
      // The kind is stored as a double, so it is rounded before the comparison; 0.9999 counts as
      // 1.
      const double kind = std::trunc(m_vCalibCoefficients[0] + 0.5);
      const double value = m_vCalibCoefficients[1];
      if (kind == kFrequencyShift && mode.HasDeCAL()) adapted.ShiftFrequencies(mode.law, value);
      // Acts on the coefficients already adapted to the TIC. A value of 5 ppm scales the masses by
      // 1.000005.
      if (kind == kScaleInPPM) adapted.ScaleMasses(mode.law, value / 1e6 + 1.0);
    }
  }
  m_dAdaptedML3 = adapted.ml3;
  m_dAdaptedML2 = adapted.ml2;
  m_dAdaptedML1 = adapted.ml1;
}

void Constants::Write(std::ostream& out) const {
  WriteText(out, "V2.0CICRSCCCC", m_bICRCalibConstantSet, m_ICRCalibConstant, m_bTICSet, m_dTIC,
            m_dTICFactor, m_vTICIntCoefficients, m_vCalibCoefficients, m_dAdaptedML3, m_dAdaptedML2,
            m_dAdaptedML1);
}

void Constants::Read(std::istream& in) {
  const int version = ReadVersion(in, {"CICRSCCCC"}, {10, 20});
  ReadText(in, m_bICRCalibConstantSet, m_ICRCalibConstant, m_bTICSet, m_dTIC, m_dTICFactor,
           m_vTICIntCoefficients);
  // Version 1.0 has no such list; one left from earlier use must not survive.
  m_vCalibCoefficients.clear();
  if (version >= 20) ReadText(in, m_vCalibCoefficients);
  ReadText(in, m_dAdaptedML3, m_dAdaptedML2, m_dAdaptedML1);
  RequireComplete(in);
}

}  // namespace ZELM::QTX
