#include "qtx/noise/internal/CutOffNoise.h"

#include <algorithm>
#include <limits>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

// A plateau counts at both ends.
bool IsTop(std::span<const double> values, std::size_t i) {
  return (values[i - 1] < values[i] && values[i + 1] <= values[i]) ||
         (values[i - 1] <= values[i] && values[i + 1] < values[i]);
}

}  // namespace

bool IsCutOff(std::span<const double> values, double floor) {
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, floor);
  return pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
}

// What is left above the floor tells where it was cut. Either its values reach down to the floor,
// as negative ones alone were cut off: then most tops are noise, and a quarter of them lies below
// 0.7 standard deviations. Or a gap lies above the floor. Then the noise is gone, the tops are
// peaks, and the gap itself is the answer, as a cut is made where the noise ends. Noise has a top
// every few points; with fewer of them there are peaks alone, and next to no noise.
double NoiseOfCutOff(std::span<const double> values, double floor, std::vector<double>& scratch) {
  constexpr double kFewestTops = 0.04;  // of all points
  constexpr double kDeviationsOfQuarter = 0.7;
  std::vector<double> above, tops;
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (!(values[i] > floor)) continue;
    above.push_back(values[i] - floor);
    if (i > 0 && i + 1 < values.size() && IsTop(values, i)) tops.push_back(above.back());
  }
  if (above.empty()) return 0.0;
  const double lowest = std::ranges::min(above);
  double next = std::numeric_limits<double>::infinity();
  for (const double height : above) next = height > lowest ? std::min(next, height) : next;
  // One step of the instrument is no gap.
  const double gap = lowest - (next - lowest);
  if (gap > Quantile(above, 0.05, scratch) - lowest) return gap;
  if (tops.size() < kFewestTops * static_cast<double>(values.size())) return lowest;
  return 3.0 * Quantile(tops, 0.25, scratch) / kDeviationsOfQuarter;
}

std::optional<NoiseCurve> FindCutOffNoise(std::span<const double> x, std::span<const double> y) {
  if (y.empty()) return std::nullopt;
  const double floor = std::ranges::min(y);
  if (!IsCutOff(y, floor)) return std::nullopt;
  constexpr std::size_t kPointsPerSegment = 1000, kMostSegments = 20;
  const std::size_t count = std::clamp<std::size_t>(y.size() / kPointsPerSegment, 1, kMostSegments);
  NoiseCurve noise;
  std::vector<bool> isBare;
  std::vector<double> scratch;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, end = y.size() * (k + 1) / count;
    noise.positions.push_back(x[first + (end - first) / 2]);
    noise.levels.push_back(NoiseOfCutOff(y.subspan(first, end - first), floor, scratch));
    isBare.push_back(noise.levels.back() == 0.0);
  }
  noise.BridgeFailures(isBare);
  return noise;
}

}  // namespace ZELM::QTX::internal
