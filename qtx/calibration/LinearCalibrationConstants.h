/*
 * Holds the offset and slope of a line from raw value to mass; a default object has slope 0 and is
 * not usable until one is set.
 */
#pragma once

#include <tuple>

#include "qtx/calibration/CalibrationConstants.h"

namespace ZELM::QTX {

// The straight line from raw value to mass: mass = m_dMassAtZero + m_dMassPerRaw * raw.
class CLinearCalibrationConstants
    : public internal::ConstantsKind<CLinearCalibrationConstants, CCalibrationConstants::LINEAR> {
 public:
  CLinearCalibrationConstants() = default;
  CLinearCalibrationConstants(double massAtZero, double massPerRaw)
      : m_dMassAtZero(massAtZero), m_dMassPerRaw(massPerRaw) {}

  void Write(std::ostream& out) const override;
  void Read(std::istream& in) override;

  double m_dMassAtZero = 0.0;
  double m_dMassPerRaw = 0.0;

  static constexpr auto Fields() {
    return std::tuple(&CLinearCalibrationConstants::m_dMassAtZero,
                      &CLinearCalibrationConstants::m_dMassPerRaw);
  }
  // Inverting the line divides by the slope, so 0 is refused, as are negative slopes and NaN. With
  // offset 1 and slope 0.5, mass 6 belongs to raw value 10.
  bool IsUsable() const { return m_dMassPerRaw >= 1e-12; }
};

}  // namespace ZELM::QTX
