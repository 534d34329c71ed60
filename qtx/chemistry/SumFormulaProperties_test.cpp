/*
 * Checks the weights, isotope spreads and chemical rules on formulas small enough to verify by
 * hand and on insulin. CompositionOf turns each text into a composition, and Rules runs the two
 * steps of the block rules on it and keeps the results as fields to compare.
 */
#include "qtx/chemistry/SumFormulaProperties.h"

#include <gtest/gtest.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

const CSumFormulaProperties kProperties{};

struct Rules {
  // Takes the overload with blocks even when there are none. The block data has to be filled
  // before ChemicalRules reads it.
  Rules(const std::string& formula, unsigned int charges, const BBL& blocks = {}) {
    std::vector<std::pair<ChemicalRulesData, double>> data;
    kProperties.ChemicalRulesBBLCore(blocks, true, data);
    kProperties.ChemicalRules(CompositionOf(formula), data, charges, true, hc, cn, co, nitrogenRule,
                              evenElectrons, dbe);
  }
  double hc, cn, co, dbe;
  bool nitrogenRule, evenElectrons;
};

TEST(SumFormulaProperties, Weights) {
  AC insulin = CompositionOf("C257H383N65O77S6");
  // An entry without a record must leave the weights below unchanged.
  insulin.emplace_back(nullptr, 1.0);
  EXPECT_NEAR(kProperties.MonoisotopicMolecularWeight(insulin), 5803.6376, 5e-5);
  EXPECT_NEAR(kProperties.AveMolecularWeight(insulin), 5807.589, 5e-4);
  // 257 * 12 + 383 + 65 * 14 + 77 * 16 + 6 * 32 = 5801.
  EXPECT_EQ(kProperties.LowestMolecularNomWeight(insulin), 5801.0);
  // The lightest isotope of iron is not the most abundant, so the two weights must differ.
  const AC iron = CompositionOf("Fe2");
  EXPECT_EQ(kProperties.MonoisotopicMolecularWeight(iron), 2 * 53.9396148);
  EXPECT_EQ(kProperties.MostProbMolecularWeight(iron), 2 * 55.9349421);
  EXPECT_EQ(kProperties.AbundandIsotopeMassRange(iron), 2 * (57.9332805 - 53.9396148));
  EXPECT_NEAR(kProperties.VarianceInt(CompositionOf("C100")), 100 * 0.9893 * 0.0107, 1e-12);
}

TEST(SumFormulaProperties, RulesOfKnownIons) {
  // The expected equivalents are 1 plus half the valence sum: C8H11N4O2 has 16 - 11 + 4 = 9, hence
  // 5.5.
  for (const auto& [formula, charges, dbe, evenElectrons] :
       std::vector<std::tuple<std::string, unsigned int, double, bool>>{
           {"C6H12O6", 0, 1.0, true},
           {"C6H6", 1, 4.0, false},
           {"C8H11N4O2", 1, 5.5, true},
           {"NH4", 1, -0.5, true},
           {"CDCl3", 0, 0.0, true},
           {"C7^13CH11N3^15NO2", 1, 5.5, true},
           {"Ct^13C2CH9N^18O4", 0, 1.0, true},
           {"", 0, 1.0, true}}) {
    const Rules rules(formula, charges);
    EXPECT_EQ(rules.dbe, dbe) << formula;
    EXPECT_EQ(rules.evenElectrons, evenElectrons) << formula;
    EXPECT_TRUE(rules.nitrogenRule) << formula;
  }
  // Counts as 6 carbons, 12 hydrogens and 3 oxygens, with no nitrogen to divide by.
  const Rules labelled("C4C{13,100}CtH10D^2HO3", 0);
  EXPECT_EQ(labelled.hc, 2.0);
  EXPECT_EQ(labelled.co, 2.0);
  EXPECT_EQ(labelled.cn, 0x1p1023);
  ChemicalRulesData data;
  kProperties.ChemicalRulesACCore(CompositionOf("^13C6H12O6"), true, data);
  EXPECT_EQ(data.nominalMass, 186u);
}

TEST(SumFormulaProperties, BlocksCountLikeTheirAtoms) {
  // Water and three times C2H3NO add up to C6H11N3O4.
  const Rules whole("C6H11N3O4", 0), parts("H2O", 0, {{CompositionOf("C2H3NO"), 3.0}});
  EXPECT_EQ(std::tie(whole.hc, whole.cn, whole.co, whole.dbe, whole.nitrogenRule),
            std::tie(parts.hc, parts.cn, parts.co, parts.dbe, parts.nitrogenRule));
  const Rules water("", 0, {{CompositionOf("H2O"), 1.0}});
  EXPECT_EQ(water.hc, std::numeric_limits<double>::max());
  EXPECT_TRUE(std::isnan(water.cn));
}

}  // namespace
}  // namespace ZELM::QTX
