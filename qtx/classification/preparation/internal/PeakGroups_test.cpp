/*
 * Checks BinSinglePeaks() on worked masses, down to the text of the files it writes, and
 * ClusterSinglePeaks() against a slow reference that measures every pair of neighbouring clusters
 * anew. Peaks() wraps bare masses as a peak finder result for both. The generators keep their
 * default seed, so a failing round comes back on the next run. Lower masses are input values and
 * can be compared exactly.
 */
#include "qtx/classification/preparation/internal/PeakGroups.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;
using Values = std::vector<double>;

CSumPeakFinderResult Peaks(const Values& masses, const Values& intensities = {}) {
  CSumPeakFinderResult peaks;
  peaks.m_bMass = peaks.m_bIntensity = peaks.m_bSNRatio = true;
  peaks.m_dMass = masses;
  peaks.m_dIntensity = peaks.m_dSNRatio = intensities;
  return peaks;
}

TEST(PeakGroups, BinsGatherAroundTheirWeightedCentres) {
  const ScratchFolder folder;
  const std::vector lists = {Peaks({1000.0, 1000.55, 2000.0}, {10, 1, 0}),
                             Peaks({1000.3, 2000.1, 2000.2}, {5, 0, 0})};
  const PeakGroups bins = BinSinglePeaks(lists, 1000.0);
  EXPECT_THAT(bins.lowerMasses, ElementsAre(1000.0, 2000.0));
  EXPECT_THAT(bins.upperMasses, ElementsAre(1000.55, 2000.2));
  EXPECT_EQ(folder.Read("Results.txt"),
            "Width of Bins in ppm: 1000\nAverage Number Of Peaks per Spectrum: 3\n"
            "Bin 0 has 3 elements, min = 1000 max = 1000.55 ppm = 549.849\n"
            "Bin 1 has 3 elements, min = 2000 max = 2000.2 ppm = 99.995\n"
            "Max ppm = 549.849\nSingle peaks approach: 2 (2) peaks\n");
  // The centre is weighted by intensity: (1000 * 10 + 1000.3 * 5 + 1000.55 * 1) / 16 =
  // 1000.128125. Where all intensities are 0, the centre is the lowest mass 2000 and not the mean
  // 2000.1.
  EXPECT_EQ(folder.Read("Bins.dat"), "1000.128125 3\n2000 3\n");
  EXPECT_EQ(folder.Read("Histogram.dat"), "3 2\n");
  // At 400 ppm the step of 300 ppm from 1000 to 1000.3 already separates, while the 100 ppm from
  // 2000 to 2000.2 do not.
  EXPECT_THAT(BinSinglePeaks(lists, 400.0).lowerMasses, ElementsAre(1000, 1000.3, 1000.55, 2000));
}

// Measures all neighbours in every round.
Values LowerMassesByBruteForce(Values masses, double cut) {
  std::ranges::sort(masses);
  std::vector<Values> clusters;
  for (const double mass : masses) clusters.push_back({mass});
  while (clusters.size() > 1) {
    Values distances(clusters.size() - 1);
    for (std::size_t i = 0; i < distances.size(); ++i) {
      for (const double a : clusters[i]) {
        // The distance is the mean over all pairs of difference by sum, half the usual relative
        // difference: 1000 and 1001 are about 500 ppm apart.
        for (const double b : clusters[i + 1]) distances[i] += (b - a) / (b + a);
      }
      distances[i] /= clusters[i].size() * clusters[i + 1].size();
    }
    const std::size_t i = std::ranges::min_element(distances) - distances.begin();
    // Only distances below the cut merge, so a cut of 0 keeps even equal masses apart. Of equal
    // distances the leftmost goes first.
    if (distances[i] >= cut) break;
    std::ranges::copy(clusters[i + 1], std::back_inserter(clusters[i]));
    clusters.erase(clusters.begin() + i + 1);
  }
  Values lower;
  for (const Values& cluster : clusters) lower.push_back(cluster.front());
  return lower;
}

TEST(PeakGroups, ClustersAreThoseOfBruteForce) {
  std::mt19937 random;
  for (int round = 0; round < 500; ++round) {
    Values masses(round % 15);
    // The coarse grid of 25 masses makes duplicates and tied distances frequent.
    for (double& mass : masses) mass = 1000.0 + 0.5 * (random() % 25);
    const double ppm = random() % 2500;
    EXPECT_EQ(ClusterSinglePeaks({Peaks(masses)}, ppm).lowerMasses,
              LowerMassesByBruteForce(masses, ppm / 1e6));
  }
  const CSumPeakFinderResult spectrum = Peaks({1000, 1100, 1300, 1600});
  EXPECT_THAT(ClusterSinglePeaks({spectrum, spectrum}, 1000).upperMasses,
              ElementsAre(1000, 1100, 1300, 1600));
}

// From clusters so narrow that bounds of their distances decide, to some that have to be measured.
TEST(PeakGroups, ClustersOfAnyWidthAreThoseOfBruteForce) {
  std::mt19937 random;
  std::uniform_real_distribution<double> uniform;
  for (const double logRange : {1e-4, 1e-2, 1.0, 10.0}) {
    for (int round = 0; round < 20; ++round) {
      Values masses(60);
      for (double& mass : masses) mass = 1000.0 * std::exp(logRange * uniform(random));
      // The cut grows with the spread of the masses. For a range of 10 it reaches up to 2, and
      // above 1 everything becomes one cluster, as no distance gets to 1.
      const double ppm = 2e5 * logRange * uniform(random);
      EXPECT_EQ(ClusterSinglePeaks({Peaks(masses)}, ppm).lowerMasses,
                LowerMassesByBruteForce(masses, ppm / 1e6));
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
