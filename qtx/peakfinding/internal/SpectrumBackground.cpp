/*
 * Separates a spectrum into its baseline, its noise and the intensities that are left for the
 * peaks. SubtractBaseLine asks FilterOf which filter belongs to the settings, lets it change the
 * intensities in place, and moves the functions it found into the struct. The noise level is
 * settled after the subtraction, because its fallback is computed from the corrected intensities.
 * The free functions decide whether a calibrator can be relied on for masses, and SampledNoise
 * condenses a noise function into two numbers.
 */
#include "qtx/peakfinding/internal/SpectrumBackground.h"

#include <memory>
#include <utility>

#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/internal/AxisGaps.h"

namespace ZELM::QTX::internal {

// Looks the class up in a short table. A class without an entry gives nullopt, which
// SubtractBaseLine answers with QTX_OK and untouched intensities, so a new baseline class has no
// effect here until it gets its row.
std::optional<CFilterBase::E_FilterMode> SpectrumBackground::FilterOf(
    CParameter::E_PARAMETER_CLASSES id) {
  static constexpr std::pair<CParameter::E_PARAMETER_CLASSES, CFilterBase::E_FilterMode>
      kFilters[] = {
          {CParameter::SLIDING_BASELINE_PARAMETER, CFilterBase::SLIDING_BASELINE},
          {CParameter::MEDIAN_BASELINE_PARAMETER, CFilterBase::MEDIAN_BASELINE},
          {CParameter::HIERARCH_BASELINE_PARAMETER, CFilterBase::HIERARCH_BASELINE},
          {CParameter::CONVEX_HULL_BASELINE_PARAMETER, CFilterBase::CONVEX_HULL_BASELINE},
          {CParameter::CONVEX_HULL_V2_BASELINE_PARAMETER, CFilterBase::CONVEX_HULL_V2_BASELINE},
          {CParameter::CONVEX_HULL_V3_BASELINE_PARAMETER, CFilterBase::CONVEX_HULL_V3_BASELINE},
          {CParameter::HALVORN_HIST_BASELINE_PARAMETER, CFilterBase::HALVORN_HIST_BASELINE},
          {CParameter::TOP_HAT_BASELINE_PARAMETER, CFilterBase::TOP_HAT_BASELINE},
      };
  for (const auto& [settings, filter] : kFilters) {
    if (settings == id) return filter;
  }
  return std::nullopt;
}

int SpectrumBackground::SubtractBaseLine(const CBaseLineParameter* settings,
                                         std::vector<double>& intensities, KeptFilter& filter) {
  const auto mode = settings != nullptr ? FilterOf(settings->GetClassID()) : std::nullopt;
  if (!mode) return CQTXError::QTX_OK;

  int error = CQTXError::QTX_OK;
  CBaseLineResult* found = filter.SubtractBaseLine(*mode, *settings, intensities, error);
  // Without a result the members keep their former values, and only the error tells what happened.
  if (found == nullptr) return error;

  double level;
  if (found->Get_Noise(level)) noise = level;
  // An empty optional does not equal 0.0, so this replaces only a level of exactly zero and leaves
  // an unknown one unknown.
  if (noise == 0.0) noise = MeanNoiseOverFloor(intensities);
  if (!noiseFunction) noiseFunction = found->TakeNoiseFunction();
  baseLine = found->TakeBaseLineFunction();
  return error;
}

void SpectrumBackground::Clear(KeptFilter& filter) {
  // A moved-from optional still holds a value, so the reset below is needed to make the members
  // empty. A function that was never set goes back as an empty CFunction.
  filter.TakeBack(std::move(baseLine).value_or(CFunction()),
                  std::move(noiseFunction).value_or(CFunction()));
  *this = {};
}

CCalibrator* UsableCalibrator(const CBaseFinderParameter& settings) {
  CCalibrator* calibrator = nullptr;
  if (!settings.Get_Calibrator(calibrator) ||
      calibrator->GetCalibrationError() != CQTXError::QTX_OK)
    return nullptr;
  // The constants are owned here and deleted on return. Missing constants count as unusable ones.
  const std::unique_ptr<CCalibrationConstants> constants(calibrator->GetCalibConstants());
  return constants && constants->CheckCalibData() == CQTXError::QTX_OK ? calibrator : nullptr;
}

bool HasAllPoints(const CBaseFinderParameter& settings, std::span<const double> x) {
  return UsableCalibrator(settings) == nullptr || FindGaps(x).empty();
}

bool HasAllPoints(const CBaseFinderParameter& settings, const std::vector<double>* x,
                  const std::vector<double>* y) {
  // The pointers are tested before the sizes, and the gaps are looked for only in positions that
  // match the intensities.
  return x == nullptr || y == nullptr || x->size() != y->size() || HasAllPoints(settings, *x);
}

SampledNoise::SampledNoise(const CFunction& noise, const CCalibrator& calibrator, int lastIndex) {
  const double first = calibrator.IndexToMass(0);
  // The first mass is sample 0, so the loop adds the other 19. With one data point the range would
  // be zero, and this value serves as both least and mean.
  least = mean = noise(first, 1);
  if (lastIndex == 0) return;

  constexpr int kSamples = 20;
  const double range = calibrator.IndexToMass(lastIndex) - first;
  for (int i = 1; i < kSamples; ++i) {
    const double level = noise(first + i * range / (kSamples - 1), 1);
    // A first value of 0 gives way to any positive level: 0, 3, 5, 0 leaves 3. If no sample is
    // positive, the first value remains, so callers have to expect a least that is not above 0.
    // The mean does include the zeros.
    if (level > 0.0 && !(least > 0.0 && least <= level)) least = level;
    mean += level;
  }
  mean /= kSamples;
}

}  // namespace ZELM::QTX::internal
