/*
 * Checks the derivative against tabulated weights, against parabolas whose slope is known, and
 * between whole signals and traces. A whole signal is differentiated in place by Filter(), while
 * FilterRange() writes the trace's derivative to a second vector and tells through
 * Get_LastValidIndex() how far it is final.
 */
#include "qtx/filters/internal/smoothing/SavitskyGolayDerivativeImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;

CSGDerivativeParameter Settings(int width, int order = 1) {
  CSGDerivativeParameter settings;
  settings.Set_SmoothingWidth(width);
  settings.Set_Order(order);
  return settings;
}

TEST(SavitskyGolayDerivative, HasThePublishedWeights) {
  const double expected[5][5] = {{-54, 13, 40, 27, -26},
                                 {-34, 3, 20, 17, -6},
                                 {-14, -7, 0, 7, 14},
                                 {6, -17, -20, -3, 34},
                                 {26, -27, -40, -13, 54}};
  for (int k = 0; k < 5; ++k) {
    std::vector<double> signal(5);
    // A spike of 70 makes the answers whole numbers: -14 stands for a weight of -14 / 70 = -0.2.
    // The filter has its default settings here.
    signal[k] = 70.0;
    int error = 0;
    CSavitskyGolayDerivativeImp().Filter(nullptr, &signal, error);
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(signal[i], expected[i][k], 1e-13) << i << " " << k;
  }
}

TEST(SavitskyGolayDerivative, DerivesParabolasExactly) {
  for (const int width : {1, 2, 9}) {
    std::vector<double> slope, curvature;
    for (int i = 0; i < 50; ++i) slope.push_back(7.0 - 3.0 * i + i * i);
    curvature = slope;
    CSavitskyGolayDerivativeImp filter;
    int error = 0;
    filter.SetParameter(Settings(width), error);
    filter.Filter(nullptr, &slope, error);
    for (int i = 0; i < 50; ++i) EXPECT_NEAR(slope[i], 2.0 * i - 3.0, 1e-10);
    filter.SetParameter(Settings(width, 2), error);
    filter.Filter(nullptr, &curvature, error);
    EXPECT_THAT(curvature, Each(DoubleNear(2.0, 1e-10)));
  }
}

TEST(SavitskyGolayDerivative, TellsWhichPointsOfATraceAreFinal) {
  std::vector<double> trace(30), derivative(30), whole;
  for (int i = 0; i < 30; ++i) trace[i] = i % 7;
  whole = trace;
  CSavitskyGolayDerivativeImp filter;
  int error = CQTXError::QTX_OK;
  filter.Filter(nullptr, &whole, error);
  // Filtering a whole signal does not start a trace.
  EXPECT_EQ(filter.Get_LastValidIndex(), -1);
  const struct {
    unsigned int end;
    int lastValid;
  } cases[] = {{1, -1}, {10, 8}, {29, 27}};
  // The segment keeps its start and grows. Its last two points stay open, as later points still
  // enter their parabolas: an end of 10 makes 8 the last final index.
  for (const auto& c : cases) {
    filter.FilterRange(nullptr, &trace, &derivative, 0, c.end, error);
    EXPECT_EQ(filter.Get_LastValidIndex(), c.lastValid);
    for (int i = 0; i <= c.lastValid; ++i) EXPECT_EQ(derivative[i], whole[i]);
  }
  // FilterRange() leaves the error alone on success, so one check covers the three calls.
  EXPECT_EQ(error, CQTXError::QTX_OK);
  filter.SetParameter(Settings(2), error);
  EXPECT_EQ(filter.Get_LastValidIndex(), -1);
}

}  // namespace
}  // namespace ZELM::QTX
