// The pattern over nominal masses is the convolution of the patterns of all atoms, and so its
// Fourier transform is the product of theirs. Bin k of the grid lies k mass numbers above the
// lightest isotopologue.

#include "qtx/isotopes/internal/IsoDist.h"

#include <bit>
#include <cmath>
#include <complex>
#include <optional>

#include "qtx/chemistry/SumFormulaProperties.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/isotopes/internal/FineStructure.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Complex = std::complex<double>;

constexpr double kLowestNominalThreshold = 0.001;
constexpr double kDeviationsOnGrid = 10.0;
constexpr double kLongestGrid = 1 << 20;
// Below this probability the transforms' rounding hides the mean mass of a bin.
constexpr double kLowestReliableProbability = 1e-12;

bool HasAllElements(const AC* composition) {
  return composition != nullptr &&
         std::ranges::all_of(*composition, [](const auto& entry) { return bool(entry.first); });
}

CAtoms::Isotope Lightest(const CAtoms& element) {
  return element.Isotopes()[element.GetIndexFirstAbundandIsotope()];
}

bool Occurs(const CAtoms::Isotope& isotope) { return isotope.abundance > 0.0; }

double TotalAbundance(const CAtoms& element) {
  double total = 0.0;
  for (const CAtoms::Isotope& isotope : element.Isotopes()) {
    if (Occurs(isotope)) total += isotope.abundance;
  }
  return total;
}

// The transform is cyclic: what lies beyond the grid would come back at its low end. It holds the
// mean, ten deviations on top, and one more atom of the heaviest isotope. The record's own variance
// would not do, since a host may have left its abundances negative or unscaled.
std::optional<int> CalcTransformLength(const AC& composition) {
  double mean = 0.0, variance = 0.0, widest = 0.0;
  for (const auto& [element, count] : composition) {
    const double total = TotalAbundance(*element);
    double meanOffset = 0.0, meanSquare = 0.0;
    for (const CAtoms::Isotope& isotope : element->Isotopes()) {
      if (!Occurs(isotope)) continue;
      if (!std::isfinite(isotope.mass)) return std::nullopt;
      const double offset = double(isotope.massNumber) - Lightest(*element).massNumber;
      meanOffset += offset * isotope.abundance / total;
      meanSquare += offset * offset * isotope.abundance / total;
      widest = std::max(widest, offset);
    }
    if (!std::isfinite(count) || !std::isfinite(meanSquare)) return std::nullopt;
    mean += std::max(count, 0.0) * meanOffset;
    variance += std::max(count, 0.0) * VarianceFromMeans(meanSquare, meanOffset);
  }
  const double length =
      std::max(std::trunc(2.0 * kDeviationsOnGrid * std::sqrt(variance + 1.0) + 0.5),
               mean + kDeviationsOnGrid * std::sqrt(variance) + widest + 1.0);
  if (!(length <= kLongestGrid)) return std::nullopt;
  return static_cast<int>(std::bit_ceil(static_cast<unsigned int>(std::ceil(length))));
}

// At one frequency: the transform of the probabilities, and that of the probabilities times the
// mass defects. Defects add where probabilities multiply, which is the product rule.
struct Transformed {
  Complex probability = 1.0;
  Complex defect = 0.0;

  Transformed operator*(const Transformed& other) const {
    return {probability * other.probability,
            defect * other.probability + probability * other.defect};
  }
};

Complex WholePower(Complex base, std::uint64_t exponent) {
  Complex power = 1.0;
  for (; exponent != 0; exponent /= 2, base *= base) {
    if (exponent % 2 == 1) power *= base;
  }
  return power;
}

// So many atoms of one kind. A fractional power is a pattern only when the lightest isotope
// outweighs all others together; for other elements the two nearest whole counts are mixed.
Transformed Power(const Transformed& atom, double count, bool lightestPrevails) {
  const double whole = std::floor(count);
  const double part = count - whole;
  Transformed power;
  if (count < 0.0 || (part > 0.0 && lightestPrevails)) {
    const Complex allButOne = std::pow(atom.probability, count - 1.0);
    return {allButOne * atom.probability, count * allButOne * atom.defect};
  }
  if (whole > 0.0) {
    const Complex allButOne =
        WholePower(atom.probability, SaturatingCast<std::uint64_t>(whole) - 1);
    power = {allButOne * atom.probability, whole * allButOne * atom.defect};
  }
  if (part == 0.0) return power;
  return power * Transformed{1.0 - part + part * atom.probability, part * atom.defect};
}

