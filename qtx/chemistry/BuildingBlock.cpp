/*
 * Turns an average building block, given as a formula with fractional counts, into atom counts for
 * a wanted mass. The constructor parses the block and the additional formula, copies each
 * element's masses from the shared periodic table and sums them into block masses.
 * CalcCompositionForMass, CalcCompVar and ResetNumbers then overwrite each element's Number, and
 * the string methods write whatever Number holds, so one of the three has to run before
 * GetCompString or GetCompStringTotal. A block formula that fails to parse leaves the block mass
 * at 0, on which both Calc methods clear the counts.
 */
#include "qtx/chemistry/BuildingBlock.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <ostream>

#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/chemistry/internal/ParsingTools.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Elements = std::vector<CBlockElement>;
using Value = double (CBlockElement::*)() const;

// Stands for masses and counts that are not set yet. Number keeps it after parsing until a
// composition is derived.
constexpr double kUnknown = -1.0;

// Cut toward zero, so that -8.9 gives -8.
std::int64_t Rounded(double value) { return SaturatingCast<std::int64_t>(value + 0.5); }

// The member pointers choose the count and the mass, so one sum serves both the block masses
// (Abund) and the derived compositions (Number).
double Weight(const Elements& elements, Value count, Value mass) {
  double sum = 0.0;
  for (const CBlockElement& element : elements) sum += (element.*count)() * (element.*mass)();
  return sum;
}

// The result is held at 0 because a correction may exceed the count: 1 atom corrected by -3 gives
// 1 - 2 = -1, stored as 0.
void AddWholeAtoms(CBlockElement& element, double atoms) {
  element.Set_Number(std::max(element.Get_Number() + static_cast<double>(Rounded(atoms)), 0.0));
}

void SetNumbers(Elements& elements, double blocks) {
  for (CBlockElement& element : elements) element.Set_Number(element.Get_Abund() * blocks);
}

// Sorts the elements and writes them. `gap` stands between a symbol and a whole number.
std::string Written(Elements& elements, bool allCounts, const char* gap) {
  constexpr double kWholeWithin = 0.0001;
  constexpr int kDecimals = 6;
  // The order depends on Number, so it can change from one derived composition to the next.
  if (CBuildingBlock::ContainsCarbon(elements)) {
    std::ranges::sort(elements, HillLess, &CBlockElement::Get_Symbol);
  } else {
    std::ranges::sort(elements, {}, &CBlockElement::Get_Symbol);
  }
  std::string text;
  for (const CBlockElement& element : elements) {
    const double number = element.Get_Number();
    text += element.Get_Symbol();
    // A count of 1 without allCounts adds neither a digit nor a space, so the text may end in a
    // bare symbol. A count of 0 is still written.
    if (std::abs(number - std::trunc(number)) >= kWholeWithin) {
      text += FormatFixed(number, kDecimals) + ' ';
    } else if (allCounts || std::abs(number - 1.0) > kWholeWithin) {
      text += gap + std::to_string(Rounded(number)) + ' ';
    }
  }
  return text;
}

}  // namespace

CBuildingBlock::CBuildingBlock(boost::shared_ptr<CPerioTab> table)
    : CBuildingBlock(std::move(table), kAveragine, "") {}

CBuildingBlock::CBuildingBlock(boost::shared_ptr<CPerioTab> table, const std::string& blockFormula,
                               const std::string& additionalFormula)
    : m_table(std::move(table)) {
  m_status = ParseComposition(blockFormula, m_block);
  if (m_status == CQTXError::QTX_OK) CalcBlockMasses();
  if (additionalFormula.empty()) return;
  // A good additional formula does not clear an earlier failure of the block. A bad one replaces
  // the status, although the block masses stay and counts can still be derived from them.
  if (ParseComposition(additionalFormula, m_additional) == CQTXError::QTX_OK) {
    CalcAdditionalMasses();
  } else {
    m_status = CQTXError::STOECHIOMETRY_PARSE;
  }
}

