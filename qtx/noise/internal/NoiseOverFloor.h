#pragma once

#include <optional>
#include <span>

#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Many spectra lie on their lowest value, the floor, wherever there is no signal: counted ions
// leave zeros between them, digitizers write the same code below their threshold, and exports
// replace what is low. Estimators that look for a scatter around the baseline see none there. What
// rises from the floor tells the noise.

// The floor of values of that kind: more than ten of them, and more than a fifth, lie on it.
std::optional<double> FindFloor(std::span<const double> values);

// The noise in the parts of a spectrum. The width of its peaks tells what is noise.
class NoiseOverFloor {
 public:
  // The floor is the lowest of the values, which must outlive this object.
  NoiseOverFloor(std::span<const double> values, double floor);

  // Whether the spectrum is a level with a noise of its own, wherever it is not blank.
  bool IsOfLevel() const { return m_isLevel; }
  // The height above the floor that noise hardly exceeds in a part of the values, about three
  // standard deviations; 0 under clean peaks. Nothing when the part is blank, or the middle of a
  // wide peak.
  std::optional<double> Within(std::span<const double> part) const;

 private:
  double PeakWidthWithin(std::span<const double> part) const;

  double m_floor;
  double m_peakWidth = 0.0;  // in points, of the whole spectrum
  double m_clearPeak = 0.0;  // the intensity that noise hardly reaches
  bool m_isLevel = true;
};

// The noise along the positions x of a spectrum. Nothing when the spectrum does not lie on its
// floor, or is a level wherever it is not blank.
std::optional<NoiseCurve> FindNoiseOverFloor(std::span<const double> x, std::span<const double> y);
// The mean of that, or 0 without any.
double MeanNoiseOverFloor(std::span<const double> y);

}  // namespace ZELM::QTX::internal
