#pragma once

#include <cmath>
#include <tuple>

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX {

class CTOF2CalibrationConstants;

// The constants of a time-of-flight spectrum. Data point i was recorded at the flight time
//
//   m_dDelay + i * m_dSampleInterval,
//
// and an ion of mass m arrives at
//
//   m_dTimeOffset + sqrt(10^12 * m / m_dMassFactor) + m_dQuadraticTerm * m.
//
// Instruments give times in nanoseconds; any unit will do that all constants share. Masses are m/z.
// The base calibration mode 1 keeps the quadratic term out of every fit.
class CTOFCalibrationConstants
    : public internal::ConstantsKind<CTOFCalibrationConstants, CCalibrationConstants::TOF> {
 public:
  static constexpr double kMassFactorScale = 1e12;

  CTOFCalibrationConstants() = default;
  CTOFCalibrationConstants(double delay, double sampleInterval, double timeOffset,
                           double massFactor, double quadraticTerm)
      : m_dDelay(delay),
        m_dSampleInterval(sampleInterval),
        m_dTimeOffset(timeOffset),
        m_dMassFactor(massFactor),
        m_dQuadraticTerm(quadraticTerm) {}

  // Drops the cubic term and the mass offset.
  CTOFCalibrationConstants(const CTOF2CalibrationConstants& constants);

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  double m_dDelay = 0.0;
  double m_dSampleInterval = 0.0;
  double m_dTimeOffset = 0.0;
  double m_dMassFactor = 0.0;
  double m_dQuadraticTerm = 0.0;  // quadratic in the root of the mass

  static constexpr auto Fields() {
    using Self = CTOFCalibrationConstants;
    return std::tuple(&Self::m_dDelay, &Self::m_dSampleInterval, &Self::m_dTimeOffset,
                      &Self::m_dMassFactor, &Self::m_dQuadraticTerm);
  }
  bool IsUsable() const {
    return m_dSampleInterval >= 1e-12 && m_dMassFactor >= 1e-12 &&
           std::abs(m_dTimeOffset) <= m_dMassFactor && std::abs(m_dQuadraticTerm) <= m_dMassFactor;
  }
  void SetAxisFrom(const CTOFCalibrationConstants& other) {
    m_dDelay = other.m_dDelay;
    m_dSampleInterval = other.m_dSampleInterval;
  }
  // The same for constants that hold between two data points, which go on naming the same flight
  // times.
  template <class Index>
  void SetAxisFrom(const CTOFCalibrationConstants& other, Index& first, Index& last) {
    for (Index* index : {&first, &last}) {
      const double flightTime = m_dDelay + *index * m_dSampleInterval;
      const double moved = std::round((flightTime - other.m_dDelay) / other.m_dSampleInterval);
      if (std::isfinite(moved)) *index = internal::SaturatingCast<int>(moved);
    }
    SetAxisFrom(other);
  }
};

}  // namespace ZELM::QTX
