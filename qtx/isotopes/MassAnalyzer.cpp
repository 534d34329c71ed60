/*
 * Finds the sum formulas whose mass fits a measured ion mass. SetParameter copies the settings,
 * links their elements to the periodic table and derives the neutral masses; CalculateFormula then
 * makes a result for each ion mass and fills them through one shared FormulaSearch. Both work on
 * m_parameter and pass the caller's error code on, so SetParameter has to come first. With the
 * isotope search, WalkPositions repeats the search of SearchMass position by position.
 */
#include "qtx/isotopes/MassAnalyzer.h"

#include <boost/make_shared.hpp>
#include <cstdint>

#include "qtx/isotopes/internal/FormulaSearch.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Parameter = CMassAnalyzerParameter;

boost::shared_ptr<CPerioTab> GivenOrFilled(boost::shared_ptr<CPerioTab> table) {
  if (table) return table;
  table = boost::make_shared<CPerioTab>();
  table->InitPerioTab();
  return table;
}

// The wider of the two tolerances, in Da.
double ToleranceAt(const Parameter& parameter, double neutralMass) {
  const double relative = MassTolerance::PPM(parameter.Get_TolerancePPM()).WidthAt(neutralMass);
  // std::max(a, NaN) gives a, so a relative width that is NaN would vanish behind the absolute
  // tolerance. Otherwise 0.002 Da and 5 ppm at 1000 Da give 0.005 Da.
  return std::isnan(relative) ? relative : std::max(parameter.Get_Tolerance(), relative);
}

// The mass has to put an end to a block that has no maximum.
bool IsSound(const CBuildingBlockConstraint& block) {
  const bool isLimited = block.Get_OccuranceMaximum() < std::numeric_limits<int>::max();
  return block.Get_OccuranceMinimum() <= block.Get_OccuranceMaximum() &&
         std::isfinite(block.GetMostProbMass()) && (block.GetMostProbMass() > 0.0 || isLimited);
}

// Calls searchAt(position) for the isotope positions below the formula's mass, then for those from
// 0 up. A side ends early after two positions without a formula. False when the host has stopped
// it.
template <class SearchAt>
bool WalkPositions(const Parameter& parameter, SearchAt searchAt) {
  // A distance of 8 covers -1 to -7 and then 0 to 7, a distance of 1 position 0 alone, and 0
  // nothing at all.
  const int distance = static_cast<int>(parameter.Get_IsotopePatternSearchDistance());
  for (const int direction : {-1, 1}) {
    unsigned int hitsBefore = 0;
    for (int away = direction < 0 ? 1 : 0; away < distance; ++away) {
      const FormulaSearch::Tally tally = searchAt(static_cast<double>(direction * away));
      if (tally.stopped) return false;
      // Empty positions 0 and 1 do not yet end the upper side, because away has to exceed 1:
      // position 2 still gets its try.
      const bool exhausted = away > 1 && tally.hits == 0 && hitsBefore == 0;
      if (exhausted && !parameter.Get_BruteForceIsotopePatternSearch()) break;
      hitsBefore = tally.hits;
    }
  }
  return true;
}

}  // namespace

CMassAnalyzer::CMassAnalyzer() : CMassAnalyzer(boost::shared_ptr<CPerioTab>()) {}

CMassAnalyzer::CMassAnalyzer(const boost::shared_ptr<CPerioTab>& table)
    : m_table(GivenOrFilled(table)),
      m_values(MassValueTable::Covering(MassValueTable::kSmallMass)) {}

CMassAnalyzer::CMassAnalyzer(std::istream& values) : CMassAnalyzer(values, nullptr) {}

CMassAnalyzer::CMassAnalyzer(std::istream& values, const boost::shared_ptr<CPerioTab>& table)
    : m_table(GivenOrFilled(table)), m_values(MassValueTable::Read(values)) {}

void CMassAnalyzer::WriteMvValues(std::ostream& stream) const { m_values->Write(stream); }

