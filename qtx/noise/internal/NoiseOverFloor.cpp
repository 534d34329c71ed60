#include "qtx/noise/internal/NoiseOverFloor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

// The points around the top that reach half its height above the lowest one.
double UpperHalf(std::span<const double> run) {
  const auto top = std::ranges::max_element(run);
  const auto isLow = [half = 0.5 * (std::ranges::min(run) + *top)](double y) { return y < half; };
  const auto end = std::find_if(top, run.end(), isLow);
  const auto start = std::find_if(std::reverse_iterator(top), run.rend(), isLow).base();
  return static_cast<double>(end - start);
}

}  // namespace

std::optional<double> FindFloor(std::span<const double> values) {
  if (values.empty()) return std::nullopt;
  const double lowest = std::ranges::min(values);
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, lowest);
  const bool isFloor = pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
  return isFloor ? std::optional(lowest) : std::nullopt;
}

RunsOverFloor::RunsOverFloor(std::span<const double> values) : m_values(values) {
  constexpr std::size_t kManyRuns = 100;
  constexpr double kMostOfNoise = 0.99, kHeightOfPeaks = 8.0, kLeastWidth = 3.0;

  m_floor = std::ranges::min(values);
  const auto isAbove = [this](double value) { return value > m_floor; };
  double area = 0.0, areaTimesWidth = 0.0;
  std::vector<double> tops, scratch;
  for (auto start = std::ranges::find_if(values, isAbove); start != values.end();) {
    const auto end = std::find_if_not(start, values.end(), isAbove);
    const std::span<const double> run(start, end);
    double areaOfRun = 0.0;
    for (const double value : run) areaOfRun += value - m_floor;
    area += areaOfRun;
    areaTimesWidth += areaOfRun * UpperHalf(run);
    tops.push_back(std::ranges::max(run) - m_floor);
    m_runs.push_back({static_cast<std::size_t>(start - values.begin()),
                      static_cast<std::size_t>(end - values.begin()), tops.back(),
                      std::ranges::min(run) - m_floor});
    start = std::find_if(end, values.end(), isAbove);
  }
  if (m_runs.empty()) return;
  m_highest = std::ranges::max(tops);
  m_peakWidth = areaTimesWidth / area;
  if (m_runs.size() >= kManyRuns &&
      Quantile(tops, kMostOfNoise, scratch) < kHeightOfPeaks * Quantile(tops, 0.5, scratch)) {
    m_peakWidth = std::max(m_peakWidth, kLeastWidth);
  }
}

bool RunsOverFloor::IsLevel(const Run& run) const {
  constexpr double kMostPeakWidths = 50.0;
  return run.Foot() > kMostPeakWidths * m_peakWidth;
}

bool RunsOverFloor::AreLevels() const {
  return std::ranges::all_of(m_runs, [this](const Run& run) { return IsLevel(run); });
}

std::optional<double> RunsOverFloor::NoiseWithin(std::size_t first, std::size_t end) const {
  constexpr double kWidestNoise = 1.5;  // in peak widths
  constexpr std::size_t kPointsPerRun = 500, kFewestRuns = 5;
  constexpr double kNothing = 1e-6;  // of the highest peak

  const auto begin = std::ranges::upper_bound(m_runs, first, {}, &Run::end);
  const auto stop = std::ranges::lower_bound(begin, m_runs.end(), end, {}, &Run::start);
  if (begin == stop) return std::nullopt;
  double noise = 0.0, lowest = std::numeric_limits<double>::infinity();
  std::vector<double> tops;
  for (const Run& run : std::span(begin, stop)) {
    if (IsLevel(run)) {
      const std::size_t from = std::max(first, run.start), to = std::min(end, run.end);
      noise = std::max(noise, NoiseOfLevel(m_values.subspan(from, to - from)));
      continue;
    }
    lowest = std::min(lowest, run.lowest);
    if (run.Foot() <= kWidestNoise * m_peakWidth) tops.push_back(run.top);
  }
  const std::size_t above = std::max((end - first) / kPointsPerRun, kFewestRuns);
  if (tops.size() > above) {
    const auto last = tops.begin() + static_cast<std::ptrdiff_t>(above);
    std::ranges::nth_element(tops, last, std::greater());
    noise = std::max(noise, *last - lowest);
  }
  if (std::isfinite(lowest)) noise = std::max(noise, lowest);
  return noise < kNothing * m_highest ? 0.0 : noise;
}

// From differences of points a peak width apart. More than half of them have no part in peaks, and
// slopes hardly add to them.
double RunsOverFloor::NoiseOfLevel(std::span<const double> values) const {
  constexpr double kNoisePerDifference = 3.0 * 1.4826 / 1.4142;  // three standard deviations
  const std::size_t distance = std::max<std::size_t>(std::lround(m_peakWidth), 1);
  if (values.size() <= distance) return 0.0;
  std::vector<double> differences, scratch;
  for (std::size_t i = distance; i < values.size(); ++i) {
    differences.push_back(std::abs(values[i] - values[i - distance]));
  }
  return std::min(kNoisePerDifference * Quantile(differences, 0.5, scratch),
                  Quantile(values, 0.5, scratch) - m_floor);
}

std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y) {
  constexpr std::size_t kPointsPerSegment = 5000;
  if (!FindFloor(y)) return std::nullopt;
  const RunsOverFloor runs(y);
  if (runs.AreLevels()) return std::nullopt;
  const std::size_t count = std::max<std::size_t>(y.size() / kPointsPerSegment, 1);
  NoiseCurve noise;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t first = y.size() * k / count, end = y.size() * (k + 1) / count;
    const std::optional<double> level = runs.NoiseWithin(first, end);
    if (!level) continue;
    noise.positions.push_back(x[first + (end - first) / 2]);
    noise.levels.push_back(*level);
  }
  return noise;
}

double MeanNoiseOverFloor(std::span<const double> y) {
  const std::optional<NoiseCurve> noise = FindNoiseOverFloor(y, y);  // positions do not matter
  return noise ? noise->Average() : 0.0;
}

}  // namespace ZELM::QTX::internal
