#pragma once

#include <vector>

#include "qtx/isotopes/internal/LineList.h"
#include "qtx/isotopes/internal/PascalTriangle.h"

namespace ZELM::QTX {

// The terms of (p1 + ... + pm)^n: all ways to share n atoms among m isotopes.
class CMultinomialExpansion {
 public:
  CMultinomialExpansion(unsigned int isotopes, unsigned int atoms)
      : m_isotopes(isotopes), m_atoms(atoms) {}

  double NumberOfTerms() const {
    return m_isotopes == 0 ? 0.0 : m_triangle->Binomial(m_atoms + m_isotopes - 1, m_atoms);
  }

  // Calls visit(counts, coefficient) for each term. The first has all atoms in the last isotope.
  template <class Visit>
  void Enumerate(Visit visit) const {
    if (m_isotopes == 0) return;
    std::vector<unsigned int> counts(m_isotopes);
    counts.back() = m_atoms;
    do {
      visit(counts, m_triangle->Multinomial(m_atoms, counts));
    } while (Advance(counts));
  }

 private:
  static bool Advance(std::vector<unsigned int>& counts);

  unsigned int m_isotopes;
  unsigned int m_atoms;
  boost::shared_ptr<const CPascalTriangle> m_triangle = CPascalTriangle::GetSharedInstance();
};

// The lines of so many atoms of one element, with their probabilities as intensities.
class CElementalIsotopomer {
 public:
  CElementalIsotopomer(unsigned int atoms, std::vector<double> masses,
                       std::vector<double> abundances, double width);

  // Whether Calculate ends in reasonable time.
  bool IsFeasible() const;
  // Merges the lines at the width and keeps those that reach this share of the strongest.
  void Calculate(double threshold);
  const internal::LineList& Lines() const { return m_lines; }

 private:
  unsigned int m_atoms;
  std::vector<double> m_masses;
  std::vector<double> m_abundances;
  CMultinomialExpansion m_expansion;
  double m_width;
  internal::LineList m_lines;
};

// The lines of a molecule: every combination of one line of each element.
class CIsotopeCluster {
 public:
  CIsotopeCluster(std::vector<CElementalIsotopomer> elements, double width, double threshold)
      : m_elements(std::move(elements)), m_width(width), m_threshold(threshold) {}

  // False when there are too many lines to go through.
  bool Calculate();
  // In ascending mass, with their probabilities as intensities.
  const internal::LineList& Lines() const { return m_lines; }

 private:
  void EnumerateCombinations();
  void erase(double threshold);

  std::vector<CElementalIsotopomer> m_elements;
  double m_width;
  double m_threshold;
  internal::LineList m_lines;
};

}  // namespace ZELM::QTX
