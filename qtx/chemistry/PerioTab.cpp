/*
 * Keeps element records in a map by symbol, and fills, searches and changes them. InitPerioTab
 * loads the built-in elements, checks their abundances and then adds a record for each single
 * isotope. Lookups hand out shared pointers to the stored records, so a change made through
 * SetValuesForAtom is seen by everyone who holds one. The non-const GetAtom may extend the table
 * with a user-defined atom, while GetAtomConst only searches.
 */
#include "qtx/chemistry/PerioTab.h"

#include <algorithm>
#include <boost/core/null_deleter.hpp>
#include <boost/make_shared.hpp>
#include <numeric>

#include "qtx/chemistry/internal/BuiltInElements.h"
#include "qtx/chemistry/internal/ParsingTools.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

constexpr double kNitrogenIsotopeStep = 0.9970348932000004;
// This is the difference between the hydrogen masses in the PrintOut example of the header:
// 2.014101778 - 1.0078250321 = 1.0062767459.
constexpr double kHydrogenIsotopeStep = 1.0062767459000002;

// All isotopes start with abundance 0 and the known fractions are filled in afterwards, so an
// isotope without a listed fraction stays in the record at 0.
boost::shared_ptr<CAtoms> RecordOf(const BuiltInElement& element) {
  std::vector<CAtoms::Isotope> isotopes;
  isotopes.reserve(element.masses.size());
  for (const double mass : element.masses) isotopes.emplace_back(mass, 0.0);
  for (const auto& [massNumber, fraction] : element.abundances) {
    // Each mass number that has a fraction must also occur among the masses, because the found
    // entry is used directly.
    std::ranges::find(isotopes, massNumber, &CAtoms::Isotope::massNumber)->abundance = fraction;
  }
  return boost::make_shared<CAtoms>(std::string(element.symbol), element.atomicNumber,
                                    std::move(isotopes), element.valency);
}

// Walks the whole map, so the records come in the order of their symbols. Records left in the list
// from an earlier call are dropped, even when nothing matches.
template <class Map, class Records>
int CollectByAtomicNumber(const Map& map, unsigned int atomicNumber, Records& records) {
  records.clear();
  for (const auto& [symbol, record] : map) {
    if (record->Get_AtomicNumber() == atomicNumber) records.push_back(record);
  }
  return records.empty() ? CQTXError::PERIOTAB_ATOMICNUMBER_MISSING : CQTXError::QTX_OK;
}

// `record` stays as it was when the symbol is missing. The template lets the const and non-const
// lookups share this code.
template <class Map, class Record>
int LookUp(const Map& map, const std::string& symbol, Record& record) {
  const auto entry = map.find(symbol);
  if (entry == map.end()) return CQTXError::PERIOTAB_NOTINIT;
  record = entry->second;
  return CQTXError::QTX_OK;
}

// Abundances of 3 and 1 become 0.75 and 0.25. When the sum is 0, as for two zeros, each gets an
// equal share, here 0.5, which avoids a division by 0. The list must not be empty for the shares
// to mean anything; SetValuesForAtom checks that first.
std::vector<double> Normalised(std::vector<double> abundances) {
  const double sum = std::accumulate(abundances.begin(), abundances.end(), 0.0);
  const double equalShare = 1.0 / static_cast<double>(abundances.size());
  for (double& abundance : abundances) abundance = sum == 0.0 ? equalShare : abundance / sum;
  return abundances;
}

}  // namespace

// The single isotopes are made last, from records whose abundances have been checked. A second
// call leaves existing records in place, since AddAtom does not replace them, but it checks the
// abundances of all of them again.
int CPerioTab::InitPerioTab() {
  for (const BuiltInElement& element : BuiltInElements()) AddAtom(RecordOf(element));
  CheckAllAbundances();
  AddSingleIsotopeAtoms();
  return m_status = CQTXError::QTX_OK;
}

void CPerioTab::CheckAllAbundances() {
  for (const auto& [symbol, record] : m_AtomsMap) record->CheckAbundances();
}

// The walk meets the records that it adds, and passes over them like every single isotope.
void CPerioTab::AddSingleIsotopeAtoms() {
  // Adding during the walk relies on std::map, whose iterators stay valid on insertion. A
  // container that can rehash or reallocate would break this loop.
  for (const auto& [symbol, record] : m_AtomsMap) {
    if (record->Get_HasIsotopeSymbol()) continue;
    for (int i = 0; i < record->GetNumberOfIsotopes(); ++i) {
      AddAtom(boost::make_shared<CAtoms>(record->SingleIsotope(i)));
    }
  }
}

// The stored records are tried first, so a user-defined text is parsed only when its symbol is not
// in the map. After a successful parse, the next call with the same text can find the stored
// record.
int CPerioTab::GetAtom(const std::string& symbol, boost::shared_ptr<CAtoms>& atom) {
  if (LookUp(m_AtomsMap, symbol, atom) == CQTXError::QTX_OK) return CQTXError::QTX_OK;
  return AddUserDefinedAtom(symbol, atom);
}

int CPerioTab::GetAtomConst(const std::string& symbol,
                            boost::shared_ptr<const CAtoms>& atom) const {
  return LookUp(m_AtomsMap, symbol, atom);
}

int CPerioTab::Get_AtomsForAtomicNumber(unsigned int atomicNumber,
                                        std::vector<boost::shared_ptr<CAtoms>>& atoms) {
  return CollectByAtomicNumber(m_AtomsMap, atomicNumber, atoms);
}

