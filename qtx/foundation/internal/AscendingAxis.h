#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <span>

namespace ZELM::QTX::internal {

// Searches on an axis of ascending values: masses, times, nodes of a function.
//
// Each search can be told the place where the last one ended and looks outward from there.
// Ascending positions then cost a small constant each, whatever the length of the axis, and any
// other position a bisection over the distance. The place never changes the answer.
//
//   std::int64_t place = kNoPlace;
//   for (double mass : masses) {
//     place = EnclosingInterval(nodes, mass, place);
//     ...

constexpr std::int64_t kNoPlace = -1;

// To which interval a position belongs that equals a value of the axis.
enum class Closed { kLeft, kRight };  // [a, b) or (a, b]

// Which of two equally near values is taken.
enum class Tie { kLower, kUpper };

// The number of values at the start of the axis for which isBefore(value) holds. It must hold for
// none of the others.
template <class IsBefore>
std::int64_t CountBefore(std::span<const double> axis, std::int64_t place, IsBefore isBefore) {
  const std::int64_t size = std::ssize(axis);
  std::int64_t low = 0;
  std::int64_t high = size;
  if (0 <= place && place < size) {
    std::int64_t step = 1;
    if (isBefore(axis[place])) {
      low = place + 1;
      for (; place + step < size && isBefore(axis[place + step]); step *= 2) low = place + step + 1;
      high = std::min(place + step, size);
    } else {
      high = place;
      for (; place - step >= 0 && !isBefore(axis[place - step]); step *= 2) high = place - step;
      low = std::max(place - step + 1, std::int64_t{0});
    }
  }
  const auto begin = axis.begin();
  return std::partition_point(begin + low, begin + high, isBefore) - begin;
}

// The interval k from axis[k] to axis[k + 1] that contains x. Positions beyond the axis belong to
// its first or last interval. An axis of fewer than two values gives 0.
inline std::int64_t EnclosingInterval(std::span<const double> axis, double x,
                                      std::int64_t place = kNoPlace,
                                      Closed closed = Closed::kLeft) {
  const auto isReached = [x, closed](double value) {
    return closed == Closed::kLeft ? value <= x : value < x;
  };
  // Most often x lies in the interval of the search before.
  if (0 <= place && place + 1 < std::ssize(axis) && isReached(axis[place]) &&
      !isReached(axis[place + 1])) {
    return place;
  }
  const std::int64_t count = CountBefore(axis, place, isReached);
  return std::max(std::min(count - 1, std::ssize(axis) - 2), std::int64_t{0});
}

// The index of the value nearest to x; -1 on an empty axis.
inline std::int64_t NearestIndex(std::span<const double> axis, double x, Tie tie = Tie::kLower,
                                 std::int64_t place = kNoPlace) {
  if (axis.size() < 2) return std::ssize(axis) - 1;
  const std::int64_t k = EnclosingInterval(axis, x, place);
  const double below = x - axis[k];
  const double above = axis[k + 1] - x;
  return above < below || (above == below && tie == Tie::kUpper) ? k + 1 : k;
}

// The position of x in units of the index: 2.5 lies halfway between axis[2] and axis[3]. Beyond the
// axis it is that of the nearer end.
inline double FractionalIndex(std::span<const double> axis, double x) {
  if (axis.size() < 2) return 0.0;
  const std::int64_t k = EnclosingInterval(axis, x);
  const double width = axis[k + 1] - axis[k];
  const double part = width > 0.0 ? (x - axis[k]) / width : 0.0;
  return static_cast<double>(k) + std::clamp(part, 0.0, 1.0);
}

// The value at x on the line through the values at the ends of interval k.
inline double InterpolateInInterval(std::span<const double> axis, std::span<const double> values,
                                    std::int64_t k, double x) {
  const double width = axis[k + 1] - axis[k];
  if (width == 0.0) return values[k];
  const double part = (x - axis[k]) / width;
  return values[k + 1] * part + (1.0 - part) * values[k];
}

// A place that an object keeps between the calls of its constant members. Threads may share it.
class RememberedPlace {
 public:
  RememberedPlace() = default;
  RememberedPlace(const RememberedPlace& other) : m_place(other.Get()) {}
  RememberedPlace& operator=(const RememberedPlace& other) {
    Set(other.Get());
    return *this;
  }

  std::int64_t Get() const { return m_place.load(std::memory_order_relaxed); }
  void Set(std::int64_t place) const {
    if (place != Get()) m_place.store(place, std::memory_order_relaxed);
  }

 private:
  mutable std::atomic<std::int64_t> m_place{kNoPlace};
};

}  // namespace ZELM::QTX::internal
