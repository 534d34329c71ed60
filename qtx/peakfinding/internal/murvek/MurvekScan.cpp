#include "qtx/peakfinding/internal/murvek/MurvekScan.h"

#include <cmath>
#include <optional>
#include <span>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/PeakCentroid.h"
#include "qtx/peakfinding/internal/SearchLimits.h"

// A maximum is a peak if the signal falls below it by the depth, a multiple of the noise, before it
// rises above it. A valley ends where the signal has risen as far again. So smaller ripples neither
// make peaks nor part them, and nothing has to be smoothed.
//
// The noise is that beside the peaks, but counted ions scatter most on top of them. The root of
// their number scatters by one half, however many they are. So a fall also has to exceed three
// deviations of the difference between two such roots, times their sum.

namespace ZELM::QTX::internal {
namespace {

using Settings = CMurvekPeakFinderParameter;

// Positions count from the first point of the range, until they go into a record.
class Scan {
 public:
  Scan(std::span<const double> range, std::span<const double> recorded, double ion, int first,
       const Settings& settings, const CCalibrator* calibrator, const CBaseLineNoiseHandling& noise)
      : m_y(range),
        m_recorded(recorded),
        m_ion(ion),
        m_first(first),
        m_settings(settings),
        m_calibrator(calibrator),
        m_noise(noise) {
    constexpr double kUsualDepth = 3.0;
    m_depth = SettingOr(settings, &Settings::Get_ThreshSN, kUsualDepth) *
              SettingOr(settings, &Settings::Get_MinMaxNoiseMultiplier,
                        Settings::kDefaultMinMaxNoiseMultiplier);
    m_usesCentroids = !SettingOr(settings, &Settings::Get_ApexCalculation, false) &&
                      settings.Get_CentroidPercent(m_percent) && 0.0 <= m_percent &&
                      m_percent <= 100.0;
    if (m_usesCentroids) m_baseLevel = m_y[Lowest(0, Size())];
  }

  int Run(CPeakFinderResult& peaks) const {
    std::optional<int> top = FindNextPeak(0);
    int start = top ? Lowest(0, *top) : 0;
    while (top) {
      const PeakCentroid centre = m_usesCentroids ? CentroidAt(*top) : ApexAt(*top);
      const std::optional<int> valley = FindNextValley(*top);
      if (!valley && m_usesCentroids) {
        return RecordPeak(centre, start, std::max(centre.rightCut, centre.position), peaks);
      }
      const int end = valley ? *valley : Lowest(*top, Size());
      const int error = RecordPeak(centre, start, end, peaks);
      if (error != CQTXError::QTX_OK || !valley) return error;
      start = end;
      top = FindNextPeak(end);
    }
    return CQTXError::QTX_OK;
  }

 private:
  int Size() const { return static_cast<int>(m_y.size()); }

  // Whether the signal falls or rises by more than chance between two points, of which i is one.
  bool IsClear(double high, double low, int i) const {
    constexpr double kDeviations = 3.0;
    const double fall = high - low;
    if (!(fall > m_depth * m_noise.GetNoise(m_first + i - 1))) return false;
    if (m_ion == 0.0) return true;
    const auto root = [](double height) { return std::sqrt(std::max(height, 0.0)); };
    return fall >= kDeviations * std::sqrt(0.5 * m_ion) * (root(high) + root(low));
  }

  // The first of the lowest points; `first` when there are none.
  int Lowest(int first, int end) const {
    return std::min_element(m_y.begin() + first, m_y.begin() + end, AscendingNaNLast()) -
           m_y.begin();
  }

  // The last of the highest points before the signal has fallen far enough.
  std::optional<int> FindNextPeak(int top) const {
    for (int i = top + 1; i < Size(); ++i) {
      if (m_y[i] >= m_y[top] || std::isnan(m_y[top])) top = i;
      if (IsClear(m_y[top], m_y[i], i)) return top;
    }
    return std::nullopt;
  }

  // The first of the lowest points before the signal has risen far enough.
  std::optional<int> FindNextValley(int valley) const {
    for (int i = valley + 1; i < Size(); ++i) {
      if (m_y[i] < m_y[valley]) valley = i;
      if (IsClear(m_y[i], m_y[valley], i)) return valley;
    }
    return std::nullopt;
  }

  PeakCentroid PointAt(int top) const {
    const double place = top;
    return {place, m_y[top], place, place, place, place};
  }

