/*
 * Derives from a formula the symbols and the two masses of one block. Entry looks up a symbol's
 * position and takes the formula entry there, so both lists have to run in parallel.
 */
#include "qtx/isotopes/BuildingBlockConstraint.h"

#include "qtx/chemistry/internal/CountedList.h"

namespace ZELM::QTX {

using namespace internal;

CBuildingBlockConstraint::CBuildingBlockConstraint(const AC& formula, std::string alias,
                                                   unsigned int minimum, unsigned int maximum)
    : m_formula(formula), m_alias(std::move(alias)), m_minimum(minimum), m_maximum(maximum) {
  // Initialize dereferences each record, so null ones have to go first.
  std::erase_if(m_formula, [](const auto& entry) { return !entry.first; });
  Initialize();
}

void CBuildingBlockConstraint::Initialize() {
  // A repeated call would otherwise append the symbols a second time.
  m_symbols.clear();
  for (const auto& [record, count] : m_formula) m_symbols.push_back(record->GetSym());
  m_averageMass = SumOverAtoms(m_formula, &CAtoms::GetAveMass);
  m_mostProbableMass = SumOverAtoms(m_formula, &CAtoms::GetMostProbMass);
}

AC::value_type CBuildingBlockConstraint::Entry(const std::string& symbol) const {
  const auto found = std::ranges::find(m_symbols, symbol);
  return found == m_symbols.end() ? AC::value_type() : m_formula[found - m_symbols.begin()];
}

}  // namespace ZELM::QTX
