/*
 * Stores the settings of a formula search and turns a smallest and a largest formula into
 * constraints. Set_Constraints sends plain elements through AtomsBetween and groups in brackets
 * through BlocksBetween; both merge the two formulas by key, so that one gives the lower and the
 * other the upper limits. InsertLinks and CalcNeutralMasses complete the generator's copy later,
 * once polarity and charges are settled.
 */
#include "qtx/isotopes/MassAnalyzerParameter.h"

#include <map>
#include <set>

#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/internal/IonMass.h"
#include "qtx/chemistry/sumformula/SumFormula.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using SUMFORMULA::CSumFormula;

// A composition lists blocks beside the elements; their names keep the opening bracket.
bool IsBlock(const std::string& name) { return name.starts_with('['); }

unsigned int Whole(double count) { return SaturatingCast<unsigned int>(count); }

std::vector<CAtomConstraint> AtomsBetween(const CSumFormula& smallest, const CSumFormula& largest,
                                          unsigned int minimalCarbons) {
  constexpr unsigned int kWithoutMaximum = std::numeric_limits<int>::max();
  std::map<std::string, CAtomConstraint> atoms;
  const auto constraintOf = [&](const std::string& symbol) -> CAtomConstraint& {
    // Creates the range from 0 to no maximum at the first mention of a symbol and returns the same
    // entry afterwards, so the two loops below each set one end. "C2H6" and "C10H20O5" give C 2 to
    // 10, H 6 to 20 and O 0 to 5.
    return atoms.try_emplace(symbol, symbol, 0, kWithoutMaximum).first->second;
  };
  for (const auto& [name, count] : smallest.GetElementComposition()) {
    if (!IsBlock(name)) constraintOf(name).Set_AbsoluteMinimum(Whole(count));
  }
  // The stricter of the two minima counts: 1 carbon asked for and "C6" as the smallest formula
  // give 6.
  constraintOf("C").Set_AbsoluteMinimum(std::max(minimalCarbons, Whole(smallest.GetCount("C"))));
  for (const auto& [name, count] : largest.GetElementComposition()) {
    if (!IsBlock(name)) constraintOf(name).Set_AbsoluteMaximum(Whole(count));
  }
  // The map hands out each symbol once and in alphabetical order, so the constraints do not follow
  // the order of the formula's text.
  std::vector<CAtomConstraint> list;
  for (const auto& entry : atoms) list.push_back(entry.second);
  return list;
}

struct BlockRange {
  std::string name;
  CSumFormula formula;
  unsigned int minimum, maximum;
};

// By the text of their formulas: two names for one formula are one block.
std::map<std::string, BlockRange> BlocksBetween(const std::string& smallest,
                                                const std::string& largest,
                                                const SUMFORMULA::UserDefinitions& definitions,
                                                SUMFORMULA::SYMBOLTYPE type) {
  // Reads the text without the definitions, so that a group comes out under its bracketed name;
  // only the bare name is then parsed with them. "[_Gly;]3" becomes "_Gly;" with a count of 3.
  const auto blocksOf = [&](const std::string& text) {
    std::vector<BlockRange> blocks;
    for (const CSumFormula formula(text, type);
         auto [name, count] : formula.GetElementComposition()) {
      if (!IsBlock(name)) continue;
      std::erase_if(name, [](char c) { return c == '[' || c == ']'; });
      // The count goes into both limits; the loops below replace the one that their formula does
      // not determine.
      blocks.push_back({name, CSumFormula(name, definitions, type), Whole(count), Whole(count)});
    }
    return blocks;
  };
  std::map<std::string, BlockRange> ranges;
  for (BlockRange block : blocksOf(smallest)) {
    block.maximum = CAtomConstraint::kUnlimited;
    ranges[block.formula.GetFormulaString()] = block;
  }
  for (BlockRange block : blocksOf(largest)) {
    block.minimum = 0;
    // try_emplace leaves a block of the smallest formula in place with its name and minimum, and
    // only the maximum changes. "[C2H3NO]1" and "[C2H3NO]3" give 1 to 3; named only in the largest
    // it is 0 to 3, only in the smallest 1 to unlimited.
    ranges.try_emplace(block.formula.GetFormulaString(), block).first->second.maximum =
        block.maximum;
  }
  return ranges;
}

}  // namespace

// Atom and block constraints start out empty and have to be added afterwards.
CMassAnalyzerParameter::CMassAnalyzerParameter(
    const std::vector<double>& ionMasses, double tolerance, double tolerancePPM, int polarity,
    unsigned int charges, bool checkNitrogenRule, ELECTRON_CONFIGURATION electrons,
    VALENCY_MODE valencyMode, METHOD method, int dbeMin, int dbeMax, double minimalHC,
    double maximalHC, double minimalCN, double maximalCN, double minimalCO, double maximalCO,
    unsigned int maximalCandidates, bool isotopeSearch, bool bruteForce,
    unsigned int searchDistance)
    : m_tolerance(tolerance),
      m_tolerancePPM(tolerancePPM),
      m_maximalCandidates(maximalCandidates),
      m_dbeMin(dbeMin),
      m_dbeMax(dbeMax),
      m_minimalHC(minimalHC),
      m_maximalHC(maximalHC),
      m_minimalCN(minimalCN),
      m_maximalCN(maximalCN),
      m_minimalCO(minimalCO),
      m_maximalCO(maximalCO),
      m_valencyMode(valencyMode),
      m_method(method),
      m_polarity(polarity),
      m_charges(charges),
      m_checkNitrogenRule(checkNitrogenRule),
      m_isotopeSearch(isotopeSearch),
      m_bruteForce(bruteForce),
      m_searchDistance(searchDistance),
      m_electrons(electrons),
      m_ionMasses(ionMasses) {}

