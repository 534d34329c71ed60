#pragma once

#include <cstddef>
#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/chemistry/sumformula/SymbolType.h"

namespace ZELM::SUMFORMULA {

// A sum formula as a value: names with counts. It knows no periodic table, so every name is as good
// as any other; CSumFormulaConversion turns names into elements.
//
//   CSumFormula("Fe2(SO4)3").GetFormulaString()                          "Fe 2 O 12 S 3 "
//   CSumFormula("GG", {{"G", "C2H3NO"}}, SINGLE_LETTER_CODE) + water     "C 4 H 8 N 2 O 3 "
//
// A symbol is a capital with at most one small letter. A mass number (^13C) or one of the markers
// * # ' ` @ may stand before it, a label (O<glu>) or an abundance (C{13,100}) behind it. Counts may
// have decimals; blanks mean nothing. Reading never fails: whatever else the text holds, such as a
// charge or a leading number, is skipped, and brackets that do not pair give an empty formula.
class CSumFormula {
 public:
  CSumFormula() = default;
  explicit CSumFormula(const std::string& formula, SYMBOLTYPE type = CHEMICAL_FORMULA);
  CSumFormula(const std::string& formula, const UserDefinitions& definitions, SYMBOLTYPE type);

  // These take their entries as they are: equal names stay apart, and no definition is applied.
  // Names without a count are left out.
  CSumFormula(const Composition& composition, const UserDefinitions&, SYMBOLTYPE);
  CSumFormula(const std::vector<std::string>& names, const std::vector<unsigned int>& counts,
              const UserDefinitions&, SYMBOLTYPE);
  CSumFormula(const std::vector<std::string>& names, const std::vector<double>& counts,
              const UserDefinitions&, SYMBOLTYPE);

  // The canonical text: C, H, then the other names in byte order, with a blank behind every name
  // and every count. Counts have six significant digits.
  const std::string& GetFormulaString() const { return m_strFormula; }
  // The entries in that order.
  const Composition& GetElementComposition() const { return m_ElementComposition; }
  // The entries of the text before definitions were applied, in byte order.
  const Composition& GetComponentComposition() const { return m_ComponentComposition; }

  double GetCount(const std::string& name) const;
  // The count of a over that of b; 0 without b.
  double GetRatio(const std::string& a, const std::string& b) const;
  double GetTotalCount() const;
  std::size_t GetNumberOfEntries() const { return m_ElementComposition.size(); }

  // Whether no count of the other formula exceeds that of this one.
  bool Contains(const CSumFormula& other) const;
  bool IsContainedIn(const CSumFormula& other) const { return other.Contains(*this); }

  CSumFormula& operator+=(const CSumFormula& other);
  // Ignores names that this formula lacks, and keeps entries that reach 0. Nothing changes when the
  // other formula has more entries or a count would become negative.
  CSumFormula& operator-=(const CSumFormula& other);
  CSumFormula& operator*=(double factor);

  // Formulas are equal when their canonical texts are. They are ordered by their entries, those of
  // count 0 aside.
  bool operator==(const CSumFormula& other) const { return m_strFormula == other.m_strFormula; }
  bool operator<(const CSumFormula& other) const;
  bool operator>(const CSumFormula& other) const { return other < *this; }
  bool operator<=(const CSumFormula& other) const { return !(other < *this); }
  bool operator>=(const CSumFormula& other) const { return !(*this < other); }

 private:
  void SetElements(Composition elements);

  std::string m_strFormula;
  Composition m_ElementComposition;
  Composition m_ComponentComposition;
};

inline CSumFormula operator+(CSumFormula a, const CSumFormula& b) { return a += b; }
inline CSumFormula operator-(CSumFormula a, const CSumFormula& b) { return a -= b; }
inline CSumFormula operator*(CSumFormula formula, double factor) { return formula *= factor; }
inline CSumFormula operator*(double factor, CSumFormula formula) { return formula *= factor; }

std::ostream& operator<<(std::ostream& stream, const CSumFormula& formula);
// The name and the count, each with a blank behind it.
std::ostream& operator<<(std::ostream& stream, const Token& entry);

}  // namespace ZELM::SUMFORMULA
