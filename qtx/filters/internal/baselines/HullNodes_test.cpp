/*
 * Checks the node search and the joining of nodes against slow, literal versions of both, and by
 * counting nodes where the right number is plain. Random signals go through FindHullNodes and
 * BruteForce, random node lists through JoinCloseNodes and JoinOneByOne, and the results must be
 * equal. The tests share one HullMemory, so a search that relied on empty memory would show.
 */
#include "qtx/filters/internal/baselines/HullNodes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace ZELM::QTX {

using namespace internal;

namespace {

HullMemory memory;  // whatever the search before has left in it

using Signal = std::vector<double>;

// The definition of the nodes, word for word: every slope and every depth is tried.
class BruteForce {
 public:
  BruteForce(const Signal& signal, int archWidth, int longestSegment)
      : p(signal), m_archWidth(archWidth), m_longestSegment(longestSegment) {}

  // Good for one call per object, as m_nodes is not cleared.
  std::vector<int> Run() {
    const int last = static_cast<int>(p.size()) - 1;
    int before = last + 1;
    for (int place = 0; place < last;) {
      const int start = SkipZeros(place, last);
      int best = start + 1;
      // The next hull point is the one with the least slope from here, the nearest if several are
      // equal. For 4, 1, 2, 0 the steps lead to 1 and then to 3.
      for (int j = start + 2; j <= last; ++j) {
        if ((p[j] - p[start]) / (j - start) < (p[best] - p[start]) / (best - start)) best = j;
      }
      if (m_nodes.empty() && best >= 11) m_nodes.push_back(0);
      Refine(start, best);
      // Here before is still the start of the previous step: with steps from 0 to 15 to 30, the
      // last point 30 is kept, as 0 < 20. After a single step it is left out.
      if (best < last || before < best - 10) m_nodes.push_back(best);
      before = place;
      place = best;
    }
    return m_nodes;
  }

 private:
  int SkipZeros(int i, int limit) const {
    int j = i;
    while (p[i] == 0.0 && j + 1 < limit && p[j + 1] == 0.0) ++j;
    return j;
  }

  // Positive where the signal is below the arch. With 1000 at both ends, 100 points apart, and
  // width 255, the arch rises 0.5 * 50 * 50 / 510, about 2.45, over the middle of the chord.
  double Depth(int a, int b, double middle, int k) const {
    double scale = (p[a] + p[b]) / 4000.0;
    // A limit of 0 counts as one, and signals of fewer than 8 points get it; -1 stands for none.
    if (scale == 0.0 && m_longestSegment >= 0) scale = 100000.0;
    const auto parabola = [&](double at) {
      return scale * (at - middle) * (at - middle) / (2.0 * m_archWidth);
    };
    const double slope = (p[b] - p[a]) / (b - a);
    return k * slope + (p[a] - a * slope + parabola(a)) - parabola(k) - p[k];
  }

  void Refine(int a, int b) {
    a = SkipZeros(a, b);
    if (a + 1 >= b) return;
    const double middle = 0.5 * (a + b);
    int best = a + 1;
    double depth = -1e100;
    for (int k = a + 1; k < b; ++k) {
      if (Depth(a, b, middle, k) > depth) depth = Depth(a, b, middle, best = k);
    }
    if (b - a <= m_longestSegment && p[a] == 0.0 && p[b] == 0.0) {
      // What stands between zeros is a peak: the zero next to its middle is the node.
      depth = -1.0;
      for (int k = a + 1; k < b; ++k) {
        if (p[k] != 0.0) continue;
        if (depth < 0.0 || std::abs(k - middle) < std::abs(best - middle)) best = k;
        depth = 0.0;
      }
    } else if (m_longestSegment >= 0 && best == a + 1) {
      double previous = depth;
      for (int k = best + 1; k < b; ++k) {
        const double here = Depth(a, b, middle, k);
        if (here >= previous) {
          best = k;
          depth = here;
          break;
        }
        previous = here;
      }
    } else if (m_longestSegment >= 0 && best == b - 1) {
      double previous = depth;
      for (int k = b - 2; k > a; --k) {
        // With k as the end, chord and signal cancel out and the arch alone is left, its summit
        // still at the old middle.
        const double here = Depth(a, k, middle, k);
        if (here >= previous) {
          best = k;
          depth = here;
          break;
        }
        previous = here;
      }
    }
    // A depth of 0 still makes a node, and a segment over the limit is divided at any depth.
    if (depth < 0.0 && (m_longestSegment < 0 || b - a <= m_longestSegment)) return;
    Refine(a, best);
    m_nodes.push_back(best);
    Refine(best, b);
  }

