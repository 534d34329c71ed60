#pragma once

#include <vector>

namespace ZELM::QTX {

// Integrals of tabulated data whose abscissae need not be equally spaced.
//
// Status codes: 1, CINTEGRATION_DIFFERENT_LENGTH, CINTEGRATION_INDICES_OUT_OF_RANGE,
// CINTEGRATION_NOT_ENOUGH_POINTS and CINTEGRATION_POINTS_NOT_STRICTLY_MONOTONE. `error` is an
// estimate of the error of the integral, already corrected for it.
class CIntegration {
 public:
  // Over the first n points. No points give the status 0 and leave the outputs as they are.
  int DiscrIntegr(const std::vector<double>& x, const std::vector<double>& y, unsigned int n,
                  double& integral, double& error) const;

  // From x[i1] to x[i2], which may lie before it: by the four-point method, or through all points
  // where there are fewer than four.
  int DiscrIntegrRange(const std::vector<double>& x, const std::vector<double>& y, unsigned int i1,
                       unsigned int i2, double& integral, double& error) const;

  // The same over y[i1] to y[i2] with a distance of 1 between the points.
  int DiscrIntegrRange(const std::vector<double>& y, unsigned int i1, unsigned int i2,
                       double& integral, double& error) const;

  // The method of Gill and Miller over n points, at least four: each interval is integrated under
  // the cubic through its four nearest points. Exact for cubics, from five points on for quartics.
  int DiscrIntegrFourPoint(const double* x, const double* y, unsigned int n, double& integral,
                           double& error) const;

  // By trapezoids over y[i1] to y[i2] with a distance of 1 between the points.
  int TrapezIntegrOverIndex(const std::vector<double>& y, unsigned int i1, unsigned int i2,
                            double& integral, double& error) const;
};

}  // namespace ZELM::QTX
