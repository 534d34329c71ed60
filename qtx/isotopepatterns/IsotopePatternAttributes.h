#pragma once

#include <vector>

#include "qtx/isotopepatterns/IsotopePattern.h"

namespace ZELM::QTX {

// One isotope pattern: its peaks by ascending mass (m/z when it was made for a charge), and the
// four masses by which it can be named.
class CIsotopePatternAttributes {
 public:
  CIsotopePatternAttributes() = default;
  CIsotopePatternAttributes(const CIsotopePatternAttributes&) = default;
  CIsotopePatternAttributes(CIsotopePatternAttributes&&) = default;
  CIsotopePatternAttributes& operator=(const CIsotopePatternAttributes&) = default;
  CIsotopePatternAttributes& operator=(CIsotopePatternAttributes&&) = default;
  virtual ~CIsotopePatternAttributes() = default;

  // There is an intensity for each mass. Areas may be missing, all of them or the last ones.
  const std::vector<double>& Get_Masses() const { return m_masses; }
  const std::vector<double>& Get_Intensities() const { return m_intensities; }
  const std::vector<double>& Get_Area() const { return m_areas; }
  void Get_Masses(std::vector<double>& masses) const { masses = m_masses; }
  void Get_Intensities(std::vector<double>& intensities) const { intensities = m_intensities; }
  void Get_Area(std::vector<double>& areas) const { areas = m_areas; }
  void Set_Masses(const std::vector<double>& masses) { m_masses = masses; }
  void Set_Intensities(const std::vector<double>& intensities) { m_intensities = intensities; }
  void Set_Area(const std::vector<double>& areas) { m_areas = areas; }

  unsigned int Get_IndexLargestPeak() const { return m_indexLargestPeak; }
  void Set_IndexLargestPeak(unsigned int index) { m_indexLargestPeak = index; }

  double Get_MassRealMonoisotopicPeak() const { return m_realMonoisotopicMass; }
  double Get_MassMonoisotopicPeak() const { return m_monoisotopicMass; }
  double Get_MassLargestPeak() const { return m_largestPeakMass; }
  double Get_MassAveragePeak() const { return m_averageMass; }
  void Set_MassRealMonoisotopicPeak(double mass) { m_realMonoisotopicMass = mass; }
  void Set_MassMonoisotopicPeak(double mass) { m_monoisotopicMass = mass; }
  void Set_MassLargestPeak(double mass) { m_largestPeakMass = mass; }
  void Set_MassAveragePeak(double mass) { m_averageMass = mass; }
  // One of the four; the monoisotopic mass for an unknown kind.
  double Get_Mass(const IIsotopePattern::E_KIND_OF_MASS& kind) const;

  // These change the peaks alone. The four masses and the index of the largest peak stay.
  void MultiplyIntensity(double factor);
  void MultiplyArea(double factor);
  void ShiftPattern(double shift);
  // Keeps the peaks that reach this share of the largest intensity.
  void ThresholdPattern(double share);
  // Puts a point of intensity 0 halfway between each two of at least three peaks. Scoring counts
  // signal that is measured there against the pattern.
  void ZeroFill_Pattern();

 private:
  friend class CRepresentativeIsotopePattern;  // blends into the memory that is there

  std::vector<double> m_masses;
  std::vector<double> m_intensities;
  std::vector<double> m_areas;
  unsigned int m_indexLargestPeak = 0;
  double m_realMonoisotopicMass = 0.0;
  double m_monoisotopicMass = 0.0;
  double m_largestPeakMass = 0.0;
  double m_averageMass = 0.0;
};

}  // namespace ZELM::QTX
