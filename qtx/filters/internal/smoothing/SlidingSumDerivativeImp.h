#pragma once

#include <vector>

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"

namespace ZELM::QTX {

// The derivative by the index, from the difference of the sums over the points on either side. It
// takes signals of any length, with sums that are short enough for them.
class CSlidingSumDerivativeImp : public internal::SignalSmoothing<CSlidingSumParameter> {
 protected:
  int Smooth(std::vector<double>& signal) override;

 private:
  void DeriveByOneWidth(std::vector<double>& signal);
  void DeriveByVaryingWidth(std::vector<double>& signal);

  std::vector<double> m_derivative;  // memory that is kept between calls
};

}  // namespace ZELM::QTX
