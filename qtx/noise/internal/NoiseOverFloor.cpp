#include "qtx/noise/internal/NoiseOverFloor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "qtx/numerics/internal/Averages.h"

// A run of points above the floor is a peak, noise, or a level that has a noise of its own. Its
// width tells which, and the heights of the noise tell where that ends:
//
//   1. Noise falls off with its height at least exponentially: of 64 runs, one is six times as high
//      as their median, and such runs hold a twelfth of the signal. Where there are twice as many,
//      most are clear peaks.
//   2. Most of the signal lies in peaks. So their width is the mean of all runs at a third of their
//      height, with their areas as weights. Without clear peaks this is only the width of noise,
//      and peaks would be four points wide at least.
//   3. Along many axes, such as that of a flight time, peaks widen. So a part of the spectrum has
//      the mean width of its own clear peaks, or without any that of the whole spectrum.
//   4. Peaks widen towards their foot. So a run is noise when its foot is wider than that by at
//      most a fifth, and by at most a point. A peak that shows no more is about five times as high
//      as its lowest point, or less. A run as wide as many peaks is a level.
//   5. Noise ends at the height that hardly any such run exceeds, counted from the lowest point
//      that is left. What was cut off below that point is noise as well.
//   6. In bins wider than they are, peaks are lines of one or two points, as narrow as noise. So
//      there it ends at no more than 2.5 times the median height of the narrow runs, which is three
//      standard deviations for the maxima of normal noise. Where all runs are lines of one point,
//      none tells the noise.
//   7. Ion traps that smooth their scans leave echoes of each ion, a ten-thousandth as high and
//      less. So the foot of a run ends at that height, and runs below a millionth of the highest
//      peak do not count in the first step.
//   8. On a level, points a peak width apart differ by the noise. But peaks that stand side by side
//      pass for a level, too, and differ by their heights. So the noise is at most twice the height
//      that a tenth of the points stay below. A mere level never falls to the floor, and thus lies
//      three standard deviations above it, and nine tenths of its points more than half of that.

namespace ZELM::QTX::internal {
namespace {

constexpr double kWidestPeak = 50.0;  // in mean widths; what is wider is a level
constexpr double kNothing = 1e-6;     // of the highest peak

struct Run {
  const double *start, *end, *top;
  double lowest, area;  // the latter above the floor

  double Length() const { return static_cast<double>(end - start); }

  // How many points around the top reach an intensity.
  double WidthAt(double intensity) const {
    const double *left = top, *right = top + 1;
    while (left != start && left[-1] >= intensity) --left;
    while (right != end && *right >= intensity) ++right;
    return static_cast<double>(right - left);
  }
};

// Hands on one run after the other.
template <class Take>
void ForEachRun(std::span<const double> values, double floor, const Take& take) {
  const double *point = values.data(), *const end = point + values.size();
  while (point != end) {
    if (!(*point > floor)) {
      ++point;
      continue;
    }
    const double *const start = point, *top = point;
    double lowest = *point, area = 0.0;
    for (; point != end && *point > floor; ++point) {
      area += *point - floor;
      lowest = std::min(lowest, *point);
      if (*point > *top) top = point;
    }
    take(Run{start, point, top, lowest, area});
  }
}

// Three standard deviations, but no more than twice the height that a tenth of the points stay
// below.
double NoiseOfLevel(std::span<const double> values, double floor, double peakWidth) {
  constexpr double kNoisePerDifference = 3.0 * 1.4826 / 1.4142;
  const std::size_t distance = std::max<std::size_t>(std::lround(peakWidth), 1);
  std::vector<double> differences, scratch;
  for (std::size_t i = distance; i < values.size(); ++i) {
    differences.push_back(std::abs(values[i] - values[i - distance]));
  }
  return std::min(kNoisePerDifference * Quantile(differences, 0.5, scratch),
                  2.0 * (Quantile(values, 0.1, scratch) - floor));
}

}  // namespace

std::optional<double> FindFloor(std::span<const double> values) {
  if (values.empty()) return std::nullopt;
  const double lowest = std::ranges::min(values);
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, lowest);
  const bool isFloor = pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
  return isFloor ? std::optional(lowest) : std::nullopt;
}

