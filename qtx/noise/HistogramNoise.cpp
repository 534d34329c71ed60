#include "qtx/noise/HistogramNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/noise/internal/NoiseSegments.h"
#include "qtx/noise/internal/SortedValues.h"
#include "qtx/noise/internal/Summits.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

NoiseSample SampleMaxima(const NoiseRegion& region) {
  const auto [first, end] = region.InsideOrAtEnds();
  const std::span<const double> y = region.y;
  // A maximum is a single point or the first of two equal ones; wider plateaus are none.
  const auto isMaximum = [y](std::size_t i) {
    const bool isPair = (y[i + 1] == y[i]) & (y[i + 2] < y[i + 1]);
    return (y[i - 1] < y[i]) & ((y[i + 1] < y[i]) | isPair);
  };
  NoiseSample maxima;
  maxima.Reserve((end - first) / 2);
  ForEachPlaceWhere(std::max<std::size_t>(first, 1),
                    std::min(end, std::max<std::size_t>(y.size(), 2) - 2), isMaximum,
                    [&](std::size_t i) { maxima.Add(region.x[i], y[i]); });
  return maxima;
}

// Walks along the slope as long as it does not rise.
struct Descent {
  std::int64_t rank;  // where the slope rises again, or else its last minimum
  double smallest;
};
Descent Descend(std::span<const double> slope, std::int64_t start, int direction) {
  Descent descent = {start, slope[start]};
  for (std::int64_t i = start; i >= 0 && i < std::ssize(slope); i += direction) {
    if (slope[i] > descent.smallest) {
      descent.rank = i;
      break;
    }
    if (slope[i] < descent.smallest) descent = {i, slope[i]};
  }
  return descent;
}

// The rank in the flat part of the curve, near its middle.
std::size_t FindValley(std::span<const double> slope) {
  const std::int64_t middle = std::ssize(slope) / 2;
  const Descent down = Descend(slope, middle, -1);
  const Descent up = Descend(slope, middle, +1);
  return up.smallest < down.smallest && down.rank != 0 ? up.rank : down.rank;
}

// The value where the tangent at the valley meets the steepest one above it.
double ValueAtBend(const SortedValues& sorted) {
  const std::size_t valley = FindValley(sorted.slope);
  const std::size_t steepest = sorted.SteepestRank(valley);
  const double flatSlope = sorted.slope[valley];
  const double steepSlope = sorted.slope[steepest];
  const double flatValue = sorted.values[valley];
  if (flatSlope == steepSlope) return flatValue;

  const double rise = sorted.values[steepest] - flatValue;
  const double bend = (rise + static_cast<double>(valley) * flatSlope -
                       static_cast<double>(steepest) * steepSlope) /
                      (flatSlope - steepSlope);
  // One strong signal makes the tangent so steep that it meets the other one far away.
  const double place = std::clamp(bend, static_cast<double>(std::min(valley, steepest)),
                                  static_cast<double>(std::max(valley, steepest)));
  return flatValue + flatSlope * (place - static_cast<double>(valley));
}

double NoiseLevel(const SortedValues& sorted, bool logScaling, double minimalNoise) {
  const double value = ValueAtBend(sorted);
  const double level = logScaling ? std::exp(value) : value;
  return std::isfinite(level) ? std::max(level, minimalNoise) : minimalNoise;
}

}  // namespace

int CHistogramNoise::CalculateNoise(const std::vector<double>& x, const std::vector<double>& y,
                                    double startMass, double endMass, bool logScaling,
                                    unsigned int maxSegments, double minimalNoise,
                                    double& averageNoise, CFunction& noiseFunction) const {
  if (x.size() != y.size()) return CQTXError::CHISTOGRAMNOISE_ARRAYSIZE;
  const NoiseRegion region(x, y, startMass, endMass);
  const double intensityStep = region.IntensityStep(NoiseRegion::EqualNeighbours::kCount);

  NoiseSample sample = SampleMaxima(region);
  if (sample.IsTooSmall()) {
    sample = region.AllPoints();
    maxSegments = 1;
  }
  NoiseCurve noise;
  if (sample.IsTooSmall()) {
    noise = region.SingleLevel(intensityStep, minimalNoise);
  } else {
    constexpr std::size_t kPointsPerSegment = 150, kFewestPoints = 50;
    constexpr std::size_t kPartForSlope = 10;  // noise makes the slope of fewer ranks uneven
    const std::size_t points = sample.values.size();
    const std::size_t countOfFew = std::max<std::size_t>(points / kFewestPoints, 1);
    const std::size_t count = CountSegments(points, kPointsPerSegment, countOfFew, maxSegments);
    std::vector<NoiseSegment> segments =
        CutIntoSegments(sample.positions, count, region.start, region.end);
    segments.back().end -= 1;  // the last point of all does not count
    for (const NoiseSegment& segment : segments) {
      const std::span<const double> values(sample.values);
      const std::size_t size = segment.end - segment.first;
      const SortedValues sorted(values.subspan(segment.first, size), intensityStep, logScaling,
                                size / kPartForSlope);
      noise.positions.push_back(segment.position);
      noise.levels.push_back(NoiseLevel(sorted, logScaling, minimalNoise));
    }
  }
  averageNoise = noise.Average();
  return noise.MakeFunction(CFunction::FM_AKIMA, minimalNoise, noiseFunction);
}

}  // namespace ZELM::QTX
