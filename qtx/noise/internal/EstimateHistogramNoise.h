#pragma once

#include <vector>

#include "qtx/noise/HistogramNoiseParameter.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX::internal {

// The noise of a spectrum between two masses, from the estimator that the settings choose: that of
// the first generation, the one for noise without peaks, or else that of the second generation.
// Masses x ascend and belong to the intensities y. One count is that of the spectrum before its
// baseline went. The answer is the status of the estimator.
int EstimateHistogramNoise(const std::vector<double>& x, const std::vector<double>& y,
                           double startMass, double endMass,
                           const CHistogramNoiseParameter& settings, double oneCount,
                           double& averageNoise, CFunction& noiseFunction);

}  // namespace ZELM::QTX::internal
