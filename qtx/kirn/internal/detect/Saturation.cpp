#include "qtx/kirn/internal/detect/Saturation.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX::internal {

std::vector<Plateau> FindSaturatedPeaks(std::span<const double> intensities) {
  constexpr int kLeastPoints = 3;
  std::vector<Plateau> found;
  const double limit = std::ranges::max(intensities);
  const int size = static_cast<int>(intensities.size());
  for (int i = 0; i < size; ++i) {
    if (!(limit > 0.0 && intensities[i] == limit)) continue;
    const int first = i;
    while (i + 1 < size && intensities[i + 1] == limit) ++i;
    if (i - first + 1 >= kLeastPoints) found.push_back({first, i});
  }
  return found;
}

// The logarithm of a Gaussian is a parabola, and its slope a line. The slopes beside the plateau
// give that line; from the left flank on it is summed up, and what then lacks at the right flank,
// by noise, is spread evenly.
void CompletePeak(const Plateau& plateau, std::span<double> intensities) {
  constexpr int kFlank = 2;  // points over which a slope is taken
  const int left = plateau.first - 1, right = plateau.last + 1;
  if (left < kFlank || right + kFlank >= std::ssize(intensities)) return;
  const auto logarithm = [&](int i) { return std::log(intensities[i]); };
  const double rise = (logarithm(left) - logarithm(left - kFlank)) / kFlank;
  const double fall = (logarithm(right) - logarithm(right + kFlank)) / kFlank;
  if (!(rise > 0.0 && fall > 0.0 && std::isfinite(rise + fall))) return;

  // Each slope belongs to the middle of its flank.
  const double width = right - left, span = width + kFlank;
  const double curvature = (rise + fall) / span;
  const double slopeAtLeft = rise - 0.5 * kFlank * curvature;
  const auto gain = [&](double t) { return t * (slopeAtLeft - 0.5 * curvature * t); };
  const double start = logarithm(left);
  const double lack = logarithm(right) - start - gain(width);
  for (int i = plateau.first; i <= plateau.last; ++i) {
    const double t = i - left;
    intensities[i] = std::max(intensities[i], std::exp(start + gain(t) + lack * t / width));
  }
}

}  // namespace ZELM::QTX::internal
