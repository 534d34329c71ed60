/*
 * Sums deviations from the means in a first pass, then squared residuals in a second, which needs
 * the slope from the first. Equal x make that slope 0/0, and residuals NaN.
 */
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {

LeastSquaresLine::LeastSquaresLine(std::span<const double> x, std::span<const double> y)
    : meanX(Mean(x)), meanY(Mean(y)) {
  for (std::size_t i = 0; i < x.size(); ++i) {
    sxx += (x[i] - meanX) * (x[i] - meanX);
    syy += (y[i] - meanY) * (y[i] - meanY);
    sxy += (x[i] - meanX) * (y[i] - meanY);
  }
  const double slope = Slope();
  for (std::size_t i = 0; i < x.size(); ++i) {
    const double residual = y[i] - meanY - slope * (x[i] - meanX);
    residuals += residual * residual;
  }
}

}  // namespace ZELM::QTX::internal
