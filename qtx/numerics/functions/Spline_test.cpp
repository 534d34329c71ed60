/*
 * Tests the fit and the evaluation of a cubic spline against results that can be worked out by
 * hand. Where a case evaluates a fitted curve, xy_spline first fills y2 and xy_splint then reads
 * it with the same nodes, so an error in either step shows in the value. The last case checks the
 * return codes and what the outputs hold after a refused call.
 */
#include "qtx/numerics/functions/Spline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::Pointwise;
using Vector = std::vector<double>;

constexpr double kNatural = CSpline::kNaturalEnd;

TEST(Spline, NaturalEndsHaveNoCurvature) {
  Vector y2;
  EXPECT_EQ(CSpline().xy_spline({0, 1, 2}, {0, 1, 0}, kNatural, kNatural, y2), 1);
  // With nodes one unit apart and natural ends, the equation at the middle node is 4 * y2[1] / 6 =
  // -1 - 1, the change of slope there, which gives -3.
  EXPECT_THAT(y2, ElementsAre(0, -3, 0));
  double value = 0.0;
  EXPECT_EQ(CSpline().xy_splint({0, 1, 2}, {0, 1, 0}, y2, 0.5, &value), 1);
  // The chord gives 0.5 at this position, and the bend adds (0.125 - 0.5) * -3 / 6 = 0.1875.
  EXPECT_DOUBLE_EQ(value, 0.6875);
}

TEST(Spline, StraightLinesDoNotBend) {
  Vector y2;
  // The nodes lie on 0.3 + 1.1 x, but these decimals are not exact in binary, so the computed
  // slopes can differ in their last bits. The result must be exactly 0 all the same.
  CSpline().xy_spline({0.1, 0.2, 0.4, 0.7}, {0.41, 0.52, 0.74, 1.07}, kNatural, kNatural, y2);
  EXPECT_THAT(y2, Each(0.0));
}

TEST(Spline, ReproducesACubicWithItsEndSlopes) {
  const auto f = [](double x) { return ((x - 4.0) * x + 2.0) * x - 1.0; };
  const Vector x = {-1, 0, 0.5, 2, 4};
  Vector y, y2;
  for (double node : x) y.push_back(f(node));
  // The end slopes come from 3 x^2 - 8 x + 2, at -1 and at 4. The expected second derivatives are
  // 6 x - 8 at each node.
  CSpline().xy_spline(x, y, 13.0, 18.0, y2);
  EXPECT_THAT(y2, Pointwise(DoubleNear(1e-12), {-14.0, -8.0, -5.0, 4.0, 16.0}));

  // In any order, and beyond the nodes.
  const Vector positions = {3, -1, 0.5, 7, -3, 1, 4};
  Vector expected, values(positions.size());
  for (double position : positions) expected.push_back(f(position));
  EXPECT_EQ(CSpline().xy_splint(x, y, y2, positions, values), 1);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-10), expected));
  Vector fromArray(positions.size());
  CSpline().xy_splint(x, y, y2, positions.data(), fromArray.data(), positions.size());
  EXPECT_EQ(fromArray, values);
}

TEST(Spline, BendsInEveryUnit) {
  // Through corrections of some parts per million, hundreds of mass units apart, as through the
  // same nodes in other units.
  const Vector x = {0, 1, 2, 3, 4}, y = {0, 1, -1, 2, 1};
  Vector y2, scaledY2;
  CSpline().xy_spline(x, y, kNatural, kNatural, y2);
  Vector scaledX = x, scaledY = y;
  for (double& node : scaledX) node *= 500.0;
  for (double& node : scaledY) node *= 1e-5;
  // Second derivatives shrink here by 1e-5 / 500^2 = 4e-11, so a fixed threshold for rounding
  // noise could flatten a real bend.
  CSpline().xy_spline(scaledX, scaledY, kNatural, kNatural, scaledY2);
  double value, scaledValue;
  CSpline().xy_splint(x, y, y2, 1.5, &value);
  CSpline().xy_splint(scaledX, scaledY, scaledY2, 750.0, &scaledValue);
  EXPECT_NEAR(scaledValue, 1e-5 * value, 1e-18);
}

TEST(Spline, SlopesAboveTheLimitMeanNaturalEnds) {
  Vector y2;
  CSpline().xy_spline({0, 1, 2}, {0, 1, 2}, 9.9e9, kNatural, y2);
  // The limit itself is still a slope: y2[0] is (1 - 9.9e9) * 24 / 7, about -3.4e10.
  EXPECT_LT(y2[0], -1e10);
  CSpline().xy_spline({0, 1, 2}, {0, 1, 2}, 9.91e9, kNatural, y2);
  EXPECT_THAT(y2, Each(0.0));
}

TEST(Spline, IsStraightThroughTwoNodesAndConstantThroughOne) {
  Vector y2 = {1, 2, 3};
  double value = 9.0;
  EXPECT_EQ(CSpline().xy_spline({5}, {7}, 0.0, 0.0, y2), 1);
  // This succeeds only if the fit cut y2 from three entries to one, as tables of unequal length
  // are refused.
  EXPECT_EQ(CSpline().xy_splint({5}, {7}, y2, 100.0, &value), 1);
  EXPECT_EQ(value, 7.0);
  EXPECT_EQ(CSpline().xy_spline({5, 6}, {7, 9}, kNatural, kNatural, y2), 1);
  EXPECT_EQ(CSpline().xy_splint({5, 6}, {7, 9}, y2, 8.0, &value), 1);
  EXPECT_EQ(value, 13.0);
}

TEST(Spline, RefusesMissingNodesAndCoefficients) {
  constexpr int kNodes = CQTXError::CSPLINE_NODES_MISSING;
  constexpr int kCoefficients = CQTXError::CSPLINE_COEFFICIENTS_MISSING;
  const CSpline spline;
  Vector y2 = {1};
  EXPECT_EQ(spline.xy_spline({}, {}, 0, 0, y2), kNodes);
  EXPECT_THAT(y2, ElementsAre());
  EXPECT_EQ(spline.xy_spline({1, 2}, {1}, 0, 0, y2), kNodes);

  double value = 9.0;
  EXPECT_EQ(spline.xy_splint({1, 2}, {1, 2}, {0}, 1.5, &value), kCoefficients);
  EXPECT_EQ(value, 0.0);
  EXPECT_EQ(spline.xy_splint({}, {}, {}, 1.5, &value), kNodes);

  Vector none, values = {9};
  // The empty output takes the length of the positions even though the call is refused.
  EXPECT_EQ(spline.xy_splint({1, 2}, {1, 2}, {0, 0}, {1, 2, 3}, none), kNodes);
  EXPECT_THAT(none, ElementsAre(0, 0, 0));
  EXPECT_EQ(spline.xy_splint({1, 2}, {1, 2}, {0}, {1, 2}, values), kCoefficients);
  EXPECT_THAT(values, ElementsAre(0, 0));
  values = {9};
  EXPECT_EQ(spline.xy_splint({1, 2}, {1, 2}, {0, 0}, {1, 2}, values), 1);
  EXPECT_THAT(values, ElementsAre(1, 2));
}

}  // namespace
}  // namespace ZELM::QTX
