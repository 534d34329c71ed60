/*
 * Compares the summits found in short rows of numbers with positions and heights worked out by
 * hand; Middles() reduces a plateau to one index.
 */
#include "qtx/noise/internal/Summits.h"

#include <gtest/gtest.h>

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

std::vector<std::size_t> Middles(const Values& values, double leastValue = 0.0) {
  std::vector<std::size_t> middles;
  for (const Summit& summit : FindSummits(values, 0, values.size(), leastValue)) {
    middles.push_back(summit.Middle());
  }
  return middles;
}

TEST(Summits, HaveLowerNeighbours) {
  using Indices = std::vector<std::size_t>;
  EXPECT_EQ(Middles({1, 3, 2}), Indices({1}));
  EXPECT_EQ(Middles({5, 3, 4, 1}), Indices({0, 2}));
  EXPECT_EQ(Middles({1, 2, 2}), Indices({2}));
  // The plateau covers the indices 2 to 5, and 2 + 3 / 2 in whole numbers is 3.
  EXPECT_EQ(Middles({0, 1, 5, 5, 5, 5, 2}), Indices({3}));
  EXPECT_EQ(Middles({0, 5, 5, 6, 1}), Indices({3}));
  EXPECT_EQ(Middles({5, 3, 4, 1, 6}, 5), Indices({0, 4}));
  EXPECT_EQ(Middles({5, 3, 4, 1, 4}, 5), Indices({0}));
  EXPECT_EQ(Middles({5}), Indices());
  EXPECT_EQ(Middles({}), Indices());

  const Values values = {5, 3, 4, 1, 7, 2, 6};
  // The 7 at index 4 ends the range, yet it counts because the 2 beyond the range is lower.
  EXPECT_EQ(FindSummits(values, 1, 5, 0).size(), 2u);
  EXPECT_EQ(FindSummits(values, 5, 7, 0).size(), 1u);
  EXPECT_EQ(FindSummits(values, 7, 7, 0).size(), 0u);
}

TEST(Summits, StandAboveTheirMinima) {
  EXPECT_EQ(HeightAboveMinima(Values{1, 3, 2}, {1, 1}), 1.5);
  // The minima are the 1 and the 2, so the height is 8 - (1 + 2) / 2 = 6.5.
  EXPECT_EQ(HeightAboveMinima(Values{9, 1, 4, 8, 8, 6, 2, 3}, {3, 4}), 6.5);
  EXPECT_EQ(HeightAboveMinima(Values{9, 5, 1}, {0, 0}), 4);
  EXPECT_EQ(HeightAboveMinima(Values{1, 5, 9}, {2, 2}), 4);
}

}  // namespace
}  // namespace ZELM::QTX
