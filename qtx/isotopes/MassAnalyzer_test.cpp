/*
 * Checks the formula search against answers reached in another way: plain nested loops, a second
 * search method, or a formula whose mass is known. Between builds a parameter with the filters
 * off, Search runs a generator with it, and Formulas turns a result into sorted texts that can be
 * compared as a whole. The tests then switch on the settings they are about. The test that alters
 * atom values takes a table from FilledTable and leaves SharedTable alone.
 */
#include "qtx/isotopes/MassAnalyzer.h"

#include <gmock/gmock.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Parameter = CMassAnalyzerParameter;
using Texts = std::vector<std::string>;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

double MassOf(const std::string& formula) {
  return CSumFormulaProperties().MostProbMolecularWeight(CompositionOf(formula));
}

// For neutral molecules, without any rule.
Parameter Between(const std::string& smallest, const std::string& largest, double ppm,
                  std::vector<double> masses) {
  Parameter parameter;
  EXPECT_EQ(parameter.Set_Constraints(smallest, largest, 0, {{"G", "C2H3NO"}, {"M", "C5H9NOS"}},
                                      SharedTable(), SUMFORMULA::CHEMICAL_FORMULA),
            CQTXError::QTX_OK);
  parameter.Add_Masses(masses);
  parameter.Set_TolerancePPM(ppm);
  // Without polarity the m/z is taken as the mass of the atoms, so masses from MassOf can be
  // searched as they are.
  parameter.Set_Polarity(0);
  parameter.Set_ValencyMode(Parameter::OFF);
  // High enough not to cut the lists, which several tests compare in full.
  parameter.Set_MaximalCandidates(1u << 30);
  return parameter;
}

std::vector<CMassAnalyzerResult> Search(const Parameter& parameter,
                                        int expected = CQTXError::QTX_OK,
                                        CMassAnalyzer generator = CMassAnalyzer(SharedTable())) {
  // The generator is a copy, so a caller can pass a const one and use it again.
  CQTXError::ERRORCODES error;
  generator.SetParameter(parameter, error);
  generator.CalculateFormula(error);
  EXPECT_EQ(error, expected);
  std::vector<CMassAnalyzerResult> results;
  generator.GetResult(results);
  return results;
}

// Sorted, and only those whose own atoms have at most 2 C + N + 3 hydrogen atoms, or hydrogen
// alone.
Texts Formulas(const CMassAnalyzerResult& result) {
  Texts texts;
  const auto formulas = result.Get_Formulas();
  std::vector<BuildingBlockData> blocks;
  std::vector<boost::shared_ptr<const CAtoms>> elements;
  result.Get_AtomsAndBB(blocks, elements);
  for (unsigned int i = 0; i < formulas.size(); ++i) {
    std::map<std::string, unsigned int> n;
    for (std::size_t e = 0; e < elements.size(); ++e) {
      n[elements[e]->GetSym()] = formulas[i].Get_NumberOfAtoms()[e];
    }
    // For C2 N1 the limit is 8 hydrogen atoms. ByNestedLoops applies the same limit, so the lists
    // can match. The second half keeps a text such as "H20 (_G;1)2", whose own atoms have no C, N
    // or O and would fail the limit of 3.
    if (n["H"] <= 2 * n["C"] + n["N"] + 3 || (!blocks.empty() && n["C"] + n["N"] + n["O"] == 0)) {
      texts.push_back(result.Get_FormulaString(i, false));
    }
  }
  std::ranges::sort(texts);
  return texts;
}

Texts ByNestedLoops(double mass, double tolerance) {
  const double hydrogen = MassOf("H"), nitrogen = MassOf("N"), oxygen = MassOf("O");
  const double top = mass + tolerance;
  Texts texts;
  for (int c = 0; 12.0 * c <= top; ++c) {
    for (int n = 0; 12.0 * c + nitrogen * n <= top; ++n) {
      for (int o = 0; 12.0 * c + nitrogen * n + oxygen * o <= top; ++o) {
        const double rest = mass - 12.0 * c - nitrogen * n - oxygen * o;
        // The rest can lie slightly below zero when a formula is heavier than the mass but within
        // the tolerance; adding 0.5 before the cut still gives 0 atoms.
        const int h = static_cast<int>(rest / hydrogen + 0.5);
        if (std::abs(rest - h * hydrogen) > tolerance || h > 2 * c + n + 3) continue;
        std::string text;
        for (const auto& [symbol, count] : {std::pair{" C", c}, {" H", h}, {" N", n}, {" O", o}}) {
          if (count > 0) text += symbol + std::to_string(count);
        }
        texts.push_back(text.substr(1));
      }
    }
  }
  std::ranges::sort(texts);
  return texts;
}

