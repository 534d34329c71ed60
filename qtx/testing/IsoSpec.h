#pragma once

#include <IsoSpec++/isoSpec++.h>

#include <vector>

#include "qtx/chemistry/Composition.h"

namespace ZELM::QTX::internal {

// IsoSpec, an independent isotope calculator, fed with the isotopes of our records. Programs that
// include this link PkgConfig::ISOSPEC.
struct IsoSpecMolecule {
  explicit IsoSpecMolecule(const AC& composition) {
    for (const auto& [element, count] : composition) {
      if (count == 0.0) continue;
      atoms.push_back(static_cast<int>(count));
      isotopes.push_back(0);
      for (const CAtoms::Isotope& isotope : element->Isotopes()) {
        if (isotope.abundance == 0.0) continue;
        ++isotopes.back();
        masses.push_back(isotope.mass);
        abundances.push_back(isotope.abundance);
        massNumbers.push_back(isotope.massNumber);
      }
    }
  }

  // Goes through the isotopologues that reach this share of the strongest.
  IsoSpec::IsoThresholdGenerator Generator(double threshold) const {
    return {IsoSpec::Iso(static_cast<int>(atoms.size()), isotopes.data(), atoms.data(),
                         masses.data(), abundances.data()),
            threshold, false};
  }

  std::vector<int> atoms, isotopes, massNumbers;
  std::vector<double> masses, abundances;
};

// Calls visit(mass, nominal mass, probability) for each of them.
template <class Visit>
void ForEachIsotopologue(const AC& composition, double threshold, Visit visit) {
  const IsoSpecMolecule molecule(composition);
  std::vector<int> counts(molecule.masses.size());
  for (auto generator = molecule.Generator(threshold); generator.advanceToNextConfiguration();) {
    generator.get_conf_signature(counts.data());
    int nominalMass = 0;
    for (std::size_t i = 0; i < counts.size(); ++i)
      nominalMass += counts[i] * molecule.massNumbers[i];
    visit(generator.mass(), nominalMass, generator.prob());
  }
}

}  // namespace ZELM::QTX::internal
