/*
 * Selects the points from which noise is estimated, measures the step between their intensities
 * and divides them into segments. Binary searches in the ascending positions give half-open index
 * ranges, which apply to the intensities as well, so both spans need the same length. The smallest
 * step between neighbours serves both the height of an ion and the step inside a region.
 */
#include "qtx/noise/internal/NoiseSegments.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZELM::QTX::internal {
namespace {

double FiniteOr(double end, double endOfData) { return std::isfinite(end) ? end : endOfData; }

// The smallest difference between neighbours that are not equal; 0 without any.
double SmallestStep(std::span<const double> intensities) {
  constexpr double kNone = std::numeric_limits<double>::infinity();
  double smallest = kNone;
  for (std::size_t i = 1; i < intensities.size(); ++i) {
    const double step = std::abs(intensities[i] - intensities[i - 1]);
    // Equal neighbours must not win as a step of 0, so they count as infinitely far apart. If no
    // other step turns up, the result becomes 0.
    smallest = std::min(smallest, step > 0.0 ? step : kNone);
  }
  return std::isfinite(smallest) ? smallest : 0.0;
}

}  // namespace

double HeightOfOneIon(std::span<const double> intensities) {
  const double ion = SmallestStep(intensities);
  // A single point among zeros has the same step on either side, but chance brings no third one.
  int count = 0;
  for (std::size_t i = 1; i < intensities.size(); ++i) {
    const double step = std::abs(intensities[i] - intensities[i - 1]);
    // The tolerance of a thousandth accepts steps that differ by rounding only. In 0, 1, 0, 0 the
    // step 1 occurs twice and is rejected; in 0, 1, 0, 2, 1 it occurs three times and is the ion.
    if (step > 0.0 && step < 1.001 * ion) ++count;
  }
  return count > 2 ? ion : 0.0;
}

// The ends are read from x, which therefore has to be declared before them. The spans are views,
// so the data must outlive the region.
NoiseRegion::NoiseRegion(std::span<const double> positions, std::span<const double> intensities,
                         double startPosition, double endPosition)
    : x(positions),
      y(intensities),
      start(FiniteOr(startPosition, x.empty() ? 0.0 : x.front())),
      end(FiniteOr(endPosition, x.empty() ? 0.0 : x.back())) {}

// For positions 1, 2, 3, 4 and a region from 1 to 3 this is {1, 2}, while InsideOrAtEnds gives {0,
// 3}. If start lies beyond end, the maximum makes the range empty instead of negative.
NoiseRegion::IndexRange NoiseRegion::Inside() const {
  const std::size_t first = std::ranges::upper_bound(x, start) - x.begin();
  const std::size_t last = std::ranges::lower_bound(x, end) - x.begin();
  return {first, std::max(first, last)};
}

NoiseRegion::IndexRange NoiseRegion::InsideOrAtEnds() const {
  const std::size_t first = std::ranges::lower_bound(x, start) - x.begin();
  const std::size_t last = std::ranges::upper_bound(x, end) - x.begin();
  return {first, std::max(first, last)};
}

double NoiseRegion::IntensityStep(EqualNeighbours equalNeighbours) const {
  const auto [first, end] = Inside();
  // Includes the point before the region, if there is one, so that the step into the region counts
  // too.
  const std::size_t before = std::max<std::size_t>(first, 1) - 1;
  const std::span<const double> inside = y.subspan(before, end - before);
  const bool isZero = equalNeighbours == EqualNeighbours::kCount &&
                      std::ranges::adjacent_find(inside) != inside.end();
  return isZero ? 0.0 : SmallestStep(inside);
}

NoiseSample NoiseRegion::AllPoints() const {
  const auto [first, last] = Inside();
  return {{x.begin() + first, x.begin() + last}, {y.begin() + first, y.begin() + last}};
}

NoiseCurve NoiseRegion::SingleLevel(double intensityStep, double minimalNoise) const {
  const auto [first, last] = Inside();
  if (last - first < 2) return {{x.empty() ? 0.0 : x.front()}, {minimalNoise}};
  return {{(x.front() + x.back()) / 2.0}, {std::max(intensityStep, minimalNoise)}};
}

std::size_t CountSegments(std::size_t points, std::size_t pointsPerSegment, std::size_t countOfFew,
                          unsigned int maxSegments) {
  // The limit of one segment goes first, so that countOfFew cannot override it. With 1000 points
  // per segment, countOfFew 4 and a limit of 10, 25000 points give 10 segments, 7200 give 7 and
  // 3500 give 4.
  if (maxSegments <= 1) return 1;
  const std::size_t count = points / pointsPerSegment;
  if (count > maxSegments) return maxSegments;
  return count < 4 ? countOfFew : count;
}

std::vector<NoiseSegment> CutIntoSegments(std::span<const double> positions, std::size_t count,
                                          double start, double end) {
  std::vector<NoiseSegment> segments;
  segments.reserve(count);
  std::size_t first = 0;
  double lower = start;
  for (std::size_t k = 1; k <= count; ++k) {
    // Multiplying first spreads the remainder: 10 points in 3 segments end at 3, 6 and 10, without
    // gaps.
    const std::size_t next = positions.size() * k / count;
    // Reads two points of the next segment, so several segments need more points than there are
    // segments.
    const double upper = k == count ? end : (positions[next] + positions[next + 1]) / 2.0;
    segments.push_back({first, next, (lower + upper) / 2.0});
    first = next;
    lower = upper;
  }
  return segments;
}

}  // namespace ZELM::QTX::internal
