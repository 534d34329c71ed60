#pragma once

#include <bit>
#include <cstdint>
#include <limits>
#include <map>
#include <utility>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Special functions, and the distributions and quantiles that hypothesis tests need.
//
// A function that can fail takes the status first. It writes a code there only when something is
// wrong and returns a value all the same, so that a caller sets QTX_OK once, computes, and looks at
// the status at the end; a code that is pending never changes a value. The codes are
//   CSTATISTICAL_FUNCTIONS_DOMAIN     an argument outside the domain,
//   CSTATISTICAL_FUNCTIONS_RANGE      a pole or an overflow,
//   CSTATISTICAL_FUNCTIONS_UNDERFLOW  an underflow, the result is 0,
//   CSTATISTICAL_FUNCTIONS_PRECISION  a notice: fewer digits than usual.
//
// Results and arguments know no IEEE infinities: the largest finite doubles stand for them. A
// result that is not a number is kNotANumber, a finite value; ask with IsNaN.
//
// Only the counts of the Wilcoxon distribution are kept in the object: use one object per thread.
class CStatisticalFunctions {
 public:
  static constexpr double kInfinity = std::numeric_limits<double>::max();
  static constexpr double kNotANumber = std::bit_cast<double>(std::uint64_t{0xFFEFFFFFFFFFFFF6});

  // Both know the IEEE values as well.
  static bool IsNaN(double x) { return x == kNotANumber || x != x; }
  static bool IsFinite(double x) { return !IsNaN(x) && -kInfinity < x && x < kInfinity; }

  // Gamma function and its relatives.
  static double Gamma(CQTXError::ERRORCODES& status, double x);
  static double LogGamma(CQTXError::ERRORCODES& status, double x);  // ln |Gamma(x)|
  static double LogBeta(CQTXError::ERRORCODES& status, double a, double b);
  // Both numbers are rounded to integers first.
  static double BinomialCoefficient(CQTXError::ERRORCODES& status, double n, double k);
  static double LogBinomialCoefficient(CQTXError::ERRORCODES& status, double n, double k);

  // By how much Stirling's formula falls short of ln Gamma(x) for x >= 10, and of ln n!.
  static double LogGammaCorrection(CQTXError::ERRORCODES& status, double x);
  static double StirlingError(CQTXError::ERRORCODES& status, double n);
  // x ln(x/np) + np - x without cancellation. Sets the status to QTX_OK.
  static double DevianceTerm(CQTXError::ERRORCODES& status, double x, double np);

  // Elementary functions.
  static double Log1p(CQTXError::ERRORCODES& status, double x);
  static double Expm1(CQTXError::ERRORCODES& status, double x);
  static double Atanh(double x);
  static double PowerInt(double x, int n);

  // Rounding. Halves go to the even neighbour; what differs from a half by a few rounding errors
  // counts as one. Negative digits round to tens, hundreds and so on.
  static double RoundHalfEven(double x);
  static double RoundToDigits(double x, double digits);
  static double Truncate(double x);
  static double Max2(double x, double y) { return x >= y ? x : y; }
  static double Min2(double x, double y) { return x >= y ? y : x; }

  // Series. A Chebyshev series has 1 to 1000 coefficients, the first of which counts half, and x
  // within [-1.1, 1.1]; ChebyshevInit tells how many of them an error of eta needs. Polynomials
  // have the degree n and start with the highest power, whose coefficient 1 the monic form leaves
  // out.
  static double ChebyshevEval(CQTXError::ERRORCODES& status, double x, const double* a, int n);
  static int ChebyshevInit(const double* a, int n, double eta);
  static double PolynomialValue(double x, const double* c, unsigned int n);
  static double MonicPolynomialValue(double x, const double* c, unsigned int n);

  // Densities, or their logarithms.
  static double NormalDensity(CQTXError::ERRORCODES& status, double x, double mean, double sigma,
                              bool logScale);
  static double TDensity(CQTXError::ERRORCODES& status, double x, double df, bool logScale);

