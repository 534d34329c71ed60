#include "qtx/peakfinding/internal/CorrEnhPeakFinderImp.h"

#include <algorithm>
#include <cmath>

#include "qtx/filters/AutoCorrParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/internal/smoothing/SmoothingStrategies.h"

// The spectrum is sharpened before the summation finder searches it:
//
//   1. A convex hull takes the baseline off.
//   2. The correlation multiplies each point by what surrounds it. That raises the middle of peaks
//      over their flanks, and peaks over the noise.
//   3. A second hull takes off what is left between the peaks, and tells the noise there.
//   4. A Gaussian smooths what the multiplications have made rough.
//
// Heights are no longer in proportion then. Unless the enhanced ones are wanted, they are read from
// the spectrum as it was, lightly smoothed.

namespace ZELM::QTX {

using namespace internal;

namespace {

int Apply(CFilterBaseImp& filter, const CParameter& settings, std::vector<double>* masses,
          std::vector<double>& y) {
  int error;
  filter.SetParameter(settings, error);
  filter.Filter(masses, &y, error);
  return error;
}

constexpr int kCorrelationCycles = 3;

int Smooth(std::vector<double>& y, int width) {
  CGaussParameter settings;
  settings.Set_SigmaWidth(width);
  settings.Set_GaussWidth(width);
  CGaussSmoothImp filter;
  return Apply(filter, settings, nullptr, y);
}

}  // namespace

CCorrEnhPeakFinderImp::CCorrEnhPeakFinderImp()
    : RecordListFinder({CQTXError::CORRENHPEAKFINDER_WRONG_PARAMETERCLASS,
                        CQTXError::CORRENHPEAKFINDER_WRONG_RESULTCLASS,
                        CQTXError::CORRENHPEAKFINDER_ARRAY, CQTXError::SUMPEAKFINDER_NOCALIB}) {}

int CCorrEnhPeakFinderImp::FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose,
                                     CPeakFinderResult& peaks) {
  constexpr int kLightSmoothing = 4;
  if (y.empty()) return CQTXError::CORRENHPEAKFINDER_ARRAY;
  if (Calibrator() == nullptr) return CQTXError::CORRENHPEAKFINDER_NOCALIB;

  std::vector<double>& masses = m_stages.masses;
  if (x != nullptr && x->size() == y.size()) {
    masses = *x;
  } else {
    Calibrator()->IndexToMass(0, static_cast<int>(y.size()) - 1, masses);
  }
  const bool isEnhanced =
      SettingOr(Settings(), &CCorrEnhPeakFinderParameter::Get_EnhancedIntensity, false);
  std::vector<double>& spectrum = m_stages.unfiltered;
  if (!isEnhanced) spectrum = y;

  // The steps below take 1 for next to nothing, so the intensities get a unit in which it is. Each
  // cycle of the correlation raises it to the power of 1.5.
  const double highest = std::ranges::max(y);
  const double unit = highest > 0.0 && std::isfinite(highest) ? 1e-6 * highest : 1.0;
  for (double& value : y) value /= unit;
  int error = Search(y, Sharpen(y), peaks);
  const double sharpenedUnit = std::pow(unit, std::pow(1.5, kCorrelationCycles));
  for (double& value : y) value *= sharpenedUnit;
  if (error != CQTXError::QTX_OK) return error;

  if (!isEnhanced) error = Smooth(spectrum, kLightSmoothing);
  const std::vector<double>& heights = isEnhanced ? y : spectrum;
  peaks.SetEndPointIntensity(&heights);
  peaks.SetIntensityFromData(&heights);
  peaks.CalcAreaFromIntensityWidth();
  return error;
}

// A filter that cannot work on a spectrum is left out.
CFunction CCorrEnhPeakFinderImp::Sharpen(std::vector<double>& y) {
  constexpr double kCorrelationWidth = 0.3;
  constexpr int kNoiseSegments = 8;
  constexpr int kStrongSmoothing = 10;

  CConvexHullV2BaseLineParameter hull;
  hull.Set_Calibrator(*Calibrator());
  int ignored;
  m_stages.hull.SetParameter(hull, ignored);
  m_stages.hull.FilterWithoutNoise(&m_stages.masses, &y);

  CAutoCorrParameter correlation;
  correlation.Set_Calibrator(*Calibrator());
  correlation.Set_Cycles(kCorrelationCycles);
  correlation.Set_MassWidth(kCorrelationWidth);
  Apply(m_stages.correlation, correlation, nullptr, y);

  hull.Set_MaxSegmentsForNoise(kNoiseSegments);
  hull.Set_LogScalingForNoise(true);
  CFunction noise;
  if (Apply(m_stages.hull, hull, &m_stages.masses, y) == CQTXError::QTX_OK) {
    m_stages.hull.OwnResult().Get_NoiseFunction(noise);
  }

  Smooth(y, kStrongSmoothing);
  return noise;
}

int CCorrEnhPeakFinderImp::Search(std::vector<double>& y, const CFunction& noise,
                                  CPeakFinderResult& peaks) {
  constexpr double kPeakWidth = 0.25;
  using P = CCorrEnhPeakFinderParameter;
  CSumPeakFinderParameter settings;
  settings.Set_Noise(noise);
  settings.Set_AreaStrategy(CArea::TRAPEZOIDS);
  settings.Set_PeakWidth(kPeakWidth);
  settings.Set_ThreshSN(SettingOr(Settings(), &P::Get_ThreshSN, P::kDefaultThreshSN));
  settings.Set_Calibrator(*Calibrator());

  CSumPeakFinderImp& finder = m_stages.finder;
  finder.SetParameters(settings);
  int error = CQTXError::QTX_OK;
  finder.Detect(nullptr, &y, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);
  return error;
}

}  // namespace ZELM::QTX
