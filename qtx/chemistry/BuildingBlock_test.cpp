/*
 * Checks building blocks against fixed masses and formulas, and reads derived formulas back to
 * compare their mass with the one reported. The tests use tables from SharedTable, except for one
 * null table.
 */
#include "qtx/chemistry/BuildingBlock.h"

#include <gtest/gtest.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

TEST(BuildingBlock, TheAveragine) {
  CBuildingBlock block(SharedTable());
  EXPECT_NEAR(block.GetBlockMass(), 111.0543, 5e-5);
  EXPECT_NEAR(block.GetAveBlockMass(), 111.1238, 5e-5);
  EXPECT_NEAR(block.GetNomBlockMass(), 110.9981, 5e-5);
  EXPECT_EQ(block.GetCompStringForMass(1000.0), "C 45 H 83 N 12 O 13 S 0 ");
  // 18 blocks round to C 89, H 140, N 24, O 27 and S 1, about 9.004 Da too heavy. That is -8.93
  // hydrogens, rounded to -8, which leaves H 132 and a result 0.94 Da high.
  EXPECT_NEAR(block.CalcCompositionForMass(2000.0, true), 2000.9414, 5e-5);
  EXPECT_EQ(block.GetCompString(false), "C89 H132 N24 O27 S");
  EXPECT_NEAR(block.CalcCompVar(500.0), 500.0, 1e-10);
  block.ResetNumbers();
  EXPECT_EQ(block.GetCompStringTotal(false), "C4.938400 H7.758300 N1.357700 O1.477300 S0.041700 ");
}

TEST(BuildingBlock, DerivedFormulasReadBackNearTheMass) {
  CBuildingBlock block(SharedTable(), CBuildingBlock::kAveragine, "Na(OH)2");
  for (double mass = 60.0; mass < 10'000.0; mass += mass < 300.0 ? 0.7 : 7.3) {
    const double reached = block.CalcCompositionForMass(mass, false) + block.GetAdditionalMass();
    const AC composition = CompositionOf(block.GetCompStringTotal(true));
    // The text holds block and additional atoms together, so its mass must equal the reached mass
    // plus the additional one.
    ASSERT_NEAR(CSumFormulaProperties().MonoisotopicMolecularWeight(composition), reached, 1e-9);
    // A negative rest of up to 1.5 hydrogens, about 1.51 Da, can remain after rounding, hence 1.6.
    // Small masses can miss by more: at 95.0, Na(OH)2 leaves 38.005 Da, C 2 and O 1 already weigh
    // 39.995, and hydrogen cannot go below 0.
    ASSERT_TRUE(mass < 260.0 || std::abs(reached - mass) < 1.6) << mass;
  }
}

TEST(BuildingBlock, HydrogenComesFirstOnlyBesideCarbon) {
  for (const auto& [formula, text] : std::vector<std::pair<std::string, std::string>>{
           {"HCl", "Cl 1 H 1 "}, {"BrCH3", "C 1 H 3 Br 1 "}, {"CaH2", "H 2 Ca 1 "}}) {
    CBuildingBlock block(SharedTable(), formula, "");
    // Without this the counts would still be the placeholder -1, and no carbon would be
    // recognised.
    block.ResetNumbers();
    EXPECT_EQ(block.GetCompStringTotal(true), text);
  }
}

TEST(BuildingBlock, KnowsTheMassesOfEveryElement) {
  const CBuildingBlock block(SharedTable());
  using Getter = int (CBuildingBlock::*)(const std::string&, double&) const;
  // The four values differ by more than the tolerance, so a getter that reads the wrong mass
  // fails.
  for (const auto& [get, ofIron] : std::initializer_list<std::pair<Getter, double>>{
           {&CBuildingBlock::GetMonoMassForAtom, 53.940},
           {&CBuildingBlock::GetMostProbMassForAtom, 55.935},
           {&CBuildingBlock::GetAveMassForAtom, 55.845},
           {&CBuildingBlock::GetIntMassForAtom, 55.910}}) {
    double mass = 0.0;
    EXPECT_EQ((block.*get)("Fe", mass), CQTXError::QTX_OK);
    EXPECT_NEAR(mass, ofIron, 0.001);
  }
}

TEST(BuildingBlock, BadFormulasGiveNoAtoms) {
  double mass = 0.0;
  for (const char* formula : {"", "()", "CXx", "C-1", "(C"}) {
    // The additional formula is valid here, which shows that it does not hide the failure of the
    // block.
    CBuildingBlock block(SharedTable(), formula, "H2O");
    EXPECT_EQ(block.GetMonoMassForAtom("C", mass), CQTXError::STOECHIOMETRY_PARSE) << formula;
    EXPECT_EQ(block.CalcCompositionForMass(1000.0, false), 0.0);
  }
  EXPECT_EQ(CBuildingBlock(nullptr).GetStatus(), CQTXError::STOECHIOMETRY_PARSE);
  EXPECT_EQ(CBuildingBlock(SharedTable(), "C", "Xx").GetStatus(), CQTXError::STOECHIOMETRY_PARSE);
  // C0 parses but has no mass. UNKNOWN below also proves that the status is QTX_OK, as a failed
  // status would be returned instead.
  CBuildingBlock empty(SharedTable(), "C0", "");
  EXPECT_EQ(empty.CalcCompVar(1000.0), 0.0);
  EXPECT_EQ(empty.GetAveMassForAtom("Xx", mass), CQTXError::UNKNOWN);
}

}  // namespace
}  // namespace ZELM::QTX
