/*
 * Repairs and shapes the noise levels of a spectrum's segments, then turns them into a function of
 * mass. Each step changes the levels in place and leaves the positions alone, so the result
 * depends on the order in which a caller applies them. MakeFunction only reads the curve and comes
 * last. "Far below" means less than a third throughout, with a small tolerance for rounding.
 */
#include "qtx/noise/internal/NoiseCurve.h"

#include <algorithm>

#include "qtx/numerics/functions/Akima.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kOutlierFactor = 3.0;

// Levels of codes are often just three times as high as others, but for their last digits.
bool IsBelow(double level, double other) { return 1.000001 * level < other; }

bool IsFarBelow(double level, double other) { return IsBelow(kOutlierFactor * level, other); }

}  // namespace

double NoiseCurve::Average() const { return Mean(levels); }

// Needs one flag for each level. A gap between 4 and 10 with two failures has three steps and
// becomes 6 and 8; at either end of the curve the only neighbour is repeated.
void NoiseCurve::BridgeFailures(const std::vector<bool>& failed) {
  const std::size_t size = levels.size();
  for (std::size_t first = 0; first < size; ++first) {
    if (!failed[first]) continue;
    std::size_t end = first;
    while (end < size && failed[end]) ++end;
    const bool hasLeft = first > 0;
    const bool hasRight = end < size;
    if (!hasLeft && !hasRight) return;
    const double left = levels[hasLeft ? first - 1 : end];
    const double right = levels[hasRight ? end : first - 1];
    const double steps = static_cast<double>(end - first + 1);
    for (std::size_t i = first; i < end; ++i) {
      levels[i] = left + (right - left) * static_cast<double>(i - first + 1) / steps;
    }
    // The level at end did not fail, so the loop may step over it.
    first = end;
  }
}

void NoiseCurve::SmoothOutliers() {
  const std::size_t size = levels.size();
  if (size <= 2) return;
  const auto smoothWhere = [&](auto isOutlier) {
    for (std::size_t i = 1; i + 1 < size; ++i) {
      const double left = levels[i - 1];
      const double right = levels[i + 1];
      if (isOutlier(levels[i], left) && isOutlier(levels[i], right)) {
        levels[i] = (left + right) / 2.0;
      }
    }
  };
  // Dips are filled before spikes are cut, and the order matters: 1, 10, 1, 10, 1 becomes 1, 10,
  // 10, 10, 1, while cutting first would leave only ones. Within a pass the left neighbour may
  // already be smoothed.
  smoothWhere([](double level, double neighbour) { return IsFarBelow(level, neighbour); });
  smoothWhere([](double level, double neighbour) { return IsFarBelow(neighbour, level); });

  // The first level has one neighbour only.
  const auto isSimilar = [&](double next) { return IsBelow(levels[0], kOutlierFactor * next); };
  // A first level that is too low passes this test as well, so it is lifted to the second; only a
  // high one stays. The size check keeps the three neighbours within the vector.
  if (size > 3 && std::all_of(levels.begin() + 1, levels.begin() + 4, isSimilar)) {
    levels[0] = levels[1];
  }
}

void NoiseCurve::RaiseLowMasses() {
  constexpr double kLowMass = 200.0;
  const auto above = std::ranges::find_if(positions, [](double x) { return x > kLowMass; });
  if (above == positions.end()) return;
  const std::size_t end = above - positions.begin();
  // The reference is the first level above mass 200, unless the low masses themselves jump more
  // than threefold; then it is the upper side of the first jump. So 1, 2 before 7 both become 7,
  // but 1, 4 before 20 become 4, 4.
  double reference = levels[end];
  for (std::size_t i = 1; i < end; ++i) {
    if (IsFarBelow(levels[i - 1], levels[i])) {
      reference = levels[i];
      break;
    }
  }
  for (std::size_t i = 0; i < end; ++i) {
    if (IsFarBelow(levels[i], reference)) levels[i] = reference;
  }
}

void NoiseCurve::LimitRatio(const CFunction& other, double factor) {
  constexpr double kLargestRaise = 4.0;
  for (std::size_t i = 0; i < levels.size(); ++i) {
    const double otherLevel = other(positions[i], 1);
    // Where the other curve is 0, negative or NaN there is no proportion to keep, and the level
    // stays.
    if (!(otherLevel > 0.0)) continue;
    const double ratio = levels[i] / otherLevel;
    if (ratio > factor) {
      levels[i] = factor * otherLevel;
    } else if (ratio < factor / kLargestRaise) {
      // With another level of 3 and a factor of 2, a level of 1 rises to 6 / 4 = 1.5, but 0.25
      // only to 1, four times itself.
      levels[i] = std::min(kLargestRaise * levels[i], factor * otherLevel / kLargestRaise);
    }
  }
}

void NoiseCurve::RiseToMaximum() {
  const auto maximum = std::ranges::max_element(levels);
  // Goes leftwards from the maximum, so each level is capped by one that is already final: 3, 5,
  // 4, 9 becomes 3, 4, 4, 9. An empty curve skips the loop.
  for (auto level = maximum; level != levels.begin(); --level) {
    level[-1] = std::min(level[-1], level[0]);
  }
}

void NoiseCurve::FlattenToSmallest() {
  if (!levels.empty()) std::ranges::fill(levels, *std::ranges::min_element(levels));
}

void NoiseCurve::RaiseToChemicalNoise(const std::vector<double>& chemicalNoise) {
  if (chemicalNoise.size() != 4 || chemicalNoise[0] != 0.0) return;
  const double full = chemicalNoise[1];
  const double a = chemicalNoise[2];
  const double b = chemicalNoise[3];
  for (std::size_t i = 0; i < levels.size(); ++i) {
    const double x = positions[i];
    // Dividing by the signed difference serves both directions: with a = 500 and b = 300, mass 400
    // gets half the level, and so it does with the two swapped. Equal limits would divide by 0 and
    // make a step instead, full above a.
    const double part = a == b ? (x > a ? 1.0 : 0.0) : std::clamp((x - b) / (a - b), 0.0, 1.0);
    levels[i] = std::max(levels[i], full * part);
  }
}

int NoiseCurve::MakeFunction(CFunction::E_FunctionMode mode, double minimalNoise,
                             CFunction& function) const {
  int status;
  std::vector<double> slopes;
  CAkima().CalcAkimaDerivatives(positions, levels, slopes, status);
  // Init gets one flat list whose order matters: all levels, then as many slopes, then the minimum
  // as the last entry.
  std::vector<double> values = levels;
  values.insert(values.end(), slopes.begin(), slopes.end());
  values.push_back(minimalNoise);
  function.Init(mode, positions, values, status);
  return status;
}

}  // namespace ZELM::QTX::internal
