/*
 * Fits the constants of the ICR laws to pairs of frequency and mass, and turns a single mass into
 * a frequency. A full fit solves for new coefficients, stores them in m_current and then picks a
 * root in the law that has two. A common shift or scale corrects the present constants instead.
 * When FitICRLaw gives nothing, the old coefficients stay.
 */
#include "qtx/calibration/internal/icr/ICRCalibImp.h"

namespace ZELM::QTX {

using namespace internal;

double CICRCalibImp::MassToRaw(double mass) const {
  if (GetCalibrationStatus() && PreciseMassToMass(mass) <= 0.0) {
    return Refuse(CQTXError::CALIBRATOR_ARGUMENT);
  }
  return CyclotronType::MassToRaw(mass);
}

bool CICRCalibImp::Calibrate(const CCalibrator&, const Vector& raw, const Vector& mass) {
  Vector buffer;
  const Vector& masses = WithoutCorrection(mass, buffer);
  const auto fit = FitICRLaw(Mode().law, raw, masses, CoefficientsOf(m_current));
  if (!fit) return false;
  fit->StoreIn(m_current);
  // ChooseRoot reads the coefficients from m_current, so they have to be stored first.
  if (Mode().law == ICRLaw::kParabolaInMass) ChooseRoot(raw, masses);
  return FinishFit(true);
}

// Takes the root that comes closer to the reference masses.
void CICRCalibImp::ChooseRoot(const Vector& frequencies, const Vector& masses) {
  const auto sumOfSquares = [&](bool tilt) {
    const ICRFormulas formulas(CoefficientsOf(m_current), Mode().law, tilt, m_current.m_nTD);
    double sum = 0.0;
    bool haveMasses = true;
    for (std::size_t i = 0; i < std::min(frequencies.size(), masses.size()); ++i) {
      if (frequencies[i] <= 0.0) continue;
      // A frequency without a mass counts as mass 0, so its whole reference mass goes into the
      // sum.
      sum += std::pow(
          formulas.Mass<ICRLaw::kParabolaInMass>(frequencies[i], haveMasses) - masses[i], 2);
    }
    return sum;
  };
  // On a tie m_bTilt becomes false.
  m_current.m_bTilt = sumOfSquares(true) < sumOfSquares(false);
}

bool CICRCalibImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                             const Vector& raw, const Vector& mass) {
  const bool scales = mode == CCalibrator::CALIB_COMMON_SCALE;
  if (!scales && mode != CCalibrator::CALIB_COMMON_SHIFT) return Calibrate(calibrator, raw, mass);

  if (!CorrectConstants(scales, raw, mass)) return false;
  SetCalibrationError(CheckCalibData());
  return true;
}

void CICRCalibImp::SetMainCalibConstants(double ml3, double ml2, double ml1, int mode) {
  if (!HasBaseMode(mode, m_current.m_nCalibMode, kHighestPlainICRMode)) return;
  ICRCoefficients{ml1, ml2, ml3}.StoreIn(m_current);
  m_current.m_nCalibMode = mode;
  RecheckMainConstants();
}

}  // namespace ZELM::QTX
