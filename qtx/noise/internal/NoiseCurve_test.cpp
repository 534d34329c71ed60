/*
 * Applies each step of the curve to a few levels and compares the outcome with numbers worked out
 * by hand. After builds the curve, runs one change and returns the levels, so the steps are tested
 * singly and not in sequence. Only the last test builds a function from the curve and evaluates
 * it.
 */
#include "qtx/noise/internal/NoiseCurve.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

// The curve with nodes at 100, 200, ... after a change.
Values After(const std::function<void(NoiseCurve&)>& change, Values levels) {
  NoiseCurve noise;
  for (std::size_t i = 0; i < levels.size(); ++i) {
    // The positions matter to the steps that depend on mass: the first two nodes count as low
    // masses, since 200 itself is not above the limit.
    noise.positions.push_back(100.0 * static_cast<double>(i + 1));
  }
  noise.levels = std::move(levels);
  change(noise);
  return noise.levels;
}

TEST(NoiseCurve, SmoothesOutliers) {
  const auto smooth = [](NoiseCurve& noise) { noise.SmoothOutliers(); };
  EXPECT_EQ(After(smooth, {10, 2, 12}), Values({10, 11, 12}));
  EXPECT_EQ(After(smooth, {1, 10, 1}), Values({1, 1, 1}));
  // Three times 4 is 12, which is not below the left neighbour 10, so this dip is too shallow to
  // fill.
  EXPECT_EQ(After(smooth, {10, 4, 12}), Values({10, 4, 12}));
  // Just over three times its neighbours by rounding alone; without the tolerance in the
  // comparison it would be smoothed to 1.
  EXPECT_EQ(After(smooth, {1, std::exp(std::log(3)), 1})[1], std::exp(std::log(3)));  // 3 + 4e-16
  EXPECT_EQ(After(smooth, {10, 2}), Values({10, 2}));
  EXPECT_EQ(After(smooth, {5, 6, 7, 8}), Values({6, 6, 7, 8}));
  // 40 is more than three times 6, so the first level is kept, unlike the 5 above.
  EXPECT_EQ(After(smooth, {40, 6, 7, 8}), Values({40, 6, 7, 8}));
}

TEST(NoiseCurve, RaisesLowMasses) {
  const auto raise = [](NoiseCurve& noise) { noise.RaiseLowMasses(); };
  EXPECT_EQ(After(raise, {1, 2, 7, 9}), Values({7, 7, 7, 9}));
  EXPECT_EQ(After(raise, {1, 4, 20, 9}), Values({4, 4, 20, 9}));
  // No node lies above mass 200, so there is nothing to take a reference from, despite the large
  // jump.
  EXPECT_EQ(After(raise, {1, 9}), Values({1, 9}));
}

TEST(NoiseCurve, KeepsInProportionToAnotherCurve) {
  int error;
  const CFunction three(CFunction::FM_CONSTANT, {0}, {3}, error);
  const auto limit = [&](NoiseCurve& noise) { noise.LimitRatio(three, 2.0); };
  EXPECT_EQ(After(limit, {9, 1, 4, 0.25}), Values({6, 1.5, 4, 1}));
  const auto limitByNothing = [](NoiseCurve& noise) { noise.LimitRatio(CFunction(), 2.0); };
  // A default-constructed function offers no positive level to compare with, so nothing is
  // limited.
  EXPECT_EQ(After(limitByNothing, {9, 1}), Values({9, 1}));
}

TEST(NoiseCurve, RisesOrStaysFlat) {
  const auto rise = [](NoiseCurve& noise) { noise.RiseToMaximum(); };
  // The 2 after the maximum stays; only the left side is lowered.
  EXPECT_EQ(After(rise, {3, 5, 4, 9, 2}), Values({3, 4, 4, 9, 2}));
  const auto flatten = [](NoiseCurve& noise) { noise.FlattenToSmallest(); };
  EXPECT_EQ(After(flatten, {3, 5, 2, 9}), Values({2, 2, 2, 2}));
}

TEST(NoiseCurve, HasAFloorOfChemicalNoise) {
  const auto raiseTo = [](const Values& noise) {
    return After([&](NoiseCurve& curve) { curve.RaiseToChemicalNoise(noise); }, {1, 1, 1, 1, 1, 1});
  };
  EXPECT_EQ(raiseTo({0, 10, 500, 300}), Values({1, 1, 1, 5, 10, 10}));
  EXPECT_EQ(raiseTo({0, 10, 300, 500}), Values({10, 10, 10, 5, 1, 1}));
  // Equal limits make a step, and the node at 400 itself still lies below it.
  EXPECT_EQ(raiseTo({0, 10, 400, 400}), Values({1, 1, 1, 1, 10, 10}));
  // A first entry other than 0, or a list that is not four long, is ignored as a whole.
  EXPECT_EQ(raiseTo({1, 10, 500, 300}), Values({1, 1, 1, 1, 1, 1}));
  EXPECT_EQ(raiseTo({0, 10, 500}), Values({1, 1, 1, 1, 1, 1}));
}

TEST(NoiseCurve, BridgesFailures) {
  const auto bridge = [](const Values& levels, const std::vector<bool>& failed) {
    return After([&](NoiseCurve& curve) { curve.BridgeFailures(failed); }, levels);
  };
  EXPECT_EQ(bridge({4, 0, 0, 10}, {false, true, true, false}), Values({4, 6, 8, 10}));
  // Failures at the ends have a single neighbour and take over its level.
  EXPECT_EQ(bridge({0, 4, 0, 0}, {true, false, true, true}), Values({4, 4, 4, 4}));
  EXPECT_EQ(bridge({1, 2}, {true, true}), Values({1, 2}));
}

TEST(NoiseCurve, BecomesAFunctionWithALowerBound) {
  const NoiseCurve noise = {{100, 200, 300}, {1, 5, 6}};
  CFunction function;
  EXPECT_EQ(noise.MakeFunction(CFunction::FM_AKIMA, 2.0, function), 1);
  // The level at 100 is 1, so the minimum of 2 shows through.
  EXPECT_EQ(function(100, 1), 2);
  EXPECT_DOUBLE_EQ(function(200, 1), 5);
  // Far beyond the last node at 300 the function keeps the last level instead of following the
  // slope.
  EXPECT_DOUBLE_EQ(function(999, 1), 6);
}

}  // namespace
}  // namespace ZELM::QTX
