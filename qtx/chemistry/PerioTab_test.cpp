/*
 * Checks the periodic table from its built-in data through changes and copies to its text form.
 * AllRecords and Record turn the lookups into values that can be compared, and the tests build on
 * tables that are filled from the built-in data or start empty. The text tests write with PrintOut
 * and read with InitPerioTabStream, so a change to either format shows as a difference between two
 * tables. Others feed the reader short handwritten texts, to pin down which lines count and
 * whether they replace or add.
 */
#include "qtx/chemistry/PerioTab.h"

#include <gmock/gmock.h>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::ElementsAre;
using Records = std::vector<boost::shared_ptr<const CAtoms>>;

// Goes by atomic number, so two tables with the same content give the same order. Records above
// 116, such as a user-defined 200, are not listed.
Records AllRecords(const CPerioTab& table) {
  Records all, ofElement;
  for (unsigned int atomicNumber = 0; atomicNumber <= 116; ++atomicNumber) {
    table.Get_AtomsForAtomicNumberConst(atomicNumber, ofElement);
    all.insert(all.end(), ofElement.begin(), ofElement.end());
  }
  return all;
}

// An unknown symbol gives an empty record instead of a null pointer, so a check on it fails by its
// value or finds 0 isotopes.
CAtoms Record(const CPerioTab& table, const std::string& symbol) {
  boost::shared_ptr<const CAtoms> atom;
  return table.GetAtomConst(symbol, atom) == CQTXError::QTX_OK ? *atom : CAtoms();
}

TEST(PerioTab, HoldsEveryElementAndIsotopeOnce) {
  CPerioTab table;
  EXPECT_EQ(table.InitOk(), CQTXError::PERIOTAB_NOTINIT);
  EXPECT_EQ(table.GetMinIsotopeMassDifference(), 0.0);
  // The second pass shows that filling a table again doubles nothing.
  for (int pass = 0; pass < 2; ++pass) {
    ASSERT_EQ(table.InitPerioTab(), CQTXError::QTX_OK);
    const Records all = AllRecords(table);
    EXPECT_EQ(std::ranges::count_if(all, &CAtoms::Get_IsStandardAtom), 119);
    EXPECT_EQ(std::ranges::count_if(all, &CAtoms::Get_HasIsotopeSymbol), 2976);
  }
  // Nitrogen has the smallest distance: 14N and 15N are about 0.997 Da apart.
  EXPECT_DOUBLE_EQ(table.GetMinIsotopeMassDifference(),
                   Record(table, "N").GetAbundandIsotopeMassRange());
  EXPECT_EQ(Record(table, "^13Ct").GetMonoMass(), 13.0033548378);
  EXPECT_EQ(Record(table, "D").GetAveMass(), 2.014101778);
  // Technetium has no natural abundances, so its 31 isotopes share equally.
  EXPECT_NEAR(Record(table, "Tc").Abundances(0), 1.0 / 31, 1e-15);
  Records none;
  EXPECT_EQ(table.Get_AtomsForAtomicNumberConst(113, none),
            CQTXError::PERIOTAB_ATOMICNUMBER_MISSING);
}

// IUPAC's standard atomic weights of 1999, each with its uncertainty.
TEST(PerioTab, AverageMassesAreTheStandardAtomicWeights) {
  for (const auto& [symbol, weight, uncertainty] :
       std::vector<std::tuple<std::string, double, double>>{
           {"H", 1.00794, 7e-5},    {"Li", 6.941, 2e-3},    {"B", 10.811, 7e-3},
           {"C", 12.0107, 8e-4},    {"N", 14.0067, 2e-4},   {"O", 15.9994, 3e-4},
           {"Na", 22.989770, 2e-6}, {"Mg", 24.3050, 6e-4},  {"Si", 28.0855, 3e-4},
           {"P", 30.973761, 2e-6},  {"S", 32.065, 5e-3},    {"Cl", 35.453, 2e-3},
           {"K", 39.0983, 1e-4},    {"Ca", 40.078, 4e-3},   {"Fe", 55.845, 2e-3},
           {"Cu", 63.546, 3e-3},    {"Zn", 65.39, 2e-2},    {"Se", 78.96, 3e-2},
           {"Br", 79.904, 1e-3},    {"Ag", 107.8682, 2e-4}, {"Sn", 118.710, 7e-3},
           {"I", 126.90447, 3e-5},  {"Gd", 157.25, 3e-2},   {"Pt", 195.078, 2e-3},
           {"Hg", 200.59, 2e-2},    {"Pb", 207.2, 0.1},     {"U", 238.02891, 3e-5}}) {
    // The uncertainty is the tolerance: carbon comes to about 12.01074, well within 0.0008 of
    // 12.0107.
    EXPECT_NEAR(Record(*SharedTable(), symbol).GetAveMass(), weight, uncertainty) << symbol;
  }
}

