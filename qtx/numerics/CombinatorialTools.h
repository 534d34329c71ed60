#pragma once

#include <vector>

namespace ZELM::QTX {

// Steps through all combinations of counts between a lower and an upper bound each, such as the
// element counts of candidate formulas.
class CCombinatorialTools {
 public:
  // Turns the counters, the last one fastest, into the next combination:
  //
  //   #include "qtx/foundation/QTXError.h"
  //
  //   const CCombinatorialTools tools;
  //   std::vector<unsigned int> counters = lower;
  //   do {
  //     Use(counters);
  //   } while (tools.NextCombination(counters, lower, upper) == CQTXError::QTX_OK);
  //
  // COMBINATORIALTOOLS_NOTHING_FOUND after the last one; QTX_ARRAYSIZE for vectors that are empty
  // or of different lengths.
  int NextCombination(std::vector<unsigned int>& counters, const std::vector<unsigned int>& lower,
                      const std::vector<unsigned int>& upper) const;

  // Gives the counters the length of the bounds; new ones are 0. QTX_ALLOC when memory runs out.
  int ResizeCounters(std::vector<unsigned int>& counters,
                     const std::vector<unsigned int>& bounds) const;
};

}  // namespace ZELM::QTX
