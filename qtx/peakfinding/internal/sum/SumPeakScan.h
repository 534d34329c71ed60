#pragma once

#include <limits>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"
#include "qtx/peakfinding/internal/PeakNoise.h"
#include "qtx/peakfinding/internal/SummationWidths.h"

namespace ZELM::QTX::internal {

// What a maximum must have to count as a peak. A ratio must lie above its limit.
struct PeakLimits {
  double minimumIntensity = std::numeric_limits<double>::lowest();
  double maximumIntensity = std::numeric_limits<double>::max();
  double startMass = std::numeric_limits<double>::lowest();
  double endMass = std::numeric_limits<double>::max();
  double thresholdSN = 0.0;
};

// Finds the peaks of a spectrum: the places where the sum of the intensities to the right, after it
// was clearly above the sum to the left, falls below it.
//
// The peaks come in the order of their positions, with index, mass (-1 without calibrator),
// intensity and signal-to-noise ratio; everything else is noted as not known. Returns QTX_OK, or
// SUMPEAKFINDER_ARRAY when there are fewer widths than segments or the first sums don't fit into
// the spectrum. All bounds must lie in the spectrum.
int ScanForPeaks(const std::vector<double>& intensities, const SummationWidths& summation,
                 const PeakLimits& limits, const CCalibrator* calibrator, const PeakNoise& noise,
                 CSumPeakFinderResult& peaks);

}  // namespace ZELM::QTX::internal
