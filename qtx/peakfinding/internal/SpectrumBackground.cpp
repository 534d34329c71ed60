#include "qtx/peakfinding/internal/SpectrumBackground.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "qtx/noise/internal/NoiseOverFloor.h"

namespace ZELM::QTX::internal {

std::optional<CFilterBase::E_FilterMode> SpectrumBackground::FilterOf(
    CParameter::E_PARAMETER_CLASSES id) {
  switch (id) {
    case CParameter::SLIDING_BASELINE_PARAMETER:
      return CFilterBase::SLIDING_BASELINE;
    case CParameter::MEDIAN_BASELINE_PARAMETER:
      return CFilterBase::MEDIAN_BASELINE;
    case CParameter::HIERARCH_BASELINE_PARAMETER:
      return CFilterBase::HIERARCH_BASELINE;
    case CParameter::CONVEX_HULL_BASELINE_PARAMETER:
      return CFilterBase::CONVEX_HULL_BASELINE;
    case CParameter::CONVEX_HULL_V2_BASELINE_PARAMETER:
      return CFilterBase::CONVEX_HULL_V2_BASELINE;
    case CParameter::CONVEX_HULL_V3_BASELINE_PARAMETER:
      return CFilterBase::CONVEX_HULL_V3_BASELINE;
    case CParameter::HALVORN_HIST_BASELINE_PARAMETER:
      return CFilterBase::HALVORN_HIST_BASELINE;
    case CParameter::TOP_HAT_BASELINE_PARAMETER:
      return CFilterBase::TOP_HAT_BASELINE;
    default:
      return std::nullopt;
  }
}

int SpectrumBackground::SubtractBaseLine(const CBaseLineParameter* settings,
                                         std::vector<double>& intensities, KeptFilter& filter) {
  const auto mode = settings != nullptr ? FilterOf(settings->GetClassID()) : std::nullopt;
  if (!mode) return CQTXError::QTX_OK;

  int error = CQTXError::QTX_OK;
  CBaseLineResult* found = filter.SubtractBaseLine(*mode, *settings, intensities, error);
  if (found == nullptr) return error;

  double level;
  if (found->Get_Noise(level)) noise = level;
  if (noise == 0.0) noise = MeanNoiseOverFloor(intensities);
  if (!noiseFunction) noiseFunction = found->TakeNoiseFunction();
  baseLine = found->TakeBaseLineFunction();
  return error;
}

void SpectrumBackground::Clear(KeptFilter& filter) {
  filter.TakeBack(std::move(baseLine).value_or(CFunction()),
                  std::move(noiseFunction).value_or(CFunction()));
  *this = {};
}

CCalibrator* UsableCalibrator(const CBaseFinderParameter& settings) {
  CCalibrator* calibrator = nullptr;
  if (!settings.Get_Calibrator(calibrator) ||
      calibrator->GetCalibrationError() != CQTXError::QTX_OK)
    return nullptr;
  const std::unique_ptr<CCalibrationConstants> constants(calibrator->GetCalibConstants());
  return constants && constants->CheckCalibData() == CQTXError::QTX_OK ? calibrator : nullptr;
}

bool FitsMasses(const CBaseFinderParameter& settings, std::span<const double> x) {
  constexpr double kTolerance = 0.01;  // far more than a recalibration moves them
  constexpr double kOnPoint = 0.25;
  constexpr std::int64_t kFewMissing = 2;  // move peaks by less than half their width
  const CCalibrator* usable = x.empty() ? nullptr : UsableCalibrator(settings);
  if (usable == nullptr) return true;
  const CCalibrator calibrator = *usable;  // masses beyond its axis may leave it in an error state
  const double limit = kTolerance * std::max(x.front(), x.back());
  const auto isFarFrom = [&](double mass, std::size_t index) {
    return std::abs(calibrator.IndexToMass(static_cast<int>(index)) - mass) > limit;
  };
  if (isFarFrom(x.front(), 0) || isFarFrom(x.back(), x.size() - 1)) return false;

  // A calibrator that was fitted to the masses themselves lies between them all. There the gaps
  // tell: steps that are suddenly wider, which rounded masses at most double.
  const auto isGap = [](double a, double b, double c) {
    return b > a && c - b > (kFewMissing + 1.5) * (b - a);
  };
  for (std::size_t i = 2; i < x.size(); ++i) {
    if (!isGap(x[i - 2], x[i - 1], x[i])) continue;
    const int index = static_cast<int>(i);
    if (!isGap(calibrator.IndexToMass(index - 2), calibrator.IndexToMass(index - 1),
               calibrator.IndexToMass(index))) {
      return false;
    }
  }

  // A recalibration moves masses off the points; where all lie on some, others are left out.
  const double lastIndex = calibrator.MassToDIndex(x.back());
  return std::abs(lastIndex - static_cast<double>(x.size() - 1)) < kFewMissing + 0.5 ||
         std::ranges::any_of(x, [&](double mass) {
           const double index = calibrator.MassToDIndex(mass);
           return !(std::abs(index - std::round(index)) < kOnPoint);
         });
}

bool FitsMasses(const CBaseFinderParameter& settings, const std::vector<double>* x,
                const std::vector<double>* y) {
  return x == nullptr || y == nullptr || x->size() != y->size() || FitsMasses(settings, *x);
}

SampledNoise::SampledNoise(const CFunction& noise, const CCalibrator& calibrator, int lastIndex) {
  const double first = calibrator.IndexToMass(0);
  least = mean = noise(first, 1);
  if (lastIndex == 0) return;

  constexpr int kSamples = 20;
  const double range = calibrator.IndexToMass(lastIndex) - first;
  for (int i = 1; i < kSamples; ++i) {
    const double level = noise(first + i * range / (kSamples - 1), 1);
    if (level > 0.0 && !(least > 0.0 && least <= level)) least = level;
    mean += level;
  }
  mean /= kSamples;
}

}  // namespace ZELM::QTX::internal
