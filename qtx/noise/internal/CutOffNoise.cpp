#include "qtx/noise/internal/CutOffNoise.h"

#include <algorithm>
#include <boost/math/special_functions/erf.hpp>
#include <cmath>
#include <limits>
#include <numbers>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

// A plateau counts at both ends.
bool IsTop(std::span<const double> values, std::size_t i) {
  return (values[i - 1] < values[i] && values[i + 1] <= values[i]) ||
         (values[i - 1] <= values[i] && values[i + 1] < values[i]);
}

// The highest values of the runs of neighbouring points above the floor. Long runs are peaks, and
// count neither as runs nor as points.
struct ShortRuns {
  std::vector<double> tops;
  std::size_t points = 0;  // on the floor and in short runs
};
ShortRuns FindShortRuns(std::span<const double> values, double floor) {
  constexpr std::ptrdiff_t kLongestRun = 20;
  ShortRuns runs;
  const auto isAbove = [=](double value) { return value > floor; };
  for (auto from = values.begin(); from != values.end();) {
    const auto start = std::find_if(from, values.end(), isAbove);
    const auto end = std::find_if_not(start, values.end(), isAbove);
    runs.points += start - from;
    if (start != end && end - start <= kLongestRun) {
      runs.tops.push_back(*std::max_element(start, end));
      runs.points += end - start;
    }
    from = end;
  }
  return runs;
}

// One standard deviation of a noise that was cut off at a height, so low that the runs of points
// above it are noise. Let a point lie above the cut with probability p, and above a height h with
// probability q. Then p (1 - p) of all points begin a run, and q (1 - p) / (q + 1 - p) of them
// begin one that is higher than h. So the number of runs gives p, and their median top gives q. The
// normal distribution tells how many deviations lie between cut and top.
double DeviationFromRuns(const ShortRuns& found, double cut, std::vector<double>& scratch) {
  const double runs =
      std::min(static_cast<double>(found.tops.size()) / static_cast<double>(found.points), 0.25);
  const double belowCut = 0.5 + std::sqrt(0.25 - runs);  // 1 - p
  const double aboveMedian = 0.5 * runs * belowCut / (belowCut - 0.5 * runs);
  const auto deviationsAt = [](double above) {
    return std::numbers::sqrt2 * boost::math::erfc_inv(2.0 * above);
  };
  return (Quantile(found.tops, 0.5, scratch) - cut) /
         (deviationsAt(aboveMedian) - deviationsAt(1.0 - belowCut));
}

// Before its detector is switched on, an instrument may write the same value all the time. Where
// more than half of a spectrum looks like that, the rest may be a single peak, and nothing is left
// out.
std::span<const double> WithoutBlankEnds(std::span<const double> values, double floor) {
  const auto isAbove = [=](double value) { return value > floor; };
  const auto first = std::ranges::find_if(values, isAbove);
  const auto last = std::find_if(values.rbegin(), values.rend(), isAbove).base();
  return 2 * (last - first) < std::ssize(values) ? values : std::span(first, last);
}

}  // namespace

bool IsCutOff(std::span<const double> values, double floor) {
  const std::ptrdiff_t pointsOnFloor = std::ranges::count(values, floor);
  return pointsOnFloor > 10 && std::ssize(values) / pointsOnFloor < 5;
}

// What is left above the floor tells where it was cut. Either its values reach down to the floor,
// as negative ones alone were cut off: then most tops are noise, and a quarter of them lies below
// 0.7 standard deviations. Or a gap lies above the floor. Where little is left, the noise is gone,
// and the gap itself is the answer, as a cut is made where the noise ends; where many short runs of
// points are left, these are noise. Noise has a top every few points; with fewer of them there are
// peaks alone, and next to no noise.
double NoiseOfCutOff(std::span<const double> values, double floor, std::vector<double>& scratch) {
  constexpr double kFewestTops = 0.04, kFewestRuns = 0.04;  // of all points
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
  const auto points = static_cast<double>(values.size());
  if (gap > Quantile(above, 0.05, scratch) - lowest) {
    const ShortRuns runs = FindShortRuns(values, floor);
    if (runs.tops.size() < kFewestRuns * points) return gap;
    return std::max(gap, 3.0 * DeviationFromRuns(runs, floor + lowest, scratch));
  }
  if (tops.size() < kFewestTops * points) return lowest;
  return 3.0 * Quantile(tops, 0.25, scratch) / kDeviationsOfQuarter;
}

std::optional<NoiseCurve> FindCutOffNoise(std::span<const double> x, std::span<const double> y) {
  if (y.empty()) return std::nullopt;
  const double floor = *std::ranges::min_element(y);
  if (!IsCutOff(WithoutBlankEnds(y, floor), floor)) return std::nullopt;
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
