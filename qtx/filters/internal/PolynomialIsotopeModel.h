#pragma once

#include <array>
#include <span>
#include <vector>

namespace ZELM::QTX {

// The first seven isotope peaks of a peptide from its mass alone, in a few dozen multiplications:
// their heights are polynomials of the mass, which hold up to about 4000 Da.
class CPolynomialIsotopeModel {
 public:
  // The pattern begins with the monoisotopic peak at mz, and ends before the first peak that is not
  // above the cutoff. Intensities are relative to the largest of the seven. The charge is positive.
  void CalculatePattern(double mz, int charge, double cutoff);

  std::span<const double> Masses() const { return std::span(m_masses).first(m_count); }
  std::span<const double> Intensities() const { return std::span(m_intensities).first(m_count); }
  void GetMasses(std::vector<double>& masses) const;
  void GetIntensities(std::vector<double>& intensities) const;
  unsigned int GetIndexOfLargestPeak() const;

 private:
  static constexpr std::size_t kPeaks = 7;

  std::size_t m_count = 0;
  std::array<double, kPeaks> m_masses{};
  std::array<double, kPeaks> m_intensities{};
};

}  // namespace ZELM::QTX
