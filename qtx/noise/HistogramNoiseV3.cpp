#include "qtx/noise/HistogramNoiseV3.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/foundation/QTXError.h"
#include "qtx/noise/internal/NoiseSegments.h"
#include "qtx/noise/internal/Summits.h"
#include "qtx/numerics/fits/MedFit.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

bool IsStrictMaximum(std::span<const double> y, std::size_t i) {
  return (y[i - 1] < y[i]) & (y[i + 1] < y[i]);
}

// Marks the points of one flank of every peak, from `first` on in the given direction up to `end`.
void MarkFlanks(std::span<const double> y, double factor, std::int64_t first, std::int64_t end,
                int direction, std::vector<char>& isPeak) {
  bool isOnFlank = false;
  for (std::int64_t i = first; i != end; i += direction) {
    isOnFlank = (isOnFlank | IsStrictMaximum(y, i)) & (factor * y[i] > y[i + direction]);
    isPeak[i] |= isOnFlank;
  }
}

// Marks the points of peaks that are wide enough, unless nothing would be left, and the last one of
// the others.
std::vector<char> FindPeaks(std::span<const double> y, double factor, std::size_t minWidth) {
  const std::int64_t size = std::ssize(y);
  std::vector<char> isPeak(size);
  if (size < 3 || minWidth == 0) return isPeak;
  MarkFlanks(y, factor, size - 2, 0, -1, isPeak);
  MarkFlanks(y, factor, 1, size - 2, +1, isPeak);
  std::int64_t lastLeft = -1;
  for (std::int64_t first = 0, end; first < size; first = end) {
    end = first + 1;
    while (end < size && isPeak[end] == isPeak[first]) ++end;
    if (isPeak[first] && static_cast<std::size_t>(end - first) >= minWidth) continue;
    std::fill(&isPeak[first], &isPeak[first] + (end - first), false);
    lastLeft = end - 1;
  }
  if (lastLeft < 0) return std::vector<char>(size);
  isPeak[lastLeft] = true;
  return isPeak;
}

// Where a baseline runs through the noise, or has clipped it to 0, many points lie on either side
// of it, and those above tell how high the noise is. Marks the others as well then. Where only few
// lie above, they are peaks and single ions. Points below 0 and those on it count apart, as many
// points of a coarse digitizer lie on any baseline.
void MarkBelowBaseLine(std::span<const double> y, std::vector<char>& isLeftOut) {
  const std::ptrdiff_t below = std::ranges::count_if(y, [](double value) { return value < 0.0; });
  const std::ptrdiff_t clipped = std::ranges::count(y, 0.0);
  const std::ptrdiff_t above = std::ssize(y) - below - clipped;
  if (4 * std::min(above, std::max(below, clipped)) < std::ssize(y)) return;
  for (std::size_t i = 0; i < y.size(); ++i) isLeftOut[i] |= y[i] <= 0.0;
}

// The levels of intervals of equal width. Those without a point take theirs from their neighbours.
NoiseCurve IntervalNoises(const NoiseRegion& region, const std::vector<char>& isLeftOut,
                          std::size_t count, double minimalNoise) {
  NoiseCurve noise;
  std::vector<bool> isEmpty;
  std::vector<double> values;
  const double range = region.end - region.start;
  const auto edge = [&](std::size_t k) {
    return region.start + static_cast<double>(k) * range / static_cast<double>(count);
  };
  std::size_t first = 0;
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t end =
        k + 1 == count ? region.x.size()
                       : std::ranges::upper_bound(region.x, edge(k + 1)) - region.x.begin();
    values.clear();
    ForEachPlaceWhere(
        first, end, [&](std::size_t i) { return !isLeftOut[i]; },
        [&](std::size_t i) { values.push_back(region.y[i]); });
    first = end;
    const auto size = static_cast<unsigned int>(values.size());
    const double level = 2.0 * CMedFit().select(size / 2, size, values.data());
    isEmpty.push_back(values.empty() || !std::isfinite(level));
    noise.positions.push_back((edge(k) + edge(k + 1)) / 2.0);
    noise.levels.push_back(isEmpty.back() ? minimalNoise : level);
  }
  noise.BridgeFailures(isEmpty);
  return noise;
}

}  // namespace

int CHistogramNoiseV3::CalculateNoise(const std::vector<double>& x, const std::vector<double>& y,
                                      double startMass, double endMass, unsigned int maxSegments,
                                      double minimalNoise, const std::vector<double>& chemicalNoise,
                                      double peaklessNoiseFactor,
                                      unsigned int peaklessNoiseMinWidth, double& averageNoise,
                                      CFunction& noiseFunction) const {
  if (x.size() != y.size()) return CQTXError::CHISTOGRAMNOISE_ARRAYSIZE;
  const NoiseRegion region(x, y, startMass, endMass);
  if (!(region.start < region.end)) maxSegments = 1;
  constexpr std::size_t kPointsPerInterval = 500;
  const std::size_t countOfFew = std::max<std::size_t>(3 * x.size() / kPointsPerInterval, 4);
  const std::size_t count = CountSegments(x.size(), kPointsPerInterval, countOfFew, maxSegments);

  std::vector<char> isLeftOut = FindPeaks(y, peaklessNoiseFactor, peaklessNoiseMinWidth);
  MarkBelowBaseLine(y, isLeftOut);
  NoiseCurve noise = IntervalNoises(region, isLeftOut, count, minimalNoise);
  noise.RaiseToChemicalNoise(chemicalNoise);
  averageNoise = noise.Average();
  return noise.MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, minimalNoise, noiseFunction);
}

}  // namespace ZELM::QTX
