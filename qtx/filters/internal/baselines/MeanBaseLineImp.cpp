/*
 * Subtracts from a spectrum the local mean that the estimator finds within the noise, and stores
 * baseline, noise and mean noise over the masses. These come from the calibrator alone, so the x
 * that is passed in is ignored.
 */
#include "qtx/filters/internal/baselines/MeanBaseLineImp.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/filters/internal/baselines/BaseLineNoise.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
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
  // Has to come before the subtraction, as it looks for a floor in the intensities as they came
  // in. Where it finds noise, that is set after the estimator's own.
  const std::optional<NoiseCurve> noiseOverFloor = FindNoiseOverFloor(m_masses, *y);
  if (noiseOverFloor) error = SetNoise(*noiseOverFloor, {}, m_result);
  std::ranges::transform(*y, baseLine, y->begin(), std::minus());
}

}  // namespace ZELM::QTX
