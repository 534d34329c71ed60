#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/numerics/internal/AxisGaps.h"

// Ways to bring a spectrum to other masses. Both cursors are asked for one mass after the other,
// and are fastest when these ascend.

namespace ZELM::QTX::internal {

// How many points an axis may have that is laid out with a given step over so many data points. One
// stray mass or a tiny step would otherwise take all memory.
constexpr double MostAxisPoints(std::size_t dataPoints) { return 1e7 + 100.0 * dataPoints; }

// The intervals of a profile that are wider than so many steps, where positionOf(mass) counts
// these.
template <class PositionOf>
std::vector<AxisGap> IntervalsOver(double steps, std::span<const double> x, PositionOf positionOf) {
  std::vector<AxisGap> gaps;
  for (std::size_t next = 1; next < x.size(); ++next) {
    const double width = positionOf(x[next]) - positionOf(x[next - 1]);
    if (width > steps) gaps.push_back({next, (x[next] - x[next - 1]) / width});
  }
  return gaps;
}

// The gaps of a profile that is brought onto another axis, where positionOf(mass) counts the steps.
// Where points follow one another evenly, the widths of their intervals repeat, to a step: each is
// like the one before, or the second before in two merged scans, or up to three times as far back
// where masses were rounded. Elsewhere only scattered ions are left. They do not tell how far apart
// points lie: a gap is wider than ten steps then, and the spacing is a step.
template <class PositionOf>
std::vector<AxisGap> FindGaps(std::span<const double> x, PositionOf positionOf) {
  std::vector<double> positions;
  const auto width = [&](std::size_t k) { return positions[k] - positions[k - 1]; };
  std::array<std::size_t, 7> repeated{};  // intervals in a row, for each period
  for (std::size_t k = 0; k < x.size(); ++k) {
    positions.push_back(positionOf(x[k]));
    for (std::size_t period = 1; period < std::min(k, repeated.size()); ++period) {
      const bool isRepeated = std::abs(width(k) - width(k - period)) < 1.0;
      repeated[period] = isRepeated ? repeated[period] + 1 : 0;
      if (repeated[period] == std::max<std::size_t>(period, 2)) return FindGaps(x);
    }
  }
  return IntervalsOver(10.5, x, positionOf);
}

// Finds masses on an ascending axis, as fractional indices from 0 to the last one.
class PositionCursor {
 public:
  // An interval no wider than this counts as its lower point.
  static constexpr double kNoWidth = 1e-8;

  explicit PositionCursor(std::span<const double> axis) : m_axis(axis) {}

  double operator()(double mass) {
    const std::int64_t last = std::ssize(m_axis) - 1;
    if (last < 1 || !(mass > m_axis.front())) return Remember(0.0);
    if (!(mass < m_axis.back())) return Remember(last);
    std::int64_t k = m_place;
    if (k == kNoPlace || k == last || mass < m_axis[k]) {
      k = EnclosingInterval(m_axis, mass, k, Closed::kLeft);
    } else if (mass > m_axis[k + 1]) {
      k = EnclosingInterval(m_axis, mass, k + 1, Closed::kRight);
    }
    const double width = m_axis[k + 1] - m_axis[k];
    const double part = width > kNoWidth ? (mass - m_axis[k]) / width : 0.0;
    return Remember(k + (part > 0.0 ? std::min(part, 1.0) : 0.0));
  }

 private:
  double Remember(double position) {
    m_place = static_cast<std::int64_t>(position);
    return position;
  }

  std::span<const double> m_axis;
  std::int64_t m_place = kNoPlace;
};

inline void FractionalPositions(std::span<const double> axis, std::span<const double> masses,
                                std::vector<double>& positions) {
  positions.resize(masses.size());
  PositionCursor positionOf(axis);
  for (std::size_t k = 0; k < masses.size(); ++k) positions[k] = positionOf(masses[k]);
}

// The point at or below a position; one that rounding left just short of a point counts as there.
inline std::size_t PointBelow(double position) {
  return static_cast<std::int64_t>(position + 1e-8);
}

// The value at a position on the line through the points.
inline double InterpolateAt(double position, std::span<const double> values) {
  const std::size_t below = PointBelow(position);
  const double part = position - below;
  if (below + 1 == values.size() || part == 0.0) return values[below];
  return (1.0 - part) * values[below] + part * values[below + 1];
}

// The strongest intensity of a spectrum within a distance of a mass; nothing where no point is that
// near. The spectrum must have a point.
class StrongestInWindow {
 public:
  StrongestInWindow(std::span<const double> x, std::span<const double> y, double halfWidth)
      : m_x(x), m_y(y), m_halfWidth(halfWidth), m_last(std::min(x.size(), y.size()) - 1) {}

  std::optional<double> operator()(double mass) {
    const auto isBelowWindow = [&](double x) { return mass - x > m_halfWidth; };
    if (!(mass >= m_lastMass)) m_low = CountBefore(m_x.first(m_last), m_low, isBelowWindow);
    m_lastMass = mass;
    while (m_low < m_last && isBelowWindow(m_x[m_low])) ++m_low;

    if (!(std::abs(m_x[m_low] - mass) <= m_halfWidth)) return std::nullopt;
    double strongest = m_y[m_low];
    for (std::size_t k = m_low + 1; k <= m_last && m_x[k] - mass <= m_halfWidth; ++k) {
      strongest = std::max(strongest, m_y[k]);
    }
    return strongest;
  }
  // That of the first point above the last window, or else of the last point.
  double Next() const { return m_y[m_low]; }

 private:
  std::span<const double> m_x, m_y;
  double m_halfWidth;
  std::size_t m_last;
  std::size_t m_low = 0;
  double m_lastMass = std::numeric_limits<double>::infinity();
};

}  // namespace ZELM::QTX::internal
