/*
 * Reads values off a charge map and finds its peaks. MaximumAt refines a grid point above both
 * neighbours with a parabola, Maxima collects these over the whole map, and DominantMaximum and
 * MedianHeight then judge the collected list by parabola heights, not by raw map values.
 */
#include "qtx/isotopepatterns/internal/ChargeMap.h"

#include <algorithm>
#include <cmath>

#include "qtx/isotopepatterns/internal/PeakSearch.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {

// Index 2.25 gives 0.75 * values[2] + 0.25 * values[3]. The values must not be empty, since both
// ends are read directly.
double ValueAtIndex(std::span<const double> values, double index) {
  const auto left = SaturatingCast<std::int64_t>(index);
  if (left < 0) return values.front();
  if (left >= std::ssize(values) - 1) return values.back();
  const double share = index - static_cast<double>(left);
  return (1.0 - share) * values[left] + share * values[left + 1];
}

unsigned int MapMaximum::Charge() const { return RoundedCharge(vertex); }

bool MapMaximum::IsNearWholeCharge() const {
  constexpr double kNear = 0.35;
  return std::abs(vertex - Charge()) < kNear || gridCharge - std::trunc(gridCharge) < kNear;
}

unsigned int ChargeMap::HighestCharge() const {
  return charges.empty() ? 0 : SaturatingCast<unsigned int>(charges.back());
}

double ChargeMap::At(double charge) const {
  if (Size() < 2 || charge < charges.front() || charge > charges.back()) return 0.0;
  // The first spacing stands for the whole grid: from charge 1 in steps of 0.25, charge 1.6 has
  // index 2.4.
  return ValueAtIndex(values, (charge - charges[0]) / (charges[1] - charges[0]));
}

std::optional<MapMaximum> ChargeMap::MaximumAt(std::size_t i) const {
  double a, b, c;
  // IsMaximum comes first because it also keeps i - 1 and i + 1 in range.
  if (!IsMaximum(i) ||
      !CDistributions().QuadraticThroughThreePoints(charges[i - 1], values[i - 1], charges[i],
                                                    values[i], charges[i + 1], values[i + 1], a, b,
                                                    c) ||
      a == 0.0) {
    return std::nullopt;
  }
  // Values 1, 3, 2 at charges 1, 2, 3 give a = -1.5, b = 6.5, c = -4: the vertex is at 2.17 with
  // height 3.04.
  return MapMaximum{i, charges[i], values[i], -b / (2.0 * a), c - b * b / (4.0 * a)};
}

std::vector<MapMaximum> ChargeMap::Maxima() const {
  std::vector<MapMaximum> maxima;
  // Two maxima are never adjacent, so half the size is enough.
  maxima.reserve(Size() / 2);
  for (std::size_t i = 1; i + 1 < Size(); ++i) {
    if (const auto maximum = MaximumAt(i)) maxima.push_back(*maximum);
  }
  return maxima;
}

const MapMaximum* DominantMaximum(const std::vector<MapMaximum>& maxima) {
  const MapMaximum* highest = nullptr;
  for (const MapMaximum& maximum : maxima) {
    // Negative heights never qualify. The result points into the caller's vector and is valid only
    // as long as that is unchanged.
    if (maximum.height >= (highest ? highest->height : 0.0)) highest = &maximum;
  }
  const auto isDwarfed = [&](const MapMaximum& other) {
    return &other == highest || 8.0 * other.height <= highest->height;
  };
  return highest && std::ranges::all_of(maxima, isDwarfed) ? highest : nullptr;
}

double MedianHeight(const std::vector<MapMaximum>& maxima) {
  if (maxima.size() < 2) return 0.0;
  std::vector<double> heights(maxima.size()), scratch;
  std::ranges::transform(maxima, heights.begin(), &MapMaximum::height);
  return Quantile(heights, 0.5, scratch);
}

}  // namespace ZELM::QTX::internal
