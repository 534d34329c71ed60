#include "qtx/numerics/internal/AxisGaps.h"

#include <algorithm>
#include <limits>

// The spacing of an axis changes slowly, or from one part of it to the next. So an interval is
// compared with the closest one on either side, and the wider of the two counts.
//
// Nothing tells how an axis goes on beyond its ends. Towards frequency 0 the spacing of masses
// grows without limit, and the last intervals are wide beside all before them. Only where points
// are missing elsewhere, single ones at the ends count as well: there the axis is taken to be as
// fine as anywhere.

namespace ZELM::QTX::internal {
namespace {

std::vector<AxisGap> FindGaps(std::span<const double> axis, bool alsoAtEnds) {
  constexpr double kGap = 2.5;       // rounded masses at most double an interval
  constexpr std::size_t kNear = 32;  // intervals to a side; of so many single ions some lie close
  const std::size_t count = axis.size() - 1;
  const auto width = [&](std::size_t k) { return axis[k + 1] - axis[k]; };
  std::vector<double> closest(count + 2 * kNear, std::numeric_limits<double>::infinity());
  for (std::size_t k = 0; k < count; ++k) {
    if (width(k) > 0.0) closest[kNear + k] = width(k);
  }
  if (alsoAtEnds) {
    const double finest = std::ranges::min(closest);
    std::fill_n(closest.begin(), kNear, finest);
    std::fill_n(closest.rbegin(), kNear, finest);
  }
  // Each pass doubles the number of intervals of which an entry is the closest, up to kNear.
  for (std::size_t reach = 1; reach < kNear; reach *= 2) {
    for (std::size_t k = 0; k + reach < closest.size(); ++k) {
      closest[k] = std::min(closest[k], closest[k + reach]);
    }
  }
  std::vector<AxisGap> gaps;
  for (std::size_t k = 0; k < count; ++k) {
    const auto [finer, coarser] = std::minmax(closest[k], closest[k + kNear + 1]);
    if (width(k) > kGap * coarser) gaps.push_back({k + 1, finer});
  }
  return gaps;
}

}  // namespace

std::vector<AxisGap> FindGaps(std::span<const double> axis) {
  if (axis.size() < 2 || FindGaps(axis, false).empty()) return {};
  return FindGaps(axis, true);
}

}  // namespace ZELM::QTX::internal
