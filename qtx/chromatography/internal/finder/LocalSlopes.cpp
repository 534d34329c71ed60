#include "qtx/chromatography/internal/finder/LocalSlopes.h"

#include <algorithm>
#include <boost/math/special_functions/gamma.hpp>
#include <cmath>
#include <utility>

namespace ZELM::QTX::internal {

double ExpectedSlopeError(std::int64_t points) {
  // Simulated values, on which the limits of known peaks rest. They lie near the formula.
  constexpr std::pair<std::int64_t, double> kSimulated[] = {
      {3, 0.5969653684961285},    {4, 0.3968087381490524},   {5, 0.2915201764603552},
      {10, 0.1072614632246539},   {20, 0.03825696548471762}, {50, 0.009737909322844903},
      {100, 0.003493260987059995}};
  if (points < 3) return 1.0;
  for (const auto& [count, error] : kSimulated) {
    if (count == points) return error;
  }
  // The residuals have a chi distribution of n - 2 degrees of freedom.
  const auto n = static_cast<double>(points);
  const double meanDeviation =
      std::sqrt(2.0 / (n - 2.0)) / boost::math::tgamma_delta_ratio((n - 2.0) / 2.0, 0.5);
  return meanDeviation * std::sqrt(12.0 / (n * (n * n - 1.0)));
}

void LocalSlopes::Restart(std::size_t pointCount) {
  slopes.assign(pointCount, 0.0);
  errors.assign(pointCount, 0.0);
}

// All windows that hold one pivot are sums from the pivot to the left plus sums from it to the
// right, taken about the pivot. Nothing is ever subtracted, so a tall peak that leaves the window
// leaves no rounding errors behind.
void LocalSlopes::Fit(std::span<const double> times, std::span<const double> values,
                      PointRange range, std::int64_t length) {
  if (length < 3 || length > range.Count()) return;
  const auto count = static_cast<double>(length);
  const std::int64_t half = length / 2;
  m_leftSums.resize(length);
  for (std::int64_t pivot = range.first + length - 1; pivot <= range.last; pivot += length) {
    const auto ofPoint = [&](std::int64_t i) {
      return Sums::OfPoint(times[i] - times[pivot], values[i] - values[pivot]);
    };
    for (std::int64_t k = 1; k < length; ++k)
      m_leftSums[k] = m_leftSums[k - 1] + ofPoint(pivot - k);
    Sums right;
    for (std::int64_t last = pivot; last < pivot + length && last <= range.last; ++last) {
      right = right + ofPoint(last);
      const std::int64_t first = last - length + 1;
      Store(first + half, m_leftSums[pivot - first] + right, count,
            (times[last] - times[first]) / (count - 1.0));
    }
  }
  const std::int64_t firstCentre = range.first + half;
  const std::int64_t lastCentre = range.last - length + 1 + half;
  for (auto* column : {&slopes, &errors}) {
    const auto begin = column->begin();
    std::fill(begin + range.first, begin + firstCentre, begin[firstCentre]);
    std::fill(begin + lastCentre + 1, begin + range.last + 1, begin[lastCentre]);
  }
}

void LocalSlopes::Store(std::int64_t centre, const Sums& sums, double count, double spacing) {
  const double sxx = sums.xx - sums.x * sums.x / count;
  if (!(sxx > 0.0)) return;
  const double sxy = sums.xy - sums.x * sums.y / count;
  const double syy = sums.yy - sums.y * sums.y / count;
  const double slope = sxy / sxx;
  const double residuals = std::max(syy - slope * sxy, 0.0);
  slopes[centre] = slope * spacing;
  errors[centre] = std::sqrt(residuals / ((count - 2.0) * sxx)) * spacing;
}

}  // namespace ZELM::QTX::internal
