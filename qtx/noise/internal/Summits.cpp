/*
 * Finds local maxima, plateaus included, and measures how far they rise above the minima beside
 * them. The range from first to end limits where a summit may begin, while its neighbours and
 * flanks are followed through all values. A summit keeps the first and last index of its plateau,
 * from which the flanks start.
 */
#include "qtx/noise/internal/Summits.h"

#include <cstdint>

namespace ZELM::QTX::internal {
namespace {

// The last point of the plateau that begins at i. One that reaches the end of the data has none.
std::size_t EndOfPlateau(std::span<const double> values, std::size_t i) {
  while (i + 1 < values.size() && values[i + 1] == values[i]) ++i;
  return i;
}

// The minimum at the end of the flank whose first point is i.
double Minimum(std::span<const double> values, std::int64_t i, int direction) {
  // Only a strict fall continues the flank, so equal neighbours end it. The index is signed
  // because it may step to -1.
  const auto falls = [&](std::int64_t next) {
    return next >= 0 && next < std::ssize(values) && values[next] < values[next - direction];
  };
  while (falls(i + direction)) i += direction;
  return values[i];
}

}  // namespace

std::vector<Summit> FindSummits(std::span<const double> values, std::size_t first, std::size_t end,
                                double leastValue) {
  std::vector<Summit> summits;
  const std::size_t size = values.size();
  if (size < 2) return summits;
  // Needs first <= end, as the difference is unsigned.
  summits.reserve((end - first) / 2 + 1);
  if (first == 0 && end > 0 && values[1] < values[0] && values[0] >= leastValue) {
    summits.push_back({0, 0});
  }
  const auto rises = [&](std::size_t i) {
    // The strict rise on the left accepts only the first point of a plateau, so each is found
    // once.
    return (values[i - 1] < values[i]) & (values[i + 1] <= values[i]) & (values[i] >= leastValue);
  };
  ForEachPlaceWhere(std::max<std::size_t>(first, 1), std::min(end, size - 1), rises,
                    [&](std::size_t i) {
                      const std::size_t last = EndOfPlateau(values, i);
                      // 1, 3, 3, 2 gives the summit {1, 2}, but 1, 3, 3, 4 gives none there, as
                      // the plateau is a step on a rising flank.
                      if (last + 1 < size && values[last + 1] < values[last]) {
                        summits.push_back({i, last});
                      }
                    });
  // Equality is enough here: 1, 3, 3 gives {2, 2}.
  if (end == size && first < size && values[size - 2] <= values[size - 1] &&
      values[size - 1] >= leastValue) {
    summits.push_back({size - 1, size - 1});
  }
  return summits;
}

double HeightAboveMinima(std::span<const double> values, const Summit& summit) {
  const double top = values[summit.first];
  if (summit.first == 0) return top - values[1];
  if (summit.last + 1 == values.size()) return top - values[summit.first - 1];
  // For 1, 4, 9, 5, 6 the minima beside the 9 are 1 and 5, so its height is (8 + 4) / 2 = 6.
  const double left = Minimum(values, summit.first - 1, -1);
  const double right = Minimum(values, summit.last + 1, +1);
  return ((top - left) + (top - right)) / 2.0;
}

}  // namespace ZELM::QTX::internal
