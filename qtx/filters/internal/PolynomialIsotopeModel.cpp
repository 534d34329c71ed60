/*
 * Computes an isotope pattern by evaluating one fourth-degree polynomial per peak, scaling the
 * heights to the largest and ending the list at the first one not above the cutoff. The getters
 * see only the m_count entries that remain.
 */
#include "qtx/filters/internal/PolynomialIsotopeModel.h"

#include <algorithm>

namespace ZELM::QTX {
namespace {

constexpr double kMassCentre = 2000.0;
// Maps masses from 0 to 4000 onto -1 to 1; mass 1000 becomes -0.5.
constexpr double kMassScale = 0.0005;

struct Peak {
  double offset;
  double minimalMass;
  double coefficients[5];  // of the scaled mass, the constant first
};
constexpr Peak kModel[] = {
    {0.0, 0.0, {0.314195, -0.370409, 0.216913, -0.0827579, 0.0206948}},
    {1.000273, 0.0, {0.337204, -0.0610601, -0.164455, 0.168811, -0.0701839}},
    {2.000546, 100.0, {0.208364, 0.156175, -0.133503, -0.0294376, 0.0484747}},
    {3.000819, 400.0, {0.0939907, 0.145823, -0.00416668, -0.0436301, 0.011686}},
    {4.001092, 700.0, {0.0343078, 0.0819915, 0.0352568, -0.0173151, -0.00181677}},
    {5.001365, 1100.0, {0.0101069, 0.0354489, 0.0304018, -0.000564858, -0.00376739}},
    {6.001638, 1200.0, {0.00183285, 0.0120307, 0.0195524, 0.004894, -0.00508747}},
};

}  // namespace

void CPolynomialIsotopeModel::CalculatePattern(double mz, int charge, double cutoff) {
  const double mass = charge * mz;
  const double x = (mass - kMassCentre) * kMassScale;
  double largest = 0.0;
  for (std::size_t j = 0; j < kPeaks; ++j) {
    const double* c = kModel[j].coefficients;
    const double height = (((c[4] * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0];
    // Below its minimal mass a peak counts as absent, whatever the polynomial gives.
    m_intensities[j] = mass < kModel[j].minimalMass ? 0.0 : height;
    largest = std::max(largest, m_intensities[j]);
  }
  for (m_count = 0; m_count < kPeaks; ++m_count) {
    const double intensity = m_intensities[m_count] / largest;
    // At mass 2000 x is 0 and the heights are the constants, so the first peak gets 0.314195 /
    // 0.337204 = 0.93. Negated like this, the test also stops at NaN.
    if (!(intensity > cutoff)) break;
    // A negative cutoff lets negative heights through; they become 0.
    m_intensities[m_count] = std::max(intensity, 0.0);
    m_masses[m_count] = kModel[m_count].offset / charge + mz;
  }
}

void CPolynomialIsotopeModel::GetMasses(std::vector<double>& masses) const {
  masses.assign(Masses().begin(), Masses().end());
}

void CPolynomialIsotopeModel::GetIntensities(std::vector<double>& intensities) const {
  intensities.assign(Intensities().begin(), Intensities().end());
}

unsigned int CPolynomialIsotopeModel::GetIndexOfLargestPeak() const {
  // The first of equal peaks wins, and an empty pattern gives 0.
  return static_cast<unsigned int>(std::ranges::max_element(Intensities()) - Intensities().begin());
}

}  // namespace ZELM::QTX
