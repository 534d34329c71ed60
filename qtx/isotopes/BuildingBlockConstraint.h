#pragma once

#include <set>
#include <string>
#include <vector>

#include "qtx/chemistry/Composition.h"

namespace ZELM::QTX {

// A group of atoms that a formula search may use as a whole, such as an amino acid residue, with
// the fewest and the most times that it occurs. Entries without a record are left out.
class CBuildingBlockConstraint {
 public:
  CBuildingBlockConstraint(const AC& formula, std::string alias, unsigned int minimum,
                           unsigned int maximum);

  // Reads the symbols and masses from the records again.
  void Initialize();

  void Set_OccuranceMinimum(unsigned int blocks) { m_minimum = blocks; }
  unsigned int Get_OccuranceMinimum() const { return m_minimum; }
  void Set_OccuranceMaximum(unsigned int blocks) { m_maximum = blocks; }
  unsigned int Get_OccuranceMaximum() const { return m_maximum; }

  const std::string& Get_FormulaAlias() const { return m_alias; }
  void Get_Formula(AC& formula) const { formula = m_formula; }
  const std::vector<std::string>& Get_SymbolsRef() const { return m_symbols; }
  // Adds the symbols to the set.
  void Get_SetOfSymbols(std::set<std::string>& symbols) const {
    symbols.insert(m_symbols.begin(), m_symbols.end());
  }

  // The count and the record of the first entry with this symbol; 0 and null without one.
  double Get_NumberOfAtoms(const std::string& symbol) const { return Entry(symbol).second; }
  boost::shared_ptr<const CAtoms> Get_Atom(const std::string& symbol) const {
    return Entry(symbol).first;
  }

  // The mass of one block in Da, with the natural mixture and with the most abundant isotopes.
  double GetAverageMass() const { return m_averageMass; }
  double GetMostProbMass() const { return m_mostProbableMass; }

  static bool cmp_MassAsc(const CBuildingBlockConstraint& a, const CBuildingBlockConstraint& b) {
    return a.m_mostProbableMass < b.m_mostProbableMass;
  }
  static bool cmp_MassDesc(const CBuildingBlockConstraint& a, const CBuildingBlockConstraint& b) {
    return cmp_MassAsc(b, a);
  }

 private:
  AC::value_type Entry(const std::string& symbol) const;

  AC m_formula;
  std::string m_alias;
  unsigned int m_minimum;
  unsigned int m_maximum;
  std::vector<std::string> m_symbols;  // of each entry of the formula
  double m_averageMass = 0.0;
  double m_mostProbableMass = 0.0;
};

}  // namespace ZELM::QTX
