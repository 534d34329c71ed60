#include "qtx/filters/internal/baselines/MeanBaseLineImp.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/noise/internal/CutOffNoise.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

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
  m_result.Set_NoiseLevels(m_masses, noise);
  m_result.Set_BaseLineLevels(m_masses, baseLine);
  m_result.Set_Noise(Mean(noise));
  if (const std::optional<NoiseCurve> cutOffNoise = FindCutOffNoise(m_masses, *y)) {
    CFunction noiseFunction;
    error = cutOffNoise->MakeFunction(CFunction::FM_AKIMA, 0.0, noiseFunction);
    m_result.Set_NoiseFunction(std::move(noiseFunction));
    m_result.Set_Noise(cutOffNoise->Average());
  }
  std::ranges::transform(*y, baseLine, y->begin(), std::minus());
}

}  // namespace ZELM::QTX