TEST(MassAnalyzer, FindsWhatNestedLoopsFind) {
  std::mt19937 random;
  std::vector<double> masses = {2050.9, MassOf("H2O"), MassOf("O60"), 1000.0, 1999.9999};
  for (int i = 0; i < 200; ++i)
    masses.push_back(std::uniform_real_distribution(20.0, 2000.0)(random));
  const auto results = Search(Between("", "", 1.0, masses));
  for (std::size_t i = 0; i < masses.size(); ++i) {
    ASSERT_EQ(Formulas(results[i]), ByNestedLoops(masses[i], 1e-6 * masses[i])) << masses[i];
  }
}

TEST(MassAnalyzer, BothMethodsAgreeWithOtherElementsBlocksAndShifts) {
  // The fourth mass lies 1.997 above its formula, about the distance from chlorine-35 to
  // chlorine-37, so that formula is found only through a shifted peak.
  const std::vector masses = {MassOf("S2Cl2"), MassOf("C4H6N2O2"), MassOf("C4H26N2O2"),
                              MassOf("C12H20N3O4SCl") + 1.997, 333.1};
  for (const auto& [smallest, blocks] : {std::pair{"", ""}, {"C2H3Cl", ""}, {"", "[_G;]3[_M;]2"}}) {
    for (const bool shifts : {false, true}) {
      Parameter parameter =
          Between(smallest, std::string("C14H40N4O5S2Cl2") + blocks, 20.0, masses);
      parameter.Set_IsotopePatternSearch(shifts);
      parameter.Set_BruteForceIsotopePatternSearch(true);
      parameter.Set_IsotopePatternSearchDistance(3);
      const auto high = Search(parameter);
      parameter.Set_Method(Parameter::LOW);
      const auto low = Search(parameter);
      for (std::size_t i = 0; i < masses.size(); ++i) {
        const Texts found = Formulas(high[i]);
        EXPECT_EQ(found, Formulas(low[i])) << masses[i] << blocks << shifts;
        EXPECT_EQ(std::ranges::adjacent_find(found), found.end());
      }
      EXPECT_EQ(std::ranges::count(Formulas(high[3]), "C12 Cl1 H20 N3 O4 S1"), shifts);
      // Two G blocks bring C4H6N2O2, and 20 more hydrogen atoms make C4H26N2O2, so this text needs
      // the blocks of the third pair.
      EXPECT_EQ(std::ranges::count(Formulas(high[2]), "H20 (_G;1)2"), *blocks != '\0');
    }
  }
}

TEST(MassAnalyzer, ShiftedPeaksAreCheckedWithTheAtomsOfTheBlocks) {
  // Twenty M blocks and one H2O add up to C100H182N20O21S20. The mass is that of its third peak,
  // and the sulfur sits in the blocks alone, so a pattern made from the formula's own atoms, H2O,
  // would not explain it.
  Parameter parameter =
      Between("[_M;]", "C0H2O", 0.0, {PatternOf("C100H182N20O21S20", 0).masses[2]});
  parameter.Set_Method(Parameter::LOW);
  parameter.Set_IsotopePatternSearch(true);
  // The wide tolerance reaches across neighbouring isotope peaks, about 1 apart, yet the formula
  // has to be listed once.
  for (const double tolerance : {0.001, 1.1}) {
    parameter.Set_Tolerance(tolerance);
    parameter.Set_BruteForceIsotopePatternSearch(tolerance > 1.0);
    const CMassAnalyzerResult result = Search(parameter)[0];
    EXPECT_THAT(Formulas(result), Contains("H2 O1 (_M;1)20").Times(1));
    EXPECT_NEAR(result.Get_Formulas()[0].Get_ErrorDa(), 0.0, 1e-9);
    // 100 - 182 / 2 + 20 / 2 + 1 = 20, with the atoms of the blocks counted in.
    EXPECT_EQ(result.Get_Formulas()[0].Get_Dbe(), 20.0);
  }
}

