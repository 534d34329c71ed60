#include "qtx/peakfinding/internal/CorrEnhPeakFinderImp.h"

#include "qtx/filters/AutoCorrParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/peakfinding/internal/SearchLimits.h"
#include "qtx/peakfinding/internal/sum/SumPeakFinderImp.h"

namespace ZELM::QTX {

using namespace internal;

CCorrEnhPeakFinderImp::CCorrEnhPeakFinderImp()
    : RecordListFinder({CQTXError::CORRENHPEAKFINDER_WRONG_PARAMETERCLASS,
                        CQTXError::CORRENHPEAKFINDER_WRONG_RESULTCLASS,
                        CQTXError::CORRENHPEAKFINDER_ARRAY, CQTXError::SUMPEAKFINDER_NOCALIB}) {}

int CCorrEnhPeakFinderImp::FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose,
                                     CPeakFinderResult& peaks) {
  constexpr int kLightSmoothing = 4;
  if (y.empty()) return CQTXError::CORRENHPEAKFINDER_ARRAY;
  if (Calibrator() == nullptr) return CQTXError::CORRENHPEAKFINDER_NOCALIB;

  std::vector<double> masses;
  if (x != nullptr && x->size() == y.size()) {
    masses = *x;
  } else {
    Calibrator()->IndexToMass(0, static_cast<int>(y.size()) - 1, masses);
    if (masses.size() != y.size()) return CQTXError::CORRENHPEAKFINDER_NOCALIB;
  }
  const bool isEnhanced =
      SettingOr(Settings(), &CCorrEnhPeakFinderParameter::Get_EnhancedIntensity, false);
  std::vector<double> spectrum;
  if (!isEnhanced) spectrum = y;

  int error = Search(y, Sharpen(masses, y), peaks);
  if (error != CQTXError::QTX_OK) return error;

  if (!isEnhanced) error = Smooth(masses, spectrum, kLightSmoothing);
  const std::vector<double>& heights = isEnhanced ? y : spectrum;
  peaks.SetEndPointIntensity(&heights);
  peaks.SetIntensityFromData(&heights);
  peaks.CalcAreaFromIntensityWidth();
  return error;
}

// A filter that cannot work on a spectrum is left out.
CFunction CCorrEnhPeakFinderImp::Sharpen(std::vector<double>& masses,
                                         std::vector<double>& y) const {
  constexpr int kCorrelationCycles = 3;
  constexpr double kCorrelationWidth = 0.3;
  constexpr int kNoiseSegments = 8;
  constexpr int kStrongSmoothing = 10;
  int ignored = CQTXError::QTX_OK;

  CConvexHullV2BaseLineParameter hull;
  hull.Set_Calibrator(*Calibrator());
  CFilterBase(CFilterBase::CONVEX_HULL_V2_BASELINE, hull, ignored).Filter(&masses, &y, ignored);

  CAutoCorrParameter correlation;
  correlation.Set_Calibrator(*Calibrator());
  correlation.Set_Cycles(kCorrelationCycles);
  correlation.Set_MassWidth(kCorrelationWidth);
  CFilterBase(CFilterBase::AUTO_CORRELATION_REV2, correlation, ignored)
      .Filter(&masses, &y, ignored);

  hull.Set_MaxSegmentsForNoise(kNoiseSegments);
  hull.Set_LogScalingForNoise(true);
  int error = CQTXError::QTX_OK;
  CFilterBase second(CFilterBase::CONVEX_HULL_V2_BASELINE, hull, error);
  second.Filter(&masses, &y, error);
  CBaseLineResult baseLine;
  if (error == CQTXError::QTX_OK) second.GetResult(baseLine, error);
  CFunction noise;
  baseLine.Get_NoiseFunction(noise);

  Smooth(masses, y, kStrongSmoothing);
  return noise;
}

int CCorrEnhPeakFinderImp::Smooth(std::vector<double>& masses, std::vector<double>& y,
                                  int width) const {
  CGaussParameter settings;
  settings.Set_Calibrator(*Calibrator());
  settings.Set_SigmaWidth(width);
  settings.Set_GaussWidth(width);
  int error = CQTXError::QTX_OK;
  CFilterBase(CFilterBase::GAUSS_SMOOTHING, settings, error).Filter(&masses, &y, error);
  return error;
}

int CCorrEnhPeakFinderImp::Search(std::vector<double>& y, const CFunction& noise,
                                  CPeakFinderResult& peaks) const {
  using P = CCorrEnhPeakFinderParameter;
  constexpr double kPeakWidth = 0.25;
  CSumPeakFinderParameter settings;
  settings.Set_Noise(noise);
  settings.Set_AreaStrategy(CArea::TRAPEZOIDS);
  settings.Set_PeakWidth(kPeakWidth);
  settings.Set_ThreshSN(SettingOr(Settings(), &P::Get_ThreshSN, P::kDefaultThreshSN));
  settings.Set_Calibrator(*Calibrator());

  CSumPeakFinderImp finder(settings);
  int error = CQTXError::QTX_OK;
  finder.Detect(nullptr, &y, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error;
}

}  // namespace ZELM::QTX
