#pragma once

#include <cstddef>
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

// What rises from the lowest value of a spectrum. Its peaks tell the width of peaks for every part.
class RunsOverFloor {
 public:
  // The values must outlive this object.
  explicit RunsOverFloor(std::span<const double> values);

  // Whether there is nothing but levels that have a noise of their own, or nothing at all.
  bool AreLevels() const;
  // The height above the floor that noise hardly exceeds from one point to before another, about
  // three standard deviations; 0 under clean peaks, and nothing when all these points are blank.
  std::optional<double> NoiseWithin(std::size_t first, std::size_t end) const;

 private:
  struct Run {
    std::size_t start, end;  // behind its last point
    double top, lowest;      // heights of its highest and its lowest point above the floor

    double Foot() const { return static_cast<double>(end - start); }
  };

  bool IsLevel(const Run& run) const;
  double NoiseOfLevel(std::span<const double> values) const;

  std::span<const double> m_values;
  std::vector<Run> m_runs;
  double m_floor = 0.0, m_highest = 0.0;  // the latter above the former
  double m_peakWidth = 0.0;               // in points
};

// The noise along the positions x of a spectrum. Nothing when the spectrum does not lie on its
// floor, or is a level wherever it is not blank.
std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y);
// The mean of that, or 0 without any.
double MeanNoiseOverFloor(std::span<const double> y);

}  // namespace ZELM::QTX::internal
