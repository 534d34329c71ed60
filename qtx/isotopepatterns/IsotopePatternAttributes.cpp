/*
 * Holds an isotope pattern as parallel columns, where one index means the same peak in masses,
 * intensities and areas. Scaling and shifting change a single column, while thresholding and zero
 * filling reshape all three in step. Thresholding after zero filling removes the added points
 * again if the limit is above 0.
 */
#include "qtx/isotopepatterns/IsotopePatternAttributes.h"

#include <algorithm>
#include <utility>

namespace ZELM::QTX {

double CIsotopePatternAttributes::Get_Mass(const IIsotopePattern::E_KIND_OF_MASS& kind) const {
  switch (kind) {
    case IIsotopePattern::REAL_MONOISOTOPIC_PEAK:
      return m_realMonoisotopicMass;
    case IIsotopePattern::AVERAGE_MASS:
      return m_averageMass;
    case IIsotopePattern::LARGEST_PEAK:
      return m_largestPeakMass;
    default:
      return m_monoisotopicMass;
  }
}

void CIsotopePatternAttributes::MultiplyIntensity(double factor) {
  for (double& intensity : m_intensities) intensity *= factor;
}

void CIsotopePatternAttributes::MultiplyArea(double factor) {
  for (double& area : m_areas) area *= factor;
}

void CIsotopePatternAttributes::ShiftPattern(double shift) {
  for (double& mass : m_masses) mass += shift;
}

void CIsotopePatternAttributes::ThresholdPattern(double share) {
  if (m_intensities.empty()) return;
  // Relative to the highest peak: a share of 0.1 turns {5, 100, 20} into {100, 20}.
  const double limit = share * std::ranges::max(m_intensities);
  const std::size_t peaks = std::min(m_masses.size(), m_intensities.size());
  // The intensities decide, and so come last.
  for (std::vector<double>* values : {&m_masses, &m_areas, &m_intensities}) {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < std::min(peaks, values->size()); ++i) {
      // Compacts in place; kept never passes i, so no value is overwritten before it is read.
      if (m_intensities[i] >= limit) (*values)[kept++] = (*values)[i];
    }
    values->resize(kept);
  }
}

void CIsotopePatternAttributes::ZeroFill_Pattern() {
  const std::size_t peaks = m_masses.size();
  if (peaks < 3) return;
  for (std::vector<double>* values : {&m_masses, &m_intensities, &m_areas}) {
    values->resize(peaks);
    values->resize(2 * peaks - 1);
    // Runs from the top so that no value is overwritten before it moves: {a, b, c} becomes {a, 0,
    // b, 0, c}.
    for (std::size_t i = peaks - 1; i > 0; --i) (*values)[2 * i] = std::exchange((*values)[i], 0.0);
  }
  // The added points lie midway, 300.5 between 300 and 301.
  for (std::size_t i = 1; i < m_masses.size(); i += 2) {
    m_masses[i] = (m_masses[i - 1] + m_masses[i + 1]) / 2.0;
  }
}

}  // namespace ZELM::QTX