  const Signal& p;
  int m_archWidth, m_longestSegment;
  std::vector<int> m_nodes;
};

std::vector<int> SortedNodes(const Signal& signal, const HullNodeRules& rules) {
  // The search lists a dividing node before those of its halves, BruteForce goes from left to
  // right, so sorting makes them comparable.
  std::vector<int> nodes = FindHullNodes(signal, rules, memory);
  std::ranges::sort(nodes);
  return nodes;
}

TEST(HullNodes, EqualThoseOfABruteForceSearch) {
  std::mt19937 random;
  std::uniform_real_distribution<double> height(0.0, 1000.0);
  for (int run = 0; run < 2000; ++run) {
    // Few levels make ties, and zeros make runs. Where the later rules meet depths that are equal
    // but for rounding, either point is right.
    const bool hasTies = run % 2 == 0;
    Signal signal(2 + random() % (run % 50 < 2 ? 2000 : 150));
    for (double& value : signal) {
      value = random() % 3 == 0 ? 0.0
              : hasTies         ? static_cast<double>(random() % 4)
                                : height(random);
    }
    if (run % 5 == 0) std::ranges::fill(signal, run % 3);
    if (run % 7 == 0) std::ranges::sort(signal);
    for (const int archWidth : {3, 255}) {
      EXPECT_EQ(SortedNodes(signal, {archWidth}), BruteForce(signal, archWidth, -1).Run());
      if (hasTies) continue;
      const int longest = static_cast<int>(signal.size()) / 8;
      EXPECT_EQ(SortedNodes(signal, {archWidth, longest}),
                BruteForce(signal, archWidth, longest).Run());
    }
  }
}

TEST(HullNodes, AreFoundInMillionsOfPoints) {
  constexpr int kSize = 1000000;
  const auto countNodes = [](auto height) {
    Signal signal(kSize);
    for (int i = 0; i < kSize; ++i) signal[i] = height(static_cast<double>(i));
    const std::size_t count = FindHullNodes(signal, {}, memory).size();
    EXPECT_EQ(FindHullNodes(signal, {255, kSize / 8}, memory).size(), count);
    return count;
  };
  // On a flat line all points are on the hull, but neither end becomes a node, as the steps are
  // short. Zeros are one run, whose long first step leaves a node at 0 alone.
  EXPECT_EQ(countNodes([](double) { return 5.0; }), kSize - 2);
  EXPECT_EQ(countNodes([](double) { return 0.0; }), 1);
  EXPECT_EQ(countNodes([](double x) { return (x - 4e5) * (x - 4e5); }), kSize - 2);
}

TEST(HullNodes, FollowAWideHumpOnEitherSideOfZero) {
  for (const double level : {1000.0, -1000.0}) {
    Signal signal(1001);
    // The hump bends by 2e-4, the arch between ends of 1000 by 2000 / 4000 / 510, about 9.8e-4. So
    // the arch stays above the signal and divides it down to neighbours.
    for (int i = 0; i <= 1000; ++i) signal[i] = level + 2e-4 * i * (1000 - i);
    EXPECT_EQ(FindHullNodes(signal, {}, memory).size(), 1000) << level;  // all but the last point
  }
}

// The definition: every time all distances are looked at.
void JoinOneByOne(Signal& x, Signal& y, double distance, double tolerance) {
  while (x.size() > 1) {
    double least = distance;
    std::size_t closest = x.size();
    for (std::size_t i = 0; i + 1 < x.size(); ++i) {
      // A later gap wins if it is narrower by more than the tolerance allows for rounding;
      // otherwise the earlier one stays.
      if (x[i + 1] - x[i] < tolerance * least) {
        least = x[i + 1] - x[i];
        closest = i;
      }
    }
    if (closest == x.size()) return;
    // A joined node weighs as much as a single one: 0, 1, 3 becomes 0.5, 3 and then 1.75.
    for (Signal* values : {&x, &y}) {
      (*values)[closest] = 0.5 * ((*values)[closest] + (*values)[closest + 1]);
      values->erase(values->begin() + static_cast<std::ptrdiff_t>(closest) + 1);
    }
  }
}

TEST(HullNodes, CloseOnesAreJoined) {
  std::mt19937 random;
  for (int run = 0; run < 1000; ++run) {
    Signal x(random() % 100), y(x.size());
    double mass = 100.0;
    for (std::size_t i = 0; i < x.size(); ++i) {
      // Steps of 0.1 give gaps that are equal but for rounding. Quarters are exact, so their ties
      // are real, and a step of 0 repeats a mass.
      x[i] = mass += run % 2 == 0 ? 0.1 : 0.25 * static_cast<double>(random() % 20);
      y[i] = static_cast<double>(random() % 100);
    }
    if (run % 5 == 0 && !x.empty()) x.back() -= 3.0;  // out of order
    for (const bool ignoresRounding : {false, true}) {
      Signal joinedX = x, joinedY = y, expectedX = x, expectedY = y;
      JoinCloseNodes(joinedX, joinedY, 3.0, ignoresRounding, memory);
      JoinOneByOne(expectedX, expectedY, 3.0, ignoresRounding ? 0.99999999 : 1.0);
      EXPECT_EQ(joinedX, expectedX);
      EXPECT_EQ(joinedY, expectedY);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