CMassAnalyzerParameter::CMassAnalyzerParameter(
    double ionMass, double tolerance, double tolerancePPM, int polarity, unsigned int charges,
    bool checkNitrogenRule, ELECTRON_CONFIGURATION electrons, VALENCY_MODE valencyMode,
    METHOD method, int dbeMin, int dbeMax, double minimalHC, double maximalHC, double minimalCN,
    double maximalCN, double minimalCO, double maximalCO, unsigned int maximalCandidates,
    bool isotopeSearch, bool bruteForce, unsigned int searchDistance)
    : CMassAnalyzerParameter(std::vector{ionMass}, tolerance, tolerancePPM, polarity, charges,
                             checkNitrogenRule, electrons, valencyMode, method, dbeMin, dbeMax,
                             minimalHC, maximalHC, minimalCN, maximalCN, minimalCO, maximalCO,
                             maximalCandidates, isotopeSearch, bruteForce, searchDistance) {}

void CMassAnalyzerParameter::Add_Masses(std::vector<double> ionMasses) {
  // Goes through Add_Mass for its absolute value, and adds to the masses already there.
  for (const double mass : ionMasses) Add_Mass(mass);
}

CQTXError::ERRORCODES CMassAnalyzerParameter::Set_Constraints(
    const std::string& minimalFormula, const std::string& maximalFormula,
    unsigned int minimalCarbons, const SUMFORMULA::UserDefinitions& definitions,
    boost::shared_ptr<CPerioTab> table, SUMFORMULA::SYMBOLTYPE type) {
  const CSumFormula largest(maximalFormula, definitions, type);
  // No entries from a text that holds more than spaces means that it could not be read. An empty
  // one is allowed and sets no maximum. The return comes before anything has changed.
  if (largest.GetNumberOfEntries() == 0 &&
      maximalFormula.find_first_not_of(' ') != std::string::npos) {
    return CQTXError::CSUMFORMULA_PARSING;
  }
  m_atoms = AtomsBetween(CSumFormula(minimalFormula, definitions, type), largest, minimalCarbons);
  for (const auto& [text, block] :
       BlocksBetween(minimalFormula, maximalFormula, definitions, type)) {
    AC atoms;
    const auto code =
        CSumFormulaConversion().ECToAC(atoms, table, block.formula.GetElementComposition());
    // Leaves the new atom constraints and the blocks added so far in place, so a failed call does
    // not restore the former state.
    if (code != CQTXError::QTX_OK) return code;
    m_blocks.emplace_back(atoms, block.name, block.minimum, block.maximum);
  }
  return CQTXError::QTX_OK;
}

int CMassAnalyzerParameter::Get_AtomConstraint(const std::string& symbol) const {
  const auto atom = std::ranges::find(m_atoms, symbol, &CAtomConstraint::Get_Name);
  return atom == m_atoms.end() ? -1 : static_cast<int>(atom - m_atoms.begin());
}

void CMassAnalyzerParameter::CalcNeutralMasses() {
  // Starting afresh keeps the list parallel to m_ionMasses, however often this is called.
  m_neutralMasses.clear();
  for (const double mass : m_ionMasses) {
    m_neutralMasses.push_back(NeutralMass(mass, m_polarity, m_charges));
  }
}

void CMassAnalyzerParameter::InsertLinks(boost::shared_ptr<CPerioTab> table,
                                         CQTXError::ERRORCODES& error) {
  if (!table) {
    error = CQTXError::MASSANAL_PERIOTAB;
    return;
  }
  std::set<std::string> seen;
  for (CAtomConstraint& atom : m_atoms) {
    // Tested before the skip below, so that a constraint linked earlier still counts as a
    // duplicate. The error is written only on failure: the caller has to set it to QTX_OK
    // beforehand.
    if (!seen.insert(atom.Get_Name()).second) {
      error = CQTXError::MASSANAL_DUPLICATE_CONSTRAINT;
      return;
    }
    // Lets Prepare call this again after adding elements: links from the first call stay, and only
    // the new ones are looked up.
    if (atom.m_atom) continue;
    boost::shared_ptr<CAtoms> record;
    if (table->GetAtom(atom.Get_Name(), record) != CQTXError::QTX_OK) {
      error = CQTXError::PERIOTAB_NOTINIT;
      return;
    }
    atom.m_atom = std::move(record);
  }
}

}  // namespace ZELM::QTX
