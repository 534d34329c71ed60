// The preparation of a spectrum: its noise and its derivatives.

#include "qtx/peakfinding/internal/standard/PeakFinder.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/filters/internal/baselines/HalvornHistBaseLineImp.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/noise/internal/NoiseOverFloor.h"
#include "qtx/numerics/filters1d/internal/ParabolaFilter.h"
#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/OneCount.h"
#include "qtx/peakfinding/internal/standard/LeftOutPoints.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The noise by the quietest points, which lie between the peaks even where they crowd: five
// standard deviations of the third derivative over one point on either side. Near 0 normal values
// are evenly spread: a tenth of them lies within 0.1257 standard deviations, and a fifth within
// twice that, or 2.4 times where noise fills a quarter of the points. Blank points and the tails of
// single ions spread over decades, and tell no noise. As it may change along the spectrum, the
// medians of ten parts count.
double NoiseOfQuietPoints(const std::vector<double>& y) {
  constexpr std::size_t kParts = 10;
  constexpr double kMostSpread = 5.0;  // with room for the chance in short parts
  std::vector<double> derivative, tenths, fifths, scratch;
  for (std::size_t part = 1, i = 6; part <= kParts; ++part) {
    derivative.clear();
    for (; i < y.size() * part / kParts; ++i) {
      derivative.push_back(std::abs(y[i] - 3.0 * y[i - 2] + 3.0 * y[i - 4] - y[i - 6]) / 8.0);
    }
    tenths.push_back(Quantile(derivative, 0.1, scratch));
    fifths.push_back(Quantile(derivative, 0.2, scratch));
  }
  const double tenth = Quantile(tenths, 0.5, scratch);
  const bool isNoise = Quantile(fifths, 0.5, scratch) <= kMostSpread * tenth;
  return isNoise ? 5.0 / 0.1257 * tenth : 0.0;
}

}  // namespace

int CPeakFinder::PrepareFind(std::vector<double> x, const std::vector<double>& y,
                             const Settings& settings) {
  m_x = std::move(x);
  m_y = y;
  m_slope.clear();
  m_calibratorOfNoise.reset();
  m_givenPoints = FillGapsWithZeros(m_x, m_y);
  if (Size() < 3) return CQTXError::QTX_OK;
  if (const CCalibrator* calibrator = UsableCalibrator(settings)) {
    const int error = m_noise.CalcNoise(settings, calibrator, m_y);
    if (error != CQTXError::QTX_OK) return error;
    if (m_noise.HasNoiseFunction()) m_calibratorOfNoise = *calibrator;
  }
  m_highest = std::numeric_limits<double>::lowest();
  for (const double intensity : m_y) m_highest = std::max(m_highest, intensity);
  const int given = GivenSmoothing(settings);
  if (given > 0) Differentiate(given);
  // Without its baseline a spectrum no longer has the mean that tells that it is normalised.
  if (!m_calibratorOfNoise) EstimateNoise(settings, std::min(OneCount(y), OneCount(m_y)));
  if (given == 0) FindSmoothing(settings);
  return CQTXError::QTX_OK;
}

int CPeakFinder::FindIndex(double position) const {
  return m_x.empty() ? 0 : static_cast<int>(NearestIndex(m_x, position));
}

// From what rises over the floor of the spectrum, where it lies on one. Else from the most frequent
// values of the third derivative, in which peaks play the least part. Over two points on either
// side it also shows the noise of smoothed spectra; in a short scan there is too little between the
// peaks for that. Where the peak width is known, smoothing takes more of the peaks away, and the
// lower answer counts. Where peaks crowd, the most frequent values are their own, and the quietest
// points tell the noise. These see it over half the distance, which gives the same for white noise
// and an eighth for the smoothest. So they count where they tell less than half of that.
void CPeakFinder::EstimateNoise(const Settings& settings, double oneCount) {
  constexpr int kShortScan = 200;
  constexpr double kCrowded = 16.0;
  m_estimatedNoise = MeanNoiseOverFloor(m_y);
  if (m_estimatedNoise == 0.0) {
    oneCount = std::max(oneCount, std::numeric_limits<double>::min());
    const int width = Size() < kShortScan ? 1 : 2;
    m_estimatedNoise = IonTrapNoise().Estimate(m_y, 0, 3, width, true, oneCount);
    if (!m_slope.empty()) {
      const double noise =
          IonTrapNoise().Estimate(m_curvature, 2, 3, m_smoothingWidth, true, oneCount);
      m_estimatedNoise = std::min(m_estimatedNoise, noise);
    }
    const double quiet = NoiseOfQuietPoints(m_y);
    if (quiet > oneCount && m_estimatedNoise > kCrowded * quiet) m_estimatedNoise = quiet;
  }
  m_estimatedNoise =
      std::max({m_estimatedNoise, SettingOr(settings, &Settings::Get_HalvornAnalyticalNoise, 0.0),
                SettingOr(settings, &Settings::Get_HalvornElectronicNoise, 0.0)});
}

