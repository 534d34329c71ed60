/*
 * Finds the dense band of noise in sorted values by looking for the deepest dip in their slope.
 * FindNoiseBand first deals with values that start with a long run of equal ones, then asks
 * FindDeepestBasin for the dip and derives centre, extent and top from it. The search starts from
 * the two highest maxima of the slope and works outwards to lower ones, measuring each basin from
 * its lower end. Its sets of open maxima and basin ends must stay in step, which is why basins are
 * entered through Add alone.
 */
#include "qtx/noise/internal/NoiseBand.h"

#include <algorithm>
#include <cstdint>
#include <set>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/Summits.h"

namespace ZELM::QTX::internal {
namespace {

// Measures the depth from one maximum towards another, up to the first point that is higher.
Basin MeasureBasin(std::span<const double> slope, std::int64_t from, std::int64_t to) {
  // The walk may go either way, since the lower maximum can be on the right. It includes the far
  // maximum only if that is no higher than the start.
  const int direction = to > from ? 1 : -1;
  double area = 0.0;
  double moment = 0.0;
  std::int64_t i = from;
  for (; i != to + direction && slope[i] <= slope[from]; i += direction) {
    const double depth = slope[from] - slope[i];
    area += depth;
    moment += static_cast<double>(i) * depth;
  }
  const std::int64_t deepEnd = i - direction;
  Basin basin;
  basin.first = std::min(from, to);
  basin.last = std::max(from, to);
  basin.deepFirst = std::min(from, deepEnd);
  basin.deepLast = std::max(from, deepEnd);
  // The starting point counts with depth 0. For the slope 3, 1, 1, 1, 4 measured from index 0 the
  // area is 6 over 4 points, hence 1.5, and the centroid is 12 / 6 = 2.
  basin.meanDepth = area / static_cast<double>(basin.deepLast - basin.deepFirst + 1);
  const double middle = static_cast<double>(from + to) / 2.0;
  // Without any depth there is no centre of gravity, and the division would be 0 / 0.
  basin.centroid = area > 0.0 ? moment / area : middle;
  return basin;
}

class BasinSearch {
 public:
  explicit BasinSearch(std::span<const double> slope) : m_slope(slope) {
    for (const Summit& summit : FindSummits(slope, 0, slope.size(), 0.0)) {
      m_byHeight.push_back(summit.Middle());
    }
    m_open.insert(m_byHeight.begin(), m_byHeight.end());
    // The maxima were collected from left to right, and the stable sort keeps that order among
    // equal heights.
    std::ranges::stable_sort(m_byHeight, DescendingNaNLast(),
                             [&](std::size_t maximum) { return slope[maximum]; });
  }

  Basin FindDeepest() {
    for (auto maximum = m_byHeight.begin(); maximum != m_byHeight.end(); ++maximum) {
      if (!m_open.contains(*maximum) || ExtendBasins(*maximum)) continue;
      // Reached for the highest maximum, and again when a tie keeps an open maximum from extending
      // the basins beside it. It then starts a separate basin with the next open one; if there is
      // none, the search ends.
      const auto second = std::find_if(maximum + 1, m_byHeight.end(),
                                       [&](std::size_t other) { return m_open.contains(other); });
      if (second == m_byHeight.end()) break;
      Add(*second, *maximum);
    }
    return m_deepest;
  }

 private:
  // Adds basins between a maximum and the higher ends of the ones on either side.
  bool ExtendBasins(std::size_t maximum) {
    bool isExtended = false;
    const auto extendTo = [&](std::size_t end) {
      // A basin is measured from its lower end, so the other end has to be strictly higher. Maxima
      // as high as the end are left to FindDeepest.
      if (!(m_slope[maximum] < m_slope[end])) return;
      Add(maximum, end);
      isExtended = true;
    };
    const auto left = m_lastOfBasins.upper_bound(maximum);
    if (left != m_lastOfBasins.begin()) extendTo(*std::prev(left));
    const auto right = m_firstOfBasins.lower_bound(maximum);
    if (right != m_firstOfBasins.end()) extendTo(*right);
    return isExtended;
  }

  void Add(std::size_t from, std::size_t to) {
    const Basin basin = MeasureBasin(m_slope, from, to);
    // The first basin is taken even if its mean depth is 0, because m_deepest holds nothing valid
    // before. Among equal depths the leftmost wins, whatever the order in which they were added.
    const bool isDeepest =
        m_firstOfBasins.empty() || basin.meanDepth > m_deepest.meanDepth ||
        (basin.meanDepth == m_deepest.meanDepth && basin.first < m_deepest.first);
    if (isDeepest) m_deepest = basin;
    m_firstOfBasins.insert(basin.first);
    m_lastOfBasins.insert(basin.last);
    // Removes both ends and every maximum between them, so none inside a basin starts another.
    m_open.erase(m_open.lower_bound(basin.first), m_open.upper_bound(basin.last));
  }

  std::span<const double> m_slope;
  std::vector<std::size_t> m_byHeight;  // the maxima, highest first
  std::set<std::size_t> m_open;         // those that are in no basin yet
  std::set<std::size_t> m_firstOfBasins, m_lastOfBasins;
  Basin m_deepest;
};

}  // namespace

Basin FindDeepestBasin(std::span<const double> slope) { return BasinSearch(slope).FindDeepest(); }

std::optional<NoiseBand> FindNoiseBand(const SortedValues& sorted) {
  constexpr double kSteepness = 4.000001;  // just four times is common among codes
  const std::span<const double> slope(sorted.slope);
  if (sorted.size() < 3) return std::nullopt;
  const auto isSloped = [](double rise) { return rise != 0.0; };
  // Many equal values at the bottom are noise below the step in which the instrument counts.
  const std::size_t flatRanks = std::ranges::find_if(slope, isSloped) - slope.begin();
  if (flatRanks == sorted.size()) return std::nullopt;
  // The run has to exceed a quarter of the values: 30 equal ones of 100 do, 25 do not. The lowest
  // value itself is then the top of the band.
  if (flatRanks > sorted.size() / 4) return NoiseBand{0, 0, flatRanks - 1, sorted.values[0]};

  const Basin basin = FindDeepestBasin(slope);
  const std::size_t centre =
      std::min(SaturatingCast<std::size_t>(basin.centroid + 0.5), sorted.size() - 1);
  // Taken over the whole basin with both maxima, not only over its deep part.
  const double flattest =
      *std::min_element(slope.begin() + basin.first, slope.begin() + basin.last + 1);
  // Walks down from a steep rank until the slope is at most about four times the flattest one.
  // With a flattest slope of 1, a rank of slope 9 is passed over and one of slope 2 is the top. A
  // NaN slope is passed over as well, and rank 0 ends the walk.
  std::size_t top = sorted.SteepestRank(centre);
  while (top > 0 && !(slope[top] <= kSteepness * flattest)) --top;
  return NoiseBand{centre, basin.deepFirst, basin.deepLast, sorted.values[top]};
}

}  // namespace ZELM::QTX::internal
