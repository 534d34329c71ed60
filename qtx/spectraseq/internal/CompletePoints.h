#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// Peak finders count data points from the first one on. A profile with gaps, whose export has left
// out zeros, gets all points that the calibrator has up to its end; others stay as they are. So
// does one whose calibrator was fitted as if none were missing, and peak finders refuse it. Returns
// the index that the calibrator gives to the first point then:
//
//   const int first = CompletePoints(calibrator, masses, intensities);
//   calibrator.SetIndexOffset(calibrator.GetIndexOffset() + first);
int CompletePoints(const CCalibrator& calibrator, std::vector<double>& masses,
                   std::vector<double>& intensities);

}  // namespace ZELM::QTX::internal
