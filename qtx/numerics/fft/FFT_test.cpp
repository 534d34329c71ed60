/*
 * Tests CFFT in double precision against the definition of the transform, on arrays of different
 * alignment, from several threads, with bad arguments and after copying. RandomSignal() and
 * Forward() feed most of the cases. Results are compared within a tolerance where the reference is
 * computed another way, and exactly where the same transform is expected to run twice.
 */
#include "qtx/numerics/fft/FFT.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <numbers>
#include <random>
#include <thread>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using FFT = CFFT<double, double>;
using Complex = std::complex<double>;

// The length is the seed, so equal lengths give equal signals. The thread test relies on this when
// it builds its inputs a second time.
std::vector<double> RandomSignal(std::size_t n) {
  std::mt19937 random(static_cast<unsigned int>(n));
  std::vector<double> signal(n);
  for (double& value : signal) value = std::uniform_real_distribution(-1.0, 1.0)(random);
  return signal;
}

struct SplitSpectrum {
  std::vector<double> re, im;
  bool operator==(const SplitSpectrum&) const = default;
};

// The two parts start empty, so the sizes that come back are those RealForward gave them.
SplitSpectrum Forward(FFT& fft, const std::vector<double>& signal) {
  SplitSpectrum spectrum;
  int error = 0;
  fft.RealForward(static_cast<int>(signal.size()), &signal, &spectrum.re, &spectrum.im, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return spectrum;
}

// One frequency of the transform by its definition.
Complex Frequency(const std::vector<double>& signal, std::size_t k) {
  const std::size_t n = signal.size();
  Complex sum = 0.0;
  for (std::size_t i = 0; i < n; ++i) {
    // Whole turns are dropped before the division, which keeps the angle small and exact: i = 5, k
    // = 3, n = 8 gives 15 % 8 = 7, thus 7/8 of a turn.
    const double turn = static_cast<double>(i * k % n) / static_cast<double>(n);
    sum += signal[i] * std::polar(1.0, -2.0 * std::numbers::pi * turn);
  }
  return sum;
}

TEST(FFT, AgreesWithTheDefinitionAndReturnsNTimesTheSignal) {
  FFT fft;
  // Odd, even and prime lengths, with 32767 to 32769 around the limit up to which FFTWLibSingleton
  // shares its arrays.
  for (const int n : {1, 2, 3, 8, 15, 100, 1024, 4099, 32767, 32768, 32769, 65536}) {
    SCOPED_TRACE(n);
    const std::vector<double> signal = RandomSignal(n);
    const double tolerance = 1e-15 * (n + 10);  // the sum of the definition rounds n times
    const SplitSpectrum spectrum = Forward(fft, signal);
    const std::size_t last = n / 2;
    ASSERT_EQ(spectrum.re.size(), last + 1);
    // For n = 15 the last index is 7 and the frequencies tried are 0, 2, 3 and 7.
    for (const std::size_t k : {std::size_t{0}, last / 3, last / 2, last}) {
      const Complex expected = Frequency(signal, k);
      EXPECT_NEAR(spectrum.re[k], expected.real(), tolerance);
      EXPECT_NEAR(spectrum.im[k], expected.imag(), tolerance);
    }

    std::vector<double> back;
    int error = 0;
    fft.RealBackward(n, &spectrum.re, &spectrum.im, &back, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    ASSERT_EQ(back.size(), signal.size());
    // RealBackward does not scale, so the signal comes back n times as large.
    for (int i = 0; i < n; ++i) ASSERT_NEAR(back[i] / n, signal[i], 1e-14);
  }
}

TEST(FFT, TransformsArraysWhateverTheirAlignment) {
  constexpr int n = 100;
  FFT fft;
  const std::vector<double> signal = RandomSignal(n);
  const SplitSpectrum expected = Forward(fft, signal);

  // One element more than needed in each array leaves room for the shift by one double below.
  double* const real = fft.AllocTRealArray(n + 1);
  double* const complex = reinterpret_cast<double*>(fft.AllocTRealComplexArray(n / 2 + 2));
  ASSERT_TRUE(real && complex);
  for (const int offset : {0, 1}) {  // half of the sixteen bytes on which FFTW's arrays begin
    double* const in = real + offset;
    Complex* const out = reinterpret_cast<Complex*>(complex + offset);
    std::ranges::copy(signal, in);
    int error = 0;
    fft.RealForward(n, in, out, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    // Exact equality: the detour through an aligned copy must not change a single value.
    for (int k = 0; k <= n / 2; ++k) EXPECT_EQ(out[k], Complex(expected.re[k], expected.im[k]));
    // Comes after the comparison, since the backward transform may overwrite its input.
    fft.RealBackward(n, out, in, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    for (int i = 0; i < n; ++i) EXPECT_NEAR(in[i] / n, signal[i], 1e-15);
  }
  // The pointers as they were allocated, not the shifted ones.
  fft.FreeTRealArray(real);
  fft.FreeTRealComplexArray(reinterpret_cast<Complex*>(complex));
}

TEST(FFT, ThreadsAtMixedLengthsGetTheResultsOfOne) {
  // More long lengths than there are long plans kept.
  const std::vector<int> lengths{64, 32769, 1000, 40000, 32768, 50000, 777, 65536, 34567, 2};
  FFT fft;
  std::vector<SplitSpectrum> expected;
  for (const int n : lengths) expected.push_back(Forward(fft, RandomSignal(n)));

  // Each thread adds to its own element, so the counters need no lock.
  std::vector<int> differences(8);
  {
    // Leaving this block joins the threads, so the counters are complete when they are compared.
    std::vector<std::jthread> threads;
    for (std::size_t t = 0; t < differences.size(); ++t) {
      threads.emplace_back([&, t] {
        for (std::size_t i = 0; i < 3 * lengths.size(); ++i) {
          // Thread t starts at entry t, so the threads ask for different lengths at about the same
          // time: thread 3 begins with 40000. Three rounds return to lengths whose plans may have
          // been dropped meanwhile.
          const std::size_t which = (i + t) % lengths.size();
          FFT own;
          differences[t] += Forward(own, RandomSignal(lengths[which])) != expected[which];
        }
      });
    }
  }
  EXPECT_EQ(differences, std::vector<int>(differences.size()));
}

TEST(FFT, RefusesMissingArraysAndLengthsThatDoNotFit) {
  FFT fft;
  const std::vector<double> seven(7), eight(8);
  std::vector<double> re{1.0}, im{2.0};
  std::vector<Complex> complex(5);
  int error = 0;
  const auto code = [&](auto call) {
    // Cleared before each call, so a code left by the previous one cannot satisfy a check.
    error = 0;
    call();
    return error;
  };
  using E = CQTXError;
  EXPECT_EQ(code([&] { fft.RealForward(8, &seven, &re, &im, error); }), E::FFT_ARRAYSIZE);
  EXPECT_EQ(code([&] { fft.RealForward(8, &eight, nullptr, &im, error); }), E::FFT_POINTER);
  EXPECT_EQ(code([&] { fft.RealForward(8, nullptr, &re, &im, error); }), E::FFT_POINTER);
  // Eight values need 5 frequencies; the second vector has just one.
  EXPECT_EQ(code([&] { fft.RealBackward(8, &seven, &re, &im, error); }), E::FFT_ARRAYSIZE);
  EXPECT_EQ(code([&] { fft.RealBackward(8, &seven, &seven, nullptr, error); }), E::FFT_POINTER);
  EXPECT_EQ(code([&] { fft.RealForward(8, nullptr, complex.data(), error); }), E::FFT_POINTER);
  EXPECT_EQ(code([&] { fft.RealBackward(8, complex.data(), nullptr, error); }), E::FFT_POINTER);
  for (const int n : {0, -1}) {
    // A bad length is reported as such even when the arrays are fine.
    EXPECT_EQ(code([&] { fft.RealForward(n, &eight, &re, &im, error); }), E::FFT_ARRAYSIZE);
    EXPECT_EQ(code([&] { fft.RealBackward(n, &eight, &eight, &re, error); }), E::FFT_ARRAYSIZE);
    EXPECT_EQ(code([&] { fft.RealForward(n, re.data(), complex.data(), error); }),
              E::FFT_ARRAYSIZE);
    EXPECT_EQ(code([&] { fft.RealBackward(n, complex.data(), re.data(), error); }),
              E::FFT_ARRAYSIZE);
  }
  // None of the refused calls may have resized or written its outputs.
  EXPECT_EQ(re, std::vector{1.0});
  EXPECT_EQ(im, std::vector{2.0});
}

TEST(FFT, CopiesAreIndependent) {
  auto source = std::make_unique<FFT>(static_cast<FFT::E_FFTMode>(7));
  FFT copy = *source, assigned;
  assigned = copy;
  // The copies must carry on without the object they came from.
  source.reset();
  EXPECT_EQ(assigned.GetStrategyID(), 7);
  EXPECT_EQ(assigned.GetErrCode(), CQTXError::QTX_OK);
  // Two values transform to their sum and their difference: 1 + 2 = 3 and 1 - 2 = -1.
  EXPECT_EQ(Forward(copy, {1.0, 2.0}).re, (std::vector{3.0, -1.0}));
  EXPECT_EQ(Forward(assigned, {1.0, 2.0}).re, (std::vector{3.0, -1.0}));
}

}  // namespace
}  // namespace ZELM::QTX
