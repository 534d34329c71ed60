/*
 * Computes masses, variances and chemical plausibility figures of a composition. Most of the
 * numbers are sums over the atoms, each value weighted by its count. For the chemical rules a
 * composition is first condensed into a few totals, and building blocks can be condensed once and
 * then added with any count. The last overload of ChemicalRules joins these totals and derives the
 * element ratios, the double bond equivalents and the two parity checks from them.
 */
#include "qtx/chemistry/SumFormulaProperties.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "qtx/chemistry/internal/BuiltInElements.h"
#include "qtx/chemistry/internal/CountedList.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

enum AtomicNumber : unsigned int { kHydrogen = 1, kCarbon = 6, kNitrogen = 7, kOxygen = 8 };

template <class Counts>
unsigned int NumberOfAtoms(const AC& composition, Counts counts) {
  // Adding 0.5 before the cast rounds to the nearest whole number: 12.4 atoms count as 12 and 12.5
  // as 13.
  return SaturatingCast<unsigned int>(SumOverAtoms(composition, counts) + 0.5);
}

// Rounded modulo 2^32, so that a negative count takes away from an unsigned sum.
unsigned int Summand(double value) {
  return static_cast<unsigned int>(SaturatingCast<std::int64_t>(value + 0.5));
}

// The mass numbers of the most abundant isotopes in nature by atomic number; 0 for elements that
// do not occur there.
const std::vector<unsigned int>& NaturalMassNumbers() {
  // Built on the first call and kept for the life of the program, since every label lookup needs
  // it.
  static const auto numbers = [] {
    std::vector<unsigned int> mostAbundant;
    for (const BuiltInElement& element : BuiltInElements()) {
      // Relies on the built-in list ascending by atomic number with the plain element first. Once
      // hydrogen has made the size 2, another form with the number 1 is passed over.
      if (element.atomicNumber < mostAbundant.size()) continue;  // a labelled form
      mostAbundant.resize(element.atomicNumber + 1);
      // The maximum of an empty range is undefined. The 0 from resize stays as the mark of an
      // element without natural isotopes, as it does for skipped numbers.
      if (std::empty(element.abundances)) continue;
      mostAbundant.back() =
          std::ranges::max(element.abundances, {}, &BuiltInElement::Abundance::fraction).massNumber;
    }
    return mostAbundant;
  }();
  return numbers;
}

// What an atom such as 13C or 15N weighs more than its element does in nature. Deuterium is counted
// apart.
unsigned int NeutronsOfLabel(const CAtoms& atom, unsigned int massNumber) {
  const unsigned int atomicNumber = atom.Get_AtomicNumber();
  const std::vector<unsigned int>& natural = NaturalMassNumbers();
  const bool isKnown = atomicNumber != kHydrogen && atomicNumber < natural.size();
  // For 13C this is 13 - 12 = 1. An isotope lighter than the usual one wraps around: 10B gives -1
  // modulo 2^32, and subtracting that later brings 10 back to 11. The range check in isKnown has
  // to come before the index.
  return isKnown && natural[atomicNumber] > 0 ? massNumber - natural[atomicNumber] : 0;
}

void AddBlocks(ChemicalRulesData& sum, const ChemicalRulesData& block, double count) {
  const unsigned int times = Summand(count);
  sum.carbon += times * block.carbon;
  sum.hydrogen += times * block.hydrogen;
  sum.nitrogen += times * block.nitrogen;
  sum.oxygen += times * block.oxygen;
  sum.deuterium += times * block.deuterium;
  sum.nominalMass += times * block.nominalMass;
  // The valence sum is a double and takes the count unrounded, while the whole-number totals take
  // the rounded one.
  sum.valenceSum += count * block.valenceSum;
  sum.labelNeutrons += times * block.labelNeutrons;
}

}  // namespace

double CSumFormulaProperties::MonoisotopicMolecularWeight(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetMonoMass);
}

double CSumFormulaProperties::AveMolecularWeight(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetAveMass);
}

double CSumFormulaProperties::MostProbMolecularWeight(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetMostProbMass);
}

double CSumFormulaProperties::IntMolecularWeight(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetIntMass);
}

double CSumFormulaProperties::LowestMolecularNomWeight(const AC& composition) const {
  // Each atom is rounded before it is counted. Rounding the total would gather the mass defects:
  // 100 H weigh about 100.78 and would give 101 instead of 100.
  return SumOverAtoms(composition,
                      [](const CAtoms& atom) { return std::floor(atom.GetMonoMass() + 0.5); });
}

double CSumFormulaProperties::AbundandIsotopeMassRange(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetAbundandIsotopeMassRange);
}

double CSumFormulaProperties::VarianceAve(const AC& composition) const {
  // The isotopes of the atoms vary independently, so their variances add up just as their means
  // do.
  return SumOverAtoms(composition, &CAtoms::GetVarianceAve);
}

double CSumFormulaProperties::VarianceInt(const AC& composition) const {
  return SumOverAtoms(composition, &CAtoms::GetVarianceInt);
}

void CSumFormulaProperties::WrapMasses(const AC& composition, int charge, int wrap,
                                       std::vector<std::vector<double>>& offsets) const {
  for (const auto& [record, count] : composition) {
    // Appends one list for each entry that has a record, whatever its count. Earlier lists stay,
    // and an entry without a record leaves no gap, so positions may differ from those in the
    // composition.
    if (record) record->CalcWrapMasses(charge, wrap, offsets.emplace_back());
  }
}

