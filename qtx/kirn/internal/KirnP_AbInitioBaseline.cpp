#include "qtx/kirn/internal/KirnP_AbInitioBaseline.h"

#include <algorithm>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The least noise of an ion trap: what the host has set, or else that of single ions. Where nothing
// tells of them, a fixed number of counts serves. In percent or scaled to 1 that would exceed every
// peak; there the lower half of the points tells, which is free of peaks even in a crowded scan.
double LeastNoise(const KirnSettings& settings, const std::vector<double>& intensities) {
  if (settings.analyticalNoise || settings.electronicNoise)
    return std::max(settings.analyticalNoise.value_or(0.0), settings.electronicNoise.value_or(0.0));
  const double ofIons = MeanNoiseOverFloor(intensities);
  if (ofIons > 0.0) return ofIons;
  if (OneCount(intensities) == 1.0) return CKirnParameter::kDefaultIonTrapNoise;
  // A tenth of normal noise lies 1.3 standard deviations or more below the median. Five times as
  // far above the median there is hardly any.
  std::vector<double> scratch;
  const double median = Quantile(intensities, 0.5, scratch);
  return median + 5.0 * (median - Quantile(intensities, 0.1, scratch));
}

}  // namespace

int CKirnP_AbInitioBaseline::Do_AbInitioBaseline(CKirnFinderImp* finder) {
  const KirnSettings& settings = finder->m_runSettings;
  finder->InputData->m_pAverageDeviations = &m_averageDeviations;
  return settings.usesMeanBaseline     ? ByMean(*finder)
         : settings.usesTopHatBaseline ? ByTopHat(*finder)
         : settings.kind.IsIonTrap()   ? OfIonTrap(*finder)
                                       : ByMedian(*finder);
}

int CKirnP_AbInitioBaseline::ByMean(CKirnFinderImp& finder) {
  CMeanBaselineParameter mean;
  mean.Set_Calibrator(*finder.InputData->m_pCalibrator);
  return Evaluate(finder, CFilterBase::MEAN_BASELINE, mean);
}

int CKirnP_AbInitioBaseline::ByTopHat(CKirnFinderImp& finder) {
  const KirnSettings& settings = finder.m_runSettings;
  CTopHatBaseLineParameter topHat;
  topHat.Set_Calibrator(*finder.InputData->m_pCalibrator);
  if (settings.kind.instrumentMode != INSTRUMENT_UNKNOWN)
    topHat.Set_InstrumentMode(settings.kind.instrumentMode);
  if (settings.kind.IsIonTrap()) topHat.Set_MinimalNoise(LeastNoise(settings, *finder.m_pYValues));
  return Evaluate(finder, CFilterBase::TOP_HAT_BASELINE, topHat);
}

int CKirnP_AbInitioBaseline::ByMedian(CKirnFinderImp& finder) {
  constexpr double kMostSegments = 50.0;
  constexpr double kNarrowestSegment = 20.0;  // in m/z
  const CCalibrator& calibrator = *finder.InputData->m_pCalibrator;
  const int last = static_cast<int>(finder.m_pYValues->size()) - 1;
  const double range = calibrator.IndexToMass(last) - calibrator.IndexToMass(0);
  const int segments = std::min(RoundedIndex(finder.m_runSettings.flatness * kMostSegments),
                                SaturatingCast<int>(range / kNarrowestSegment));

  CMedianBaseLineParameter median;
  median.Set_SegmentWidth(range / std::max(segments, 2));
  median.Set_Calibrator(calibrator);
  median.Set_MedianBaseLineNoiseModus(CMedianBaseLineParameter::HISTOGRAM_NOISE);
  median.Set_InstrumentMode(finder.m_runSettings.kind.instrumentMode);
  return Evaluate(finder, CFilterBase::MEDIAN_BASELINE, median);
}

// Ion traps deliver spectra without a baseline, and with the same noise everywhere.
int CKirnP_AbInitioBaseline::OfIonTrap(CKirnFinderImp& finder) {
  using Settings = CHalvornHistBaseLineParameter;
  const std::vector<double>& y = *finder.m_pYValues;
  const double estimate = IonTrapNoise().Estimate(
      y, Settings::kDefaultCurrentDerivative, Settings::kDefaultDerivative,
      Settings::kDefaultSmoothingWidth, /*isLimitedToTwoBins=*/true, OneCount(y));
  m_abInitioBaseline.assign(y.size(), 0.0);
  m_averageDeviations.assign(y.size(),
                             0.5 * std::max(estimate, LeastNoise(finder.m_runSettings, y)));
  return CQTXError::QTX_OK;
}

int CKirnP_AbInitioBaseline::Evaluate(CKirnFinderImp& finder, CFilterBase::E_FilterMode mode,
                                      const CParameter& parameter) {
  int error = CQTXError::QTX_OK;
  CBaseLineResult result;
  CFilterBase filter(mode, parameter, error);
  if (error == CQTXError::QTX_OK) filter.Filter(finder.m_pXValues, finder.m_pYValues, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(result, error);
  if (error != CQTXError::QTX_OK) return error;
  CFunction baseline, noise;
  const bool hasNoise = result.Get_NoiseFunction(noise);
  const bool hasBaseline = result.Get_BaseLineFunction(baseline);
  if (mode == CFilterBase::MEDIAN_BASELINE && !(hasNoise && hasBaseline))
    return CQTXError::QTX_ALLOC;

  std::vector<double> masses;
  error = finder.InputData->m_pCalibrator->IndexToMass(
      0, static_cast<int>(finder.m_pYValues->size()) - 1, masses);
  baseline(masses, m_abInitioBaseline);
  noise(masses, m_averageDeviations);
  if (mode != CFilterBase::MEDIAN_BASELINE) {
    // Without zeros between them these estimators take single ions for peaks.
    std::vector<double> least;
    finder.InputData->m_noiseOverFloor(masses, least);
    std::ranges::transform(m_averageDeviations, least, m_averageDeviations.begin(),
                           std::ranges::max);
  }
  return error;
}

}  // namespace ZELM::QTX
