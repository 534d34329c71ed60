#include "qtx/noise/HistogramNoiseV3.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qtx/foundation/QTXError.h"
#include "qtx/noise/NoiseSegments.h"
#include "qtx/numerics/MedFit.h"

namespace ZELM::QTX {
namespace {

bool IsStrictMaximum(std::span<const double> y, std::size_t i) {
  return y[i - 1] < y[i] && y[i + 1] < y[i];
}

// Marks the points of one flank of every peak, from `first` on in the given direction up to `end`.
void MarkFlanks(std::span<const double> y, double factor, std::int64_t first, std::int64_t end,
                int direction, std::vector<bool>& isPeak) {
  bool isOnFlank = false;
  for (std::int64_t i = first; i != end; i += direction) {
    isOnFlank = (isOnFlank || IsStrictMaximum(y, i)) && factor * y[i] > y[i + direction];
    if (isOnFlank) isPeak[i] = true;
  }
}

// The spectrum without its peaks, unless nothing would be left. The last point that is left goes as
// well.
NoiseSample RemovePeaks(const NoiseRegion& region, double factor, std::size_t minWidth) {
  const std::int64_t size = std::ssize(region.y);
  std::vector<bool> isPeak(size);
  if (size >= 3) {
    MarkFlanks(region.y, factor, size - 2, 0, -1, isPeak);
    MarkFlanks(region.y, factor, 1, size - 2, +1, isPeak);
  }
  NoiseSample rest;
  rest.Reserve(size);
  for (std::int64_t first = 0, end; first < size; first = end) {
    end = first + 1;
    while (end < size && isPeak[end] == isPeak[first]) ++end;
    const std::size_t width = isPeak[first] ? end - first : 0;
    if (width >= minWidth) continue;
    for (std::int64_t i = first; i < end; ++i) rest.Add(region.x[i], region.y[i]);
  }
  if (size < 3 || rest.values.empty()) {
    return {{region.x.begin(), region.x.end()}, {region.y.begin(), region.y.end()}};
  }
  rest.positions.pop_back();
  rest.values.pop_back();
  return rest;
}

// The levels of intervals of equal width. Those without a point take theirs from their neighbours.
NoiseCurve IntervalNoises(NoiseSample sample, double start, double end, std::size_t count,
                          double minimalNoise) {
  NoiseCurve noise;
  std::vector<bool> isEmpty;
  const double range = end - start;
  const auto edge = [&](std::size_t k) {
    return start + static_cast<double>(k) * range / static_cast<double>(count);
  };
  auto first = sample.positions.begin();
  for (std::size_t k = 0; k < count; ++k) {
    const auto last = k + 1 == count ? sample.positions.end()
                                     : std::upper_bound(first, sample.positions.end(), edge(k + 1));
    const std::span<double> values(sample.values.begin() + (first - sample.positions.begin()),
                                   last - first);
    const auto size = static_cast<unsigned int>(values.size());
    const double level = 2.0 * CMedFit().select(size / 2, size, values.data());
    isEmpty.push_back(values.empty() || !std::isfinite(level));
    noise.positions.push_back((edge(k) + edge(k + 1)) / 2.0);
    noise.levels.push_back(isEmpty.back() ? minimalNoise : level);
    first = last;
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

  NoiseCurve noise = IntervalNoises(RemovePeaks(region, peaklessNoiseFactor, peaklessNoiseMinWidth),
                                    region.start, region.end, count, minimalNoise);
  noise.RaiseToChemicalNoise(chemicalNoise);
  averageNoise = noise.Average();
  return noise.MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, minimalNoise, noiseFunction);
}

}  // namespace ZELM::QTX
