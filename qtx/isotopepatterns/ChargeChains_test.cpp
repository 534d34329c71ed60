/*
 * Checks CChargeChains on synthetic peak lists whose right answer is known. Most tests build
 * ladders of peaks at the isotope spacing, or short lists worked out by hand, and compare chains,
 * counts and statistics with fixed numbers. Two tests draw random input instead and compare the
 * result with a slow, plain search written here, so a change in the rules of the class has to be
 * made in that search as well. The random generators have fixed seeds, so a failing run can be
 * repeated.
 */
#include "qtx/isotopepatterns/ChargeChains.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>
#include <set>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Chains = CChargeChains<double, double>;
using Indices = std::vector<unsigned int>;

// Has to equal the isotope distance that a default CChargeChains assumes, since some expectations
// below hold to 1e-9.
constexpr double kDistance = 1.00235;

// Sorts the whole list again, so peak indices refer to the merged list and not to the order of the
// calls.
void AddLadder(std::vector<double>& mz, double start, int peaks, int charge = 1) {
  for (int k = 0; k < peaks; ++k) mz.push_back(start + k * kDistance / charge);
  std::ranges::sort(mz);
}

// The two ladders at 500 and 500.3 alternate, so they take the even and the odd indices from 0 to
// 9. In the ladder of charge 2 each second peak is a full distance apart: 14, 16 to 22 make a
// chain of charge 1 as well, while 15, 17, 19 and 21 are one short of the five required.
TEST(ChargeChains, FindsInterleavedChainsOfEachCharge) {
  std::vector<double> mz;
  AddLadder(mz, 500.0, 5);
  AddLadder(mz, 500.3, 5);
  AddLadder(mz, 600.0, 4);  // too short
  AddLadder(mz, 700.0, 9, 2);
  CPeakChains<double> found;
  const auto size = static_cast<unsigned int>(mz.size());
  ASSERT_EQ(Chains().ChainAnalysis(mz.data(), 0, size, 10.0, true, 1, 2, 5, false, found), 0);
  std::vector<std::pair<unsigned int, Indices>> chains;
  for (const auto& chain : found.m_vChains)
    chains.emplace_back(chain.m_nCharge, chain.m_vPeakIndices);
  EXPECT_THAT(chains, ElementsAre(std::pair(1u, Indices{0, 2, 4, 6, 8}),
                                  std::pair(1u, Indices{1, 3, 5, 7, 9}),
                                  std::pair(1u, Indices{14, 16, 18, 20, 22}),
                                  std::pair(2u, Indices{14, 15, 16, 17, 18, 19, 20, 21, 22})));
  // Peak 2 at charge 1 stands between peaks 0 and 4, as in the first chain.
  EXPECT_THAT(found.m_vRelations[2][1].m_Predecessors, ElementsAre(0));
  EXPECT_THAT(found.m_vRelations[2][1].m_Successors, ElementsAre(4));

  found = {};
  // The ladders are exact and would fit 0.01 too. It is the flag before found, now true, that
  // leaves the chains out.
  Chains().ChainAnalysis(mz.data(), 0, size, 0.01, false, 1, 2, 5, true, found);
  EXPECT_TRUE(found.m_vChains.empty());
  EXPECT_EQ(Chains().ChainAnalysis(mz.data(), 2, 1, 0.01, false, 1, 2, 5, false, found),
            Chains::CHAINS_INVALID_RANGE);
}

