#pragma once

#include <span>
#include <vector>

#include "qtx/numerics/functions/Spline.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX::internal {

// The area under the positive parts of the natural spline through the points (x, y), in steps of a
// tenth of the distance between them. A single point counts with its height. The scratch vector is
// working memory: callers with many peaks save its allocation.
inline double SplineArea(std::span<const double> x, std::span<const double> y,
                         std::vector<double>& scratch) {
  constexpr int kSteps = 10;
  const std::size_t n = x.size();
  if (n < 2) return n == 0 ? 0.0 : y.front();
  scratch.resize(2 * n);
  const std::span secondDerivatives = std::span(scratch).first(n);
  SplineSecondDerivatives(x, y, CSpline::kNaturalEnd, CSpline::kNaturalEnd, secondDerivatives,
                          std::span(scratch).last(n));

  const SplineCurve curve{x, y, secondDerivatives};
  CubicCursor cursor;
  double area = 0.0, position = x.front(), step = 0.0;
  const auto addStep = [&] {
    if (const double height = curve.Value(position, cursor); height > 0.0) area += height * step;
  };
  for (std::size_t i = 0; i + 1 < n; ++i) {
    for (int k = 1; k <= kSteps; ++k) {
      const double next = k < kSteps ? x[i] + (x[i + 1] - x[i]) * k / kSteps : x[i + 1];
      step = next - position;
      addStep();
      position = next;
    }
  }
  addStep();  // the last point counts for a step as well
  return area;
}

}  // namespace ZELM::QTX::internal