// The data points to smooth over, which are 0.7 peak widths; 0 where the settings don't tell them.
int CPeakFinder::GivenSmoothing(const Settings& settings) const {
  constexpr double kLargestPartOfMass = 0.05, kLeastMassToLimit = 20.0;
  const int points = SettingOr(settings, &Settings::Get_SummationWidth, 0);
  double width = SettingOr(settings, &Settings::Get_PeakWidth, 0.0);
  if (points > 0 || !(width > 0.0)) return std::max(points, 0);
  const double middle = 0.5 * (SettingOr(settings, &Settings::Get_StartMass, 0.0) +
                               SettingOr(settings, &Settings::Get_EndMass, 0.0));
  if (middle > kLeastMassToLimit) width = std::min(width, kLargestPartOfMass * middle);
  return std::max(SaturatingCast<int>(kSmoothedPart * width * PointsPerUnit()), 1);
}

// Measures the peak width and smooths as suits it, twice at most: where peaks run into each other,
// every smoothing widens them and so asks for a wider one.
void CPeakFinder::FindSmoothing(const Settings& settings) {
  constexpr int kMostEstimates = 2;
  double points = FirstPeakWidth(settings);
  for (int estimate = 0; estimate < kMostEstimates; ++estimate) {
    const int width = std::max(static_cast<int>(kSmoothedPart * points), 1);
    if (width == m_smoothingWidth) return;
    Differentiate(width);
    points = MeasureClearPeaks(settings).points;
  }
}

// The width in data points by the least of the smoothings 1, 2, 4, ... that no longer widens the
// clear peaks, and is at most twice what suits them. Before that, noise on top of wide peaks passes
// for them. Isotopes that merge widen as well, but unlike noise they were evenly spaced, and the
// width before counts. Where no smoothing will do, the first width does.
double CPeakFinder::FirstPeakWidth(const Settings& settings) {
  constexpr int kWidest = 128;
  constexpr double kMostGrowth = 1.2;
  double points = 0.0;
  ClearPeaks before{};
  for (int width = 1; width <= std::clamp(Size() / 4, 1, kWidest); width *= 2) {
    Differentiate(width);
    const ClearPeaks peaks = MeasureClearPeaks(settings);
    const bool hold = peaks.points <= kMostGrowth * before.points;
    if (hold && 2.0 * kSmoothedPart * peaks.points >= width) return peaks.points;
    if (!hold && before.areEven) return before.points;
    if (points == 0.0) points = peaks.points;
    before = peaks;
  }
  return points;
}

void CPeakFinder::Differentiate(int width) {
  m_smoothingWidth = width;
  m_slope.clear();
  if (Size() < width) return;
  ParabolaFilter slopes(ParabolaFilter::Output::kSlope, width);
  m_slope = m_y;
  slopes.Apply(m_slope);
  m_curvature = m_slope;
  slopes.Apply(m_curvature);
}

double CPeakFinder::NoiseAt(double position) const {
  if (!m_calibratorOfNoise) return m_estimatedNoise;
  m_calibratorOfNoise->ClearCalibrationError();
  return m_noise.GetNoise(m_calibratorOfNoise->MassToIndex(position));
}

// Walks down a flank, at most to `last`: past the point where it turns convex, and then for as long
// as it falls.
int CPeakFinder::EndOfFlank(int from, int last, int direction) const {
  const auto hasNext = [&](int i) { return direction * (last - i) > 0; };
  int i = from;
  while (hasNext(i) && !(m_curvature[i] > 0.0)) i += direction;
  while (hasNext(i) && -direction * m_slope[i + direction] > 0.0) i += direction;
  return i;
}

CPeakFinder::ClearPeaks CPeakFinder::MeasureClearPeaks(const Settings& settings) const {
  constexpr double kClear = 3.0, kEven = 0.1;
  const double startMass = SettingOr(settings, &Settings::Get_StartMass, 0.0);
  const double endMass = SettingOr(settings, &Settings::Get_EndMass, 0.0);
  const int last = endMass != 0.0 ? FindIndex(endMass) : Size() - 1;
  double widths = 0.0, heights = 0.0, heightsOfEven = 0.0, distance = 0.0;
  CMSPeakEntry before;
  for (int i = (startMass != 0.0 ? FindIndex(startMass) : 0) + 1; i < last; ++i) {
    if (m_slope.empty() || !SlopeTurnsAt(i)) continue;
    const double threshold = kClear * NoiseAt(m_x[i]);
    const auto peak = AnalyzeMaximum(i, threshold, threshold, std::numeric_limits<double>::max());
    if (!peak || !(peak->rise > threshold)) continue;
    widths += peak->points * peak->rise;
    heights += peak->rise;
    const double next = peak->position - before.position;
    if (std::abs(next - distance) < kEven * 0.5 * (distance + next)) heightsOfEven += before.rise;
    distance = next;
    before = *peak;
  }
  return {heights > 0.0 ? widths / heights : 0.0, heightsOfEven > heights / 3.0};
}

}  // namespace ZELM::QTX
