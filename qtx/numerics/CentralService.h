#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/rPoint.h"
#include "qtx/numerics/Centroid.h"
#include "qtx/numerics/Distributions.h"
#include "qtx/numerics/Integration.h"
#include "qtx/numerics/MedianNoiseEstimator.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fits/LevMarFit.h"
#include "qtx/numerics/fits/MedFit.h"
#include "qtx/numerics/fits/PatternFit.h"
#include "qtx/numerics/fits/PolynomFit.h"
#include "qtx/numerics/functions/Spline.h"

namespace ZELM::QTX {

// The numerical routines of the library in one place. Most of them are members of the class that
// the declaration names; its header explains the arguments and the status codes.
//
//   CCentralService service;
//   double intercept, slope, correlation;
//   if (service.DoLinearRegression(x, y, &intercept, &slope, &correlation) != CQTXError::QTX_OK) {
//     std::cerr << "These points define no line.\n";
//   }
//
// An object is cheap to make. It keeps buffers, the state of its random numbers, the last
// polynomial and the settings of fits between calls; a copy takes them over and is then
// independent. One thread at a time uses an object.
class CCentralService : private CMedFit,
                        private CSpline,
                        private CPatternFit,
                        private CDistributions,
                        private CSpectrumFunction,
                        private CCentroid,
                        private CIntegration,
                        private CMedianNoiseEstimator {
 public:
  // Robust lines, quantiles.
  using CMedFit::medfit;

  // Cubic splines.
  using CSpline::xy_spline;
  using CSpline::xy_splint;

  // Akima interpolation, as in CAkima. The error code is the status of the last of these calls, 1
  // before the first; no other operation changes it.
  int CalcAkimaDerivatives(const std::vector<double>& x, const std::vector<double>& y,
                           std::vector<double>& d);
  int CalcAkimaInterpolation(const std::vector<double>& x, std::vector<double>& y,
                             std::vector<double>& dy, const std::vector<double>& xn,
                             const std::vector<double>& yn, const std::vector<double>& dn);
  int CalcAkimaInterpolation(double x, double& y, double& dy, const std::vector<double>& xn,
                             const std::vector<double>& yn, const std::vector<double>& dn);
  int GetErrorCode() const { return m_errorCode; }

  // Regressions and moments.
  using CDistributions::DoLinearRegression;
  using CDistributions::DoQuadraticRegression;
  using CDistributions::Moment;
  int DoLinearRegression(const std::vector<rPoint>& points, double* a, double* b,
                         double* rab) const;

  // Polynomials, as in CPolynomFit. Eval gives the values of the last one, or
  // CENTRALSERVICE_EXCEPTION with y untouched when no fit has succeeded yet.
  int DoPolynomFit(const std::vector<double>& x, const std::vector<double>& y, int degree,
                   std::vector<double>& coefficients, std::vector<double>& errors);
  int DoPolynomFitEval(double x, double& y) const;
  int DoPolynomFitEval(const std::vector<double>& x, std::vector<double>& y) const;

  // Data as weighted sums of patterns.
  using CPatternFit::PatternFit;
  using CPatternFit::PatternFit_V2;
  using CPatternFit::PatternFit_V2_1;

  // Fits of any model, as in CLevMarFit. The settings hold for later fits as well; info is one of
  // CLevMarFit::Info.
  int NonlinearLeastSquareFit(const std::vector<double>& x, const std::vector<double>& y,
                              CParameterFunctor& model);
  int NonlinearLeastSquareFit(const std::vector<double>& x, const std::vector<double>& y,
                              CParameterFunctor& model, double tolerance, int maxIterations,
                              int traceLevel, int& iterations, int& info);

  // Peak shapes, and random data made of them.
  using CSpectrumFunction::EMGaussian;
  using CSpectrumFunction::Gaussian;
  using CSpectrumFunction::GenTestData;
  using CSpectrumFunction::NoiseToData;
  using CSpectrumFunction::NormGaussian;

  // Position, height and width of peaks.
  using CCentroid::AreaBasedCentroid;
  using CCentroid::StdCentroid;

  // Integrals of tabulated data.
  using CIntegration::DiscrIntegr;

  // The noise of a signal, and that of ion-trap spectra from their acquisition parameters; as in
  // CRoughNoiseEst and CHalvornNoiseV1. All versions give the same results.
  using CMedianNoiseEstimator::MedianNoiseEst;
  int EstimateNoise(const std::vector<double>& data, int segments, int segmentLength,
                    std::vector<double>& means, double& noise) const;
  enum E_VERSION : int { HALVORN_V1 = 1 };  // of the ion-trap noise; there is one
  int CalcHalvornNoises(E_VERSION version, const std::vector<double>& parameters,
                        double& analyticalNoise, double& electronicNoise) const;
  int CombineHalvornAcqParameter(E_VERSION version, const std::vector<std::vector<double>>& sets,
                                 std::vector<double> weights, std::vector<double>& combined) const;

  // The flatness of a baseline, 0 to 1, as the number of its segments, 1 to 100. Other values
  // follow the same rule.
  int ConvertFlatnessToNumSegs(double flatness) const;
  double ConvertNumSegsToFlatness(int segments) const;

 private:
  int m_errorCode = CQTXError::QTX_OK;
  CPolynomFit m_polynomFit;
  bool m_hasPolynomial = false;
  CLevMarFit m_levMarFit;
};

}  // namespace ZELM::QTX
