#pragma once

#include <utility>

namespace ZELM::QTX::internal {

// One value of a parameter object, with a flag that tells whether the caller set it. While unset it
// holds the value it was constructed with.
template <class T>
class Setting {
 public:
  constexpr Setting() = default;
  constexpr explicit Setting(T unsetValue) : m_value(std::move(unsetValue)) {}

  // All setters tell whether the value was stored as it was given. This one takes any value.
  bool Set(T value) {
    m_value = std::move(value);
    m_isSet = true;
    return true;
  }

  // Takes the value when the condition holds; otherwise keeps what it had. A condition such as
  // `mass >= 0` refuses NaN as well.
  bool SetIf(bool condition, T value) {
    if (condition) Set(std::move(value));
    return condition;
  }

  // Takes the nearest value of [low, high]; tells whether that is the value given. NaN gives low.
  bool SetClamped(T value, T low, T high) {
    const bool fits = low <= value && value <= high;
    Set(fits ? value : value > high ? high : low);
    return fits;
  }

  // Takes low in place of smaller values and NaN.
  bool SetAtLeast(T value, T low) {
    const bool fits = value >= low;
    Set(fits ? value : low);
    return fits;
  }

  // Takes the value unless one is set.
  void SetDefault(T value) {
    if (!m_isSet) Set(std::move(value));
  }

  // Gives the value to be changed in place, and counts it as set.
  T& SetInPlace() {
    m_isSet = true;
    return m_value;
  }

  // Writes the value only when it is set; tells whether it is.
  bool Get(T& value) const {
    if (m_isSet) value = m_value;
    return m_isSet;
  }

  bool Has() const { return m_isSet; }
  const T& Value() const { return m_value; }

  void Unset(T unsetValue = T{}) { *this = Setting(std::move(unsetValue)); }

 private:
  T m_value{};
  bool m_isSet = false;
};

}  // namespace ZELM::QTX::internal
