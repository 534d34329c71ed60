/*
 * Integrates a signal over the positions or the indices of its points and subtracts what lies
 * below a straight baseline. The public overloads refuse null pointers, turn a baseline rule or
 * explicit levels into a PeakRange and hand that to the worker for mass or for index. The workers
 * check strategy and indices before they integrate through CIntegration. Strategies that take all
 * points leave this path in the mass overload with a rule, where neither limits nor baseline
 * count.
 */
#include "qtx/peakfinding/Area.h"

#include <cstddef>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/Integration.h"
#include "qtx/peakfinding/internal/SplineArea.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

bool HasPoint(const Values& y, int i) { return i >= 0 && static_cast<std::size_t>(i) < y.size(); }

// A peak from one data point to another, above the line through the levels at two data points.
struct PeakRange {
  // Indices as the caller gave them, possibly negative or beyond the data. HasLimitsIn() and
  // HasLevelsIn() have to be asked before they are used to read an element.
  int start;
  int end;
  int levelPosStart;
  int levelPosEnd;
  double levelStart;
  double levelEnd;

  bool HasLimitsIn(const Values& y) const { return HasPoint(y, start) && HasPoint(y, end); }
  bool HasLevelsIn(const Values& y) const {
    return HasPoint(y, levelPosStart) && HasPoint(y, levelPosEnd);
  }
  // The area below the baseline, which is flat when both levels stand at one position.
  double BaselineArea(double width, bool isFlat) const {
    // A width of 4 below levels 10 and 20 gives 4 * 15 = 60. In the flat case levelEnd is ignored,
    // even if it differs.
    return width * (isFlat ? levelStart : 0.5 * (levelStart + levelEnd));
  }
};

double LevelOutside(const Values& y, int limit, unsigned direction) {
  constexpr unsigned kMostPoints = 10;
  double level = y[limit];
  unsigned count;
  CDistributions().MeanOfStridedSamples(level, y, limit, kMostPoints, count, direction, 0);
  return level;
}

PeakRange RangeByRule(const Values& y, int start, int end, CArea::ENUM_LEVELBASELINE rule) {
  // The baseline is anchored at the limits themselves. Its levels stay 0 for NO_LEVELS and for
  // unknown rules, so that nothing is subtracted later.
  PeakRange range{start, end, start, end, 0.0, 0.0};
  // The rules below read y at the limits, so bad limits must leave here. They stay in the range
  // unchanged, and the integrating function finds and reports them.
  if (!range.HasLimitsIn(y)) return range;
  if (rule == CArea::LEVELS_AT_LIMITS) {
    range.levelStart = y[start];
    range.levelEnd = y[end];
  } else if (rule == CArea::LEVELS_OUTSIDE_LIMITS) {
    // The direction is unsigned, so -1u stands for a step of -1, away from the peak towards lower
    // indices.
    range.levelStart = LevelOutside(y, start, -1u);
    range.levelEnd = LevelOutside(y, end, 1u);
  }
  return range;
}

PeakRange RangeByLevels(int start, int end, double levelPosStart, double levelPosEnd,
                        double levelStart, double levelEnd) {
  // No data have a point -1, so HasLevelsIn() refuses a position that comes back as this value.
  constexpr int kNoPoint = -1;
  return {.start = start,
          .end = end,
          .levelPosStart = RoundedIndex(levelPosStart, kNoPoint),
          .levelPosEnd = RoundedIndex(levelPosEnd, kNoPoint),
          .levelStart = levelStart,
          .levelEnd = levelEnd};
}

// Every point counts for half the way to its neighbours, the first and the last one for the whole.
double PointCellArea(const Values& x, const Values& y) {
  // A single point counts as its height, as if its cell had width 1. For x = {0, 1, 3} and y = {2,
  // 4, 6} the ends give 2 * 1 + 6 * 2 and the middle 4 * 3 / 2, together 20.
  const std::size_t n = x.size();
  double area = n == 0   ? 0.0
                : n == 1 ? y[0]
                         : y[0] * (x[1] - x[0]) + y[n - 1] * (x[n - 1] - x[n - 2]);
  for (std::size_t i = 1; i + 1 < n; ++i) area += y[i] * (x[i + 1] - x[i - 1]) / 2.0;
  return area;
}

// Whether a strategy goes over all positions, whatever the limits, and offers nothing else.
bool TakesAllPoints(CArea::ENUM_STRATEGY strategy) {
  return strategy == CArea::SPLINE || strategy == CArea::POINT_CELLS;
}

