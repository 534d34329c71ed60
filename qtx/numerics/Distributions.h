#pragma once

#include <vector>

#include "qtx/foundation/rPoint.h"

namespace ZELM::QTX {

// Small closed-form statistics: regressions, moments, and the noise of a signal from differences of
// neighbouring values.
//
// Operations with a status answer 1 or, where nothing else is said, CDISTRIBUTIONS_ARRAY for
// vectors and counts that don't fit each other and for missing outputs,
// CDISTRIBUTIONS_ARRAY_TOSMALL for too few values, and CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED for
// data that define no result.
class CDistributions {
 public:
  virtual ~CDistributions() = default;

  // The line y = a + b * x by least squares, and the correlation rab between the estimates of a and
  // b (CDISTRIBUTIONS_CORRELATION_ILLDEFINED when all x are 0). What is not defined is set to 0.
  int DoLinearRegression(const std::vector<double>& x, const std::vector<double>& y, double* a,
                         double* b, double* rab) const;

  // The parabola y = c0 + c1 * x + c2 * x^2 by least squares; all 0 on failure. x that have no
  // correlation with their squares, as values symmetric about 0, are refused.
  int DoQuadraticRegression(const std::vector<double>& x, const std::vector<double>& y, double* c0,
                            double* c1, double* c2) const;

  // The same without conditions on x. Always returns 1, with coefficients of 0 where no parabola is
  // defined.
  int DoQuadraticRegression(const std::vector<rPoint>& points, double* c0, double* c1,
                            double* c2) const;

  // The line y = a + b * x by least squares with its statistics: the correlation r of x and y, its
  // Student t, the standard errors of a and b, the standard deviation s of the residuals, the mean
  // of x and the sum sxx of its squared deviations. Fewer than three points give the line through
  // them, no statistics and CDISTRIBUTIONS_ARRAY.
  int LinearRegressionStatistics(const std::vector<double>& x, const std::vector<double>& y,
                                 double& a, double& b, double& r, double& t, double& seA,
                                 double& seB, double& s, double& xMean, double& sxx) const;

  // The x0 at which such a line has the value y0, taken as the mean of `repeats` readings, and its
  // standard error. `points`, xMean, s and sxx are those of the regression.
  int InversePrediction(double y0, double& x0, double& se, double a, double b, int repeats,
                        int points, double xMean, double s, double sxx) const;

  // y = a * x^2 + b * x + c through three points. False when two x are equal.
  bool QuadraticThroughThreePoints(double x0, double y0, double x1, double y1, double x2, double y2,
                                   double& a, double& b, double& c) const;

  // Moments of the first n values, at least 2 (CDISTRIBUTIONS_N_TOSMALL). absDev is the mean
  // absolute deviation, variance that of a sample. Skewness and kurtosis are those of a shape and 0
  // for a normal distribution; without a spread they are 0 and not valid.
  int Moment(const std::vector<double>& y, int n, double* mean, double* absDev, double* stdDev,
             double* variance, double* skewness, double* kurtosis, bool* shapeValid) const;
  int Moment(const std::vector<double>& y, int n, double* mean, double* absDev, double* stdDev,
             double* variance) const;

  // Moments of values[lo..hi] under weights. All 0 when the weights have no sum.
  void WeightedMoments(const double* values, const double* weights, unsigned int lo,
                       unsigned int hi, double& mean, double& meanOfSquares, double& stdDev) const;

  // The mean of the longest run y[start], y[start + stride], ... of up to maxCount samples whose
  // variance is below that of the first two. populationVariance 0 divides the variance of longer
  // runs by the number of samples less one. `count`, the length of the run, is untouched when there
  // is one sample only. A stride of -1 leads towards the first value. 2405 for a start outside the
  // data.
  int MeanOfStridedSamples(double& mean, const std::vector<double>& y, unsigned int start,
                           unsigned int maxCount, unsigned int& count, unsigned int stride,
                           int populationVariance) const;

  // Position and width of the peak in y[lo..hi], as indices, from the region around the maximum
  // that lies above half its height over the minimum. The weights are the squared heights, or the
  // heights in the linear form. All 0 without a peak.
  void PeakMomentsAboveHalfMaximum(const double* y, unsigned int lo, unsigned int hi,
                                   double& centre, double& variance, double& stdDev) const;
  void PeakMomentsAboveHalfMaximumLinear(const double* y, unsigned int lo, unsigned int hi,
                                         double& centre, double& variance, double& stdDev) const;

  // The standard deviation of the noise in y[start..end), from the differences of values that are
  // `lag` points apart. A second pass leaves out pairs with a value above valueFactor times or a
  // difference above differenceFactor times the first estimate. 0 and CDISTRIBUTIONS_ARRAY_TOSMALL
  // when no pair is left.
  int NoiseFromLaggedDifferences(const std::vector<double>& y, unsigned int start, unsigned int end,
                                 unsigned int lag, double valueFactor, double differenceFactor,
                                 double& sigma) const;

  // The same with three further estimates, from the second, third and fourth moments of the
  // differences. Those of normal noise agree.
  int NoiseFromLaggedDifferencesMoments(const std::vector<double>& y, unsigned int start,
                                        unsigned int end, unsigned int lag, double valueFactor,
                                        double differenceFactor, double& sigma,
                                        double& sigmaOfSquares, double& sigmaOfCubes,
                                        double& sigmaOfFourths) const;

  // Statistics of y[start..end] with the positive values and the magnitudes of the others apart:
  // means, root mean squares over the whole count, and the value that 5% of each part exceed.
  // quantileSum is the sum of both. An empty part gives 0.
  void SignSplitStatistics(const std::vector<double>& y, unsigned int start, unsigned int end,
                           double& meanAbs, double& meanPositive, double& meanNegative,
                           double& stdDev, double& rmsPositive, double& rmsNegative,
                           double& quantileSum, double& quantilePositive,
                           double& quantileNegative) const;
};

}  // namespace ZELM::QTX