void CMassAnalyzer::SetParameter(const Parameter& parameter, CQTXError::ERRORCODES& error) {
  error = CQTXError::QTX_OK;
  m_parameter = parameter;
  // The parameter's constructors store a charge of 0 as it is; the setter raises it to 1 before
  // the neutral masses are derived from it.
  m_parameter.Set_NumCharges(parameter.Get_NumCharges());
  m_parameter.m_neutralMasses.clear();
  if (parameter.m_atoms.empty() && parameter.m_blocks.empty() &&
      parameter.Get_Method() == Parameter::LOW) {
    error = CQTXError::MASSANAL_LOW_REQUIRES_ATOM_CONSTRAINT;
    return;
  }
  m_parameter.InsertLinks(m_table, error);
  if (error != CQTXError::QTX_OK) return;
  // Comes before the check, so that with MASSANAL_PARAMETER there are masses and CalculateFormula
  // gets as far as Prepare. The check in turn needs the links, as it passes over elements without
  // a record.
  m_parameter.CalcNeutralMasses();
  if (!HasSoundConstraints()) error = CQTXError::MASSANAL_PARAMETER;
}

CMassAnalyzer::Elements CMassAnalyzer::ConstrainedElements() const {
  Elements elements;
  for (const CAtomConstraint& atom : m_parameter.m_atoms) elements.push_back(atom.Get_Atom());
  return elements;
}

bool CMassAnalyzer::HasSoundConstraints() const {
  const auto isWeightless = [](const auto& atom) {
    return atom && !(atom->GetMostProbMass() > 0.0);
  };
  return std::ranges::none_of(ConstrainedElements(), isWeightless) &&
         std::ranges::all_of(m_parameter.m_blocks, IsSound);
}

// Completes the constraints for the method HIGH, and finds what stands in the way of a search.
void CMassAnalyzer::Prepare(CQTXError::ERRORCODES& error) {
  if (error == CQTXError::QTX_OK && m_parameter.Get_Method() == Parameter::HIGH) {
    for (const char* symbol : {"C", "H", "N", "O"}) {
      // Keeps a second CalculateFormula from adding the element again, which InsertLinks would
      // refuse as a duplicate.
      if (m_parameter.Get_AtomConstraint(symbol) >= 0) continue;
      m_parameter.Add_AtomConstraint(CAtomConstraint(symbol));
    }
    m_parameter.InsertLinks(m_table, error);
  }
  if (!HasSoundConstraints()) error = CQTXError::MASSANAL_INTERNAL;
  if (error == CQTXError::QTX_OK && m_parameter.Get_Tolerance() == 0.0 &&
      m_parameter.Get_TolerancePPM() == 0.0) {
    error = CQTXError::MASSANAL_NOTOLERANCE_SET;
  }
}

void CMassAnalyzer::CalculateFormula(CQTXError::ERRORCODES& error) {
  m_results.clear();
  for (const double ionMass : m_parameter.Get_IonMasses()) {
    m_results.emplace_back(ionMass, m_parameter.Get_Polarity(), m_parameter.Get_NumCharges());
  }
  if (m_parameter.Get_NeutralMasses().empty()) return;
  Prepare(error);
  if (error != CQTXError::QTX_OK) return;

  // Header and search both need the constraints as Prepare leaves them, since it may have added
  // elements, and both get them in the same order.
  ResultBBAHeader();
  FormulaSearch search(m_parameter, ConstrainedElements(), m_values);
  for (CMassAnalyzerResult& result : m_results) {
    if (!SearchMass(search, result)) {
      error = CQTXError::QTX_USER_ABORT;
      return;
    }
  }
}

void CMassAnalyzer::ResultBBAHeader() {
  std::vector<BuildingBlockData> blocks;
  for (const CBuildingBlockConstraint& block : m_parameter.m_blocks) {
    blocks.push_back({block.Get_FormulaAlias(), block.Get_FormulaAlias(), {}});
    block.Get_Formula(blocks.back().composition);
  }
  const Elements elements = ConstrainedElements();
  for (CMassAnalyzerResult& result : m_results) result.Set_AtomsAndBB(blocks, elements);
}

