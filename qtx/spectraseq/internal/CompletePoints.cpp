#include "qtx/spectraseq/internal/CompletePoints.h"

#include <cmath>

#include "qtx/spectraseq/internal/OrderedPoints.h"
#include "qtx/spectraseq/internal/Resampling.h"

namespace ZELM::QTX::internal {

int CompletePoints(const CCalibrator& calibrator, std::vector<double>& masses,
                   std::vector<double>& intensities) {
  if (masses.empty() || masses.size() != intensities.size()) return 0;
  const CCalibrator axis = calibrator;  // remembers failed conversions
  axis.ClearCalibrationError();
  const auto pointAt = [&](double mass) { return std::round(axis.MassToDIndex(mass)); };
  const double first = pointAt(masses.front()), last = pointAt(masses.back());
  const double begin = std::min(first, 0.0);
  if (axis.GetCalibrationError() != CQTXError::QTX_OK || first != SaturatingCast<int>(first) ||
      !(first <= last && last - begin < MostAxisPoints(masses.size()))) {
    return 0;
  }
  const std::vector<AxisGap> gaps = FindGaps(masses);
  if (gaps.empty()) return first;

  // Only behind a gap the calibrator tells which point comes next. Elsewhere masses may lie beside
  // its points, and some would fall on the same one.
  std::vector<double> all(first - begin);
  auto gap = gaps.begin();
  for (std::size_t k = 0; k < masses.size(); ++k) {
    if (gap != gaps.end() && gap->next == k) {
      all.resize(std::max<double>(all.size(), std::min(pointAt(masses[k]), last) - begin));
      ++gap;
    }
    all.push_back(intensities[k]);
  }
  intensities = std::move(all);
  axis.IndexToMass(begin, begin + intensities.size() - 1.0, masses);
  return begin;
}

}  // namespace ZELM::QTX::internal