// The pattern of a molecule as its atoms are added. The defect of an isotope is what it weighs more
// than the lightest one, less the difference of their mass numbers.
class Convolution {
 public:
  Convolution(RealTransform& transform, int length)
      : m_transform(transform),
        m_length(length),
        m_probabilities(length),
        m_defects(length),
        m_probabilitySpectrum(length / 2 + 1),
        m_defectSpectrum(length / 2 + 1),
        m_molecule(length / 2 + 1) {}

  void AddAtoms(const CAtoms& element, double count) {
    const double total = TotalAbundance(element);
    std::ranges::fill(m_probabilities, 0.0);
    std::ranges::fill(m_defects, 0.0);
    for (const CAtoms::Isotope& isotope : element.Isotopes()) {
      if (!Occurs(isotope)) continue;
      const int offset = isotope.massNumber - Lightest(element).massNumber;
      m_probabilities[offset] = isotope.abundance / total;
      m_defects[offset] =
          m_probabilities[offset] * (isotope.mass - Lightest(element).mass - offset);
    }
    m_transform.Forward(m_length, m_probabilities.data(), m_probabilitySpectrum.data());
    m_transform.Forward(m_length, m_defects.data(), m_defectSpectrum.data());
    for (std::size_t k = 0; k < m_molecule.size(); ++k) {
      m_molecule[k] = m_molecule[k] * Power({m_probabilitySpectrum[k], m_defectSpectrum[k]}, count,
                                            m_probabilities[0] > 0.5);
    }
  }

  // Each bin's probability, and below its mean defect, once all atoms are in.
  const std::vector<double>& Finish() {
    for (std::size_t k = 0; k < m_molecule.size(); ++k) {
      m_probabilitySpectrum[k] = m_molecule[k].probability / double(m_length);
      m_defectSpectrum[k] = m_molecule[k].defect / double(m_length);
    }
    m_transform.Backward(m_length, m_probabilitySpectrum.data(), m_probabilities.data());
    m_transform.Backward(m_length, m_defectSpectrum.data(), m_defects.data());
    return m_probabilities;
  }
  double MeanDefect(int bin) const { return m_defects[bin] / m_probabilities[bin]; }

 private:
  RealTransform& m_transform;
  int m_length;
  std::vector<double> m_probabilities, m_defects;
  std::vector<Complex> m_probabilitySpectrum, m_defectSpectrum;
  std::vector<Transformed> m_molecule;
};

// Evenly spaced masses for the bins, with the mean and the variance of the exact masses.
struct EvenMasses {
  explicit EvenMasses(const AC& composition) {
    const CSumFormulaProperties sums;
    const double ratio = sums.VarianceAve(composition) / sums.VarianceInt(composition);
    spacing = std::isfinite(ratio) && ratio > 0.0 ? std::sqrt(ratio) : 1.0;
    first = sums.AveMolecularWeight(composition) +
            spacing *
                (sums.LowestMolecularNomWeight(composition) - sums.IntMolecularWeight(composition));
  }
  double At(int bin) const { return first + spacing * bin; }

  double first, spacing;
};

