#pragma once

#include "qtx/filters/internal/FilterBaseImp.h"

namespace ZELM::QTX {

// Replaces the intensities of a spectrum by the noise level at their positions. Of the settings,
// any CBaseFilterParameter, the range of masses counts. They stay the caller's: they are read at
// every run and must live as long as the filter is used. Without settings nothing happens. Apart
// from missing or unequal vectors no error is reported.
class CCalculateHistogramNoiseV2 : public CFilterBaseImp {
 public:
  void Filter(std::vector<double>* in, std::vector<double>* out, int& error) override;
  void SetParameter(const CParameter& parameter, int& /*error*/) override {
    m_parameter = dynamic_cast<const CBaseFilterParameter*>(&parameter);
  }
  void GetResult(CResult& /*result*/, int& /*error*/) const override {}

 private:
  const CBaseFilterParameter* m_parameter = nullptr;
};

}  // namespace ZELM::QTX
