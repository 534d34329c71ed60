#pragma once

#include "qtx/filters/internal/smoothing/ParabolaSmoothing.h"

namespace ZELM::QTX {

// The derivative, by the index, of the least-squares parabola around every point. The order that is
// set counts for whole signals; traces give their first derivative.
class CSavitskyGolayDerivativeImp : public internal::ParabolaSmoothing<CSGDerivativeParameter> {
 public:
  void Initialize(int& error) override;
  // The last index whose derivative no further piece will change, or -1.
  int Get_LastValidIndex() const { return m_trace ? m_trace->LastValidIndex() : -1; }

 protected:
  int Smooth(std::vector<double>& signal) override;

 private:
  internal::ParabolaFilter MakeFilter() const;
};

}  // namespace ZELM::QTX
