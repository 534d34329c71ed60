/*
 * Converts between data point index, raw value and mass where the mass is a line or parabola over
 * the raw value, and fits that curve to reference pairs. The conversions copy m_current into a
 * Scan and compute with the copy. On the way to a mass the curve comes first and
 * MassToPreciseMass() second; on the way back the correction is applied before the curve is
 * solved. The fits work on masses treated in that same way, store constants once the result is
 * accepted, and end in FinishFit().
 */
#include "qtx/calibration/internal/HalvornCalibImp.h"

#include <algorithm>
#include <cmath>

#include "qtx/calibration/internal/DistinctCount.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The constants as values of their own, which no store into a vector can change.
struct Scan {
  // Conversions of masses can leave indexOffset at 0, since Mass() and RawOfMass() do not use
  // firstPoint.
  Scan(const CHalvornCalibrationConstants& constants, int indexOffset = 0)
      : c0(constants.m_dMassAtZero),
        c1(constants.m_dMassPerRaw),
        c2(constants.m_dMassQuadratic),
        firstPoint(constants.m_dDelayPoints + indexOffset),
        pointsPerRaw(constants.m_dPointsPerRaw) {}

  // With 400 delay points, an offset of 40 and 4 points per raw value, index 3560 lies at (440 +
  // 3560) / 4 = 1000. Index() is the inverse.
  double RawOfIndex(double index) const { return (firstPoint + index) / pointsPerRaw; }
  double Index(double raw) const { return pointsPerRaw * raw - firstPoint; }
  double Mass(double raw) const { return raw * (c2 * raw + c1) + c0; }

  // With both terms at 0 the mass is constant, and RawOfMass() would divide by zero.
  bool HasRawValues() const { return c1 != 0.0 || c2 != 0.0; }
  // On the branch on which the mass rises. Masses beyond its end give the turning point, if that is
  // a raw value.
  double RawOfMass(double mass) const {
    if (c2 == 0.0) return (mass - c0) / c1;
    const double discriminant = c1 * c1 + 4.0 * c2 * (mass - c0);
    const double root = discriminant < 0.0 ? 0.0 : std::sqrt(discriminant);
    // Both terms have the same sign, so they cannot cancel. For c1 = 1.5 and c2 = 1e-20 the root
    // rounds to 1.5 as well, and the usual root - c1 would lose the mass altogether.
    const double q = -0.5 * (c1 > 0.0 ? c1 + root : c1 - root);
    // For a positive c1 the rising branch is (c0 - mass) / q. For other c1 it is q / c2, passed
    // over if negative. Without a real solution the root is 0 and q / c2 becomes the turning point
    // -c1 / (2 * c2).
    const bool takesFarRoot = (c1 <= 0.0 || discriminant < 0.0) && q / c2 >= 0.0;
    return takesFarRoot ? q / c2 : (c0 - mass) / q;
  }

  double c0, c1, c2;
  double firstPoint;
  double pointsPerRaw;
};

// Whether a quadratic term is clearly more than the noise of reference masses, and leaves them
// rising.
bool BendsAndRises(double c1, double c2, const std::vector<double>& raw,
                   const std::vector<double>& masses) {
  constexpr double kLargestNoise = 5e-4;  // relative to the heaviest mass
  const auto [first, last] = std::ranges::minmax(raw);
  const double bend = std::abs(c2) * std::max(first * first, last * last);
  // The slope of a parabola changes linearly, so a positive slope at both ends is positive in
  // between too. The comparisons also fail for NaN, which leads Calibrate() to the line.
  return bend > kLargestNoise * std::ranges::max(masses) && c1 + 2.0 * c2 * first > 0.0 &&
         c1 + 2.0 * c2 * last > 0.0;
}

}  // namespace

double CHalvornCalibImp::DIndexToRaw(double index) const {
  return HasAxis() ? Scan(m_current, GetIndexOffset()).RawOfIndex(index) : 0.0;
}

int CHalvornCalibImp::RawToIndex(double raw) const { return RoundedIndex(RawToDIndex(raw)); }

