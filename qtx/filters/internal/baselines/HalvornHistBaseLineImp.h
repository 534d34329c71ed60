#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX {

// Finds the noise level of ion-trap spectra and leaves the signal as it is. A histogram of the
// logarithms tells noise from peaks in a derivative of the signal; the noise is five times the root
// mean square below that threshold, and nowhere below the floors that the instrument gives. The
// result holds nothing else.
class CHalvornHistBaseLineImp
    : public internal::FilterStrategy<CHalvornHistBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_NOTINIT without intensities y. The positions x do not matter.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

}  // namespace ZELM::QTX
