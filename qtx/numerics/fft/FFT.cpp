#include "qtx/numerics/fft/FFT.h"

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/fft/FFTW3Imp.h"

namespace ZELM::QTX {

using Facade = CFFT<double, double>;

Facade::CFFT(E_FFTMode mode)
    : m_pImp(std::make_unique<CFFTW3Imp<double, double>>()),
      m_eStrategyID(mode),
      m_nErrCode(CQTXError::QTX_OK) {}

Facade::CFFT(const CFFT& other) : CFFT(other.m_eStrategyID) { m_nErrCode = other.m_nErrCode; }

Facade& Facade::operator=(const CFFT& other) {
  m_eStrategyID = other.m_eStrategyID;
  m_nErrCode = other.m_nErrCode;
  return *this;
}

Facade::~CFFT() = default;

double* Facade::AllocTRealArray(unsigned int n) { return m_pImp->AllocTRealArray(n); }

void Facade::FreeTRealArray(double* array) { m_pImp->FreeTRealArray(array); }

std::complex<double>* Facade::AllocTRealComplexArray(unsigned int n) {
  return m_pImp->AllocTRealComplexArray(n);
}

void Facade::FreeTRealComplexArray(std::complex<double>* array) {
  m_pImp->FreeTRealComplexArray(array);
}

void Facade::RealForward(int n, double* in, std::complex<double>* out, int& err) {
  m_pImp->RealForward(n, in, out, err);
}

void Facade::RealBackward(int n, std::complex<double>* in, double* out, int& err) {
  m_pImp->RealBackward(n, in, out, err);
}

void Facade::RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                         std::vector<double>* im, int& err) {
  m_pImp->RealForward(n, in, re, im, err);
}

void Facade::RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                          std::vector<double>* out, int& err) {
  m_pImp->RealBackward(n, re, im, out, err);
}

void Facade::LinearizeForFFT(std::vector<double>::const_iterator first,
                             std::vector<double>::const_iterator last, CCalibrator& calibrator,
                             bool subtractMean, unsigned int factor, double& mean,
                             std::vector<double>* masses, std::vector<double>* values,
                             CCalibrator& linearCalibrator, int& err) {
  m_pImp->LinearizeForFFT(first, last, calibrator, subtractMean, factor, mean, masses, values,
                          linearCalibrator, err);
}

void Facade::AutoCorrelationAndCovariance(std::vector<double>& intensities, CCalibrator& calibrator,
                                          std::vector<double>* lags,
                                          std::vector<double>* covariance,
                                          std::vector<double>* correlation, int& err) {
  m_pImp->AutoCorrelationAndCovariance(intensities, calibrator, lags, covariance, correlation, err);
}

void Facade::PatternCrossCorrelationAndCovariance(
    std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
    std::vector<double>& patternIntensities, std::vector<double>& patternWidths, double dataZeroLag,
    std::vector<double>* lags, std::vector<double>* covariance, std::vector<double>* correlation,
    int& err) {
  m_pImp->PatternCrossCorrelationAndCovariance(intensities, calibrator, patternMasses,
                                               patternIntensities, patternWidths, dataZeroLag, lags,
                                               covariance, correlation, err);
}

void Facade::ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                             const std::vector<double>* bRe, const std::vector<double>* bIm,
                             int& err) {
  m_pImp->ComplexDivision(aRe, aIm, bRe, bIm, err);
}

void Facade::ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                                   const std::vector<double>* aRe, const std::vector<double>* aIm,
                                   const std::vector<double>* bRe, const std::vector<double>* bIm,
                                   int& err) {
  m_pImp->ComplexMultiplication(outRe, outIm, aRe, aIm, bRe, bIm, err);
}

void Facade::ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                                   const std::vector<double>* bRe, const std::vector<double>* bIm,
                                   int& err) {
  m_pImp->ComplexMultiplication(aRe, aIm, bRe, bIm, err);
}

double Facade::MaxNorm(const std::vector<double>* re, const std::vector<double>* im, int& err) {
  return m_pImp->MaxNorm(re, im, err);
}

double Facade::L2Norm(const std::vector<double>* re, const std::vector<double>* im, int& err) {
  return m_pImp->L2Norm(re, im, err);
}

}  // namespace ZELM::QTX
