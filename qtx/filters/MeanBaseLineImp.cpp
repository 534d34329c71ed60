#include "qtx/filters/MeanBaseLineImp.h"

#include <algorithm>
#include <functional>

#include "qtx/filters/SpectrumAxis.h"
#include "qtx/numerics/Averages.h"

namespace ZELM::QTX {

void CMeanBaseLineImp::Filter(std::vector<double>* /*x*/, std::vector<double>* y, int& error) {
  error = CheckSpectrum(nullptr, y, 1);
  if (error != CQTXError::QTX_OK) return;
  CCalibrator* calibrator;
  if (!m_parameter.Get_Calibrator(calibrator)) {
    error = CQTXError::SUMPEAKFINDER_NOCALIB;
    return;
  }
  const auto& [baseLine, noise] =
      m_estimator.Estimate(*y, *calibrator, VarianceNoiseEstimator::kAnyIntensity);
  calibrator->IndexToMass(0, static_cast<int>(y->size()) - 1, m_masses);
  // Each is set before the next is built, which takes the memory of the one replaced.
  m_result.Set_NoiseFunction({CFunction::FM_LINEAR, m_masses, noise, error});
  m_result.Set_BaseLineFunction({CFunction::FM_LINEAR, m_masses, baseLine, error});
  m_result.Set_Noise(Mean(noise));
  std::ranges::transform(*y, baseLine, y->begin(), std::minus());
}

}  // namespace ZELM::QTX
