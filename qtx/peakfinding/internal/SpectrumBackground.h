#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/internal/KeptFilter.h"
#include "qtx/numerics/functions/Function.h"
#include "qtx/peakfinding/BaseFinderParameter.h"

namespace ZELM::QTX::internal {

// What a spectrum holds besides its peaks. Every peak finder finds out about it first:
//
//   SpectrumBackground background;
//   CFunction noise;
//   if (settings.Get_Noise(noise)) background.noiseFunction = noise;
//   const int error = background.SubtractBaseLine(baseLineSettings, intensities, m_filter);
struct SpectrumBackground {
  std::optional<CFunction> baseLine;       // over the mass
  std::optional<CFunction> noiseFunction;  // over the mass
  std::optional<double> noise;             // one level for the whole spectrum

  // Takes the baseline off the intensities, and notes it together with the noise that it found. A
  // noise function that is already there stays. Nothing happens without settings, and for baselines
  // that peak finders don't run. Returns QTX_OK or the error of the filter.
  int SubtractBaseLine(const CBaseLineParameter* settings, std::vector<double>& intensities,
                       KeptFilter& filter);
  // The same for a single spectrum.
  int SubtractBaseLine(const CBaseLineParameter* settings, std::vector<double>& intensities) {
    KeptFilter filter;
    return SubtractBaseLine(settings, intensities, filter);
  }

  // Forgets the spectrum, and hands the memory of the functions back to the filter.
  void Clear(KeptFilter& filter);

  // The filter for baseline settings of a class; null for those that peak finders don't run.
  static std::optional<CFilterBase::E_FilterMode> FilterOf(CParameter::E_PARAMETER_CLASSES id);
};

// The calibrator of a finder's settings. One that cannot tell masses, for want of usable constants
// or because it is in an error state, is none: null.
CCalibrator* UsableCalibrator(const CBaseFinderParameter& settings);

// Finders that take the masses of the data points from a calibrator need every point. False when
// there is one and the positions x, in whatever unit, have gaps.
bool HasAllPoints(const CBaseFinderParameter& settings, std::span<const double> x);
// Positions that are not as many as the intensities y don't count.
bool HasAllPoints(const CBaseFinderParameter& settings, const std::vector<double>* x,
                  const std::vector<double>* y);

// The least and the mean value of a noise function over a spectrum, from 20 equally spaced masses.
// Stretches without noise, as empty ones are, do not count for the least.
struct SampledNoise {
  double least;
  double mean;

  SampledNoise(const CFunction& noise, const CCalibrator& calibrator, int lastIndex);
};

}  // namespace ZELM::QTX::internal
