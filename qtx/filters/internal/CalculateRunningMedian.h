#pragma once

#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

// Replaces a signal by its running quantile. The settings (CRunningMedianParameter) stay the
// caller's: they are read at every run and must live as long as the filter is used. Objects of any
// other class mean the default settings. The window is no longer than the signal. A signal that the
// filter cannot take, such as one of zeros, stays as it is. Apart from a missing signal no error is
// reported.
class CCalculateRunningMedian : public CFilterBaseImp {
 public:
  void Filter(std::vector<double>* in, std::vector<double>* out, int& error) override;
  void SetParameter(const CParameter& parameter, int& /*error*/) override {
    m_parameter = &parameter;
  }
  void GetResult(CResult& /*result*/, int& /*error*/) const override {}

 private:
  const CParameter* m_parameter = nullptr;
};

}  // namespace ZELM::QTX
