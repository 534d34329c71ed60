#include "qtx/peakfinding/internal/PeakValues.h"

#include <limits>

#include "qtx/foundation/CompareVectors.h"

namespace ZELM::QTX::internal {

bool PeakTolerances::Agree(PeakQuantity quantity, double a, double b) const {
  // In the order of the quantities. Widths, areas and qualities are compared only relatively.
  const double absolute[] = {absMass, absIndex, absIntensity, -1.0, -1.0, -1.0};
  const double relative[] = {relMass, relIndex, relIntensity, relWidth, relArea, relQuality};
  const double absTolerance = absolute[static_cast<int>(quantity)];
  const double relTolerance = relative[static_cast<int>(quantity)];
  return (!(absTolerance >= 0.0) || CAbsoluteAccuracyPredicate<double>(absTolerance)(a, b)) &&
         (!(relTolerance >= 0.0) || CMeanRelativeAccuracyPredicate<double>(relTolerance)(a, b));
}

bool PeakTolerances::Compares(PeakQuantity quantity) const {
  // A NaN agrees with no number, however wide the tolerance.
  return !Agree(quantity, 0.0, std::numeric_limits<double>::quiet_NaN());
}

}  // namespace ZELM::QTX::internal
