/*
 * Checks the arithmetic, norms and deconvolutions of CFFTW3Imp against numbers worked out by hand
 * and against convolutions summed directly, without a Fourier transform. The deconvolution tests
 * spread a known signal with a kernel and expect the calls to bring it back. The iterative methods
 * share a fixture that holds the true, the measured and the leveled signal. Since these methods
 * change the signal they are given, they get copies of the measured one.
 */
#include "qtx/numerics/fft/internal/FFTW3Imp.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::Pointwise;
using Signal = std::vector<double>;
using Imp = CFFTW3Imp<double, double>;

// sum over j of a[j] b[i - j], on a circle.
Signal Convolve(const Signal& a, const Signal& b) {
  Signal result(a.size());
  for (std::size_t i = 0; i < a.size(); ++i) {
    // The modulo wraps the tail round to the start: with 7 values, a[5] and b[3] add to result[1].
    // b needs at least as many values as a.
    for (std::size_t j = 0; j < a.size(); ++j) result[(i + j) % a.size()] += a[i] * b[j];
  }
  return result;
}

// The convolution with the mirrored kernel, its transpose.
Signal Correlate(const Signal& signal, Signal kernel) {
  // Index 0 stays and index k trades places with n - k, which is mirroring on a circle. The kernel
  // must not be empty, or begin() + 1 would pass its end.
  std::reverse(kernel.begin() + 1, kernel.end());
  return Convolve(signal, kernel);
}

Signal GaussianKernel(std::size_t n, double sigma) {
  Signal kernel(n);
  for (std::size_t i = 0; i < n; ++i) {
    // Distances run both ways round the circle: the peak of 1 sits at index 0 and, for n = 64,
    // index 63 has distance 1 just like index 1. Such a kernel spreads a signal without shifting
    // it.
    const double distance = static_cast<double>(std::min(i, n - i));
    kernel[i] = std::exp(-0.5 * distance * distance / (sigma * sigma));
  }
  return kernel;
}

