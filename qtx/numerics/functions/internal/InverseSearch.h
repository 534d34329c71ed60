#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace ZELM::QTX::internal {

// How an inverse is searched.
struct InverseRule {
  // How close to its target it must come: relative to the target, which counts as at least
  // `leastTarget`.
  double relative;
  double leastTarget;

  int maxNewtonSteps = 1000;
  // Whether a Newton step onto or beyond an end of the range may hit the target. Otherwise it is
  // given up for bisection.
  bool mayLeaveRange = false;

  double Tolerance(double target) const {
    return relative * std::max(std::abs(target), leastTarget);
  }
};

// Where the solutions of an inverse search go: a position, 1 or 0 for found or not, and the
// deviation of the function there from the target.
struct InverseOutputs {
  std::span<double> x;
  std::span<int> status;
  std::span<double> deviation;
};

struct CurvePoint {
  double x;
  double value;
};

struct InverseSolution {
  CurvePoint point;
  bool isFound;
};

// Searches an x between the points low and high with f(x) = target: first by Newton's method from
// start, and when that leaves the range or stalls, by bisection. When f lies on the same side of
// the target at both ends, nothing is searched and start comes back.
template <class Function, class Slope>
InverseSolution FindInverse(const Function& f, const Slope& slope, double target, CurvePoint start,
                            CurvePoint low, CurvePoint high, const InverseRule& rule) {
  constexpr double kLeastSlope = 1e-18;
  const double tolerance = rule.Tolerance(target);
  const auto isSameSide = [target](const CurvePoint& a, const CurvePoint& b) {
    return (a.value > target && b.value > target) || (a.value < target && b.value < target);
  };
  const auto isInside = [&](double x) {
    return std::min(low.x, high.x) < x && x < std::max(low.x, high.x);
  };
  const auto isEnd = [&](double x) { return x == low.x || x == high.x; };
  const auto at = [&f](double x) { return CurvePoint{x, f(x)}; };
  if (isSameSide(low, high)) return {start, false};

  CurvePoint point = start;
  for (int step = 0;; ++step) {
    if (std::abs(point.value - target) <= tolerance) return {point, true};
    if (step == rule.maxNewtonSteps) break;
    if (rule.mayLeaveRange && !isInside(point.x) && !isEnd(point.x)) break;
    const double steepness = slope(point.x);
    if (std::abs(steepness) <= kLeastSlope) break;
    const double x = point.x - (point.value - target) / steepness;
    if (x == point.x || !(isInside(x) || rule.mayLeaveRange)) break;
    point = at(x);
  }

  // Ends at the latest when no number is left between the two ends.
  point = at(std::midpoint(low.x, high.x));
  while (std::abs(point.value - target) > tolerance && isInside(point.x)) {
    (isSameSide(low, point) ? low : high) = point;
    point = at(std::midpoint(low.x, high.x));
  }
  return {point, std::abs(point.value - target) < tolerance};
}

// Searches all targets in [low, high], the first from start and each other from the solution before
// it, which makes neighbouring targets fast.
template <class Function, class Slope>
void FindInverses(const Function& f, const Slope& slope, std::span<const double> targets,
                  double start, double low, double high, const InverseRule& ruleOfFirst,
                  const InverseRule& ruleOfOthers, const InverseOutputs& out) {
  if (targets.empty()) return;
  const CurvePoint lowEnd{low, f(low)};
  const CurvePoint highEnd{high, f(high)};
  CurvePoint point{start, f(start)};
  for (std::size_t i = 0; i < targets.size(); ++i) {
    const double target = targets[i];
    const auto solution =
        FindInverse(f, slope, target, point, lowEnd, highEnd, i == 0 ? ruleOfFirst : ruleOfOthers);
    point = solution.point;
    out.x[i] = point.x;
    out.status[i] = solution.isFound ? 1 : 0;
    out.deviation[i] = point.value - target;
  }
}

}  // namespace ZELM::QTX::internal
