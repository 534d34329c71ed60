#pragma once

#include <vector>

#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX {

// Fits a polynomial to weighted points by least squares, with some coefficients free and others
// kept at given values. RobustFit() finds the weights by itself: points far from the curve lose
// their influence.
//
//   #include "qtx/foundation/QTXError.h"
//
//   CRobustPolynomFit fit;
//   fit.Init(x, y, 2);
//   fit.SetCoefficient(5.0, 0);
//   fit.SetCoefficientFlag(0, 0);  // keep the constant term
//   if (fit.Fit() == CQTXError::QTX_OK) level = fit.Eval(position);
//
// Most operations return the status of the last fit: 1; CDISTRIBUTIONS_ARRAY when there are fewer
// points than free coefficients, no points, or not a weight for each; 0 when the points do not
// determine the free coefficients, which are 0 then.
class CRobustPolynomFit {
 public:
  // Takes the points, each with the weight 1. A new degree makes all coefficients free and 0; with
  // the same degree they stay as they are. Returns 1, or CDISTRIBUTIONS_ARRAY and the degree 0 for
  // no points, vectors of different lengths, values that are not finite and a negative degree.
  int Init(const std::vector<double>& x, const std::vector<double>& y, int degree);
  void SetOrder(int degree);

  // The coefficients, that of x^0 first, and their flags: 1 or more frees a coefficient, less keeps
  // it. False when the number of values or the index does not fit the degree.
  bool SetCoefficients(const std::vector<double>& coefficients);
  bool SetCoefficient(double value, unsigned int i);
  bool SetCoefficientFlags(const std::vector<int>& flags);
  bool SetCoefficientFlag(int flag, unsigned int i);
  int GetCoefficients(std::vector<double>& coefficients) const;

  void SetWeights(const std::vector<double>& weights);
  int GetWeights(std::vector<double>& weights) const;

  int Fit();

  // Up to 100 fits, unless set otherwise, until the weights settle. The weight falls with the
  // distance from the curve and is 0 where the square of the distance reaches the median of all
  // squares times the rejection factor, 2 unless set otherwise. When that leaves too few points,
  // the fit before is the result.
  int RobustFit();
  int SetMaxIterations(int maxIterations) { return m_maxIterations = maxIterations; }
  void SetRejectionFactor(double factor) { m_rejectionFactor = factor; }
  int GetIterations(int& iterations) const;

  // The coefficients are copied after a success only.
  int FitAndGetCoefficients(std::vector<double>& coefficients);
  int InitFitAndGetCoefficients(const std::vector<double>& x, const std::vector<double>& y,
                                int degree, std::vector<double>& coefficients);

  // The fitted polynomial; 0 unless the last fit succeeded and nothing has changed since.
  double Eval(double x) const;
  void Eval(const std::vector<double>& x, std::vector<double>& y) const;

  // The half-width of the band around the curve in which another point of weight 1 is expected at
  // x, and that of the x that is read back from such a point. t is the quantile of Student's
  // distribution for the wanted probability. -1 when there is no estimate: without a valid fit,
  // without more points than free coefficients, where the curve is flat, and with the flag 0.
  double GetPredictionError(double x, double t) const;
  double GetAbscissaError(int flag, double x, double t) const;

 private:
  bool SolveFreeCoefficients();
  bool PrepareNormalEquations();
  std::vector<double> MomentsOfRest() const;
  bool SolveNormalEquations(std::vector<double> b, std::vector<double>& solution) const;
  bool HasWeightedPositions(std::size_t count) const;
  void NormaliseWeights();

  std::vector<double> m_x;
  std::vector<double> m_y;
  std::vector<double> m_weights;
  std::vector<double> m_coefficients{0.0};
  std::vector<int> m_flags{1};

  int m_maxIterations = 100;
  double m_rejectionFactor = 2.0;

  // The last fit. Its equations are those of the powers of x * m_xScale, with the weights times
  // m_weightScale: small weights don't make them singular.
  int m_status = 1;
  bool m_isValid = false;
  int m_iterations = 0;
  double m_xScale = 1.0;
  double m_weightScale = 1.0;
  std::vector<int> m_freePowers;
  internal::Matrix m_normalMatrix;
  internal::SingularValueDecomposition m_decomposition;  // of more than three equations
  CFunction m_function;
  std::vector<double> m_residuals;
};

}  // namespace ZELM::QTX
