/*
 * Expands user-defined names by rewriting text and parsing it again. Expanded hands the
 * composition to an expander, ExpandAll replaces each marked name by its formula and folds the
 * count into it, and ToString joins the entries for a last parse that merges equal names. Square
 * groups send their content through Expanded again, each round stripping one pair of brackets.
 */
#include "qtx/chemistry/sumformula/internal/ComponentExpander.h"

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/FormulaText.h"
#include "qtx/chemistry/sumformula/internal/FormulaGrammar.h"

namespace ZELM::SUMFORMULA {
namespace {

using namespace QTX::internal;

bool IsUserComponent(const std::string& name) {
  return name.starts_with('_') && name.ends_with(';');
}
// The exact length matters: a code with a label, such as :G<a>, is not matched and stays as it is.
bool IsColonCode(const std::string& name) { return name.size() == 2 && name[0] == ':'; }
bool IsSquareGroup(const std::string& name) { return name.starts_with('['); }

bool SquaresBalance(const std::string& name) {
  int depth = 0;
  for (const char c : name) {
    depth += (c == '[') - (c == ']');
    // Depth below zero means a closing bracket came first, as in ][, which the final sum alone
    // would miss.
    if (depth < 0) return false;
  }
  return depth == 0;
}

std::string Inner(const std::string& name) { return name.substr(1, name.size() - 2); }

}  // namespace

bool CComponentExpander::ExpandAll() {
  for (Token& entry : m_composition) {
    std::string& name = entry.first;
    if (!IsUserComponent(name) && !IsColonCode(name) && !IsSquareGroup(name)) continue;
    name = Resolve(name);
    MultiplyOut(entry);
  }
  return true;
}

std::string CComponentExpander::ToString() const {
  std::string text;
  // The parentheses make the count apply to the whole formula, not just to its last symbol.
  for (const auto& [name, count] : m_composition) text += '(' + name + ')' + FormatCount(count);
  return text;
}

std::string CComponentExpander::Resolve(const std::string& name) const {
  if (!SquaresBalance(name)) return name;
  if (IsSquareGroup(name)) {
    const std::size_t end = name.find(']') + 1;  // a label may follow
    // The expanded content is itself looked up as a key, so a definition may also replace a whole
    // group.
    return '[' + LookUp(ExpandSquareGroup(name.substr(0, end))) + ']' + name.substr(end);
  }
  const std::string key = IsUserComponent(name) ? Inner(name) : name.substr(1);
  const std::string formula = LookUp(key);
  // Without a definition the full name must stay: the bare key of an undefined :C would be read as
  // carbon.
  return formula == key ? name : formula;
}

std::string CComponentExpander::ExpandSquareGroup(const std::string& name) const {
  std::string text;
  for (const auto& [symbol, count] :
       Expanded(ParseComposition(Inner(name), CHEMICAL_FORMULA), m_definitions)) {
    text += symbol + ' ' + FormatCount(count);
  }
  return text;
}

std::string CComponentExpander::LookUp(const std::string& key) const {
  const auto definition = FindEntry(m_definitions, key);
  return definition == m_definitions.end() ? key : definition->second;
}

void CComponentExpander::MultiplyOut(Token& entry) {
  if (entry.second == 1.0) return;
  std::string text;
  for (const auto& [name, count] : ParseComposition(entry.first, CHEMICAL_FORMULA)) {
    // C2H3NO with count 2 becomes C4H6N2O2 with count 1.
    text += name + FormatCount(count * entry.second);
  }
  entry = {text, 1.0};
}

}  // namespace ZELM::SUMFORMULA

namespace ZELM::QTX::internal {

using namespace SUMFORMULA;

Composition Expanded(Composition composition, const UserDefinitions& definitions) {
  CComponentExpander expander(std::move(composition), definitions);
  expander.ExpandAll();
  return ParseComposition(expander.ToString(), CHEMICAL_FORMULA);
}

}  // namespace ZELM::QTX::internal
