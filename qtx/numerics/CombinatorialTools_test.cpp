/*
 * Checks the order of the combinations over a small range, the counters left after the last one,
 * and the refusal of empty or unequal vectors.
 */
#include "qtx/numerics/CombinatorialTools.h"

#include <gtest/gtest.h>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using Counters = std::vector<unsigned int>;

TEST(CombinatorialTools, StepsThroughAllCombinations) {
  const CCombinatorialTools tools;
  const Counters lower = {0, 1}, upper = {1, 3};
  Counters counters = lower;
  for (const Counters& expected :
       {Counters{0, 2}, Counters{0, 3}, Counters{1, 1}, Counters{1, 2}, Counters{1, 3}}) {
    EXPECT_EQ(tools.NextCombination(counters, lower, upper), 1);
    EXPECT_EQ(counters, expected);
  }
  EXPECT_EQ(tools.NextCombination(counters, lower, upper),
            CQTXError::COMBINATORIALTOOLS_NOTHING_FOUND);
  // The failing step still resets the last counter to its lower bound, while the first stays at
  // its upper one.
  EXPECT_EQ(counters, (Counters{1, 1}));
}

TEST(CombinatorialTools, RefusesVectorsThatDoNotFit) {
  const CCombinatorialTools tools;
  Counters counters = {0, 0};
  EXPECT_EQ(tools.NextCombination(counters, {0}, {1, 1}), CQTXError::QTX_ARRAYSIZE);
  EXPECT_EQ(tools.NextCombination(counters, {0, 0}, {1}), CQTXError::QTX_ARRAYSIZE);
  EXPECT_EQ(counters, (Counters{0, 0}));
  EXPECT_EQ(tools.ResizeCounters(counters, {}), 1);
  // The resize above emptied the counters, so three vectors of equal length meet here and the
  // emptiness alone is refused.
  EXPECT_EQ(tools.NextCombination(counters, {}, {}), CQTXError::QTX_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
