/*
 * Checks the smoothing by parabolas for whole signals and for traces. Whole signals are compared
 * with tabulated weights and with parabolas, which a fit must reproduce. For traces, many small
 * pieces must give the same numbers as one call for each segment, and ranges that do not fit the
 * vectors must be refused.
 */
#include "qtx/filters/internal/smoothing/SavitskyGolaySmoothImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Pointwise;

CSavitskyGolayParameter Settings(int width, int cycles = 1) {
  CSavitskyGolayParameter settings;
  settings.Set_SmoothingWidth(width);
  settings.Set_Cycles(cycles);
  return settings;
}

// The fixed seed gives the same noise in every run.
std::vector<double> Noise(std::size_t size) {
  std::mt19937 random(7);
  std::vector<double> signal(size);
  for (double& value : signal) value = std::normal_distribution<>(100.0, 10.0)(random);
  return signal;
}

TEST(SavitskyGolaySmoothing, HasThePublishedWeights) {
  // The answer to a spike at point k is column k of the weights.
  const double expected[5][5] = {{31, 9, -3, -5, 3},
                                 {9, 13, 12, 6, -5},
                                 {-3, 12, 17, 12, -3},
                                 {-5, 6, 12, 13, 9},
                                 {3, -5, -3, 9, 31}};
  for (int k = 0; k < 5; ++k) {
    std::vector<double> signal(5);
    // The weights are fractions of 35, so this spike makes the answers whole numbers: the middle
    // point keeps 17 / 35 of its own value. A width of 2 means a window of five points.
    signal[k] = 35.0;
    CSavitskyGolaySmoothImp filter;
    int error = 0;
    filter.SetParameter(Settings(2), error);
    filter.Filter(nullptr, &signal, error);
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(signal[i], expected[i][k], 1e-13) << i << " " << k;
  }
}

TEST(SavitskyGolaySmoothing, LeavesParabolasAlone) {
  // The widest window has 2 * 700 + 1 = 1401 of the 1500 points, so most points lie too near an
  // end for a centred window and test the fits there.
  for (const int width : {2, 5, 40, 700}) {
    std::vector<double> signal;
    for (int i = 0; i < 1500; ++i) signal.push_back(3.0 - 0.2 * i + 1e-3 * i * i);
    const std::vector<double> expected = signal;
    CSavitskyGolaySmoothImp filter;
    int error = 0;
    filter.SetParameter(Settings(width, 3), error);
    filter.Filter(nullptr, &signal, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    EXPECT_THAT(signal, Pointwise(DoubleNear(1e-9), expected));
  }
}

TEST(SavitskyGolaySmoothing, RefusesSignalsShorterThanTheHalfWindow) {
  std::vector<double> signal(4, 6.0);
  int error = 0;
  CSavitskyGolaySmoothImp filter;
  // The default width is larger than 4, so the filter refuses. The signal keeps its values and
  // serves again for the second call.
  filter.Filter(nullptr, &signal, error);
  EXPECT_EQ(error, CQTXError::FILTER_INVALID_PARAMETER_VALUE);
  // Four points are enough for a width of 3, although the full window would have seven.
  filter.SetParameter(Settings(3), error);
  filter.Filter(nullptr, &signal, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_THAT(signal, Pointwise(DoubleNear(1e-12), std::vector<double>(4, 6.0)));
}

TEST(SavitskyGolaySmoothing, PiecesOfATraceGiveWhatWholeSegmentsGive) {
  const std::vector<double> trace = Noise(400);
  std::mt19937 random(11);
  for (const int width : {2, 5, 12}) {
    std::vector<double> whole(trace.size()), pieces(trace.size());
    CSavitskyGolaySmoothImp oneCall, manyCalls;
    int error = 0;
    oneCall.SetParameter(Settings(width), error);
    manyCalls.SetParameter(Settings(width), error);
    unsigned int start = 0;
    // Each segment begins after the end of the one before. The second has three points (121 to
    // 123) and the third a single one (124), fewer than the larger widths need on one side.
    for (const unsigned int end : {120u, 123u, 124u, 390u, 399u}) {
      oneCall.FilterRange(nullptr, const_cast<std::vector<double>*>(&trace), &whole, start, end,
                          error);
      // The end grows by 0 to 8 points, so a call may also repeat the one before without any new
      // point. The start remains that of the segment.
      for (unsigned int part = start; part < end; part += random() % 9) {
        manyCalls.FilterRange(nullptr, const_cast<std::vector<double>*>(&trace), &pieces, start,
                              part, error);
      }
      // The loop stops short of the end, so this call completes the segment.
      manyCalls.FilterRange(nullptr, const_cast<std::vector<double>*>(&trace), &pieces, start, end,
                            error);
      EXPECT_EQ(error, CQTXError::QTX_OK);
      // The results must be equal to the last bit, also in the segments finished earlier.
      EXPECT_EQ(pieces, whole) << width << " " << end;
      start = end + 1;
    }
  }
}

TEST(SavitskyGolaySmoothing, RefusesPiecesThatTheTraceDoesNotHave) {
  std::vector<double> trace(20), shorter(19);
  CSavitskyGolaySmoothImp filter;
  const struct {
    std::vector<double>*in, *out;
    unsigned int end;
    int error;
  } cases[] = {{&trace, nullptr, 9, CQTXError::FILTER_POINTER},
               {nullptr, &trace, 9, CQTXError::FILTER_POINTER},
               {&trace, &shorter, 9, CQTXError::FILTER_ARRAYSIZE},
               {&trace, &trace, 20, CQTXError::FILTER_ARRAYSIZE},
               {&trace, &trace, 19, CQTXError::QTX_OK}};
  for (const auto& c : cases) {
    // Set anew for each case, since a successful call would leave the error of the case before.
    int error = CQTXError::QTX_OK;
    filter.FilterRange(nullptr, c.in, c.out, 0, c.end, error);
    EXPECT_EQ(error, c.error);
  }
}

}  // namespace
}  // namespace ZELM::QTX