// The isotopologues of some nominal masses are all too weak to be kept. The exact mode knows how
// much they have together: each such mass above the threshold gets one line, at its mean mass.
void AddMissingNominalMasses(const AC& composition, double threshold, LineList& lines) {
  constexpr double kLeastToAdd = 1e-9;  // of the strongest; the transforms are exact to 1e-16
  CIsoDist exact(&composition, 0);
  if (lines.empty() || exact.Calculate(0.0) != CQTXError::QTX_OK) return;
  const LineList& nominal = exact.Lines();
  std::vector<double> kept(nominal.size());
  for (std::size_t i = 0; i < lines.size(); ++i) {
    kept[NearestIndex(nominal.masses, lines.masses[i])] += lines.intensities[i];
  }
  double ofLines = 0.0, ofMasses = 0.0;
  for (std::size_t k = 0; k < nominal.size(); ++k) {
    ofLines += kept[k];
    if (kept[k] > 0.0) ofMasses += nominal.intensities[k];
  }
  for (std::size_t k = 0; k < nominal.size(); ++k) {
    if (kept[k] > 0.0 || !(nominal.intensities[k] > std::max(threshold, kLeastToAdd))) continue;
    const auto place =
        std::ranges::lower_bound(lines.masses, nominal.masses[k]) - lines.masses.begin();
    lines.masses.insert(lines.masses.begin() + place, nominal.masses[k]);
    lines.intensities.insert(lines.intensities.begin() + place,
                             nominal.intensities[k] * ofLines / ofMasses);
  }
}

}  // namespace

CQTXError::ERRORCODES CIsoDist::Calculate(double threshold) {
  return CalculateOnGrid(Mode::kExact, threshold);
}

CQTXError::ERRORCODES CIsoDist::CalculateNominal(double threshold) {
  return CalculateOnGrid(Mode::kNominal, std::max(threshold, kLowestNominalThreshold));
}

CQTXError::ERRORCODES CIsoDist::CalculateOnGrid(Mode mode, double threshold) try {
  if (!HasAllElements(m_composition)) return CQTXError::UNKNOWN;
  const std::optional<int> length = CalcTransformLength(*m_composition);
  if (!length) return CQTXError::FFT_ARRAYSIZE;

  Convolution molecule(m_transform, *length);
  bool hasAtoms = false;
  for (const auto& [element, count] : *m_composition) {
    if (count == 0.0 || (count < 0.0 && mode == Mode::kExact)) continue;
    molecule.AddAtoms(*element, count);
    hasAtoms = true;
  }
  const std::vector<double>& probabilities = molecule.Finish();
  if (!AllFinite(probabilities)) return CQTXError::UNKNOWN;

  m_lines.masses.clear();
  m_lines.intensities.clear();
  if (mode == Mode::kExact && !hasAtoms) return CQTXError::QTX_OK;
  const EvenMasses even(*m_composition);
  const double lightest = CSumFormulaProperties().MonoisotopicMolecularWeight(*m_composition);
  const double largest = std::ranges::max(probabilities);
  for (int bin = 0; bin < *length; ++bin) {
    const double intensity = probabilities[bin] / largest;
    if (!(intensity > threshold)) continue;
    const bool exact = mode == Mode::kExact && probabilities[bin] > kLowestReliableProbability;
    m_lines.Add(exact ? lightest + bin + molecule.MeanDefect(bin) : even.At(bin), intensity);
  }
  m_lines.ApplyCharge(m_charge);
  return CQTXError::QTX_OK;
} catch (const RealTransform::MissingPlan&) {
  return CQTXError::FFT_POINTER;
}

int CIsoDist::CalculateFineStructure(double threshold, double resolution) {
  constexpr double kLowestResolution = 4.0;
  constexpr double kMostAtoms = 1000.0;
  if (!HasAllElements(m_composition)) return CQTXError::UNKNOWN;
  const double width = 1.0 / std::max(kLowestResolution, resolution);

  std::vector<CElementalIsotopomer> elements;
  AC wholeAtoms;
  for (const auto& [element, count] : *m_composition) {
    if (!std::isfinite(count) || std::trunc(count) > kMostAtoms) return Calculate(threshold);
    if (count <= 0.5) continue;
    LineList isotopes;
    for (const CAtoms::Isotope& isotope : element->Isotopes()) {
      if (Occurs(isotope)) isotopes.Add(isotope.mass, isotope.abundance);
    }
    elements.emplace_back(static_cast<unsigned int>(count), isotopes.masses, isotopes.intensities,
                          width);
    wholeAtoms.emplace_back(element, std::trunc(count));
  }
  CIsotopeCluster cluster(std::move(elements), width, threshold);
  if (!cluster.Calculate()) return Calculate(threshold);
  m_lines = cluster.Lines();
  AddMissingNominalMasses(wholeAtoms, threshold, m_lines);
  m_lines.ScaleToStrongest();
  m_lines.ApplyCharge(m_charge);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
