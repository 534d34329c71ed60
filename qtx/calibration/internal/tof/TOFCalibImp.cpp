#include "qtx/calibration/internal/tof/TOFCalibImp.h"

#include "qtx/calibration/internal/tof/FlightTimeFit.h"
#include "qtx/numerics/internal/Averages.h"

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

bool CTOFCalibImp::Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                             const std::vector<double>& raw, const std::vector<double>& mass) {
  if (!HasReferencePairs(raw, mass)) return false;

  std::vector<double> massRoots = mass;
  PreciseMassToMass(massRoots);
  for (std::size_t i = 0; i < mass.size(); ++i) {
    if (!(mass[i] >= 0.0 && massRoots[i] >= 0.0)) {
      SetCalibrationError(CQTXError::CALIBRATOR_NOTINIT);
      return false;
    }
    massRoots[i] = std::sqrt(massRoots[i]);
  }

  switch (mode) {
    case CCalibrator::CALIB_SHIFT_RAW:
    case CCalibrator::CALIB_SCALE_RAW:
      return FinishFit(ShiftOrScale(calibrator, mode, raw, mass));
    default:
      return FinishFit(Fit(mode, raw, massRoots));
  }
}

bool CTOFCalibImp::Fit(CCalibrator::ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                       const std::vector<double>& massRoots) {
  FlightTimeFit fit = FlightTimeFit::OfMode(mode, raw.size());
  if (IsLinear() && raw.size() > 2) fit.fitted &= ~FlightTimeFit::kSquare;

  const bool dropsQuadraticTerm = IsLinear() || mode == CCalibrator::CALIB_DEFAULT ||
                                  mode == CCalibrator::CALIB_STRICTLY_LINEAR;
  std::vector<double> coefficients = {m_current.m_dTimeOffset, 0.0,
                                      dropsQuadraticTerm ? 0.0 : m_current.m_dQuadraticTerm};
  constexpr double kScale = CTOFCalibrationConstants::kMassFactorScale;
  if (!fit.Fits(FlightTimeFit::kRoot)) {
    if (!(m_current.m_dMassFactor > 1e-8)) return false;
    coefficients[1] = std::sqrt(kScale / m_current.m_dMassFactor);
  }
  if (!fit.Run(massRoots, raw, coefficients)) return false;

  m_current.m_dTimeOffset = coefficients[0];
  if (fit.Fits(FlightTimeFit::kRoot)) {
    m_current.m_dMassFactor = kScale / coefficients[1] / coefficients[1];
  }
  m_current.m_dQuadraticTerm = coefficients[2];
  return true;
}

// Brings the mean flight time of the reference masses to that of their peaks.
bool CTOFCalibImp::ShiftOrScale(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                                const std::vector<double>& raw, const std::vector<double>& mass) {
  std::vector<double> expected;
  SetCalibrationError(calibrator.MassToRaw(mass, expected));
  if (GetCalibrationError() != CQTXError::QTX_OK) return false;

  if (mode == CCalibrator::CALIB_SHIFT_RAW) {
    const double shift = Mean(raw) - Mean(expected);
    if (!std::isfinite(shift)) return false;
    m_current.m_dTimeOffset += shift;
  } else {
    const double scale = Mean(expected) / Mean(raw);
    if (!std::isfinite(scale)) return false;
    m_current.m_dMassFactor *= scale * scale;
  }
  if (IsLinear()) m_current.m_dQuadraticTerm = 0.0;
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
