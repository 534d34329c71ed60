/*
 * Turns the common finder settings into a range of data points, a usable threshold and a shortened
 * peak list. A setting that is missing leaves the range or the list as it was, or falls back to a
 * default.
 */
#include "qtx/peakfinding/internal/SearchLimits.h"

#include <algorithm>

namespace ZELM::QTX::internal {

SearchRange::SearchRange(const CBaseFinderParameter& settings, const CCalibrator* calibrator,
                         int points)
    : first(0), last(points - 1) {
  if (calibrator == nullptr || points == 0) return;
  // Masses far outside may have no index.
  const double lowest = calibrator->IndexToMass(0), highest = calibrator->IndexToMass(points - 1);
  // Masses beside the spectrum get an index beside it, which makes the range empty. With 100
  // points, a start mass above the highest gives 100 to 99, and an end mass below the lowest gives
  // 0 to -1.
  const auto indexOf = [&](double mass) {
    if (mass < lowest) return -1;
    return mass > highest ? points : std::clamp(calibrator->MassToIndex(mass), 0, points - 1);
  };
  double mass;
  if (settings.Get_StartMass(mass) && mass > lowest) first = indexOf(mass);
  if (settings.Get_EndMass(mass) && mass < highest) last = indexOf(mass);
}

double PositiveThreshSN(const CBaseFinderParameter& settings) {
  const double threshold = SettingOr(settings, &CBaseFinderParameter::Get_ThreshSN, 1.0);
  return threshold > 0.0 ? threshold : 1.0;
}

void ApplyRelativeThreshold(const CBaseFinderParameter& settings, double basePeak,
                            CPeakFinderResult& peaks) {
  double percent;
  if (!settings.Get_RelativeThresholdBasePeak(percent)) return;
  std::erase_if(peaks.GetResultRef(), [&](const tagPeakFinderResult& peak) {
    // With a base peak of 2000 and 5 percent, peaks below 100 go and one of exactly 100 stays.
    return peak.m_dIntensity < basePeak * percent / 100.0;
  });
}

bool LimitNumberOfPeaks(const CBaseFinderParameter& settings, CBasePeakFinderResult& peaks) {
  CBaseFinderParameter::ENUM_SORTCRITERIA order;
  unsigned int count;
  // Without an order or a count there is no limit, and the list is left untouched.
  return !settings.Get_MaxNumberOfPeaksCriteria(order) || !settings.Get_MaxNumberOfPeaks(count) ||
         peaks.PartialSortResize(order, count);
}

}  // namespace ZELM::QTX::internal
