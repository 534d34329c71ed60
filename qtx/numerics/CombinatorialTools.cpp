/*
 * Counts like an odometer whose wheels run between bounds of their own, and sizes the vector of
 * counters for it.
 */
#include "qtx/numerics/CombinatorialTools.h"

#include <cstddef>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Guarded.h"

namespace ZELM::QTX {

using namespace internal;

int CCombinatorialTools::NextCombination(std::vector<unsigned int>& counters,
                                         const std::vector<unsigned int>& lower,
                                         const std::vector<unsigned int>& upper) const {
  if (counters.empty() || counters.size() != lower.size() || counters.size() != upper.size()) {
    return CQTXError::QTX_ARRAYSIZE;
  }
  for (std::size_t j = counters.size(); j-- > 0;) {
    if (counters[j] < upper[j]) {
      ++counters[j];
      return CQTXError::QTX_OK;
    }
    // The first counter has no wheel to carry into and keeps its value, so with bounds {0, 1} and
    // {1, 3} the failing step turns {1, 3} into {1, 1}.
    if (j > 0) counters[j] = lower[j];
  }
  return CQTXError::COMBINATORIALTOOLS_NOTHING_FOUND;
}

int CCombinatorialTools::ResizeCounters(std::vector<unsigned int>& counters,
                                        const std::vector<unsigned int>& bounds) const {
  int status = CQTXError::QTX_OK;
  Guarded(status, CQTXError::QTX_ALLOC, [&] { counters.resize(bounds.size()); });
  return status;
}

}  // namespace ZELM::QTX
