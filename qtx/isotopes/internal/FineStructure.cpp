/*
 * Calculates the isotopic fine structure of a molecule from that of its elements. Each element
 * enumerates the ways to share its atoms among its isotopes, merges close lines and drops weak
 * ones. The cluster then multiplies the elements' lines with one another, drops weak products and
 * merges again. Limits on the number of terms and products are checked before the costly steps,
 * and Calculate returns false when one is exceeded.
 */
#include "qtx/isotopes/internal/FineStructure.h"

#include <cmath>
#include <cstdio>
#include <map>
#include <utility>

#include "qtx/foundation/internal/NumberText.h"
#include "qtx/isotopes/internal/MergeLines.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

constexpr double kMostLines = 1.1e7;
constexpr double kMostLinesOfElement = 1e6;
constexpr std::size_t kMostIsotopes = 11;

// For the few terms whose coefficient is beyond a double.
double ProbabilityByLogarithms(unsigned int atoms, const std::vector<unsigned int>& counts,
                               const std::vector<double>& abundances) {
  const auto triangle = CPascalTriangle::GetSharedInstance();
  double logarithm = 0.0;
  for (std::size_t j = 0; j < counts.size(); ++j) {
    // The coefficient is a product of binomials, each choosing from the atoms still left. Five
    // atoms as 2, 2, 1 give 10 * 3 * 1 = 30. Adding logarithms lets a huge coefficient and tiny
    // powers cancel before the exponential is taken.
    logarithm +=
        std::log(triangle->Binomial(atoms, counts[j])) + counts[j] * std::log(abundances[j]);
    atoms -= counts[j];
  }
  return std::exp(logarithm);
}

LineList LinesFrom(double lowestIntensity, const LineList& lines) {
  LineList kept;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (lines.intensities[i] >= lowestIntensity) kept.Add(lines.masses[i], lines.intensities[i]);
  }
  return kept;
}

// The summed intensity at each whole distance from the lightest mass.
std::map<double, double> SumsByNominalMass(const LineList& lines, double lightest) {
  std::map<double, double> sums;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    sums[std::round(lines.masses[i] - lightest)] += lines.intensities[i];
  }
  return sums;
}

}  // namespace

// The lowest isotope but the first that has atoms gives one up. The isotope below it takes that
// atom and those of the first.
bool CMultinomialExpansion::Advance(std::vector<unsigned int>& counts) {
  // Two atoms in three isotopes go 002, 011, 101, 020, 110, 200, after which no giver is left.
  const auto giver = std::find_if(counts.begin() + 1, counts.end(), std::identity());
  if (giver == counts.end()) return false;
  // The isotope below the giver is either empty or the first itself, so overwriting it loses no
  // atoms. In the second case the first is read and zeroed before the assignment.
  --*giver;
  *(giver - 1) = std::exchange(counts.front(), 0) + 1;
  return true;
}

// The expansion takes its size from the member, since the parameter has been moved from by then.
// This needs m_masses to be declared before m_expansion.
CElementalIsotopomer::CElementalIsotopomer(unsigned int atoms, std::vector<double> masses,
                                           std::vector<double> abundances, double width)
    : m_atoms(atoms),
      m_masses(std::move(masses)),
      m_abundances(std::move(abundances)),
      m_expansion(static_cast<unsigned int>(m_masses.size()), atoms),
      m_width(width) {}

bool CElementalIsotopomer::IsFeasible() const {
  // Twenty atoms of ten isotopes already have Binomial(29, 20) = 10015005 terms, too many.
  return m_masses.size() <= kMostIsotopes && m_expansion.NumberOfTerms() <= kMostLinesOfElement;
}

