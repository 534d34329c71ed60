#pragma once

#include <tuple>

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX {

// The constants of an ion-trap spectrum, whose scan ejects one mass after another. Data point i has
// the raw value
//
//   r = (m_dDelayPoints + i) / m_dPointsPerRaw,
//
// at which the scan has reached the mass m_dMassAtZero + m_dMassPerRaw * r + m_dMassQuadratic *
// r^2. The base calibration mode 1 keeps the quadratic term out of fits.
class CHalvornCalibrationConstants
    : public internal::ConstantsKind<CHalvornCalibrationConstants,
                                     CCalibrationConstants::ION_TRAP> {
 public:
  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  double m_dMassAtZero = 0.0;
  double m_dMassPerRaw = 0.0;
  double m_dMassQuadratic = 0.0;
  double m_dDelayPoints = 0.0;
  double m_dPointsPerRaw = 0.0;

  static constexpr auto Fields() {
    using Self = CHalvornCalibrationConstants;
    return std::tuple(&Self::m_dMassAtZero, &Self::m_dMassPerRaw, &Self::m_dMassQuadratic,
                      &Self::m_dDelayPoints, &Self::m_dPointsPerRaw);
  }
  bool IsUsable() const {
    return m_dDelayPoints >= 0.0 && m_dPointsPerRaw >= 1e-12 && m_dMassPerRaw >= 1e-12;
  }
  void SetAxisFrom(const CHalvornCalibrationConstants& other) {
    m_dDelayPoints = other.m_dDelayPoints;
    m_dPointsPerRaw = other.m_dPointsPerRaw;
  }
};

}  // namespace ZELM::QTX
