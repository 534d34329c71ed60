#pragma once

#include <cmath>
#include <limits>
#include <optional>
#include <ranges>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX::internal {

// How far from a mass most point detections look.
constexpr double kLeastPointTolerance = 0.15;
constexpr double PointTolerance(double mass) { return kLeastPointTolerance + 0.01 * mass; }
// Where overlapping peaks share a centroid.
constexpr double OverlapTolerance(double mass) { return kLeastPointTolerance + 0.05 * mass; }

// Among the fractional indices of some peaks, the first of those nearest to a mass, if it lies
// within the tolerance in mass units.
template <std::ranges::random_access_range Indices>
std::optional<int> NearestToMass(const Indices& indices, const CCalibrator& calibrator, double mass,
                                 double tolerance) {
  const double place = calibrator.MassToDIndex(mass);
  const double lowest = calibrator.MassToDIndex(mass - tolerance);
  const double highest = calibrator.MassToDIndex(mass + tolerance);
  if (calibrator.GetCalibrationError() != CQTXError::QTX_OK) {
    calibrator.ClearCalibrationError();  // a mass without an index must not spoil the next search
    return std::nullopt;
  }
  std::optional<int> nearest;
  double leastDistance = std::numeric_limits<double>::infinity();
  for (int i = 0; i < std::ranges::ssize(indices); ++i) {
    const double index = indices[i];
    if (lowest <= index && index <= highest && std::abs(index - place) < leastDistance) {
      leastDistance = std::abs(index - place);
      nearest = i;
    }
  }
  return nearest;
}

}  // namespace ZELM::QTX::internal
