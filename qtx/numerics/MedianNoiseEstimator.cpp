/*
 * Estimates the level and noise of values that may hold peaks, by repeated cutting. MedianNoiseEst
 * hands the work to a fresh MedianNoise, whose Estimate calls back SelectWithinBounds for each
 * round. A round takes the median and the mean absolute deviation of the values within bounds, and
 * these set the bounds of the next.
 */
#include "qtx/numerics/MedianNoiseEstimator.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/MedianNoise.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Both belong to the method: so wide a cut takes next to nothing of normal noise.
constexpr int kSymmetricCuts = 6;
constexpr double kCutWidth = 4.0;  // in mean absolute deviations

}  // namespace

int CMedianNoiseEstimator::MedianNoiseEst(const std::vector<double>& values, int n, double& median,
                                          double& noise) const {
  MedianNoise().Estimate(values, n, median, noise);
  return CQTXError::QTX_OK;
}

void MedianNoise::Estimate(const std::vector<double>& values, int n, double& median,
                           double& noise) {
  // Selects from all the values each time, so one that was cut can return when the bounds widen.
  // The buffer may be longer than the selection, hence the span over count values.
  const auto estimateWithin = [&](double lo, double hi) {
    unsigned int count = 0;
    CMedianNoiseEstimator().SelectWithinBounds(values, n, m_selected, count, lo, hi);
    const std::span<const double> sample(m_selected.data(), count);
    median = Quantile(sample, 0.5, m_scratch);
    noise = MeanAbsoluteDeviation(sample, median);
  };
  const auto cut = [&](double widthAbove) {
    estimateWithin(median - kCutWidth * noise, median + widthAbove * noise);
  };

  // Finite bounds keep out infinities, and NaN fails both comparisons.
  constexpr double kLargest = std::numeric_limits<double>::max();
  estimateWithin(-kLargest, kLargest);
  // Peaks stand above the noise: the first cut is narrow on their side.
  cut(1.0);
  for (int i = 0; i < kSymmetricCuts; ++i) {
    const double lastMedian = median;
    const double lastNoise = noise;
    cut(kCutWidth);
    // The same median and noise would give the same bounds, so further rounds could change
    // nothing.
    if (median == lastMedian && noise == lastNoise) break;
  }
  noise *= std::sqrt(std::numbers::pi / 2.0);  // the standard deviation of normal noise
}

int CMedianNoiseEstimator::SelectWithinBounds(const std::vector<double>& values, int n,
                                              std::vector<double>& buffer, unsigned int& count,
                                              double lo, double hi) const {
  count = 0;
  // A negative n becomes 0 before the cast, which would turn it into a huge size.
  const auto used = std::min(values.size(), static_cast<std::size_t>(std::max(n, 0)));
  if (buffer.size() < used) buffer.resize(used);
  for (std::size_t i = 0; i < used; ++i) {
    if (lo <= values[i] && values[i] <= hi) buffer[count++] = values[i];
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
