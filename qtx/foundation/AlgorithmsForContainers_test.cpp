/*
 * Checks the array searches against results worked out by hand and, for maxima and pattern
 * matches, against a plain trial of the definition on random input. Fixed seeds keep the random
 * cases the same in each run. Outputs often start with marker values such as 99 or -1, so that an
 * untouched output can be told from a written one. The maximum tests use positions one apart, so a
 * width of 2.0 means two points to a side.
 */
#include "qtx/foundation/AlgorithmsForContainers.h"

#include <gmock/gmock.h>

#include <limits>
#include <numeric>
#include <random>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Indices = std::vector<int>;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
const CAlgorithmsForContainers<double, double> kAlgorithms;

std::vector<double> Ascending(int n, double first = 0.0) {
  std::vector<double> values(n);
  std::iota(values.begin(), values.end(), first);
  return values;
}

TEST(AlgorithmsForContainers, FindsTheBordersOfARangeFromAnyStart) {
  struct Case {
    std::vector<double> data;
    double low, high;
    int first, last;
  };
  // The upper border counts for `last` but not for `first`: among 1 to 10 the range 3 to 4 has no
  // first value, while the 4 at index 3 is its last.
  const Case cases[] = {
      {Ascending(10, 1.0), 3.0, 7.0, 3, 6},   {Ascending(10, 1.0), 3.0, 4.0, -1, 3},
      {Ascending(10, 1.0), 3.1, 3.9, -1, -1}, {Ascending(10, 1.0), 10.0, 20.0, -1, -1},
      {Ascending(10, 1.0), -5.0, 20.0, 0, 9}, {{}, 0.0, 1.0, -1, -1},
  };
  for (const Case& c : cases) {
    // The indices -1, 10 and 11 lie outside the ten values and are clamped; the result must not
    // depend on the start.
    for (int start = -1; start <= 11; ++start) {
      int first = 99, last = 99;
      kAlgorithms.BorderElementsForRange(c.data.data(), c.data.size(), c.low, c.high, start, first,
                                         last);
      EXPECT_EQ(first, c.first) << c.low << " from " << start;
      EXPECT_EQ(last, c.last) << c.low << " from " << start;
    }
  }
}

TEST(AlgorithmsForContainers, MasksTheValuesInsideARange) {
  std::vector<double> out = {99.0};
  std::vector<unsigned int> map = {99};
  EXPECT_EQ(kAlgorithms.DataMasking(Ascending(10, 1.0), out, map, 3.0, 7.0), CQTXError::QTX_OK);
  EXPECT_THAT(out, ElementsAre(1, 2, 8, 9, 10));
  // The values 3 to 7 are left out and point to index 1, where the 2 before them was copied.
  EXPECT_THAT(map, ElementsAre(0, 1, 1, 1, 1, 1, 1, 2, 3, 4));

  for (const std::vector<double>& data : {std::vector<double>{4.0, 5.0}, std::vector<double>{}}) {
    out = {99.0};
    map = {99};
    EXPECT_EQ(kAlgorithms.DataMasking(data, out, map, 3.0, 7.0), CQTXError::QTX_OK);
    EXPECT_TRUE(out.empty() && map.empty());
  }
}

TEST(AlgorithmsForContainers, ClimbsToAMaximumWithinBothWindows) {
  struct Case {
    std::vector<double> y;
    int start, top;
  };
  // From index 7 the first case climbs down to 6 and then to 4, whose 8 is the highest of its
  // window. In the third case both searches reach a 5 two points away; at equal distance the upper
  // one moves next, so 4 wins over 0.
  const Case cases[] = {
      {{7, 2, 6, 7, 8, 3, 7, 4}, 7, 4},
      {{7, 7, 5, 9, 8, 7, 7, 3}, 5, 3},
      {{5, 1, 1, 1, 5}, 2, 4},
      {{5, 1, 1, 1, 5}, 1, 0},
  };
  for (const Case& c : cases) {
    const std::vector<double> x = Ascending(c.y.size());
    int index = -1;
    EXPECT_TRUE(kAlgorithms.MaximumWithinRange(x.data(), c.y.data(), nullptr, x.size(), 2.0, 2.0,
                                               c.start, index));
    EXPECT_EQ(index, c.top);
  }
}

TEST(AlgorithmsForContainers, ClimbsFromTheUsablePointNearestToTheStart) {
  const std::vector<double> x = Ascending(5), y = {3, 4, 5, 6, 7};
  const signed char onlyFirst[] = {1, 0, 0, 0, 0}, none[] = {0, 0, 0, 0, 0};
  const auto top = [&](const signed char* mask, int start) {
    int index = -1;
    const bool found =
        kAlgorithms.MaximumWithinRange(x.data(), y.data(), mask, 5, 2.0, 2.0, start, index);
    EXPECT_EQ(found, index != -1);
    return index;
  };
  // From the last point the search for a usable one doesn't go on, so index 0 is not found. From 3
  // it tries 4 and 2, then walks down to 0.
  EXPECT_EQ(top(onlyFirst, 4), -1);
  EXPECT_EQ(top(onlyFirst, 3), 0);
  EXPECT_EQ(top(onlyFirst, 2), 0);
  for (int start = -1; start <= 5; ++start) EXPECT_EQ(top(none, start), -1) << start;
}

