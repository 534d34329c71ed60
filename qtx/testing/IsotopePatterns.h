#pragma once

#include <boost/make_shared.hpp>
#include <cmath>
#include <span>
#include <string>

#include "qtx/chemistry/BuildingBlock.h"
#include "qtx/chemistry/SumFormulaConversion.h"
#include "qtx/chemistry/SumFormulaProperties.h"
#include "qtx/isotopes/internal/IsoDist.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX::internal {

// Isotope patterns for tests, as lines and as profiles.
//
//   AddProfile(PeptidePattern(1295.6775, 2), 1000.0, 20000.0, masses, intensities);

constexpr double kSimulatedProtonMass = 1.0078250321 - kElectronMass;

inline boost::shared_ptr<CPerioTab> FilledTable() {
  const auto table = boost::make_shared<CPerioTab>();
  table->InitPerioTab();
  return table;
}

// One table for all tests that change no element.
inline const boost::shared_ptr<CPerioTab>& SharedTable() {
  static const auto table = FilledTable();
  return table;
}

inline AC CompositionOf(const std::string& formula) {
  AC composition;
  CSumFormulaConversion().ParseFormula(composition, SharedTable(), formula,
                                       SUMFORMULA::CHEMICAL_FORMULA);
  return composition;
}

// A line for each nominal mass, the strongest at 1. The formula includes the charge carriers.
inline LineList PatternOf(const std::string& formula, int charge, double threshold = 0.001) {
  const AC composition = CompositionOf(formula);
  CIsoDist distribution(&composition, charge);
  distribution.Calculate(threshold);
  return distribution.Lines();
}

// The pattern of an average peptide of exactly this neutral monoisotopic mass, with as many protons
// more (or fewer) as it has charges. For proteins the first lines lie below the threshold.
inline LineList PeptidePattern(double monoisotopicMass, int charge, double threshold = 0.001) {
  const std::string formula = CBuildingBlock(SharedTable()).GetCompStringForMass(monoisotopicMass);
  const double shift = monoisotopicMass -
                       CSumFormulaProperties().MonoisotopicMolecularWeight(CompositionOf(formula));
  LineList lines = PatternOf(formula, 0, threshold);
  for (double& mass : lines.masses) {
    mass = (mass + shift + charge * kSimulatedProtonMass) / std::max(std::abs(charge), 1);
  }
  return lines;
}

// Adds the lines to a spectrum over ascending masses, as Gaussian peaks of the resolution m / dm. A
// line of intensity 1 gets the height given.
inline void AddProfile(const LineList& lines, double height, double resolution,
                       std::span<const double> masses, std::span<double> intensities) {
  constexpr double kReach = 8.0;  // in sigmas
  for (std::size_t k = 0; k < lines.size(); ++k) {
    const double mass = lines.masses[k];
    const Gaussian peak{mass, mass / resolution / kWidthOfSigma, height * lines.intensities[k]};
    std::size_t i = std::ranges::lower_bound(masses, mass - kReach * peak.sigma) - masses.begin();
    for (; i < masses.size() && masses[i] <= mass + kReach * peak.sigma; ++i) {
      intensities[i] += peak.At(masses[i]);
    }
  }
}

}  // namespace ZELM::QTX::internal
