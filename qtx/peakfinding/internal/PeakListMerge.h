#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

// Joins the peaks of two searches of the same spectrum. A peak of the latest search is added where
// the list has none yet: no known peak has its top between the limits of the new one, or the other
// way round. An empty list becomes a copy of the latest. Nothing happens when the latest has no
// peaks, or when one of the two lacks positions, limits, areas or the intensities at the limits.
//
// The list ends up in the order of ascending masses. Where two peaks overlap, the first one ends
// where the second begins if the second is new; else the second begins where the first one ends.
// The area of the peak that was cut is integrated anew.
void MergePeakList(CSumPeakFinderResult& peaks, CSumPeakFinderResult latest,
                   const CCalibrator& calibrator, const std::vector<double>& intensities,
                   CArea::ENUM_LEVELBASELINE levelRule);

}  // namespace ZELM::QTX
