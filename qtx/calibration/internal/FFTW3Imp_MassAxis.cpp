// The members of CFFTW3Imp that need a whole calibrator.

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/numerics/fft/internal/FFTW3Imp.h"
#include "qtx/numerics/internal/RoundedGaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Signal = std::vector<double>;
using Spectrum = std::vector<std::complex<double>>;
using Imp = CFFTW3Imp<double, double>;

// Signals are extended with zeros to a power of two of more than twice their length, so that no lag
// of a correlation wraps around.
int PaddedSize(std::size_t points) { return static_cast<int>(std::bit_ceil(2 * points + 1)); }

// The mean that signals are taken relative to counts the zeros.
double PaddedMean(const Signal& signal) {
  // 100 values are padded to bit_ceil(201) = 256, so their sum is divided by 256 and not by 100.
  return std::accumulate(signal.begin(), signal.end(), 0.0) / PaddedSize(signal.size());
}

// Callers do this before they append the zeros, so the padding stays at zero.
void Subtract(double mean, Signal& signal) {
  for (double& value : signal) value -= mean;
}

// The value at a fractional index. The line through the first two values goes on to the left, the
// last value to the right.
double Interpolate(std::span<const double> values, double index) {
  // Needs at least one value. Index 2.25 gives 0.75 of element 2 and 0.25 of element 3. Index -0.5
  // keeps left at 0 with a share of -0.5, hence 1.5 times the first value less half the second.
  // From the last element on, left and right coincide and the share cancels out.
  const std::int64_t last = std::ssize(values) - 1;
  const std::int64_t left = std::clamp<std::int64_t>(SaturatingCast<std::int64_t>(index), 0, last);
  const std::int64_t right = std::min(left + 1, last);
  const double share = index - static_cast<double>(left);
  return (1.0 - share) * values[left] + share * values[right];
}

// A spectrum resampled at places that are equidistant in mass, between its first and last mass.
struct LinearSpectrum {
  int error = CQTXError::QTX_OK;  // of the calibrator; there are no intensities then
  double firstMass = 0.0;
  double step = 0.0;
  Signal masses;
  Signal intensities;

  double Mass(std::size_t i) const { return firstMass + static_cast<double>(i) * step; }
};

bool FitsTransform(std::size_t size, std::size_t factor = 1) {
  // The padded size has to fit an int: the largest size allowed, 536870911, pads to 2^30. Dividing
  // by factor, which must not be 0, keeps the check itself from overflowing.
  constexpr std::size_t kMostPoints = std::numeric_limits<int>::max() / 4;
  return size > 0 && size <= kMostPoints / factor;
}

// Lays out equidistant masses, asks the calibrator for the fractional index of each, and
// interpolates the intensities there. When the calibrator fails, masses are still filled but the
// intensities stay empty.
LinearSpectrum Resample(std::span<const double> intensities, const CCalibrator& calibrator,
                        std::size_t factor = 1) {
  LinearSpectrum spectrum;
  const std::size_t points = intensities.size() * factor;
  spectrum.firstMass = calibrator.IndexToMass(0);
  const double lastMass = calibrator.IndexToMass(static_cast<int>(intensities.size() - 1));
  // The first and last place fall on the ends of the spectrum, which leaves points - 1 steps
  // between them. A single point keeps the step of 0.
  if (points > 1) spectrum.step = (lastMass - spectrum.firstMass) / (points - 1.0);

  spectrum.masses.resize(points);
  for (std::size_t i = 0; i < points; ++i) spectrum.masses[i] = spectrum.Mass(i);
  Signal indices;
  spectrum.error = calibrator.MassToDIndex(spectrum.masses, indices);
  if (spectrum.error == CQTXError::QTX_OK) {
    for (double& value : indices) value = Interpolate(intensities, value);
    spectrum.intensities = std::move(indices);
  }
  return spectrum;
}

