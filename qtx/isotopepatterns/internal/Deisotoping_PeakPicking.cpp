#include <algorithm>
#include <boost/make_shared.hpp>
#include <cstdio>
#include <limits>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/MurvekPeakFinderParameter.h"
#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;

// Down to the noise: the weak isotopes are wanted too.
Engine::E_ERRORCODES PickPeaks(CMurvekPeakFinderParameter& settings, const CCalibrator& calibrator,
                               std::vector<double> intensities, CBasePeakFinderResult& peaks) {
  settings.Set_Calibrator(calibrator);
  settings.Set_ThreshSN(1.5);
  settings.Set_RelativeThresholdBasePeak(0.0);
  settings.Set_CentroidPercent(80.0);
  settings.Set_CalculateWidth(true);

  int error = CQTXError::QTX_OK;
  CFinderBase finder(CFinderBase::MURVEK_FINDER);
  finder.SetParameter(settings, error);
  if (error == CQTXError::QTX_OK) finder.Detect(nullptr, &intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error == CQTXError::QTX_OK ? Engine::DEISOTOPING_OK : Engine::PEAK_PICKING_FAILED;
}

}  // namespace

Engine::E_ERRORCODES Engine::Do_PeakPickingFTMS(double* pY, unsigned int nPoints,
                                                PeakList& spPeakList,
                                                const CKirn2Parameter& parameter) {
  if (!spPeakList) spPeakList = boost::make_shared<CSumPeakFinderResult>();
  CCalibrator* calibrator = nullptr;
  if (!parameter.Get_Calibrator(calibrator)) return NO_CALIBRATOR;
  if (pY == nullptr) return PEAK_PICKING_FAILED;

  const bool isDeconvoluted =
      SettingOr(parameter, &CKirn2Parameter::Get_IsADeconvolutedSpectrum, false);
  CTopHatBaseLineParameter baseline;
  baseline.Set_Calibrator(*calibrator);
  baseline.Set_SubtractMedian(!isDeconvoluted);
  if (isDeconvoluted) baseline.Set_NoiseFromSmallestSegment(true);
  CMurvekPeakFinderParameter settings;
  settings.Set_BaseLineParameter(&baseline);
  settings.Set_CalculateArea(true);
  const E_ERRORCODES code = PickPeaks(settings, *calibrator, {pY, pY + nPoints}, *spPeakList);

  constexpr double kWindow = 0.5, kUnused = std::numeric_limits<double>::quiet_NaN();
  constexpr int kSidePeakStage = 2, kWindowPreset = 0;
  if (code == DEISOTOPING_OK) {
    spPeakList->ApplyFTMSPeakFilterV2(CCalibrator(*calibrator), kWindow, kSidePeakStage,
                                      kWindowPreset, kUnused, kUnused, kUnused, kUnused);
  }
  return code;
}

Engine::E_ERRORCODES Engine::Do_PeakPickingTarsyn(double* pX, double* pY, unsigned int nPoints,
                                                  PeakList& spPeakList,
                                                  const CKirn2Parameter& parameter) {
  if (!spPeakList) spPeakList = boost::make_shared<CSumPeakFinderResult>();
  CCalibrator* calibrator = nullptr;
  if (!parameter.Get_Calibrator(calibrator)) return NO_CALIBRATOR;
  if (pX == nullptr || pY == nullptr) return PEAK_PICKING_FAILED;

  CTopHatBaseLineParameter baseline;
  baseline.Set_Calibrator(*calibrator);
  baseline.Set_InstrumentMode(INSTRUMENT_HIGH_CHARGE_TOF);
  baseline.Set_SubtractMedian(false);
  baseline.Set_MaxSegmentsForNoise(10);
  std::vector<double> masses(pX, pX + nPoints), intensities(pY, pY + nPoints);
  int error = CQTXError::QTX_OK;
  CBaseLineResult background;
  CFilterBase filter(CFilterBase::TOP_HAT_BASELINE, baseline, error);
  if (error == CQTXError::QTX_OK) filter.Filter(&masses, &intensities, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(background, error);
  if (error != CQTXError::QTX_OK) return PEAK_PICKING_FAILED;
  std::ranges::copy(intensities, pY);

  CFunction level, noise;
  if (!background.Get_BaseLineFunction(level)) std::fputs("Can't get baselineFunction\n", stdout);
  if (!background.Get_NoiseFunction(noise)) std::fputs("Can't get noiseFunction\n", stdout);
  CMurvekPeakFinderParameter settings;
  settings.Set_Noise(noise);
  settings.Set_MinMaxNoiseMultiplier(0.5);
  return PickPeaks(settings, *calibrator, std::move(intensities), *spPeakList);
}

}  // namespace ZELM::QTX
