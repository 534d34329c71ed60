#pragma once

#include <vector>

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Estimates noise that has no peaks of its own. It removes the peaks from the spectrum, and takes
// twice the median of what is left in each of several intervals of equal width. Where a baseline
// runs through the noise, so that at least a quarter of the points lie above 0 and another quarter
// below it or clipped to it, only those above count.
class CHistogramNoiseV3 {
 public:
  virtual ~CHistogramNoiseV3() = default;

  // Positions x ascend and belong to the intensities y. Gives the noise between two positions, as a
  // function of the position that is nowhere below minimalNoise, and its average.
  //
  // A peak reaches outwards from a maximum for as long as each next point is smaller than
  // peaklessNoiseFactor times the one before. Peaks of less than peaklessNoiseMinWidth points stay.
  // Chemical noise is a floor of four numbers: 0, a level, and two masses. The floor is the level
  // up to the first mass, nothing from the second on, and a line between. CHISTOGRAMNOISE_ARRAYSIZE
  // for vectors of different lengths.
  int CalculateNoise(const std::vector<double>& x, const std::vector<double>& y, double startMass,
                     double endMass, unsigned int maxSegments, double minimalNoise,
                     const std::vector<double>& chemicalNoise, double peaklessNoiseFactor,
                     unsigned int peaklessNoiseMinWidth, double& averageNoise,
                     CFunction& noiseFunction) const;
};

}  // namespace ZELM::QTX
