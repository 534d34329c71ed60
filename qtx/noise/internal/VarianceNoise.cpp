#include "qtx/noise/internal/VarianceNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

using Step = VarianceNoiseEstimator::Step;

// The sum of what the last steps brought into a sliding window. A step may bring nothing.
class WindowSum {
 public:
  WindowSum(std::size_t width, std::vector<Step>& memory) : m_steps(memory) {
    m_steps.assign(width, {});
  }

  void Slide(bool counts, double value) {
    Step& oldest = m_steps[m_oldest];
    if (++m_oldest == m_steps.size()) m_oldest = 0;
    m_sum -= oldest.value;
    m_count -= oldest.count;
    if (m_count == 0.0) m_sum = 0.0;  // what rounding left ends with the last value
    oldest = {counts ? value : 0.0, counts ? 1.0 : 0.0};
    m_sum += oldest.value;
    m_count += oldest.count;
  }

  double Mean() const { return m_sum / std::max(m_count, 1.0); }
  // When the values are squared residuals.
  double Variance() const { return std::max(m_sum, 0.0) / std::max(m_count - 1.0, 1.0); }

 private:
  std::vector<Step>& m_steps;
  std::size_t m_oldest = 0;
  double m_sum = 0.0;
  double m_count = 0.0;
};

std::pair<double, double> FiniteLimits(std::span<const double> values) {
  double smallest = std::numeric_limits<double>::max();
  double largest = std::numeric_limits<double>::lowest();
  for (const double value : values) {
    if (value > largest && value < kInfinity) largest = value;
    if (value < smallest && value > -kInfinity) smallest = value;
  }
  return {smallest, largest};
}

constexpr double kTwoOfThreeSigma = 2.0 / 3.0;

}  // namespace

// One sweep of two windows over the spectrum, with the levels of the round before as the measure of
// what belongs to the baseline. In step i the point i may enter the window of intensities, which
// gives the baseline of the point i - width / 2. The residual there may enter the window of
// squares, which gives the noise of the point i - width. Returns the mean distance between the two
// baselines.
double VarianceNoiseEstimator::Sweep(std::span<const double> y, std::int64_t width,
                                     double threshold) {
  const Levels& before = m_before;
  Levels& levels = m_levels;
  const std::int64_t size = std::ssize(y);
  // Nothing ever leaves a window without a width.
  WindowSum intensities(width > 0 ? width : size, m_intensities);
  WindowSum squares(width > 0 ? width : size, m_squares);
  double variance = 0.0;
  double change = 0.0;
  for (std::int64_t i = 0; i < size + width; ++i) {
    const bool isPoint = i < size;
    const double bound = isPoint ? before.noise[i] * kTwoOfThreeSigma : 0.0;
    const bool enters = isPoint && y[i] > threshold && y[i] - before.baseLine[i] <= bound;
    intensities.Slide(enters, isPoint ? y[i] : 0.0);

    if (const std::int64_t middle = i - width / 2; 0 <= middle && middle < size) {
      const double baseLine = levels.baseLine[middle] = intensities.Mean();
      change += std::abs(baseLine - before.baseLine[middle]);
      const double residual = y[middle] - baseLine;
      const double square = residual * residual;
      const bool isAboveTwoSigma = i > width && residual * std::abs(residual) > 4.0 * variance;
      const bool isNoise = residual <= bound && square < kInfinity && !isAboveTwoSigma;
      squares.Slide((enters || !isPoint) && isNoise, square);
    } else {
      squares.Slide(false, 0.0);
    }

    variance = squares.Variance();
    if (i >= width) levels.noise[i - width] = 3.0 * std::sqrt(variance);
  }
  return change / static_cast<double>(size);
}

double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n) {
  const int last = static_cast<int>(n) - 1;
  const bool endsNearZero = calibrator.IndexToRaw(last) < 1e-3 * calibrator.IndexToRaw(0);
  if (IsICR(calibrator.GetStrategyID()) && endsNearZero) return calibrator.IndexToMass(last / 2);
  return 0.5 * (calibrator.IndexToMass(0) + calibrator.IndexToMass(last));
}

std::int64_t CountPointsAround(const CCalibrator& calibrator, double mass) {
  const double power = std::log10(mass) - 2.0;
  const double factor = std::pow(1.15, power > 1.0 ? power : 1.0);
  const std::int64_t last = calibrator.MassToIndex(mass * factor);
  return std::abs(last - calibrator.MassToIndex(mass / factor));
}

VarianceNoiseEstimator::Levels& VarianceNoiseEstimator::Estimate(
    const std::vector<double>& y, std::int64_t width, double threshold,
    std::vector<std::vector<double>>* history) {
  constexpr int kMaxRounds = 20;
  constexpr double kSettled = 0.06;  // of the mean baseline

  // From twice the spectrum on the width makes no difference.
  width = std::min<std::int64_t>(width, 2 * std::ssize(y));
  // The first round takes what is low beside the highest peak. Where not every window has such a
  // point, as in a blank spectrum on a high level, heights count from the lowest one.
  const auto [smallest, largest] = FiniteLimits(y);
  const auto isLow = [limit = kTwoOfThreeSigma * largest](double value) { return value <= limit; };
  const std::int64_t lowPoints = std::ranges::count_if(y, isLow);
  const bool lacksLowPoints = lowPoints * std::max<std::int64_t>(width, 2) < std::ssize(y);
  const double level = lacksLowPoints && 0.0 < smallest && smallest < largest ? smallest : 0.0;
  m_before.baseLine.assign(y.size(), level);
  m_before.noise.assign(y.size(), largest - level);
  m_levels.baseLine.resize(y.size());
  m_levels.noise.resize(y.size());
  double changeBefore = std::numeric_limits<double>::max();
  double scale = 1.0;
  for (int round = 0; round < kMaxRounds; ++round) {
    const double change = Sweep(y, width, threshold);
    if (round == 0) scale = std::max(Mean(m_levels.baseLine), OneCount(y));
    if (change > changeBefore) return m_before;
    if (history != nullptr) {
      history->push_back(m_levels.baseLine);
      history->push_back(m_levels.noise);
    }
    if (change / scale < kSettled || round + 1 == kMaxRounds) break;
    std::swap(m_before, m_levels);
    changeBefore = change;
  }
  return m_levels;
}

}  // namespace ZELM::QTX::internal

namespace ZELM::QTX {

using namespace internal;

std::vector<std::vector<double>> VarianceNoise(const std::vector<double>& y,
                                               const CCalibrator& calibrator, bool keepBaseline,
                                               bool keepHistory, bool positiveOnly,
                                               double threshold) {
  if (y.empty()) return {};
  std::vector<std::vector<double>> result;
  VarianceNoiseEstimator estimator;
  auto& levels = estimator.Estimate(
      y, calibrator, positiveOnly ? threshold : VarianceNoiseEstimator::kAnyIntensity,
      keepHistory ? &result : nullptr);
  if (keepHistory) return result;
  if (keepBaseline) result.push_back(std::move(levels.baseLine));
  result.push_back(std::move(levels.noise));
  return result;
}

}  // namespace ZELM::QTX
