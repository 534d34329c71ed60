#pragma once

#include <cmath>
#include <vector>

#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/calibration/internal/tof/FlightTimeFit.h"
#include "qtx/calibration/internal/tof/FlightTimeType.h"

namespace ZELM::QTX {

namespace internal {

// The flight-time law of CTOF2CalibrationConstants, mirrored at the time offset like TOFLaw. A mass
// factor of 0 leaves the term in the root of the mass out.
class TOF2Law {
 public:
  static constexpr int kHighestBaseMode = 3;

  explicit TOF2Law(const CTOF2CalibrationConstants& constants)
      : m_offset(constants.m_dTimeOffset),
        m_root(RootCoefficient(constants.m_dMassFactor)),
        m_square(constants.m_dQuadraticTerm),
        m_cube(constants.m_dCubicTerm),
        m_massOffset(constants.m_dMassOffset) {}

  static double RootCoefficient(double massFactor) {
    return massFactor == 0.0 ? 0.0
                             : std::sqrt(CTOFCalibrationConstants::kMassFactorScale / massFactor);
  }

  bool IsUsable() const { return true; }

  double FlightTime(double mass) const {
    const double x = mass + m_massOffset;
    const double time = Time(std::sqrt(std::abs(x)));
    return x < 0.0 ? m_offset - time : m_offset + time;
  }

  // The root of the quadratic part, which Newton's method corrects for the small cubic term.
  double Mass(double flightTime, bool& hasMass) const {
    const double time = std::abs(flightTime - m_offset);
    const double discriminant = Discriminant(time);
    if (discriminant < 0.0) {
      hasMass = false;
      return -m_massOffset;
    }
    const double divisor = m_root + std::sqrt(discriminant);
    double root = divisor == 0.0 ? 0.0 : 2.0 * time / divisor;
    if (m_cube != 0.0 && root > 0.0) {
      root *= time / Time(root);
      const double rootPerTime = 1.0 / (m_root + root * (2.0 * m_square + 3.0 * m_cube * root));
      root -= (Time(root) - time) * rootPerTime;
      root -= (Time(root) - time) * rootPerTime;
    }
    return (flightTime < m_offset ? -root * root : root * root) - m_massOffset;
  }

  bool IsTurningPoint(double flightTime) const {
    return m_square != 0.0 && flightTime >= m_offset && Discriminant(flightTime - m_offset) == 0.0;
  }

 private:
  double Time(double root) const { return root * (m_root + root * (m_square + root * m_cube)); }
  double Discriminant(double time) const { return m_root * m_root + 4.0 * m_square * time; }

  double m_offset;
  double m_root;
  double m_square;
  double m_cube;
  double m_massOffset;
};

}  // namespace internal

// The second generation of time-of-flight calibrations, which also finds the mass offset DM.
class CTOF2CalibImp
    : public internal::FlightTimeType<CTOF2CalibImp, CTOF2CalibrationConstants, internal::TOF2Law> {
 public:
  using Vector = std::vector<double>;

  using FlightTimeType::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass) override {
    return Calibrate(calibrator, raw, mass, true);
  }
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass) override {
    return Calibrate(calibrator, mode, raw, mass, Vector(raw.size(), 1.0));
  }
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const Vector& raw, const Vector& mass, const Vector& weights) override;
  // Keeps the cubic term and the mass offset, and the quadratic term where a mode gives a line.
  bool Refit(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
             const Vector& mass) override;
  // Fits one constant for each pair: the mass factor, the time offset, the quadratic term and, with
  // findDM, the mass offset and the cubic term.
  bool Calibrate(const CCalibrator& calibrator, const Vector& raw, const Vector& mass, bool findDM);

  // The first generation has no counterpart of the law: c0, c1 and c2 are -1.
  void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                               double& c2) const override;

 protected:
  // Whether the law has no turning point between two roots of masses.
  bool CheckMonotonicity(double lowRoot, double highRoot) const;

  // These take masses without the KWB correction.
  bool CalibrateQuadraticDM(const Vector& raw, const Vector& mass, const Vector& weights,
                            bool findDM) {
    return FitWithMassOffset(2, raw, mass, weights, findDM);
  }
  bool CalibrateCubicDM(const Vector& raw, const Vector& mass, const Vector& weights, bool findDM) {
    return FitWithMassOffset(3, raw, mass, weights, findDM);
  }
  static bool CalibrateFindDM0(const Vector& raw, const Vector& mass, const Vector& weights,
                               double& massOffset);

 private:
  bool Fit(CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw, const Vector& mass,
           const Vector& weights);
  bool FitPolynomial(const internal::FlightTimeFit& fit, bool keepsHigherTerms, const Vector& raw,
                     const Vector& mass);
  bool FitWithMassOffset(int degree, const Vector& raw, const Vector& mass, const Vector& weights,
                         bool findDM);
  bool FitMassOffsetAlone(const Vector& raw, const Vector& mass, const Vector& weights);
};

}  // namespace ZELM::QTX
