#include "qtx/numerics/internal/AxisGaps.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

// Towards higher masses the points of a spectrum never come closer, and their spacing grows with
// the square of the mass at most: in an ion trap the masses are even, in a magnet the frequencies,
// and all other axes lie in between. So the spacing at one place limits that at any other: below it
// by its own width, above it by that width times the square of the ratio of masses. One pass from
// above and one from below find the smallest limit, and what is far wider is a gap.
//
// Two intervals in a row tell a spacing, by the wider of them: a single one may lie between points
// of two scans that were merged.
//
// An axis may also have parts that are coarser than this allows. But where no point is missing, an
// interval has two others of about its width on one side. So nothing is missing unless one of the
// gaps stands out on both sides.
//
// Before flight time 0 masses are below 0, and come closer towards it. Where a complete spectrum
// starts a few points before it, the first two intervals may be far wider than those behind them,
// and have no two others in front. So up to mass 0 these two do not stand out.

namespace ZELM::QTX::internal {

std::vector<AxisGap> FindGaps(std::span<const double> axis) {
  // Of the interval in front of a point; 0 beyond the ends.
  const auto width = [&](std::ptrdiff_t next) {
    return next > 0 && next < std::ssize(axis) ? axis[next] - axis[next - 1] : 0.0;
  };
  const auto standsOut = [&](std::ptrdiff_t next) {
    return (next > 2 || axis[next] > 0.0) &&
           width(next) > kLeastGap * std::max(std::min(width(next - 2), width(next - 1)),
                                              std::min(width(next + 1), width(next + 2)));
  };
  if (std::ranges::none_of(std::views::iota(std::size_t{0}, axis.size()), standsOut)) return {};

  std::vector<double> limits(axis.size(), std::numeric_limits<double>::infinity());
  for (std::size_t next = axis.size() - 1; next-- > 1;) {
    const double ofTwo = std::max(width(next), width(next + 1));
    limits[next] = ofTwo > 0.0 ? std::min(ofTwo, limits[next + 1]) : limits[next + 1];
  }
  std::vector<AxisGap> gaps;
  double limit = limits[0], spacing = limit;
  for (std::size_t next = 1; next < axis.size(); ++next) {
    limit = std::min(limit, limits[next]);
    const bool isGap = width(next) > kLeastGap * limit;
    spacing = isGap ? std::min(spacing, limit) : limit;  // stray ions do not tell theirs
    if (isGap) gaps.push_back({next, spacing});
    limit *= std::pow(std::max(1.0, axis[next] / axis[next - 1]), 2);  // 1 for 0 / 0 as well
  }
  if (std::ranges::none_of(gaps, standsOut, &AxisGap::next)) return {};
  return gaps;
}

}  // namespace ZELM::QTX::internal