TEST(FFTW3Imp, MultipliesAndDividesValueByValue) {
  Imp imp;
  int error = 0;
  Signal re{1.0, 3.0}, im{2.0, -1.0}, outRe, outIm;
  const Signal bRe{3.0, 0.0}, bIm{-4.0, 2.0};
  // (1 + 2i)(3 - 4i) = 11 + 2i and (3 - i) * 2i = 2 + 6i. The results start out empty, so the call
  // has to size them.
  imp.ComplexMultiplication(&outRe, &outIm, &re, &im, &bRe, &bIm, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(outRe, ElementsAre(11.0, 2.0));
  EXPECT_THAT(outIm, ElementsAre(2.0, 6.0));
  imp.ComplexMultiplication(&re, &im, &bRe, &bIm, error);
  EXPECT_EQ(re, outRe);
  EXPECT_EQ(im, outIm);
  imp.ComplexDivision(&re, &im, &bRe, &bIm, error);
  EXPECT_THAT(re, Pointwise(DoubleNear(1e-15), {1.0, 3.0}));
  EXPECT_THAT(im, Pointwise(DoubleNear(1e-15), {2.0, -1.0}));

  // A divisor of 0 or close to 0 has to give 0 and no error; 3 / 1e-8 would otherwise be 3e8.
  const Signal tinyRe{0.0, 1e-8}, tinyIm{0.0, 0.0};
  imp.ComplexDivision(&re, &im, &tinyRe, &tinyIm, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(re, Each(0.0));
  EXPECT_THAT(im, Each(0.0));
}

TEST(FFTW3Imp, NormsAreSquaredMagnitudes) {
  Imp imp;
  int error = 0;
  const Signal re{3.0, 0.0}, im{4.0, 1.0}, empty, one{1.0};
  // No root is taken: 9 + 16 = 25 is the larger value, and the second pair adds 0 + 1 to make 26.
  EXPECT_EQ(imp.MaxNorm(&re, &im, error), 25.0);
  EXPECT_EQ(imp.L2Norm(&re, &im, error), 26.0);
  EXPECT_EQ(imp.L2Norm(&empty, &empty, error), 0.0);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(imp.MaxNorm(&re, &one, error), 0.0);
  EXPECT_EQ(error, CQTXError::FFT_ARRAYSIZE);
  EXPECT_EQ(imp.L2Norm(&re, nullptr, error), 0.0);
  EXPECT_EQ(error, CQTXError::FFT_POINTER);
}

TEST(FFTW3Imp, DeconvolutionUndoesAConvolution) {
  Imp imp;
  int error = 0;
  // On the circle the last kernel value belongs to the left neighbour. The central 4.0 outweighs
  // the other values' sum of 2.5, so the kernel's spectrum stays at 1.5 or more in magnitude and
  // can be divided by even with a threshold of 0.
  const Signal truth{0.0, 5.0, 0.0, 0.0, 2.0, 1.0, 0.0}, kernel{4.0, 1.0, 0.5, 0.0, 0.0, 0.0, 1.0};
  const Signal measured = Convolve(truth, kernel);
  Signal out;
  imp.Deconvolution(&measured, &kernel, &out, 0.0, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(out, Pointwise(DoubleNear(1e-14), truth));
  // The kernel sums to 6.5, the largest magnitude in its spectrum, so a threshold of 1e3 lets
  // nothing through.
  imp.Deconvolution(&measured, &kernel, &out, 1e3, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(out, Each(0.0));
}

// The signal of the iterative methods lies in the first half, above its smallest value there.
class PositiveDeconvolution : public testing::Test {
 protected:
  PositiveDeconvolution() {
    truth[12] = 100.0;
    truth[18] = 40.0;
    measured = Convolve(truth, kernel);
    for (double& value : measured) value += 7.0;
    leveled = measured;
    for (std::size_t i = 0; i < n; ++i) {
      // Index 32 is kept, though the minimum is taken over indices 0 to 31. The peaks at 12 and 18
      // have faded out at the edges of that range, so the minimum is the added 7 and leveled is
      // the spread truth again, but for rounding.
      leveled[i] = i <= n / 2 ? measured[i] - *std::min_element(measured.begin(), middle()) : 0.0;
    }
  }

  Signal::iterator middle() { return measured.begin() + n / 2; }

  static constexpr std::size_t n = 64;
  const Signal kernel = GaussianKernel(n, 1.5);
  Signal truth = Signal(n), measured, leveled, out;
  Imp imp;
  int error = 0;
};

// With 0 iterations a method takes a single step from an estimate of zero. Its result is then the
// first gradient times a step length, cut off at 0, which can be computed directly.
TEST_F(PositiveDeconvolution, FirstStepsFollowTheGradient) {
  const Signal downhill = Correlate(leveled, kernel);
  const double sum = std::accumulate(kernel.begin(), kernel.end(), 0.0);
  const double gain = sum * sum;  // a Gaussian passes constants best
  // For a step t along downhill, the squared misfit to the leveled signal is a parabola in t; this
  // quotient is its lowest point.
  const double best = SumOfSquares(downhill) / SumOfSquares(Convolve(downhill, kernel));

  Signal signal = measured;
  imp.DeconvolutionLWPOS(&signal, &kernel, &out, 0, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(signal, Pointwise(DoubleNear(1e-12), leveled));
  for (std::size_t i = 0; i < n; ++i) {
    EXPECT_NEAR(out[i], i <= n / 2 ? std::max(0.0, downhill[i] / gain) : 0.0, 1e-12);
  }

  signal = measured;
  imp.DeconvolutionCGPOS(&signal, &kernel, &out, 0, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  // Unlike LWPOS, CGPOS may leave values in the second half, so nothing is cut at n / 2 here.
  for (std::size_t i = 0; i < n; ++i) {
    EXPECT_NEAR(out[i], std::max(0.0, best * downhill[i]), 1e-11);
  }
}

TEST_F(PositiveDeconvolution, FindsTheSignalBehindTheSpreadOne) {
  Signal signal = measured;
  imp.DeconvolutionLWPOS(&signal, &kernel, &out, 5000, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(out, Pointwise(DoubleNear(1e-3), truth));

  // Conjugate gradients are cut short by the bound at 0, but each step comes closer.
  double lastMisfit = SumOfSquares(leveled);
  // Each count starts afresh from the measured signal. The first misfit to beat is that of an
  // all-zero estimate, which is the leveled signal itself.
  for (const unsigned int iterations : {0, 1, 5, 50, 500}) {
    signal = measured;
    imp.DeconvolutionCGPOS(&signal, &kernel, &out, iterations, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_GE(*std::ranges::min_element(out), 0.0);
    Signal rest = Convolve(out, kernel);
    std::ranges::transform(rest, leveled, rest.begin(), std::minus<>());
    EXPECT_LT(SumOfSquares(rest), lastMisfit);
    lastMisfit = SumOfSquares(rest);
  }
}

// A flat signal is zero once leveled, so there is no gradient, and a kernel of zeros has no gain
// to derive a step from. Either could turn a step length into 0 / 0, yet the result must be exact
// zeros without an error.
TEST_F(PositiveDeconvolution, KeepsTheEstimateWhenNothingCanImproveIt) {
  for (const auto method : {&Imp::DeconvolutionLWPOS, &Imp::DeconvolutionCGPOS}) {
    Signal flat(n, 3.0), peaks = measured;
    const Signal zeros(n);
    (imp.*method)(&flat, &kernel, &out, 5, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_EQ(out, zeros);
    (imp.*method)(&peaks, &zeros, &out, 5, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_EQ(out, zeros);
  }
}

TEST_F(PositiveDeconvolution, RefusesSignalsThatDoNotFit) {
  // Two empty arrays agree in size and are refused all the same; 65 values do not match the
  // kernel's 64.
  Signal empty, longer(n + 1);
  for (const auto method : {&Imp::DeconvolutionLWPOS, &Imp::DeconvolutionCGPOS}) {
    (imp.*method)(&empty, &empty, &out, 1, error);
    EXPECT_EQ(error, CQTXError::FFT_ARRAYSIZE);
    (imp.*method)(&longer, &kernel, &out, 1, error);
    EXPECT_EQ(error, CQTXError::FFT_ARRAYSIZE);
    (imp.*method)(nullptr, &kernel, &out, 1, error);
    EXPECT_EQ(error, CQTXError::FFT_POINTER);
  }
  imp.Deconvolution(&empty, &empty, &out, 0.0, error);
  EXPECT_EQ(error, CQTXError::FFT_ARRAYSIZE);
  // Without a kernel there is no size to compare, so the missing pointer is what gets reported.
  imp.Deconvolution(&longer, nullptr, &out, 0.0, error);
  EXPECT_EQ(error, CQTXError::FFT_POINTER);
}

}  // namespace
}  // namespace ZELM::QTX
