#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"

namespace ZELM::QTX {

// Takes a baseline off a spectrum that straight lines make between a few nodes. The nodes are what
// is left of the spectrum after it was smoothed and halved over and over, by a rule that does not
// follow peaks. The result holds the baseline, the noise as a function of the mass, which is made
// in the same way from the roughness of the spectrum, and the average noise.
class CHierarchBaseLineImp
    : public internal::FilterStrategy<CHierarchBaseLineParameter, CBaseLineFilterImp> {
 public:
  // FILTER_POINTER, FILTER_ARRAYSIZE for masses x that do not match, or
  // FILTER_INVALID_PARAMETER_VALUE for a start mass beyond the spectrum. Less than two points, or
  // not more of them than segments, stay as they are and have no baseline, which is no error.
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 private:
  std::vector<double> m_series;  // kept for the sake of its memory
};

}  // namespace ZELM::QTX
