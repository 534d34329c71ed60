/*
 * Walks through two building blocks under a mass limit and checks the order of the combinations
 * and the mass of each.
 */
#include "qtx/isotopes/internal/BuildingBlockCombination.h"

#include <gmock/gmock.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

TEST(BuildingBlockCombination, GoesThroughTheCountsBelowAMass) {
  const std::vector<CBuildingBlockConstraint> blocks = {{CompositionOf("C2H3NO"), "Gly", 1, 9},
                                                        {CompositionOf("H2O"), "water", 0, 1}};
  CBuildingBlockCombination combination(blocks);
  combination.Reset(180.0);
  std::vector<std::pair<unsigned int, unsigned int>> counts;
  // Reset already stands on the first combination, so it is read before Next is called.
  do {
    const auto [residues, waters] =
        counts.emplace_back(combination.Counts()[0].count, combination.Counts()[1].count);
    EXPECT_NEAR(combination.GetMostProbMass(), 57.02146 * residues + 18.01056 * waters, 1e-4);
  } while (combination.Next());
  // Three residues weigh 171.06 Da. A water more would make 189.07, above 180, so the maximum of 9
  // is not reached.
  EXPECT_THAT(counts, testing::ElementsAre(std::pair(1, 0), std::pair(1, 1), std::pair(2, 0),
                                           std::pair(2, 1), std::pair(3, 0)));
}

}  // namespace
}  // namespace ZELM::QTX
