/*
 * Tests the records of the periodic table at three levels: the masses derived from a hand-built
 * isotope list, the reading of symbols and component texts, and whole definitions looked up
 * through a table. The lookups pass the text to GetAtom, so they cover the parser, the mixing of
 * isotopes and the error codes together. Most of them use SharedTable(); the test that changes
 * carbon fills a table of its own, so that the change cannot reach the others.
 */
#include "qtx/chemistry/Atoms.h"

#include <gmock/gmock.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using SUMFORMULA::CComponentDefinitionParser;
using testing::ElementsAre;

// The second insertion replaces the first, as both round to 12. Abundances 3 and 1 then scale to
// 0.75 and 0.25, giving an average of 0.75 * 12.25 + 0.25 * 10.25 = 11.75 and a variance of 0.75 *
// 0.25 + 0.25 * 2.25 = 0.75.
TEST(Atoms, DerivedMassesFollowTheIsotopes) {
  CAtoms atom("X");
  atom.InsertMass(12.0, 0.0, 2);
  EXPECT_EQ(atom.GetMonoMass(), CAtoms::kMonoMassWithoutIsotope);
  atom.InsertMass(12.25, 3.0, 2);  // the same mass number
  atom.InsertMass(10.25, 1.0, 3);
  atom.CheckAbundances();
  EXPECT_EQ(atom.GetNumberOfIsotopes(), 2);
  EXPECT_EQ(atom.Valency(), 3);
  EXPECT_EQ(atom.GetMonoMass(), 10.25);
  EXPECT_EQ(atom.GetMostProbMass(), 12.25);
  EXPECT_EQ(atom.GetAveMass(), 11.75);
  EXPECT_EQ(atom.GetIntMass(), 11.5);
  EXPECT_EQ(atom.GetVarianceAve(), 0.75);
  EXPECT_EQ(atom.IsoMasses(2), 0.0);
  std::vector<double> offsets;
  atom.CalcWrapMasses(2, 3, offsets);
  // At charge 2 the distances are 0.5 / 2 = 0.25 and -1.5 / 2 = -0.75; the wrap of 3 lifts the
  // second to 2.25.
  EXPECT_THAT(offsets, ElementsAre(0.25, 2.25));

  // Index 1 is the lighter isotope, because the list keeps the order of insertion.
  atom.RemoveAllButOneIsotope(1);
  EXPECT_EQ(atom.GetSym(), "^10X");
  EXPECT_EQ(atom.GetAveMass(), 10.25);
  EXPECT_FALSE(atom.Get_IsStandardAtom());
}

TEST(Atoms, SymbolsAreWellFormedOrNot) {
  for (const char* symbol : {"C", "Cl", "^13C", "^37Cl", "#C", "Cl#", "abc", "^1.3C"}) {
    EXPECT_TRUE(CAtoms(symbol).IsWellFormedSymbol()) << symbol;
  }
  // Near misses: two capitals, a mass number without ^ or behind the letters, a capital that is
  // not first, and a modifier together with a mass number.
  for (const char* symbol : {"", "CL", "13C", "^C", "C^13", "aB", "C-", "Ca2", "#^13C", "^13c"}) {
    EXPECT_FALSE(CAtoms(symbol).IsWellFormedSymbol()) << symbol;
  }
}

TEST(Atoms, ComponentTextsGiveTheirShares) {
  const auto shares = [](const char* text) {
    std::ostringstream out;
    // Declaring the parser in the loop header keeps it alive while its definitions are visited.
    for (const CComponentDefinitionParser parser(text);
         const auto& part : parser.GetDefinitions()) {
      out << part.Count << part.Symbol << '/' << part.Kind;
      for (const auto& own : part.Isotopes) out << ' ' << own.NominalMass << '=' << own.Abundance;
      out << ';';
    }
    return out.str();
  };
  // Percentages come out as fractions, a missing count in this form is 1, and the unreadable piece
  // x is skipped without losing the isotope after it.
  EXPECT_EQ(shares("C{12,98.9;x;13, +1.1}"), "1C/2 12=0.989 13=0.011;");
  EXPECT_EQ(shares("X<2Er+ +0.5 N{15,100}>"), "2Er/1;0.5N/2 15=1;");
  // Malformed texts still yield parts, with a count of 0, no symbol or kind 0, and it is left to
  // SetUserDefinition and its lookups to refuse them.
  EXPECT_EQ(shares("<C>"), "0/1;");
  EXPECT_EQ(shares("C}"), "1/0;");
  EXPECT_EQ(shares("X>"), "");
}

