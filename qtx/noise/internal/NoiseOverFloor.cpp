#include "qtx/noise/internal/NoiseOverFloor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>

#include "qtx/numerics/internal/Averages.h"

// A run of points above the floor is a peak, noise, or a level that has a noise of its own. Its
// width tells which, and the heights of the noise tell where that ends:
//
//   1. Most of the signal lies in peaks. So the mean width of the upper halves of all runs, with
//      their areas as weights, is that of the peaks. A part without peaks would take the width of
//      its noise, and counts with that of the whole spectrum. A part with peaks may have narrower
//      ones, as the low masses of a time of flight do.
//   2. Noise falls off with its height at least exponentially: of 256 runs, one is eight times as
//      high as their median. Where hardly more are, there are no peaks. In a blank scan they would
//      be three points wide at least.
//   3. Peaks widen towards their foot. So a run whose whole foot is hardly wider than the upper
//      half of the peaks is noise. A peak that shows no more is so low that it does no harm there.
//      A run as wide as many peaks is a level.
//   4. Noise ends at the height that hardly any of the narrow runs exceeds, counted from the lowest
//      point that is left. What was cut off below that point is noise as well.
//   5. On a level, points a peak width apart differ by the noise, but for the lesser part of them
//      that lies on peaks. Slopes hardly add to that.

namespace ZELM::QTX::internal {

std::optional<double> FindFloor(std::span<const double> values) {
  if (values.empty()) return std::nullopt;
  const double lowest = std::ranges::min(values);
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, lowest);
  const bool isFloor = pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
  return isFloor ? std::optional(lowest) : std::nullopt;
}

RunsOverFloor::RunsOverFloor(std::span<const double> values, double floor) : m_floor(floor) {
  constexpr double kLeastPeakWidth = 3.0;
  m_runs.reserve(values.size() / 2 + 1);
  const double *point = values.data(), *const end = point + values.size();
  while (point != end) {
    if (!(*point > floor)) {
      ++point;
      continue;
    }
    Run run{.start = point, .lowest = *point};
    const double* top = point;
    for (; point != end && *point > floor; ++point) {
      run.area += *point - floor;
      run.lowest = std::min(run.lowest, *point);
      if (*point > *top) top = point;
    }
    run.end = point;
    run.top = *top;
    const double half = 0.5 * (run.lowest + run.top);
    const double *left = top, *right = top + 1;
    while (left != run.start && left[-1] >= half) --left;
    while (right != run.end && *right >= half) ++right;
    run.upperWidth = static_cast<double>(right - left);
    m_runs.push_back(run);
  }
  m_peakWidth = PeakWidth(m_runs, kLeastPeakWidth);
}

double RunsOverFloor::PeakWidth(std::span<const Run> runs, double leastWithoutPeaks) const {
  constexpr double kStandsOut = 8.0;             // times as high as the median
  constexpr std::size_t kMostRunsPerPeak = 100;  // where there are peaks
  double area = 0.0, areaTimesWidth = 0.0;
  std::vector<double> heights, scratch;
  for (const Run& run : runs) {
    area += run.area;
    areaTimesWidth += run.area * run.upperWidth;
    heights.push_back(run.top - m_floor);
  }
  const double width = areaTimesWidth / area;
  const double high = kStandsOut * Quantile(heights, 0.5, scratch);
  const std::size_t peaks = std::ranges::count_if(heights, [=](double y) { return y >= high; });
  return kMostRunsPerPeak * peaks < runs.size() ? std::max(width, leastWithoutPeaks) : width;
}

bool RunsOverFloor::IsLevel(const Run& run) const {
  constexpr double kMostPeakWidths = 50.0;
  return run.Foot() > kMostPeakWidths * m_peakWidth;
}

bool RunsOverFloor::AreLevels() const {
  return std::ranges::all_of(m_runs, [this](const Run& run) { return IsLevel(run); });
}

std::optional<double> RunsOverFloor::NoiseWithin(std::span<const double> part) const {
  constexpr double kWidestNoise = 1.5;                         // in peak widths
  constexpr std::size_t kPointsPerRun = 500, kFewestRuns = 5;  // of the runs that exceed the noise
  constexpr double kNothing = 1e-6;                            // of the highest peak

  const double *const start = part.data(), *const end = start + part.size();
  const auto first = std::ranges::upper_bound(m_runs, start, {}, &Run::end);
  const auto last = std::ranges::lower_bound(first, m_runs.end(), end, {}, &Run::start);
  if (first == last) return std::nullopt;
  const std::span<const Run> runs(first, last);
  const double widest = kWidestNoise * std::min(PeakWidth(runs, m_peakWidth), m_peakWidth);
  double noise = 0.0, lowest = std::numeric_limits<double>::infinity();
  std::vector<double> tops;
  for (const Run& run : runs) {
    if (IsLevel(run)) {
      noise = std::max(noise, NoiseOfLevel({std::max(start, run.start), std::min(end, run.end)}));
      continue;
    }
    lowest = std::min(lowest, run.lowest);
    if (run.Foot() <= widest) tops.push_back(run.top);
  }
  const std::size_t above = std::max(part.size() / kPointsPerRun, kFewestRuns);
  if (tops.size() > above) {
    const auto place = tops.begin() + static_cast<std::ptrdiff_t>(above);
    std::ranges::nth_element(tops, place, std::greater());
    noise = std::max(noise, *place - lowest);
  } else if (noise == 0.0 && !FindFloor(part)) {
    return std::nullopt;  // it is the middle of a wide peak
  }
  if (std::isfinite(lowest)) noise = std::max(noise, lowest - m_floor);
  const double highest = std::ranges::max(runs, {}, &Run::top).top - m_floor;
  return noise < kNothing * highest ? 0.0 : noise;
}

double RunsOverFloor::NoiseOfLevel(std::span<const double> values) const {
  constexpr double kNoisePerDifference = 3.0 * 1.4826 / 1.4142;  // three standard deviations
  const std::size_t distance = std::max<std::size_t>(std::lround(m_peakWidth), 1);
  std::vector<double> differences, scratch;
  for (std::size_t i = distance; i < values.size(); ++i) {
    differences.push_back(std::abs(values[i] - values[i - distance]));
  }
  return std::min(kNoisePerDifference * Quantile(differences, 0.5, scratch),
                  Quantile(values, 0.5, scratch) - m_floor);
}

std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y) {
  constexpr std::size_t kPointsPerSegment = 5000;
  const std::optional<double> floor = FindFloor(y);
  if (!floor) return std::nullopt;
  const RunsOverFloor runs(y, *floor);
  if (runs.AreLevels()) return std::nullopt;
  const std::size_t count = std::max<std::size_t>(y.size() / kPointsPerSegment, 1);
  NoiseCurve noise;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, size = y.size() * (k + 1) / count - first;
    const std::optional<double> level = runs.NoiseWithin(y.subspan(first, size));
    if (!level) continue;
    noise.positions.push_back(x[first + size / 2]);
    noise.levels.push_back(*level);
  }
  return noise.levels.empty() ? std::nullopt : std::optional(noise);
}

double MeanNoiseOverFloor(std::span<const double> y) {
  const std::optional<NoiseCurve> noise = FindNoiseOverFloor(y, y);  // positions do not matter
  return noise ? noise->Average() : 0.0;
}

}  // namespace ZELM::QTX::internal
