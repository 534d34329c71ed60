/*
 * Keeps the candidate formulas for one measured m/z and gives them out as texts, compositions,
 * errors and sorted lists. A candidate holds bare counts, which are read by position against the
 * block and element lists that the result stores once, so those lists have to match the search
 * that made the counts. Add_Formula works out the m/z of a candidate and has CalcError compare it
 * with the measured one. The two error switches run CalcError again over the stored candidates,
 * which is why a candidate keeps its pattern.
 */
#include "qtx/isotopes/MassAnalyzerResult.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/internal/IonMass.h"
#include "qtx/foundation/internal/MassTolerance.h"

namespace ZELM::QTX {

using namespace internal;
using Formula = tagMassAnalyzerResult;

Formula::tagMassAnalyzerResult(const Counts& atoms, const Counts& blocks, const double& ionMass,
                               const double& neutralMass, const double& errorDa,
                               const double& errorPPM, const double& dbe, bool nitrogenRuleOK,
                               bool evenElectron)
    : m_atoms(atoms),
      m_blocks(blocks),
      m_ionMass(ionMass),
      m_neutralMass(neutralMass),
      m_errorDa(errorDa),
      m_errorPPM(errorPPM),
      m_dbe(dbe),
      m_nitrogenRuleOK(nitrogenRuleOK),
      m_evenElectron(evenElectron) {}

bool Formula::cmp_MassAsc(const Formula& a, const Formula& b) { return a.m_ionMass < b.m_ionMass; }
// The descending orders swap the arguments instead of negating the result, so two equal values
// still compare as false both ways, as a sort requires.
bool Formula::cmp_MassDesc(const Formula& a, const Formula& b) { return cmp_MassAsc(b, a); }
bool Formula::cmp_ErrorDaAsc(const Formula& a, const Formula& b) {
  return a.m_errorDa < b.m_errorDa;
}
bool Formula::cmp_ErrorDaDesc(const Formula& a, const Formula& b) { return cmp_ErrorDaAsc(b, a); }
bool Formula::cmp_ErrorPPMAsc(const Formula& a, const Formula& b) {
  return a.m_errorPPM < b.m_errorPPM;
}
bool Formula::cmp_ErrorPPMDesc(const Formula& a, const Formula& b) { return cmp_ErrorPPMAsc(b, a); }
bool Formula::cmp_DbeAsc(const Formula& a, const Formula& b) { return a.m_dbe < b.m_dbe; }
bool Formula::cmp_DbeDesc(const Formula& a, const Formula& b) { return cmp_DbeAsc(b, a); }

// A charge count of 0 becomes 1, so the mass conversions and the factor in CalcError work with at
// least one charge.
CMassAnalyzerResult::CMassAnalyzerResult(const double& ionMass, const int& polarity,
                                         const unsigned int& charges)
    : m_polarity(polarity), m_charges(std::max(charges, 1u)), m_ionMass(ionMass) {}

double CMassAnalyzerResult::Get_NeutralMass() const {
  return NeutralMass(m_ionMass, m_polarity, m_charges);
}

void CMassAnalyzerResult::Get_AtomsAndBB(
    std::vector<BuildingBlockData>& blocks,
    std::vector<boost::shared_ptr<const CAtoms>>& elements) const {
  blocks = m_blocks;
  elements = m_elements;
}

void CMassAnalyzerResult::Set_AtomsAndBB(
    const std::vector<BuildingBlockData>& blocks,
    const std::vector<boost::shared_ptr<const CAtoms>>& elements) {
  m_blocks = blocks;
  m_elements = elements;
}

std::string CMassAnalyzerResult::Get_FormulaString(unsigned int index, bool blocksFirst) const {
  std::string text;
  if (index >= m_formulas.size()) return text;
  CSumFormulaConversion().GetFormulaForAtomAndBBData(
      m_blocks, m_elements, m_formulas[index].Get_NumberOfAtoms(),
      m_formulas[index].Get_NumberOfBuildingBlocks(), text, blocksFirst);
  return text;
}

void CMassAnalyzerResult::Get_FormulaAC(unsigned int index, AC& composition) const {
  if (index >= m_formulas.size()) return;
  CSumFormulaConversion().AtomAndBBDataToAC(
      m_blocks, m_elements, m_formulas[index].Get_NumberOfAtoms(),
      m_formulas[index].Get_NumberOfBuildingBlocks(), composition);
}

void CMassAnalyzerResult::Get_FormulaAC(std::vector<AC>& compositions) const {
  compositions.resize(m_formulas.size());
  for (unsigned int i = 0; i < m_formulas.size(); ++i) Get_FormulaAC(i, compositions[i]);
}

void CMassAnalyzerResult::Sort(SORTCRITERIA order) {
  // Indexed by the value of SORTCRITERIA, so both lists must keep the same order:
  // SORT_ERROR_DA_DESC is 3 and picks cmp_ErrorDaDesc.
  static constexpr Formula::Order* kOrders[] = {Formula::cmp_MassAsc,     Formula::cmp_MassDesc,
                                                Formula::cmp_ErrorDaAsc,  Formula::cmp_ErrorDaDesc,
                                                Formula::cmp_ErrorPPMAsc, Formula::cmp_ErrorPPMDesc,
                                                Formula::cmp_DbeAsc,      Formula::cmp_DbeDesc};
  // A number outside the list, cast to the enumeration, leaves the order as it is.
  if (0 <= order && order < std::ssize(kOrders))
    std::ranges::stable_sort(m_formulas, kOrders[order]);
}

void CMassAnalyzerResult::Set_NeutralMassError(bool ofNeutralMass) {
  // Stores the new setting and compares the old one with it, so the errors are worked out again
  // only after a real change.
  if (std::exchange(m_neutralMassError, ofNeutralMass) != ofNeutralMass) ReCalcAllErrors();
}

void CMassAnalyzerResult::Set_SignedError(bool withSign) {
  if (std::exchange(m_signedError, withSign) != withSign) ReCalcAllErrors();
}

void CMassAnalyzerResult::Add_Formula(const std::vector<unsigned int>& atoms,
                                      const std::vector<unsigned int>& blocks,
                                      const double& neutralMass, const double& dbe,
                                      bool nitrogenRuleOK, bool evenElectron,
                                      const std::vector<double>& patternMZ,
                                      const std::vector<double>& patternIntensity) {
  Formula formula(atoms, blocks, MassOverCharge(neutralMass, m_polarity, m_charges), neutralMass,
                  0.0, 0.0, dbe, nitrogenRuleOK, evenElectron);
  // Needs the ion mass in the formula, and replaces the two zeros given for the errors.
  CalcError(formula, patternMZ);
  if (!patternMZ.empty() && !patternIntensity.empty()) {
    formula.Set_PatternMZ(patternMZ);
    formula.Set_PatternIntensity(patternIntensity);
  }
  m_formulas.push_back(std::move(formula));
}

bool CMassAnalyzerResult::Delete_Formula(unsigned int index) {
  if (index >= m_formulas.size()) return false;
  // The later formulas move down by one, so an index kept from before may now mean another
  // formula.
  m_formulas.erase(m_formulas.begin() + index);
  return true;
}

double CMassAnalyzerResult::Get_ErrorDaOfFormula(unsigned int index) const {
  return index < m_formulas.size() ? m_formulas[index].Get_ErrorDa() : 0.0;
}

double CMassAnalyzerResult::Get_ErrorPPMOfFormula(unsigned int index) const {
  return index < m_formulas.size() ? m_formulas[index].Get_ErrorPPM() : 0.0;
}

// With a measured m/z of 500, an ion mass of 500.010 and a pattern line at 500.004, the error
// drops from 0.010 to 0.004, which is 8 ppm. With two charges and errors of the neutral mass,
// 0.008 Da is stored.
void CMassAnalyzerResult::CalcError(Formula& formula, const std::vector<double>& patternMZ) const {
  double error = formula.Get_IonMass() - m_ionMass;
  for (const double line : patternMZ) {
    if (std::abs(line - m_ionMass) < std::abs(error)) error = line - m_ionMass;
  }
  if (!m_signedError) error = std::abs(error);
  // The ppm value takes no charge factor: error and m/z would both be multiplied by the charges,
  // and the ratio would stay the same.
  formula.Set_ErrorPPM(error / m_ionMass * MassTolerance::kPPM);
  formula.Set_ErrorDa(m_neutralMassError ? error * m_charges : error);
}

void CMassAnalyzerResult::ReCalcAllErrors() {
  for (Formula& formula : m_formulas) CalcError(formula, formula.Get_PatternMZ());
}

}  // namespace ZELM::QTX
