/*
 * Adds up a spectrum in one of three ways: all intensities as they are, what a median baseline
 * filter leaves of them, or the heights of detected peaks. The mode picks the way, and the filter
 * and the finder work on copies, so the caller's spectrum doesn't change. Their errors come back
 * through the error argument.
 */
#include <numeric>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX {
namespace {

double Sum(const std::vector<double>& intensities) {
  // The start value 0.0 makes the sum a double and is the result for an empty spectrum.
  return std::accumulate(intensities.begin(), intensities.end(), 0.0);
}

bool Converts(const CCalibrator& calibrator) {
  return calibrator.GetCalibrationError() == CQTXError::QTX_OK;
}

double SumAboveBaseLine(const CCalibrator& calibrator, const std::vector<double>* masses,
                        std::vector<double> intensities, int& error) {
  CMedianBaseLineParameter settings;
  if (Converts(calibrator)) settings.Set_Calibrator(calibrator);
  CFilterBase filter(CFilterBase::MEDIAN_BASELINE, settings, error);
  std::vector<double> x;
  if (masses != nullptr) x = *masses;
  // The filter writes its result into the copy of the intensities, which is then summed.
  filter.Filter(masses != nullptr ? &x : nullptr, &intensities, error);
  return error == CQTXError::QTX_OK ? Sum(intensities) : 0.0;
}

double SumOfPeaks(const CCalibrator& calibrator, std::vector<double> intensities, int& error) {
  const CLinearCalibrationConstants indices(0.0, 1.0);
  // The settings get a pointer to this, so it is declared before them and outlives them.
  const CMedianBaseLineParameter baseLine;
  CSumPeakFinderParameter settings;
  // A calibrator in error is replaced by a linear one with the constants 0 and 1.
  settings.Set_Calibrator(Converts(calibrator) ? calibrator : CCalibrator(indices));
  settings.Set_BaseLineParameter(&baseLine);
  settings.Set_ThreshSN(1.0);
  settings.Set_SummationWidth(2);
  // Areas and widths would take most of the time, and heights don't depend on them.
  settings.Set_CalculateArea(false);
  settings.Set_CalculateWidth(false);

  CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
  CPeakFinderResult peaks;
  finder.SetParameter(settings, error);
  finder.Detect(nullptr, &intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(peaks, error);

  constexpr double kLeastSNRatio = 1.3;  // which one point of noise in 20,000 exceeds
  double sum = 0.0;
  for (const tagPeakFinderResult& peak : peaks.GetResultRef()) {
    // Stricter than the finder's own threshold of 1.0: a peak with a ratio of 1.2 is found but not
    // counted.
    if (peak.m_dSNRatio > kLeastSNRatio) sum += peak.m_dIntensity;
  }
  return sum;
}

}  // namespace

double CCalibrationTools::CalcTIC(ENUM_TIC_MODE mode, const CCalibrator& calibrator,
                                  const std::vector<double>* masses,
                                  const std::vector<double>* intensities, int& error) const {
  // Reset first, since the plain sum never touches it and would leave an older error standing.
  error = CQTXError::QTX_OK;
  if (intensities == nullptr) {
    error = CQTXError::FILTER_ARRAYSIZE;
    return 0.0;
  }
  switch (mode) {
    case TIC_BASELINE_CORRECTED:
      return SumAboveBaseLine(calibrator, masses, *intensities, error);
    case TIC_PEAKS:
      return SumOfPeaks(calibrator, *intensities, error);
    case TIC_SUM:
      return Sum(*intensities);
  }
  return 0.0;
}

}  // namespace ZELM::QTX
