#pragma once

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX::internal {

// Copy the peaks `first` to `last` of a finder, or as many of them as there are, into a list of the
// caller's, which loses what it held and takes over the order as well. In records a value of -1
// counts as unknown, unless it is an intensity.
void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last, CPeakFinderResult& records);
void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last,
               CSumPeakFinderResult& columns);

// The same for whichever kind of list a caller brings. False for any other result, which stays as
// it is.
bool DeliverPeaks(const CSumPeakFinderResult& peaks, int first, int last, CResult& result);
// The same for all peaks of a finder that keeps records.
bool DeliverPeaks(const CPeakFinderResult& peaks, CResult& result);

}  // namespace ZELM::QTX::internal
