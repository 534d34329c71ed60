/*
 * Steps through the counts of building blocks by letting an odometer turn one wheel per block, and
 * copies the counts after each step into the compositions and rule data that callers read.
 */
#include "qtx/isotopes/internal/BuildingBlockCombination.h"

#include "qtx/chemistry/internal/CountedList.h"

namespace ZELM::QTX {

using namespace internal;

CBuildingBlockCombination::CBuildingBlockCombination(
    const std::vector<CBuildingBlockConstraint>& blocks) {
  for (const CBuildingBlockConstraint& block : blocks) {
    m_wheels.push_back(
        {block.GetMostProbMass(), block.Get_OccuranceMinimum(), block.Get_OccuranceMaximum()});
    AC& atoms = m_compositions.emplace_back().first;
    block.Get_Formula(atoms);
    RoundCounts(atoms);
  }
  // The pointers are taken only once all wheels are in place, as a growing vector would move them.
  for (Wheel& wheel : m_wheels) m_order.push_back(&wheel);
  // Has to precede Reset, which writes a count into the rule data of each block.
  CSumFormulaProperties().ChemicalRulesBBLCore(m_compositions, true, m_rules);
  Reset(0.0);
}

void CBuildingBlockCombination::Reset(double massLimit) {
  m_odometer = MassOdometer(m_order, massLimit);
  PassOnCounts();
}

bool CBuildingBlockCombination::Next() {
  const bool isNew = m_odometer.Next();
  PassOnCounts();
  return isNew;
}

void CBuildingBlockCombination::PassOnCounts() {
  for (std::size_t b = 0; b < m_wheels.size(); ++b) {
    m_compositions[b].second = m_rules[b].second = m_wheels[b].count;
  }
}

}  // namespace ZELM::QTX
