/*
 * Feeds hand-made evidence to the three selectors through one table, whose rows name the function
 * to call, the fits it sees and the choice expected of it. A single loop compares index and trust
 * for each row.
 */
#include "qtx/kirn/internal/fit/ChargeChoice.h"

#include <gtest/gtest.h>

#include <vector>

namespace ZELM::QTX::internal {
namespace {

TEST(ChargeChoice, TheClosestFitWinsUnlessScoresSpeakAgainstIt) {
  // Some rows straddle a limit: against chi-square 1.0, a fit with 1.2 loses with twice the local
  // score but wins, untrusted, with four times.
  const struct {
    decltype(&SelectPatternFuzzy) select;
    // Values left out of a row stay 0.
    std::vector<ChargeEvidence> charges;  // chi-square, local and global score, shift, mass
    int index;
    bool isTrusted;
  } cases[] = {
      {SelectPatternByShift, {{2.0, 9, 0}, {1.0, 1, 0}}, 1, true},
      {SelectPatternByShift, {{1.0, 2, 0}, {1.1, 2, 0}}, 1, false},
      {SelectPatternByShift, {{1.0, 1, 0}, {1.2, 2, 0}}, 0, true},
      {SelectPatternByShift, {{1.0, 1, 0}, {1.2, 4, 0}}, 1, false},
      {SelectPatternByShift, {{1.0, 1, 0}, {1.4, 11, 0}}, 1, false},
      {SelectPatternByShift, {{1.0, 1, 1}, {2.4, 4, 9}}, 1, false},
      {SelectPatternByShift, {{1.0, 1, 1}, {2.4, 2, 9}}, 0, true},
      {SelectPatternByShift, {{1.0, 1, 0, 0.28}, {9.0, 1, 0, 0.2}}, 1, true},
      {SelectPatternByShift, {{1.0, 1, 0, 0.35}, {9.0, 1, 0, 0.28}}, 1, true},
      {SelectPatternByShift, {{1.0, 1, 0, 0.35}, {9.0, 1, 0, -0.3}}, 0, true},
      {SelectPatternByMass, {{1.0, 1, 1, 0, 1300}, {2.4, 0, 9, 0, 3900}}, 0, true},
      {SelectPatternByMass, {{1.0, 1, 1, 0, 1500}, {2.4, 0, 9, 0, 4500}}, 1, true},
      {SelectPatternFuzzy, {{2.0, 1, 1}, {1.0, 5, 5}}, 1, true},
      {SelectPatternFuzzy, {{1.0, 5, 5}, {1.0, 5, 5}}, 0, false},
      {SelectPatternFuzzy, {{1.0, 0, 5}}, 0, false},
  };
  // The row number goes into each message, as one loop serves them all.
  for (int i = 0; const auto& [select, charges, index, isTrusted] : cases) {
    EXPECT_EQ(select(charges).index, index) << i;
    EXPECT_EQ(select(charges).isTrusted, isTrusted) << i;
    ++i;
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
