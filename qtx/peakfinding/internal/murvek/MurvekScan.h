#pragma once

#include <vector>

#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/BaseLineNoiseHandling.h"

namespace ZELM::QTX::internal {

// Appends the maxima that stand out of the noise, each with the valleys beside it as its limits. A
// centroid gives the width as well. The intensities are without their baseline, the recorded ones
// with it. The height of one ion is 0 where they are not counted. The calibrator may be null.
// Returns QTX_OK or its error.
int ScanMaxima(const std::vector<double>& intensities, const std::vector<double>& recorded,
               double ion, const CMurvekPeakFinderParameter& settings,
               const CCalibrator* calibrator, const CBaseLineNoiseHandling& noise,
               CPeakFinderResult& peaks);

}  // namespace ZELM::QTX::internal
