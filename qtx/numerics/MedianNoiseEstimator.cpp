#include "qtx/numerics/MedianNoiseEstimator.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kSymmetricCuts = 6;
constexpr double kCutWidth = 4.0;  // in mean absolute deviations

}  // namespace

int CMedianNoiseEstimator::MedianNoiseEst(const std::vector<double>& values, int n, double& median,
                                          double& noise) const {
  const int used = std::clamp(n, 0, static_cast<int>(values.size()));
  std::vector<double> selected;
  std::vector<double> scratch;
  const auto estimate = [&](std::span<const double> sample) {
    median = Quantile(sample, 0.5, scratch);
    noise = MeanAbsoluteDeviation(sample, median);
  };
  const auto cut = [&](double widthAbove) {
    unsigned int count = 0;
    SelectWithinBounds(values, used, selected, count, median - kCutWidth * noise,
                       median + widthAbove * noise);
    estimate({selected.data(), count});
  };

  estimate({values.data(), static_cast<std::size_t>(used)});
  // Peaks stand above the noise: the first cut is narrow on their side.
  cut(1.0);
  for (int i = 0; i < kSymmetricCuts; ++i) {
    const double lastMedian = median;
    const double lastNoise = noise;
    cut(kCutWidth);
    if (median == lastMedian && noise == lastNoise) break;
  }
  noise *= std::sqrt(std::numbers::pi / 2.0);
  return CQTXError::QTX_OK;
}

int CMedianNoiseEstimator::SelectWithinBounds(const std::vector<double>& values, int n,
                                              std::vector<double>& buffer, unsigned int& count,
                                              double lo, double hi) const {
  count = 0;
  const auto used = std::min(values.size(), static_cast<std::size_t>(std::max(n, 0)));
  if (buffer.size() < used) buffer.resize(used);
  for (std::size_t i = 0; i < used; ++i) {
    if (lo <= values[i] && values[i] <= hi) buffer[count++] = values[i];
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