  // Distributions: the probability of a value up to x (lowerTail) or above x, or its natural
  // logarithm (logScale). Far tails keep their digits.
  static double CumulativeNormalDistribution(CQTXError::ERRORCODES& status, double x, double mean,
                                             double sigma, bool lowerTail, bool logScale);
  static double CumulativeTDistribution(CQTXError::ERRORCODES& status, double x, double df,
                                        bool lowerTail, bool logScale);
  static double CumulativeFDistribution(CQTXError::ERRORCODES& status, double x, double df1,
                                        double df2, bool lowerTail, bool logScale);
  static double CumulativeChiSquareDistribution(CQTXError::ERRORCODES& status, double x, double df,
                                                bool lowerTail, bool logScale);
  static double CumulativeGammaDistribution(CQTXError::ERRORCODES& status, double x, double shape,
                                            double scale, bool lowerTail, bool logScale);
  static double CumulativeBetaDistribution(CQTXError::ERRORCODES& status, double x, double a,
                                           double b, bool lowerTail, bool logScale);

  // Quantiles: the x at which the distribution reaches p, which is given on the scale that the
  // flags name. Chi-square and gamma quantiles underflow below a lower tail of 1e-100 and are
  // infinite above one of 1 - 1e-12. The F quantile of the whole probability is the IEEE infinity.
  static double QuantileNormalDistribution(CQTXError::ERRORCODES& status, double p, double mean,
                                           double sigma, bool lowerTail, bool logScale);
  static double QuantileTDistribution(CQTXError::ERRORCODES& status, double p, double df,
                                      bool lowerTail, bool logScale);
  static double QuantileFDistribution(CQTXError::ERRORCODES& status, double p, double df1,
                                      double df2, bool lowerTail, bool logScale);
  static double QuantileChiSquareDistribution(CQTXError::ERRORCODES& status, double p, double df,
                                              bool lowerTail, bool logScale);
  static double QuantileGammaDistribution(CQTXError::ERRORCODES& status, double p, double shape,
                                          double scale, bool lowerTail, bool logScale);
  static double QuantileBetaDistribution(CQTXError::ERRORCODES& status, double p, double a,
                                         double b, bool lowerTail, bool logScale);

  // The rank-sum statistic of Wilcoxon, Mann and Whitney for samples of m and n values without
  // ties: the number of arrangements that give k, the distribution and its quantile. The
  // distribution is exact as far as IsExactWilcoxon tells, and beyond that the normal
  // approximation, with the notice of lost precision; there the counts are not a number. The
  // distribution sets the status to QTX_OK first.
  static bool IsExactWilcoxon(double m, double n);
  double WilcoxonCount(int k, int m, int n);
  double CumulativeWilcoxonDistribution(CQTXError::ERRORCODES& status, double q, double m, double n,
                                        bool lowerTail, bool logScale);
  double QuantileWilcoxonDistribution(CQTXError::ERRORCODES& status, double p, double m, double n,
                                      bool lowerTail, bool logScale);

  // Kendall's statistic: the number of permutations of n items with k inversions, and the
  // distribution, which replaces each value q by P[T <= q]. Exact up to kLargestExactKendall items,
  // the normal approximation beyond; there the counts are not a number. The cache keeps the counts
  // of each n. The distribution sets the status to QTX_OK first.
  static constexpr int kLargestExactKendall = 170;
  static double KendallCount(int k, int n, std::vector<std::vector<double>>& cache);
  static void CumulativeKendallDistribution(CQTXError::ERRORCODES& status,
                                            std::vector<double>& values, int n);

 private:
  const std::vector<double>& WilcoxonCounts(double m, double n);

  // The counts of k = 0 to mn/2 for the sample sizes m <= n; the other half mirrors them.
  std::map<std::pair<int, int>, std::vector<double>> m_wilcoxonCounts;
};

}  // namespace ZELM::QTX
