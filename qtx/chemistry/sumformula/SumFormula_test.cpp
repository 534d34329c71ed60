/*
 * Tests two readers of formula text: CSumFormula, which skips what it does not know, and
 * CParsingTools, which reports failure. Tables of cases fix the canonical text, the expansion of
 * definitions and the arithmetic. Random nested groups with known totals then go through both
 * readers, and finally very deep, repetitive and arbitrary texts check that neither breaks down.
 */
#include "qtx/chemistry/sumformula/SumFormula.h"

#include <gmock/gmock.h>

#include <map>

#include "qtx/chemistry/internal/ParsingTools.h"

namespace ZELM::SUMFORMULA {
namespace {

using QTX::CParsingTools;
using Counts = std::map<std::string, double>;
using Cases = std::vector<std::pair<std::string, std::string>>;

std::string Text(const CSumFormula& formula) { return formula.GetFormulaString(); }

// Flattens the groups first and then splits the flat text into symbols and numbers; if either step
// refuses the text, there is no result.
std::optional<Counts> ReadStrictly(const std::string& text) {
  std::string flat;
  std::vector<std::string> symbols;
  std::vector<double> numbers;
  if (!CParsingTools::ParseBrackets(text, flat) ||
      !CParsingTools::ParseSimpleFormula(flat, symbols, numbers)) {
    return std::nullopt;
  }
  Counts counts;
  // Plain assignment is enough because ParseSimpleFormula has already added up equal symbols, as
  // the C count of 1.5 in a test below shows.
  for (std::size_t i = 0; i < symbols.size(); ++i) counts[symbols[i]] = numbers[i];
  return counts;
}

TEST(SumFormula, TextsBecomeCanonical) {
  // A lone point reads as count 0, a label at the very start is dropped, and one behind a count
  // joins the name, so O6<glu> becomes O<glu> with 6. A square group is one entry whose count
  // still takes the outer factor: 3 x 2 = 6. Braces with a semicolon are no abundance and are
  // skipped.
  for (const auto& [text, canonical] :
       Cases{{"C2H5Br", "C 2 H 5 Br 1 "},
             {"Co2CO", "C 1 Co 2 O 1 "},
             {"C1.5H.", "C 1.5 H 0 "},
             {"2H2O-", "H 2 O 1 "},
             {"h2o^2+", ""},
             {"((CH2)2O)3", "C 6 H 12 O 3 "},
             {"(H2O", ""},
             {"[[H]]", ""},
             {"]H[", ""},
             {"[H2O", "[H2O1 1 "},
             {"O)2H(", "H 1 ( 1 O 2 "},
             {"([(CH2)2]3OH)2", "H 2 O 2 [(C1H2)2] 6 "},
             {"^13C6*C2H", "H 1 *C 2 ^13C 6 "},
             {"<y>H2O6<glu>N<x>3", "H 2 N<x> 3 O<glu> 6 "},
             {"C{13,100}6", "C{13,100} 6 "},
             {"C{13,99;12,1}", "C 1 "},
             {"H<O", "H 1 O 1 "},
             {"C1234567H0.0000123456789", "C 1234567 H 0.0000123457 "}}) {
    EXPECT_EQ(Text(CSumFormula(text)), canonical) << text;
  }
  EXPECT_EQ(Text(CSumFormula("(GA)2g", SINGLE_LETTER_CODE)), ":A 2 :G 2 :g 1 ");
  EXPECT_EQ(Text(CSumFormula("_Glu;2H2O", USER_COMPONENTS)), "_Glu; 2 ");
  // The value 4 has no expression, which gives an empty formula instead of an error.
  EXPECT_EQ(Text(CSumFormula("H2O", SYMBOLTYPE(4))), "");
}

TEST(SumFormula, DefinitionsAreAppliedOnce) {
  const UserDefinitions known = {
      {"G", "C2H3NO"}, {"A", "C3H5NO"}, {"Glu", "C5H7NO3"}, {"E", "_Glu;"}};
  // Twice C5H7NO3 plus H2O gives C10H16N2O7. Square groups keep their brackets and label around
  // the expanded content, _Gly; has no definition and stays, and :E stops at _Glu; although Glu is
  // known.
  for (const auto& [text, canonical] : Cases{{"_Glu;2H2O", "C 10 H 16 N 2 O 7 "},
                                             {"[_Glu;2]3", "[C10H14N2O6] 3 "},
                                             {"[:G]<a>2Na<[b]>", "Na<[b]> 1 [C2H3N1O1]<a> 2 "},
                                             {":G_Gly;2", "C 2 H 3 N 1 O 1 _Gly; 2 "},
                                             {":E", "_Glu; 1 "}}) {
    EXPECT_EQ(Text(CSumFormula(text, known, CHEMICAL_FORMULA)), canonical) << text;
  }
  const CSumFormula peptide("GGAX", known, SINGLE_LETTER_CODE);
  EXPECT_EQ(Text(peptide), "C 7 H 11 :X 1 N 3 O 3 ");
  EXPECT_EQ(peptide.GetComponentComposition(), (Composition{{":A", 1}, {":G", 2}, {":X", 1}}));
}

TEST(SumFormula, Arithmetic) {
  const CSumFormula water("H2O"), ethanol("C2H6O");
  EXPECT_EQ(Text(ethanol - water), "C 2 H 4 O 0 ");
  // H would become 2 - 4 = -2, so nothing changes. HNO in the next line fails earlier, having
  // three entries against two, while HN passes and its N is ignored.
  EXPECT_EQ(water - CSumFormula("H4"), water);
  EXPECT_EQ(water - CSumFormula("HNO"), water);
  EXPECT_EQ(Text(water - CSumFormula("HN")), "H 1 O 1 ");
  EXPECT_EQ(Text(ethanol + -1.0 * water), "C 2 H 4 O 0 ");
  // Exact equality holds because the count is stored in full; the six digits apply to the text
  // alone.
  EXPECT_EQ((water * (1.0 / 3.0) + water).GetCount("O"), 1.0 + 1.0 / 3.0);
  EXPECT_EQ(ethanol.GetRatio("H", "C"), 3.0);
  EXPECT_EQ(ethanol.GetRatio("C", "N"), 0.0);
  EXPECT_EQ(ethanol.GetTotalCount(), 9.0);
  EXPECT_TRUE(ethanol.Contains(water) && !water.Contains(ethanol));
  EXPECT_TRUE(ethanol < water && CSumFormula("C0H2") < water && water <= CSumFormula("OH2"));
  EXPECT_EQ(
      Text(CSumFormula({"O", "H", "N"}, std::vector<unsigned int>{1, 2}, {}, CHEMICAL_FORMULA)),
      "H 2 O 1 ");
}

TEST(ParsingTools, ExpandsGroupsAndSkipsNothing) {
  // A group without a count or with a plain 1 keeps its text, while 01 and a lone point multiply
  // by 1 and so write each count out. A comma serves as a decimal point: 1 x 2.5 and 3 x 2.5 give
  // C2.5H7.5.
  for (const auto& [text, expected] : Cases{{"C2 (CH3)2O", "C2C2H6O"},
                                            {"((CH3)2N)3", "C6H18N3"},
                                            {"(CH3)N(O)1", "CH3NO"},
                                            {"(CH3)01", "C1H3"},
                                            {"Ca(OH).", "CaO1H1"},
                                            {"(CH3)2.5", "C2.5H7.5"},
                                            {"(CH3)2,5", "C2.5H7.5"},
                                            {"(C1000)1000", "C1000000"}}) {
    std::string flat;
    EXPECT_TRUE(CParsingTools::ParseBrackets(text, flat));
    EXPECT_EQ(flat, expected);
  }
  EXPECT_EQ(ReadStrictly("C,5cH2C*H^13CH-1"),
            (Counts{{"C", 1.5}, {"c", 1}, {"H", 2}, {"*H", 1}, {"^13C", 1}, {"H-", 1}}));
  for (const char* text : {"", "(", ")(", "C.H", "(C.H)2", "(CH)1.2.3", "2H", "C^13"}) {
    EXPECT_FALSE(ReadStrictly(text)) << text;
  }
}

// Writes random groups, and adds what they hold to the counts.
std::string RandomGroups(std::mt19937& random, std::span<const char* const> names, int depth,
                         double times, Counts& counts) {
  std::string text;
  for (int entries = 1 + random() % 3; entries > 0; --entries) {
    // With depth 4 at most five factors up to 40 meet, about 1e8, and their sums stay far within
    // the whole numbers that a double holds exactly. The tests can therefore compare for equality.
    const int count = 1 + random() % 40;
    if (depth > 0 && random() % 2) {
      text += '(' + RandomGroups(random, names, depth - 1, times * count, counts) + ')';
    } else {
      const std::string name = names[random() % names.size()];
      counts[name] += times * count;
      text += name;
    }
    // A count of 1 is left out, so that missing counts are covered too.
    if (count > 1) text += std::to_string(count);
  }
  return text;
}

TEST(SumFormula, RandomGroupsReadBackInBothReaders) {
  constexpr const char* kNames[] = {"C", "H", "Cl", "Co", "O", "^13C", "*H", "O<a>", "N{15,99}"};
  std::mt19937 random;
  for (int i = 0; i < 500; ++i) {
    const bool withLabels = i % 2;
    Counts counts;
    const std::string text =
        RandomGroups(random, std::span(kNames).first(withLabels ? 9 : 7), 4, 1.0, counts);
    const CSumFormula formula(text);
    // The map iterates in byte order, the order of the component entries, so the two compare
    // directly.
    ASSERT_EQ(formula.GetComponentComposition(), Composition(counts.begin(), counts.end())) << text;
    ASSERT_EQ(CSumFormula(Text(formula)).GetElementComposition(), formula.GetElementComposition());
    ASSERT_TRUE(withLabels || ReadStrictly(text) == counts) << text;
  }
}

TEST(SumFormula, BothReadersSurviveAnyText) {
  // A reader that called itself for each bracket would need 100,000 nested calls here.
  std::string deep(100'000, '(');
  deep.append("H2").append(100'000, ')');
  EXPECT_EQ(Text(CSumFormula(deep)), "H 2 ");
  EXPECT_EQ(ReadStrictly(deep), (Counts{{"H", 2}}));
  for (const char c : std::string("(<{_^9")) {
    EXPECT_EQ(Text(CSumFormula(std::string(100'000, c))), "");
    ReadStrictly(std::string(100'000, c));
  }
  const std::string syntax = "()[]<>{}_;:^,.*CHl019 ";
  std::mt19937 random;
  for (int i = 0; i < 3000; ++i) {
    std::string text(random() % 16, ' ');
    // Three texts in four are drawn from characters with a meaning in formulas, the fourth from
    // arbitrary bytes, including zero.
    for (char& c : text) c = i % 4 ? syntax[random() % syntax.size()] : char(random());
    // The results are not compared; the loop passes if each call returns. The definition of C
    // holds a square group and its own code, and one key is empty.
    CSumFormula(text, {{"C", "[H]:C"}, {"", "O"}}, SYMBOLTYPE(1 + i % 3));
    ReadStrictly(text);
  }
}

}  // namespace
}  // namespace ZELM::SUMFORMULA
