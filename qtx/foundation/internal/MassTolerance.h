#pragma once

#include <cmath>
#include <limits>

namespace ZELM::QTX::internal {

// The masses from low to high, both included. It is empty when high lies below low.
struct MassWindow {
  double low, high;

  constexpr bool Contains(double mass) const { return low <= mass && mass <= high; }
};

// How far a mass may lie from a reference mass: by a fixed difference, by a share of the reference,
// or by a fixed difference in 1/m, which is a fixed difference in the frequency of an ion
// cyclotron. Nothing lies within a negative tolerance, and NaN lies within none.
class MassTolerance {
 public:
  enum class Scale { kAbsolute, kRelative, kInverse };

  static constexpr double kPPM = 1e6;  // parts per million in a whole

  constexpr MassTolerance() = default;
  static constexpr MassTolerance Absolute(double mass) { return {Scale::kAbsolute, mass}; }
  static constexpr MassTolerance Relative(double share) { return {Scale::kRelative, share}; }
  static constexpr MassTolerance PPM(double ppm) { return Relative(ppm / kPPM); }
  static constexpr MassTolerance Inverse(double inverseMass) {
    return {Scale::kInverse, inverseMass};
  }

  constexpr Scale GetScale() const { return m_scale; }
  // In the unit of the scale, like Distance: a mass, a share (not ppm) or an inverse mass.
  constexpr double Value() const { return m_value; }
  constexpr MassTolerance operator*(double factor) const { return {m_scale, m_value * factor}; }

  // How far the mass lies above the reference, in the unit of the scale; negative below it.
  constexpr double Offset(double mass, double reference) const {
    if (m_scale == Scale::kInverse) return 1.0 / reference - 1.0 / mass;
    return m_scale == Scale::kRelative ? (mass - reference) / reference : mass - reference;
  }
  double Distance(double mass, double reference) const { return std::abs(Offset(mass, reference)); }

  // Whether `upper` lies above `lower` by more than the tolerance. A share is taken of `upper`.
  constexpr bool AreApart(double lower, double upper) const {
    return -Offset(lower, upper) > m_value;
  }

  // The masses within the tolerance of a reference, which is positive unless the scale is absolute.
  constexpr MassWindow Window(double reference) const {
    if (m_scale != Scale::kInverse) {
      return {reference - WidthAt(reference), reference + WidthAt(reference)};
    }
    const double share = m_value * reference;
    return {reference / (1.0 + share),
            share >= 1.0 ? std::numeric_limits<double>::infinity() : reference / (1.0 - share)};
  }
  // The tolerance as a difference of masses, and in ppm, near a mass.
  constexpr double WidthAt(double mass) const {
    if (m_scale == Scale::kAbsolute) return m_value;
    return m_scale == Scale::kRelative ? m_value * mass : m_value * mass * mass;
  }
  constexpr double PPMAt(double mass) const {
    if (m_scale == Scale::kAbsolute) return m_value * kPPM / mass;
    return m_scale == Scale::kRelative ? m_value * kPPM : m_value * kPPM * mass;
  }

 private:
  constexpr MassTolerance(Scale scale, double value) : m_scale(scale), m_value(value) {}

  Scale m_scale = Scale::kAbsolute;
  double m_value = 0.0;
};

}  // namespace ZELM::QTX::internal
