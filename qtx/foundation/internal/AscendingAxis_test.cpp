/*
 * Checks the searches on ascending axes, the interval search against a plain scan and the others
 * against tables of worked values. The starting place is varied as well, since it may change only
 * the cost of a search and not its answer.
 */
#include "qtx/foundation/internal/AscendingAxis.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace ZELM::QTX {

using namespace internal;

namespace {

TEST(AscendingAxis, FindsTheSameIntervalFromEveryPlace) {
  // Every search against a plain scan, with doubled values on the axis and positions beyond it.
  const std::vector<double> axis = {1, 2, 2, 3, 5, 8, 13, 13, 21, 34, 55};
  const std::int64_t last = std::ssize(axis) - 2;
  for (double x = 0.0; x <= 56.0; x += 0.5) {
    std::int64_t left = 0;
    std::int64_t right = 0;
    for (std::int64_t k = 0; k <= last; ++k) {
      // Later matches overwrite earlier ones, so doubled values show the difference: at x = 2 the
      // scan ends with left = 2 but right = 0.
      if (axis[k] <= x) left = k;
      if (axis[k] < x) right = k;
    }
    // The range includes places that are no index, -1 and 11, which must lead to a search of the
    // whole axis.
    for (std::int64_t place = kNoPlace; place <= std::ssize(axis); ++place) {
      ASSERT_EQ(EnclosingInterval(axis, x, place), left) << x << " from " << place;
      ASSERT_EQ(EnclosingInterval(axis, x, place, Closed::kRight), right) << x << " from " << place;
    }
  }
}

TEST(AscendingAxis, FindsTheNearestValueAndTheFractionalIndex) {
  const std::vector<double> axis = {10, 20, 40};
  struct Case {
    double x;
    int nearestLower, nearestUpper;
    double fractional;
  };
  // At 30 both neighbours are 10 away and the tie decides; at 31 the fraction is 1 + 11 / 20 =
  // 1.55.
  const Case cases[] = {{0, 0, 0, 0},     {10, 0, 0, 0}, {15, 0, 1, 0.5}, {30, 1, 2, 1.5},
                        {31, 2, 2, 1.55}, {40, 2, 2, 2}, {60, 2, 2, 2}};
  for (const Case& c : cases) {
    EXPECT_EQ(NearestIndex(axis, c.x), c.nearestLower) << c.x;
    EXPECT_EQ(NearestIndex(axis, c.x, Tie::kUpper), c.nearestUpper) << c.x;
    EXPECT_DOUBLE_EQ(FractionalIndex(axis, c.x), c.fractional) << c.x;
  }
}

TEST(AscendingAxis, AnswersOnShortAxesAndForNaN) {
  EXPECT_EQ(EnclosingInterval({}, 1.0), 0);
  EXPECT_EQ(NearestIndex({}, 1.0), -1);
  const std::vector<double> one = {7};
  EXPECT_EQ(EnclosingInterval(one, 9.0, 0), 0);
  EXPECT_EQ(NearestIndex(one, 9.0), 0);
  const std::vector<double> axis = {1, 2, 3};
  // Comparisons with NaN are false, so no value counts as reached and the count of 0 is clamped to
  // interval 0.
  EXPECT_EQ(EnclosingInterval(axis, std::numeric_limits<double>::quiet_NaN(), 2), 0);
}

}  // namespace
}  // namespace ZELM::QTX
