/*
 * Keeps the peak positions of a deconvoluted compound and compares two such compounds. Whether the
 * positions are set is a flag of its own beside the vector, so an empty list can count as set. The
 * comparison demands that both sides have the same values set before it looks at numbers.
 */
#include "qtx/kirn/KirnDeconvolutionResults.h"

#include <algorithm>

#include "qtx/foundation/internal/RecordFields.h"

namespace ZELM::QTX {

using namespace internal;

void CKirnDeconvolutionResults::Set_PeakIndices(const std::vector<unsigned int>& indices) {
  m_peakIndices = indices;
  m_hasPeakIndices = true;
}

bool CKirnDeconvolutionResults::Get_PeakIndices(std::vector<unsigned int>& indices) const {
  if (m_hasPeakIndices) indices = m_peakIndices;
  return m_hasPeakIndices;
}

unsigned int CKirnDeconvolutionResults::Get_PeakIndicesSize() const {
  // Positions written through the reference alone are not counted, so this can be 0 while the
  // vector holds entries.
  return m_hasPeakIndices ? static_cast<unsigned int>(m_peakIndices.size()) : 0;
}

bool CKirnDeconvolutionResults::CheckEquivalence(const CKirnDeconvolutionResults& other,
                                                 double absMass, double absIndex,
                                                 double absIntensity, double relMass,
                                                 double relIndex, double relIntensity,
                                                 double relWidth, double relArea,
                                                 double relQuality) const {
  using enum PeakQuantity;
  // The limits for index, width and quality only complete the set; no value compared below is of
  // these kinds.
  const PeakTolerances tolerances{absMass,      absIndex, absIntensity, relMass,   relIndex,
                                  relIntensity, relWidth, relArea,      relQuality};
  const auto agree = [&](PeakQuantity quantity, const Setting<double>& a,
                         const Setting<double>& b) {
    // Two unset values agree, and one set value against an unset one does not, whatever the
    // tolerances.
    return a.Has() == b.Has() && (!a.Has() || tolerances.Agree(quantity, a.Value(), b.Value()));
  };
  const auto peaksAgree = [&](const auto& a, const auto& b) {
    return tolerances.Agree(kMass, a.first, b.first) &&
           tolerances.Agree(kIntensity, a.second, b.second);
  };
  // When neither masses nor intensities are to be compared, the isotope patterns are skipped
  // altogether, even if their lengths differ. Otherwise they must be equally long and agree peak
  // by peak in the stored order.
  const bool comparesPeaks = tolerances.Compares(kMass) || tolerances.Compares(kIntensity);

  // Positions must match exactly and in order. For the standard deviations only their presence
  // counts.
  return m_hasPeakIndices == other.m_hasPeakIndices && m_peakIndices == other.m_peakIndices &&
         agree(kMass, m_massM, other.m_massM) && agree(kMass, m_massMH, other.m_massMH) &&
         m_stdDevPPM.Has() == other.m_stdDevPPM.Has() &&
         m_stdDevDa.Has() == other.m_stdDevDa.Has() &&
         agree(kIntensity, m_sumIntensity, other.m_sumIntensity) &&
         agree(kArea, m_sumArea, other.m_sumArea) &&
         m_distribution.Has() == other.m_distribution.Has() &&
         (!comparesPeaks ||
          std::ranges::equal(m_distribution.Value(), other.m_distribution.Value(), peaksAgree));
}

}  // namespace ZELM::QTX
