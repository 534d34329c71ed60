#pragma once

#include <optional>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX::internal {

// The noise by which the summation finder judges the peaks of a spectrum, whatever its source.
class PeakNoise {
 public:
  virtual ~PeakNoise() = default;

  // Comes first, with a spectrum whose baseline is gone. Returns QTX_OK, or why there is no noise.
  // The background stays as long as this object is asked; its noise function may be taken away.
  virtual int Estimate(const std::vector<double>& intensities, const CCalibrator* calibrator,
                       SpectrumBackground& background) = 0;

  virtual double Least() const = 0;
  virtual double Mean() const = 0;
  // The noise at the data point of a peak and its mass; 0 where it isn't known. Nothing when the
  // spectrum has no noise at all: peaks then have no signal-to-noise ratio, and needn't reach any.
  virtual std::optional<double> At(int index, double mass) const = 0;
};

// The least noise of a spectrum, or half of the usual one where the settings doubt it.
inline double CheckedLeastNoise(const CSumPeakFinderParameter& settings, double least,
                                double usual) {
  return least < (settings.Get_CheckNoiseAgainstOne() ? 1.0 : 0.0) ? 0.5 * usual : least;
}

}  // namespace ZELM::QTX::internal