// Stops at the first symbol that fails, so the elements from there on stay NOT_LOOKED_UP with
// their placeholders. Callers must go by the returned code, not by whether the list is filled.
int CBuildingBlock::ParseComposition(const std::string& formula, Elements& elements) {
  std::string flat;
  std::vector<std::string> symbols;
  std::vector<double> counts;
  if (!m_table || !CParsingTools::ParseBrackets(formula, flat) || flat.empty() ||
      !CParsingTools::ParseSimpleFormula(flat, symbols, counts)) {
    return CQTXError::STOECHIOMETRY_PARSE;
  }
  elements.assign(symbols.size(), {});
  for (std::size_t i = 0; i < symbols.size(); ++i) {
    elements[i].Set_Symbol(symbols[i]);
    elements[i].Set_Abund(counts[i]);
    elements[i].Set_AveMass(kUnknown);
    elements[i].Set_Mass(kUnknown);
    elements[i].Set_Number(kUnknown);
    elements[i].Set_State(CBlockElement::NOT_LOOKED_UP);
  }
  for (CBlockElement& element : elements) {
    boost::shared_ptr<CAtoms> atom;
    // This lookup may add to the shared table: a text such as C{13,100} that it lacks can become a
    // new record there.
    if (m_table->GetAtom(element.Get_Symbol(), atom) != CQTXError::QTX_OK) {
      return CQTXError::STOECHIOMETRY_PARSE;
    }
    // The masses are copied, so a later SetValuesForAtom on the table does not reach this block's
    // sums, whereas GetMassForAtom reads the record anew.
    element.Set_Mass(atom->GetMonoMass());
    element.Set_AveMass(atom->GetAveMass());
    element.Set_MostProbMass(atom->GetMostProbMass());
    // Rounding is done per atom, so the nominal mass of a block need not be whole. For averagine
    // it is 4.9384 * 12 + 1.3577 * 14 + 1.4773 * 16 + 0.0417 * 32 + 7.7583 * 1 = 110.9981.
    element.Set_NomMass(static_cast<double>(Rounded(atom->GetMostProbMass())));
    element.Set_State(CBlockElement::LOOKED_UP);
  }
  return CQTXError::QTX_OK;
}

void CBuildingBlock::CalcBlockMasses() {
  const auto weight = [&](Value mass) { return Weight(m_block, &CBlockElement::Get_Abund, mass); };
  m_blockMass = weight(&CBlockElement::Get_Mass);
  m_averageBlockMass = weight(&CBlockElement::Get_AveMass);
  m_nominalBlockMass = weight(&CBlockElement::Get_NomMass);
  m_mostProbableBlockMass = weight(&CBlockElement::Get_MostProbMass);
  // A block such as C0 has no mass to share out, so its fractions keep their initial 0 instead of
  // becoming NaN. In averagine, carbon gets about 12.011 * 4.9384 / 111.1238 = 0.534.
  if (m_averageBlockMass == 0.0) return;
  for (CBlockElement& element : m_block) {
    element.Set_MassFraction(element.Get_AveMass() * element.Get_Abund() / m_averageBlockMass);
  }
}

void CBuildingBlock::CalcAdditionalMasses() {
  m_additionalMass = Weight(m_additional, &CBlockElement::Get_Abund, &CBlockElement::Get_Mass);
  m_averageAdditionalMass =
      Weight(m_additional, &CBlockElement::Get_Abund, &CBlockElement::Get_AveMass);
}

int CBuildingBlock::GetMassForAtom(const std::string& symbol, double (CAtoms::*get)() const,
                                   double& mass) const {
  // This also guards the table pointer, since a null table has already failed in ParseComposition.
  // On either error `mass` stays as it was.
  if (m_status != CQTXError::QTX_OK) return m_status;
  boost::shared_ptr<const CAtoms> atom;
  if (m_table->GetAtomConst(symbol, atom) != CQTXError::QTX_OK) return CQTXError::UNKNOWN;
  mass = (*atom.*get)();
  return CQTXError::QTX_OK;
}

int CBuildingBlock::GetMonoMassForAtom(const std::string& symbol, double& mass) const {
  return GetMassForAtom(symbol, &CAtoms::GetMonoMass, mass);
}

int CBuildingBlock::GetMostProbMassForAtom(const std::string& symbol, double& mass) const {
  return GetMassForAtom(symbol, &CAtoms::GetMostProbMass, mass);
}

int CBuildingBlock::GetAveMassForAtom(const std::string& symbol, double& mass) const {
  return GetMassForAtom(symbol, &CAtoms::GetAveMass, mass);
}

int CBuildingBlock::GetIntMassForAtom(const std::string& symbol, double& mass) const {
  return GetMassForAtom(symbol, &CAtoms::GetIntMass, mass);
}

// Returns the mass of no atoms.
double CBuildingBlock::ClearNumbers() {
  SetNumbers(m_block, 0.0);
  SetNumbers(m_additional, 0.0);
  return 0.0;
}