TEST(PerioTab, CopiesShareRecordsButNotSymbols) {
  const auto table = FilledTable();
  CPerioTab copy = *table;
  // A single abundance of 5 is scaled to 1, as the text below shows.
  ASSERT_EQ(copy.SetValuesForAtom("C", {12.0}, {5.0}, 4), CQTXError::QTX_OK);
  // Abundances that are all 0 become equal shares, here 0.5 each.
  ASSERT_EQ(copy.SetValuesForAtom("Zz", 200, {31.0, 32.0}, {0.0, 0.0}, 1), CQTXError::QTX_OK);
  // The change to carbon went through the copy and shows in the first table, while the new symbol
  // Zz does not.
  EXPECT_EQ(Record(*table, "C").GetAveMass(), 12.0);
  EXPECT_EQ(Record(*table, "Zz").GetNumberOfIsotopes(), 0);

  // From here on the calls are refused or have no effect, and the printed Zz must still have its
  // two isotopes.
  EXPECT_EQ(copy.SetValuesForAtom("Zz", {1.0}, {1.0, 1.0}, 1), CQTXError::PERIOTAB_ARRAYSIZE);
  EXPECT_EQ(copy.SetValuesForAtom("Zz", {NAN}, {1.0}, 1), 611);
  EXPECT_EQ(copy.SetValuesForAtom("Zz", {1.0}, {INFINITY}, 1), 611);
  EXPECT_EQ(copy.SetValuesForAtom("13C", {1.0}, {1.0}, 1), 604);
  // Zz exists already, and the empty record must not take its place.
  copy.AddAtom(boost::make_shared<CAtoms>("Zz"));
  copy.AddAtom(nullptr);
  std::ostringstream modified;
  copy.PrintOut(modified, true);
  // A header has the symbol, the number of isotopes and the atomic number; an isotope has its mass
  // number and symbol, mass, abundance and valency.
  EXPECT_EQ(modified.str(),
            "*C\t1\t6\n12C\t12\t1\t4\n\n*Zz\t2\t200\n31Zz\t31\t0.5\t1\n32Zz\t32\t0.5\t1\n\n");
}

TEST(PerioTab, AWrittenTableReadsBack) {
  const auto table = FilledTable();
  std::stringstream text;
  table->PrintOut(text, false);
  CPerioTab read;
  ASSERT_EQ(read.InitPerioTabStream(&text, true), CQTXError::QTX_OK);
  const Records expected = AllRecords(*table), records = AllRecords(read);
  // The 119 standard atoms and 2976 isotope symbols counted in the first test.
  ASSERT_EQ(records.size(), 3095u);
  for (std::size_t i = 0; i < records.size(); ++i) {
    ASSERT_EQ(records[i]->GetSym(), expected[i]->GetSym());
    ASSERT_EQ(records[i]->Valency(), expected[i]->Valency());
    ASSERT_EQ(records[i]->GetNumberOfIsotopes(), expected[i]->GetNumberOfIsotopes());
    ASSERT_EQ(records[i]->GetMonoMass(), expected[i]->GetMonoMass());
    // Masses come back exactly, but the average also depends on abundances that were rounded in
    // the text.
    ASSERT_NEAR(records[i]->GetAveMass(), expected[i]->GetAveMass(), 1e-11);
    // The flag comes from the second argument of the reader, which marks each record it creates.
    ASSERT_TRUE(records[i]->Get_IsModifiedAtom());
  }
}

TEST(PerioTab, ABlockReplacesTheIsotopesAndALineAddsToThem) {
  const auto table = FilledTable();
  table->SetValuesForAtom("C", {12.0}, {1.0}, 4);
  std::stringstream saved;
  table->PrintOut(saved, false);
  CPerioTab loaded = *FilledTable();
  loaded.InitPerioTabStream(&saved, false);
  // The saved block has 12C alone with the abundance 1, so it is complete and removes the 13C of
  // the loaded table.
  EXPECT_EQ(Record(loaded, "C").GetAveMass(), 12.0);
  // Without a header the line is added to what is there: 12 and 13 with equal weight average 12.5.
  std::istringstream line("13C 13.0 1 4");
  loaded.InitPerioTabStream(&line, false);
  EXPECT_EQ(Record(loaded, "C").GetAveMass(), 12.5);

  loaded = *FilledTable();
  std::istringstream partOfBlock("*C 1 6\n14C 14.003242 0.01 4");
  loaded.InitPerioTabStream(&partOfBlock, false);
  // The block sums to 0.01 and is only added, so the weights total 1.01 and 14C brings 14.003242 *
  // 0.01.
  EXPECT_NEAR(Record(loaded, "C").GetAveMass(), (12.0107359 + 0.14003242) / 1.01, 1e-6);
}

TEST(PerioTab, TheReaderSkipsMalformedLines) {
  CPerioTab table;
  std::ifstream missing("/no/such/file");
  EXPECT_EQ(table.InitPerioTabStream(&missing, false), CQTXError::PERIOTAB_NOTINIT);
  EXPECT_EQ(table.InitPerioTabStream(nullptr, false), CQTXError::PERIOTAB_NOTINIT);
  // The first three lines count, despite the carriage returns, the leading space and the extra
  // field. The others fail in turn by a leading tab, a comment sign, a missing field, a missing
  // symbol, two unusable masses and a negative abundance.
  std::istringstream text(
      "*C 2 6\r\n 12C 12.0 1 4\r\n13C 13.5 3 4 more\n"
      "\t9C 9 1 4\n # 9C 9 1 4\n9C 9 1\n9 9 1 4\n9C x 1 4\n9C nan 1 4\n9C 9 -1 4\n");
  ASSERT_EQ(table.InitPerioTabStream(&text, false), CQTXError::QTX_OK);
  std::vector<double> masses, abundances;
  unsigned int atomicNumber = 0, valency = 0;
  ASSERT_EQ(table.GetValuesForAtom("C", atomicNumber, masses, abundances, valency), 1);
  EXPECT_THAT(masses, ElementsAre(12.0, 13.5));
  EXPECT_THAT(abundances, ElementsAre(0.25, 0.75));
  EXPECT_EQ(atomicNumber, 6u);
  EXPECT_EQ(valency, 4u);
  EXPECT_EQ(AllRecords(table).size(), 1u);
}

}  // namespace
}  // namespace ZELM::QTX
