/*
 * Implements the transforms, deconvolutions and spectrum arithmetic of CFFTW3Imp. Public methods
 * check their arguments first, then run the work inside WithStatus(), which turns exceptions into
 * codes. The transforms go through m_transform, with m_signal and m_spectrum as buffers that are
 * overwritten from call to call, so one object serves one thread at a time. The two iterative
 * deconvolutions share FitPositive() for preparation and Misfit for gradients, and differ in how
 * they choose their steps.
 */
#include "qtx/numerics/fft/internal/FFTW3Imp.h"

#include <fftw3.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Complex = std::complex<double>;
using Signal = std::vector<double>;
using Spectrum = std::vector<Complex>;

// The overloads on vectors pass data() to the transform without asking IsAligned(), and so do the
// buffers; they depend on this.
static_assert(__STDCPP_DEFAULT_NEW_ALIGNMENT__ >= 16, "Vectors must be aligned as FFTW needs it.");

// The spectrum of a real signal is symmetric, so half of it is enough: 5 values for 8, 4 for 7, 1
// for 1.
std::size_t HalfSpectrumSize(std::size_t n) { return n / 2 + 1; }

// The bare formula, without the special treatment of infinities that std::complex may add: (1 +
// 2i)(3 + 4i) = -5 + 10i.
Complex Product(Complex a, Complex b) {
  return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
}

// 0 where the divisor vanishes.
Complex Quotient(Complex a, Complex b) {
  // Compared with the squared magnitude, so a divisor counts as vanishing below a magnitude of
  // about 3.2e-8.
  constexpr double kSmallestDivisor = 1e-15;
  const double norm = std::norm(b);
  return norm >= kSmallestDivisor ? Product(a, std::conj(b)) * (1.0 / norm) : 0.0;
}

// Runs transforms, and gives their exceptions a code.
template <class Call>
void WithStatus(int& error, Call&& call) {
  // A call that succeeds leaves the code as it is, so callers set it to QTX_OK beforehand. A
  // missing plan ends here as a code; any other exception gets a code and travels on.
  try {
    call();
  } catch (const RealTransform::MissingPlan&) {
    CQTXError::Log("Get_Plan failed");
    error = CQTXError::FFT_POINTER;
  } catch (...) {
    error = CQTXError::FFT_EXCEPTION;
    throw;
  }
}

// out = operation(a, b), value by value.
template <class Operation>
void Combine(Signal* outRe, Signal* outIm, const Signal* aRe, const Signal* aIm, const Signal* bRe,
             const Signal* bIm, int& error, Operation operation) {
  error = CQTXError::QTX_OK;
  if (!outRe || !outIm || !aRe || !aIm || !bRe || !bIm) {
    error = CQTXError::FFT_POINTER;
    return;
  }
  const std::size_t size = aRe->size();
  if (aIm->size() != size || bRe->size() != size || bIm->size() != size) {
    error = CQTXError::FFT_ARRAYSIZE;
    return;
  }
  // An output may be the same vector as an input. All inputs have this size by now, so resizing
  // such a vector changes nothing.
  outRe->resize(size);
  outIm->resize(size);
  for (std::size_t k = 0; k < size; ++k) {
    // Both parts are computed before either is stored. Storing the real part first would spoil the
    // imaginary one when the output is also an input.
    const Complex value = operation(Complex((*aRe)[k], (*aIm)[k]), Complex((*bRe)[k], (*bIm)[k]));
    (*outRe)[k] = value.real();
    (*outIm)[k] = value.imag();
  }
}

// Folds the squared magnitudes into one value, from 0 on.
template <class Operation>
double FoldNorms(const Signal* re, const Signal* im, int& error, Operation operation) {
  error = CQTXError::QTX_OK;
  if (!re || !im) {
    error = CQTXError::FFT_POINTER;
    return 0.0;
  }
  if (re->size() != im->size()) {
    error = CQTXError::FFT_ARRAYSIZE;
    return 0.0;
  }
  // Empty vectors pass the checks and give this 0.
  double result = 0.0;
  for (std::size_t k = 0; k < re->size(); ++k) {
    result = operation(result, std::norm(Complex((*re)[k], (*im)[k])));
  }
  return result;
}

