#pragma once

#include <vector>

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Estimates the noise of a spectrum or a trace from the intensities of its local maxima. Most
// maxima are noise and crowd in a dense band; the few signals lie far above it. Sorted by intensity
// they form a curve that is flat at first and then turns steeply upwards. The noise of each segment
// of the spectrum is the intensity at the bend.
//
// This is the first of three generations. It finds about one and a half standard deviations, less
// than the others; CHistogramNoiseV2 is the one for general use.
class CHistogramNoise {
 public:
  virtual ~CHistogramNoise() = default;

  // Positions x ascend and belong to the intensities y. Gives the noise between two positions, as a
  // function of the position that is nowhere below minimalNoise, and its average. With less than 30
  // points in the range it is a constant.
  //
  // With logScaling the curve is that of the logarithms. CHISTOGRAMNOISE_ARRAYSIZE for vectors of
  // different lengths.
  int CalculateNoise(const std::vector<double>& x, const std::vector<double>& y, double startMass,
                     double endMass, bool logScaling, unsigned int maxSegments, double minimalNoise,
                     double& averageNoise, CFunction& noiseFunction) const;
};

}  // namespace ZELM::QTX
