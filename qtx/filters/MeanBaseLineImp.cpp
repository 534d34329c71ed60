#include "qtx/filters/MeanBaseLineImp.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "qtx/filters/SpectrumAxis.h"
#include "qtx/filters/VarianceNoise.h"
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
  const auto levels = VarianceNoise(*y, *calibrator, true, false, false, 0.0);
  const std::vector<double>& baseLine = levels[0];
  const std::vector<double>& noise = levels[1];
  std::vector<double> masses;
  calibrator->IndexToMass(0, static_cast<int>(y->size()) - 1, masses);
  CFunction noiseFunction(CFunction::FM_LINEAR, masses, noise, error);
  CFunction baseLineFunction(CFunction::FM_LINEAR, masses, baseLine, error);

  std::ranges::transform(*y, baseLine, y->begin(), std::minus());
  m_result.Set_NoiseFunction(std::move(noiseFunction));
  m_result.Set_Noise(Mean(noise));
  m_result.Set_BaseLineFunction(std::move(baseLineFunction));
}

}  // namespace ZELM::QTX
