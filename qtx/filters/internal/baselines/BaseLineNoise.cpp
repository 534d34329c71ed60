/*
 * Puts a noise into the result of a baseline filter, as a function of the mass and as one average
 * level. The level comes either from a curve that was already found, which is raised to its lower
 * limits first, or from the histogram estimator run on the corrected intensities. The result is
 * filled before the status is returned, whatever that status is.
 */
#include "qtx/filters/internal/baselines/BaseLineNoise.h"

#include <algorithm>
#include <utility>

#include "qtx/noise/internal/EstimateHistogramNoise.h"

namespace ZELM::QTX::internal {

int SetNoise(NoiseCurve noise, const CHistogramNoiseV2::Options& least, CBaseLineResult& result) {
  // The limits go in before the function and the average are made, so that both respect them.
  for (double& level : noise.levels) level = std::max(level, least.minimalNoise);
  noise.RaiseToChemicalNoise(least.chemicalNoise);
  CFunction function;
  const int status =
      noise.MakeFunction(CFunction::FM_AKIMA_POSCONSTRAINED, least.minimalNoise, function);
  result.Set_NoiseFunction(std::move(function));
  result.Set_Noise(noise.Average());
  return status;
}

int SetNoise(NoiseCurve noise, const CHistogramNoiseParameter& settings, double oneCount,
             CBaseLineResult& result) {
  // Levels of exactly 0 become one count before the minimal noise is applied, which can only raise
  // them further. The curve is a copy, so that of the caller keeps its zeros.
  std::ranges::replace(noise.levels, 0.0, oneCount);
  return SetNoise(std::move(noise), CHistogramNoiseV2::Options::From(settings, oneCount), result);
}

int SetHistogramNoise(SpectrumAxis& axis, const std::vector<double>& y,
                      const CHistogramNoiseParameter& settings, double oneCount,
                      CBaseLineResult& result) {
  double average = 0.0;
  CFunction function;
  const int status = EstimateHistogramNoise(axis.Masses(), y, axis.StartMass(), axis.EndMass(),
                                            settings, oneCount, average, function);
  result.Set_NoiseFunction(std::move(function));
  result.Set_Noise(average);
  return status;
}

}  // namespace ZELM::QTX::internal
