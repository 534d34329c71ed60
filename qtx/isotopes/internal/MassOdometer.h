#pragma once

#include <span>

namespace ZELM::QTX::internal {

// How many there are of one element or building block, and how many there may be.
struct Wheel {
  double mass;  // of one
  unsigned int minimum, maximum;
  unsigned int count = minimum;

  bool Allows(unsigned int number) const { return minimum <= number && number <= maximum; }
};

// Goes through the combinations of counts whose mass does not exceed a limit, the last wheel
// fastest. The first combination has all wheels at their minimum, whatever it weighs.
//
//   MassOdometer odometer(wheels, limit);
//   do Use(odometer.Mass()); while (odometer.Next());
class MassOdometer {
 public:
  MassOdometer(std::span<Wheel* const> wheels, double limit) : m_wheels(wheels), m_limit(limit) {
    for (Wheel* wheel : wheels) {
      wheel->count = wheel->minimum;
      // A loss, which has a negative mass, makes room for more of the others.
      if (wheel->mass < 0.0) m_limit -= wheel->mass * (double(wheel->maximum) - wheel->minimum);
    }
  }

  double Mass() const {
    double mass = 0.0;
    for (const Wheel* wheel : m_wheels) mass += wheel->count * wheel->mass;
    return mass;
  }

  bool Next() {
    for (auto next = m_wheels.rbegin(); next != m_wheels.rend(); ++next) {
      Wheel& wheel = **next;
      if (wheel.count < wheel.maximum && Mass() + wheel.mass <= m_limit) {
        ++wheel.count;
        return true;
      }
      wheel.count = wheel.minimum;
    }
    return false;
  }

 private:
  std::span<Wheel* const> m_wheels;
  double m_limit;
};

}  // namespace ZELM::QTX::internal
