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

struct Levels {
  std::vector<double> baseLine;
  std::vector<double> noise;
};

// The sum of the values in a window that slides. What rounding leaves in it ends with the last
// value.
struct WindowSum {
  double sum = 0.0;
  double count = 0.0;

  void Add(double value) {
    sum += value;
    ++count;
  }
  void Remove(double value) { sum = --count == 0.0 ? 0.0 : sum - value; }
};

// One round of the estimate.
class Sweep {
 public:
  Sweep(const std::vector<double>& y, std::int64_t width, double threshold)
      : m_y(y), m_width(width), m_threshold(threshold) {}

  // Takes the levels of the round before as the measure of what belongs to the baseline. Gives the
  // mean distance between the baselines.
  double Run(const Levels& before, Levels& levels) {
    constexpr double kTwoOfThreeSigma = 2.0 / 3.0;
    const std::int64_t size = std::ssize(m_y);
    levels.baseLine.resize(size);
    levels.noise.resize(size);
    m_window.assign(std::max<std::int64_t>(m_width, 1), Step());
    auto step = m_window.begin();
    WindowSum intensities, squares;
    double variance = 0.0;
    double change = 0.0;
    for (std::int64_t i = 0; i < size + m_width; ++i) {
      if (m_width > 0) {
        if (step->hasIntensity) intensities.Remove(m_y[i - m_width]);
        if (step->hasSquare) squares.Remove(step->square);
      }
      *step = Step();
      const double bound = i < size ? before.noise[i] * kTwoOfThreeSigma : 0.0;
      if (i < size && m_y[i] > m_threshold && m_y[i] - before.baseLine[i] <= bound) {
        step->hasIntensity = true;
        intensities.Add(m_y[i]);
      }
      const double mean = intensities.count > 0.0 ? intensities.sum / intensities.count : 0.0;

      const std::int64_t middle = i - m_width / 2;
      if (middle >= 0 && middle < size) {
        levels.baseLine[middle] = mean;
        change += std::abs(mean - before.baseLine[middle]);
        const double residual = m_y[middle] - mean;
        const double square = residual * residual;
        // One comparison for both signs: the sign alone cannot be predicted.
        const bool isOutlier = i > m_width && residual * std::abs(residual) > 4.0 * variance;
        if ((step->hasIntensity || i >= size) && residual <= bound && !isOutlier &&
            square < std::numeric_limits<double>::infinity()) {
          step->hasSquare = true;
          step->square = square;
          squares.Add(square);
        }
      }
      variance = std::max(squares.sum, 0.0) / (squares.count >= 3.0 ? squares.count - 1.0 : 1.0);
      if (i >= m_width) levels.noise[i - m_width] = 3.0 * std::sqrt(variance);
      if (++step == m_window.end()) step = m_window.begin();
    }
    return change / static_cast<double>(size);
  }

 private:
  // What a step brought into the window, and takes out of it one width later.
  struct Step {
    double square = 0.0;
    bool hasSquare = false;
    bool hasIntensity = false;
  };

  const std::vector<double>& m_y;
  std::int64_t m_width;
  double m_threshold;
  std::vector<Step> m_window;
};

}  // namespace

double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n) {
  return 0.5 * (calibrator.IndexToMass(0) + calibrator.IndexToMass(static_cast<int>(n) - 1));
}

std::int64_t CountPointsAroundMiddle(const CCalibrator& calibrator, std::size_t n) {
  const double mass = MassInTheMiddle(calibrator, n);
  const double power = std::log10(mass) - 2.0;
  const double factor = std::pow(1.15, power > 1.0 ? power : 1.0);
  const std::int64_t last = calibrator.MassToIndex(mass * factor);
  return std::abs(last - calibrator.MassToIndex(mass / factor));
}

std::vector<std::vector<double>> VarianceNoise(const std::vector<double>& y,
                                               const CCalibrator& calibrator, bool keepBaseline,
                                               bool keepHistory, bool positiveOnly,
                                               double threshold) {
  constexpr int kMaxRounds = 20;
  constexpr double kSettled = 0.06;  // of the mean baseline
  if (y.empty()) return {};

  // From twice the spectrum on the width makes no difference.
  const std::int64_t width =
      std::min<std::int64_t>(CountPointsAroundMiddle(calibrator, y.size()), 2 * std::ssize(y));
  Sweep sweep(y, width, positiveOnly ? threshold : -std::numeric_limits<double>::infinity());
  double largest = std::numeric_limits<double>::lowest();
  for (double intensity : y) {
    if (std::isfinite(intensity)) largest = std::max(largest, intensity);
  }
  Levels before{std::vector<double>(y.size()), std::vector<double>(y.size(), largest)};
  Levels levels;
  std::vector<std::vector<double>> result;
  double changeBefore = std::numeric_limits<double>::max();
  double scale = 1.0;
  for (int round = 0; round < kMaxRounds; ++round) {
    const double change = sweep.Run(before, levels);
    if (round == 0) scale = std::max(Mean(levels.baseLine), 1.0);
    if (change > changeBefore) {
      levels = std::move(before);
      break;
    }
    if (keepHistory) {
      result.push_back(levels.baseLine);
      result.push_back(levels.noise);
    }
    if (change / scale < kSettled || round + 1 == kMaxRounds) break;
    std::swap(before, levels);
    changeBefore = change;
  }
  if (!keepHistory) {
    if (keepBaseline) result.push_back(std::move(levels.baseLine));
    result.push_back(std::move(levels.noise));
  }
  return result;
}

}  // namespace ZELM::QTX
