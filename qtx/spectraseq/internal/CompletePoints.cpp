#include "qtx/spectraseq/internal/CompletePoints.h"

#include <cmath>
#include <utility>

#include "qtx/spectraseq/internal/Resampling.h"

namespace ZELM::QTX::internal {

int CompletePoints(const CCalibrator& calibrator, std::vector<double>& masses,
                   std::vector<double>& intensities) {
  if (masses.empty() || masses.size() != intensities.size()) return 0;
  const CCalibrator axis = calibrator;  // remembers failed conversions
  axis.ClearCalibrationError();
  const double start = axis.MassToDIndex(masses.front());
  const double first = std::round(start), last = std::round(axis.MassToDIndex(masses.back()));
  const double begin = std::min(first, 0.0);
  if (axis.GetCalibrationError() != CQTXError::QTX_OK || first != SaturatingCast<int>(first) ||
      !(first <= last && last - begin < MostAxisPoints(masses.size()))) {
    return 0;
  }
  if (FindGaps(masses).empty()) {
    // A lock mass may have moved the calibrator away from the masses as they were recorded. Then
    // the first point is still the first.
    constexpr double kOnPoint = 1e-3, kMostMoved = 1e-3;  // points; relative
    const bool isBesidePoint = std::abs(start - first) > kOnPoint;
    const bool isNearStart = std::abs(axis.IndexToMass(0) / masses.front() - 1.0) < kMostMoved;
    return isBesidePoint && isNearStart ? 0 : first;
  }

  // Only where points are missing, be it a single one, the calibrator tells which one comes next.
  // Elsewhere masses may lie beside its points, and some would fall on the same one. Rounded masses
  // stay near their points, and a lock mass moves them by less than a ten-thousandth of the axis;
  // but a calibrator that was fitted as if none were missing falls behind.
  constexpr double kNextPoint = 1.5;
  const double mostBehind = 10.0 + 1e-4 * (last - begin);
  std::vector<double> all(first - begin);
  double position = start;
  for (std::size_t k = 0; k < masses.size(); ++k) {
    const double previous = std::exchange(position, axis.MassToDIndex(masses[k]));
    if (position - previous > kNextPoint) {
      all.resize(std::max<double>(all.size(), std::min(std::round(position), last) - begin));
    }
    if (begin + all.size() - position > mostBehind) return 0;
    all.push_back(intensities[k]);
  }
  intensities = std::move(all);
  axis.IndexToMass(begin, begin + intensities.size() - 1.0, masses);
  return begin;
}

}  // namespace ZELM::QTX::internal
