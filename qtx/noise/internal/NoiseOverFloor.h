#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Many spectra lie on their lowest value, the floor, wherever there is no signal: counted ions
// leave zeros between them, digitizers write the same code below their threshold, and exports
// replace what is low. Estimators that look for a scatter around the baseline see none there. What
// rises from the floor tells the noise.

// The floor of values of that kind: more than ten of them, and more than a fifth, lie on it.
std::optional<double> FindFloor(std::span<const double> values);

// What rises from the floor of a spectrum: runs of points with blank ones on either side.
class RunsOverFloor {
 public:
  // The floor is the lowest of the values, which must outlive this object.
  RunsOverFloor(std::span<const double> values, double floor);

  // Whether all of them are levels that have a noise of their own.
  bool AreLevels() const;
  // The height above the floor that noise hardly exceeds in a part of the values, about three
  // standard deviations; 0 under clean peaks. Nothing when the part is blank, or too full of a wide
  // peak to tell.
  std::optional<double> NoiseWithin(std::span<const double> part) const;

 private:
  struct Run {
    const double *start = nullptr, *end = nullptr;
    double top = 0.0, lowest = 0.0;  // of its values
    double upperWidth = 0.0;         // of the part around the top that reaches half its height
    double area = 0.0;

    double Foot() const { return static_cast<double>(end - start); }
  };

  double PeakWidth(std::span<const Run> runs, double leastWithoutPeaks) const;
  bool IsLevel(const Run& run) const;
  double NoiseOfLevel(std::span<const double> values) const;

  std::vector<Run> m_runs;
  double m_floor;
  double m_peakWidth = 0.0;  // of the whole spectrum, in points as all widths
};

// The noise along the positions x of a spectrum. Nothing when the spectrum does not lie on its
// floor, or is a level wherever it is not blank.
std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y);
// The mean of that, or 0 without any.
double MeanNoiseOverFloor(std::span<const double> y);

}  // namespace ZELM::QTX::internal
