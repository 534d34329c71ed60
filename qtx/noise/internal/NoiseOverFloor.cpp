#include "qtx/noise/internal/NoiseOverFloor.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "qtx/numerics/internal/Averages.h"

// Whatever is clearly narrower than the peaks is noise: single ions and their pulses, the tops of a
// noise that was cut off, the steps of a digitizer.
//
//   1. Each run of points above the floor is a bump. Its width is the number of points in its upper
//      half, which its foot and the noise on it do not change.
//   2. Most of the signal lies in peaks. So the mean of the widths, weighted by area, is theirs.
//   3. The lowest point of all is where the noise was cut off, and the tops of the narrow bumps
//      tell how it goes on from there. Where next to none are left, it was cut off where it ends.

namespace ZELM::QTX::internal {
namespace {

struct Bump {
  double top = 0.0, foot = 0.0;  // its highest and its lowest point
  double width = 0.0;            // in data points
  double area = 0.0;
};

Bump Measure(std::span<const double> values, double floor) {
  const auto [low, high] = std::ranges::minmax(values);
  Bump bump{high - floor, low - floor};
  for (const double value : values) {
    const double height = value - floor;
    bump.area += height;
    if (height >= 0.5 * bump.top) ++bump.width;
  }
  return bump;
}

}  // namespace

bool LieOnFloor(std::span<const double> values, double floor) {
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, floor);
  return pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
}

std::optional<double> NoiseOverFloor(std::span<const double> values, double floor) {
  constexpr std::ptrdiff_t kLongestBump = 1000;
  constexpr double kNarrow = 2.0 / 3.0;        // of the peak width
  constexpr std::size_t kPointsPerBump = 200;  // normal noise has more bumps up to 2.6 deviations
  constexpr double kNothing = 1e-6;            // of the highest peak
  constexpr double kDeviations = 3.0;
  if (!LieOnFloor(values, floor)) return std::nullopt;

  std::vector<Bump> bumps;
  const auto isAbove = [=](double value) { return value > floor; };
  for (auto start = std::ranges::find_if(values, isAbove); start != values.end();) {
    const auto end = std::find_if_not(start, values.end(), isAbove);
    if (end - start > kLongestBump) return std::nullopt;
    bumps.push_back(Measure({start, end}, floor));
    start = std::find_if(end, values.end(), isAbove);
  }
  if (bumps.empty()) return 0.0;

  double area = 0.0, areaTimesWidth = 0.0;
  for (const Bump& bump : bumps) {
    area += bump.area;
    areaTimesWidth += bump.area * bump.width;
  }
  const double widest = std::max(kNarrow * areaTimesWidth / area, 1.0);
  std::vector<double> tops, scratch;
  for (const Bump& bump : bumps) {
    if (bump.width <= widest) tops.push_back(bump.top);
  }
  const double lowest = std::ranges::min(bumps, {}, &Bump::foot).foot;
  if (kPointsPerBump * tops.size() < values.size()) {
    return lowest < kNothing * std::ranges::max(bumps, {}, &Bump::top).top ? 0.0 : lowest;
  }
  double height = Quantile(tops, 0.5, scratch) - lowest;
  // Most tops may be single ions. They get exponentially rarer with their height, so that a quarter
  // of them lies twice as high as a half.
  if (height == 0.0) height = 0.5 * (Quantile(tops, 0.75, scratch) - lowest);
  return std::max(lowest, kDeviations * height);
}

std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y) {
  if (y.empty()) return std::nullopt;
  constexpr std::size_t kPointsPerSegment = 5000;
  const double floor = *std::ranges::min_element(y);
  const std::size_t count = std::max<std::size_t>(y.size() / kPointsPerSegment, 1);
  std::size_t blank = 0;
  NoiseCurve noise;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, end = y.size() * (k + 1) / count;
    const std::span<const double> values = y.subspan(first, end - first);
    if (std::ranges::all_of(values, [=](double value) { return value == floor; })) {
      ++blank;
    } else if (const std::optional<double> level = NoiseOverFloor(values, floor)) {
      noise.positions.push_back(x[first + values.size() / 2]);
      noise.levels.push_back(*level);
    }
  }
  const bool isMost = !noise.levels.empty() && 2 * noise.levels.size() >= count - blank;
  return isMost ? std::optional(std::move(noise)) : std::nullopt;
}

double MeanNoiseOverFloor(std::span<const double> y) {
  const std::optional<NoiseCurve> noise = FindNoiseOverFloor(y, y);  // positions do not matter
  return noise ? noise->Average() : 0.0;
}

}  // namespace ZELM::QTX::internal
