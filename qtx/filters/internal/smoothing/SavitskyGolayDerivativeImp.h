#pragma once

#include <optional>

#include "qtx/filters/internal/smoothing/SmoothingFilterImp.h"
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"

namespace ZELM::QTX {

// The derivative, by the index, of the least-squares parabola around every point. Besides whole
// signals it takes traces that arrive piece by piece; such an object belongs to one trace until it
// gets new settings.
class CSavitskyGolayDerivativeImp : public internal::SignalSmoothing<CSGDerivativeParameter> {
 public:
  // Starts a new trace.
  void Initialize(int& error) override;

  // Gives the first derivative of the segment of the trace that begins at start, up to the index
  // end. The error is written on failure alone: set it to 1 before the first call.
  void FilterRange(std::vector<double>* x, std::vector<double>* in, std::vector<double>* out,
                   unsigned int start, unsigned int end, int& error);
  // The last index whose derivative no further piece will change, or -1.
  int Get_LastValidIndex() const { return m_trace ? m_trace->LastValidIndex() : -1; }

 protected:
  int Smooth(std::vector<double>& signal) override;

 private:
  internal::ParabolaFilter MakeFilter() const;

  std::optional<internal::IncrementalParabolaFilter> m_trace;
};

}  // namespace ZELM::QTX
