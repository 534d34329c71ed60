#include "qtx/kirn/internal/KirnP_AbInitioBaseline.h"

#include <algorithm>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/noise/internal/NoiseOverFloor.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

int RunFilter(CKirnFinderImp& finder, CFilterBase::E_FilterMode mode, const CParameter& parameter,
              CBaseLineResult& result) {
  int error = CQTXError::QTX_OK;
  CFilterBase filter(mode, parameter, error);
  if (error == CQTXError::QTX_OK) filter.Filter(finder.m_pXValues, finder.m_pYValues, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(result, error);
  return error;
}

// The least noise of an ion trap: what the host has set, or else that of single ions.
struct IonTrapNoise {
  IonTrapNoise(const KirnSettings& settings, const std::vector<double>& intensities)
      : analytical(settings.analyticalNoise), electronic(settings.electronicNoise) {
    if (analytical || electronic) return;
    const double ofIons = MeanNoiseOverFloor(intensities);
    analytical = ofIons > 0.0 ? ofIons : CKirnParameter::kDefaultIonTrapNoise;
  }

  std::optional<double> analytical, electronic;
};

}  // namespace

void CKirnP_AbInitioBaseline::InitFromParameter(const KirnSettings& settings, int to) {
  constexpr double kMostSegments = 50.0;
  m_numSegments = RoundedIndex(settings.flatness * kMostSegments);
  m_from = 0;
  m_to = to;
}

int CKirnP_AbInitioBaseline::Do_AbInitioBaseline(CKirnFinderImp* finder) {
  const KirnSettings& settings = finder->m_runSettings;
  finder->InputData->m_pAverageDeviations = &m_averageDeviations;
  const int error = settings.usesMeanBaseline     ? ByMean(*finder)
                    : settings.usesTopHatBaseline ? ByTopHat(*finder)
                    : settings.kind.IsIonTrap()   ? OfIonTrap(*finder)
                                                  : ByMedian(*finder);
  const bool isBeyond = m_to >= std::ssize(*finder->m_pYValues);
  return error == CQTXError::QTX_OK && isBeyond ? CQTXError::KIRN_ABINITIOBASELINE_ARRAYSIZE
                                                : error;
}

int CKirnP_AbInitioBaseline::Do_AbInitioBaselineRange(CKirnFinderImp* finder, int from, int to) {
  m_from = from;
  m_to = to;
  finder->InputData->m_pCalibrator->SetIndexLimits(from, to);
  return Do_AbInitioBaseline(finder);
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
  if (settings.kind.IsIonTrap()) {
    const IonTrapNoise least(settings, *finder.m_pYValues);
    topHat.Set_MinimalNoise(
        std::max(least.analytical.value_or(0.0), least.electronic.value_or(0.0)));
  }
  return Evaluate(finder, CFilterBase::TOP_HAT_BASELINE, topHat);
}

int CKirnP_AbInitioBaseline::ByMedian(CKirnFinderImp& finder) {
  constexpr double kNarrowestSegment = 20.0;  // in m/z
  const CCalibrator& calibrator = *finder.InputData->m_pCalibrator;
  const int last = std::min(m_to, static_cast<int>(finder.m_pYValues->size()) - 1);
  const double range = calibrator.IndexToMass(last) - calibrator.IndexToMass(m_from);
  m_numSegments =
      std::max(std::min(m_numSegments, SaturatingCast<int>(range / kNarrowestSegment)), 2);

  CMedianBaseLineParameter median;
  median.Set_SegmentWidth(range / m_numSegments);
  median.Set_Calibrator(calibrator);
  median.Set_MedianBaseLineNoiseModus(CMedianBaseLineParameter::HISTOGRAM_NOISE);
  median.Set_InstrumentMode(finder.m_runSettings.kind.instrumentMode);
  return Evaluate(finder, CFilterBase::MEDIAN_BASELINE, median);
}

// Ion traps deliver spectra without a baseline, and with the same noise everywhere.
int CKirnP_AbInitioBaseline::OfIonTrap(CKirnFinderImp& finder) {
  const IonTrapNoise least(finder.m_runSettings, *finder.m_pYValues);
  CHalvornHistBaseLineParameter histogram;
  if (least.analytical) histogram.Set_HalvornAnalyticalNoise(*least.analytical);
  if (least.electronic) histogram.Set_HalvornElectronicNoise(*least.electronic);
  CBaseLineResult result;
  const int error = RunFilter(finder, CFilterBase::HALVORN_HIST_BASELINE, histogram, result);

  double noise = 0.0;
  result.Get_Noise(noise);
  m_abInitioBaseline.assign(finder.m_pYValues->size(), 0.0);
  m_averageDeviations.assign(finder.m_pYValues->size(), 0.5 * noise);
  return error;
}

int CKirnP_AbInitioBaseline::Evaluate(CKirnFinderImp& finder, CFilterBase::E_FilterMode mode,
                                      const CParameter& parameter) {
  CBaseLineResult result;
  int error = RunFilter(finder, mode, parameter, result);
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