void CSumFormulaProperties::CHNONumbers(const AC& composition, unsigned int& carbon,
                                        unsigned int& hydrogen, unsigned int& nitrogen,
                                        unsigned int& oxygen) const {
  const auto numberOf = [&](AtomicNumber element) {
    // Goes by atomic number, so 13C counts as carbon and deuterium as hydrogen.
    return NumberOfAtoms(composition,
                         [=](const CAtoms& atom) { return atom.Get_AtomicNumber() == element; });
  };
  carbon = numberOf(kCarbon);
  hydrogen = numberOf(kHydrogen);
  nitrogen = numberOf(kNitrogen);
  oxygen = numberOf(kOxygen);
}

unsigned int CSumFormulaProperties::DNumber(const AC& composition) const {
  return NumberOfAtoms(composition, [](const CAtoms& atom) {
    // Deuterium has the atomic number of hydrogen, so only the symbol tells them apart. These
    // atoms are also part of the hydrogen count.
    return atom.Get_AtomicNumber() == kHydrogen && (atom.GetSym() == "D" || atom.GetSym() == "^2H");
  });
}

void CSumFormulaProperties::ChemicalRulesACCore(const AC& composition, bool countDeuterium,
                                                ChemicalRulesData& data) const {
  data = {};
  CHNONumbers(composition, data.carbon, data.hydrogen, data.nitrogen, data.oxygen);
  if (countDeuterium) data.deuterium = DNumber(composition);
  for (const auto& [record, count] : composition) {
    if (!record) continue;
    const unsigned int massNumber = Summand(record->GetMostProbMass());
    data.nominalMass += Summand(count) * massNumber;
    // Each atom adds its valency less 2: C gives 2, N 1, O 0 and H -1. The 2.0 keeps this in
    // floating point, where it can go below 0.
    data.valenceSum += (record->Valency() - 2.0) * count;
    data.labelNeutrons += Summand(count) * NeutronsOfLabel(*record, massNumber);
  }
}

void CSumFormulaProperties::ChemicalRulesBBLCore(
    const BBL& blocks, bool countDeuterium,
    std::vector<std::pair<ChemicalRulesData, double>>& data) const {
  data.resize(blocks.size());
  for (std::size_t i = 0; i < blocks.size(); ++i) {
    ChemicalRulesACCore(blocks[i].first, countDeuterium, data[i].first);
    // The count is stored beside the totals and not multiplied in, so it can change without
    // condensing the block again.
    data[i].second = blocks[i].second;
  }
}

void CSumFormulaProperties::ChemicalRules(const AC& composition, unsigned int charges,
                                          bool countDeuterium, double& ratioHC, double& ratioCN,
                                          double& ratioCO, bool& nitrogenRule, bool& evenElectrons,
                                          double& doubleBondEquivalents) const {
  // The empty list of blocks also decides what a ratio with the divisor 0 gives.
  ChemicalRules(composition, {}, charges, countDeuterium, ratioHC, ratioCN, ratioCO, nitrogenRule,
                evenElectrons, doubleBondEquivalents);
}

void CSumFormulaProperties::ChemicalRules(
    const AC& composition, const std::vector<std::pair<ChemicalRulesData, double>>& blocks,
    unsigned int charges, bool countDeuterium, double& ratioHC, double& ratioCN, double& ratioCO,
    bool& nitrogenRule, bool& evenElectrons, double& doubleBondEquivalents) const {
  ChemicalRulesData sum;
  // The deuterium flag acts on the composition only. The blocks bring the totals they were
  // condensed with, so they need the same flag there.
  ChemicalRulesACCore(composition, countDeuterium, sum);
  for (const auto& [block, count] : blocks) AddBlocks(sum, block, count);

  const auto ratio = [&](double a, double b) {
    using Limits = std::numeric_limits<double>;
    // A divisor of 0 has its own answers. Without blocks it is a fixed value; with blocks it is
    // the largest double, or NaN when both counts are 0.
    if (b != 0.0) return a / b;
    if (blocks.empty()) return kRatioOverNothing;
    return a != 0.0 ? Limits::max() : Limits::quiet_NaN();
  };
  ratioHC = ratio(sum.hydrogen, sum.carbon);
  ratioCN = ratio(sum.carbon, sum.nitrogen);
  ratioCO = ratio(sum.carbon, sum.oxygen);

  // Benzene, C6H6, has the sum 6 * 2 - 6 = 6 and so 6 / 2 + 1 = 4.
  doubleBondEquivalents = sum.valenceSum / 2.0 + 1.0;
  // Doubling makes half values whole. C6H7 with one charge has 3.5, and 7 + 1 = 8 is even; C6H6
  // with one charge has 8 + 1 = 9, an odd number of electrons. The absolute value keeps the parity
  // and lets the rounding work on a number that is not negative.
  evenElectrons = (Summand(2.0 * std::abs(doubleBondEquivalents)) + charges) % 2 == 0;
  // The rule is about the masses in nature: a label adds neutrons, and no valency.
  const unsigned int naturalMass = sum.nominalMass - sum.labelNeutrons;
  // Each deuterium weighs one more than hydrogen at the same valency, so adding their number
  // restores the parity of the unlabelled mass.
  const bool evenSum = (charges + sum.deuterium + naturalMass + sum.nitrogen) % 2 == 0;
  // Protonated caffeine, C8H11N4O2, has 1 + 195 + 4 = 200, which is even, and even electrons, so
  // the rule holds. For the benzene ion C6H6 both are odd, 79 and 9, and it holds too.
  nitrogenRule = evenSum == evenElectrons;
}

}  // namespace ZELM::QTX
