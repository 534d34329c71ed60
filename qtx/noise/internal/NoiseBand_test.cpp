/*
 * Feeds hand-made slopes to the basin search and to the band derived from it, so that every
 * expected number can be worked out by hand. WithSlope puts the chosen slope in place of the
 * computed one; ties, single maxima and flat starts cover the branches outside the normal search.
 */
#include "qtx/noise/internal/NoiseBand.h"

#include <gtest/gtest.h>

#include <numeric>

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

// Sorted values with a slope of our choice.
SortedValues WithSlope(Values slope) {
  SortedValues sorted(slope, 0.0, false, 0);
  // Value and rank differ by exactly 100, so a top of 106 below means rank 6.
  std::iota(sorted.values.begin(), sorted.values.end(), 100.0);
  sorted.slope = std::move(slope);
  return sorted;
}

TEST(NoiseBand, IsTheDeepestBasinOfTheSlope) {
  const Values slope = {3, 1, 1, 1, 4, 2, 2, 9};
  const Basin basin = FindDeepestBasin(slope);
  EXPECT_EQ(basin.first, 0u);
  EXPECT_EQ(basin.last, 4u);
  EXPECT_EQ(basin.deepFirst, 0u);
  EXPECT_EQ(basin.deepLast, 3u);
  // The depths below 3 are 0, 2, 2, 2, on average 1.5. The basin on the right, 4, 2, 2 up to 9,
  // reaches only 4 / 3.
  EXPECT_EQ(basin.meanDepth, 1.5);
  EXPECT_EQ(basin.centroid, 2);

  const std::optional<NoiseBand> band = FindNoiseBand(WithSlope(slope));
  ASSERT_TRUE(band);
  EXPECT_EQ(band->centre, 2u);
  EXPECT_EQ(band->top, 106);

  for (const double unit : {1.0, 0x1p-40}) {
    Values skewed = {5, 4, 4, 0, 6, 5, 5, 9};
    for (double& value : skewed) value *= unit;
    // The depths 0, 1, 1, 5 add up to 7 and their moment is 1 + 2 + 15 = 18. A tiny unit must not
    // change the centroid.
    EXPECT_NEAR(FindDeepestBasin(skewed).centroid, 18.0 / 7.0, 1e-12);
  }
}

TEST(NoiseBand, IsAtTheBottomOfFlatValues) {
  Values slope(100, 1.0);
  std::fill_n(slope.begin(), 30, 0.0);
  const std::optional<NoiseBand> band = FindNoiseBand(WithSlope(slope));
  ASSERT_TRUE(band);
  EXPECT_EQ(band->centre, 0u);
  EXPECT_EQ(band->top, 100);
  EXPECT_EQ(band->last, 29u);

  EXPECT_FALSE(FindNoiseBand(WithSlope(Values(100, 0.0))));
  EXPECT_FALSE(FindNoiseBand(WithSlope({1, 2})));
}

TEST(NoiseBand, SurvivesOneMaximumAndTies) {
  EXPECT_EQ(FindDeepestBasin(Values{1, 2, 3}).last, 0u);
  EXPECT_EQ(FindDeepestBasin(Values{}).last, 0u);
  // All basins are equally deep, so the leftmost one is the answer.
  const Basin basin = FindDeepestBasin(Values{5, 1, 5, 1, 5, 1, 5, 1, 5});
  EXPECT_EQ(basin.first, 0u);
  EXPECT_EQ(basin.last, 2u);
}

}  // namespace
}  // namespace ZELM::QTX
