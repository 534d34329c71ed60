#pragma once

#include <utility>
#include <vector>

#include "qtx/chemistry/SumFormulaProperties.h"
#include "qtx/isotopes/BuildingBlockConstraint.h"
#include "qtx/isotopes/internal/MassOdometer.h"

namespace ZELM::QTX {

// How often each building block occurs in the formula that a search is at.
class CBuildingBlockCombination {
 public:
  explicit CBuildingBlockCombination(const std::vector<CBuildingBlockConstraint>& blocks);
  CBuildingBlockCombination(const CBuildingBlockCombination&) = delete;

  // Starts with every block at its minimum. Next goes through the other combinations that weigh no
  // more than the limit, in Da, and is false after the last.
  void Reset(double massLimit);
  bool Next();

  std::size_t Get_NumberOfBlocks() const { return m_wheels.size(); }
  const std::vector<internal::Wheel>& Counts() const { return m_wheels; }
  // Of all blocks together, in Da.
  double GetMostProbMass() const { return m_odometer.Mass(); }

  // Each block in whole atoms, and as the chemical rules take it, with its count.
  const BBL& Compositions() const { return m_compositions; }
  const std::vector<std::pair<ChemicalRulesData, double>>& Rules() const { return m_rules; }

 private:
  void PassOnCounts();

  std::vector<internal::Wheel> m_wheels;
  std::vector<internal::Wheel*> m_order;
  internal::MassOdometer m_odometer{{}, 0.0};
  BBL m_compositions;
  std::vector<std::pair<ChemicalRulesData, double>> m_rules;
};

}  // namespace ZELM::QTX