// Expects a strategy that TakesAllPoints() accepts, since whatever is not SPLINE is summed as
// point cells.
int IntegrateAllPoints(CArea::ENUM_STRATEGY strategy, const Values& x, const Values& y,
                       double& area) {
  if (x.size() != y.size()) return CQTXError::CINTEGRATION_ARRAYSIZE;
  Values scratch;
  area = strategy == CArea::SPLINE ? SplineArea(x, y, scratch) : PointCellArea(x, y);
  return CQTXError::QTX_OK;
}

int IntegratePeakOverMass(CArea::ENUM_STRATEGY strategy, const Values& x, const Values& y,
                          const PeakRange& peak, double& area) {
  // Strategies for all points arrive here only with explicit levels, because the overload with a
  // rule sends them to IntegrateAllPoints(). They have no baseline to put the levels to use.
  if (strategy == CArea::TRAPEZOIDS || TakesAllPoints(strategy)) {
    return CQTXError::AREA_NOIMPLEMENTATION;
  }
  if (x.size() != y.size()) return CQTXError::CINTEGRATION_ARRAYSIZE;
  // Both arrays are equally long by now, so checking the indices against y covers the reads of x
  // below as well.
  if (!peak.HasLimitsIn(y) || !peak.HasLevelsIn(y)) {
    return CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE;
  }
  double estimate;
  const int error = CIntegration().DiscrIntegrRange(x, y, peak.start, peak.end, area, estimate);
  area -=
      peak.BaselineArea(x[peak.end] - x[peak.start], x[peak.levelPosStart] == x[peak.levelPosEnd]);
  return error;
}

int IntegratePeakOverIndex(CArea::ENUM_STRATEGY strategy, const Values& y, const PeakRange& peak,
                           double& area) {
  if (TakesAllPoints(strategy)) return CQTXError::AREA_NOIMPLEMENTATION;
  double estimate;
  int error;
  if (strategy == CArea::TRAPEZOIDS) {
    if (!peak.HasLimitsIn(y)) return CQTXError::CINTEGRATION_ARRAYSIZE;
    error = CIntegration().TrapezIntegrOverIndex(y, peak.start, peak.end, area, estimate);
  } else {
    if (!peak.HasLimitsIn(y) || !peak.HasLevelsIn(y)) {
      return CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE;
    }
    error = CIntegration().DiscrIntegrRange(y, peak.start, peak.end, area, estimate);
  }
  // The width counts steps between points, not points: from 10 to 14 it is 4.
  area -= peak.BaselineArea(static_cast<double>(peak.end) - peak.start,
                            peak.levelPosStart == peak.levelPosEnd);
  return error;
}

}  // namespace

// Only the chosen branch is evaluated: no null pointer is dereferenced, and the limits are not
// looked at when a strategy takes all points.
void CArea::IntegrateOverMass(double& area, const Values* x, const Values* y, int start, int end,
                              ENUM_LEVELBASELINE rule, int& error) const {
  error = x == nullptr || y == nullptr ? CQTXError::CINTEGRATION_ARRAYSIZE
          : TakesAllPoints(m_strategy)
              ? IntegrateAllPoints(m_strategy, *x, *y, area)
              : IntegratePeakOverMass(m_strategy, *x, *y, RangeByRule(*y, start, end, rule), area);
}

void CArea::IntegrateOverMass(double& area, const Values* x, const Values* y, int start, int end,
                              double levelPosStart, double levelPosEnd, double levelStart,
                              double levelEnd, int& error) const {
  error =
      x == nullptr || y == nullptr
          ? CQTXError::CINTEGRATION_ARRAYSIZE
          : IntegratePeakOverMass(
                m_strategy, *x, *y,
                RangeByLevels(start, end, levelPosStart, levelPosEnd, levelStart, levelEnd), area);
}

void CArea::IntegrateOverIndex(double& area, const Values* y, int start, int end,
                               ENUM_LEVELBASELINE rule, int& error) const {
  error = y == nullptr
              ? CQTXError::CINTEGRATION_ARRAYSIZE
              : IntegratePeakOverIndex(m_strategy, *y, RangeByRule(*y, start, end, rule), area);
}

void CArea::IntegrateOverIndex(double& area, const Values* y, int start, int end,
                               double levelPosStart, double levelPosEnd, double levelStart,
                               double levelEnd, int& error) const {
  error =
      y == nullptr
          ? CQTXError::CINTEGRATION_ARRAYSIZE
          : IntegratePeakOverIndex(
                m_strategy, *y,
                RangeByLevels(start, end, levelPosStart, levelPosEnd, levelStart, levelEnd), area);
}

}  // namespace ZELM::QTX
