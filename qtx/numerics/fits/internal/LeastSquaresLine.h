#pragma once

#include <span>

namespace ZELM::QTX::internal {

// The straight line through points by least squares, from the deviations of x and y from their
// means. Equal x give an sxx of exactly 0 and no slope.
struct LeastSquaresLine {
  LeastSquaresLine(std::span<const double> x, std::span<const double> y);

  double Slope() const { return sxy / sxx; }
  double Intercept() const { return meanY - Slope() * meanX; }

  double meanX;
  double meanY;
  double sxx = 0.0;        // sum of the squared deviations of x
  double syy = 0.0;        // the same of y
  double sxy = 0.0;        // sum of the products of both
  double residuals = 0.0;  // sum of the squared deviations from the line
};

}  // namespace ZELM::QTX::internal
