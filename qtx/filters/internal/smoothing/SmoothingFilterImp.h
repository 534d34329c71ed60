#pragma once

#include "qtx/filters/SmoothingParameter.h"
#include "qtx/filters/SmoothingResult.h"
#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

// Family of the strategies that smooth or differentiate a signal.
using CSmoothingFilterImp =
    internal::FilterFamily<CSmoothingResult, CQTXError::SMOOTHINGFILTER_WRONG_PARAMETERCLASS>;

namespace internal {

// A strategy of this family that looks at the intensities alone.
template <class Parameter>
class SignalSmoothing : public FilterStrategy<Parameter, CSmoothingFilterImp> {
 public:
  void Filter(std::vector<double>* /*in*/, std::vector<double>* out, int& error) override {
    error = out != nullptr ? Smooth(*out) : CQTXError::FILTER_POINTER;
  }

 protected:
  // Filters the signal in place. Every answer but QTX_OK leaves it unchanged.
  virtual int Smooth(std::vector<double>& signal) = 0;
};

}  // namespace internal

}  // namespace ZELM::QTX
