#pragma once

#include <utility>
#include <vector>

#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX {

// One compound that a charge deconvolution has put together from its charge states. Masses are in
// daltons. A getter writes its argument only when the value was set, and tells whether it was.
class CKirnDeconvolutionResults {
 public:
  using Distribution = std::vector<std::pair<double, double>>;  // masses with their intensities

  // The positions of its peaks in the peak list. Writing through the reference does not count as
  // setting them, and the size is 0 as long as they are not set.
  void Set_PeakIndices(const std::vector<unsigned int>& indices);
  bool Get_PeakIndices(std::vector<unsigned int>& indices) const;
  std::vector<unsigned int>& Get_PeakIndicesRef() { return m_peakIndices; }
  const std::vector<unsigned int>& Get_PeakIndicesConstRef() const { return m_peakIndices; }
  unsigned int Get_PeakIndicesSize() const;

  // The neutral mass, and that with one charge carrier.
  void Set_MassM(double mass) { m_massM.Set(mass); }
  bool Get_MassM(double& mass) const { return m_massM.Get(mass); }
  void Set_MassMH(double mass) { m_massMH.Set(mass); }
  bool Get_MassMH(double& mass) const { return m_massMH.Get(mass); }

  // How well the charge states agree on the mass.
  void Set_StdDevMassPPM(double ppm) { m_stdDevPPM.Set(ppm); }
  bool Get_StdDevMassPPM(double& ppm) const { return m_stdDevPPM.Get(ppm); }
  void Set_StdDevMassDa(double daltons) { m_stdDevDa.Set(daltons); }
  bool Get_StdDevMassDa(double& daltons) const { return m_stdDevDa.Get(daltons); }

  // Sums over its peaks.
  void Set_SumIntensity(double intensity) { m_sumIntensity.Set(intensity); }
  bool Get_SumIntensity(double& intensity) const { return m_sumIntensity.Get(intensity); }
  void Set_SumArea(double area) { m_sumArea.Set(area); }
  bool Get_SumArea(double& area) const { return m_sumArea.Get(area); }

  // The isotope pattern of the neutral compound, averaged over the charge states.
  void Set_MeanIsotopeDistributionM(const Distribution& peaks) { m_distribution.Set(peaks); }
  bool Get_MeanIsotopeDistributionM(Distribution& peaks) const { return m_distribution.Get(peaks); }

  // Whether both know the same values, have the same peaks, and agree in masses, intensities and
  // area within the tolerances of tagPeakFinderResult. The standard deviations may differ.
  bool CheckEquivalence(const CKirnDeconvolutionResults& other, double absMass, double absIndex,
                        double absIntensity, double relMass, double relIndex, double relIntensity,
                        double relWidth, double relArea, double relQuality) const;

 private:
  bool m_hasPeakIndices = false;
  std::vector<unsigned int> m_peakIndices;
  internal::Setting<double> m_massM;
  internal::Setting<double> m_massMH;
  internal::Setting<double> m_stdDevPPM;
  internal::Setting<double> m_stdDevDa;
  internal::Setting<double> m_sumIntensity;
  internal::Setting<double> m_sumArea;
  internal::Setting<Distribution> m_distribution;
};

}  // namespace ZELM::QTX
