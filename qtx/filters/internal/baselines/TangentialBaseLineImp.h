#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX {

// Takes a polygon off a signal that touches it from below. Each of its sides is the lowest line
// from one point to another one within a window; the window shrinks with the flatness of the
// settings, from the whole signal at 0 to a hundredth of it at 1. The last point keeps its
// intensity. There are no results.
class CTangentialBaseLineImp
    : public internal::FilterStrategy<CTangentialBaseLineParameter, CBaseLineFilterImp> {
 public:
  // BASELINE_ARRAYSIZE when a vector is missing. The positions x are not used.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

}  // namespace ZELM::QTX
