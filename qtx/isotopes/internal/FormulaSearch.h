#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/isotopes/MassAnalyzerParameter.h"
#include "qtx/isotopes/internal/BuildingBlockCombination.h"
#include "qtx/isotopes/internal/LineList.h"
#include "qtx/isotopes/internal/MassOdometer.h"
#include "qtx/isotopes/internal/MassValueTable.h"

namespace ZELM::QTX::internal {

// Goes through the formulas that a parameter allows in a mass window, and hands on those that pass
// its rules.
class FormulaSearch {
 public:
  struct Target {
    double ionMass, neutralMass;
    double tolerance;  // in Da
    // The measured peak is taken to lie so far above the formula's mass, give or take the slack.
    double shift = 0.0, slack = 0.0;
  };

  struct Candidate {
    std::vector<unsigned int> atoms, blocks;
    double neutralMass = 0.0, dbe = 0.0;
    bool nitrogenRuleOK = false, evenElectron = false;
    LineList pattern;  // of a target with a shift
  };
  using Accept = std::function<void(const Candidate&)>;

  struct Tally {
    unsigned int checked = 0, hits = 0;
    bool stopped = false;  // by the host
  };

  // The elements are those of the atom constraints, and have positive masses. The value table is
  // the caller's; it is replaced by a larger one when a mass needs that.
  FormulaSearch(const CMassAnalyzerParameter& parameter,
                const std::vector<boost::shared_ptr<const CAtoms>>& elements,
                std::shared_ptr<const MassValueTable>& values);
  FormulaSearch(const FormulaSearch&) = delete;

  Tally Run(const Target& target, Accept accept);

 private:
  void OrderWheels();
  void LowResolution();
  void HighResolution();
  void SolveForCHNO(double massOfOthers);
  void FillUp(Wheel& wheel, double massOfOthers);
  void Check();
  bool ObeysRules();
  bool IsotopePatternCheck();
  bool Continues();

  const CMassAnalyzerParameter& m_parameter;
  std::shared_ptr<const MassValueTable>& m_values;
  IRequest* m_request = nullptr;

  CBuildingBlockCombination m_blocks;
  // One wheel for each atom constraint, and the orders in which they turn.
  std::vector<Wheel> m_atoms;
  std::vector<Wheel*> m_heaviestFirst;
  std::vector<Wheel*> m_chno;    // empty unless the value table can solve for them
  std::vector<Wheel*> m_others;  // the heaviest first

  // The same counts as the chemical rules take them.
  AC m_composition;

  Target m_target{};
  Accept m_accept;
  double m_massOfBlocks = 0.0;
  MassWindow m_window{};  // for the atoms beside the blocks
  Candidate m_candidate;
  Tally m_tally;
};

}  // namespace ZELM::QTX::internal
