#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// Estimates baseline and noise at every point of a spectrum. The baseline is the mean of the
// intensities in a window around the point, the noise three standard deviations of what lies around
// it. Intensities that rise out of the noise are left out; what that means is settled by repeating
// the estimate, at most 20 times, until the baseline hardly moves.
//
// Gives the noise alone or, with keepBaseline, the baseline and the noise. With keepHistory it
// gives both of every round, one after the other. With positiveOnly the baseline is the mean of
// intensities above the threshold. The calibrator decides how many points the window has. An empty
// spectrum gives nothing.
std::vector<std::vector<double>> VarianceNoise(const std::vector<double>& y,
                                               const CCalibrator& calibrator, bool keepBaseline,
                                               bool keepHistory, bool positiveOnly,
                                               double threshold);

// The same for filters that see many spectra: it keeps its memory.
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
                   std::vector<std::vector<double>>* history = nullptr);

 private:
  Levels m_before, m_levels;
};

// The number of points whose masses lie within a factor of 1.15 of a mass, or more than that above
// mass 1000.
std::int64_t CountPointsAround(const CCalibrator& calibrator, double mass);

// The mass halfway between those of the first and the last of n points, and the points around it.
double MassInTheMiddle(const CCalibrator& calibrator, std::size_t n);
inline std::int64_t CountPointsAroundMiddle(const CCalibrator& calibrator, std::size_t n) {
  return CountPointsAround(calibrator, MassInTheMiddle(calibrator, n));
}

}  // namespace ZELM::QTX::internal
