/*
 * Finds peaks as maxima of the intensities and then measures them. FindPeaks first has noise and
 * baseline worked out, which changes y in place, then scans for maxima, limits their number for a
 * list, and only after that fills in baselines, areas and widths and applies the relative
 * threshold. An error of the noise, the scan or the limit empties the result, whereas an error of
 * the area and width step is returned with the peaks kept. MeanPeakWidth supplies the typical
 * width on which the summation for areas and widths is based.
 */
#include "qtx/peakfinding/internal/murvek/MurvekFinderImp.h"

#include <numbers>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/NoiseSegments.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/peakfinding/internal/SearchLimits.h"
#include "qtx/peakfinding/internal/SummationWidths.h"
#include "qtx/peakfinding/internal/murvek/MurvekScan.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The mean width of the peaks by their heights, in mass units at the middle of the spectrum.
double MeanPeakWidth(const std::vector<double>& y, const CPeakFinderResult& peaks,
                     const CCalibrator& calibrator) {
  constexpr double kUsualWidth = 0.1;
  const int size = static_cast<int>(y.size());
  double widths = 0.0, heights = 0.0;
  for (const tagPeakFinderResult& peak : peaks.GetResultRef()) {
    const int start = std::max(RoundedIndex(peak.m_dStartIdx), 0);
    const int end = std::min(RoundedIndex(peak.m_dEndIdx), size - 1);
    // Such a range holds no more than the first or the last point, too little for moments.
    if (end <= 0 || start + 1 >= size) continue;
    double centre, variance, sigma;
    CDistributions().PeakMomentsAboveHalfMaximum(y.data(), start, end, centre, variance, sigma);
    // These moments are those of the squared profile, which is narrower.
    widths += sigma * std::numbers::sqrt2 * kWidthOfSigma * peak.m_dIntensity;
    heights += peak.m_dIntensity;
  }
  const double middle = (calibrator.IndexToMass(0) + calibrator.IndexToMass(size)) * 0.5;
  double width;
  // The test for zero comes first, as there would be nothing to divide by. The usual width also
  // serves when the conversion to mass fails.
  const bool isKnown = heights != 0.0 && calibrator.IndexWidthToMass(middle, widths / heights,
                                                                     width) == CQTXError::QTX_OK;
  return isKnown ? width : kUsualWidth;
}

}  // namespace

CMurvekFinderImp::CMurvekFinderImp()
    : RecordListFinder({CQTXError::MURVEKPEAKFINDER_WRONG_PARAMETERCLASS,
                        CQTXError::MURVEKPEAKFINDER_WRONG_RESULTCLASS,
                        CQTXError::MURVEKPEAKFINDER_ARRAY, CQTXError::SUMPEAKFINDER_NOCALIB}) {}

int CMurvekFinderImp::FindPeaks(const std::vector<double>* /*x*/, std::vector<double>& y,
                                Purpose purpose, CPeakFinderResult& peaks) {
  CBaseLineParameter* baseLine;
  const bool hasBaseLine = Settings().Get_BaseLineParameter(baseLine);
  const double ion = hasBaseLine ? HeightOfOneIon(y) : 0.0;
  // The copy has to be made before CalcNoise takes the baseline off y; the difference of the two
  // later gives each peak its baseline.
  if (hasBaseLine) m_uncorrected = y;
  int error = m_noise.CalcNoise(Settings(), Calibrator(), y);
  if (error == CQTXError::QTX_OK) {
    error = ScanMaxima(y, hasBaseLine ? m_uncorrected : y, ion, Settings(), Calibrator(), m_noise,
                       peaks);
  }
  // A point detection skips the limit, so that it can still find a peak that a list would drop.
  if (error == CQTXError::QTX_OK && purpose == Purpose::kList &&
      !LimitNumberOfPeaks(Settings(), peaks)) {
    error = CQTXError::UNKNOWN;
  }
  if (error != CQTXError::QTX_OK) peaks.Clear();
  if (peaks.Size() == 0) return error;

  double basePeak = 0.0;
  for (tagPeakFinderResult& peak : peaks.GetResultRef()) {
    basePeak = std::max(basePeak, peak.m_dIntensity);
    if (hasBaseLine) peak.Set_Baseline(m_uncorrected[peak.m_nPeakIndex] - y[peak.m_nPeakIndex]);
  }
  error = CalcAreaAndWidth(y, peaks);
  // The base peak is the highest of the peaks left after the limit on their number, not of the
  // whole spectrum.
  ApplyRelativeThreshold(Settings(), basePeak, peaks);
  peaks.SetEndPointIntensity(&y);
  return error;
}

int CMurvekFinderImp::CalcAreaAndWidth(const std::vector<double>& y, CPeakFinderResult& peaks) {
  using P = CMurvekPeakFinderParameter;
  const P& settings = Settings();
  const auto areaStrategy = SettingOr(settings, &P::Get_AreaStrategy, P::kDefaultAreaStrategy);
  const bool areas =
      SettingOr(settings, &P::Get_CalculateArea, true) && areaStrategy != CArea::NO_AREAS;
  // With widths limited to the cutoff, no others are asked for here, as they would not be taken at
  // the centroid's cut level.
  const bool widths = SettingOr(settings, &P::Get_CalculateWidth, true) &&
                      !SettingOr(settings, &P::Get_LimitCentroidWidthToCutoffWidth, false);
  if (!areas && !widths) return CQTXError::QTX_OK;
  if (Calibrator() == nullptr) return CQTXError::AREAWIDTH_INIT;  // the peaks have no masses

  // The summation starts from half the mean width; with the usual width that is 0.05 mass units.
  const auto summation =
      SummationWidths::Of(0.5 * MeanPeakWidth(y, peaks, *Calibrator()), *Calibrator(), y.size());
  int error = CQTXError::QTX_OK;
  m_areaWidth =
      CAreaWidth(SettingOr(settings, &P::Get_AreaWidthStrategy, P::kDefaultAreaWidthStrategy));
  m_areaWidth.FindAreaAndWidth(
      *Calibrator(), &y, &peaks, error, summation.bounds, summation.widths, areas, widths,
      SettingOr(settings, &P::Get_AreaBaseline, P::kDefaultAreaBaseline), areaStrategy);
  return error;
}

}  // namespace ZELM::QTX
