#pragma once

#include <vector>

#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/internal/SpectrumAxis.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/noise/internal/NoiseCurve.h"

namespace ZELM::QTX::internal {

// Both give the result a noise as a function of the mass and as one level, and answer with the
// status of that function or its estimator.

// The noise that was found along the spectrum, nowhere below the minimal and the chemical noise of
// the options.
int SetNoise(NoiseCurve noise, const CHistogramNoiseV2::Options& least, CBaseLineResult& result);
// The same for those of the settings. One count is that of the intensities before the correction,
// and stands for the noise of clean peaks, so that ratios to it can be told in every unit.
int SetNoise(NoiseCurve noise, const CHistogramNoiseParameter& settings, double oneCount,
             CBaseLineResult& result);

// That of the corrected intensities y, from the estimator of the settings.
int SetHistogramNoise(SpectrumAxis& axis, const std::vector<double>& y,
                      const CHistogramNoiseParameter& settings, double oneCount,
                      CBaseLineResult& result);

}  // namespace ZELM::QTX::internal
