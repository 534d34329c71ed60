/*
 * Reads the size of a single ion from the positive values of a mostly empty spectrum and returns
 * twice that.
 */
#include "qtx/noise/internal/IonCountNoise.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {

double IonCountNoise(std::span<const double> intensities) {
  constexpr double kIons = 2.0;
  std::vector<double> counts, scratch;
  std::ranges::copy_if(intensities, std::back_inserter(counts),
                       [](double value) { return value > 0.0; });
  // Exactly half positive is already too many. With zeros only, counts is empty and the result
  // rests on Quantile giving 0 for it.
  return 2 * counts.size() < intensities.size() ? kIons * Quantile(counts, 0.25, scratch) : 0.0;
}

}  // namespace ZELM::QTX::internal