// A NaN in b loses the comparison, so a fold that starts at 0 passes over it.
double Larger(double a, double b) { return b > a ? b : a; }

CQTXError::ERRORCODES CheckArrays(int n, const void* in, const void* out) {
  // The length goes first: a bad one is reported as FFT_ARRAYSIZE even if a pointer is null too.
  if (n <= 0) return CQTXError::FFT_ARRAYSIZE;
  return in && out ? CQTXError::QTX_OK : CQTXError::FFT_POINTER;
}

CQTXError::ERRORCODES CheckDeconvolution(const Signal* signal, const Signal* kernel,
                                         const Signal* out) {
  if (!signal || !kernel || !out) return CQTXError::FFT_POINTER;
  // Signal and kernel must be of one length because their spectra are combined index by index. The
  // upper limit is that of the int which the transform takes.
  const bool fits = !signal->empty() && signal->size() == kernel->size() &&
                    signal->size() <= std::numeric_limits<int>::max();
  return fits ? CQTXError::QTX_OK : CQTXError::FFT_ARRAYSIZE;
}

void Transform(RealTransform& transform, const Signal& signal, Spectrum& spectrum) {
  spectrum.resize(HalfSpectrumSize(signal.size()));
  transform.Forward(static_cast<int>(signal.size()), signal.data(), spectrum.data());
}

// The inverse of Transform(). Destroys the spectrum.
void TransformBack(RealTransform& transform, Spectrum& spectrum, Signal& signal) {
  // The length is taken from the signal, which the caller must have sized to the original number
  // of values: a spectrum of 5 could stem from 8 or 9.
  transform.Backward(static_cast<int>(signal.size()), spectrum.data(), signal.data());
  // Undoes the factor n that a forward and a backward transform bring in together.
  const double scale = 1.0 / static_cast<double>(signal.size());
  for (double& value : signal) value *= scale;
}

// Takes the smallest value of the first half off the first half, and clears the second.
void LevelFirstHalf(Signal& signal) {
  const auto middle = signal.begin() + signal.size() / 2;
  const double smallest = std::accumulate(signal.begin(), middle, 0x1p1023,
                                          [](double a, double b) { return b < a ? b : a; });
  // Includes the middle: of 8 values, the minimum comes from indices 0 to 3, is taken off 0 to 4,
  // and 5 to 7 become 0. The signal must not be empty.
  for (auto value = signal.begin(); value <= middle; ++value) *value -= smallest;
  std::fill(middle + 1, signal.end(), 0.0);
}

// Half the squared distance between a measured signal and an estimate that the kernel has spread.
class Misfit {
 public:
  // Both spectra are computed once and kept, so later changes to the two vectors have no effect.
  // The transform is held by reference and must outlive this object.
  Misfit(RealTransform& transform, const Signal& measured, const Signal& kernel)
      : m_transform(transform) {
    Transform(transform, measured, m_measured);
    Transform(transform, kernel, m_kernel);
  }

  void Gradient(const Signal& estimate, Signal& gradient) {
    Transform(m_transform, estimate, m_work);
    for (std::size_t k = 0; k < m_work.size(); ++k) {
      // The spread estimate minus the measurement. Multiplying by the conjugate of the kernel then
      // carries this difference back to the values of the estimate that caused it.
      const Complex difference = Product(m_work[k], m_kernel[k]) - m_measured[k];
      m_work[k] = Product(difference, std::conj(m_kernel[k]));
    }
    // The caller has to size the gradient like the estimate, since TransformBack() reads the
    // length from it.
    TransformBack(m_transform, m_work, gradient);
  }

  // A product of spectra is a periodic convolution, so what the kernel pushes over the end comes
  // in again at the start.
  void Spread(const Signal& signal, Signal& spread) {
    Transform(m_transform, signal, m_work);
    for (std::size_t k = 0; k < m_work.size(); ++k) m_work[k] = Product(m_work[k], m_kernel[k]);
    TransformBack(m_transform, m_work, spread);
  }

