/*
 * Fits the constants of the flight-time law to pairs of raw flight times and reference masses. The
 * other Calibrate overloads end in the one that takes a mode and no weights, so weights do not
 * affect the result. It checks the references, then either shifts or scales the present constants
 * or passes the square roots of the masses to Fit, because the law is a polynomial in that root.
 * Both ways end in FinishFit, which gets the outcome.
 */
#include "qtx/calibration/internal/tof/TOFCalibImp.h"

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/calibration/internal/tof/FlightTimeFit.h"

namespace ZELM::QTX {

using namespace internal;

bool CTOFCalibImp::Calibrate(const CCalibrator& calibrator, const std::vector<double>& raw,
                             const std::vector<double>& mass) {
  return Calibrate(calibrator, CCalibrator::CALIB_DEFAULT, raw, mass);
}

bool CTOFCalibImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                             const std::vector<double>& raw, const std::vector<double>& mass,
                             const std::vector<double>&) {
  return Calibrate(calibrator, mode, raw, mass);
}

bool CTOFCalibImp::Calibrate(const CCalibrator&, CCalibrator::ENUM_CALIB_MODE mode,
                             const std::vector<double>& raw, const std::vector<double>& mass) {
  if (!HasReferenceMasses(raw, mass)) return false;
  if (mode == CCalibrator::CALIB_SHIFT_RAW || mode == CCalibrator::CALIB_SCALE_RAW) {
    const bool isFitted = ShiftOrScale(mode, raw, mass);
    // This has to come before FinishFit, so that the constants are complete when it runs.
    if (isFitted && IsLinear()) m_current.m_dQuadraticTerm = 0.0;
    return FinishFit(isFitted);
  }
  std::vector<double> massRoots;
  ConvertEach(mass, massRoots,
              [this](double value) { return std::sqrt(PreciseMassToMass(value)); });
  return FinishFit(Fit(mode, raw, massRoots));
}

bool CTOFCalibImp::Fit(CCalibrator::ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                       const std::vector<double>& massRoots) {
  FlightTimeFit fit = FlightTimeFit::OfMode(mode, massRoots);
  // With two distinct masses or fewer the choice of OfMode stands, so mode 7 can still fit the
  // quadratic term in base mode 1.
  if (IsLinear() && DistinctCount(massRoots) > 2) fit.fitted &= ~FlightTimeFit::kSquare;

  const bool dropsQuadraticTerm = IsLinear() || mode == CCalibrator::CALIB_DEFAULT ||
                                  mode == CCalibrator::CALIB_STRICTLY_LINEAR;
  std::vector<double> coefficients = {m_current.m_dTimeOffset, 0.0,
                                      dropsQuadraticTerm ? 0.0 : m_current.m_dQuadraticTerm};
  constexpr double kScale = CTOFCalibrationConstants::kMassFactorScale;
  if (!fit.Fits(FlightTimeFit::kRoot)) {
    // The negated comparison also refuses NaN. A mass factor of 402400 gives the fixed coefficient
    // sqrt(1e12 / 402400), about 1576.4.
    if (!(m_current.m_dMassFactor > 1e-8)) return false;
    coefficients[1] = std::sqrt(kScale / m_current.m_dMassFactor);
  }
  if (!fit.Run(massRoots, raw, coefficients)) return false;
  TakeCoefficients(coefficients, fit.Fits(FlightTimeFit::kRoot));
  return true;
}

void CTOFCalibImp::SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                                           double& c2) const {
  delay = m_current.m_dDelay;
  interval = m_current.m_dSampleInterval;
  c0 = m_current.m_dTimeOffset;
  c1 = m_current.m_dMassFactor;
  c2 = m_current.m_dQuadraticTerm;
}

}  // namespace ZELM::QTX