// Every pass looks at all peaks, and compares each with all others.
std::vector<Indices> PlainChains(const std::vector<double>& mz, unsigned int first,
                                 double tolerance, std::size_t minLength) {
  std::vector<Indices> chains;
  // A cluster takes in untaken peaks alone, so merge empties it completely. Clusters that are too
  // short are taken as well, without becoming a chain.
  std::set<unsigned int> taken, cluster;
  const auto close = [&] {
    if (cluster.size() >= minLength) chains.emplace_back(cluster.begin(), cluster.end());
    taken.merge(cluster);
  };
  std::size_t before;
  do {
    before = chains.size();
    for (unsigned int i = first; i < mz.size(); ++i) {
      const auto isNear = [&](unsigned int k) { return std::abs(mz[k] - mz[i]) < tolerance; };
      if (taken.contains(i)) continue;
      // The peak that shows the gap closes the cluster but starts no new one in this pass. It is
      // left for the next pass, which follows if this one found a chain.
      if (!cluster.empty() && mz[i] - mz[*cluster.rbegin()] > kDistance + tolerance) {
        close();
      } else if (cluster.empty() || std::ranges::any_of(cluster, isNear)) {
        // The peak itself joins together with a partner, so a lone peak opens no cluster.
        for (unsigned int j = i + 1; j < mz.size(); ++j) {
          const bool fits = std::abs(mz[j] - mz[i] - kDistance) <= tolerance;
          if (fits && !taken.contains(j)) cluster.insert({i, j});
        }
      }
    }
    close();
  } while (chains.size() > before);
  return chains;
}

TEST(ChargeChains, ChainsInRandomListsAreThoseOfAPlainSearch) {
  constexpr double kTolerance = 0.04;
  std::mt19937 random(1);
  for (unsigned int run = 0; run < 100; ++run) {
    std::vector<double> mz(200);
    // The 200 peaks spread over 10 Da at first and 109 Da at last, so both crowded and sparse
    // lists occur.
    std::uniform_real_distribution place(500.0, 510.0 + run);
    for (double& value : mz) value = place(random);
    std::ranges::sort(mz);
    const unsigned int first = run % 5, minLength = 2 + run % 2;
    CPeakChains<double> found;
    Chains().ChainAnalysis(mz.data(), first, mz.size(), kTolerance, false, 1, 1, minLength, false,
                           found);
    std::vector<Indices> chains;
    for (const auto& chain : found.m_vChains) chains.push_back(chain.m_vPeakIndices);
    ASSERT_EQ(chains, PlainChains(mz, first, kTolerance, minLength)) << run;
  }
}

// Each chain has two peaks and starts on a grid of half distances, so that gaps fit charge 2 more
// often than charge 1.
TEST(ChargeChains, LinkedGroupsAreWhatASearchOverAllPairsReaches) {
  std::mt19937 random(1);
  for (int run = 0; run < 300; ++run) {
    CPeakChains<double> all;
    for (int k = 0; k < 9; ++k) {
      const unsigned int charge = 1 + random() % 2;
      const double start = 500.0 + random() % 30 * kDistance / 2.0;
      all.m_vChains.push_back({charge, {}, {start, start + kDistance}});
    }
    const auto links = [&](unsigned int x, unsigned int y) {
      const auto &a = all.m_vChains[x], &b = all.m_vChains[y];
      // The charge scales the gap to whole distances: half a distance fits charge 2 but not charge
      // 1. A gap of four distances lacks three peaks, the 3 given to LinkGappedChains.
      const double gap = a.m_nCharge * (b.m_vMZ[0] - a.m_vMZ[1]);
      return a.m_nCharge == b.m_nCharge && gap >= 0.0 && gap < 5.0 * kDistance &&
             std::abs(std::remainder(gap, kDistance)) < 0.01;
    };
    std::vector<Indices> expected, groups;
    std::set<unsigned int> seen;
    // Goes to higher indices alone and therefore ends. It does not stop at chains in seen: if 0
    // and 1 both link to 2, the groups are 0, 2 and 1, 2.
    const auto collect = [&](const auto& self, unsigned int x) -> void {
      if (std::ranges::count(expected.back(), x) == 0) expected.back().push_back(x);
      seen.insert(x);
      for (unsigned int y = x + 1; y < 9; ++y) {
        if (links(x, y)) self(self, y);
      }
    };
    for (unsigned int root = 0; root < 9; ++root) {
      if (seen.contains(root)) continue;
      expected.emplace_back();
      collect(collect, root);
    }
    all.LinkGappedChains(0.01, false, 3, kDistance, groups);
    ASSERT_EQ(groups, expected);
  }
}