  // The largest factor by which the gradient grows with the estimate. Steps of one gradient divided
  // by it never lead uphill.
  double Curvature() const {
    // Squared, because Gradient() multiplies by the kernel and by its conjugate. A kernel of {1,
    // 1} has the spectrum 2 and 0, which gives 4 and thus steps of a quarter of the gradient.
    double largest = 0.0;
    for (const Complex& value : m_kernel) largest = Larger(largest, std::norm(value));
    return largest;
  }

 private:
  RealTransform& m_transform;
  Spectrum m_measured;
  Spectrum m_kernel;
  // Overwritten by both Gradient() and Spread(), so nothing in it lasts from one call to the next.
  Spectrum m_work;
};

// Moves the first `count` values of the estimate down the direction, but not below 0.
void Descend(Signal& estimate, double step, const Signal& direction, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) {
    estimate[i] -= step * direction[i];
    // With a step of 0.5, a value of 1 and a direction of 4, the result -1 becomes 0.
    if (estimate[i] < 0.0) estimate[i] = 0.0;
  }
}

// Lets a method improve the estimate in `out`, which starts at 0.
template <class Method>
void FitPositive(RealTransform& transform, Signal* signal, const Signal* kernel, Signal* out,
                 int& error, Method improve) {
  error = CheckDeconvolution(signal, kernel, out);
  if (error != CQTXError::QTX_OK) return;
  WithStatus(error, [&] {
    // Changes the caller's signal for good, not a copy.
    LevelFirstHalf(*signal);
    Misfit misfit(transform, *signal, *kernel);
    // Comes after Misfit has taken its spectra, so clearing `out` does no harm even if it is the
    // signal itself.
    out->assign(signal->size(), 0.0);
    improve(misfit);
  });
}

}  // namespace

using Imp = CFFTW3Imp<double, double>;

double* Imp::AllocTRealArray(unsigned int n) { return fftw_alloc_real(n); }

// Memory from FFTW's allocator has to return to fftw_free; neither delete nor free is its
// counterpart.
void Imp::FreeTRealArray(double* array) { fftw_free(array); }

std::complex<double>* Imp::AllocTRealComplexArray(unsigned int n) {
  // The standard lays std::complex<double> out as two doubles, real part first, just like
  // fftw_complex, which makes the cast valid.
  return reinterpret_cast<Complex*>(fftw_alloc_complex(n));
}

void Imp::FreeTRealComplexArray(std::complex<double>* array) { fftw_free(array); }

void Imp::RealForward(int n, double* in, std::complex<double>* out, int& error) {
  error = CheckArrays(n, in, out);
  if (error != CQTXError::QTX_OK) return;
  WithStatus(error, [&] {
    // The transform needs aligned arrays, so an input that is not gets copied into m_signal.
    if (!RealTransform::IsAligned(in)) {
      m_signal.assign(in, in + n);
      in = m_signal.data();
    }
    if (RealTransform::IsAligned(out)) {
      m_transform.Forward(n, in, out);
    } else {
      // Sized to exactly n / 2 + 1, even if that shrinks it, because the copy below writes the
      // whole buffer to `out`: 51 values for n = 100.
      m_spectrum.resize(HalfSpectrumSize(n));
      m_transform.Forward(n, in, m_spectrum.data());
      std::ranges::copy(m_spectrum, out);
    }
  });
}

