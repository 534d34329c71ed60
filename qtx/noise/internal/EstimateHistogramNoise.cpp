/*
 * Runs one of three noise estimators on a spectrum and hands back its status, average and noise
 * function unchanged. The settings are first turned into one set of options, from which each
 * branch takes what its estimator accepts; two flags then select the branch.
 */
#include "qtx/noise/internal/EstimateHistogramNoise.h"

#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/noise/HistogramNoiseV3.h"

namespace ZELM::QTX::internal {

int EstimateHistogramNoise(const std::vector<double>& x, const std::vector<double>& y,
                           double startMass, double endMass,
                           const CHistogramNoiseParameter& settings, double oneCount,
                           double& averageNoise, CFunction& noiseFunction) {
  // The count size enters only here. The first two branches pick single fields from the options,
  // so the limits on segments and minimal noise are the same whichever estimator runs.
  const auto options = CHistogramNoiseV2::Options::From(settings, oneCount);
  using Settings = CHistogramNoiseParameter;
  const bool isFirstGeneration = SettingOr(settings, &Settings::Get_UseOldHistogramNoise,
                                           Settings::kDefaultUseOldHistogramNoise);
  const bool isPeakless =
      SettingOr(settings, &Settings::Get_PeaklessNoise, Settings::kDefaultPeaklessNoise);

  // This test comes first, so the old estimator wins when both flags are set.
  if (isFirstGeneration) {
    return CHistogramNoise().CalculateNoise(x, y, startMass, endMass, options.logScaling,
                                            options.maxSegments, options.minimalNoise, averageNoise,
                                            noiseFunction);
  }
  if (isPeakless) {
    // Factor and width matter to this estimator alone and are therefore read from the settings
    // here, not carried in the options.
    const double factor = SettingOr(settings, &Settings::Get_PeaklessNoiseFactor,
                                    Settings::kDefaultPeaklessNoiseFactor);
    const unsigned int minWidth = SettingOr(settings, &Settings::Get_PeaklessNoiseMinWidth,
                                            Settings::kDefaultPeaklessNoiseMinWidth);
    return CHistogramNoiseV3().CalculateNoise(x, y, startMass, endMass, options.maxSegments,
                                              options.minimalNoise, options.chemicalNoise, factor,
                                              minWidth, averageNoise, noiseFunction);
  }
  return CHistogramNoiseV2().CalculateNoise(x, y, startMass, endMass, options, averageNoise,
                                            noiseFunction);
}

}  // namespace ZELM::QTX::internal