// Each piece has 18 peaks per ladder and starts 20 distances after the last, so two peaks are
// missing in between. The ladders lie 0.004 apart, more than the tolerance of 0.0015, and must not
// mix.
TEST(ChargeChains, LevelsLaddersOfChemicalNoiseAcrossTheirGaps) {
  std::vector<double> mz;
  for (int piece = 0; piece < 40; ++piece) {
    for (int ladder = 0; ladder < 8; ++ladder) {
      AddLadder(mz, 300.0 + 0.004 * ladder + piece * 20.0 * kDistance, 18);
    }
  }
  std::vector<double> intensity(mz.size(), 50.0), normalized(mz.size(), -1.0);
  // A hundred times the noise, which must not raise the level it is divided by.
  intensity[3000] = 5000.0;
  ASSERT_EQ(Chains().ChemicalNoise(mz.data(), intensity.data(), normalized.data(), 0, mz.size(),
                                   0.0015, false, 1, 1),
            0);
  EXPECT_EQ(normalized[3000], 100.0);
  // The peak that ends a cluster starts none in that pass, and may be left over.
  EXPECT_GT(std::ranges::count(normalized, 1.0), 0.98 * mz.size());
}

// Peaks 1 and 3 are stronger but form a series of just two. Peak 5 is at a fitting distance, yet
// with an intensity of 0 it ends the longer series at peak 4.
TEST(ChargeChains, ConnectsTheLongestSeriesThatHasItsIntensityLeft) {
  const std::vector<double> mz = {500.0, 500.2, 500.502, 500.7, 501.002, 501.504, 502.005};
  const std::vector<double> intensity = {4.0, 100.0, 9.0, 100.0, 4.0, 0.0, 1.0};
  const std::vector<double> initial = {4.0, 100.0, 9.0, 100.0, 4.0, 0.0, 1.0};
  Indices chain;
  double rms, step, spacing, scatter, sum;
  Chains().CountConnectedPeaks(mz.data(), intensity.data(), initial.data(), 0, 6, 0.01, 0.2, 2,
                               chain, rms, step, spacing, scatter, sum);
  EXPECT_THAT(chain, ElementsAre(0, 2, 4));
  EXPECT_NEAR(spacing, 0.501, 1e-9);
  EXPECT_NEAR(scatter, 0.001, 1e-9);
  // The steps of 0.502 and 0.5 are 0.000825 above and 0.001175 below half the distance. The root
  // of the summed squares is divided by the two steps, the next value is their signed mean.
  EXPECT_NEAR(rms, std::hypot(0.502 - kDistance / 2.0, 0.5 - kDistance / 2.0) / 2.0, 1e-9);
  EXPECT_NEAR(step, (1.002 - kDistance) / 2.0, 1e-9);
  EXPECT_EQ(sum, 13.0);
}

// Strong peaks wait behind the breaks: charge 1 behind the weak 3 and the absent 2, charge 7
// behind the weaker 6. Counting on past a break would give more than 2.
TEST(ChargeChains, CountsChargeStatesUntilOneIsMissingOrWeak) {
  std::vector<double> mz, intensity;
  std::map<double, unsigned int> byMZ;
  for (const auto& [charge, height] :
       {std::pair(5, 100.0), {4, 11.0}, {3, 2.0}, {1, 50.0}, {6, 10.0}, {7, 90.0}}) {
    // The index is noted before intensity grows, so it is that of the new peak. The list is not in
    // order of m/z, but the map is.
    byMZ[mz.emplace_back(6000.0 / charge + 1.007)] = intensity.size();
    intensity.push_back(height);
  }
  unsigned int count;
  Chains().GlobalChargeMatchingPeaks(1.007, 5.0, true, 0, 5, 30, byMZ, mz.data(), intensity.data(),
                                     count);
  EXPECT_EQ(count, 2u);
}

