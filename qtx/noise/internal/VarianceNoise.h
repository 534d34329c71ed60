#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/noise/VarianceNoise.h"

namespace ZELM::QTX::internal {

// The number of points whose masses lie within a factor of 1.15 of a mass, or more than that above
// mass 1000.
std::int64_t CountPointsAround(const CCalibrator& calibrator, double mass);

// The mass halfway between those of the first and the last of n points, and the points around it.
// Masses have no end near the frequency 0. There it is that of the point in the middle.
double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n);
inline std::int64_t CountPointsAroundMiddle(const CCalibrator& calibrator, std::size_t n) {
  return CountPointsAround(calibrator, MassInTheMiddle(calibrator, n));
}

// What VarianceNoise() does, for filters that see many spectra: it keeps its memory.
class VarianceNoiseEstimator {
 public:
  static constexpr double kAnyIntensity = -std::numeric_limits<double>::infinity();

  struct Levels {
    std::vector<double> baseLine;
    std::vector<double> noise;
  };

  // The baseline is the mean of intensities above the threshold. There is at least one. The levels
  // belong to this object until the next spectrum; the caller may take them away. The history
  // receives those of every round.
  Levels& Estimate(const std::vector<double>& y, const CCalibrator& calibrator, double threshold,
                   std::vector<std::vector<double>>* history = nullptr) {
    return Estimate(y, CountPointsAroundMiddle(calibrator, y.size()), threshold, history);
  }
  // The same with a window of so many points.
  Levels& Estimate(const std::vector<double>& y, std::int64_t width, double threshold,
                   std::vector<std::vector<double>>* history = nullptr);

  // What one step brings into a sliding window.
  struct Step {
    double value = 0.0;
    double count = 0.0;
  };

 private:
  double Sweep(std::span<const double> y, std::int64_t width, double threshold);

  Levels m_before, m_levels;
  std::vector<Step> m_intensities, m_squares;
};

}  // namespace ZELM::QTX::internal
