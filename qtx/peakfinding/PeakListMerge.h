#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

// Adds the peaks of another search of the same spectrum where the list has none: no known top lies
// within the new peak, and its own top not within a known one. An empty list becomes a copy of the
// other; one without peaks changes nothing. Neither does a list that lacks the position, limits or
// area of a peak, or the intensities at its limits.
//
// The list ends up in the order of ascending masses. Where peaks overlap, the one before a new peak
// is cut at its limit, else the later one, and its area is integrated anew.
void MergePeakList(CSumPeakFinderResult& peaks, CSumPeakFinderResult latest,
                   const CCalibrator& calibrator, const std::vector<double>& intensities,
                   CArea::ENUM_LEVELBASELINE levelRule);

}  // namespace ZELM::QTX
