#pragma once

#include <optional>

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"

namespace ZELM::QTX::internal {

// Fits a parabola around every point. Besides whole signals it takes traces that arrive piece by
// piece; such an object belongs to one trace until it gets new settings. Initialize() starts one.
template <class Parameter>
class ParabolaSmoothing : public SignalSmoothing<Parameter> {
 public:
  // Filters once the segment of the trace that begins at start, up to the index end. The error is
  // written on failure alone: set it to 1 before the first call.
  void FilterRange(std::vector<double>* /*x*/, std::vector<double>* in, std::vector<double>* out,
                   unsigned int start, unsigned int end, int& error) {
    if (!m_trace) this->Initialize(error);
    m_trace->FilterRange(in, out, start, end, error);
  }

 protected:
  std::optional<IncrementalParabolaFilter> m_trace;
};

}  // namespace ZELM::QTX::internal