NoiseOverFloor::NoiseOverFloor(std::span<const double> values, double floor)
    : m_floor(floor), m_clearPeak(floor) {  // until it is known, all runs count
  constexpr double kClearPeak = 6.0;        // times as high as the median
  constexpr std::size_t kMostRunsPerPeak = 32;
  constexpr double kLeastWidth = 4.0;  // where no peaks tell it
  double shortest = std::numeric_limits<double>::infinity();
  std::vector<double> heights, scratch;
  ForEachRun(values, floor, [&](const Run& run) {
    shortest = std::min(shortest, run.Length());
    heights.push_back(*run.top - floor);
  });
  if (heights.empty()) return;
  const double least = kNothing * std::ranges::max(heights);
  std::erase_if(heights, [=](double y) { return y < least; });
  const double clear = kClearPeak * Quantile(heights, 0.5, scratch);
  const std::size_t peaks = std::ranges::count_if(heights, [=](double y) { return y >= clear; });
  const bool havePeaks = kMostRunsPerPeak * (peaks + 1) > heights.size();
  m_peakWidth = std::max(havePeaks ? 1.0 : kLeastWidth, PeakWidthWithin(values));
  m_clearPeak = floor + clear;
  m_isLevel = shortest > kWidestPeak * m_peakWidth;
}

double NoiseOverFloor::PeakWidthWithin(std::span<const double> part) const {
  constexpr double kShareOfPeaks = 0.15;  // of the signal, at least
  double area = 0.0, areaOfPeaks = 0.0, areaTimesWidth = 0.0;
  ForEachRun(part, m_floor, [&](const Run& run) {
    area += run.area;
    if (*run.top < m_clearPeak) return;
    areaOfPeaks += run.area;
    areaTimesWidth += run.area * run.WidthAt(run.lowest + (*run.top - run.lowest) / 3.0);
  });
  return areaOfPeaks > kShareOfPeaks * area ? areaTimesWidth / areaOfPeaks : m_peakWidth;
}

std::optional<double> NoiseOverFloor::Within(std::span<const double> part) const {
  constexpr std::size_t kPointsPerRun = 500, kFewestRuns = 5;  // of the runs that exceed the noise
  constexpr double kFoot = 1e-4;                               // of the height above the floor
  constexpr double kWidthOfLines = 2.0;                        // at most, in points
  constexpr double kNoiseAmongLines = 2.5;                     // times as high as its median

  const double peakWidth = PeakWidthWithin(part);
  const double widestNoise = peakWidth + std::min(0.2 * peakWidth, 1.0);
  double noise = 0.0, lowest = std::numeric_limits<double>::infinity(), highest = m_floor;
  std::vector<double> tops, scratch;
  ForEachRun(part, m_floor, [&](const Run& run) {
    highest = std::max(highest, *run.top);
    if (run.Length() > kWidestPeak * m_peakWidth) {
      noise = std::max(noise, NoiseOfLevel({run.start, run.end}, m_floor, m_peakWidth));
      return;
    }
    lowest = std::min(lowest, run.lowest);
    const double foot = run.WidthAt(m_floor + kFoot * (*run.top - m_floor));
    if (m_peakWidth > 1.0 && foot <= widestNoise) tops.push_back(*run.top);
  });
  if (highest == m_floor) return std::nullopt;
  const std::size_t above = std::max(part.size() / kPointsPerRun, kFewestRuns);
  if (tops.size() > above) {
    const auto end = tops.begin() + static_cast<std::ptrdiff_t>(above);
    std::ranges::nth_element(tops, end, std::greater());
    double height = *end - lowest;
    if (m_peakWidth < kWidthOfLines)
      height = std::min(height, kNoiseAmongLines * (Quantile(tops, 0.5, scratch) - m_floor));
    noise = std::max(noise, height);
  } else if (noise == 0.0 && !FindFloor(part)) {
    return std::nullopt;  // it is the middle of a wide peak
  }
  if (std::isfinite(lowest)) noise = std::max(noise, lowest - m_floor);
  return noise < kNothing * (highest - m_floor) ? 0.0 : noise;
}

std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y) {
  constexpr std::size_t kPointsPerSegment = 5000;
  const std::optional<double> floor = FindFloor(y);
  if (!floor) return std::nullopt;
  const NoiseOverFloor noise(y, *floor);
  if (noise.IsOfLevel()) return std::nullopt;
  const std::size_t count = std::max<std::size_t>(y.size() / kPointsPerSegment, 1);
  NoiseCurve curve;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, size = y.size() * (k + 1) / count - first;
    const std::optional<double> level = noise.Within(y.subspan(first, size));
    if (!level) continue;
    curve.positions.push_back(x[first + size / 2]);
    curve.levels.push_back(*level);
  }
  return curve.levels.empty() ? std::nullopt : std::optional(curve);
}

double MeanNoiseOverFloor(std::span<const double> y) {
  const std::optional<NoiseCurve> noise = FindNoiseOverFloor(y, y);  // positions do not matter
  return noise ? noise->Average() : 0.0;
}

}  // namespace ZELM::QTX::internal