double CHalvornCalibImp::RawToDIndex(double raw) const {
  return HasAxis() ? Scan(m_current, GetIndexOffset()).Index(raw) : 0.0;
}

CQTXError::ERRORCODES CHalvornCalibImp::IndexToRaw(const std::vector<int>& index,
                                                   Vector& raw) const {
  raw.assign(index.begin(), index.end());
  // The same vector is input and output here, so the conversion has to work in place.
  return DIndexToRaw(raw, raw);
}

CQTXError::ERRORCODES CHalvornCalibImp::DIndexToRaw(const Vector& index, Vector& raw) const {
  ConvertEach(index, raw,
              [scan = Scan(m_current, GetIndexOffset())](double i) { return scan.RawOfIndex(i); });
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CHalvornCalibImp::RawToIndex(const Vector& raw,
                                                   std::vector<int>& index) const {
  ConvertEach(raw, index, [scan = Scan(m_current), offset = GetIndexOffset()](double value) {
    // Rounds before the offset is subtracted, because trunc goes toward zero. With 400 delay
    // points, an offset of 40 and 4 points per raw value, 107.4 gives trunc(30.1) - 40 = -10;
    // subtracting first would give trunc(-9.9) = -9.
    return SaturatingCast<int>(std::trunc(scan.Index(value) + 0.5) - offset);
  });
  return CQTXError::QTX_OK;
}

// Gives for each value what the single RawToIndex() gives, with 0 where there is no axis.
// InnerCalibrationType converts its vectors through this method.
void CHalvornCalibImp::RawToIndexEach(const Vector& raw, std::vector<int>& index) const {
  ConvertEach(raw, index,
              [scan = Scan(m_current, GetIndexOffset()), hasAxis = HasAxis()](double value) {
                return hasAxis ? RoundedIndex(scan.Index(value)) : 0;
              });
}

CQTXError::ERRORCODES CHalvornCalibImp::RawToDIndex(const Vector& raw, Vector& index) const {
  ConvertEach(raw, index, [scan = Scan(m_current, GetIndexOffset())](double value) {
    return scan.Index(value);
  });
  return CQTXError::QTX_OK;
}

double CHalvornCalibImp::RawToMass(double raw) const {
  const ERRORCODES obstacle = Obstacle(m_current.m_dMassPerRaw != 0.0);
  if (obstacle == CQTXError::QTX_OK) return MassToPreciseMass(Scan(m_current).Mass(raw));
  Refuse(obstacle);
  return obstacle == CQTXError::CALIBRATOR_PARAMETER ? -1.0 : 0.0;
}

CQTXError::ERRORCODES CHalvornCalibImp::RawToMass(const Vector& raw, Vector& mass) const {
  const Scan scan(m_current);
  const ERRORCODES result = ConvertUnless(Obstacle(scan.c1 != 0.0), raw, mass,
                                          [scan](double value) { return scan.Mass(value); });
  if (result == CQTXError::QTX_OK) MassToPreciseMass(mass);
  return result;
}

double CHalvornCalibImp::MassToRaw(double mass) const {
  const Scan scan(m_current);
  // A parabola can be solved even when c1 is 0. A line has to rise or fall by at least 1e-8 per
  // raw value, while the vector form below asks just for a term other than 0.
  const ERRORCODES obstacle = Obstacle(scan.c2 != 0.0 || std::abs(scan.c1) >= 1e-8);
  return obstacle == CQTXError::QTX_OK ? scan.RawOfMass(PreciseMassToMass(mass)) : Refuse(obstacle);
}

CQTXError::ERRORCODES CHalvornCalibImp::MassToRaw(const Vector& mass, Vector& raw) const {
  const Scan scan(m_current);
  // raw is first the buffer for the corrected masses and then the output.
  return ConvertUnless(Obstacle(scan.HasRawValues()), WithoutCorrection(mass, raw), raw,
                       [scan](double value) { return scan.RawOfMass(value); });
}

bool CHalvornCalibImp::Calibrate(const CCalibrator&, const Vector& raw, const Vector& mass) {
  if (!HasReferencePairs(raw, mass) || raw.size() < 2) return false;
  Vector buffer;
  const Vector& masses = WithoutCorrection(mass, buffer);
  double c0 = 0.0, c1 = 0.0, c2 = 0.0;
  // Three distinct masses are the least for a parabola, and mode 1 asks for a line. If the
  // regression is skipped, c1 and c2 stay 0, BendsAndRises() finds no positive slope, and
  // FitLine() also resets the quadratic term to 0.
  if (DistinctCount(masses) > 2 && m_current.m_nCalibMode != 1) {
    CDistributions().DoQuadraticRegression(raw, masses, &c0, &c1, &c2);
  }
  if (!BendsAndRises(c1, c2, raw, masses)) return FitLine(raw, masses, 0.0);
  m_current.m_dMassAtZero = c0;
  m_current.m_dMassPerRaw = c1;
  m_current.m_dMassQuadratic = c2;
  return FinishFit(true);
}

bool CHalvornCalibImp::Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                             const Vector& raw, const Vector& mass) {
  const bool givesLine = mode == CCalibrator::CALIB_SCALE || mode == CCalibrator::CALIB_LINEAR;
  // Two pairs cannot determine a parabola, so they get a line in the other modes too.
  if (!givesLine && raw.size() > 2) return Calibrate(calibrator, raw, mass);
  Vector buffer;
  return HasReferencePairs(raw, mass) && raw.size() >= 2 &&
         FitLine(raw, WithoutCorrection(mass, buffer), m_current.m_dMassQuadratic);
}

