#pragma once

#include <vector>

#include "qtx/numerics/fits/ParameterFunctor.h"

namespace ZELM::QTX {

// Non-linear least squares by the Levenberg-Marquardt method with a trust region.
//
//   CParameterFunctor peaks(CParameterFunctor::MULTIPLE_GAUSS, 2, 1);
//   peaks.SetFreeParameters({7.0, 1.0, 90.0, 10.0, 1.0, 50.0});  // centre, sigma, height of each
//   CLevMarFit fit;
//   fit.Fit(x, y, peaks);
//   peaks.GetFreeParameters(fitted);
//
// The fit starts from the non-linear parameters that the model holds, and leaves the model at the
// fitted ones. Derivatives come from the model, or else from forward differences.
class CLevMarFit {
 public:
  // Why a fit ended.
  enum Info : int {
    IMPROPER_INPUT = 0,  // fewer points than parameters, or values that are not finite
    SUM_OF_SQUARES_CONVERGED = 1,
    PARAMETERS_CONVERGED = 2,
    BOTH_CONVERGED = 3,
    GRADIENT_VANISHED = 4,  // no parameter can reduce the residuals
    SUM_OF_SQUARES_AT_PRECISION = 6,
    PARAMETERS_AT_PRECISION = 7,
    GRADIENT_AT_PRECISION = 8,
    RELATIVE_TOLERANCE_REACHED = 9,
    TOO_MANY_ITERATIONS = 10,
  };

  // They hold for all later fits.
  struct Settings {
    // The fit ends when the norm of the residuals falls below this share of the norm after the
    // first step.
    double relativeTolerance = 0.0;
    int maxIterations = 400;
    // From 2 on, the steps go to the standard output; from 9 on their parts, from 10 on the
    // derivatives.
    int traceLevel = 0;

    double sumOfSquaresTolerance = 1e-14;
    double parameterTolerance = 1e-14;
    double gradientTolerance = 1e-14;  // cosine between the residuals and their derivatives
  };
  Settings settings;

  // Always 1: GetInfo() tells the outcome.
  int Fit(const std::vector<double>& x, const std::vector<double>& y, CParameterFunctor& model);

  int GetInfo() const { return m_info; }
  // One more than the number of successful steps. Improper input leaves that of the last fit.
  int GetIterations() const { return m_iterations; }

 private:
  int m_info = IMPROPER_INPUT;
  int m_iterations = 0;
};

}  // namespace ZELM::QTX