// Averagine at 1000 Da: 1000 / 111.0543 cuts to 9 blocks, which round to C 44, H 70, N 12, O 13
// and S 0, or 974.519 Da. The remaining 25.481 Da are 0.229 of a block, which adds one C. The last
// 13.481 Da make 13 H, so the result is C 45 and H 83 at 999.620 Da.
double CBuildingBlock::CalcCompositionForMass(double mass, bool mostProbable) {
  if (m_blockMass == 0.0) return ClearNumbers();
  const double wanted = mass - m_additionalMass;
  const auto reached = [&] {
    return Weight(m_block, &CBlockElement::Get_Number,
                  mostProbable ? &CBlockElement::Get_MostProbMass : &CBlockElement::Get_Mass);
  };
  // AddWholeAtoms adds to what is there, so the counts of the previous mass must go first.
  SetNumbers(m_block, 0.0);
  const double wholeBlocks = std::trunc(wanted / m_blockMass);
  for (CBlockElement& element : m_block) AddWholeAtoms(element, wholeBlocks * element.Get_Abund());

  // Negative when rounding up has overshot the mass; the corrections below then take atoms away.
  const double partOfBlock = (wanted - reached()) / m_blockMass;
  for (CBlockElement& element : m_block) {
    if (element.Get_Symbol() != "H") AddWholeAtoms(element, partOfBlock * element.Get_Abund());
  }
  const auto hydrogen = std::ranges::find(m_block, "H", &CBlockElement::Get_Symbol);
  if (hydrogen != m_block.end()) {
    // The step is the monoisotopic mass of hydrogen in both modes. A block without hydrogen leaves
    // this rest unfilled.
    AddWholeAtoms(*hydrogen, (wanted - reached()) / hydrogen->Get_Mass());
  }
  SetNumbers(m_additional, 1.0);
  return reached();
}

double CBuildingBlock::CalcCompVar(double mass) {
  if (m_blockMass == 0.0) return ClearNumbers();
  // Unlike in CalcCompositionForMass, the additional mass is not subtracted. For averagine, 500 Da
  // are 4.5023 blocks, so C gets about 22.234.
  SetNumbers(m_block, mass / m_blockMass);
  SetNumbers(m_additional, 1.0);
  return Weight(m_block, &CBlockElement::Get_Number, &CBlockElement::Get_Mass);
}

void CBuildingBlock::ResetNumbers() {
  SetNumbers(m_block, 1.0);
  SetNumbers(m_additional, 1.0);
}

std::string CBuildingBlock::GetCompString(bool allCounts) {
  // The sort lasts in m_block, so GetElementList and PrintOut show the new order afterwards.
  // Deriving counts does not depend on it, as hydrogen is found by its symbol.
  return Written(m_block, allCounts, "");
}

std::string CBuildingBlock::GetCompStringTotal(bool allCounts) const {
  // Merging on a copy keeps the additional atoms out of the block's own counts, which a second
  // call would otherwise add again.
  Elements total = m_block;
  for (const CBlockElement& element : m_additional) {
    const auto same = std::ranges::find(total, element.Get_Symbol(), &CBlockElement::Get_Symbol);
    if (same == total.end()) {
      total.push_back(element);
    } else {
      same->Add_Number(element.Get_Number());
    }
  }
  return Written(total, allCounts, " ");
}

std::string CBuildingBlock::GetCompStringForMass(double mass) {
  CalcCompositionForMass(mass, false);
  return GetCompStringTotal(true);
}

bool CBuildingBlock::ContainsCarbon(const Elements& elements) {
  return std::ranges::any_of(elements, [](const CBlockElement& element) {
    const auto has = [&](const char* letters) {
      return element.Get_Symbol().find(letters) != std::string::npos;
    };
    // Carbon with a count of 0, or one not derived yet, does not count.
    return element.Get_Number() > 0.0 && has("C") && !has("Co") && !has("Cl");
  });
}

void CBuildingBlock::PrintOut(std::ostream& stream) const {
  const PlainNumbers plain(stream);
  for (const CBlockElement& element : m_block) {
    stream << "Sym " << element.Get_Symbol() << " Mass: " << element.Get_Mass()
           << " AveMass: " << element.Get_AveMass() << " Abund: " << element.Get_Abund() << '\n';
  }
}

}  // namespace ZELM::QTX
