/*
 * Passes each transform and spectrum operation on to a strategy object built on FFTW, so that
 * users of the class need not see that library. The facade itself keeps just the mode and an error
 * code. The forwarded calls report through their error argument and leave the stored code alone,
 * so a caller has to look at the argument after each of them.
 */
#include "qtx/numerics/fft/FFT.h"

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/fft/internal/FFTW3Imp.h"

namespace ZELM::QTX {

using Facade = CFFT<double, double>;

// The mode is merely remembered; the same strategy is created whatever its value.
Facade::CFFT(E_FFTMode mode)
    : m_strategy(std::make_unique<CFFTW3Imp<double, double>>()),
      m_mode(mode),
      m_errorCode(CQTXError::QTX_OK) {}

// The copy gets a new strategy, as a unique_ptr cannot be shared, and takes over nothing but the
// mode and the error code. Arrays and plans are thus never common property of two objects through
// copying.
Facade::CFFT(const CFFT& other) : CFFT(other.m_mode) { m_errorCode = other.m_errorCode; }

Facade& Facade::operator=(const CFFT& other) {
  m_mode = other.m_mode;
  m_errorCode = other.m_errorCode;
  return *this;
}

// Defined here because the header only declares CFFTImp, and a unique_ptr cannot delete an
// incomplete type.
Facade::~CFFT() = default;

double* Facade::AllocTRealArray(unsigned int n) { return m_strategy->AllocTRealArray(n); }

void Facade::FreeTRealArray(double* array) { m_strategy->FreeTRealArray(array); }

std::complex<double>* Facade::AllocTRealComplexArray(unsigned int n) {
  return m_strategy->AllocTRealComplexArray(n);
}

void Facade::FreeTRealComplexArray(std::complex<double>* array) {
  m_strategy->FreeTRealComplexArray(array);
}

void Facade::RealForward(int n, double* in, std::complex<double>* out, int& error) {
  m_strategy->RealForward(n, in, out, error);
}

// n counts the real values in this direction too. The input cannot tell it: 8 and 9 real values
// both have 5 complex ones, by 8 / 2 + 1 and 9 / 2 + 1.
void Facade::RealBackward(int n, std::complex<double>* in, double* out, int& error) {
  m_strategy->RealBackward(n, in, out, error);
}

void Facade::RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                         std::vector<double>* im, int& error) {
  m_strategy->RealForward(n, in, re, im, error);
}

// Both inputs are const and keep their contents, unlike the complex array of the other form.
void Facade::RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                          std::vector<double>* out, int& error) {
  m_strategy->RealBackward(n, re, im, out, error);
}

void Facade::LinearizeForFFT(std::vector<double>::const_iterator first,
                             std::vector<double>::const_iterator last, CCalibrator& calibrator,
                             bool subtractMean, unsigned int factor, double& mean,
                             std::vector<double>* masses, std::vector<double>* values,
                             CCalibrator& linearCalibrator, int& error) {
  m_strategy->LinearizeForFFT(first, last, calibrator, subtractMean, factor, mean, masses, values,
                              linearCalibrator, error);
}

// The strategy holds no link back to the facade, so overriding LinearizeForFFT in a derived class
// does not change what happens here.
void Facade::AutoCorrelationAndCovariance(std::vector<double>& intensities, CCalibrator& calibrator,
                                          std::vector<double>* lags,
                                          std::vector<double>* covariance,
                                          std::vector<double>* correlation, int& error) {
  m_strategy->AutoCorrelationAndCovariance(intensities, calibrator, lags, covariance, correlation,
                                           error);
}

// dataZeroLag is found at lag 0 of the covariance from AutoCorrelationAndCovariance, which
// therefore has to run first on the same spectrum.
void Facade::PatternCrossCorrelationAndCovariance(
    std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
    std::vector<double>& patternIntensities, std::vector<double>& patternWidths, double dataZeroLag,
    std::vector<double>* lags, std::vector<double>* covariance, std::vector<double>* correlation,
    int& error) {
  m_strategy->PatternCrossCorrelationAndCovariance(intensities, calibrator, patternMasses,
                                                   patternIntensities, patternWidths, dataZeroLag,
                                                   lags, covariance, correlation, error);
}

// The quotient replaces a: (4 + 2i) / (1 + i) leaves 3 in aRe and -1 in aIm.
void Facade::ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                             const std::vector<double>* bRe, const std::vector<double>* bIm,
                             int& error) {
  m_strategy->ComplexDivision(aRe, aIm, bRe, bIm, error);
}

void Facade::ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                                   const std::vector<double>* aRe, const std::vector<double>* aIm,
                                   const std::vector<double>* bRe, const std::vector<double>* bIm,
                                   int& error) {
  m_strategy->ComplexMultiplication(outRe, outIm, aRe, aIm, bRe, bIm, error);
}

// The product replaces a, which the form above leaves as it is: (1 + 2i) * (3 + 4i) puts -5 into
// aRe and 10 into aIm.
void Facade::ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                                   const std::vector<double>* bRe, const std::vector<double>* bIm,
                                   int& error) {
  m_strategy->ComplexMultiplication(aRe, aIm, bRe, bIm, error);
}

double Facade::MaxNorm(const std::vector<double>* re, const std::vector<double>* im, int& error) {
  return m_strategy->MaxNorm(re, im, error);
}

// No root is taken: the values 3 + 4i and 2i give 25 + 4 = 29 here and 25 from MaxNorm.
double Facade::L2Norm(const std::vector<double>* re, const std::vector<double>* im, int& error) {
  return m_strategy->L2Norm(re, im, error);
}

}  // namespace ZELM::QTX
