#pragma once

#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"

// What several finders make of the settings that all of them have.

namespace ZELM::QTX::internal {

// The data points from the start mass to the end mass; all of them without a calibrator. A range
// beside the spectrum has its last point before its first.
struct SearchRange {
  SearchRange(const CBaseFinderParameter& settings, const CCalibrator* calibrator, int points);

  int first, last;
};

// ThreshSN when it is set and above 0, else 1.
double PositiveThreshSN(const CBaseFinderParameter& settings);

// Removes the peaks below the percentage of the base peak that the settings ask for.
void ApplyRelativeThreshold(const CBaseFinderParameter& settings, double basePeak,
                            CPeakFinderResult& peaks);

// Keeps as many peaks as the settings allow. False when they lack the value to choose by.
bool LimitNumberOfPeaks(const CBaseFinderParameter& settings, CBasePeakFinderResult& peaks);

}  // namespace ZELM::QTX::internal
