#pragma once

#include <utility>
#include <vector>

#include "qtx/chemistry/Composition.h"

namespace ZELM::QTX {

// What the chemical rules need to know of a composition. Labelled and user-defined atoms count with
// their element.
struct ChemicalRulesData {
  unsigned int carbon = 0;
  unsigned int hydrogen = 0;  // deuterium included
  unsigned int nitrogen = 0;
  unsigned int oxygen = 0;
  unsigned int deuterium = 0;      // 0 unless asked for
  unsigned int nominalMass = 0;    // of the most abundant isotopes
  double valenceSum = 0.0;         // of valency - 2 over all atoms
  unsigned int labelNeutrons = 0;  // of nominalMass what labels other than deuterium add
};

// The weights of a composition, in Da, and the rules that tell plausible formulas from others.
// Entries without a record are passed over. CSumFormulaConversion makes a composition of a text,
// with a table as CPerioTab shows it:
//
//   #include "qtx/chemistry/SumFormulaConversion.h"
//
//   AC glucose;
//   CSumFormulaConversion().ParseFormula(glucose, table, "C6H12O6",
//                                        ZELM::SUMFORMULA::CHEMICAL_FORMULA);
//   CSumFormulaProperties().MonoisotopicMolecularWeight(glucose);  // 180.0634
class CSumFormulaProperties {
 public:
  // With the lightest isotope of each element that occurs, with the natural mixture, and with the
  // most abundant isotope.
  double MonoisotopicMolecularWeight(const AC& composition) const;
  double AveMolecularWeight(const AC& composition) const;
  double MostProbMolecularWeight(const AC& composition) const;
  // The average and the monoisotopic weight with mass numbers in the place of exact masses.
  double IntMolecularWeight(const AC& composition) const;
  double LowestMolecularNomWeight(const AC& composition) const;

  // The distance between the lightest and the heaviest isotopologue.
  double AbundandIsotopeMassRange(const AC& composition) const;
  // The variance of the isotope pattern over exact masses and over mass numbers.
  double VarianceAve(const AC& composition) const;
  double VarianceInt(const AC& composition) const;

  // Appends CAtoms::CalcWrapMasses of each entry.
  void WrapMasses(const AC& composition, int charge, int wrap,
                  std::vector<std::vector<double>>& offsets) const;

  // Numbers of atoms, rounded and at least 0. Deuterium is D and ^2H.
  void CHNONumbers(const AC& composition, unsigned int& carbon, unsigned int& hydrogen,
                   unsigned int& nitrogen, unsigned int& oxygen) const;
  unsigned int DNumber(const AC& composition) const;

  void ChemicalRulesACCore(const AC& composition, bool countDeuterium,
                           ChemicalRulesData& data) const;
  // The same for each block, with its multiplicity.
  void ChemicalRulesBBLCore(const BBL& blocks, bool countDeuterium,
                            std::vector<std::pair<ChemicalRulesData, double>>& data) const;

  // The element ratios, the double-bond equivalents (rings and double bonds), whether the ion with
  // that many charges has an even number of electrons, and whether it obeys the nitrogen rule. A
  // ratio over no atoms is kRatioOverNothing.
  static constexpr double kRatioOverNothing = 0x1p1023;
  void ChemicalRules(const AC& composition, unsigned int charges, bool countDeuterium,
                     double& ratioHC, double& ratioCN, double& ratioCO, bool& nitrogenRule,
                     bool& evenElectrons, double& doubleBondEquivalents) const;
  // The same for the composition together with building blocks. If there are any, a ratio over no
  // atoms is the largest double, and NaN when both elements are missing.
  void ChemicalRules(const AC& composition,
                     const std::vector<std::pair<ChemicalRulesData, double>>& blocks,
                     unsigned int charges, bool countDeuterium, double& ratioHC, double& ratioCN,
                     double& ratioCO, bool& nitrogenRule, bool& evenElectrons,
                     double& doubleBondEquivalents) const;
};

// The same service under its second name.
class CSumFormulaPropertiesImpl : public CSumFormulaProperties {};

}  // namespace ZELM::QTX
