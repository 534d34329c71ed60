#pragma once

#include <tuple>

#include "qtx/calibration/CalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"

namespace ZELM::QTX {

// The constants of the second generation of time-of-flight calibrations. The law is that of
// CTOFCalibrationConstants with two more terms: with x = m + m_dMassOffset, an ion of mass m
// arrives at
//
//   m_dTimeOffset + sqrt(10^12 * x / m_dMassFactor) + m_dQuadraticTerm * x + m_dCubicTerm * x^1.5.
//
// The base calibration mode is the degree of the law in the root of x, from 1 to 3.
class CTOF2CalibrationConstants
    : public internal::ConstantsKind<CTOF2CalibrationConstants, CCalibrationConstants::TOF2> {
 public:
  CTOF2CalibrationConstants() = default;
  CTOF2CalibrationConstants(const CTOFCalibrationConstants& constants, double cubicTerm = 0.0,
                            double massOffset = 0.0);

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  double m_dDelay = 0.0;
  double m_dSampleInterval = 0.0;
  double m_dTimeOffset = 0.0;
  double m_dMassFactor = 0.0;
  double m_dQuadraticTerm = 0.0;
  double m_dCubicTerm = 0.0;
  double m_dMassOffset = 0.0;

  static constexpr auto Fields() {
    using Self = CTOF2CalibrationConstants;
    return std::tuple(&Self::m_dDelay, &Self::m_dSampleInterval, &Self::m_dTimeOffset,
                      &Self::m_dMassFactor, &Self::m_dQuadraticTerm, &Self::m_dCubicTerm,
                      &Self::m_dMassOffset);
  }
  bool IsUsable() const { return CTOFCalibrationConstants(*this).IsUsable(); }
  void SetAxisFrom(const CTOF2CalibrationConstants& other) {
    m_dDelay = other.m_dDelay;
    m_dSampleInterval = other.m_dSampleInterval;
  }
};

}  // namespace ZELM::QTX
