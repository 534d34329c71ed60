/*
 * Holds a formula as canonical text, element entries and the entries from before expansion. The
 * text constructors parse, set the elements and then expand definitions, while the list
 * constructors take their entries directly. SetElements keeps text and elements in step, which
 * matters because equality compares the text. Sums and differences are built in a copy of the
 * element entries that then replaces both compositions.
 */
#include "qtx/chemistry/sumformula/SumFormula.h"

#include <ostream>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/chemistry/sumformula/internal/ComponentExpander.h"
#include "qtx/chemistry/sumformula/internal/FormulaGrammar.h"

namespace ZELM::SUMFORMULA {
namespace {

using namespace QTX::internal;

template <class Count>
Composition Paired(const std::vector<std::string>& names, const std::vector<Count>& counts) {
  Composition composition;
  for (std::size_t i = 0; i < std::min(names.size(), counts.size()); ++i) {
    composition.emplace_back(names[i], counts[i]);
  }
  return composition;
}

// Looks for the marks of _Glu; and :G, so that a plain chemical formula is spared the expansion
// and its second parse.
bool NamesComponents(const std::string& text) {
  const auto has = [&](char c) { return text.find(c) != text.npos; };
  return (has('_') && has(';')) || has(':');
}

Composition WithoutZeros(Composition composition) {
  std::erase_if(composition, [](const Token& entry) { return entry.second == 0.0; });
  return composition;
}

}  // namespace

CSumFormula::CSumFormula(const std::string& formula, SYMBOLTYPE type)
    : CSumFormula(formula, {}, type) {}

CSumFormula::CSumFormula(const std::string& formula, const UserDefinitions& definitions,
                         SYMBOLTYPE type)
    : m_ComponentComposition(ParseComposition(formula, type)) {
  SetElements(m_ComponentComposition);
  // NamesComponents reads the text that SetElements has just written, so the call above must come
  // first.
  if (!definitions.empty() && (type != CHEMICAL_FORMULA || NamesComponents(m_strFormula))) {
    SetElements(Expanded(m_ElementComposition, definitions));
  }
}

CSumFormula::CSumFormula(const Composition& composition, const UserDefinitions&, SYMBOLTYPE) {
  // m_ComponentComposition stays empty here and in the two constructors below.
  SetElements(composition);
}

CSumFormula::CSumFormula(const std::vector<std::string>& names,
                         const std::vector<unsigned int>& counts, const UserDefinitions&,
                         SYMBOLTYPE) {
  SetElements(Paired(names, counts));
}

CSumFormula::CSumFormula(const std::vector<std::string>& names, const std::vector<double>& counts,
                         const UserDefinitions&, SYMBOLTYPE) {
  SetElements(Paired(names, counts));
}

void CSumFormula::SetElements(Composition elements) {
  // The text is made before the move, after which the content of elements can no longer be relied
  // on.
  m_strFormula = FormatComposition(elements);
  m_ElementComposition = std::move(elements);
}

double CSumFormula::GetCount(const std::string& name) const {
  return CountOf(m_ElementComposition, name);
}

double CSumFormula::GetRatio(const std::string& a, const std::string& b) const {
  const double divisor = GetCount(b);
  return divisor == 0.0 ? 0.0 : GetCount(a) / divisor;
}

double CSumFormula::GetTotalCount() const {
  double total = 0.0;
  for (const Token& entry : m_ElementComposition) total += entry.second;
  return total;
}

bool CSumFormula::Contains(const CSumFormula& other) const {
  Composition excess = other.m_ElementComposition;
  // Own counts enter as negatives, so after merging a positive sum marks a name of which the other
  // formula has more. For H2O in C2H6O the sums are C -2, H -4 and O 0, so it is contained.
  for (const auto& [name, count] : m_ElementComposition) excess.emplace_back(name, -count);
  MergeByKey(excess);
  return std::ranges::none_of(excess, [](const Token& entry) { return entry.second > 0.0; });
}

CSumFormula& CSumFormula::operator+=(const CSumFormula& other) {
  Composition sum = m_ElementComposition;
  sum.insert(sum.end(), other.m_ElementComposition.begin(), other.m_ElementComposition.end());
  MergeByKey(sum);
  m_ComponentComposition = sum;
  SetElements(std::move(sum));
  return *this;
}

CSumFormula& CSumFormula::operator-=(const CSumFormula& other) {
  if (other.GetNumberOfEntries() > GetNumberOfEntries()) return *this;
  // The work is done on a copy, so a return halfway leaves this formula as it was. C2H6O minus H2O
  // gives H 6 - 2 = 4 and O 1 - 1 = 0.
  Composition rest = m_ElementComposition;
  for (const auto& [name, count] : other.m_ElementComposition) {
    for (Token& entry : rest) {
      if (entry.first != name) continue;
      if (count > entry.second) return *this;
      entry.second -= count;
    }
  }
  m_ComponentComposition = rest;
  SetElements(std::move(rest));
  return *this;
}

CSumFormula& CSumFormula::operator*=(double factor) {
  MultiplyCounts(m_ComponentComposition, factor);
  MultiplyCounts(m_ElementComposition, factor);
  // Equality compares this text, so it must follow the new counts.
  m_strFormula = FormatComposition(m_ElementComposition);
  return *this;
}

bool CSumFormula::operator<(const CSumFormula& other) const {
  // Compares entry by entry, the name before the count: C2H6O precedes H2O because C sorts before
  // H, and H2 precedes H2O because it is a prefix.
  return WithoutZeros(m_ElementComposition) < WithoutZeros(other.m_ElementComposition);
}

std::ostream& operator<<(std::ostream& stream, const CSumFormula& formula) {
  return stream << formula.GetFormulaString();
}

std::ostream& operator<<(std::ostream& stream, const Token& entry) {
  return stream << entry.first << ' ' << FormatCount(entry.second) << ' ';
}

}  // namespace ZELM::SUMFORMULA
