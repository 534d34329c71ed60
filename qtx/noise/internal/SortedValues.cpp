#include "qtx/noise/internal/SortedValues.h"

#include <algorithm>
#include <boost/sort/pdqsort/pdqsort.hpp>
#include <cmath>

#include "qtx/numerics/filters1d/internal/SlidingSumDerivative.h"

namespace ZELM::QTX::internal {

SortedValues::SortedValues(std::span<const double> unsorted, double intensityStep, bool logScaling,
                           std::size_t width)
    : values(unsorted.begin(), unsorted.end()) {
  for (double& value : values) {
    if (!(value > intensityStep)) value = intensityStep;
    if (logScaling) value = std::log(value);
  }
  // Nothing is NaN any more. On random numbers this takes less than half the time of std::sort.
  boost::sort::pdqsort(values.begin(), values.end());

  slope = values;
  SlidingSumDerivative().Apply(slope, static_cast<unsigned int>(std::max<std::size_t>(width, 10)));
  // Codes of a digitizer that were scaled are equal, or equally far apart, but for their last
  // digits. What these add to the slope is rounded off.
  const double large = std::ldexp(logScaling ? 1.0 : values[size() / 2], 12);
  for (double& rise : slope) rise = (rise + large) - large;
}

std::size_t SortedValues::SteepestRank(std::size_t first) const {
  std::size_t steepest = size() - 1;
  for (std::size_t i = steepest; i-- > first;) {
    if (slope[i] > slope[steepest]) steepest = i;
  }
  return steepest;
}

}  // namespace ZELM::QTX::internal
