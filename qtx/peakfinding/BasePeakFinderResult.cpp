/*
 * Erases peaks in one pass by moving those that stay down over the gaps, then cuts the list to
 * their number.
 */
#include "qtx/peakfinding/BasePeakFinderResult.h"

#include <algorithm>

namespace ZELM::QTX {

CQTXError::ERRORCODES CBasePeakFinderResult::EraseIndexedPeaks(std::vector<unsigned int>& indices) {
  if (indices.empty()) return CQTXError::QTX_OK;
  const unsigned int size = Size();
  if (std::ranges::max(indices) >= size) return CQTXError::PEAKFINDERRESULT_INVALIDINDEX;
  std::ranges::sort(indices);
  indices.erase(std::unique(indices.begin(), indices.end()), indices.end());

  auto erased = indices.begin();
  unsigned int kept = *erased;
  for (unsigned int i = kept; i < size; ++i) {
    if (erased != indices.end() && *erased == i) {
      ++erased;
    } else {
      // The first peak of the loop is an erased one, so kept is below i here and no peak is
      // overwritten before it has moved.
      OverwritePeakAttributes(i, kept++);
    }
  }
  Resize(kept);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
