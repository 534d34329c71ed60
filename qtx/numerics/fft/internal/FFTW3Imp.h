#pragma once

#include <complex>
#include <vector>

#include "qtx/numerics/fft/internal/FFTImp.h"
#include "qtx/numerics/fft/internal/RealTransform.h"

namespace ZELM::QTX {

// The transforms of CFFT by way of the library FFTW. Available for <double, double>.
template <class TReal, class TM>
class CFFTW3Imp;

template <>
class CFFTW3Imp<double, double> : public CFFTImp<double, double> {
 public:
  double* AllocTRealArray(unsigned int n) override;
  void FreeTRealArray(double* array) override;
  std::complex<double>* AllocTRealComplexArray(unsigned int n) override;
  void FreeTRealComplexArray(std::complex<double>* array) override;

  void RealForward(int n, double* in, std::complex<double>* out, int& error) override;
  void RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                   std::vector<double>* im, int& error) override;
  void RealBackward(int n, std::complex<double>* in, double* out, int& error) override;
  void RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                    std::vector<double>* out, int& error) override;

  // These need a whole calibrator: their source is qtx/calibration/internal/FFTW3Imp_MassAxis.cpp.
  void LinearizeForFFT(std::vector<double>::const_iterator first,
                       std::vector<double>::const_iterator last, CCalibrator& calibrator,
                       bool subtractMean, unsigned int factor, double& mean,
                       std::vector<double>* masses, std::vector<double>* values,
                       CCalibrator& linearCalibrator, int& error) override;
  void AutoCorrelationAndCovariance(std::vector<double>& intensities, CCalibrator& calibrator,
                                    std::vector<double>* lags, std::vector<double>* covariance,
                                    std::vector<double>* correlation, int& error) override;
  void PatternCrossCorrelationAndCovariance(
      std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
      std::vector<double>& patternIntensities, std::vector<double>& patternWidths,
      double dataZeroLag, std::vector<double>* lags, std::vector<double>* covariance,
      std::vector<double>* correlation, int& error) override;

  void Deconvolution(const std::vector<double>* signal, const std::vector<double>* kernel,
                     std::vector<double>* out, double threshold, int& error) override;

  // Look for the signal without negative values that, spread by the kernel, comes closest to the
  // measured one, in `iterations` + 1 steps: LWPOS by steps of a fixed length (projected
  // Landweber), CGPOS by conjugate gradients. Both fit the first half of the signal, above its
  // smallest value, and leave it in that state; the second half counts as zero. LWPOS keeps the
  // second half of the result at zero, too.
  void DeconvolutionLWPOS(std::vector<double>* signal, const std::vector<double>* kernel,
                          std::vector<double>* out, unsigned int iterations, int& error);
  void DeconvolutionCGPOS(std::vector<double>* signal, const std::vector<double>* kernel,
                          std::vector<double>* out, unsigned int iterations, int& error);

  void ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                       const std::vector<double>* bRe, const std::vector<double>* bIm,
                       int& error) override;
  void ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                             const std::vector<double>* aRe, const std::vector<double>* aIm,
                             const std::vector<double>* bRe, const std::vector<double>* bIm,
                             int& error) override;
  void ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                             const std::vector<double>* bRe, const std::vector<double>* bIm,
                             int& error) override;
  double MaxNorm(const std::vector<double>* re, const std::vector<double>* im, int& error) override;
  double L2Norm(const std::vector<double>* re, const std::vector<double>* im, int& error) override;

 private:
  internal::RealTransform m_transform;
  // Work arrays of the single transforms.
  std::vector<double> m_signal;
  std::vector<std::complex<double>> m_spectrum;
};

}  // namespace ZELM::QTX
