/*
 * Checks the blended patterns against independently enumerated isotopologues and against small
 * cases worked out by hand. Most tests get a finished source from Ladder, which runs the three
 * preparing calls in their required order; the others set formulas directly or stop early to reach
 * the refusals. Together they cover the position and scale of the peaks, masses off both ends of
 * the ladder, the text dump, the limits on the ladder and the error codes.
 */
#include "qtx/isotopepatterns/RepresentativeIsotopePattern.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <map>

#include "qtx/isotopepatterns/internal/PeakSearch.h"
#include "qtx/testing/IsoSpec.h"
#include "qtx/testing/IsotopePatterns.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using enum IIsotopePattern::E_KIND_OF_MASS;
using enum IIsotopePattern::E_ERRORCODES;

const std::string kBlock = "C 4.96188 N 1.35703 O 1.58853 S 0.0394741 H 8.1741";

// Uses EXPECT because ASSERT works only in functions that return void. The block weighs about
// 113.45, more than the step of 100, so the ladder starts out in steps of one block.
CRepresentativeIsotopePattern Ladder(double endMass) {
  CRepresentativeIsotopePattern source;
  source.Set_PerioTab(SharedTable());
  EXPECT_EQ(source.Add_FormulasAccordingToBuildingBlock(kBlock, 0.0, endMass, 100.0, 0.0025),
            PATTERN_OK);
  EXPECT_EQ(source.Calculate_Distributions(), PATTERN_OK);
  EXPECT_EQ(source.Calculate_LookupTables(1.0), PATTERN_OK);
  return source;
}

// Whole atoms and the blend leave errors of up to 0.1 of the largest peak, mostly through sulfur.
TEST(RepresentativeIsotopePattern, AgreesWithIsoSpecAtAndBetweenItsModels) {
  CRepresentativeIsotopePattern source = Ladder(12000.0);
  for (const double blocks : {3.0, 4.5, 9.0, 12.4, 17.5, 27.0, 44.3, 70.7, 100.0}) {
    AC molecule = CompositionOf(kBlock);
    CSumFormulaConversion().MultiplyAtomNumbers(molecule, blocks);
    // Rounding makes sulfur jump: 12.4 blocks hold 0.49 atoms and end with none, 17.5 blocks hold
    // 0.69 and end with one.
    CSumFormulaConversion().RoundAtomNumbers(molecule);
    // Isotopologues of equal nominal mass are merged into one line, to be compared by mean mass
    // and total weight with a single peak of the pattern.
    std::map<int, WeightedSpread> lines;
    ForEachIsotopologue(molecule, 1e-5, [&](double mass, int nominal, double probability) {
      lines[nominal].Add(mass, probability);
    });
    double top = 0.0;
    for (const auto& [nominal, line] : lines) top = std::max(top, line.Weights());

    // Half the neutral mass, without charge carriers, is what Get_Pattern expects for two charges.
    // The request below uses -2 to show that the sign is ignored.
    const double mz = CSumFormulaProperties().MonoisotopicMolecularWeight(molecule) / 2.0;
    CIsotopePatternAttributes pattern;
    ASSERT_EQ(source.Get_Pattern(mz, REAL_MONOISOTOPIC_PEAK, -2, pattern), PATTERN_OK);
    EXPECT_NEAR(pattern.Get_MassRealMonoisotopicPeak(), mz, 1e-9);
    for (const auto& [nominal, line] : lines) {
      const auto peak = NearestPeak(pattern.Get_Masses(), 0, line.Mean() / 2.0, 0.003);
      // A line without a peak within 0.003 counts as intensity 0, so faint lines that the models
      // leave out still pass.
      EXPECT_NEAR(peak < 0 ? 0.0 : pattern.Get_Intensities()[peak], line.Weights() / top,
                  blocks < 40.0 ? 0.1 : 0.2)
          << blocks << " blocks at " << nominal;
    }
  }
}

TEST(RepresentativeIsotopePattern, PutsTheLargestPeakWhereItIsAskedFor) {
  CRepresentativeIsotopePattern source = Ladder(6000.0);
  CIsotopePatternAttributes pattern;
  // At charge 3 the masses run from 15, below the lightest model, to almost 9000, well above the
  // ladder's end near 6000.
  for (double mz = 5.0; mz < 3000.0; mz += 7.3) {
    ASSERT_EQ(source.Get_Pattern(mz, LARGEST_PEAK, 3, pattern), PATTERN_OK);
    const auto& intensities = pattern.Get_Intensities();
    const auto top = std::ranges::max_element(intensities);
    // Exact equality holds because the largest intensity is divided by itself.
    ASSERT_EQ(*top, 1.0);
    ASSERT_GE(std::ranges::min(intensities), 0.0);
    ASSERT_NEAR(pattern.Get_Masses()[top - intensities.begin()], mz, 1e-9);
    ASSERT_NEAR(pattern.Get_MassLargestPeak(), mz, 1e-9);
    for (std::size_t i = 1; i < intensities.size(); ++i) {
      ASSERT_NEAR(pattern.Get_Masses()[i] - pattern.Get_Masses()[i - 1], 1.0 / 3.0, 0.01) << mz;
    }
  }
}