// The line through what a given quadratic term leaves of the masses.
bool CHalvornCalibImp::FitLine(const Vector& raw, const Vector& masses, double quadraticTerm) {
  Vector rest = masses;
  // masses must be at least as long as raw.
  for (std::size_t i = 0; i < raw.size(); ++i) rest[i] -= quadraticTerm * raw[i] * raw[i];
  const LeastSquaresLine line(raw, rest);
  // Equal raw values determine no slope. The sum is not finite if either part is not, and
  // m_current then keeps its old constants.
  if (!std::isfinite(line.Intercept() + line.Slope())) return false;
  m_current.m_dMassAtZero = line.Intercept();
  m_current.m_dMassPerRaw = line.Slope();
  m_current.m_dMassQuadratic = quadraticTerm;
  return FinishFit(true);
}

// The axis starts at its last data point at or before the bound.
void CHalvornCalibImp::ApplyRawBounds(double low, double) {
  const double pointsPerRaw = m_current.m_dPointsPerRaw;
  double first = m_current.m_dDelayPoints;
  // Moves by whole points, so a fraction in the delay stays. From 400 with low = 10.3 and 4 points
  // per raw value, trunc(41.2 - 400) = -358 leads to 42. That point lies at 10.5, beyond the
  // bound, so the last step goes back to 41, at 10.25.
  first += std::trunc(low * pointsPerRaw - first);
  if ((first + 1.0) / pointsPerRaw < low) first += 1.0;
  if (first / pointsPerRaw > low) first -= 1.0;
  if (std::isfinite(first)) m_current.m_dDelayPoints = first;
}

void CHalvornCalibImp::SetMainCalibConstants(double c0, double c1, double c2, int mode) {
  constexpr int kHighestBaseMode = 2;
  // A refused mode leaves the constants as they were, too.
  if (!HasBaseMode(mode, m_current.m_nCalibMode, kHighestBaseMode)) return;
  m_current.m_dMassAtZero = c0;
  m_current.m_dMassPerRaw = c1;
  m_current.m_dMassQuadratic = c2;
  m_current.m_nCalibMode = mode;
  RecheckMainConstants();
}

void CHalvornCalibImp::GetMainCalibConstants(double& c0, double& c1, double& c2, int& mode) const {
  c0 = m_current.m_dMassAtZero;
  c1 = m_current.m_dMassPerRaw;
  c2 = m_current.m_dMassQuadratic;
  mode = m_current.m_nCalibMode;
}

}  // namespace ZELM::QTX
