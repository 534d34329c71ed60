#pragma once

#include <vector>

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"
#include "qtx/numerics/filters1d/internal/SlidingSumDerivative.h"

namespace ZELM::QTX {

// The derivative by the index, from the difference of the sums over the points on either side.
class CSlidingSumDerivativeImp : public internal::SignalSmoothing<CSlidingSumParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;

 private:
  internal::SlidingSumDerivative m_derivative;
};

}  // namespace ZELM::QTX
