#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>

// In higher derivatives noise outgrows the peaks, which are wider than a point. What is left of
// them is rare and large, so a histogram of the magnitudes has its summit at the noise and the
// peaks in its tail. Bins of a third of a decade show both, whatever their ratio. The noise ends
// where the histogram has fallen to a half, and is measured on what lies below.

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kBins = 40;
constexpr double kBinsPerDecade = 3.0;
using Counts = std::array<std::int64_t, kBins>;

// How many magnitudes lie in each third of a decade from 1 on. The first bin holds all smaller ones
// as well, the last one all larger.
Counts CountMagnitudes(std::span<const double> values, double factor) {
  static const auto edges = [] {
    std::array<double, kBins + 1> all{};
    for (int k = 1; k < kBins; ++k) all[k] = std::pow(10.0, k / kBinsPerDecade);
    all[kBins] = std::numeric_limits<double>::infinity();
    return all;
  }();

  Counts counts{};
  int bin = 0;  // neighbours tend to lie in the same one
  for (const double value : values) {
    const double magnitude = std::abs(factor * value);
    if (!(magnitude > std::numeric_limits<double>::epsilon())) continue;
    const int before = bin;
    while (magnitude < edges[bin]) --bin;
    while (magnitude >= edges[bin + 1] && bin + 1 < kBins) ++bin;
    // An edge that is reached from the bins right above belongs to the bin below.
    const bool isFromAbove = before == bin || before == bin + 1;
    if (magnitude == edges[bin] && isFromAbove && before >= 2 && before + 2 < kBins) --bin;
    ++counts[bin];
  }
  return counts;
}

// The magnitude above the most frequent ones at which the histogram has fallen to a half.
double UpperHalfMaximum(const Counts& counts, bool isLimitedToTwoBins) {
  Counts smooth{};
  for (int k = 1; k + 1 < kBins; ++k) smooth[k] = counts[k] + (counts[k - 1] + counts[k + 1]) / 3;
  const auto highest = std::ranges::max_element(smooth);
  const int summit = static_cast<int>(highest - smooth.begin());

  int k = summit;
  while (k + 1 < kBins && smooth[k + 1] > *highest / 2) ++k;
  if (isLimitedToTwoBins) k = std::min(k, summit + 2);
  double place = k;
  if (smooth[k] > smooth[k + 1]) {
    const double fall = static_cast<double>(smooth[k] - smooth[k + 1]);
    place += (static_cast<double>(smooth[k]) - 0.5 * static_cast<double>(*highest)) / fall;
  }
  return std::pow(10.0, place / kBinsPerDecade);
}

double RootMeanSquareWithin(std::span<const double> values, double threshold) {
  double sum = 0.0;
  std::size_t count = 0;
  for (const double value : values) {
    if (!(std::abs(value) <= threshold)) continue;
    sum += value * value;
    ++count;
  }
  return count > 0 ? std::sqrt(sum / static_cast<double>(count)) : 0.0;
}

}  // namespace

double internal::IonTrapNoise::Estimate(std::span<const double> signal, int currentOrder, int order,
                                        int width, bool isLimitedToTwoBins, double oneCount) {
  m_derivative.assign(signal.begin(), signal.end());
  if (width != m_slopes.HalfWidth()) m_slopes = {ParabolaFilter::Output::kSlope, width};
  // A signal that is too short stays as it is.
  for (; currentOrder < order && std::ssize(signal) >= width; ++currentOrder) {
    m_slopes.Apply(m_derivative);
  }

  // Derivatives shrink with the width over which they are taken.
  const double scale = std::pow(width, order);
  const double inCounts = scale / oneCount;
  const double threshold =
      UpperHalfMaximum(CountMagnitudes(m_derivative, inCounts), isLimitedToTwoBins) / inCounts;
  constexpr double kNoiseOfDeviation = 5.0;
  return kNoiseOfDeviation * scale * RootMeanSquareWithin(m_derivative, threshold);
}

void CHalvornHistBaseLineImp::Filter(std::vector<double>* /*x*/, std::vector<double>* y,
                                     int& error) {
  error = y != nullptr ? CQTXError::QTX_OK : CQTXError::FILTER_NOTINIT;
  if (y == nullptr) return;
  using Settings = CHalvornHistBaseLineParameter;
  int currentOrder =
      SettingOr(m_parameter, &Settings::Get_CurrentDerivative, Settings::kDefaultCurrentDerivative);
  const int order = SettingOr(m_parameter, &Settings::Get_Derivative, Settings::kDefaultDerivative);
  const int width = std::max(
      SettingOr(m_parameter, &Settings::Get_SmoothingWidth, Settings::kDefaultSmoothingWidth), 1);

  double noise = internal::IonTrapNoise().Estimate(*y, currentOrder, order, width,
                                                   m_parameter.Get_Maximal2HistogramBins());
  double floor = 0.0;
  if (m_parameter.Get_HalvornAnalyticalNoise(floor)) noise = std::max(noise, floor);
  if (m_parameter.Get_HalvornElectronicNoise(floor)) noise = std::max(noise, floor);
  m_result.Set_Noise(noise);
}

}  // namespace ZELM::QTX
