#include "qtx/filters/MeanBaseLineImp.h"

#include <algorithm>
#include <functional>
#include <utility>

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
  CFunction noiseFunction(CFunction::FM_LINEAR, m_masses, noise, error);
  CFunction baseLineFunction(CFunction::FM_LINEAR, m_masses, baseLine, error);

  std::ranges::transform(*y, baseLine, y->begin(), std::minus());
  m_result.Set_NoiseFunction(std::move(noiseFunction));
  m_result.Set_Noise(Mean(noise));
  m_result.Set_BaseLineFunction(std::move(baseLineFunction));
}

}  // namespace ZELM::QTX
