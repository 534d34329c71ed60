#pragma once

#include <complex>
#include <memory>
#include <vector>

namespace ZELM::QTX {

class CCalibrator;
template <class TReal, class TM>
class CFFTImp;

// Fourier transforms of spectra, and the arithmetic of their results. Available for
// <double, double>.
//
//   CFFT<double, double> fft;
//   std::vector<double> re, im;
//   fft.RealForward(static_cast<int>(signal.size()), &signal, &re, &im, error);
//
// The transform of a real signal of n values is its half spectrum, n / 2 + 1 complex values. It is
// either one array of complex values or, in split form, a vector of real parts and one of imaginary
// parts. Nothing is normalised: a transform there and back multiplies a signal by n.
//
// Every operation writes its status into error: QTX_OK, FFT_POINTER for a missing array or too
// little memory for a plan, FFT_ARRAYSIZE for lengths that are 0 or do not fit, FFT_EXCEPTION for
// an exception, which the caller receives as well. One object serves one thread at a time; any
// number of objects work side by side.
template <class TReal, class TM>
class CFFT;

template <>
class CFFT<double, double> {
 public:
  // Every mode selects the same transforms.
  enum E_FFTMode : int { FFTW3 = 1 };

  explicit CFFT(E_FFTMode mode = FFTW3);
  CFFT(const CFFT& other);
  CFFT& operator=(const CFFT& other);
  virtual ~CFFT();

  E_FFTMode GetStrategyID() const { return m_mode; }
  int GetErrCode() const { return m_errorCode; }

  // Arrays for the transforms below, null when memory is short. Other arrays serve as well, but are
  // copied when they are not aligned as FFTW needs it.
  double* AllocTRealArray(unsigned int n);
  void FreeTRealArray(double* array);
  std::complex<double>* AllocTRealComplexArray(unsigned int n);
  void FreeTRealComplexArray(std::complex<double>* array);

  // Transform between n values and n / 2 + 1 complex values; `in` and `out` are distinct arrays.
  // The way back destroys the contents of `in`.
  void RealForward(int n, double* in, std::complex<double>* out, int& error);
  void RealBackward(int n, std::complex<double>* in, double* out, int& error);

  // The same in split form. Vectors may be longer than needed, and outputs grow when they are
  // shorter.
  void RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                   std::vector<double>* im, int& error);
  void RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                    std::vector<double>* out, int& error);

  // Operations over a mass axis. An error of the calibrator becomes the status; FFT_CORRZERO says
  // that a spectrum or pattern is nothing but zeros.

  // Resamples intensities onto an axis that is linear in mass, `factor` points for each point
  // given, and extends them with zeros to a power of two of at least twice the length. The linear
  // calibrator describes the new axis.
  virtual void LinearizeForFFT(std::vector<double>::const_iterator first,
                               std::vector<double>::const_iterator last, CCalibrator& calibrator,
                               bool subtractMean, unsigned int factor, double& mean,
                               std::vector<double>* masses, std::vector<double>* values,
                               CCalibrator& linearCalibrator, int& error);

  // The autocovariance of a spectrum over mass lags, and the same divided by its value at lag 0.
  virtual void AutoCorrelationAndCovariance(std::vector<double>& intensities,
                                            CCalibrator& calibrator, std::vector<double>* lags,
                                            std::vector<double>* covariance,
                                            std::vector<double>* correlation, int& error);

  // The covariance of a spectrum with a pattern of Gaussian peaks (widths at half height) over mass
  // lags, and the same as correlation coefficient. The pattern lies on the mass axis of the
  // spectrum, and a lag is how far it is moved. dataZeroLag is the autocovariance of the spectrum
  // at lag 0.
  virtual void PatternCrossCorrelationAndCovariance(
      std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
      std::vector<double>& patternIntensities, std::vector<double>& patternWidths,
      double dataZeroLag, std::vector<double>* lags, std::vector<double>* covariance,
      std::vector<double>* correlation, int& error);

  // Gathers every isotope pattern of an evenly sampled signal at its first peak. The pattern is a
  // row of Gaussians of these heights, spacing / divisor points apart and sigma points wide. The
  // signal is divided by it in the frequencies that reach the threshold; then ringing is taken out
  // by `cycles` of autocorrelation smoothing before and after `passes` that lower the points within
  // one spacing of a negative lobe. GetErrCode() tells of the division, the error of the smoothing.
  // The source is qtx/filters/internal/FFT_PatternDeconvolution.cpp.
  void PatternDeconvolution(const std::vector<double>* signal,
                            const std::vector<double>* patternIntensities, std::vector<double>* out,
                            double spacing, int divisor, int& error, double sigma, int cycles,
                            int passes, double threshold);

  // a / b and a * b, value by value. Where b vanishes the quotient is 0.
  virtual void ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                               const std::vector<double>* bRe, const std::vector<double>* bIm,
                               int& error);
  virtual void ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                                     const std::vector<double>* aRe, const std::vector<double>* aIm,
                                     const std::vector<double>* bRe, const std::vector<double>* bIm,
                                     int& error);
  virtual void ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                                     const std::vector<double>* bRe, const std::vector<double>* bIm,
                                     int& error);

  // The largest and the sum of the squared magnitudes.
  virtual double MaxNorm(const std::vector<double>* re, const std::vector<double>* im, int& error);
  virtual double L2Norm(const std::vector<double>* re, const std::vector<double>* im, int& error);

 private:
  std::unique_ptr<CFFTImp<double, double>> m_strategy;
  E_FFTMode m_mode;
  int m_errorCode;
};

}  // namespace ZELM::QTX
