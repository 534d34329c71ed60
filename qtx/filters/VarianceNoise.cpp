/*
 * Estimates baseline and noise level for every point by repeated sliding means and variances. Each
 * round decides by the levels of the round before which points belong to the baseline, so peaks
 * drop out step by step. Estimate starts from a zero baseline with a very large noise, swaps the
 * two sets of levels between rounds and ends when the baseline settles, moves more than before, or
 * the rounds run out. VarianceNoise wraps this for callers who want plain vectors.
 */
#include "qtx/filters/VarianceNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <utility>

#include "qtx/numerics/Averages.h"

namespace ZELM::QTX {
namespace {

// The sum of the values in a window that slides. What rounding leaves in it ends with the last
// value.
struct WindowSum {
  double sum = 0.0;
  double count = 0.0;

  void Add(double value) {
    sum += value;
    ++count;
  }
  // Only for values added before, as the count must reach exactly zero when the window empties.
  void Remove(double value) { sum = --count == 0.0 ? 0.0 : sum - value; }
};

}  // namespace

double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n) {
  // The mean of the first and last mass, not the mass of the middle point.
  return 0.5 * (calibrator.IndexToMass(0) + calibrator.IndexToMass(static_cast<int>(n) - 1));
}

std::int64_t CountPointsAroundMiddle(const CCalibrator& calibrator, std::size_t n) {
  const double mass = MassInTheMiddle(calibrator, n);
  const double power = std::log10(mass) - 2.0;
  // Up to mass 1000 the factor is 1.15; at 10000 it is 1.15 squared, about 1.32, so points from
  // about 7561 to 13225 are counted.
  const double factor = std::pow(1.15, power > 1.0 ? power : 1.0);
  const std::int64_t last = calibrator.MassToIndex(mass * factor);
  return std::abs(last - calibrator.MassToIndex(mass / factor));
}

// Takes the levels of the round before as the measure of what belongs to the baseline. Gives the
// mean distance between the baselines.
double VarianceNoiseEstimator::RunRound(const std::vector<double>& y, std::int64_t width,
                                        double threshold) {
  constexpr double kTwoOfThreeSigma = 2.0 / 3.0;
  const std::int64_t size = std::ssize(y);
  m_levels.baseLine.resize(size);
  m_levels.noise.resize(size);
  // A ring with one step per point in the window, so that exactly what a step added can be removed
  // width points later.
  m_window.assign(std::max<std::int64_t>(width, 1), Step());
  auto step = m_window.begin();
  WindowSum intensities, squares;
  double variance = 0.0;
  double change = 0.0;
  // Results trail behind i: with width 100 and i = 250 the mean of points 151 to 250 belongs to
  // point 200, and the variance of the residuals at 101 to 200 to point 150. The extra width steps
  // at the end fill in the last points.
  for (std::int64_t i = 0; i < size + width; ++i) {
    if (width > 0) {
      if (step->hasIntensity) intensities.Remove(y[i - width]);
      if (step->hasSquare) squares.Remove(step->square);
    }
    *step = Step();
    const double bound = i < size ? m_before.noise[i] * kTwoOfThreeSigma : 0.0;
    // The noise is three sigma, so the bound is two sigma above the former baseline. NaN fails the
    // comparisons and never enters the sum.
    if (i < size && y[i] > threshold && y[i] - m_before.baseLine[i] <= bound) {
      step->hasIntensity = true;
      intensities.Add(y[i]);
    }
    const double mean = intensities.count > 0.0 ? intensities.sum / intensities.count : 0.0;

    const std::int64_t middle = i - width / 2;
    if (middle >= 0 && middle < size) {
      m_levels.baseLine[middle] = mean;
      change += std::abs(mean - m_before.baseLine[middle]);
      const double residual = y[middle] - mean;
      const double square = residual * residual;
      // One comparison for both signs: the sign alone cannot be predicted.
      const bool isOutlier = i > width && residual * std::abs(residual) > 4.0 * variance;
      if ((step->hasIntensity || i >= size) && residual <= bound && !isOutlier &&
          square < std::numeric_limits<double>::infinity()) {
        step->hasSquare = true;
        step->square = square;
        squares.Add(square);
      }
    }
    // Rounding in the sliding sum may leave it slightly negative, which the square root must not
    // see.
    variance = std::max(squares.sum, 0.0) / (squares.count >= 3.0 ? squares.count - 1.0 : 1.0);
    if (i >= width) m_levels.noise[i - width] = 3.0 * std::sqrt(variance);
    if (++step == m_window.end()) step = m_window.begin();
  }
  return change / static_cast<double>(size);
}

VarianceNoiseEstimator::Levels& VarianceNoiseEstimator::Estimate(
    const std::vector<double>& y, const CCalibrator& calibrator, double threshold,
    std::vector<std::vector<double>>* history) {
  constexpr int kMaxRounds = 20;
  constexpr double kSettled = 0.06;  // of the mean baseline

  // From twice the spectrum on the width makes no difference.
  const std::int64_t width =
      std::min<std::int64_t>(CountPointsAroundMiddle(calibrator, y.size()), 2 * std::ssize(y));
  double largest = std::numeric_limits<double>::lowest();
  for (double intensity : y) {
    if (std::isfinite(intensity)) largest = std::max(largest, intensity);
  }
  m_before.baseLine.assign(y.size(), 0.0);
  // In the first round every intensity up to two thirds of the largest one counts: up to 600 if
  // that is 900.
  m_before.noise.assign(y.size(), largest);
  double changeBefore = std::numeric_limits<double>::max();
  double scale = 1.0;
  for (int round = 0; round < kMaxRounds; ++round) {
    const double change = RunRound(y, width, threshold);
    if (round == 0) scale = std::max(Mean(m_levels.baseLine), 1.0);
    // The baselines drift apart again, so the levels of the round before are the result, and this
    // round does not enter the history.
    if (change > changeBefore) return m_before;
    if (history != nullptr) {
      history->push_back(m_levels.baseLine);
      history->push_back(m_levels.noise);
    }
    // With a mean first baseline of 50, a mean change below 3 ends the rounds. Leaving before the
    // swap keeps the newest levels in m_levels.
    if (change / scale < kSettled || round + 1 == kMaxRounds) break;
    std::swap(m_before, m_levels);
    changeBefore = change;
  }
  return m_levels;
}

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
  // The history holds baseline and noise of each accepted round in turn, and keepBaseline plays no
  // part then. Otherwise the noise comes last, after the baseline if that is wanted.
  if (keepHistory) return result;
  if (keepBaseline) result.push_back(std::move(levels.baseLine));
  result.push_back(std::move(levels.noise));
  return result;
}

}  // namespace ZELM::QTX
