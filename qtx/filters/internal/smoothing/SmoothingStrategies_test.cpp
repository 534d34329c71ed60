/*
 * Runs the smoothing strategies on small signals whose results can be worked out by hand, and on
 * longer ones against a plain reference calculation. The tests share one helper that sets the
 * parameters, filters the signal in place and hands back the error code. Tolerances allow for
 * rounding; exact comparison is kept for results that are exact binary fractions and for signals
 * that must stay untouched.
 */
#include "qtx/filters/internal/smoothing/SmoothingStrategies.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using ::testing::Pointwise;

// The signal is both input and output, so a test that needs the original keeps a copy. An error
// from SetParameter() fails the test here; a setting that a test expects to be refused must
// therefore pass it and be refused by Filter().
template <class Strategy, class Settings>
int Filter(const Settings& settings, std::vector<double>& signal) {
  Strategy filter;
  int error = 0;
  filter.SetParameter(settings, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  filter.Filter(nullptr, &signal, error);
  return error;
}

// The curve is cut two samples from its centre, and its five weights are divided by their sum,
// about 2.484: 0.403, then 0.244 and 0.054 on either side. A spike at the start gets the same
// weights, so what would fall before the signal is lost and the result adds up to about 0.701.
TEST(GaussSmoothing, SpreadsASpikeOverACutGaussCurve) {
  CGaussParameter settings;
  settings.Set_SigmaWidth(1);
  settings.Set_GaussWidth(1);
  const double sum = 1.0 + 2.0 * std::exp(-0.5) + 2.0 * std::exp(-2.0);
  const double centre = 1.0 / sum, next = std::exp(-0.5) / sum, edge = std::exp(-2.0) / sum;
  std::vector<double> middle{0, 0, 0, 1, 0, 0, 0}, start{1, 0, 0, 0};
  EXPECT_EQ(Filter<CGaussSmoothImp>(settings, middle), CQTXError::QTX_OK);
  EXPECT_EQ(Filter<CGaussSmoothImp>(settings, start), CQTXError::QTX_OK);
  EXPECT_THAT(middle,
              Pointwise(DoubleNear(1e-15), std::vector{0.0, edge, next, centre, next, edge, 0.0}));
  EXPECT_THAT(start, Pointwise(DoubleNear(1e-15), std::vector{centre, next, edge, 0.0}));
}

TEST(SquareSmoothing, AveragesWithinItsRange) {
  CSquareParameter settings;
  settings.Set_SmoothingWidth(1);
  std::vector<double> signal{1, 2, 3, 4, 5};
  EXPECT_EQ(Filter<CSquareSmoothImp>(settings, signal), CQTXError::QTX_OK);
  // The first mean is (1 + 1 + 2) / 3 and the last (4 + 5 + 5) / 3, as the end values are
  // repeated.
  EXPECT_THAT(signal, Pointwise(DoubleNear(1e-15), std::vector{4 / 3.0, 2.0, 3.0, 4.0, 14 / 3.0}));

  // An end before the start means the end of the signal.
  settings.Set_StartIndex(2);
  settings.Set_EndIndex(1);
  // The 9s before the range must neither change nor count: the first mean is (3 + 3 + 0) / 3 = 2,
  // where a 9 as neighbour would give 4.
  signal = {9, 9, 3, 0, 0, 0};
  EXPECT_EQ(Filter<CSquareSmoothImp>(settings, signal), CQTXError::QTX_OK);
  EXPECT_THAT(signal, Pointwise(DoubleNear(1e-15), std::vector{9.0, 9.0, 2.0, 1.0, 0.0, 0.0}));
}

TEST(SquareSmoothing, EqualsAPlainMeanForAnyWidthAndLength) {
  std::vector<double> signal;
  for (int i = 0; i < 1000; ++i) signal.push_back((i * 7919) % 1009);
  // At width 600 the window of 1201 values is longer than the signal and reaches past an end at
  // each position.
  for (const int width : {1, 7, 130, 600}) {
    CSquareParameter settings;
    settings.Set_SmoothingWidth(width);
    std::vector<double> smooth = signal;
    EXPECT_EQ(Filter<CSquareSmoothImp>(settings, smooth), CQTXError::QTX_OK);
    // 27 steps of 37 lead exactly to 999, so both ends are checked.
    for (int k = 0; k < 1000; k += 37) {
      double sum = 0.0;
      for (int j = k - width; j <= k + width; ++j) sum += signal[std::clamp(j, 0, 999)];
      EXPECT_NEAR(smooth[k], sum / (2 * width + 1), 1e-10) << width << " " << k;
    }
  }
}

TEST(FourierSmoothing, KeepsLowFrequenciesAndTheTrend) {
  std::vector<double> constant(1000, 42.0);
  const std::vector<double> before = constant;
  // The output of one width is the input of the next, so a drift would add up.
  for (const int width : {2, 3, 5, 128, 5000}) {
    CFourierParameter settings;
    settings.Set_FourierWidth(width);
    settings.Set_UpperCutOff(0);
    EXPECT_EQ(Filter<CFourierSmoothImp>(settings, constant), CQTXError::QTX_OK);
    EXPECT_THAT(constant, Pointwise(DoubleNear(1e-10), before)) << width;
  }

  // A slow and a fast wave on a slope.
  std::vector<double> signal(1000), slow(1000);
  for (int i = 0; i < 1000; ++i) {
    slow[i] = 0.1 * i + 10.0 * std::sin(std::numbers::pi * i / 200.0);
    signal[i] = slow[i] + std::sin(std::numbers::pi * i / 2.5);
  }
  EXPECT_EQ(Filter<CFourierSmoothImp>(CFourierParameter(), signal), CQTXError::QTX_OK);
  double squares = 0.0;
  for (int i = 0; i < 1000; ++i) squares += std::pow(signal[i] - slow[i], 2);
  // The fast wave alone has a root mean square of about 0.71, so the limit requires most of it to
  // go while slope and slow wave stay.
  EXPECT_LT(std::sqrt(squares / 1000.0), 0.1);
}

TEST(LaplaceSmoothing, LeavesLinesAndEndsAlone) {
  std::vector<double> line{1, 2, 3, 4, 5}, spike{0, 0, 1, 0, 0};
  EXPECT_EQ(Filter<CLaplaceSmoothImp>(CLaplaceParameter(), line), CQTXError::QTX_OK);
  EXPECT_THAT(line, Pointwise(DoubleNear(1e-14), std::vector{1.0, 2.0, 3.0, 4.0, 5.0}));
  EXPECT_EQ(Filter<CLaplaceSmoothImp>(CLaplaceParameter(), spike), CQTXError::QTX_OK);
  // Forward: 0.6, 0.16, 0.096; backward: 0.0768, 0.37408, 0.104448.
  EXPECT_THAT(spike,
              Pointwise(DoubleNear(1e-14), std::vector{0.0, 0.104448, 0.37408, 0.0768, 0.0}));
}

TEST(LaplaceSmoothing, EqualsTwoSweepsPointByPoint) {
  std::vector<double> original{3, 1};
  for (const double value : {4, 1, 5, 9, 2, 6, 5}) {
    original.push_back(value);
    std::vector<double> signal = original, y = original;
    // Works in place: the forward sweep sees the new left neighbour and the backward sweep the new
    // right one.
    const auto relax = [&](std::size_t k) { y[k] += 0.6 * (y[k - 1] - 2.0 * y[k] + y[k + 1]); };
    for (std::size_t k = 1; k + 1 < y.size(); ++k) relax(k);
    for (std::size_t k = y.size() - 2; k >= 1; --k) relax(k);
    EXPECT_EQ(Filter<CLaplaceSmoothImp>(CLaplaceParameter(), signal), CQTXError::QTX_OK);
    EXPECT_THAT(signal, Pointwise(DoubleNear(1e-13), y));
  }
}

TEST(LaplaceRoughSmoothing, KeepsTheSum) {
  std::vector<double> signal{3, 1, 4, 1, 5, 9, 2, 6}, shortSignal{3, 1, 4, 1};
  const double sum = std::accumulate(signal.begin(), signal.end(), 0.0);
  CLaplaceRoughParameter settings;
  // A quarter of each difference d(k) is added to value k and taken from value k + 1, which keeps
  // the sum. The value at index 3 becomes 1 + 0.25 * (-7 - 13) = -4.
  settings.Set_Scaling(0.25);
  EXPECT_EQ(Filter<CLaplaceRoughImp>(settings, signal), CQTXError::QTX_OK);
  EXPECT_NEAR(std::accumulate(signal.begin(), signal.end(), 0.0), sum, 1e-12);
  // The differences d(k) = s(k+2) - 3 s(k+1) + 3 s(k) - s(k-1) for k = 2 to 5 are 13, -7, -11, 22.
  EXPECT_THAT(signal, ElementsAre(3, 1, 7.25, -4, 4, 17.25, -3.5, 6));
  // Four values leave no k from 2 to size - 3, so the filter succeeds and changes nothing.
  EXPECT_EQ(Filter<CLaplaceRoughImp>(settings, shortSignal), CQTXError::QTX_OK);
  EXPECT_THAT(shortSignal, ElementsAre(3, 1, 4, 1));
  settings.Set_Scaling(0.0);
  EXPECT_EQ(Filter<CLaplaceRoughImp>(settings, signal), CQTXError::FILTER_INVALID_PARAMETER_VALUE);
}

TEST(SmoothingStrategies, LeaveSignalsAloneThatAreTooShort) {
  // The strategy travels as a std::type_identity because a lambda's call takes no explicit
  // template argument; only its type is used.
  const auto refuses = [](auto strategy, const auto& settings, std::size_t size) {
    std::vector<double> signal(size, 3.0);
    EXPECT_EQ(Filter<typename decltype(strategy)::type>(settings, signal),
              CQTXError::FILTER_INVALID_PARAMETER_VALUE);
    EXPECT_EQ(signal, std::vector<double>(size, 3.0));
  };
  CSquareParameter noCycle;
  noCycle.Set_Cycles(0);
  for (const std::size_t size : {0, 1}) {
    refuses(std::type_identity<CGaussSmoothImp>(), CGaussParameter(), size);
    refuses(std::type_identity<CSquareSmoothImp>(), CSquareParameter(), size);
    refuses(std::type_identity<CFourierSmoothImp>(), CFourierParameter(), size);
    refuses(std::type_identity<CLaplaceSmoothImp>(), CLaplaceParameter(), size);
    refuses(std::type_identity<CLaplaceRoughImp>(), CLaplaceRoughParameter(), size);
  }
  refuses(std::type_identity<CGaussSmoothImp>(), CGaussParameter(), 50);
  refuses(std::type_identity<CSquareSmoothImp>(), noCycle, 50);
}

}  // namespace
}  // namespace ZELM::QTX
