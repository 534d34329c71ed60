/*
 * Tests constant, linear and Haar elements through their public calls: fitting, evaluating, and
 * reading and replacing coefficients. The Haar cases compare the fast evaluation with a direct sum
 * over the wavelets and with coefficients worked out by hand. Others cover the ends of the grid,
 * grids with one node or none, and a failed Init().
 */
#include "qtx/numerics/functions/internal/FixedElementFunction.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::Pointwise;
using ::testing::SizeIs;
using Vector = std::vector<double>;

// The marker 7 shows that Init() leaves the error argument untouched.
CFixedElementFunction Fit(int elementType, const Vector& x, const Vector& y) {
  CFixedElementFunction function(elementType);
  int error = 7;
  function.Init(x, y, error);
  EXPECT_EQ(error, 7);
  return function;
}

TEST(FixedElementFunction, LinearAndConstantElementsEndWithTheGrid) {
  const Vector x = {0.5, 1, 1.5, 2, 2 + 5e-9, 3, -1};
  Vector y(x.size());
  Fit(CFixedElementFunction::LINEAR, {0, 1, 2}, {0, 10, 0}).Values(x, y);
  // The position 5e-9 past the end lies within the margin of 1e-8, so the last line with slope -10
  // continues to -5e-8, while 3 and -1 give 0.
  EXPECT_THAT(y, Pointwise(DoubleNear(1e-14), {5.0, 10.0, 5.0, 0.0, -5e-8, 0.0, 0.0}));
  Fit(CFixedElementFunction::CONSTANT, {0, 1, 2}, {5, 10, 0}).Values(x, y);
  // Position 1 gives 5 and not 10 because a node belongs to the interval on its left.
  EXPECT_THAT(y, ElementsAre(5, 5, 10, 10, 10, 0, 0));
}

// The sum over the wavelets as they are defined: of each level the leftmost one that contains x,
// with the height c / sqrt(its number of grid intervals), upwards to its middle and downwards after
// it.
double HaarSum(const CFixedElementFunction& function, double x) {
  const Vector grid = function.GetXValues();
  const Vector& coefficients = function.GetCoefficients();
  const std::size_t intervals = grid.size() - 1;
  double sum = coefficients.back() / std::sqrt(intervals);
  std::size_t index = 0;
  for (std::size_t length = intervals; length > 0; length /= 2) {
    bool isFound = false;
    // The index advances for skipped wavelets too, so it stays in step with the storage order of
    // the coefficients.
    for (std::size_t start = 0; start < intervals; start += length, ++index) {
      const double left = grid[start];
      const double right = grid[start + length];
      // Neighbouring wavelets share a node. Taking only the first match keeps x = 1 in the
      // interval from 0 to 1, as Value() does.
      if (isFound || x < left || x > right) continue;
      const double middle = length > 1 ? grid[start + length / 2] : (left + right) / 2;
      sum += (x <= middle ? 1 : -1) * coefficients[index] / std::sqrt(length);
      isFound = true;
    }
  }
  return sum;
}

TEST(FixedElementFunction, HaarSumsOneWaveletOfEachLevel) {
  const CFixedElementFunction function =
      Fit(CFixedElementFunction::HAAR, {0, 1, 2, 4, 7, 8}, {3, 1, 4, 1, 5, 9});
  EXPECT_THAT(function.GetXValues(), ElementsAre(0, 1, 2, 4, 7, 8, 9, 12, 14));
  ASSERT_THAT(function.GetCoefficients(), SizeIs(16));
  // Steps of 0.25 are exact in binary, so the loop hits nodes and interval middles precisely,
  // where the choice of side matters.
  for (double x = 0; x <= 14; x += 0.25) {
    EXPECT_NEAR(function.Value(x, 1), HaarSum(function, x), 1e-14) << x;
  }
  // The wavelets reproduce the line through the nodes at the quarters of each interval, and the
  // values depend on no earlier call.
  EXPECT_NEAR(function.Value(0.25, 1), 2.5, 1e-14);
  // The line from 5 at 7 to 9 at 8 passes 8 here. The jump to the far end also moves the
  // remembered place before 0.25 is asked again.
  EXPECT_NEAR(function.Value(7.75, 1), 8, 1e-14);
  EXPECT_NEAR(function.Value(0.25, 1), 2.5, 1e-14);
  EXPECT_EQ(function.Value(14.1, 1), 0);
}

