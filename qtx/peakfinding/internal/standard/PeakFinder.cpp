// The preparation of a spectrum: its noise and its derivatives.

#include "qtx/peakfinding/internal/standard/PeakFinder.h"

#include <cmath>
#include <limits>

#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/OneCount.h"
#include "qtx/peakfinding/internal/SearchLimits.h"

namespace ZELM::QTX {

using namespace internal;

int CPeakFinder::PrepareFind(std::vector<double> x, const std::vector<double>& y,
                             const Settings& settings) {
  m_x = std::move(x);
  m_y = y;
  m_slope.clear();
  m_calibratorOfNoise.reset();
  if (Size() < 3) return CQTXError::QTX_OK;
  if (const CCalibrator* calibrator = UsableCalibrator(settings)) {
    const int error = m_noise.CalcNoise(settings, calibrator, m_y);
    if (error != CQTXError::QTX_OK) return error;
    if (m_noise.HasNoiseFunction()) m_calibratorOfNoise = *calibrator;
  }
  m_highest = std::numeric_limits<double>::lowest();
  for (const double intensity : m_y) m_highest = std::max(m_highest, intensity);
  ChooseSmoothingWidth(settings);
  return CQTXError::QTX_OK;
}

int CPeakFinder::FindIndex(double position) const {
  return m_x.empty() ? 0 : static_cast<int>(NearestIndex(m_x, position));
}

void CPeakFinder::ChooseSmoothingWidth(const Settings& settings) {
  constexpr double kPartOfGivenWidth = 0.7, kPartOfMeasuredWidth = 0.8;
  constexpr double kLargestPartOfMass = 0.05, kLeastMassToLimit = 20.0;
  constexpr int kMostEstimates = 10;
  const double startMass = SettingOr(settings, &Settings::Get_StartMass, 0.0);
  const double endMass = SettingOr(settings, &Settings::Get_EndMass, 0.0);
  int width = SettingOr(settings, &Settings::Get_SummationWidth, 0);
  double peakWidth = SettingOr(settings, &Settings::Get_PeakWidth, 0.0);
  if (width <= 0 && peakWidth > 0.0) {
    const double middle = (startMass + endMass) / 2.0;
    if (middle > kLeastMassToLimit) peakWidth = std::min(peakWidth, kLargestPartOfMass * middle);
    width = std::max(SaturatingCast<int>(kPartOfGivenWidth * peakWidth * PointsPerUnit()), 1);
  }
  if (!Differentiate(std::max(width, 1), settings) || width > 0) return;

  const int first = startMass != 0.0 ? FindIndex(startMass) : 0;
  const int last = endMass != 0.0 ? FindIndex(endMass) : Size() - 1;
  for (int estimate = 0; estimate < kMostEstimates; ++estimate) {
    const double measured = EstimatePeakWidth(first, last, PositiveThreshSN(settings));
    width = std::max(RoundedIndex(kPartOfMeasuredWidth * measured * PointsPerUnit()), 1);
    if (width == m_smoothingWidth || !Differentiate(width, settings)) return;
  }
}

bool CPeakFinder::Differentiate(int width, const Settings& settings) {
  m_smoothingWidth = width;
  CSGDerivativeParameter smoothing;
  smoothing.Set_SmoothingWidth(width);
  int error;
  CFilterBase derivative(CFilterBase::SAVITSKY_GOLAY_DERIVATIVE, smoothing, error);
  m_slope = m_y;
  derivative.Filter(&m_x, &m_slope, error);
  m_curvature = m_slope;
  if (error == CQTXError::QTX_OK) derivative.Filter(&m_x, &m_curvature, error);
  if (error != CQTXError::QTX_OK) {
    m_slope.clear();
    return false;
  }
  if (!m_calibratorOfNoise) CalcHistogramNoise(settings);
  return true;
}

// From the third derivative, in which peaks play the least part. The histogram wants counts.
void CPeakFinder::CalcHistogramNoise(const Settings& settings) {
  const double oneCount = std::max(OneCount(m_y), std::numeric_limits<double>::min());
  CHalvornHistBaseLineParameter histogram;
  histogram.Set_CurrentDerivative(2);
  histogram.Set_Derivative(3);
  histogram.Set_SmoothingWidth(m_smoothingWidth);
  int error;
  CFilterBase filter(CFilterBase::HALVORN_HIST_BASELINE, histogram, error);
  CBaseLineResult result;
  std::vector<double> counts = m_curvature;
  for (double& value : counts) value /= oneCount;
  filter.Filter(&m_x, &counts, error);
  if (error == CQTXError::QTX_OK) filter.GetResult(result, error);
  m_histogramNoise = std::max({SettingOr(result, &CBaseLineResult::Get_Noise, 1.0) * oneCount,
                               SettingOr(settings, &Settings::Get_HalvornAnalyticalNoise, 0.0),
                               SettingOr(settings, &Settings::Get_HalvornElectronicNoise, 0.0)});
}

double CPeakFinder::NoiseAt(double position) const {
  if (!m_calibratorOfNoise) return m_histogramNoise;
  m_calibratorOfNoise->ClearCalibrationError();
  return m_noise.GetNoise(m_calibratorOfNoise->MassToIndex(position));
}

// Walks down a flank, at most to `last`: past the point where it turns convex, and then for as long
// as it is steeper than the slope given.
int CPeakFinder::EndOfFlank(int from, int last, int direction, double leastSlope) const {
  const auto hasNext = [&](int i) { return direction * (last - i) > 0; };
  int i = from;
  while (hasNext(i) && !(m_curvature[i] > 0.0)) i += direction;
  while (hasNext(i) && -direction * m_slope[i + direction] > leastSlope) i += direction;
  return i;
}

// The distance between the steepest points of the flanks, averaged over the peaks by their heights.
double CPeakFinder::EstimatePeakWidth(int first, int last, double thresholdSN) const {
  double widths = 0.0, heights = 0.0;
  for (int i = first + 1; i < last; ++i) {
    if (!SlopeTurnsAt(i)) continue;
    const double threshold = NoiseAt(m_x[i]) * thresholdSN;
    const double leastCurvature = 0.1 * threshold / m_smoothingWidth / m_smoothingWidth;
    const double height = std::max(m_y[i], m_y[i - 1]);
    if (!(m_curvature[i - 1] + m_curvature[i] < -leastCurvature && height >= threshold)) continue;

    const auto steepest = [&](int from, int limit, int direction) {
      const int end = EndOfFlank(from, limit, direction, threshold);
      int best = from;
      for (int k = from; k != end + direction; k += direction) {
        if (direction * m_slope[k] <= direction * m_slope[best]) best = k;
      }
      return m_x[best];
    };
    widths += (steepest(i, last - 1, +1) - steepest(i - 1, 1, -1)) * height;
    heights += height;
  }
  return heights > 0.0 ? widths / heights : 0.0;
}

}  // namespace ZELM::QTX
