#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX {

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

}  // namespace ZELM::QTX