// The transform of a signal less its mean.
Spectrum Transform(Imp& imp, Signal signal, int& error) {
  // Size and mean depend on the unpadded length and so must be taken before the resize.
  const int size = PaddedSize(signal.size());
  Subtract(PaddedMean(signal), signal);
  signal.resize(size);
  // A real signal has only size / 2 + 1 independent coefficients; the others are their conjugates.
  Spectrum spectrum(size / 2 + 1);
  imp.RealForward(size, signal.data(), spectrum.data(), error);
  return spectrum;
}

// Of two transformed signals a and b: element k is the sum of a[i + k] * b[i], times their length.
// Negative lags are at the end.
Signal Covariance(Imp& imp, Spectrum a, const Spectrum& b, int& error) {
  // a is a copy, so the product can overwrite it even when a caller passes the same spectrum
  // twice, as for an autocorrelation.
  for (std::size_t k = 0; k < a.size(); ++k) a[k] *= std::conj(b[k]);
  Signal covariance(2 * (a.size() - 1));
  imp.RealBackward(static_cast<int>(covariance.size()), a.data(), covariance.data(), error);
  return covariance;
}

// Covariance(a, a)[0].
double Variance(const Spectrum& a) {
  // Parseval's theorem gives the sum without a backward transform. The first and last coefficients
  // occur once in the full spectrum, those between them twice, as themselves and as conjugates.
  double variance = std::norm(a.front()) + std::norm(a.back());
  for (std::size_t k = 1; k + 1 < a.size(); ++k) variance += 2.0 * std::norm(a[k]);
  return variance;
}

void Divide(const Signal& values, double divisor, Signal& quotients) {
  quotients.resize(values.size());
  std::ranges::transform(values, quotients.begin(), [=](double value) { return value / divisor; });
}

}  // namespace

// An unsuitable range sets only error. When the calibrator fails, masses still receives the
// unpadded axis, while mean, values and linearCalibrator keep what they had. Both pointers may be
// null.
void Imp::LinearizeForFFT(std::vector<double>::const_iterator first,
                          std::vector<double>::const_iterator last, CCalibrator& calibrator,
                          bool subtractMean, unsigned int factor, double& mean,
                          std::vector<double>* masses, std::vector<double>* values,
                          CCalibrator& linearCalibrator, int& error) {
  factor = std::max(factor, 1u);
  // The order is tested first, since a negative distance would turn into a huge unsigned size.
  if (last < first || !FitsTransform(last - first, factor)) {
    error = CQTXError::FFT_ARRAYSIZE;
    return;
  }
  LinearSpectrum spectrum = Resample({first, last}, calibrator, factor);
  error = spectrum.error;
  if (error == CQTXError::QTX_OK) {
    mean = PaddedMean(spectrum.intensities);
    if (subtractMean) Subtract(mean, spectrum.intensities);
    const std::size_t points = spectrum.masses.size();
    // The mass axis goes on over the padding with the same step, so that masses and values keep
    // equal lengths.
    spectrum.masses.resize(PaddedSize(points));
    for (std::size_t i = points; i < spectrum.masses.size(); ++i) {
      spectrum.masses[i] = spectrum.Mass(i);
    }
    spectrum.intensities.resize(spectrum.masses.size());
    if (values) *values = std::move(spectrum.intensities);
    linearCalibrator = CCalibrator(CLinearCalibrationConstants(spectrum.firstMass, spectrum.step));
  }
  if (masses) *masses = std::move(spectrum.masses);
}

void Imp::AutoCorrelationAndCovariance(std::vector<double>& intensities, CCalibrator& calibrator,
                                       std::vector<double>* lags, std::vector<double>* covariance,
                                       std::vector<double>* correlation, int& error) {
  if (!lags || (!covariance && !correlation)) {
    error = CQTXError::FFT_POINTER;
    return;
  }
  if (!FitsTransform(intensities.size())) {
    error = CQTXError::FFT_ARRAYSIZE;
    return;
  }
  LinearSpectrum spectrum = Resample(intensities, calibrator);
  error = spectrum.error;
  *lags = std::move(spectrum.masses);
  // After a failure lags is left holding masses.
  if (error != CQTXError::QTX_OK) return;

  const Spectrum transformed = Transform(*this, std::move(spectrum.intensities), error);
  if (error != CQTXError::QTX_OK) return;
  Signal result = Covariance(*this, transformed, transformed, error);
  if (error != CQTXError::QTX_OK) return;

  // Keeps lags 0 to points - 1; behind them come the lags of the padding and the negative ones,
  // which mirror these.
  result.resize(lags->size());
  for (std::size_t i = 0; i < lags->size(); ++i) {
    (*lags)[i] = static_cast<double>(i) * spectrum.step;
  }
  // Handed out ahead of the check, so a signal of zeros yields its covariance along with
  // FFT_CORRZERO.
  if (covariance) *covariance = result;
  if (result[0] == 0.0) {
    error = CQTXError::FFT_CORRZERO;
  } else if (correlation) {
    Divide(result, result[0], *correlation);
  }
}