TEST(MassAnalyzer, EachRuleRemovesItsFormulas) {
  const auto without = [](auto set) {
    Parameter parameter = Between("", "C20H40N6O6", 60.0, {195.0877});
    parameter.Set_Polarity(1);
    set(parameter);
    return Formulas(Search(parameter)[0]);
  };
  // Protonated caffeine has 11 / 8 = 1.375 H per C, 2.0 C per N, 4.0 C per O and 5.5 double-bond
  // equivalents, and the limits below sit close to these values. The minimal C to O ratio of 4.0
  // equals its own and keeps it, so that limit is inclusive.
  const auto caffeine = Contains("C8 H11 N4 O2");
  EXPECT_THAT(without([](Parameter& p) { p.Set_CheckNitrogenRule(true); }), caffeine);
  EXPECT_THAT(without([](Parameter& p) { p.Set_ElectronConfiguration(p.EVEN); }), caffeine);
  EXPECT_THAT(without([](Parameter& p) { p.Set_ElectronConfiguration(p.ODD); }), Not(caffeine));
  EXPECT_THAT(without([](Parameter& p) { p.Set_MinimalRatioHC(1.4); }), Not(caffeine));
  EXPECT_THAT(without([](Parameter& p) { p.Set_MaximalRatioCN(1.9); }), Not(caffeine));
  EXPECT_THAT(without([](Parameter& p) { p.Set_MinimalRatioCN(2.1); }), Not(caffeine));
  EXPECT_THAT(without([](Parameter& p) { p.Set_MinimalRatioCO(4.0); }), caffeine);
  EXPECT_THAT(without([](Parameter& p) { p.Set_ValencyMode(p.RANGE), p.Set_DbeMax(5); }),
              Not(caffeine));
  EXPECT_THAT(without([](Parameter& p) { p.Set_ValencyMode(p.RANGE), p.Set_DbeMin(6); }),
              Not(caffeine));
  EXPECT_THAT(without([](Parameter&) {}), Contains("C14 H11 O1"));  // 9.5 equivalents
  EXPECT_THAT(without([](Parameter& p) { p.Set_ValencyMode(p.AUTOMATIC); }),
              Not(Contains("C14 H11 O1")));
}

TEST(MassAnalyzer, KeepsTheSmallestErrorsAndExpressesThemAsAsked) {
  Parameter parameter = Between("", "", 20.0, {400.2});
  parameter.Set_Polarity(-3);
  parameter.Set_NumCharges(2);
  const CMassAnalyzerResult all = Search(parameter)[0];
  parameter.Set_MaximalCandidates(5);
  CMassAnalyzerResult best = Search(parameter)[0];
  ASSERT_GT(all.Get_NumberOfFormulas(), 100u);
  ASSERT_EQ(best.Get_NumberOfFormulas(), 5u);
  EXPECT_EQ(best.Get_FormulaString(4, true), all.Get_FormulaString(4, true));
  EXPECT_EQ(best.Get_FormulaString(5, true), "");
  EXPECT_NEAR(best.Get_NeutralMass(), 800.4 - 2 * 0.000548579911, 1e-10);

  best.Set_SignedError(true);
  best.Set_NeutralMassError(true);
  best.Sort(CMassAnalyzerResult::SORT_ERROR_DA_DESC);
  std::vector<AC> compositions;
  best.Get_FormulaAC(compositions);
  const auto formulas = best.Get_Formulas();
  // The errors are signed and share one measured mass, so the largest error belongs to the
  // heaviest formula and the order by error is also the order by mass.
  EXPECT_TRUE(std::ranges::is_sorted(formulas, tagMassAnalyzerResult::cmp_MassDesc));
  const double error =
      CSumFormulaProperties().MostProbMolecularWeight(compositions[4]) - best.Get_NeutralMass();
  EXPECT_NEAR(formulas[4].Get_ErrorDa(), error, 1e-10);
  // With two charges the m/z error is half the neutral one, and 400.2 is half of 800.4, so the
  // ratio is the same.
  EXPECT_NEAR(formulas[4].Get_ErrorPPM(), error / 800.4 * 1e6, 1e-6);
}

TEST(MassAnalyzer, FindsPartlyLabelledElements) {
  const CMassAnalyzer generator(FilledTable());  // which nobody has asked for this element
  // 186.0835 is C6H12O6 at 180.0634 plus six steps of 1.00335 from carbon-12 to carbon-13.
  const auto found =
      Search(Between("C{13,99}6", "C{13,99}6H12O6", 1.0, {186.0835}), CQTXError::QTX_OK, generator);
  EXPECT_EQ(found[0].Get_FormulaString(0, false), "C{13,99}6 H12 O6");
}

