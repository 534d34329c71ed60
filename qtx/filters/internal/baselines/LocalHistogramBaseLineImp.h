#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX {

// Takes a baseline off a spectrum that follows the most frequent intensity. Windows of equal width
// are placed over the masses, by default 15 side by side. The peak in the histogram of the
// intensities of each gives the baseline by its place and the noise by its width at half maximum.
// Straight lines connect them. The result holds both as functions of the mass, and the average
// noise.
class CLocalHistogramBaseLineImp
    : public internal::FilterStrategy<CLocalHistogramBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_NOTINIT without at least two masses x, in ascending order, with an intensity y each, and
  // FILTER_INVALID_PARAMETER_VALUE for a range of masses without points.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
};

}  // namespace ZELM::QTX
