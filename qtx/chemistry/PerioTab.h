#pragma once

#include <boost/shared_ptr.hpp>
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

#include "qtx/chemistry/Atoms.h"

namespace ZELM::QTX {

// The periodic table: element records by their symbols. A table is filled once and then shared by
// everything that turns formulas into masses:
//
//   #include <boost/make_shared.hpp>
//
//   const auto table = boost::make_shared<CPerioTab>();
//   table->InitPerioTab();
//
// A copy shares its records with the source: what SetValuesForAtom changes in an element shows in
// both, while a new symbol shows only in the table that was given it. No record is ever removed. A
// table serves one thread at a time, as reading a formula may add a record to it.
//
// Operations return a code of CQTXError; a symbol that the table lacks is PERIOTAB_NOTINIT.
class CPerioTab {
 public:
  // An empty table. The number has no meaning.
  explicit CPerioTab(int) {}
  CPerioTab() = default;
  CPerioTab(const CPerioTab&) = default;
  CPerioTab& operator=(const CPerioTab&) = default;
  virtual ~CPerioTab() = default;

  // Adds the built-in elements, among them D and T and the labelled Ct, Nt and Ot (95 % of 13C, 15N
  // and 18O), and a record such as ^13C for each isotope. Elements that do not occur in nature have
  // equal shares of all their isotopes. Records that are there already stay.
  int InitPerioTab();

  // Reads a text as PrintOut writes it, and normalises all abundances. The isotopes of a block
  // whose abundances sum to 1 take the place of those that the table has; others are added to them,
  // or replace the one of their mass number. Records that are new are marked as modified or not.
  // Malformed lines are skipped; a stream that is missing or has failed changes nothing.
  int InitPerioTabStream(std::istream* stream, bool modified);

  // QTX_OK once the table has been filled in either way, PERIOTAB_NOTINIT before.
  int InitOk() const { return m_status; }
  int Get_Error() const { return m_status; }

  // The record of a symbol. GetAtom takes a symbol that the table lacks for the text of a
  // user-defined atom, and answers as AddUserDefinedAtom does.
  int GetAtom(const std::string& symbol, boost::shared_ptr<CAtoms>& atom);
  int GetAtomConst(const std::string& symbol, boost::shared_ptr<const CAtoms>& atom) const;

  // All records of an atomic number by their symbols; PERIOTAB_ATOMICNUMBER_MISSING without one.
  int Get_AtomsForAtomicNumber(unsigned int atomicNumber,
                               std::vector<boost::shared_ptr<CAtoms>>& atoms);
  int Get_AtomsForAtomicNumberConst(unsigned int atomicNumber,
                                    std::vector<boost::shared_ptr<const CAtoms>>& atoms) const;

  // The isotopes of a symbol: masses in Da, abundances as fractions.
  int GetValuesForAtom(const std::string& symbol, unsigned int& atomicNumber,
                       std::vector<double>& masses, std::vector<double>& abundances,
                       unsigned int& valency) const;
  int GetValuesForAtom(const std::string& symbol, std::vector<double>& masses,
                       std::vector<double>& abundances, unsigned int& valency) const;

  // Replaces the isotopes of a symbol, or adds a new one with this atomic number (0 without). The
  // abundances are scaled to a sum of 1. PERIOTAB_ARRAYSIZE for lists that are empty or of unequal
  // length, PERIOTAB_ATOM_INVALID_USERDEFINITION5 for values that are not finite,
  // PERIOTAB_ATOMSYMBOL_NOTWELLFORMED for a new symbol that CAtoms::IsWellFormedSymbol refuses.
  int SetValuesForAtom(const std::string& symbol, unsigned int atomicNumber,
                       const std::vector<double>& masses, const std::vector<double>& abundances,
                       unsigned int valency);
  int SetValuesForAtom(const std::string& symbol, const std::vector<double>& masses,
                       const std::vector<double>& abundances, unsigned int valency);

  // Adds the record unless its symbol is taken.
  void AddAtom(boost::shared_ptr<CAtoms> atom);

  // Builds and adds the record of a text such as C{13,100}, which is its symbol; see
  // CComponentDefinitionParser. PERIOTAB_PARSE for a text that defines nothing, else the code of
  // CAtoms::SetUserDefinition.
  virtual int AddUserDefinedAtom(const std::string& text, boost::shared_ptr<CAtoms>& atom);

  // Writes all records behind a header of comments, or the modified ones alone. A record is a line
  // with its symbol, number of isotopes and atomic number, and a line for each isotope with its
  // mass, abundance and valency:
  //
  //   *H   2              1
  //   1H   1.0078250321   0.999885   1
  //   2H   2.014101778    0.000115   1
  //
  // The stream keeps the precision of 14.
  void PrintOut(std::ostream& stream, bool onlyModified) const;

  // The smallest and the largest step between neighbouring isotopes in organic compounds, those of
  // nitrogen and hydrogen, in Da; 0 before the table is filled.
  double GetMinIsotopeMassDifference() const;
  double GetMaxIsotopeMassDifference() const;

 private:
  friend class CStoechiometry;

  void CheckAllAbundances();
  void AddSingleIsotopeAtoms();

  int m_status = CQTXError::PERIOTAB_NOTINIT;
  std::map<std::string, boost::shared_ptr<CAtoms>> m_AtomsMap;
};

}  // namespace ZELM::QTX
