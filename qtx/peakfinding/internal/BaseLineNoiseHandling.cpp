#include "qtx/peakfinding/internal/BaseLineNoiseHandling.h"

#include <cmath>
#include <functional>
#include <limits>
#include <ranges>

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
  const int error = background.SubtractBaseLine(baseLine, intensities, m_filter);

  const int size = static_cast<int>(intensities.size());
  m_hasNoiseFunction = background.noiseFunction.has_value();
  m_pointsPerStep = std::max(size / kSteps, kFewestPointsPerStep);
  m_levels.clear();
  for (std::int64_t start = 0; m_hasNoiseFunction && start < size; start += m_pointsPerStep) {
    const int middle = static_cast<int>(std::min<std::int64_t>(start + m_pointsPerStep / 2, size));
    m_levels.push_back(
        (*background.noiseFunction)(calibrator ? calibrator->IndexToMass(middle) : middle));
  }
  if (m_levels.empty()) m_levels.push_back(background.noise.value_or(kUnknownNoise));
  FillGaps();
  return error;
}

void CBaseLineNoiseHandling::FillGaps() {
  const auto isLevel = [](double level) { return level > 0.0 && std::isfinite(level); };
  double least = std::numeric_limits<double>::infinity();
  for (const double level : m_levels | std::views::filter(isLevel)) least = std::min(least, level);
  if (std::isinf(least)) least = kUnknownNoise;
  std::ranges::replace_if(m_levels, std::not_fn(isLevel), least);
}

}  // namespace ZELM::QTX
