#pragma once

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

// Copy the peaks first to last of a finder, as far as there are, into a list that loses what it
// held. The list takes over the order as well. Records leave a value of -1 out, unless it is an
// intensity.
void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last, CPeakFinderResult& records);
void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last,
               CSumPeakFinderResult& columns);

// The same for whichever kind of list a caller brings. False for any other result, which stays as
// it is.
bool DeliverPeaks(const CSumPeakFinderResult& peaks, int first, int last, CResult& result);

}  // namespace ZELM::QTX
