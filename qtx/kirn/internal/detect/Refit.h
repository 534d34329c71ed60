#pragma once

#include <span>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/kirn/internal/detect/RecordsByMass.h"

namespace ZELM::QTX::internal {

// Each pattern was fitted to what the stronger ones had left. This fits the heights of all of them
// together to the measured intensities, scales the records, and draws their profiles anew.
// Positions and shapes stay. With records in the order of their masses the time is linear.
void EnhanceResults(KirnRecords& records, const CCalibrator& calibrator,
                    std::span<const double> measured);

// The sum of the profiles of the records over so many data points.
void RecalculateSimPeaks(const KirnRecords& records, int points, std::vector<double>& simulated);

}  // namespace ZELM::QTX::internal
