// An element with abundances of the user's choice, as a mixture of isotope lists.

#include <algorithm>
#include <cmath>
#include <map>

#include "qtx/chemistry/Atoms.h"
#include "qtx/chemistry/PerioTab.h"
#include "qtx/chemistry/internal/BuiltInElements.h"

namespace ZELM::QTX {
namespace {

using SUMFORMULA::ComponentDefinition;
using Code = CQTXError::ERRORCODES;
using Record = boost::shared_ptr<const CAtoms>;
using IsotopesByNumber = std::map<int, CAtoms::Isotope>;

constexpr Code kNoDefinition = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION1;
constexpr Code kUnknownSymbol = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION2;
constexpr Code kDifferentElements = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION3;
constexpr Code kNoKind = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION4;
constexpr Code kBadNumber = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION5;
constexpr Code kNoRecord = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION6;
constexpr Code kNotInNature = CQTXError::PERIOTAB_ATOM_INVALID_USERDEFINITION7;

// Zero passes; negative numbers, infinities and NaN do not.
bool IsShare(double value) { return std::isfinite(value) && value >= 0.0; }

// Adds one record per definition, in the same order, so that elements[k] belongs to
// definitions[k]. Elements are compared by atomic number and not by symbol, which lets C and Ct be
// mixed. The first failure ends the search and leaves the list incomplete.
Code LookUpElements(const std::vector<ComponentDefinition>& definitions, const CPerioTab& table,
                    std::vector<Record>& elements) {
  for (const ComponentDefinition& definition : definitions) {
    if (definition.Kind == ComponentDefinition::NOT_SET) return kNoKind;
    if (table.GetAtomConst(definition.Symbol, elements.emplace_back()) != CQTXError::QTX_OK) {
      CQTXError::Log("Symbol %s not found", definition.Symbol.c_str());
      return kUnknownSymbol;
    }
    if (elements.back()->Get_AtomicNumber() != elements.front()->Get_AtomicNumber()) {
      return kDifferentElements;
    }
  }
  return CQTXError::QTX_OK;
}

// The record that stands for the natural element; null without any of this atomic number.
Record NaturalElement(const CPerioTab& table, unsigned int atomicNumber) {
  std::vector<Record> records;
  table.Get_AtomsForAtomicNumberConst(atomicNumber, records);
  if (records.empty()) return nullptr;
  // The element's own symbol goes first, also when the host has changed its record: D and Ct are
  // standard records too.
  const auto elements = internal::BuiltInElements();
  const auto own =
      std::ranges::find(elements, atomicNumber, &internal::BuiltInElement::atomicNumber);
  auto natural = own == elements.end() ? records.end()
                                       : std::ranges::find(records, own->symbol, &CAtoms::GetSym);
  // Without a record under the built-in symbol, the first standard record stands in, and failing
  // that the first record of any sort.
  if (natural == records.end()) {
    natural = std::ranges::find_if(records, &CAtoms::Get_IsStandardAtom);
  }
  return natural == records.end() ? records.front() : *natural;
}

// The map orders the isotopes by mass number, and with it the list that SetUserDefinition stores
// in the end.
IsotopesByNumber NaturalIsotopes(const CAtoms& element) {
  IsotopesByNumber isotopes;
  for (const CAtoms::Isotope& isotope : element.Isotopes()) isotopes[isotope.massNumber] = isotope;
  return isotopes;
}

double TotalAbundance(const IsotopesByNumber& isotopes) {
  double sum = 0.0;
  for (const auto& entry : isotopes) sum += entry.second.abundance;
  return sum;
}

void AddShare(IsotopesByNumber& mixture, const IsotopesByNumber& isotopes, double share) {
  for (const auto& [number, isotope] : isotopes) {
    // A mass number new to the mixture starts at abundance 0 and then receives its share. One that
    // is present keeps its mass and only gains abundance.
    mixture.try_emplace(number, isotope.mass, 0.0).first->second.abundance +=
        share * isotope.abundance;
  }
}

// Puts the abundances of the definition in the place of the natural ones.
Code ApplyOwnAbundances(ComponentDefinition& definition, IsotopesByNumber& isotopes) {
  IsotopesByNumber listed;
  for (const auto& own : definition.Isotopes) {
    // The test for presence comes first because operator[] would otherwise insert an unknown
    // isotope of mass 0.
    if (!isotopes.contains(own.NominalMass) || !IsShare(own.Abundance)) return kBadNumber;
    listed[own.NominalMass] = {isotopes[own.NominalMass].mass, own.Abundance};
  }
  const double given = TotalAbundance(listed);
  // Finite numbers can still add up to infinity.
  if (!std::isfinite(given)) return kBadNumber;

  IsotopesByNumber unlisted;
  if (given >= 1.0) {
    // For C{12,60;13,60} the sum is 1.2, and the caller's list then reads 0.5 and 0.5. The
    // unlisted isotopes stay out altogether.
    for (auto& own : definition.Isotopes) own.Abundance /= given;
  } else {
    const auto occurs = [&](const auto& own) { return isotopes[own.first].abundance != 0.0; };
    // A rest is shared out only if at least one listed isotope occurs in nature. C{14,50} fails
    // here, and so does C{}, since an empty list has none.
    if (std::ranges::none_of(listed, occurs)) return kNotInNature;
    unlisted = isotopes;
    std::erase_if(unlisted, [&](const auto& natural) { return listed.contains(natural.first); });
  }
  const double left = TotalAbundance(unlisted);
  // Keeps 1 / given below from dividing by zero: F{19,0} lists the only isotope with 0 and leaves
  // nothing to fill up with.
  if (left <= 0.0 && given == 0.0) return kBadNumber;
  isotopes.clear();
  // With nothing left to share, the listed isotopes are scaled to 1 themselves: F{19,50} becomes
  // 0.5 * 2 = 1.
  AddShare(isotopes, listed, left > 0.0 ? 1.0 : 1.0 / given);
  // The unlisted isotopes keep their natural proportions. For O{18,50} the others sum to 0.99795,
  // so oxygen-17 gets 0.5 * 0.00038 / 0.99795.
  AddShare(isotopes, unlisted, left > 0.0 ? (1.0 - given) / left : 0.0);
  return CQTXError::QTX_OK;
}

}  // namespace

// Each definition becomes an isotope list of sum 1, and the lists are added up weighted by their
// counts. The flags are set first and stay set on failure; the isotopes, atomic number and valency
// are touched only after the last check. The symbol is left alone.
Code CAtoms::SetUserDefinition(std::vector<ComponentDefinition>& definitions,
                               boost::shared_ptr<CPerioTab> table) {
  m_isModified = m_isUserDefined = true;
  if (definitions.empty()) return kNoDefinition;
  if (!table) return CQTXError::PERIOTAB_NOIMPLEMENTATION;
  std::vector<Record> elements;
  if (const Code code = LookUpElements(definitions, *table, elements); code != CQTXError::QTX_OK) {
    return code;
  }
  const Record natural = NaturalElement(*table, elements.front()->Get_AtomicNumber());
  if (!natural) return kNoRecord;

  double total = 0.0;
  for (const ComponentDefinition& definition : definitions) {
    total += definition.Count;
    // Checking the running total as well catches counts that are finite one by one but overflow
    // together.
    if (!IsShare(definition.Count) || !IsShare(total)) return kBadNumber;
  }
  IsotopesByNumber mixture;
  for (std::size_t k = 0; k < definitions.size(); ++k) {
    IsotopesByNumber isotopes = NaturalIsotopes(*elements[k]);
    if (definitions[k].Kind != ComponentDefinition::NATURAL_ISOTOPES) {
      const Code code = ApplyOwnAbundances(definitions[k], isotopes);
      if (code != CQTXError::QTX_OK) return code;
    }
    // Counts above 1 in total are divided by it: 3C+1Ct gives 0.75 and 0.25. Smaller totals keep
    // their counts, and the natural element fills the gap: 0.5D takes the other half from
    // hydrogen, not from D.
    AddShare(mixture, isotopes, definitions[k].Count / std::max(total, 1.0));
  }
  if (total < 1.0) AddShare(mixture, NaturalIsotopes(*natural), 1.0 - total);

  m_atomicNumber = natural->Get_AtomicNumber();
  m_valency = natural->Valency();
  m_isotopes.clear();
  for (const auto& entry : mixture) m_isotopes.push_back(entry.second);
  Recalc();
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
