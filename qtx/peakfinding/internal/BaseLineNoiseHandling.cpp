/*
 * Subtracts the baseline from a spectrum and tabulates its noise in steps, which GetNoise() then
 * looks up by index. CalcNoise() has to run first for a spectrum; until then a single default
 * level applies.
 */
#include "qtx/peakfinding/internal/BaseLineNoiseHandling.h"

#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

int CBaseLineNoiseHandling::CalcNoise(const CBaseFinderParameter& settings,
                                      const CCalibrator* calibrator,
                                      std::vector<double>& intensities) {
  constexpr int kSteps = 100;
  constexpr int kFewestPointsPerStep = 10;
  internal::SpectrumBackground background;
  CBaseLineParameter* baseLine = nullptr;
  settings.Get_BaseLineParameter(baseLine);
  if (CFunction given; settings.Get_Noise(given)) background.noiseFunction = std::move(given);
  // Has to be read before the baseline is subtracted, which changes the intensities.
  const double oneCount = internal::OneCount(intensities);
  const int error = background.SubtractBaseLine(baseLine, intensities, m_filter);

  const int size = static_cast<int>(intensities.size());
  m_hasNoiseFunction = background.noiseFunction.has_value();
  // 25000 points make 100 steps of 250, and 300 points make 30 steps of 10.
  m_pointsPerStep = std::max(size / kSteps, kFewestPointsPerStep);
  m_levels.clear();
  for (std::int64_t start = 0; m_hasNoiseFunction && start < size; start += m_pointsPerStep) {
    const int middle = static_cast<int>(std::min<std::int64_t>(start + m_pointsPerStep / 2, size));
    m_levels.push_back(
        (*background.noiseFunction)(calibrator ? calibrator->IndexToMass(middle) : middle));
  }
  // GetNoise() relies on at least one level, also for an empty spectrum.
  if (m_levels.empty()) m_levels.push_back(background.noise.value_or(kUnknownNoise));
  for (double& level : m_levels) level = std::max(oneCount, level);
  return error;
}

}  // namespace ZELM::QTX
