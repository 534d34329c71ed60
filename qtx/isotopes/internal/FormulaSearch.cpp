#include "qtx/isotopes/internal/FormulaSearch.h"

#include <array>

#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/isotopes/internal/IsoDist.h"

// Going through the counts of all elements would take far too long. So the last counts follow from
// the mass that the others leave open:
//
//   - LowResolution goes through the counts of all elements but the lightest, and divides what is
//     left by its mass.
//   - HighResolution goes through those of the rare elements. A table then gives carbon, hydrogen,
//     nitrogen and oxygen at once, but only for their natural masses and up to 2000 Da.
//
// For each combination of building blocks the search begins anew, in a window without their mass.

namespace ZELM::QTX::internal {
namespace {

using Parameter = CMassAnalyzerParameter;

enum CHNO { kCarbon, kHydrogen, kNitrogen, kOxygen };

constexpr unsigned int kChecksBetweenRequests = 50;
// On the scale of the table, where a chain of CH2 weighs 1 / 700 more than its nominal mass. Small
// molecules exceed this share, but not by a whole unit.
constexpr double kLargestDefectShare = 1.0 / 600.0;

// NaN, the ratio of two elements that are both missing, passes.
bool RatioPasses(double ratio, double minimum, double maximum) {
  return !(ratio < minimum) && !(ratio > maximum);
}

bool DbePasses(const Parameter& parameter, double dbe, double neutralMass) {
  // A chain of C2H2 units has one for each of them; condensed aromatics have more.
  constexpr double kFewest = -2.0, kMassOfEquivalent = 26.0, kSpare = 1.5;
  switch (parameter.Get_ValencyMode()) {
    case Parameter::OFF:
      return true;
    case Parameter::AUTOMATIC:
      return kFewest <= dbe && dbe <= neutralMass / kMassOfEquivalent + kSpare;
    default:
      return parameter.Get_DbeMin() <= dbe && dbe <= parameter.Get_DbeMax();
  }
}

void CopyCounts(const std::vector<Wheel>& wheels, std::vector<unsigned int>& counts) {
  counts.resize(wheels.size());
  std::ranges::transform(wheels, counts.begin(), &Wheel::count);
}

}  // namespace

FormulaSearch::FormulaSearch(const Parameter& parameter,
                             const std::vector<boost::shared_ptr<const CAtoms>>& elements,
                             std::shared_ptr<const MassValueTable>& values)
    : m_parameter(parameter), m_values(values), m_blocks(parameter.Get_BuildingBlockConstraints()) {
  parameter.Get_IRequest(&m_request);
  for (std::size_t i = 0; i < elements.size(); ++i) {
    const CAtomConstraint& atom = (*parameter.Get_AtomConstraints())[i];
    m_atoms.push_back(
        {elements[i]->GetMostProbMass(), atom.Get_AbsoluteMinimum(), atom.Get_AbsoluteMaximum()});
    m_composition.emplace_back(elements[i], 0.0);
  }
  OrderWheels();
}

void FormulaSearch::OrderWheels() {
  for (Wheel& atom : m_atoms) m_heaviestFirst.push_back(&atom);
  std::ranges::stable_sort(m_heaviestFirst, std::greater(), &Wheel::mass);
  if (m_parameter.Get_Method() != Parameter::HIGH) return;

  m_others = m_heaviestFirst;
  for (const char* symbol : {"C", "H", "N", "O"}) {
    m_chno.push_back(&m_atoms[m_parameter.Get_AtomConstraint(symbol)]);
    std::erase(m_others, m_chno.back());
  }
  if (!MassValueTable::RestsOn(m_chno[kCarbon]->mass, m_chno[kHydrogen]->mass,
                               m_chno[kNitrogen]->mass, m_chno[kOxygen]->mass)) {
    m_chno.clear();
  }
}

FormulaSearch::Tally FormulaSearch::Run(const Target& target, Accept accept) {
  m_target = target;
  m_accept = std::move(accept);
  m_tally = {};
  const double centre = target.neutralMass - target.shift;
  const double halfWidth = target.tolerance + target.slack;
  if (!std::isfinite(centre + halfWidth) || halfWidth < 0.0) return m_tally;

  m_blocks.Reset(centre + halfWidth);
  do {
    m_massOfBlocks = m_blocks.GetMostProbMass();
    m_window = {centre - m_massOfBlocks - halfWidth, centre - m_massOfBlocks + halfWidth};
    if (m_window.high < 0.0) continue;
    if (!m_chno.empty() && m_window.high <= MassValueTable::kLargeMass) {
      HighResolution();
    } else {
      LowResolution();
    }
  } while (Continues() && m_blocks.Next());
  return m_tally;
}

// Turns all wheels but that of the lightest element, whose count follows from the mass.
void FormulaSearch::LowResolution() {
  if (m_atoms.empty()) return Check();
  const std::span heavier(m_heaviestFirst.begin(), m_heaviestFirst.end() - 1);
  MassOdometer odometer(heavier, m_window.high);
  do {
    FillUp(*m_heaviestFirst.back(), odometer.Mass());
  } while (Continues() && odometer.Next());
}

// Checks the counts of one element that bring the mass into the window.
void FormulaSearch::FillUp(Wheel& wheel, double massOfOthers) {
  constexpr double kRounding = 1e-9;
  const double fewest = std::ceil((m_window.low - massOfOthers) / wheel.mass - kRounding);
  const double most = std::min<double>((m_window.high - massOfOthers) / wheel.mass + kRounding,
                                       std::max(wheel.minimum, wheel.maximum));
  for (double count = std::max<double>(fewest, wheel.minimum); count <= most && !m_tally.stopped;
       ++count) {
    wheel.count = static_cast<unsigned int>(count);
    Check();
  }
}

void FormulaSearch::HighResolution() {
  if (std::ranges::any_of(m_atoms, [](const Wheel& atom) { return atom.minimum > atom.maximum; })) {
    return;
  }
  if (m_values->Mass() == 0.0 || m_values->Mass() < m_window.high) {
    m_values = MassValueTable::Covering(m_window.high);
  }
  MassOdometer odometer(m_others, m_window.high);
  do {
    SolveForCHNO(odometer.Mass());
  } while (Continues() && odometer.Next());
}

void FormulaSearch::SolveForCHNO(double massOfOthers) {
  const auto takeCounts = [&](std::array<int, 4> counts) {
    for (const CHNO element : {kCarbon, kHydrogen, kNitrogen, kOxygen}) {
      m_chno[element]->count = counts[element];
    }
    return std::ranges::all_of(m_chno, [](const Wheel* atom) { return atom->Allows(atom->count); });
  };
  // Beside building blocks there may be hydrogen alone, whose defect is too large for the table.
  const bool hasBlocks = m_blocks.Get_NumberOfBlocks() > 0;
  if (hasBlocks && takeCounts({0, SaturatingCast<int>(m_chno[kHydrogen]->minimum), 0, 0})) {
    FillUp(*m_chno[kHydrogen], massOfOthers);
  }
  if (massOfOthers > m_window.high) return;
  m_values->ForEachIn({m_window.low - massOfOthers, m_window.high - massOfOthers},
                      m_window.high * kLargestDefectShare, [&](const MassValueTable::Atoms& atoms) {
                        const auto [c, h, n, o] = atoms;
                        if (m_tally.stopped || (hasBlocks && c + n + o == 0)) return;
                        if (takeCounts({c, h, n, o})) Check();
                      });
}

void FormulaSearch::Check() {
  if (++m_tally.checked % kChecksBetweenRequests == 0 && !Continues()) return;
  double mass = 0.0;
  for (const Wheel& atom : m_atoms) mass += atom.count * atom.mass;
  if (!m_window.Contains(mass) || !ObeysRules()) return;
  m_candidate.pattern = {};
  if (m_target.shift != 0.0 && !IsotopePatternCheck()) return;

  ++m_tally.hits;
  m_candidate.neutralMass = m_massOfBlocks + mass;
  CopyCounts(m_atoms, m_candidate.atoms);
  CopyCounts(m_blocks.Counts(), m_candidate.blocks);
  m_accept(m_candidate);
}

bool FormulaSearch::ObeysRules() {
  for (std::size_t i = 0; i < m_atoms.size(); ++i) m_composition[i].second = m_atoms[i].count;
  const Parameter& p = m_parameter;
  double hc, cn, co;
  CSumFormulaProperties().ChemicalRules(m_composition, m_blocks.Rules(), p.Get_NumCharges(), true,
                                        hc, cn, co, m_candidate.nitrogenRuleOK,
                                        m_candidate.evenElectron, m_candidate.dbe);
  return DbePasses(p, m_candidate.dbe, m_target.neutralMass) &&
         RatioPasses(hc, p.Get_MinimalRatioHC(), p.Get_MaximalRatioHC()) &&
         RatioPasses(cn, p.Get_MinimalRatioCN(), p.Get_MaximalRatioCN()) &&
         RatioPasses(co, p.Get_MinimalRatioCO(), p.Get_MaximalRatioCO()) &&
         (m_candidate.nitrogenRuleOK || !p.Get_CheckNitrogenRule()) &&
         p.Get_ElectronConfiguration() !=
             (m_candidate.evenElectron ? Parameter::ODD : Parameter::EVEN);
}

// Whether the measured peak is a strong line of the candidate's pattern.
bool FormulaSearch::IsotopePatternCheck() {
  constexpr double kWeakestLine = 0.01, kStrongLine = 0.8;
  BBL parts = m_blocks.Compositions();
  parts.emplace_back(m_composition, 1.0);
  AC molecule;
  CSumFormulaConversion().BBLToAC(molecule, parts);
  CIsoDist distribution(&molecule, SaturatingCast<int>(double(m_parameter.Get_Polarity()) *
                                                       m_parameter.Get_NumCharges()));
  if (distribution.Calculate(kWeakestLine) != CQTXError::QTX_OK) return false;

  const LineList& lines = m_candidate.pattern = distribution.Lines();
  const double weakest = m_parameter.Get_BruteForceIsotopePatternSearch() ? 0.0 : kStrongLine;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const bool isNear = std::abs(lines.masses[i] - m_target.ionMass) < m_target.tolerance;
    if (isNear && lines.intensities[i] > weakest) return true;
  }
  return false;
}

bool FormulaSearch::Continues() {
  if (!m_tally.stopped && m_request != nullptr) m_tally.stopped = !m_request->ContinueCalculation();
  return !m_tally.stopped;
}

}  // namespace ZELM::QTX::internal
