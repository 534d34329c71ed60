/*
 * Measures area, skewness and width at half height on the heights above the baseline that Take
 * copied out of a trace, so Take has to run before any of them. Callers speak in indices of the
 * trace, and m_first is subtracted to reach the copies. WidthAtHalfHeight asks HalfHeight for each
 * side, then limits or mirrors what it gets.
 */
#include "qtx/chromatography/internal/finder/PeakShape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "qtx/foundation/QTXError.h"
#include "qtx/peakfinding/internal/ProfileSkewness.h"
#include "qtx/peakfinding/internal/SplineArea.h"

namespace ZELM::QTX::internal {

double PeakShape::Area(CArea::ENUM_STRATEGY strategy) {
  if (strategy == CArea::SPLINE) return SplineArea(m_times, m_heights, m_scratch);
  // Clipping works on a copy, because skewness and width go on reading the unclipped heights.
  m_scratch = m_heights;
  for (double& height : m_scratch) height = std::max(height, 0.0);
  double area;
  int error;
  CArea(strategy).IntegrateOverMass(area, &m_times, &m_scratch, 0,
                                    static_cast<int>(m_times.size()) - 1, CArea::NO_LEVELS, error);
  return error == CQTXError::QTX_OK ? area : -1.0;
}

double PeakShape::Skewness(std::int64_t apex) const {
  constexpr double kScale = 10.0;
  return kScale * ProfileSkewness(m_heights, static_cast<double>(apex - m_first));
}

PeakShape::Width PeakShape::WidthAtHalfHeight(PointRange limits) const {
  const std::int64_t last = std::ssize(m_times) - 1;
  const std::int64_t low = std::clamp<std::int64_t>(limits.first - m_first, 0, last);
  const std::int64_t high = std::clamp<std::int64_t>(limits.last - m_first, 0, last);
  const double earliest = m_times[low], latest = m_times[high], top = m_times[m_top];

  const Crossing left = HalfHeight(low, -1), right = HalfHeight(high, 1);
  if (!left.isFound && !right.isFound) return {-1.0, top, top};
  // Times may also run downwards, and then the comparisons with the limits turn round.
  double start = latest > earliest ? std::max(left.time, earliest) : std::min(left.time, earliest);
  double end = latest > earliest ? std::min(right.time, latest) : std::max(right.time, latest);
  // With the top at 10 and only the end found, at 13, the start becomes 7, or the earliest time if
  // that is later.
  if (!left.isFound) start = std::max(top - (end - top), earliest);
  if (!right.isFound) end = std::min(top + (top - start), latest);
  return {end - start, start, end};
}

PeakShape::Crossing PeakShape::HalfHeight(std::int64_t limit, int outward) const {
  const double half = 0.5 * Height();
  std::int64_t i = m_top;
  while (outward * (limit - i) > 0 && m_heights[i] > half) i += outward;

  const std::int64_t inner = i - outward;
  const double time = m_times[i], height = m_heights[i];
  if (inner < 0 || inner >= std::ssize(m_times)) return {time, false};
  if (height == half) return {time, true};
  if (height < half) {
    const double step = m_heights[inner] - height;
    return {time + (m_times[inner] - time) * (step == 0.0 ? 0.5 : (half - height) / step), true};
  }
  // Not down to half the height yet: a Gaussian through the top and this point goes on.
  const double fall = std::log(Height() / height);
  // Without a fall, as when the limit is the top itself, no Gaussian can be drawn and the other
  // side has to serve.
  if (!(fall > 0.0)) return {time, false};
  const double top = m_times[m_top];
  // A point 1 away from the top with a fall of ln 2 / 4 puts half the height 2 away.
  return {top + (time - top) * std::sqrt(std::numbers::ln2 / fall), true};
}

}  // namespace ZELM::QTX::internal
