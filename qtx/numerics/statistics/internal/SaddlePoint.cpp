/*
 * Evaluates logarithmic terms of densities, changing to a series or a split logarithm where the
 * direct formula would lose digits or leave the range of doubles.
 */
#include "qtx/numerics/statistics/internal/SaddlePoint.h"

#include <cmath>

#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX::internal {

double StirlingRemainder(double n) {
  // W. Fullerton's Chebyshev series of n times the remainder, for n >= 10.
  constexpr double kSeries[] = {0.16663894804518632, -1.3849481760675639e-05, 9.810825646924729e-09,
                                -1.8091294755724942e-11, 6.221098041892605e-14};
  double stepsToSeries = 0.0;
  // The remainder falls by this term from n to n + 1, so the loop collects what lies before the
  // series' range: 8.5 takes two steps, to 10.5.
  for (; n < 10.0; ++n) stepsToSeries += (n + 0.5) * std::log1p(1.0 / n) - 1.0;
  auto status = CQTXError::QTX_OK;
  const double tenth = 10.0 / n;
  return stepsToSeries +
         CStatisticalFunctions::ChebyshevEval(status, 2.0 * tenth * tenth - 1.0, kSeries, 5) / n;
}

double LogOfRatio(double a, double b) {
  return std::isnormal(a / b) ? std::log(a / b) : std::log(a) - std::log(b);
}

double Deviance(double x, double mean) {
  const double difference = x - mean;
  if (!(std::abs(difference) < 0.1 * (x + mean))) {
    return (x == 0.0 ? 0.0 : x * LogOfRatio(x, mean)) - difference;
  }
  // Here ln(x/mean) = 2 (v + v³/3 + v⁵/5 + ...), whose first term merges with mean - x into
  // difference * v. As |v| < 0.1, powers shrink at least a hundredfold per round.
  const double v = difference / (x + mean);
  double sum = difference * v;
  double power = 2.0 * x * v;
  for (int j = 3;; j += 2) {
    power *= v * v;
    const double last = sum;
    sum += power / j;
    if (!(std::abs(sum - last) > 0.0)) return sum;  // ends for NaN as well
  }
}

}  // namespace ZELM::QTX::internal