void CElementalIsotopomer::Calculate(double threshold) {
  std::vector<std::vector<double>> powers;
  for (const double abundance : m_abundances) {
    // Entry k is the abundance to the power k. Entry 0 is 1, so an isotope without atoms leaves
    // the product alone.
    std::vector<double>& row = powers.emplace_back(m_atoms + 1, 1.0);
    for (unsigned int k = 1; k <= m_atoms; ++k) row[k] = row[k - 1] * abundance;
  }
  m_lines = {};
  m_expansion.Enumerate([&](const std::vector<unsigned int>& counts, double coefficient) {
    double mass = 0.0, probability = coefficient;
    for (std::size_t j = 0; j < counts.size(); ++j) {
      mass += counts[j] * m_masses[j];
      probability *= powers[j][counts[j]];
    }
    // Infinity times a power that has underflowed to 0 would be NaN, so the product is replaced as
    // a whole.
    if (std::isinf(coefficient))
      probability = ProbabilityByLogarithms(m_atoms, counts, m_abundances);
    m_lines.Add(mass, probability);
  });
  // Merging comes before the threshold, so weak lines that lie close together can add up and stay.
  if (m_width > 0.0) MergeLinesInMassWindows(m_width, m_lines.masses, m_lines.intensities);
  m_lines = LinesFrom(threshold * m_lines.Largest(), m_lines);
}

bool CIsotopeCluster::Calculate() {
  if (!std::ranges::all_of(m_elements, &CElementalIsotopomer::IsFeasible)) return false;
  double combinations = 1.0;
  for (CElementalIsotopomer& element : m_elements) {
    element.Calculate(m_threshold);
    combinations *= static_cast<double>(element.Lines().size());
    // Stops before the next element is calculated and before any products are stored.
    if (combinations > kMostLines) return false;
  }
  EnumerateCombinations();
  std::printf("CalcProperties, Size %d\n", static_cast<int>(m_lines.size()));
  // The lightest and heaviest mass of an empty list are undefined, and a cluster without elements
  // has no lines.
  if (!m_lines.empty()) erase(m_threshold);
  MergeLinesInMassWindows(m_width, m_lines.masses, m_lines.intensities);
  return true;
}

void CIsotopeCluster::EnumerateCombinations() {
  m_lines = {};
  // A line of mass 0 and probability 1 passes the first element's lines on unchanged.
  if (!m_elements.empty()) m_lines.Add(0.0, 1.0);
  for (const CElementalIsotopomer& element : m_elements) {
    const LineList before = std::exchange(m_lines, {});
    const LineList& own = element.Lines();
    for (std::size_t j = 0; j < own.size(); ++j) {
      for (std::size_t i = 0; i < before.size(); ++i) {
        m_lines.Add(before.masses[i] + own.masses[j], before.intensities[i] * own.intensities[j]);
      }
    }
  }
}

// Drops the weak lines. The others of the same nominal mass share their probability.
void CIsotopeCluster::erase(double threshold) {
  // Taken from all lines, so that the sums before and after the dropping use the same bins.
  const auto [lightest, heaviest] = std::ranges::minmax(m_lines.masses);
  const double largest = m_lines.Largest();
  LineList kept = LinesFrom(threshold * largest, m_lines);
  const auto text = [](double value) { return FormatFixed(value, 6); };
  std::printf("CIsotopeCluster::erase, dMinMass %s dMaxMass %s\n", text(lightest).c_str(),
              text(heaviest).c_str());
  std::printf("CIsotopeCluster::erase, dMax %s ProbabilityThreshold %s\n", text(largest).c_str(),
              text(threshold).c_str());
  std::printf("CElementalIsotopomer::erase, Index %d nEntries %d\n", static_cast<int>(kept.size()),
              static_cast<int>(m_lines.size()));

  // If lines of 0.3, 0.1 and 0.001 share a bin and the last is dropped, the others grow by 0.401 /
  // 0.4, to 0.30075 and 0.10025. A bin that loses all its lines loses its probability too.
  auto before = SumsByNominalMass(m_lines, lightest);
  auto after = SumsByNominalMass(kept, lightest);
  for (std::size_t i = 0; i < kept.size(); ++i) {
    const double bin = std::round(kept.masses[i] - lightest);
    // With a threshold of 0, lines of zero intensity are kept, and a bin of such lines would
    // divide by 0.
    if (after[bin] > 0.0) kept.intensities[i] *= before[bin] / after[bin];
  }
  m_lines = std::move(kept);
}

}  // namespace ZELM::QTX