// Correlates the data with a model of Gaussian peaks on the same mass axis. A positive lag means
// that the data lie at higher mass than the pattern. dataZeroLag has to be on the scale of the
// first covariance that AutoCorrelationAndCovariance gives for the same data.
void Imp::PatternCrossCorrelationAndCovariance(
    std::vector<double>& intensities, CCalibrator& calibrator, std::vector<double>& patternMasses,
    std::vector<double>& patternIntensities, std::vector<double>& patternWidths, double dataZeroLag,
    std::vector<double>* lags, std::vector<double>* covariance, std::vector<double>* correlation,
    int& error) {
  const std::size_t peaks = patternMasses.size();
  error = CQTXError::QTX_OK;
  if (!lags || (!covariance && !correlation)) {
    error = CQTXError::FFT_POINTER;
  } else if (!FitsTransform(intensities.size()) || patternIntensities.size() != peaks ||
             patternWidths.size() != peaks) {
    error = CQTXError::FFT_ARRAYSIZE;
  } else if (!(dataZeroLag > 0.0)) {
    error = CQTXError::FFT_CORRZERO;
  }
  if (error != CQTXError::QTX_OK) return;

  LinearSpectrum spectrum = Resample(intensities, calibrator);
  error = spectrum.error;
  *lags = std::move(spectrum.masses);
  if (error != CQTXError::QTX_OK) return;
  const std::size_t points = lags->size();
  const Spectrum data = Transform(*this, std::move(spectrum.intensities), error);
  if (error != CQTXError::QTX_OK) return;

  // lags still holds the masses here, so the model must be built before they are overwritten
  // below.
  Signal model(points);
  for (std::size_t k = 0; k < peaks; ++k) {
    CSpectrumFunction::Gaussian(lags->begin(), model.begin(), static_cast<int>(points),
                                patternMasses[k], patternWidths[k] * kRoundedSigmaOfWidth,
                                patternIntensities[k], true, 0);
  }
  const Spectrum pattern = Transform(*this, std::move(model), error);
  if (error != CQTXError::QTX_OK) return;
  // The covariance of the pattern with itself at lag 0; a pattern without peaks gives 0.
  const double patternZeroLag = Variance(pattern);
  if (patternZeroLag == 0.0) {
    error = CQTXError::FFT_CORRZERO;
    return;
  }
  const Signal circular = Covariance(*this, data, pattern, error);
  if (error != CQTXError::QTX_OK) return;

  // Runs from -points to points - 1 steps: 800 points 0.25 apart give -200 to 199.75.
  lags->resize(2 * points);
  for (std::size_t i = 0; i < lags->size(); ++i) {
    (*lags)[i] = (static_cast<double>(i) - static_cast<double>(points)) * spectrum.step;
  }
  if (!covariance) return;
  // The negative lags stand at the end of the circular result and go first here. For 800 points
  // these are elements 1248 to 2047 of 2048, followed by 0 to 799.
  covariance->assign(circular.end() - points, circular.end());
  covariance->insert(covariance->end(), circular.begin(), circular.begin() + points);
  // Both zero lags carry the transform length as a factor, as the covariance does, so it cancels
  // out and a perfect match gives 1.
  if (correlation) Divide(*covariance, std::sqrt(patternZeroLag * dataZeroLag), *correlation);
}

}  // namespace ZELM::QTX