  // The top of the parabola through a point and its neighbours, or the middle of a flat top, as
  // saturated peaks have it. The baseline may have tilted that one.
  PeakCentroid ApexAt(int top) const {
    int first = top, last = top;
    while (first > 0 && m_recorded[first - 1] == m_recorded[top]) --first;
    while (last + 1 < Size() && m_recorded[last + 1] == m_recorded[top]) ++last;
    if (last - first > 1) {
      PeakCentroid middle = PointAt((first + last) / 2);
      middle.position = 0.5 * (first + last);
      return middle;
    }
    PeakCentroid apex = PointAt(top);
    if (top == 0 || top == Size() - 1) return apex;
    const double left = m_y[top - 1], right = m_y[top + 1];
    const double curvature = left - 2.0 * apex.height + right;
    if (!(left <= apex.height && right <= apex.height && std::isnormal(curvature))) return apex;
    apex.position += (left - right) / (2.0 * curvature);
    apex.height -= (left - right) * (left - right) / (8.0 * curvature);
    return apex;
  }

  // An incomplete peak has none, and lies at its top.
  PeakCentroid CentroidAt(int top) const {
    constexpr int kReach = 500;
    const int last = top + std::min(kReach, Size() - 1 - top);
    const CentroidRules rules{
        .percent = m_percent,
        .baseline = m_baseLevel,
        .cutWidth = SettingOr(m_settings, &Settings::Get_LimitCentroidWidthToCutoffWidth, false)};
    return FindCentroid(m_y, std::max(top - kReach, 0), last, top, rules).value_or(ApexAt(top));
  }

  bool MeetsLimits(double height, double ratio) const {
    return ratio >= SettingOr(m_settings, &Settings::Get_ThreshSN, 1.0) &&
           height >= SettingOr(m_settings, &Settings::Get_MinimumIntensity, 0.0) &&
           height <= SettingOr(m_settings, &Settings::Get_MaximumIntensity, 0x1p1023);
  }

  // A peak at the top of a parabola gets its width later, if at all.
  int RecordPeak(const PeakCentroid& centre, double start, double end,
                 CPeakFinderResult& peaks) const {
    constexpr double kLeastDistance = 1.5;
    const double position = m_first + centre.position;
    const double ratio = centre.height / m_noise.GetNoise(RoundedIndex(position));
    const auto isNear = [&](const tagPeakFinderResult& other) {
      return std::abs(position - other.m_dDoubleIndex) < kLeastDistance;
    };
    const auto lastTwo = std::span(peaks.GetResultRef()).last(std::min(peaks.Size(), 2u));
    if (!MeetsLimits(centre.height, ratio) || std::ranges::any_of(lastTwo, isNear)) {
      return CQTXError::QTX_OK;
    }

    tagPeakFinderResult peak;
    double width = centre.rightHalf - centre.leftHalf;
    if (m_calibrator != nullptr) {
      peak.Set_Mass(m_calibrator->DIndexToMass(position));
      const int error = m_calibrator->IndexWidthToMass(peak.m_dMass, width, width);
      if (error != CQTXError::QTX_OK) return error;
    }
    peak.Set_PeakIndex(RoundedIndex(position));
    peak.Set_DoubleIndex(position);
    peak.Set_Intensity(centre.height);
    if (width > 0.0) peak.Set_Width(width);
    peak.Set_StartIdx(m_first + start);
    peak.Set_EndIdx(m_first + end);
    peak.Set_SNRatio(ratio);
    peaks.push_back_PeakItem(peak);
    return CQTXError::QTX_OK;
  }

  std::span<const double> m_y, m_recorded;  // without and with the baseline
  double m_ion;                             // the height of one, or 0
  int m_first;
  const Settings& m_settings;
  const CCalibrator* m_calibrator;
  const CBaseLineNoiseHandling& m_noise;
  double m_depth;  // in units of the noise
  bool m_usesCentroids;
  double m_percent = 0.0;
  double m_baseLevel = 0.0;
};

}  // namespace

int ScanMaxima(const std::vector<double>& intensities, const std::vector<double>& recorded,
               double ion, const Settings& settings, const CCalibrator* calibrator,
               const CBaseLineNoiseHandling& noise, CPeakFinderResult& peaks) {
  const auto [first, last] = SearchRange(settings, calibrator, intensities.size());
  if (first >= last) return CQTXError::QTX_OK;
  const auto rangeOf = [&](const std::vector<double>& y) {
    return std::span(y).subspan(first, last - first + 1);
  };
  return Scan(rangeOf(intensities), rangeOf(recorded), ion, first, settings, calibrator, noise)
      .Run(peaks);
}

}  // namespace ZELM::QTX::internal
