/*
 * Abstract interface through which transforms and the calculations built on them are reached,
 * without naming the library that does the work. Spectra travel either as complex arrays or as
 * separate vectors of real and imaginary parts, with n / 2 + 1 values for n real ones. Every
 * operation apart from allocating and freeing arrays reports through its error argument. The
 * forward and backward transforms are not scaled, so one after the other yields n times the
 * signal.
 */
#pragma once

#include <complex>
#include <vector>

namespace ZELM::QTX {

class CCalibrator;

// The strategy behind CFFT, which describes the operations. Available for <double, double>.
template <class TReal, class TM>
class CFFTImp;

// The general template is declared without a body, so another pair of types does not compile
// unless it gets a specialization of its own.
template <>
class CFFTImp<double, double> {
 public:
  // Lets an implementation be deleted through a pointer to this class.
  virtual ~CFFTImp() = default;

  virtual double* AllocTRealArray(unsigned int n) = 0;
  // Takes arrays from AllocTRealArray() of the same kind of implementation, since the allocator is
  // the implementation's choice.
  virtual void FreeTRealArray(double* array) = 0;
  virtual std::complex<double>* AllocTRealComplexArray(unsigned int n) = 0;
  virtual void FreeTRealComplexArray(std::complex<double>* array) = 0;

  virtual void RealForward(int n, double* in, std::complex<double>* out, int& error) = 0;
  // The input may be longer than n; its first n values count. The output vectors have to be read
  // up to n / 2 + 1, not up to their size, as they may have been longer before.
  virtual void RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                           std::vector<double>* im, int& error) = 0;
  // The input is not const because its values may be lost in the transform. Keep a copy if they
  // are needed afterwards.
  virtual void RealBackward(int n, std::complex<double>* in, double* out, int& error) = 0;
  virtual void RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                            std::vector<double>* out, int& error) = 0;

  virtual void LinearizeForFFT(std::vector<double>::const_iterator first,
                               std::vector<double>::const_iterator last, CCalibrator& calibrator,
                               bool subtractMean, unsigned int factor, double& mean,
                               std::vector<double>* masses, std::vector<double>* values,
                               CCalibrator& linearCalibrator, int& error) = 0;
  virtual void AutoCorrelationAndCovariance(std::vector<double>& intensities,
                                            CCalibrator& calibrator, std::vector<double>* lags,
                                            std::vector<double>* covariance,
                                            std::vector<double>* correlation, int& error) = 0;
  virtual void PatternCrossCorrelationAndCovariance(
      std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
      std::vector<double>& patternIntensities, std::vector<double>& patternWidths,
      double dataZeroLag, std::vector<double>* lags, std::vector<double>* covariance,
      std::vector<double>* correlation, int& error) = 0;

  // Divides the spectrum of a signal by that of a kernel. Frequencies at which the magnitude of the
  // kernel lies below the threshold are left out. Signal and kernel are periodic and of one length.
  virtual void Deconvolution(const std::vector<double>* signal, const std::vector<double>* kernel,
                             std::vector<double>* out, double threshold, int& error) = 0;

  // The quotient a / b replaces a.
  virtual void ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                               const std::vector<double>* bRe, const std::vector<double>* bIm,
                               int& error) = 0;
  virtual void ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                                     const std::vector<double>* aRe, const std::vector<double>* aIm,
                                     const std::vector<double>* bRe, const std::vector<double>* bIm,
                                     int& error) = 0;
  // The product replaces a.
  virtual void ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                                     const std::vector<double>* bRe, const std::vector<double>* bIm,
                                     int& error) = 0;
  // The largest squared magnitude; no root is taken.
  virtual double MaxNorm(const std::vector<double>* re, const std::vector<double>* im,
                         int& error) = 0;
  // The sum of the squared magnitudes, again without a root.
  virtual double L2Norm(const std::vector<double>* re, const std::vector<double>* im,
                        int& error) = 0;
};

}  // namespace ZELM::QTX
