#include "qtx/isotopes/internal/BuildingBlockCombination.h"

#include <gtest/gtest.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

TEST(BuildingBlockCombination, GoesThroughTheCountsBelowAMass) {
  const std::vector<CBuildingBlockConstraint> blocks = {{CompositionOf("C2H3NO"), "Gly", 1, 9},
                                                        {CompositionOf("H2O"), "water", 0, 1}};
  CBuildingBlockCombination combination(blocks);
  combination.Reset(180.0);
  testing::internal::CaptureStdout();
  do {
    combination.PrintCounts();
    const double residues = combination.Get_NumberOfAtoms("N");
    const double waters = combination.Get_NumberOfAtoms("O") - residues;
    EXPECT_NEAR(combination.GetMostProbMass(), 57.02146 * residues + 18.01056 * waters, 1e-4);
    EXPECT_NEAR(combination.GetAverageMass(), 57.0513 * residues + 18.0153 * waters, 1e-3);
  } while (combination.Next());
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "1 0 \n1 1 \n2 0 \n2 1 \n3 0 \n");
  EXPECT_EQ(combination.Get_Atom("N")->Get_AtomicNumber(), 7u);
  EXPECT_FALSE(combination.Get_Atom("S"));
}

}  // namespace
}  // namespace ZELM::QTX