TEST(MassAnalyzer, ConstraintsFollowFromTwoFormulas) {
  Parameter parameter;
  const auto set = [&](const char* smallest, const char* largest) {
    return parameter.Set_Constraints(smallest, largest, 3, {{"W", "H2O"}}, SharedTable(),
                                     SUMFORMULA::CHEMICAL_FORMULA);
  };
  ASSERT_EQ(set("H2Br[_W;]2[S]", "C10H20O5[OH2]4[C2]7"), CQTXError::QTX_OK);
  // A failed call leaves the earlier constraints in place, and the loops below still read those.
  EXPECT_EQ(set("", "(C10"), CQTXError::CSUMFORMULA_PARSING);
  std::ostringstream text;
  for (const CAtomConstraint& atom : *parameter.Get_AtomConstraints()) {
    text << atom.Get_Name() << ' ' << atom.Get_AbsoluteMinimum() << '-'
         << atom.Get_AbsoluteMaximum() << ' ';
  }
  for (CBuildingBlockConstraint& block : parameter.Get_BuildingBlockConstraints()) {
    block.Initialize();
    text << int(block.GetMostProbMass() + 0.5) << ' ' << block.Get_OccuranceMinimum() << '-'
         << block.Get_OccuranceMaximum() << ' ';
  }
  // Br and the block S appear in the smallest formula alone, so their upper limit is the largest
  // value of the integer type. W and OH2 count as one block of mass 18, with 2 from the first
  // formula and 4 from the second.
  EXPECT_EQ(text.str(), "Br 1-2147483647 C 3-10 H 2-20 O 0-5 24 0-7 18 2-4 32 1-4294967295 ");
  EXPECT_EQ(set("", "[Xx]"), CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION1);
}

TEST(MassAnalyzer, RefusesWhatCannotBeSearched) {
  Parameter unconstrained;
  unconstrained.Set_Method(Parameter::LOW);
  Search(unconstrained, CQTXError::MASSANAL_LOW_REQUIRES_ATOM_CONSTRAINT);
  Search(Between("", "C5Xx", 5.0, {100.0}), CQTXError::PERIOTAB_NOTINIT);
  Search(Between("", "", 0.0, {100.0}), CQTXError::MASSANAL_NOTOLERANCE_SET);
  EXPECT_THAT(Formulas(Search(Between("", "", 5.0, {INFINITY}))[0]), IsEmpty());
  EXPECT_THAT(Formulas(Search(Between("", "", INFINITY, {100.0}))[0]), IsEmpty());

  const auto table = FilledTable();
  table->SetValuesForAtom("Zz", {0.0}, {1.0}, 1);
  CMassAnalyzer generator(table);
  for (const char* smallest : {"[_G;]3", "Zz", "[x]"}) {
    CQTXError::ERRORCODES error;
    generator.SetParameter(Between(smallest, "[_G;]2", 5.0, {100.0}), error);
    EXPECT_EQ(error, CQTXError::MASSANAL_PARAMETER) << smallest;
    // The code is set back to QTX_OK first, so the new error must come from the generator, which
    // remembers that its parameter was refused.
    generator.CalculateFormula(error = CQTXError::QTX_OK);
    EXPECT_EQ(error, CQTXError::MASSANAL_INTERNAL);
  }
  // With other masses than the value table rests on, the search goes through the counts.
  table->SetValuesForAtom("C", {13.0}, {1.0}, 4);
  EXPECT_THAT(Formulas(Search(Between("", "", 1.0, {78.0}), CQTXError::QTX_OK, generator)[0]),
              ElementsAre("C6"));
}

TEST(MassAnalyzer, AStopEndsTheWholeSearch) {
  struct : IRequest {
    bool ContinueCalculation() override { return ++calls < 10; }
    int calls = 0;
  } request;
  // The first mass is large enough to need ten questions, and the count stays at 10 because
  // nothing asks again after the refusal, not even for the second mass.
  Parameter parameter = Between("", "", 1e-9, {1e7, 100.0});
  parameter.Set_IRequest(&request);
  Search(parameter, CQTXError::QTX_USER_ABORT);
  EXPECT_EQ(request.calls, 10);
}

TEST(MassAnalyzer, ReadsItsValueTableOrDoesWithout) {
  std::ostringstream written;
  CMassAnalyzer(SharedTable()).WriteMvValues(written);
  const std::string whole = written.str();
  EXPECT_THAT(whole, testing::StartsWith("69239  0 93925 106504 130320 "));
  const Parameter parameter = Between("", "", 5.0, {700.3});
  // The table comes whole, cut short, and with a count that its few numbers cannot fill. The last
  // two leave an empty table, written as "0 ", and the search must still find the same formulas.
  for (const std::string& text : {whole, whole.substr(0, 9000), std::string("4000000000 2 1")}) {
    std::istringstream stream(text);
    const CMassAnalyzer generator(stream, SharedTable());
    std::ostringstream again;
    generator.WriteMvValues(again);
    EXPECT_TRUE(again.str() == (text == whole ? whole : "0 "));
    EXPECT_EQ(Formulas(Search(parameter, CQTXError::QTX_OK, generator)[0]),
              ByNestedLoops(700.3, 700.3 * 5e-6));
  }
}

}  // namespace
}  // namespace ZELM::QTX
