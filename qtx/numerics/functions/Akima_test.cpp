/*
 * Checks the slopes of CAkima against exact values, then the curve on a parabola it must reproduce
 * and on small sets of nodes where bounds, few nodes or unequal array sizes decide the result. The
 * parabola takes the full path, from computed slopes to interpolated values; the other tests of
 * the curve hand in slopes of their own, so that the evaluation is tested alone. Outputs there
 * start at values such as 9, which shows whether a call has written them.
 */
#include "qtx/numerics/functions/Akima.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using ::testing::Pointwise;
using Vector = std::vector<double>;

TEST(Akima, SlopesAreTheWeightedMeanOverTheStencils) {
  // Expected values from the definition in exact arithmetic.
  const Vector x = {0, 1, 2, 4, 5, 7, 8};
  const Vector y = {0, 1, 0, 3, 3, 3, 10};
  // The slope at x = 5 is not 0 although three nodes in a row have the value 3: a cubic runs
  // through four nodes, so each of the six includes a node of another value.
  const Vector expected = {2.000496073414314,  -0.08441933659701653, -0.5011164912289965,
                           0.6574077959036748, -0.17959150617776098, 3.048079452466558,
                           9.375699733134816};
  // A mass axis begins far from zero; that must not cost digits.
  for (const double offset : {0.0, 1e5}) {
    // The slopes depend on differences of x alone, and whole numbers near 1e5 are exact in a
    // double, so the same expected values hold.
    Vector shifted = x;
    for (double& value : shifted) value += offset;
    Vector slopes;
    int status = 0;
    CAkima().CalcAkimaDerivatives(shifted, y, slopes, status);
    EXPECT_EQ(status, 1);
    EXPECT_THAT(slopes, Pointwise(DoubleNear(1e-13), expected));
  }
}

TEST(Akima, FollowsParabolasExactly) {
  const auto f = [](double x) { return 3.0 - 2.0 * x + 0.5 * x * x; };
  // Added end nodes continue the parabola through the last three, so here they lie on f as well.
  // All six cubics at a node then reduce to f, and their mean is its slope whatever the weights.
  const Vector x = {0, 1, 3, 4, 7};
  Vector y, slopes, values, derivatives;
  for (double node : x) y.push_back(f(node));
  int status = 0;
  CAkima().CalcAkimaDerivatives(x, y, slopes, status);
  // Out of order on purpose, since one cursor serves all positions of a call. At 7.0, the last
  // node, the slope is still f'(7) = 5; beyond the nodes it is 0.
  const Vector positions = {6.5, 0.0, 2.0, 7.0, 8.0, -1.0};
  CAkima().CalcAkimaInterpolation(positions, values, derivatives, x, y, slopes, status, 0);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-12), {f(6.5), f(0), f(2), f(7), f(7), f(0)}));
  EXPECT_THAT(derivatives, Pointwise(DoubleNear(1e-12), {4.5, -2.0, 0.0, 5.0, 0.0, 0.0}));
}

TEST(Akima, ModesBoundTheCurveByItsNodeValues) {
  // On [0, 1] the curve t - t^2 rises above both node values, on [1, 2] its mirror dips below them.
  const Vector x = {0, 1, 2}, y = {0, 0, 0}, slopes = {1, -1, 1};
  struct Case {
    int mode;
    double x, value, slope;
  };
  // Where a bound takes hold, the slope becomes 0 along with the clipped value: mode -1 turns
  // 0.1875 at 0.25 into 0, but leaves -0.1875 at 1.25 as it is.
  const Case cases[] = {{0, 0.25, 0.1875, 0.5},    {0, 1.25, -0.1875, -0.5}, {-1, 0.25, 0, 0},
                        {-1, 1.25, -0.1875, -0.5}, {1, 0.25, 0.1875, 0.5},   {1, 1.25, 0, 0}};
  for (const Case& c : cases) {
    double value = 9, slope = 9;
    int status = 0;
    CAkima().CalcAkimaInterpolation(c.x, value, slope, x, y, slopes, status, c.mode);
    EXPECT_EQ(status, 1);
    EXPECT_DOUBLE_EQ(value, c.value) << c.mode << " at " << c.x;
    EXPECT_DOUBLE_EQ(slope, c.slope) << c.mode << " at " << c.x;
  }
}

TEST(Akima, IsStraightThroughTwoNodesAndConstantThroughOne) {
  Vector slopes;
  int status = 0;
  CAkima().CalcAkimaDerivatives({}, {}, slopes, status);
  EXPECT_THAT(slopes, ElementsAre());
  CAkima().CalcAkimaDerivatives({5}, {7}, slopes, status);
  EXPECT_THAT(slopes, ElementsAre(0));
  CAkima().CalcAkimaDerivatives({1, 3}, {2, 8}, slopes, status);
  EXPECT_THAT(slopes, ElementsAre(3, 3));
  EXPECT_EQ(status, 1);

  double value = 9, slope = 9;
  // Without a bound the line goes on beyond its nodes: 2 + 3 * (10 - 1) = 29.
  CAkima().CalcAkimaInterpolation(10, value, slope, {1, 3}, {2, 8}, {3, 3}, status, 0);
  EXPECT_EQ(value, 29);
  EXPECT_EQ(slope, 3);
  // The line would reach 2 + 3 * (-10 - 1) = -31; the positive mode holds it at the smaller node
  // value, 2.
  CAkima().CalcAkimaInterpolation(-10, value, slope, {1, 3}, {2, 8}, {3, 3}, status, 1);
  EXPECT_EQ(value, 2);
  EXPECT_EQ(slope, 0);
  // Slopes are required from two nodes up, so an empty array is accepted here. No nodes at all
  // count as a match too and give 0.
  CAkima().CalcAkimaInterpolation(10, value, slope, {1}, {2}, {}, status, 0);
  EXPECT_EQ(value, 2);
  CAkima().CalcAkimaInterpolation(10, value, slope, {}, {}, {}, status, 0);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(status, 1);
}

TEST(Akima, RefusesNodesThatDoNotMatch) {
  constexpr int kMismatch = CQTXError::CAKIMA_NODES_ARRAYSIZE_MISMATCH;
  Vector slopes;
  int status = 0;
  // Even on failure the slopes get the size of x, filled with zeros.
  CAkima().CalcAkimaDerivatives({1, 2, 3}, {1, 2}, slopes, status);
  EXPECT_EQ(status, kMismatch);
  EXPECT_THAT(slopes, ElementsAre(0, 0, 0));
  CAkima().CalcAkimaDerivatives({1, 2}, {1}, slopes, status);
  EXPECT_EQ(status, kMismatch);

  Vector values = {9}, derivatives = {8};
  // Two positions against outputs of one element: a resize before the check of the nodes would
  // show. The first call has too few values, the second too few slopes.
  CAkima().CalcAkimaInterpolation({1, 2}, values, derivatives, {1, 2}, {1}, {0, 0}, status, 0);
  EXPECT_EQ(status, kMismatch);
  CAkima().CalcAkimaInterpolation({1, 2}, values, derivatives, {1, 2}, {1, 2}, {0}, status, 0);
  EXPECT_EQ(status, kMismatch);
  EXPECT_THAT(values, ElementsAre(9));
  EXPECT_THAT(derivatives, ElementsAre(8));
}

}  // namespace
}  // namespace ZELM::QTX
