#pragma once

#include "qtx/spectraseq/internal/baselines/SpectraSeqProcImp.h"

namespace ZELM::QTX {

// The baseline of a run from medians. The run is cut into segments; the node at each of their ends
// is estimated from the segments that meet there. The last spectrum belongs to none.
class CSSPConstBaseLineImp
    : public internal::RunBaseLine<CSSPConstBaseLineImp, CSlidingBaseLineParameter> {
 private:
  std::vector<internal::BaseLineNode> FindNodes(const CSpectraSeqData& run,
                                                const std::vector<double>& times,
                                                std::size_t points,
                                                ERRORCODES& error) const override;
};

}  // namespace ZELM::QTX
