#include "qtx/noise/internal/NoiseOverFloor.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "qtx/numerics/internal/Averages.h"

// Whatever is clearly narrower than the peaks is noise: single ions and their pulses, the tops of a
// noise that was cut off, the steps of a digitizer.
//
//   1. Each run of points above the floor is a bump. Where peaks run into each other, the upper
//      half of the highest tells their width. A bump that is far longer is a level with noise of
//      its own.
//   2. Most of the signal lies in peaks. So the mean of the widths, weighted by area, is theirs.
//   3. Peaks widen towards their foot. So noise is a bump whose whole foot is hardly wider than the
//      upper half of the peaks. A peak that shows no more is so low that it does no harm there.
//   4. The lowest point of all is where the noise was cut off, and the tops of the noise tell how
//      it goes on from there. Where next to none are left, it was cut off where it ends.

namespace ZELM::QTX::internal {
namespace {

constexpr double kDeviations = 3.0;

struct Bump {
  double top, lowest;  // heights of its highest and its lowest point
  double width, foot;  // of the upper half around the top and of the whole, in data points
  double area = 0.0;
};

Bump Measure(std::span<const double> values, double floor) {
  const auto top = std::ranges::max_element(values);
  const double lowest = std::ranges::min(values);
  const auto isLow = [half = 0.5 * (lowest + *top)](double value) { return value < half; };
  const auto end = std::find_if(top, values.end(), isLow);
  const auto start = std::find_if(std::reverse_iterator(top), values.rend(), isLow).base();
  const auto width = static_cast<double>(end - start), foot = static_cast<double>(values.size());
  Bump bump{*top - floor, lowest - floor, width, foot};
  for (const double value : values) bump.area += value - floor;
  return bump;
}

// The noise on a level, from its lower half, where no peaks are.
double NoiseOfLevel(std::span<const double> values, double floor) {
  std::vector<double> level, scratch;
  std::ranges::copy_if(values, std::back_inserter(level), [=](double y) { return y > floor; });
  return kDeviations * (Quantile(level, 0.5, scratch) - Quantile(level, 0.16, scratch));
}

}  // namespace

std::optional<double> FindFloor(std::span<const double> values) {
  if (values.empty()) return std::nullopt;
  const double lowest = std::ranges::min(values);
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, lowest);
  const bool isFloor = pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
  return isFloor ? std::optional(lowest) : std::nullopt;
}

std::optional<double> NoiseOverFloor(std::span<const double> values, double floor) {
  constexpr double kMostPoints = 1000.0;       // of a bump that is no level
  constexpr double kMostPeakWidths = 50.0;     // of the same
  constexpr double kWidestNoise = 1.5;         // in peak widths
  constexpr std::size_t kPointsPerBump = 200;  // normal noise has more bumps up to 2.6 deviations
  constexpr double kNothing = 1e-6;            // of the highest peak

  std::vector<Bump> bumps;
  double area = 0.0, areaTimesWidth = 0.0;
  const auto isAbove = [=](double value) { return value > floor; };
  for (auto start = std::ranges::find_if(values, isAbove); start != values.end();) {
    const auto end = std::find_if_not(start, values.end(), isAbove);
    const Bump& bump = bumps.emplace_back(Measure({start, end}, floor));
    area += bump.area;
    areaTimesWidth += bump.area * bump.width;
    start = std::find_if(end, values.end(), isAbove);
  }
  if (bumps.empty()) return 0.0;

  const double peakWidth = areaTimesWidth / area;
  const double longest = std::ranges::max(bumps, {}, &Bump::foot).foot;
  if (longest > std::min(kMostPoints, kMostPeakWidths * peakWidth)) return std::nullopt;
  std::vector<double> tops, scratch;
  for (const Bump& bump : bumps) {
    if (bump.foot <= kWidestNoise * peakWidth) tops.push_back(bump.top);
  }
  const double lowest = std::ranges::min(bumps, {}, &Bump::lowest).lowest;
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
  constexpr std::size_t kPointsPerSegment = 5000;
  const std::optional<double> floor = FindFloor(y);
  if (!floor) return std::nullopt;
  const std::size_t count = std::max<std::size_t>(y.size() / kPointsPerSegment, 1);
  NoiseCurve noise;
  bool isLevel = true;  // wherever it is not blank
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, end = y.size() * (k + 1) / count;
    const std::span<const double> values = y.subspan(first, end - first);
    if (std::ranges::max(values) == *floor) continue;  // blank
    const std::optional<double> level = NoiseOverFloor(values, *floor);
    isLevel = isLevel && !level;
    noise.positions.push_back(x[first + values.size() / 2]);
    noise.levels.push_back(level ? *level : NoiseOfLevel(values, *floor));
  }
  return isLevel ? std::nullopt : std::optional(std::move(noise));
}

double MeanNoiseOverFloor(std::span<const double> y) {
  const std::optional<NoiseCurve> noise = FindNoiseOverFloor(y, y);  // positions do not matter
  return noise ? noise->Average() : 0.0;
}

}  // namespace ZELM::QTX::internal
