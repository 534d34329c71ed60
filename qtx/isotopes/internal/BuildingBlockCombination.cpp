#include "qtx/isotopes/internal/BuildingBlockCombination.h"

#include <iostream>

#include "qtx/chemistry/internal/CountedList.h"

namespace ZELM::QTX {

using namespace internal;

CBuildingBlockCombination::CBuildingBlockCombination(
    const std::vector<CBuildingBlockConstraint>& blocks)
    : m_blocks(blocks) {
  for (const CBuildingBlockConstraint& block : blocks) {
    m_wheels.push_back(
        {block.GetMostProbMass(), block.Get_OccuranceMinimum(), block.Get_OccuranceMaximum()});
    AC& atoms = m_compositions.emplace_back().first;
    block.Get_Formula(atoms);
    RoundCounts(atoms);
  }
  for (Wheel& wheel : m_wheels) m_order.push_back(&wheel);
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

void CBuildingBlockCombination::PrintCounts() const {
  for (const Wheel& wheel : m_wheels) std::cout << wheel.count << ' ';
  std::cout << '\n';
}

double CBuildingBlockCombination::GetAverageMass() const {
  double mass = 0.0;
  for (std::size_t b = 0; b < m_wheels.size(); ++b) {
    mass += m_wheels[b].count * m_blocks[b].GetAverageMass();
  }
  return mass;
}

double CBuildingBlockCombination::Get_NumberOfAtoms(const std::string& symbol) const {
  double atoms = 0.0;
  for (std::size_t b = 0; b < m_wheels.size(); ++b) {
    atoms += m_wheels[b].count * m_blocks[b].Get_NumberOfAtoms(symbol);
  }
  return atoms;
}

boost::shared_ptr<const CAtoms> CBuildingBlockCombination::Get_Atom(
    const std::string& symbol) const {
  for (const CBuildingBlockConstraint& block : m_blocks) {
    if (auto atom = block.Get_Atom(symbol)) return atom;
  }
  return nullptr;
}

}  // namespace ZELM::QTX
