#include "qtx/recalibration/internal/Agreement.h"

#include <algorithm>
#include <cmath>

// A reference mass that is not in the spectrum takes a neighbour, whose error may be anything
// within the window. The other errors follow from what happened to the instrument since it was
// calibrated: its raw values r were shifted and stretched, which changes the masses, relative to
// themselves, by a + b / r. This holds for flight times, frequencies and scans alike.
//
// So a constant is laid through every error, and a line through every two. The more pairs lie near
// it, and the nearer, the less likely they do by chance: their odds are the ratio of the scatter of
// chance neighbours to their own, once for each of them. The line with the highest odds decides.
namespace ZELM::QTX::internal {

std::vector<bool> FindAgreeingPairs(const std::vector<double>& raw,
                                    const std::vector<double>& errors, double window,
                                    double accuracy) {
  constexpr std::size_t kMostAnchors = 12;  // of lines, when there are many pairs
  // Errors that are even over the window are as probable as normal ones with this scatter.
  const double scatterOfChance = 0.48 * window;
  const std::size_t count = errors.size();
  const double bestPossible = count * std::log(scatterOfChance / accuracy);
  std::vector<double> x(count), distances(count), sorted;
  std::ranges::transform(raw, x.begin(),
                         [](double r) { return std::isfinite(1.0 / r) ? 1.0 / r : 0.0; });
  std::vector<bool> agree(count, true);
  double best = 0.0;

  const auto tryLine = [&](std::size_t i, double slope, std::size_t constants) {
    for (std::size_t k = 0; k < count; ++k)
      distances[k] = std::abs(errors[k] - errors[i] - slope * (x[k] - x[i]));
    sorted = distances;
    std::ranges::sort(sorted);
    double squares = 0.0, farthest = -1.0;
    for (std::size_t k = 0; k < count; ++k) {
      squares += sorted[k] * sorted[k];
      if (k < constants) continue;
      const double scatter = std::max(std::sqrt(squares / (k + 1 - constants)), accuracy);
      const double logOdds = (k + 1) * std::log(scatterOfChance / scatter);
      if (!(logOdds > best)) continue;
      best = logOdds;
      farthest = sorted[k];
    }
    if (farthest < 0.0) return;
    for (std::size_t k = 0; k < count; ++k) agree[k] = distances[k] <= farthest;
  };
  const std::size_t step = (count + kMostAnchors - 1) / kMostAnchors;
  for (std::size_t i = 0; i < count && best < bestPossible; i += step) {
    tryLine(i, 0.0, 1);
    for (std::size_t j = count - 1; j > i && best < bestPossible; j -= std::min(j, step)) {
      const double slope = (errors[j] - errors[i]) / (x[j] - x[i]);
      if (std::isfinite(slope)) tryLine(i, slope, 2);
    }
  }
  return agree;
}

}  // namespace ZELM::QTX::internal
