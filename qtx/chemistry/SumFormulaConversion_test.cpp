/*
 * Checks the conversions in both directions, and the adding up of building blocks, on small
 * formulas whose results can be worked out by hand. Expected compositions come from parsing a
 * formula with CompositionOf, or are compared as text. Results are reused as the input or output
 * of later calls, so the order of the steps within a test matters.
 */
#include "qtx/chemistry/SumFormulaConversion.h"

#include <gtest/gtest.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

const CSumFormulaConversion kConversion{};

TEST(SumFormulaConversion, TextsBecomeCompositionsAndBack) {
  AC composition = CompositionOf("O2N0C{13,100}0.5C");
  // Sorted by symbol, with N missing from the text because its count is 0; the entry itself
  // remains, as the list below shows.
  EXPECT_EQ(kConversion.GetFormula(composition, false), "C C{13,100} 0.5 O 2");
  kConversion.MultiplyAtomNumbers(composition, -5.0);
  kConversion.RoundAtomNumbers(composition);
  composition.emplace_back(nullptr, 1.0);
  EC elements;
  kConversion.ACToEC(composition, elements);
  // The count 0.5 becomes -2.5 and rounds up to -2. The entry without a record is dropped.
  EXPECT_EQ(elements, (EC{{"C", -5}, {"C{13,100}", -2}, {"N", 0}, {"O", -10}}));
}

TEST(SumFormulaConversion, AnUnknownSymbolEndsTheComposition) {
  AC composition;
  EXPECT_EQ(
      kConversion.ECToAC(composition, SharedTable(), {{"H", 1}, {"H", 2}, {"Xx", 1}, {"O", 1}}),
      CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION1);
  // Xx ends the lookup, so O is never reached and both H entries remain.
  EXPECT_EQ(kConversion.GetFormula(composition, true), "H 1 H 2");
  EXPECT_EQ(kConversion.ECToAC(composition, SharedTable(), {{"C{14,1}", 1}}), 613);
  EXPECT_EQ(kConversion.ECToAC(composition, nullptr, {}), CQTXError::PERIOTAB_NOIMPLEMENTATION);
}

TEST(SumFormulaConversion, BlocksAddUpByElement) {
  AC sum;
  kConversion.BBLToAC(sum, {{CompositionOf("CH2"), 3.0}, {CompositionOf("OH"), 2.0}});
  EXPECT_EQ(sum, CompositionOf("C3H8O2"));

  const std::vector<BuildingBlockData> blocks = {{"", "A", CompositionOf("OH")}, {"", "B", {}}};
  const std::vector elements = {sum[0].first, sum[1].first};
  // The single block count belongs to A, so B takes no part.
  kConversion.AtomAndBBDataToAC(blocks, elements, {6, 10}, {2}, sum);
  EXPECT_EQ(sum, CompositionOf("C6H12O2"));
  kConversion.AtomAndBBDataToAC(blocks, elements, {6}, {2}, sum);
  // One count for two elements empties the composition that the call before had filled.
  EXPECT_TRUE(sum.empty());
  std::string text;
  kConversion.GetFormulaForAtomAndBBData(blocks, elements, {1, 0}, {3, 1}, text, true);
  EXPECT_EQ(text, "(A)3 (B)1 C1");
  kConversion.GetFormulaForAtomAndBBData(blocks, elements, {1, 4}, {0, 0}, text, true);
  EXPECT_EQ(text, "C1 H4");
}

}  // namespace
}  // namespace ZELM::QTX
