#pragma once

#include <array>
#include <cstddef>
#include <limits>

namespace ZELM::QTX {

// A point in a space of N dimensions, such as mass, time, mobility and intensity.
template <class T, std::size_t N>
class CPoint {
 public:
  // All coordinates take the value.
  constexpr explicit CPoint(T value) { coordinates.fill(value); }
  constexpr CPoint(const CPoint&) = default;
  constexpr CPoint& operator=(const CPoint&) = default;
  constexpr virtual ~CPoint() {}

  std::array<T, N> coordinates{};
};

// Two such points.
template <class T, std::size_t N>
class CSpacing {
 public:
  constexpr CSpacing(const CPoint<T, N>& from, const CPoint<T, N>& to) : first(from), second(to) {}
  constexpr CSpacing(const CSpacing&) = default;
  constexpr CSpacing& operator=(const CSpacing&) = default;
  constexpr virtual ~CSpacing() {}

  CPoint<T, N> first;
  CPoint<T, N> second;
};

// The box between a lower and an upper corner. A new one is empty: its lower corner lies above its
// upper one in every dimension.
template <class T, std::size_t N>
class CRange : public CSpacing<T, N> {
 public:
  static constexpr CPoint<T, N> kLowest{std::numeric_limits<T>::lowest()};
  static constexpr CPoint<T, N> kHighest{std::numeric_limits<T>::max()};

  constexpr CRange() : CSpacing<T, N>(kHighest, kLowest) {}
  constexpr CRange(const CRange&) = default;
  constexpr CRange& operator=(const CRange&) = default;
  constexpr ~CRange() override {}
};

inline constexpr CRange<double, 4> kEmptyRange;

}  // namespace ZELM::QTX