TEST(FixedElementFunction, HaarCoefficientsAreOrthonormal) {
  // Five nodes: wavelets over 4, 2 and 2, and single intervals, then the mean.
  const CFixedElementFunction function =
      Fit(CFixedElementFunction::HAAR, {0, 1, 2, 3, 4}, {0, 2, 2, 6, 2});
  // The interval averages are 1, 2, 4, 4. The widest wavelet is (3 - 8) / 2 = -2.5, the next (1 -
  // 2) / sqrt(2), the first finest one (0 - 2) / 4 = -0.5, and the mean entry 11 / sqrt(4) = 5.5.
  EXPECT_THAT(
      function.GetCoefficients(),
      Pointwise(DoubleNear(1e-14), {-2.5, -1 / std::sqrt(2.0), 0.0, -0.5, 0.0, -1.0, 1.0, 5.5}));
  // The block shape adds the coefficients under x.
  EXPECT_NEAR(function.Value(2.5, 2), 5.5 / 2 - 2.5 + 0 - 1, 1e-14);

  // Uneven widths must not matter, and seven nodes also need the extension to eight intervals.
  const CFixedElementFunction constant =
      Fit(CFixedElementFunction::HAAR, {0, 1, 5, 6, 7, 9, 30}, {5, 5, 5, 5, 5, 5, 5});
  Vector y(4);
  constant.Values({0, 5, 6.5, 30}, y);
  EXPECT_THAT(y, Each(DoubleNear(5, 1e-14)));
}

TEST(FixedElementFunction, EvaluatesReplacedCoefficients) {
  CFixedElementFunction function =
      Fit(CFixedElementFunction::HAAR, {0, 1, 2, 3, 4}, {0, 2, 2, 6, 2});
  Vector coefficients = function.GetCoefficients();
  // Only the mean entry 5.5 survives, which gives the level 5.5 / sqrt(4) = 2.75 everywhere on the
  // grid.
  std::fill(coefficients.begin(), coefficients.end() - 1, 0.0);
  function.SetCoefficients(coefficients);
  Vector y(3);
  function.Values({0, 2, 4}, y);
  EXPECT_THAT(y, Each(DoubleNear(2.75, 1e-14)));
  // An empty vector is padded with zeros, the mean included.
  function.SetCoefficients({});
  EXPECT_EQ(function.Value(1, 1), 0);
}

TEST(FixedElementFunction, AnswersOnGridsWithoutAnInterval) {
  for (const int type : {CFixedElementFunction::CONSTANT, CFixedElementFunction::LINEAR}) {
    EXPECT_EQ(Fit(type, {}, {}).Value(0, 1), 0);
    // One node spans no interval, so even the node itself is outside for these elements, whereas
    // the Haar grid below gains a second node.
    EXPECT_EQ(Fit(type, {1}, {5}).Value(1, 1), 0);
  }
  EXPECT_EQ(Fit(CFixedElementFunction::HAAR, {}, {}).Value(0, 1), 0);
  EXPECT_EQ(Fit(CFixedElementFunction::HAAR, {1}, {5}).Value(1, 1), 5);
  // The single interval has the average 6 and the finest coefficient (4 - 8) / 4 = -1, so its left
  // half is at 5.
  EXPECT_EQ(Fit(CFixedElementFunction::HAAR, {1, 2}, {4, 8}).Value(1.25, 1), 5);
}

TEST(FixedElementFunction, StaysAsItWasWhenValuesAreMissing) {
  CFixedElementFunction function(CFixedElementFunction::HAAR);
  int error = 1;
  function.Init({0.0, 1.0, 2.0}, {4.0, 4.0, 4.0}, error);
  EXPECT_THROW(function.Init({0.0, 1.0}, {1.0}, error), std::invalid_argument);
  // The curve fitted before the failed call must still answer.
  EXPECT_NEAR(function.Value(0.5, 1), 4.0, 1e-12);
}

}  // namespace
}  // namespace ZELM::QTX