TEST(Atoms, UserDefinitionsAreMixturesThatSumToOne) {
  struct Case {
    const char* text;
    int massNumber;
    double abundance;
    unsigned int atomicNumber;
  };
  // Only the first entry names Case, since the element type of the list is deduced from it; the
  // others are converted to that type.
  for (const Case& c : {Case{"C{13,100}", 13, 1.0, 6},
                        {"C{13,50}", 12, 0.5, 6},
                        {"C{12,60;13,60}", 12, 0.5, 6},
                        {"C{12,10;13,30}", 12, 0.25, 6},
                        {"O{18,50}", 17, 0.5 * 0.00038 / 0.99795, 8},
                        {"<0.5C>", 13, 0.0107, 6},
                        {"<3C+1Ct>", 13, 0.75 * 0.0107 + 0.25 * 0.95, 6},
                        {"<0.5D>", 1, 0.5 * 0.999885, 1}}) {
    SCOPED_TRACE(c.text);
    boost::shared_ptr<CAtoms> atom;
    ASSERT_EQ(SharedTable()->GetAtom(c.text, atom), CQTXError::QTX_OK);
    EXPECT_EQ(atom->Get_AtomicNumber(), c.atomicNumber);
    EXPECT_TRUE(atom->Get_HasUserDefSymbol());
    double sum = 0.0;
    for (const auto& isotope : atom->Isotopes()) sum += isotope.abundance;
    EXPECT_NEAR(sum, 1.0, 1e-14);
    EXPECT_NEAR(
        std::ranges::find(atom->Isotopes(), c.massNumber, &CAtoms::Isotope::massNumber)->abundance,
        c.abundance, 1e-14);
  }
}

TEST(Atoms, TheRestOfAMixtureIsTheElementAsTheHostHasSetIt) {
  CPerioTab table;
  table.InitPerioTab();
  table.SetValuesForAtom("C", {12.0, 13.00335}, {0.98, 0.02}, 4);
  boost::shared_ptr<CAtoms> atom;
  ASSERT_EQ(table.GetAtom("<0.1C{13,100}>", atom), CQTXError::QTX_OK);
  // A tenth is pure carbon-13 and adds 0.1 to the mean mass number. The other nine tenths hold
  // 0.02 of it, as set above and not as built in, which adds 0.018.
  EXPECT_NEAR(atom->GetIntMass(), 12.0 + 0.1 + 0.9 * 0.02, 1e-12);
}

TEST(Atoms, BadDefinitionsHaveTheirCodes) {
  std::vector<SUMFORMULA::ComponentDefinition> none;
  // An empty list is passed directly, and the code for it comes before the table is used.
  EXPECT_EQ(CAtoms("C").SetUserDefinition(none, SharedTable()),
            CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION1);
  // Xx without braces is a plain lookup and has a code outside the series for definitions. F{19,0}
  // is a bad number because fluorine has no other isotope to take the rest.
  for (const auto& [text, code] : std::vector<std::pair<std::string, int>>{{"Xx", 601},
                                                                           {"Xx{1,1}", 608},
                                                                           {"<1C+1N>", 609},
                                                                           {"C}", 610},
                                                                           {"C{99,100}", 611},
                                                                           {"C{13,-5}", 611},
                                                                           {"C{13,nan}", 611},
                                                                           {"<-1C>", 611},
                                                                           {"F{19,0}", 611},
                                                                           {"C{14,50}", 613},
                                                                           {"C{}", 613}}) {
    boost::shared_ptr<CAtoms> atom;
    EXPECT_EQ(SharedTable()->GetAtom(text, atom), code) << text;
    boost::shared_ptr<const CAtoms> stored;
    // A failed text must not leave a half-built record in the table, where a later lookup would
    // find it.
    EXPECT_EQ(SharedTable()->GetAtomConst(text, stored), CQTXError::PERIOTAB_NOTINIT);
  }
}

}  // namespace
}  // namespace ZELM::QTX