// With the isotope search the measured peak may be any line of the pattern. The line at position k
// lies k steps above the formula's mass, each of them between the isotope step of nitrogen and that
// of hydrogen. False when the host has stopped the search.
bool CMassAnalyzer::SearchMass(FormulaSearch& search, CMassAnalyzerResult& result) const {
  constexpr std::uint64_t kSurplus = 4;  // times as many as are wanted gather between two cuts
  const double spread =
      m_table->GetMaxIsotopeMassDifference() - m_table->GetMinIsotopeMassDifference();
  // The middle between the two steps. With steps of 0.997 and 1.006 Da, spread is 0.009 and
  // spacing 1.0015; position 2 then lies 2.003 Da away, with a slack of 0.018.
  const double spacing = m_table->GetMinIsotopeMassDifference() + spread / 2.0;
  const double tolerance = ToleranceAt(m_parameter, result.Get_NeutralMass());
  const bool withIsotopes = m_parameter.Get_IsotopePatternSearch();

  const auto searchAt = [&](double position) {
    const double slack = std::abs(position) * spread;
    // The window is taken to reach tolerance + slack to either side, and the next one outwards
    // spread more. Once these half widths add up to the spacing, one formula may turn up at both
    // positions. With the numbers above, a tolerance of 0.5 Da gives 1.009 at position 0 and
    // overlaps; 0.01 Da gives 0.029 and does not.
    const bool windowsOverlap = withIsotopes && 2.0 * (tolerance + slack) + spread >= spacing;
    const FormulaSearch::Tally tally = search.Run(
        {result.Get_IonMass(), result.Get_NeutralMass(), tolerance, position * spacing, slack},
        [&](const FormulaSearch::Candidate& found) {
          result.Add_Formula(found.atoms, found.blocks, found.neutralMass, found.dbe,
                             found.nitrogenRuleOK, found.evenElectron, found.pattern.masses,
                             found.pattern.intensities);
          // Has to precede KeepBest, whose sorting may move the new formula away from the end,
          // where DropRepetition expects it.
          if (windowsOverlap) DropRepetition(result);
          // With 100 wanted, the 401st formula triggers the cut back to 100, which spares a sort
          // for each find. The 64-bit factor keeps the product from overflowing.
          if (result.m_formulas.size() > kSurplus * m_parameter.Get_MaximalCandidates())
            KeepBest(result);
        });
    result.Set_CheckedFormulas(tally.checked);
    return tally;
  };
  const bool complete =
      withIsotopes ? WalkPositions(m_parameter, searchAt) : !searchAt(0.0).stopped;
  KeepBest(result);
  return complete;
}

// If the last formula is there already, the one with the smaller error stays.
void CMassAnalyzer::DropRepetition(CMassAnalyzerResult& result) {
  std::vector<tagMassAnalyzerResult>& formulas = result.m_formulas;
  const tagMassAnalyzerResult& last = formulas.back();
  // The last formula matches itself, so there is a hit even without a repetition, and first may be
  // dereferenced.
  const auto first = std::ranges::find_if(formulas, [&](const tagMassAnalyzerResult& formula) {
    return formula.Get_NumberOfAtoms() == last.Get_NumberOfAtoms() &&
           formula.Get_NumberOfBuildingBlocks() == last.Get_NumberOfBuildingBlocks();
  });
  if (&*first == &last) return;
  if (tagMassAnalyzerResult::cmp_ErrorPPMAsc(last, *first)) *first = last;
  formulas.pop_back();
}

void CMassAnalyzer::KeepBest(CMassAnalyzerResult& result) const {
  // Sorting has to come first, as Resize is to cut off the largest errors. The minimum keeps it
  // from lengthening a short list.
  result.Sort(CMassAnalyzerResult::SORT_ERROR_PPM_ASC);
  result.Resize(std::min(result.Get_NumberOfFormulas(), m_parameter.Get_MaximalCandidates()));
}

void CMassAnalyzer::GetResult(CMassAnalyzerResult& result) const {
  // Without masses the caller's object stays as it was.
  if (!m_results.empty()) result = m_results.front();
}

}  // namespace ZELM::QTX
