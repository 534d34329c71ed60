/*
 * Runs both methods of CBrentSolver on functions with known solutions and on ones without any. Two
 * helpers wrap a callable in a functor that counts its calls, check the error code and return the
 * solution with the count. The counts show how fast a search ends, or that it ends at all.
 */
#include "qtx/numerics/fits/BrentSolver.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

struct Solution {
  // No test expects -1 as a solution.
  double x = -1.0;
  int calls = 0;
};

template <class Function>
Solution FindRoot(double a, double b, double tolerance, Function function) {
  Solution solution;
  int error = 0;
  // The functor calls its function as const; the count can still grow because the lambda holds the
  // solution by reference.
  CBrentSolver().FindRoot(a, b, FunctorOf([&](double x) {
                            ++solution.calls;
                            return function(x);
                          }),
                          tolerance, solution.x, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return solution;
}

template <class Function>
Solution Minimize(double a, double b, double tolerance, Function function) {
  Solution solution;
  int error = 0;
  CBrentSolver().Minimize(a, b, FunctorOf([&](double x) {
                            ++solution.calls;
                            return function(x);
                          }),
                          tolerance, solution.x, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  return solution;
}

TEST(BrentSolver, FindsZerosWithinTheTolerance) {
  const auto cosine = [](double x) { return std::cos(x); };
  const auto cubic = [](double x) { return x * x * x - 2.0 * x - 5.0; };
  // Jumps over zero. All values have the same magnitude, so the solver never interpolates and only
  // halves the interval.
  const auto step = [](double x) { return x < 0.3 ? -1.0 : 1.0; };
  // Within 0.01 of the zero its values are below 1e-18, so a small value says little about the
  // distance in x.
  const auto flat = [](double x) { return std::pow(x - 1.0, 9); };
  for (const double tolerance : {1e-2, 1e-6, 1e-12}) {
    EXPECT_NEAR(FindRoot(0.0, 3.0, tolerance, cosine).x, std::numbers::pi / 2.0, tolerance);
    EXPECT_NEAR(FindRoot(3.0, 2.0, tolerance, cubic).x, 2.0945514815423265, tolerance);
    EXPECT_NEAR(FindRoot(-1.0, 1.0, tolerance, step).x, 0.3, tolerance);
    EXPECT_NEAR(FindRoot(0.0, 5.0, tolerance, flat).x, 1.0, tolerance);
  }
  // Halving alone would take 42 steps from a width of 3 to 1e-12. The two calls at the ends are
  // included.
  EXPECT_LT(FindRoot(0.0, 3.0, 1e-12, cosine).calls, 12);
}

TEST(BrentSolver, FindsMinimaWithinTheTolerance) {
  const auto parabola = [](double x) { return (x - 0.7) * (x - 0.7); };
  const auto edge = [](double x) { return x; };
  const auto kink = [](double x) { return std::abs(x + 2.0); };
  for (const double tolerance : {1e-2, 1e-6}) {
    EXPECT_NEAR(Minimize(-3.0, 4.0, tolerance, parabola).x, 0.7, tolerance);
    EXPECT_NEAR(Minimize(-3.0, 4.0, tolerance, kink).x, -2.0, tolerance);
    EXPECT_NEAR(Minimize(-3.0, 4.0, tolerance, edge).x, -3.0, tolerance);
    // Equal to the last bit, because Minimize() puts the ends in order before it starts.
    EXPECT_EQ(Minimize(4.0, -3.0, tolerance, kink).x, Minimize(-3.0, 4.0, tolerance, kink).x);
  }
}

TEST(BrentSolver, EndsAtOnceOnAnEnd) {
  const auto shifted = [](double x) { return x - 1.0; };
  EXPECT_EQ(Minimize(2.0, 2.0, 1e-6, shifted).x, 2.0);
  EXPECT_EQ(Minimize(2.0, 2.0, 1e-6, shifted).calls, 0);
  // An interval of no width ends the search at its point, though the function is 1 there.
  EXPECT_EQ(FindRoot(2.0, 2.0, 1e-6, shifted).x, 2.0);
  EXPECT_EQ(FindRoot(0.0, 1.0, 1e-6, shifted).x, 1.0);
  EXPECT_EQ(FindRoot(1.0, 3.0, 1e-6, shifted).x, 1.0);
  // The zero is at the first end, so the solver swaps its two points and stops after evaluating
  // just these.
  EXPECT_EQ(FindRoot(1.0, 3.0, 1e-6, shifted).calls, 2);
}

TEST(BrentSolver, EndsWhereTheToleranceIsFinerThanTheNumbers) {
  const auto far = [](double x) { return x * x - 2e10 + 0.123; };
  const double root = std::sqrt(2e10 - 0.123);
  // Doubles near this root, about 141421, are some 3e-11 apart. That spacing replaces the
  // tolerance; steps of 1e-12 would not move x.
  EXPECT_DOUBLE_EQ(FindRoot(0.0, 1e6, 1e-12, far).x, root);
  EXPECT_DOUBLE_EQ(FindRoot(0.0, 1e6, 0.0, far).x, root);
  EXPECT_NEAR(Minimize(0.0, 1e6, 0.0, [&](double x) { return std::abs(far(x)); }).x, root, 1e-9);
  // Near 0 the spacing shrinks along with x, so a tolerance of 0 lets the search go on to tiny
  // numbers.
  EXPECT_NEAR(Minimize(-1.0, 3.0, 0.0, [](double x) { return x * x; }).x, 0.0, 1e-100);
  EXPECT_NEAR(FindRoot(-1.0, 3.0, 0.0, [](double x) { return std::sinh(x); }).x, 0.0, 1e-300);
}

TEST(BrentSolver, EndsOnFunctionsWithoutASolution) {
  for (const double value : {1.0, kNaN, kInfinity, -kInfinity}) {
    const auto constant = [=](double) { return value; };
    // The limit is generous: it only tells a search that ends from one that does not.
    EXPECT_LT(FindRoot(0.0, 1.0, 1e-6, constant).calls, 1000);
    EXPECT_LT(Minimize(0.0, 1.0, 1e-6, constant).calls, 1000);
  }
  for (const double end : {kNaN, kInfinity, -kInfinity}) {
    const auto identity = [](double x) { return x; };
    EXPECT_TRUE(std::isnan(FindRoot(end, 1.0, 1e-6, identity).x));
    // The difference of two equal infinities is NaN, so checking the width alone also rejects this
    // interval.
    EXPECT_TRUE(std::isnan(FindRoot(end, end, 1e-6, identity).x));
    EXPECT_TRUE(std::isnan(Minimize(0.0, end, 1e-6, identity).x));
    EXPECT_EQ(Minimize(end, end, 1e-6, identity).calls, 0);
  }
}

TEST(BrentSolver, MinimizesAmongTheLargestNumbers) {
  double x;
  int error;
  const FunctorOf distance([](double at) { return std::abs(at - 1.5e308); });
  // The sum of these ends exceeds the largest double. With (a + b) / 2 the middle would be
  // infinite and the search would never stop; std::midpoint avoids that. Products in the parabolic
  // step overflow too, its comparisons then fail, and golden sections do the work.
  CBrentSolver().Minimize(1e308, 1.7e308, distance, 1e300, x, error);
  EXPECT_NEAR(x, 1.5e308, 1e301);
}

}  // namespace
}  // namespace ZELM::QTX