TEST(RepresentativeIsotopePattern, BlendsModelsOfOnePeakInLine) {
  CRepresentativeIsotopePattern source;
  source.Set_Formulas({CompositionOf("F10"), CompositionOf("C20")});
  source.Calculate_Distributions();
  source.Calculate_LookupTables(1.0);
  CIsotopePatternAttributes pattern;
  // Mass 215 lies almost midway between F10 at 189.984 and C20 at 240, so each model weighs about
  // one half. Charge 0 is treated as 1.
  ASSERT_EQ(source.Get_Pattern(215.0, MONOISOTOPIC_PEAK, 0, pattern), PATTERN_OK);
  EXPECT_NEAR(pattern.Get_Masses()[0], 215.0, 1e-6);
  // F10 has a single peak, so the second one comes from C20 alone, at half weight: 0.5 * 20 *
  // 0.0108 = 0.108.
  EXPECT_NEAR(pattern.Get_Intensities()[1], 0.5 * 20.0 * 0.0108, 0.003);

  const ScratchFolder folder;
  source.Dump_LookupTables("tables.txt");
  std::ifstream file("tables.txt");
  const std::string text(std::istreambuf_iterator<char>(file), {});
  // C20 at 240 fills the last slot, so its row stands directly before the next title. Slot 0 lies
  // below both models and points to the lightest, F10.
  EXPECT_THAT(text, testing::HasSubstr("\n240 240 1 1 240\nLargestPeaks\n0 0 0 0 189.984\n"));
}

TEST(RepresentativeIsotopePattern, ALadderAlwaysEnds) {
  const auto countModels = [](const std::string& block, double end, double growth) {
    CRepresentativeIsotopePattern source;
    source.Set_PerioTab(SharedTable());
    // The limits are passed in reverse, so each count also depends on the swap of start and end
    // mass.
    const auto code = source.Add_FormulasAccordingToBuildingBlock(block, end, 0.0, 100.0, growth);
    std::vector<AC> formulas;
    source.Get_Formulas(formulas);
    EXPECT_EQ(code, formulas.empty() ? PATTERN_INVALID_FORMULA : PATTERN_OK);
    return formulas.size();
  };
  EXPECT_EQ(countModels(kBlock, 100000.0, 0.0025), 467u);
  // The steps from 0 to 881 blocks of about 113.45 stay below 100000, which makes 882 models.
  EXPECT_EQ(countModels(kBlock, 100000.0, -0.01), 882u);  // a block at every step
  EXPECT_EQ(countModels("", 1000.0, 0.0), 0u);
  EXPECT_EQ(countModels("Qq2", 1000.0, 0.0), 0u);
  EXPECT_EQ(countModels(kBlock, HUGE_VAL, 0.0), 0u);
  // Finite, so it passes the check on the numbers and is stopped by the limit of a million models.
  EXPECT_EQ(countModels(kBlock, 1e300, 0.0), 0u);
}

TEST(RepresentativeIsotopePattern, HasNoPatternWithoutTablesOrMass) {
  CIsotopePatternAttributes pattern;
  EXPECT_EQ(CIsotopePattern().Get_Pattern(500.0, AVERAGE_MASS, 1, pattern), PATTERN_NOT_OFFERED);
  EXPECT_EQ(CRepresentativeIsotopePattern().Get_Pattern(500.0, AVERAGE_MASS, 1, pattern),
            PATTERN_NOT_AVAILABLE);
  CRepresentativeIsotopePattern source = Ladder(1000.0);
  // Zero and NaN fail as steps; 1e-9 would need far more than fifty million slots.
  for (const double step : {0.0, 1e-9, std::nan("")}) {
    EXPECT_EQ(source.Calculate_LookupTables(step), PATTERN_NOT_AVAILABLE);
  }
  EXPECT_EQ(source.Get_Pattern(std::nan(""), AVERAGE_MASS, 1, pattern), PATTERN_NOT_AVAILABLE);
  // Still answered, because the refused steps left the tables from Ladder in place.
  EXPECT_EQ(source.Get_Pattern(500.0, AVERAGE_MASS, 1, pattern), PATTERN_OK);
}

}  // namespace
}  // namespace ZELM::QTX