int CPerioTab::Get_AtomsForAtomicNumberConst(
    unsigned int atomicNumber, std::vector<boost::shared_ptr<const CAtoms>>& atoms) const {
  return CollectByAtomicNumber(m_AtomsMap, atomicNumber, atoms);
}

int CPerioTab::GetValuesForAtom(const std::string& symbol, unsigned int& atomicNumber,
                                std::vector<double>& masses, std::vector<double>& abundances,
                                unsigned int& valency) const {
  boost::shared_ptr<const CAtoms> atom;
  // A record without isotopes is answered like a missing symbol. The outputs are written only
  // after this check, so a failed call leaves them unchanged.
  if (GetAtomConst(symbol, atom) != CQTXError::QTX_OK || atom->Isotopes().empty()) {
    return CQTXError::PERIOTAB_NOTINIT;
  }
  atomicNumber = atom->Get_AtomicNumber();
  valency = static_cast<unsigned int>(atom->Valency());
  masses.clear();
  abundances.clear();
  for (const CAtoms::Isotope& isotope : atom->Isotopes()) {
    masses.push_back(isotope.mass);
    abundances.push_back(isotope.abundance);
  }
  return CQTXError::QTX_OK;
}

int CPerioTab::GetValuesForAtom(const std::string& symbol, std::vector<double>& masses,
                                std::vector<double>& abundances, unsigned int& valency) const {
  unsigned int atomicNumber = 0;
  return GetValuesForAtom(symbol, atomicNumber, masses, abundances, valency);
}

// All checks come before the first change, so a refused call leaves the table and its records as
// they were. For a symbol that is already known, `atomicNumber` is ignored and the record keeps
// its own.
int CPerioTab::SetValuesForAtom(const std::string& symbol, unsigned int atomicNumber,
                                const std::vector<double>& masses,
                                const std::vector<double>& abundances, unsigned int valency) {
  if (masses.empty() || masses.size() != abundances.size()) return CQTXError::PERIOTAB_ARRAYSIZE;
  // Scaling comes before the check because an infinite or NaN abundance leaves a NaN among the
  // fractions, which the check on the fractions then catches.
  const std::vector<double> fractions = Normalised(abundances);
  if (!AllFinite(masses) || !AllFinite(fractions)) {
    return CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION5;
  }
  boost::shared_ptr<CAtoms> atom;
  // Unlike GetAtom, this search does not try to read an unknown symbol as a user-defined atom.
  if (LookUp(m_AtomsMap, symbol, atom) != CQTXError::QTX_OK) {
    if (!CParsingTools::CheckSymbol(symbol)) {
      CQTXError::Log(7, "the atom symbol to add isn't well formed: %s", symbol.c_str());
      return CQTXError::PERIOTAB_ATOMSYMBOL_NOTWELLFORMED;
    }
    atom = boost::make_shared<CAtoms>(symbol, atomicNumber);
    // The map shares the pointer, so the isotopes filled in below also appear in the stored
    // record.
    AddAtom(atom);
  }
  // The record is emptied and refilled in place rather than exchanged, so pointers handed out
  // earlier show the new isotopes. Without the clearing, the old isotopes would mix with the new
  // ones.
  atom->Clear();
  for (std::size_t i = 0; i < masses.size(); ++i) {
    atom->InsertMass(masses[i], fractions[i], static_cast<int>(valency));
  }
  atom->Set_IsModifiedAtom(true);
  return CQTXError::QTX_OK;
}

int CPerioTab::SetValuesForAtom(const std::string& symbol, const std::vector<double>& masses,
                                const std::vector<double>& abundances, unsigned int valency) {
  boost::shared_ptr<CAtoms> atom;
  // GetAtom may itself add a record here if the symbol reads as a user-defined atom. Its atomic
  // number is then used, and 0 only when that fails too.
  const bool known = GetAtom(symbol, atom) == CQTXError::QTX_OK;
  return SetValuesForAtom(symbol, known ? atom->Get_AtomicNumber() : 0, masses, abundances,
                          valency);
}

void CPerioTab::AddAtom(boost::shared_ptr<CAtoms> atom) {
  if (!atom) return;
  std::string symbol = atom->GetSym();
  // The first record of a symbol wins, and a later one is dropped without a message.
  m_AtomsMap.try_emplace(std::move(symbol), std::move(atom));
}

int CPerioTab::AddUserDefinedAtom(const std::string& text, boost::shared_ptr<CAtoms>& atom) {
  auto definitions = SUMFORMULA::CComponentDefinitionParser(text).GetDefinitions();
  if (definitions.empty()) return CQTXError::PERIOTAB_PARSE;
  // From here on `atom` points to the new record even if its definition is refused, so callers
  // must check the code before they use it.
  atom = boost::make_shared<CAtoms>(text);
  // The definition needs a shared pointer to this table, which is owned elsewhere. The null
  // deleter keeps that pointer from destroying the table, but the pointer does not keep the table
  // alive either.
  const int code = atom->SetUserDefinition(definitions, {this, boost::null_deleter()});
  // Only a complete record enters the map, so a refused text is parsed again on the next request.
  if (code == CQTXError::QTX_OK) AddAtom(atom);
  return code;
}

double CPerioTab::GetMinIsotopeMassDifference() const {
  return m_status == CQTXError::QTX_OK ? kNitrogenIsotopeStep : 0.0;
}

double CPerioTab::GetMaxIsotopeMassDifference() const {
  return m_status == CQTXError::QTX_OK ? kHydrogenIsotopeStep : 0.0;
}

}  // namespace ZELM::QTX
