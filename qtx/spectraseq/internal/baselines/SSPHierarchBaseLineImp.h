#pragma once

#include "qtx/spectraseq/internal/baselines/SpectraSeqProcImp.h"

namespace ZELM::QTX {

// The baseline of a run from a SpectrumPyramid. What goes into it are the intensities, their
// roughness from spectrum to spectrum, or the sum of both, which lies above the noise.
class CSSPHierarchBaseLineImp
    : public internal::RunBaseLine<CSSPHierarchBaseLineImp, CHierarchBaseLineParameter> {
 private:
  std::vector<internal::BaseLineNode> FindNodes(const CSpectraSeqData& run,
                                                const std::vector<double>& times,
                                                std::size_t points,
                                                ERRORCODES& error) const override;
  IRequest* Request() const override;
  unsigned int CountSegments(unsigned int spectra) const;
};

}  // namespace ZELM::QTX
