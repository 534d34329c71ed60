#pragma once

#include <type_traits>
#include <utility>

namespace ZELM::QTX::internal {

// One value of a parameter object, with a flag that tells whether the caller set it. While unset it
// holds the value it was constructed with.
template <class T>
class Setting {
 public:
  constexpr Setting() = default;
  constexpr explicit Setting(T unsetValue)
      : m_value(unsetValue), m_unsetValue(std::move(unsetValue)) {}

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

  void Unset() {
    m_value = m_unsetValue;
    m_isSet = false;
  }

 private:
  T m_value{};
  T m_unsetValue{};
  bool m_isSet = false;
};

// What a getter of a parameter gives, or the default while that setting is unset. Defaults are
// named constants of their parameter class:
//
//   using Settings = CMedianBaseLineParameter;
//   const double level = SettingOr(median, &Settings::Get_MedianLevel,
//   Settings::kDefaultMedianLevel);
template <class Parameter, class Owner, class T>
T SettingOr(const Parameter& parameter, bool (Owner::*get)(T&) const,
            std::type_identity_t<T> defaultValue) {
  T value = defaultValue;
  return (parameter.*get)(value) ? value : defaultValue;
}

}  // namespace ZELM::QTX::internal
