/*
 * Checks both calculations against numbers worked out by hand, and that input of the wrong size
 * yields the error code and leaves the outputs alone. Outputs start with values that no
 * calculation here would give, so an unwanted write shows.
 */
#include "qtx/noise/HalvornNoiseV1.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

TEST(HalvornNoiseV1, GivesBothNoises) {
  double analytical = -1.0, electronic = -1.0;
  EXPECT_EQ(CHalvornNoiseV1().CalcNoises({2, 1, 0, 0, 5}, analytical, electronic),
            CQTXError::CHALVORNNOISEV1_ARRAY);
  EXPECT_EQ(analytical, -1.0);
  EXPECT_EQ(CHalvornNoiseV1().CalcNoises({2, 1, 0, 0, 5, 3}, analytical, electronic), 1);
  EXPECT_EQ(analytical, 6.0);
  EXPECT_EQ(electronic, 2.0);
}

TEST(HalvornNoiseV1, CombinesTheParametersOfSummedSpectra) {
  struct Case {
    std::vector<Values> sets;
    Values weights, expected;
  };
  // A single spectrum comes back as it was, apart from the lost signs. In the second case the
  // first value is the root of (1 + 49) / 2, which is 5, and the fifth is the root of (100 + 100)
  // / 2, divided by 4, which is 2.5.
  const Case cases[] = {
      {{{-2, 3, 4, 5, -6, 7}}, {1}, {2, 3, 4, 5, 6, 7}},
      {{{1, 2, 3, 4, 5, 6}, {7, 2, 5, 8, 5, 8}}, {1, 1}, {5, 4, 2, 3, 2.5, 7}},
      {{{1, 1, 4, 8, 4, 2}, {5, 3, 4, 8, 4, 6}},
       {3, 1},
       {std::sqrt(7.0), 4, 1.5, 3, std::sqrt(3.0), 3}},
  };
  for (const Case& c : cases) {
    Values combined;
    EXPECT_EQ(CHalvornNoiseV1().CombineAcqParameter(c.sets, c.weights, combined), 1);
    EXPECT_THAT(combined, testing::Pointwise(testing::DoubleEq(), c.expected));
  }
  Values combined = {9};
  EXPECT_EQ(CHalvornNoiseV1().CombineAcqParameter({{1, 2, 3, 4, 5}}, {1}, combined),
            CQTXError::CHALVORNNOISEV1_ARRAY);
  EXPECT_EQ(CHalvornNoiseV1().CombineAcqParameter({{1, 2, 3, 4, 5, 6}}, {}, combined),
            CQTXError::CHALVORNNOISEV1_ARRAY);
  EXPECT_EQ(combined, Values{9});
}

}  // namespace
}  // namespace ZELM::QTX
