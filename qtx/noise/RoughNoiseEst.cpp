/*
 * Estimates the noise of a signal from its quietest part. EstimateNoise checks that the stretches
 * fit, has CalcMeanAndVariance summarise the start of each segment, and takes the root of the
 * smallest variance. A peak raises the variance of its own stretch only, so a single stretch
 * without peaks is enough. No state is kept between calls.
 */
#include "qtx/noise/RoughNoiseEst.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

int CRoughNoiseEst::EstimateNoise(const std::vector<double>& signal, int segments, int width,
                                  std::vector<double>& means, double& noise) const {
  const int size = static_cast<int>(signal.size());
  // The order matters: the first test keeps the division from dividing by zero, and the second
  // also refuses an empty signal. Five values in two segments leave two per segment, so a width of
  // 3 is refused.
  if (segments < 1 || segments > size || width < 0 || width > size / segments) {
    return CQTXError::CROUGHNOISEEST_ARRAYSIZE;
  }
  means.clear();
  double smallestVariance = 0.0;
  for (int segment = 0; segment < segments; ++segment) {
    double mean, variance;
    // The integer division drops the remainder: ten values in three segments start at 0, 3 and 6,
    // and the last value belongs to none.
    CalcMeanAndVariance(signal, segment * (size / segments), width, mean, variance);
    means.push_back(mean);
    if (segment == 0 || variance < smallestVariance) smallestVariance = variance;
  }
  noise = std::sqrt(smallestVariance);
  return CQTXError::QTX_OK;
}

int CRoughNoiseEst::CalcMeanAndVariance(const std::vector<double>& signal, int start, int width,
                                        double& mean, double& variance) const {
  // The start is limited to the size first, so that the subtraction in the next line cannot wrap
  // around.
  const std::size_t first = std::min<std::size_t>(std::max(start, 0), signal.size());
  const std::size_t count = std::min<std::size_t>(std::max(width, 0), signal.size() - first);
  const std::span<const double> stretch(signal.data() + first, count);
  // Relative to the first value: a high baseline does not swallow the noise.
  const double origin = stretch.empty() ? 0.0 : stretch[0];
  double sum = 0.0;
  double squares = 0.0;
  for (double value : stretch) {
    sum += value - origin;
    squares += (value - origin) * (value - origin);
  }
  const double n = static_cast<double>(count);
  mean = origin + sum / n;
  // Shifting all values leaves the variance as it is. For 1e9 + 3 and 1e9 the offsets are 0 and
  // -3, the mean square is 4.5 and the mean -1.5, so the variance is 4.5 - 2.25 = 2.25.
  variance = VarianceFromMeans(squares / n, sum / n);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
