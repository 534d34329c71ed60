#pragma once

#include <span>
#include <vector>

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Least-squares polynomials of a given degree, all coefficients free. Coefficients come lowest
// power first, each with its standard error, which follows from the standard deviations of the
// points and not from their scatter about the curve.
//
// The status is 1; CDISTRIBUTIONS_ARRAY for no points, missing standard deviations and a negative
// degree; 0 when values or standard deviations cannot be used, with coefficients of 0.
//
// The object keeps the polynomial of the last fit that had points. CRobustPolynomFit can keep some
// coefficients fixed.
class CPolynomFit {
 public:
  // Points beyond the shorter of x and y don't count. The standard deviations are 1 where none are
  // given. With fewer points than terms the coefficients are the smallest that fit, counted for x
  // scaled to magnitudes up to 1.
  void DoPolynomFit(const std::vector<double>& x, const std::vector<double>& y, int degree,
                    std::vector<double>& coefficients, std::vector<double>& errors, int& status);
  void DoPolynomFitSigma(const std::vector<double>& x, const std::vector<double>& y,
                         const std::vector<double>& sigma, int degree,
                         std::vector<double>& coefficients, std::vector<double>& errors,
                         int& status);

  // Repeats the fit with larger standard deviations for points that lie far from the curve,
  // starting from those in sigma. After a success sigma holds the weights of the points, with a sum
  // of 1.
  void DoRobustPolynomFit(const std::vector<double>& x, const std::vector<double>& y,
                          std::vector<double>& sigma, int degree, std::vector<double>& coefficients,
                          std::vector<double>& errors, int& status);

  // The polynomial of the last fit, 0 before the first.
  double Eval(double x) const { return m_function(x, 1); }
  void Eval(const std::vector<double>& x, std::vector<double>& y) const { m_function(x, y); }

 private:
  CFunction m_function;
};

namespace internal {

// The factor that brings the largest magnitude to 1, so that all powers of the positions are of
// similar size. 1 when all of them are 0.
double ScaleForPowers(std::span<const double> x);

// The fit of CPolynomFit, with all 0 when there is none. Positions far from zero, whose powers
// hardly differ, can be moved there first.
struct PowerFit {
  PowerFit(std::span<const double> x, std::span<const double> y, std::span<const double> sigma,
           std::size_t terms, bool movesToZero);

  std::vector<double> coefficients, errors;
  bool isFitted = false;
};

// What robust fits ask of squared residuals: the squares of 1e-8 and 1e-3. Where all values are
// below 1, as flight times in seconds are, the limits are as small as if the largest were 1e5 ns.
struct ResidualLimits {
  explicit ResidualLimits(std::span<const double> y);

  double exactFit;      // no more than this on average is left to rounding
  double leastOutlier;  // no smaller one makes a point an outlier
};

}  // namespace internal

}  // namespace ZELM::QTX