void Imp::RealForward(int n, const std::vector<double>* in, std::vector<double>* re,
                      std::vector<double>* im, int& error) {
  error = CQTXError::QTX_OK;
  // A null input with a positive n passes this test and is caught by the next one.
  if (n <= 0 || (in && in->size() < static_cast<std::size_t>(n))) {
    CQTXError::Log(
        7,
        "CFFTW3Imp<TReal, TM>::RealForward: the size of the input vectors %d doesn't fit "
        "with length %d!",
        in ? static_cast<int>(in->size()) : 0, n);
    error = CQTXError::FFT_ARRAYSIZE;
    return;
  }
  if (!in || !re || !im) {
    CQTXError::Log("CFFTW3Imp<TReal, TM>::RealForward: a pointer is zero");
    error = CQTXError::FFT_POINTER;
    return;
  }
  WithStatus(error, [&] {
    const std::size_t size = HalfSpectrumSize(n);
    m_spectrum.resize(size);
    m_transform.Forward(n, in->data(), m_spectrum.data());
    // The vectors grow but never shrink, so longer ones keep their old values from index n / 2 + 1
    // on. Resizing after the transform leaves them untouched when no plan was to be had.
    if (re->size() < size) re->resize(size);
    if (im->size() < size) im->resize(size);
    for (std::size_t k = 0; k < size; ++k) {
      (*re)[k] = m_spectrum[k].real();
      (*im)[k] = m_spectrum[k].imag();
    }
  });
}

void Imp::RealBackward(int n, std::complex<double>* in, double* out, int& error) {
  error = CheckArrays(n, in, out);
  if (error != CQTXError::QTX_OK) return;
  WithStatus(error, [&] {
    // An aligned input goes straight to the transform, which may destroy it. One that is not
    // aligned keeps its values, as the copy is used up instead.
    if (!RealTransform::IsAligned(in)) {
      m_spectrum.assign(in, in + HalfSpectrumSize(n));
      in = m_spectrum.data();
    }
    if (RealTransform::IsAligned(out)) {
      m_transform.Backward(n, in, out);
    } else {
      // Exactly n values, since the copy writes the whole buffer to `out`.
      m_signal.resize(n);
      m_transform.Backward(n, in, m_signal.data());
      std::ranges::copy(m_signal, out);
    }
  });
}

void Imp::RealBackward(int n, const std::vector<double>* re, const std::vector<double>* im,
                       std::vector<double>* out, int& error) {
  error = CQTXError::QTX_OK;
  // The order matters: with a positive n the pointers are known to be set before the sizes are
  // read, and with any other n the next test stops before it reads them.
  if (n > 0 && (!re || !im || !out)) {
    CQTXError::Log("CFFTW3Imp<TReal, TM>::RealBackward: a pointer is zero");
    error = CQTXError::FFT_POINTER;
    return;
  }
  if (n <= 0 || std::min(re->size(), im->size()) < HalfSpectrumSize(n)) {
    CQTXError::Log(
        "CFFTW3Imp<TReal, TM>::RealBackward: the size of the input vectors doesn't fit with "
        "length!");
    error = CQTXError::FFT_ARRAYSIZE;
    return;
  }
  WithStatus(error, [&] {
    m_spectrum.resize(HalfSpectrumSize(n));
    // The copy protects the caller's vectors from the destructive transform, and lets `out` be one
    // of them.
    for (std::size_t k = 0; k < m_spectrum.size(); ++k) m_spectrum[k] = {(*re)[k], (*im)[k]};
    if (out->size() < static_cast<std::size_t>(n)) out->resize(n);
    m_transform.Backward(n, m_spectrum.data(), out->data());
  });
}

void Imp::Deconvolution(const std::vector<double>* signal, const std::vector<double>* kernel,
                        std::vector<double>* out, double threshold, int& error) {
  error = CheckDeconvolution(signal, kernel, out);
  if (error != CQTXError::QTX_OK) return;
  WithStatus(error, [&] {
    Spectrum spectrum, divisor;
    Transform(m_transform, *signal, spectrum);
    Transform(m_transform, *kernel, divisor);
    for (std::size_t k = 0; k < spectrum.size(); ++k) {
      // The threshold applies to the magnitude, not its square: 3 + 4i counts as 5. Even with a
      // threshold of 0, Quotient() gives 0 for a vanishing divisor.
      const bool isWeak = std::sqrt(std::norm(divisor[k])) < threshold;
      spectrum[k] = isWeak ? 0.0 : Quotient(spectrum[k], divisor[k]);
    }
    // Sets the length for TransformBack(). The signal has already been transformed, so `out` may
    // be the same vector.
    out->resize(signal->size());
    TransformBack(m_transform, spectrum, *out);
  });
}

