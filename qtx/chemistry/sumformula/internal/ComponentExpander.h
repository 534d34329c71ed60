#pragma once

#include <string>

#include "qtx/chemistry/sumformula/SymbolType.h"

namespace ZELM::SUMFORMULA {

// Replaces the user components and colon codes of a composition, also inside square groups, by the
// formulas that they stand for. What has no definition stays, and what a definition brings in is
// not expanded again.
class CComponentExpander {
 public:
  explicit CComponentExpander(Composition composition, UserDefinitions definitions = {})
      : m_definitions(std::move(definitions)), m_composition(std::move(composition)) {}

  bool ExpandAll();

  // The composition as a chemical formula, each entry in parentheses.
  std::string ToString() const;

 private:
  std::string Resolve(const std::string& name) const;
  std::string ExpandSquareGroup(const std::string& name) const;
  std::string LookUp(const std::string& key) const;
  static void MultiplyOut(Token& entry);

  UserDefinitions m_definitions;
  Composition m_composition;
};

}  // namespace ZELM::SUMFORMULA

namespace ZELM::QTX::internal {

// The composition that the expanded text stands for.
SUMFORMULA::Composition Expanded(SUMFORMULA::Composition composition,
                                 const SUMFORMULA::UserDefinitions& definitions);

}  // namespace ZELM::QTX::internal
