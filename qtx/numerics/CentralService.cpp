/*
 * Passes numerical work on to engine classes and keeps what has to last between calls. Akima calls
 * use a temporary engine and leave their status in m_errorCode. Polynomials and nonlinear fits use
 * engines held as members, so a later call sees the last polynomial and the last settings. A
 * polynomial can be evaluated only after a fit has succeeded.
 */
#include "qtx/numerics/CentralService.h"

#include <algorithm>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/functions/Akima.h"

namespace ZELM::QTX {

using namespace internal;

int CCentralService::CalcAkimaDerivatives(const std::vector<double>& x,
                                          const std::vector<double>& y, std::vector<double>& d) {
  CAkima().CalcAkimaDerivatives(x, y, d, m_errorCode);
  return m_errorCode;
}

// The derivatives dn belong to the nodes xn and yn; CalcAkimaDerivatives() makes them and has to
// run first.
int CCentralService::CalcAkimaInterpolation(const std::vector<double>& x, std::vector<double>& y,
                                            std::vector<double>& dy, const std::vector<double>& xn,
                                            const std::vector<double>& yn,
                                            const std::vector<double>& dn) {
  CAkima().CalcAkimaInterpolation(x, y, dy, xn, yn, dn, m_errorCode, 0);
  return m_errorCode;
}

int CCentralService::CalcAkimaInterpolation(double x, double& y, double& dy,
                                            const std::vector<double>& xn,
                                            const std::vector<double>& yn,
                                            const std::vector<double>& dn) {
  CAkima().CalcAkimaInterpolation(x, y, dy, xn, yn, dn, m_errorCode, 0);
  return m_errorCode;
}

int CCentralService::DoLinearRegression(const std::vector<rPoint>& points, double* a, double* b,
                                        double* rab) const {
  std::vector<double> x(points.size());
  std::vector<double> y(points.size());
  // The results are written through iterators, which do not lengthen a vector, so x and y need
  // their full size beforehand.
  std::ranges::transform(points, x.begin(), &rPoint::x);
  std::ranges::transform(points, y.begin(), &rPoint::y);
  return DoLinearRegression(x, y, a, b, rab);
}

int CCentralService::DoPolynomFit(const std::vector<double>& x, const std::vector<double>& y,
                                  int degree, std::vector<double>& coefficients,
                                  std::vector<double>& errors) {
  int status;
  m_polynomFit.DoPolynomFit(x, y, degree, coefficients, errors, status);
  // The flag is never taken back: a fit that fails after a successful one leaves evaluation open.
  m_hasPolynomial = m_hasPolynomial || status == CQTXError::QTX_OK;
  return status;
}

int CCentralService::DoPolynomFitEval(double x, double& y) const {
  if (!m_hasPolynomial) return CQTXError::CENTRALSERVICE_EXCEPTION;
  y = m_polynomFit.Eval(x);
  return CQTXError::QTX_OK;
}

int CCentralService::DoPolynomFitEval(const std::vector<double>& x, std::vector<double>& y) const {
  if (!m_hasPolynomial) return CQTXError::CENTRALSERVICE_EXCEPTION;
  m_polynomFit.Eval(x, y);
  return CQTXError::QTX_OK;
}

int CCentralService::NonlinearLeastSquareFit(const std::vector<double>& x,
                                             const std::vector<double>& y,
                                             CParameterFunctor& model) {
  return m_levMarFit.Fit(x, y, model);
}

// The settings go in before the fit and are not restored, so the shorter overload uses them from
// then on. The iterations and the info are read afterwards, whatever the status.
int CCentralService::NonlinearLeastSquareFit(const std::vector<double>& x,
                                             const std::vector<double>& y, CParameterFunctor& model,
                                             double tolerance, int maxIterations, int traceLevel,
                                             int& iterations, int& info) {
  m_levMarFit.settings.relativeTolerance = tolerance;
  m_levMarFit.settings.maxIterations = maxIterations;
  m_levMarFit.settings.traceLevel = traceLevel;
  const int status = NonlinearLeastSquareFit(x, y, model);
  iterations = m_levMarFit.GetIterations();
  info = m_levMarFit.GetInfo();
  return status;
}

// The 0.5 turns the cut to a whole number into rounding: 0.14 gives 13.86 + 1.5 = 15.36 and thus
// 15. Values beyond the range of int end at its limit.
int CCentralService::ConvertFlatnessToNumSegs(double flatness) const {
  return SaturatingCast<int>(flatness * 99.0 + 1.0 + 0.5);
}

// Undoes the conversion for whole segments, but not for every flatness: 0.14 becomes 15 segments,
// and these give 14 / 99 = 0.1414.
double CCentralService::ConvertNumSegsToFlatness(int segments) const {
  return (segments - 1.0) / 99.0;
}

}  // namespace ZELM::QTX
