#pragma once

#include <optional>

#include "qtx/calibration/Calibrator.h"
#include "qtx/filters/BaseLineParameter.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/CentralService.h"

namespace ZELM::QTX::internal {

// The number of segments that the flatness of a baseline stands for, 15 when it is unset.
inline int CountSegmentsByFlatness(const CBaseLineParameter& settings) {
  const double flatness =
      SettingOr(settings, &CBaseLineParameter::Get_Flatness, CBaseLineParameter::kDefaultFlatness);
  return CCentralService().ConvertFlatnessToNumSegs(flatness);
}

// How many segments fit into a range of the spectrum when the settings of a median or hierarchical
// baseline name their width, taken in the middle of the range. Nothing when they name none.
template <class Parameter>
std::optional<int> CountSegmentsByWidth(const Parameter& settings, const CCalibrator& calibrator,
                                        double startMass, double endMass, int startIndex,
                                        int endIndex) {
  const double middle = 0.5 * (startMass + endMass);
  double width = 0.0;
  if (settings.Get_OldSegmentWidth(width) && width > 0.0) {
    return SaturatingCast<int>(middle / width + 0.5);
  }
  if (settings.Get_SegmentWidth(width) && width > 0.0) {
    const double points = calibrator.MassToDIndex(middle + 0.5 * width) -
                          calibrator.MassToDIndex(middle - 0.5 * width);
    return SaturatingCast<int>((static_cast<double>(endIndex) - startIndex) / points + 0.5);
  }
  return std::nullopt;
}

}  // namespace ZELM::QTX::internal