TEST(ChargeChains, TellsHowMuchOfAPatternIsFoundAndExpected) {
  const std::vector<double> patternMZ = {100.0, 100.5, 101.0, 101.5, 102.0, 102.5, 103.0};
  const std::vector<double> pattern = {1.0, 0.0, 0.8, 0.0, 0.4, 0.0, 0.2};
  const auto match = [&](const std::vector<double>& mz, double threshold, bool isStrict) {
    const std::vector<double> intensity(mz.size(), 100.0);
    std::pair<unsigned int, unsigned int> runs;
    Chains().LargestMatchingChain(mz.data(), intensity.data(), 0, mz.size() - 1, patternMZ.data(),
                                  pattern.data(), 7, threshold, 0.02, isStrict, isStrict,
                                  runs.first, runs.second);
    return runs;
  };
  EXPECT_EQ(match({99.0, 100.0, 101.0, 102.0, 103.0}, 1.0, true), std::pair(4u, 4u));
  EXPECT_EQ(match({100.0, 101.0, 103.0}, 1.0, true), std::pair(2u, 2u));  // a clear pair
  // A deviation of 0.015 is still within 0.02, but the pair is no longer clear, and all four
  // isotopes are expected.
  EXPECT_EQ(match({100.0, 101.015, 103.0}, 1.0, true), std::pair(2u, 4u));
  // Scaled to 100 the pattern is 100, 80, 40 and 20, and the last falls below the threshold of 30.
  EXPECT_EQ(match({100.0, 101.0, 103.0}, 30.0, true), std::pair(2u, 3u));
  EXPECT_EQ(match({100.0, 102.0, 103.0}, 1.0, true), std::pair(0u, 0u));
  EXPECT_EQ(match({100.3}, 1.0, false), std::pair(0u, 1u));
}

// Pairs start 3.3 apart and alternate between charge 1 and 2, so no foreign peak comes near any of
// them.
TEST(ChargeChains, EstimatesTheAccuracyFromIsotopePairs) {
  constexpr double kSigma = 0.002;
  std::mt19937 random(2);
  std::vector<double> mz;
  for (int pair = 0; pair < 2000; ++pair) {
    mz.push_back(300.0 + 3.3 * pair);
    mz.push_back(mz.back() + kDistance / (1 + pair % 2) +
                 std::normal_distribution(0.0, kSigma)(random));
  }
  const std::vector<double> strong(mz.size(), 10.0), weak(mz.size(), 4.9);
  double simple, isolated;
  ASSERT_EQ(Chains().EstimateMZDeviation(mz.data(), strong.data(), 0, 3999, false, 2, simple), 0);
  ASSERT_EQ(Chains().EstimateMZDeviationVar2(mz.data(), strong.data(), strong.data(), 0, 3999,
                                             false, 2, isolated),
            0);
  EXPECT_NEAR(simple, 3.0 * 0.955 * kSigma, 0.0003);  // a normal distribution cut at 2.5 sigma
  // Both methods accept the same pairs in the same order, so even the rounding agrees.
  EXPECT_EQ(isolated, simple);
  EXPECT_EQ(Chains().EstimateMZDeviation(mz.data(), weak.data(), 0, 3999, true, 2, simple),
            Chains::CHAINS_TOO_FEW_SPACINGS);
  EXPECT_EQ(simple, 0.0);

  Indices counts;
  Chains().CountMatchingDistances(mz.data(), 0, 3999, 0.02, {2, 1, 3}, counts);
  // The counts follow the order of the charges asked for.
  EXPECT_THAT(counts, ElementsAre(1000, 1000, 0));
}

}  // namespace
}  // namespace ZELM::QTX
