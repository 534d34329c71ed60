/*
 * Tests CFFT::PatternDeconvolution, which gathers a group of isotope peaks at the place of the
 * first. One test checks that on Gaussian peaks, one repeats the suppression of negative lobes
 * with plain loops and compares the points, and one feeds it very short and empty signals.
 */
#include "qtx/numerics/fft/FFT.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/filters/AutoCorrParameter.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using Signal = std::vector<double>;

TEST(PatternDeconvolution, GathersAPatternAtItsFirstPeak) {
  const Signal heights = {1.0, 0.9, 0.5, 0.2};
  Signal y(500), out;
  for (std::size_t i = 0; i < y.size(); ++i) {
    for (int k = 0; k < 4; ++k)
      y[i] += internal::Gaussian{130.0 + 25.0 * k, 2.5, 100.0 * heights[k]}.At(i);
  }
  CFFT<double, double> fft;
  int error;
  // Spacing 50 over divisor 2 puts the kernel's peaks 25 points apart, like those at 130, 155, 180
  // and 205 in y.
  fft.PatternDeconvolution(&y, &heights, &out, 50.0, 2, error, 2.0, 1, 2, 0.01);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(fft.GetErrCode(), CQTXError::QTX_OK);
  ASSERT_EQ(out.size(), y.size());
  EXPECT_EQ(std::ranges::max_element(out) - out.begin(), 130);
  EXPECT_LT(*std::max_element(out.begin() + 145, out.end()), 0.02 * out[130]);
}

// With a kernel of one point the division only moves the signal, and the rest can be done by hand.
TEST(PatternDeconvolution, LowersEachPointByTheDeepestLobeWithinTheSpacing) {
  constexpr int kPoints = 100, kSize = 256, kSpacing = 9;
  Signal y(kPoints), moved(kSize), out;
  // The kernel's peak sits at point 20, so the division moves the signal 20 points down, round the
  // end of the 256 points. The first and last values stay 0, which makes the extension beyond the
  // signal 0 too.
  for (int i = 1; i + 1 < kPoints; ++i)
    moved[(i + kSize - 20) % kSize] = y[i] = std::sin(0.3 * i * i) + 0.7;
  CAutoCorrParameter smoothing;
  smoothing.Set_PointWidth(3);
  int error;
  CFilterBase filter(CFilterBase::AUTO_CORRELATION, smoothing, error);
  filter.Filter(nullptr, &moved, error);
  for (int pass = 0; pass < 2; ++pass) {
    for (int i = 0; i < kSize; ++i) {
      // Covers i - 9 to i + 8, where points below i already have their new values. A value of 0.3
      // with a lowest of -0.5 becomes -0.1, then -0.02.
      const double lowest = *std::min_element(moved.begin() + std::max(i - kSpacing, 0),
                                              moved.begin() + std::min(i + kSpacing, kSize));
      if (lowest < 0.0 && (moved[i] += 0.8 * lowest) < 0.0) moved[i] *= 0.2;
    }
  }
  filter.Filter(nullptr, &moved, error);

  Signal kernel = {1.0};
  CFFT<double, double>().PatternDeconvolution(&y, &kernel, &out, kSpacing, 1, error, 0.01, 1, 2,
                                              0.0);
  for (int i = 40; i < kPoints; ++i) EXPECT_NEAR(out[i], moved[i - 20], 1e-9) << i;
}

TEST(PatternDeconvolution, TakesShortSignalsAndRefusesNone) {
  const Signal heights = {1.0}, none;
  Signal y = {1.0, 2.0};
  int error;
  CFFT<double, double> fft;
  // No peak fits with a NaN spacing, so the kernel is all zeros. Input and output may be one
  // vector, since the signal is copied before the output is written.
  fft.PatternDeconvolution(&y, &heights, &y, std::nan(""), 0, error, 2.0, 1, 1, 0.01);
  EXPECT_EQ(y.size(), 2u);
  fft.PatternDeconvolution(&none, &heights, &y, 10.0, 1, error, 2.0, 1, 1, 0.01);
  EXPECT_EQ(error, CQTXError::FFT_ARRAYSIZE);
}

}  // namespace
}  // namespace ZELM::QTX
