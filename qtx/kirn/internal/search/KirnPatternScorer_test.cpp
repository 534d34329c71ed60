/*
 * Checks the search for the best assignment on small patterns, where the answer is worked out by
 * hand or found by brute force, and on crowded ones, where it is built in. A Case holds the peaks
 * together with the results, so what one search leaves behind is still there for the next. The
 * brute force uses the same scoring formula as the search and so tests only the choice of
 * assignment, while the hand-worked values test the formula.
 */
#include "qtx/kirn/internal/search/KirnPatternScorer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

namespace ZELM::QTX {
namespace {

constexpr double kSigma = 0.085, kTolerance = 1.5;

struct Case {
  std::vector<double> massesTheory, intensitiesTheory, masses, intensities;
  std::vector<int> best = {};
  double score = 0.0, scoreMass = 0.0, scoreIntensity = 0.0, shift = 0.0;

  void Search() {
    CKirnPatternScorer().ScoreBestAssignment(massesTheory, intensitiesTheory, masses, intensities,
                                             0, std::ssize(masses) - 1, kSigma, kTolerance, best,
                                             score, scoreMass, scoreIntensity, shift);
  }

  // Each level of recursion settles one theoretical peak, first as unmatched and then with each
  // near peak in ascending order. So the assignments arrive in lexicographic order.
  void Enumerate(std::vector<int> assignment = {}, int next = 0) {
    const std::size_t k = assignment.size();
    if (k < massesTheory.size()) {
      assignment.push_back(-1);
      Enumerate(assignment, next);
      for (int j = next; j < std::ssize(masses); ++j) {
        assignment[k] = j;
        if (std::abs(masses[j] - massesTheory[k]) < kTolerance) Enumerate(assignment, j + 1);
      }
      return;
    }
    const std::size_t count = k - std::ranges::count(assignment, -1);
    if (count == 0) return;
    if (count == 1) {
      const auto highest = [](const auto& values) {
        return std::ranges::max_element(values) - values.begin();
      };
      // A single match scores as that of the two highest peaks, even if these lie farther apart
      // than the tolerance.
      assignment.assign(k, -1);
      assignment[highest(intensitiesTheory)] = highest(intensities);
    }
    CKirnPatternScorer::ScoreAssignment(massesTheory, intensitiesTheory, masses, intensities,
                                        assignment, kSigma, scoreMass, scoreIntensity, shift);
    // Equals do not replace the best, so the lowest indices win. The first assignment to get here
    // has a single match, which thus also wins ties with longer ones.
    if (scoreMass * scoreIntensity <= score) return;
    score = scoreMass * scoreIntensity;
    best = assignment;
  }
};

TEST(KirnPatternScorer, RewardsMatchesAndPunishesGaps) {
  Case c{{100.0, 101.0, 102.0}, {1.0, 0.5, 0.5}, {100.1, 100.6, 102.1}, {80.0, 1.0, 40.0}};
  c.Search();
  EXPECT_EQ(c.best, (std::vector{0, -1, 2}));
  EXPECT_NEAR(c.shift, 0.1, 1e-12);
  // Two matches earn 2 * 2.5. Between them a measured peak is passed over, for 2 halvings, and a
  // theoretical one, for 1 more.
  EXPECT_NEAR(c.scoreMass, 2.0 * 2.5 / 8.0, 1e-12);
  EXPECT_NEAR(c.scoreIntensity, std::pow(0.75, 4), 1e-12);

  // No measured peak is within the tolerance now, so the score drops to 0 but the indices stay.
  c.massesTheory = {200.0, 201.0, 202.0};
  c.Search();
  EXPECT_EQ(c.score, 0.0);
  EXPECT_EQ(c.best, (std::vector{0, -1, 2}));
}

TEST(KirnPatternScorer, FindsWhatFullEnumerationFinds) {
  std::mt19937 random;
  for (int round = 0; round < 3000; ++round) {
    const int levels = std::array{1, 2, 64}[round % 3];  // coarse values make ties
    const auto level = [&] { return (1.0 + random() % levels) / levels; };
    Case c;
    for (int k = 1 + random() % 5; k > 0; --k) {
      c.massesTheory.push_back(102.0 - 0.5 * k);
      c.intensitiesTheory.push_back(level());
    }
    for (double mass = 99.0; c.masses.size() < 7;) {
      c.masses.push_back(mass += 0.5 * level());
      c.intensities.push_back(level());
    }
    // Copied before the search, or the enumeration would start from the score it has to reach.
    Case enumerated = c;
    c.Search();
    enumerated.Enumerate();
    ASSERT_EQ(c.best, enumerated.best) << round;
    ASSERT_EQ(c.score, enumerated.score);
  }
}

TEST(KirnPatternScorer, FindsAPatternInADenseForest) {
  Case c{{}, {0.5, 1.0, 0.9, 0.6, 0.3, 0.15, 0.06}, {}, {}};
  for (int k = 0; k < 7; ++k) c.massesTheory.push_back(500.0 + 0.2 * k);
  std::mt19937 random;
  for (int j = 0; j < 60; ++j) {
    c.masses.push_back(498.0 + 0.1 * j);
    // Every other peak from 500.0 to 501.2 belongs to the pattern, with heights of 60 or more
    // against at most 1 elsewhere.
    const bool isPattern = j >= 20 && j < 34 && j % 2 == 0;
    c.intensities.push_back(isPattern ? 1000.0 * c.intensitiesTheory[j / 2 - 10]
                                      : std::exp(-1.0 * (random() % 9)));
  }
  c.Search();
  EXPECT_EQ(c.best[1], 22);
  EXPECT_NEAR(c.shift, 0.0, 1e-9);
}

// Of some 10^12 assignments very many are nearly as good, since neighbours are alike.
TEST(KirnPatternScorer, FindsALongPatternOfAHighCharge) {
  constexpr int kSize = 16, kBefore = 8;
  Case c{{}, {}, {}, {}};
  for (int j = 0; j < kSize + 2 * kBefore; ++j) {
    c.masses.push_back(1000.0 + 0.05 * j);
    c.intensities.push_back(1000.0 * std::exp(-0.3 * (j % 7)));
  }
  std::vector<int> expected;
  for (int k = 0, j = kBefore; k < kSize; ++k, ++j) {
    const double height = std::exp(-8.0 * std::pow(1.0 * k / kSize - 0.5, 2));
    c.massesTheory.push_back(c.masses[j]);
    c.intensitiesTheory.push_back(height);
    // Moved as a whole by one peak, the pattern would have no scatter either, so the intensities
    // must decide.
    c.intensities[j] = 1000.0 * height * (j % 2 == 1 ? 1.3 : 1.0 / 1.3) * (1.0 + 0.02 * j);
    expected.push_back(j);
  }
  c.Search();
  EXPECT_EQ(c.best, expected);
}

}  // namespace
}  // namespace ZELM::QTX