TEST(AlgorithmsForContainers, ATopIsTheHighestOfItsWindow) {
  std::mt19937 random(7);
  for (int run = 0; run < 2000; ++run) {
    const int n = 1 + random() % 12;
    std::vector<double> x = Ascending(n), y(n);
    // Only six heights, so ties are frequent; the widths below can be 0, which leaves just the
    // point itself in that direction.
    for (double& value : y) value = random() % 6;
    const double down = random() % 4, up = random() % 4;
    int top = -1;
    ASSERT_TRUE(kAlgorithms.MaximumWithinRange(x.data(), y.data(), nullptr, n, down, up,
                                               random() % n, top));
    for (int i = 0; i < n; ++i) {
      const bool isInWindow = x[i] >= x[top] - down && x[i] <= x[top] + up;
      EXPECT_TRUE(!isInWindow || y[i] <= y[top]);
    }
    std::ranges::shuffle(x, random);  // any answer will do, but there must be one
    kAlgorithms.MaximumWithinRange(x.data(), y.data(), nullptr, n, down, up, 0, top);
  }
}

TEST(AlgorithmsForContainers, MatchesAPatternAtAnyShift) {
  struct Case {
    std::vector<double> x, pattern;
    unsigned int minMatches;
    std::vector<Indices> matches;
  };
  // One position can match two points, as 100 and 100.05 do within 0.1. With 100, 101 and 105 the
  // combination {0, 0, 1} fits one position beside its anchor, but the repeated index costs that
  // match, and one is required even for minMatches 0. A pattern of one position has no other that
  // could fit.
  const Case cases[] = {
      {{100, 101, 102}, {0, 1, 2}, 1, {{0, 1, 2}}},
      {{100, 100.05, 101, 102}, {0, 1, 2}, 2, {{0, 2, 3}, {1, 2, 3}}},
      {{100, 101, 102, 103, 104}, {0, 2}, 1, {{0, 2}, {1, 3}, {2, 4}}},
      {{100, 101, 105}, {0, 1, 2}, 0, {}},
      {{100, 101, 102}, {0, 1, 2}, 4, {}},
      {{100}, {0}, 0, {}},
  };
  for (const Case& c : cases) {
    std::vector<Indices> matches = {{99}};
    kAlgorithms.MatchPattern(c.x.data(), nullptr, c.x.size(), c.pattern.data(), c.pattern.size(),
                             0.0, 0.1, c.minMatches, matches);
    EXPECT_EQ(matches, c.matches);
  }
}

// Positions are whole numbers, so that every shift of the pattern can be tried.
TEST(AlgorithmsForContainers, FullMatchesEqualATrialOfAllShifts) {
  std::mt19937 random(11);
  std::int64_t found = 0;
  for (unsigned int run = 0; run < 500; ++run) {
    std::vector<double> x = {50}, pattern = {0};
    while (x.size() < 9) x.push_back(x.back() + 1 + random() % 3);
    while (pattern.size() < 2 + run % 3) pattern.push_back(pattern.back() + 1 + random() % 3);
    std::vector<double> y(x.size());
    for (double& intensity : y) intensity = random() % 5;

    std::vector<Indices> expected, matches;
    for (const double first : x) {
      Indices match;
      int weak = 0;
      for (const double position : pattern) {
        const auto point = std::ranges::find(x, first + position);
        // Leaves the match short, so that the size test below drops it.
        if (point == x.end()) break;
        match.push_back(static_cast<int>(point - x.begin()));
        if (y[match.back()] < 1.0) ++weak;
      }
      // The point that fixes the shift need not be strong.
      if (match.size() == pattern.size() && weak <= 1) expected.push_back(match);
    }
    // Requires every position but the anchor, so partial matches are refused and the results can
    // be compared with the trial.
    kAlgorithms.MatchPattern(x.data(), y.data(), x.size(), pattern.data(), pattern.size(), 1.0, 0.1,
                             pattern.size() - 1, matches);
    EXPECT_THAT(matches, testing::UnorderedElementsAreArray(expected)) << run;
    found += std::ssize(matches);
  }
  // Makes sure that the comparison didn't pass on empty lists alone.
  EXPECT_GT(found, 500);
}

TEST(AlgorithmsForContainers, WeakPointsKeepTheirPlaceInAMatchButDoNotCount) {
  const double x[] = {100, 101, 102}, y[] = {9, 1, 9}, pattern[] = {0, 1, 2};
  std::vector<Indices> matches;
  kAlgorithms.MatchPattern(x, y, 3, pattern, 3, 5.0, 0.1, 2, matches);
  // The weak middle point is the anchor here, so both strong points count. With either of the
  // others as anchor only one would.
  EXPECT_THAT(matches, ElementsAre(Indices{0, 1, 2}));
  kAlgorithms.MatchPattern(x, y, 3, pattern, 3, 10.0, 0.1, 1, matches);
  EXPECT_TRUE(matches.empty());
  // NaN fails the check tolerance >= 0, so no combination is tried.
  kAlgorithms.MatchPattern(x, y, 3, pattern, 3, 5.0, kNaN, 1, matches);
  EXPECT_TRUE(matches.empty());
}

}  // namespace
}  // namespace ZELM::QTX
