#pragma once

#include <vector>

#include "qtx/filters/internal/baselines/BaseLineFilterImp.h"
#include "qtx/noise/internal/VarianceNoise.h"

namespace ZELM::QTX {

// Takes off a spectrum the mean of its intensities within the noise (VarianceNoise). The result
// holds baseline and noise as functions of the mass, and the mean noise. Of the settings only the
// calibrator counts; without one the answer is SUMPEAKFINDER_NOCALIB.
class CMeanBaseLineImp
    : public internal::FilterStrategy<CMeanBaselineParameter, CBaseLineFilterImp> {
 public:
  void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;

 private:
  // Memory that is kept between calls.
  internal::VarianceNoiseEstimator m_estimator;
  std::vector<double> m_masses;
};

}  // namespace ZELM::QTX
