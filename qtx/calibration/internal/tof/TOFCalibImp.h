/*
 * Converts between flight times and masses by time = offset + root * sqrt(mass) + square * mass,
 * and declares the calibration that fits these constants. TOFLaw computes its coefficients once
 * from a set of constants and does not follow later changes of them. CTOFCalibImp hands this law
 * to FlightTimeType as a template argument and adds the fitting and the export of its constants.
 */
#pragma once

#include <cmath>
#include <vector>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/internal/tof/FlightTimeType.h"

namespace ZELM::QTX {

namespace internal {

// The flight-time law of CTOFCalibrationConstants. Negative masses, which noise at the start of a
// spectrum can have, are mirrored at the time offset.
class TOFLaw {
 public:
  static constexpr int kHighestBaseMode = 2;

  explicit TOFLaw(const CTOFCalibrationConstants& constants)
      : m_offset(constants.m_dTimeOffset),
        m_rootSquared(CTOFCalibrationConstants::kMassFactorScale / constants.m_dMassFactor),
        m_root(std::sqrt(m_rootSquared)),
        m_square(constants.m_dQuadraticTerm) {}

  // A mass factor of 0 makes the quotient infinite, and no finite time would come out.
  bool IsUsable() const { return !std::isinf(m_rootSquared); }

  double FlightTime(double mass) const {
    const double size = std::abs(mass);
    const double time = m_root * std::sqrt(size) + m_square * size;
    return mass < 0.0 ? m_offset - time : m_offset + time;
  }

  // Writes hasMass just to clear it, so the caller has to set it to true first. With root 1,
  // square -0.25 and offset 0, the time 0.75 has the discriminant 0.25 and gives 1.5 / 1.5 = 1,
  // the mass 1.
  double Mass(double flightTime, bool& hasMass) const {
    const double time = std::abs(flightTime - m_offset);
    const double discriminant = Discriminant(time);
    if (discriminant < 0.0) {
      hasMass = false;
      return 0.0;
    }
    // This form of the root does not cancel for small quadratic terms.
    const double root = 2.0 * time / (m_root + std::sqrt(discriminant));
    return flightTime < m_offset ? -root * root : root * root;
  }

  // Times below the offset do not count, so the mirrored side never reports a turning point.
  bool IsTurningPoint(double flightTime) const {
    return flightTime >= m_offset && Discriminant(flightTime - m_offset) == 0.0;
  }

 private:
  // Negative when a negative quadratic term keeps the law from reaching this time.
  double Discriminant(double time) const { return m_rootSquared + 4.0 * m_square * time; }

  double m_offset;
  double m_rootSquared;
  double m_root;
  double m_square;
};

}  // namespace internal

// The first generation of time-of-flight calibrations, which most spectra carry.
class CTOFCalibImp
    : public internal::FlightTimeType<CTOFCalibImp, CTOFCalibrationConstants, internal::TOFLaw> {
 public:
  using FlightTimeType::Calibrate;
  bool Calibrate(const CCalibrator& calibrator, const std::vector<double>& raw,
                 const std::vector<double>& mass) override;
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const std::vector<double>& raw, const std::vector<double>& mass) override;
  bool Calibrate(const CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode,
                 const std::vector<double>& raw, const std::vector<double>& mass,
                 const std::vector<double>& weights) override;

  void SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                               double& c2) const override;

 private:
  bool Fit(CCalibrator::ENUM_CALIB_MODE mode, const std::vector<double>& raw,
           const std::vector<double>& massRoots);
};

}  // namespace ZELM::QTX
