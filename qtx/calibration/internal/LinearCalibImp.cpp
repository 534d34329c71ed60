/*
 * Converts index to raw value to mass and back along the line mass = m_dMassAtZero + m_dMassPerRaw
 * * raw. The conversions read both constants from m_current; Calibrate(), ApplyRawBounds() and
 * SetMainCalibConstants() change them there. A mass from the line still passes through
 * MassToPreciseMass(), and a mass given by the caller through PreciseMassToMass() or
 * WithoutCorrection() before the line is inverted or fitted.
 */
#include "qtx/calibration/internal/LinearCalibImp.h"

#include <algorithm>

#include "qtx/numerics/Distributions.h"

namespace ZELM::QTX {

using namespace internal;

CQTXError::ERRORCODES CLinearCalibImp::IndexToRaw(const std::vector<int>& index,
                                                  std::vector<double>& raw) const {
  ConvertEach(index, raw, [offset = GetIndexOffset()](double i) { return i + offset; });
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CLinearCalibImp::DIndexToRaw(const std::vector<double>& index,
                                                   std::vector<double>& raw) const {
  ConvertEach(index, raw, [offset = GetIndexOffset()](double i) { return i + offset; });
  return CQTXError::QTX_OK;
}

double CLinearCalibImp::RawToMass(double raw) const {
  // A falling line still gives a mass for a raw value, so just a slope of 0 is refused here, while
  // MassToRaw() asks for a slope above 0.
  const ERRORCODES obstacle = Obstacle(m_current.m_dMassPerRaw != 0.0);
  if (obstacle != CQTXError::QTX_OK) return Refuse(obstacle);
  return MassToPreciseMass(m_current.m_dMassPerRaw * raw + m_current.m_dMassAtZero);
}

CQTXError::ERRORCODES CLinearCalibImp::RawToMass(const std::vector<double>& raw,
                                                 std::vector<double>& mass) const {
  const double a = m_current.m_dMassAtZero;
  const double b = m_current.m_dMassPerRaw;
  const ERRORCODES result =
      ConvertUnless(Obstacle(b != 0.0), raw, mass, [a, b](double r) { return b * r + a; });
  // After a refusal the vector holds placeholders, which must not be corrected as if they were
  // masses.
  if (result == CQTXError::QTX_OK) MassToPreciseMass(mass);
  return result;
}

double CLinearCalibImp::MassToRaw(double mass) const {
  const ERRORCODES obstacle = Obstacle(m_current.m_dMassPerRaw > 0.0);
  if (obstacle != CQTXError::QTX_OK) return Refuse(obstacle);
  return (PreciseMassToMass(mass) - m_current.m_dMassAtZero) / m_current.m_dMassPerRaw;
}

CQTXError::ERRORCODES CLinearCalibImp::MassToRaw(const std::vector<double>& mass,
                                                 std::vector<double>& raw) const {
  const double a = m_current.m_dMassAtZero;
  const double b = m_current.m_dMassPerRaw;
  // The output vector also serves as buffer for the uncorrected masses, so source and target of
  // this conversion may be the same vector.
  ConvertUnless(Obstacle(b > 0.0), WithoutCorrection(mass, raw), raw,
                [a, b](double m) { return (m - a) / b; });
  return GetCalibrationError();
}

bool CLinearCalibImp::Calibrate(const CCalibrator&, const std::vector<double>& raw,
                                const std::vector<double>& mass) {
  // The code below reads raw[0] and masses[0] and pairs the vectors by position, so it needs equal
  // sizes and at least one pair.
  if (!HasReferencePairs(raw, mass)) return false;

  std::vector<double> buffer;
  const std::vector<double>& masses = WithoutCorrection(mass, buffer);
  // References into m_current: the fit changes the constants directly, and a single pair is fitted
  // with the massAtZero already there.
  double& a = m_current.m_dMassAtZero;
  double& b = m_current.m_dMassPerRaw;
  if (raw.size() == 1) {
    // Written as a negation so that NaN is refused together with zero and negative values. The
    // constants are still unchanged at this point.
    if (!(raw[0] > 0.0)) {
      SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
      return false;
    }
    b = (masses[0] - a) / raw[0];
  } else if (raw.size() == 2) {
    // Equal raw values divide by zero here and leave constants that are not finite, which
    // FinishFit() has to judge.
    b = (masses[1] - masses[0]) / (raw[1] - raw[0]);
    a = (masses[1] * raw[0] - masses[0] * raw[1]) / (raw[0] - raw[1]);
  } else {
    double correlation = 0.0;
    CDistributions().DoLinearRegression(raw, masses, &a, &b, &correlation);
  }
  return FinishFit(true);
}

void CLinearCalibImp::ApplyRawBounds(double low, double) {
  m_current.m_dMassAtZero += m_current.m_dMassPerRaw * std::max(0, SaturatingCast<int>(low));
}

void CLinearCalibImp::SetMainCalibConstants(double massAtZero, double massPerRaw, double,
                                            int mode) {
  m_current.m_dMassAtZero = massAtZero;
  m_current.m_dMassPerRaw = massPerRaw;
  m_current.m_nCalibMode = mode;
  // Comes last, so that the check sees the new values together.
  RecheckMainConstants();
}

void CLinearCalibImp::GetMainCalibConstants(double& massAtZero, double& massPerRaw, double& unused,
                                            int& mode) const {
  massAtZero = m_current.m_dMassAtZero;
  massPerRaw = m_current.m_dMassPerRaw;
  unused = 0.0;
  mode = m_current.m_nCalibMode;
}

void CLinearCalibImp::SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const {
  massAtZero = m_current.m_dMassAtZero;
  massPerRaw = m_current.m_dMassPerRaw;
}

}  // namespace ZELM::QTX
