#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX {

// Takes the baseline off a spectrum that follows the median of its segments (CBaseLine). The result
// holds the baseline and the noise as functions of the mass, and the global noise.
//
// With a calibrator in the settings the masses x are replaced by those that it gives. Intensities
// outside the range of masses stay as they are.
class CMedianBaseLineImp
    : public internal::FilterStrategy<CMedianBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_POINTER, FILTER_ARRAYSIZE, or the status of the histogram noise where the settings ask
  // for it. A baseline that cannot be estimated gives the code of CBaseLine, an empty result and
  // unchanged intensities: BASELINE_ARRAYSIZE for a range that begins outside the spectrum.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

}  // namespace ZELM::QTX
