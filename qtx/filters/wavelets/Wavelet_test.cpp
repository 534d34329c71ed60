/*
 * Tests the wavelet transforms on signals whose results are known beforehand. Random signals must
 * survive analysis and synthesis, polynomials must vanish from the details up to a degree that
 * depends on the filter, and input that doesn't fit must give a matching error code. The decimated
 * form is also run in place and compared with the one that fills separate coefficient vectors. The
 * last test changes the static log settings of CWaveLibError, so it sets them again before it
 * ends.
 */
#include "qtx/filters/wavelets/Wavelet.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace ZELM::QTX {
namespace {

using enum CWaveLibError::ERRORCODES;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;
using Signal = std::vector<double>;

CWavelet WaveletOf(int type) {
  CWaveLibError::ERRORCODES status;
  // The status is dropped here: a wavelet of an undefined type is still returned, and its analysis
  // reports WAVELIB_UNDEFINED_WAVELET, as for type 19 below.
  return CWavelet(CWavelet::FILTERTYPES(type), status);
}

TEST(Wavelet, EveryBankGivesTheSignalBackFromEveryLevelAndForm) {
  std::mt19937 random(1);
  Signal x(64), back, inPlace, work;
  for (double& value : x) value = std::normal_distribution()(random);
  for (int type = CWavelet::BURT_ADELSON; type <= CWavelet::SPLINE_3_7; ++type) {
    const CWavelet wavelet = WaveletOf(type);
    // 64 is 2^6, so six levels halve the signal down to one coefficient, while level 0 must leave
    // it as it is.
    for (int levels = 0; levels <= 6; ++levels) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", levels " << levels);
      CWavelet::Coefficients c;
      ASSERT_EQ(wavelet.UDWTAnalysis(x, levels, c), WAVELIB_OK);
      wavelet.UDWTSynthesis(c, back);
      ASSERT_THAT(back, Pointwise(DoubleNear(1e-12), x));
      std::vector<Signal> smoothed;
      wavelet.MultiScaleSmoothing(x, levels, smoothed);
      ASSERT_EQ(smoothed.back(), c.m_vdApprox);

      ASSERT_EQ(wavelet.DWTAnalysis(x, levels, c), WAVELIB_OK);
      wavelet.DWTSynthesis(c, back);
      ASSERT_THAT(back, Pointwise(DoubleNear(1e-12), x));
      ASSERT_EQ(wavelet.WaveletTransform(x, inPlace, work, true, levels), WAVELIB_OK);
      for (int j = 1; j <= levels; ++j) {
        double a, b;
        // The last position of level j, which is 31 for j = 1 and 0 for j = 6. Both layouts must
        // agree to the last bit there.
        wavelet.DetailCoefficient(c, j, (64 >> j) - 1, a);
        wavelet.DetailCoefficient(inPlace, j, (64 >> j) - 1, b);
        ASSERT_EQ(a, b);
      }
      wavelet.WaveletTransform(inPlace, inPlace, work, false, levels);
      ASSERT_EQ(inPlace, back);
    }
  }
}

TEST(Wavelet, PolynomialsBelowTheNumberOfMomentsHaveNoDetails) {
  constexpr int kMoments[] = {2, 2, 4, 6, 2, 3, 4, 5, 6, 8, 10, 12, 20, 1, 4, 2, 2, 3, 3};
  for (int type = 0; type < std::ssize(kMoments); ++type) {
    const auto detailOfDegree = [&](int degree) {
      Signal x(128), approx, detail;
      // The power has its zero at 64.3, in the middle of the signal like detail[32], so high
      // degrees stay small there and the borders stay far away.
      for (int i = 0; i < 128; ++i) x[i] = std::pow((i - 64.3) / 8.0, degree);
      WaveletOf(type).DWTAnalysisOneStep(x, approx, detail);
      return std::abs(detail[32]);
    };
    for (int degree = 0; degree < kMoments[type]; ++degree)
      EXPECT_LT(detailOfDegree(degree), 1e-9) << type;
    EXPECT_GT(detailOfDegree(kMoments[type]), 1e-4) << type;
  }
  Signal approx, detail;
  CWavelet().DWTAnalysisOneStep({1, 3, 5, 7}, approx, detail);
  // Each pair differs by 2 and gives (1 - 3) / sqrt(2) = -sqrt(2), which fixes the sign as well as
  // the scale.
  EXPECT_THAT(detail, testing::Each(DoubleNear(-std::sqrt(2.0), 1e-15)));
}

TEST(Wavelet, PadsSignalsAndRefusesWhatDoesNotFit) {
  const CWavelet haar;
  Signal x = {1, 2, 3}, out, work;
  EXPECT_EQ(haar.WaveletTransform(x, out, work, true, 1), WAVELIB_LEVEL_TOOLARGE);
  EXPECT_EQ(haar.ExtendData(x, CWavelet::DATA_EXTENSION_MODE(2)),
            WAVELIB_UNDEFINED_DATAEXTENSION_MODE);
  haar.ExtendData(x, CWavelet::EXTEND_LAST_VALUE);
  EXPECT_THAT(x, ElementsAre(1, 2, 3, 3));
  // out is still empty after the refused transform, and an empty signal is padded to two zeros.
  haar.ExtendData(out, CWavelet::EXTEND_LAST_VALUE);
  EXPECT_THAT(out, ElementsAre(0, 0));

  CWavelet::Coefficients c;
  double value;
  EXPECT_EQ(haar.DWTAnalysis(x, 3, c), WAVELIB_LEVEL_TOOLARGE);
  EXPECT_EQ(haar.UDWTAnalysis(x, -1, c), WAVELIB_LEVEL_TOOLARGE);
  EXPECT_EQ(WaveletOf(19).DWTAnalysis(x, 1, c), WAVELIB_UNDEFINED_WAVELET);
  EXPECT_EQ(haar.WaveletTransform({1.0}, out, work, true, 1), WAVELIB_NVALUES_TOO_SMALL);
  EXPECT_EQ(haar.ApproximationCoefficient(x, 3, 0, value), WAVELIB_SCALE_TOOLARGE);
  // With four values, level 2 has 4 >> 2 = 1 coefficient, so position 1 is the first that doesn't
  // exist.
  EXPECT_EQ(haar.DetailCoefficient(x, 2, 1, value), WAVELIB_TOOLARGE_POSITION_IN_LEVEL);
}

TEST(Wavelet, LogsOnlyWhenTheHostAsks) {
  Signal out;
  testing::internal::CaptureStdout();
  // Must print nothing: a line from this call would come first and, without the indent, fail the
  // StartsWith below.
  EXPECT_EQ(CWavelet().DWTSynthesisOneStep({1.0}, {}, out), WAVELIB_VECTORSIZES_MISMATCH);
  CWaveLibError::Set_CWaveLibErrorLogLevel(7);
  CWaveLibError::Incr_CWaveLibErrorLogIndent(1);
  CWavelet().DWTSynthesisOneStep({1.0}, {}, out);
  CWaveLibError::Log(7, "%9000d", 1);
  CWaveLibError::Set_CWaveLibErrorLogLevel(9);
  CWaveLibError::Set_CWaveLibErrorLogIndent(0);
  const std::string log = testing::internal::GetCapturedStdout();
  EXPECT_THAT(log, testing::StartsWith("P:7 |   Sizes differ 1 - 0\nP:7"));
  EXPECT_LT(log.size(), 2600u);
}

}  // namespace
}  // namespace ZELM::QTX
