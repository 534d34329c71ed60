#include "qtx/noise/internal/EstimateHistogramNoise.h"

#include "qtx/noise/HistogramNoise.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/noise/HistogramNoiseV3.h"

namespace ZELM::QTX::internal {

int EstimateHistogramNoise(const std::vector<double>& x, const std::vector<double>& y,
                           double startMass, double endMass,
                           const CHistogramNoiseParameter& settings, double& averageNoise,
                           CFunction& noiseFunction) {
  const auto options = CHistogramNoiseV2::Options::From(settings);
  bool isFirstGeneration = false;
  bool isPeakless = false;
  settings.Get_UseOldHistogramNoise(isFirstGeneration);
  settings.Get_PeaklessNoise(isPeakless);

  if (isFirstGeneration) {
    return CHistogramNoise().CalculateNoise(x, y, startMass, endMass, options.logScaling,
                                            options.maxSegments, options.minimalNoise, averageNoise,
                                            noiseFunction);
  }
  if (isPeakless) {
    double factor = 1.1;
    unsigned int minWidth = 10;
    settings.Get_PeaklessNoiseFactor(factor);
    settings.Get_PeaklessNoiseMinWidth(minWidth);
    return CHistogramNoiseV3().CalculateNoise(x, y, startMass, endMass, options.maxSegments,
                                              options.minimalNoise, options.chemicalNoise, factor,
                                              minWidth, averageNoise, noiseFunction);
  }
  return CHistogramNoiseV2().CalculateNoise(x, y, startMass, endMass, options, averageNoise,
                                            noiseFunction);
}

}  // namespace ZELM::QTX::internal
