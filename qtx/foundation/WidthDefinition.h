#pragma once

namespace ZELM::QTX {

// A width on the mass axis, such as the accuracy of an instrument, and how it grows with the mass.
template <class T>
class WidthDefinition {
 public:
  enum E_WIDTH_MODE : int {
    WIDTH_UNDEFINED = 0,
    WIDTH_ABSOLUTE = 1,  // in units of mass
    WIDTH_PPM = 2,
    WIDTH_INVERSE = 3,  // a step in 1/m, as in an ion cyclotron
  };

  WidthDefinition() = default;
  WidthDefinition(int mode, T value) : m_mode(static_cast<E_WIDTH_MODE>(mode)), m_value(value) {}
  WidthDefinition(const WidthDefinition&) = default;
  virtual ~WidthDefinition() = default;
  virtual WidthDefinition& operator=(const WidthDefinition&) = default;

  bool IsDefined() const { return WIDTH_ABSOLUTE <= m_mode && m_mode <= WIDTH_INVERSE; }

  // The width in units of mass; 0.1 while it is not defined.
  T AtMass(T mass) const {
    switch (m_mode) {
      case WIDTH_ABSOLUTE:
        return m_value;
      case WIDTH_PPM:
        return m_value * mass / T(1e6);
      case WIDTH_INVERSE:
        return m_value * mass * mass / (T(1) - m_value * mass);
      default:
        return T(0.1);
    }
  }

  E_WIDTH_MODE m_mode = WIDTH_UNDEFINED;
  T m_value{};
};

}  // namespace ZELM::QTX