void Imp::DeconvolutionLWPOS(std::vector<double>* signal, const std::vector<double>* kernel,
                             std::vector<double>* out, unsigned int iterations, int& error) {
  FitPositive(m_transform, signal, kernel, out, error, [&](Misfit& misfit) {
    const double curvature = misfit.Curvature();
    // Also avoids the division by zero below; `out` stays at 0.
    if (curvature == 0.0) return;  // no estimate is better than another

    Signal gradient(out->size());
    // Runs iterations + 1 times, so 0 still takes one step. The 64-bit counter lets the loop end
    // even for the largest unsigned int.
    for (std::uint64_t i = 0; i <= iterations; ++i) {
      misfit.Gradient(*out, gradient);
      // Moves the first n / 2 + 1 values, the part that LevelFirstHalf() does not clear; the
      // others stay 0.
      Descend(*out, 1.0 / curvature, gradient, HalfSpectrumSize(out->size()));
    }
  });
}

void Imp::DeconvolutionCGPOS(std::vector<double>* signal, const std::vector<double>* kernel,
                             std::vector<double>* out, unsigned int iterations, int& error) {
  FitPositive(m_transform, signal, kernel, out, error, [&](Misfit& misfit) {
    Signal gradient(out->size()), spread(out->size());
    misfit.Gradient(*out, gradient);
    // The first direction is the gradient itself; later ones mix in the direction before.
    Signal direction = gradient;
    double slope = SumOfSquares(gradient);
    for (std::uint64_t i = 0; i <= iterations; ++i) {
      misfit.Spread(direction, spread);
      const double curvature = SumOfSquares(spread);
      // Guards both divisions: by the curvature in the step, and by lastSlope, which is this
      // round's slope, further down.
      if (slope == 0.0 || curvature == 0.0) return;  // the estimate cannot become better
      // The step leads to the lowest point along the direction, as long as no value is cut off at
      // 0. Unlike in DeconvolutionLWPOS, every value of the estimate moves.
      Descend(*out, slope / curvature, direction, out->size());

      misfit.Gradient(*out, gradient);
      const double lastSlope = std::exchange(slope, SumOfSquares(gradient));
      for (std::size_t k = 0; k < direction.size(); ++k) {
        // The ratio of the slopes decides how much of the old direction stays: a fall from 4 to 1
        // keeps a quarter of it.
        direction[k] = gradient[k] + slope / lastSlope * direction[k];
      }
    }
  });
}

void Imp::ComplexDivision(std::vector<double>* aRe, std::vector<double>* aIm,
                          const std::vector<double>* bRe, const std::vector<double>* bIm,
                          int& error) {
  // Passes a as output and as first operand, which Combine() allows.
  Combine(aRe, aIm, aRe, aIm, bRe, bIm, error, Quotient);
}

void Imp::ComplexMultiplication(std::vector<double>* outRe, std::vector<double>* outIm,
                                const std::vector<double>* aRe, const std::vector<double>* aIm,
                                const std::vector<double>* bRe, const std::vector<double>* bIm,
                                int& error) {
  Combine(outRe, outIm, aRe, aIm, bRe, bIm, error, Product);
}

void Imp::ComplexMultiplication(std::vector<double>* aRe, std::vector<double>* aIm,
                                const std::vector<double>* bRe, const std::vector<double>* bIm,
                                int& error) {
  Combine(aRe, aIm, aRe, aIm, bRe, bIm, error, Product);
}

double Imp::MaxNorm(const std::vector<double>* re, const std::vector<double>* im, int& error) {
  // For the values 3 + 4i and 1 the result is 25.
  return FoldNorms(re, im, error, Larger);
}

double Imp::L2Norm(const std::vector<double>* re, const std::vector<double>* im, int& error) {
  // For the values 3 + 4i and 1 the result is 25 + 1 = 26.
  return FoldNorms(re, im, error, std::plus<>());
}

}  // namespace ZELM::QTX
