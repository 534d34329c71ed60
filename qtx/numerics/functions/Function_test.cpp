/*
 * Tests CFunction through its public interface, mode by mode, against values worked out by hand.
 * Most tests build a function with Make, which also checks the error, and pass it to
 * ExpectSamples, which compares single calls with calls for many positions. Others cover copying,
 * failed building, unusual input and the inverse search.
 */
#include "qtx/numerics/functions/Function.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <stdexcept>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/functions/Akima.h"
#include "qtx/numerics/functions/Spline.h"

namespace ZELM::QTX {
namespace {

using ::testing::DoubleNear;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::Pointwise;
using Vector = std::vector<double>;
using Mode = CFunction::E_FunctionMode;

// The mode is an int so that tests can pass numbers outside the enumeration. This is well defined,
// as the enumeration has int as its fixed underlying type.
CFunction Make(int mode, const Vector& x, const Vector& y, const std::vector<int>& flags = {}) {
  int error = 0;
  CFunction function(static_cast<Mode>(mode), x, y, flags, error);
  EXPECT_EQ(error, 1);
  EXPECT_EQ(function.Get_Error(), 1);
  return function;
}

// Appends b to a. The curve modes expect node values and then slopes or second derivatives in one
// vector, which tests can so write as y + slopes.
Vector operator+(Vector a, const Vector& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

struct Sample {
  double x, value, slope;
};

// Checks values and slopes, one by one and all at once.
void ExpectSamples(const CFunction& function, const std::vector<Sample>& samples) {
  Vector x, values, slopes, expectedValues, expectedSlopes;
  for (const Sample& s : samples) {
    x.push_back(s.x);
    expectedValues.push_back(s.value);
    expectedSlopes.push_back(s.slope);
  }
  function(x, values);
  function.Derivative(x, slopes);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-12), expectedValues));
  EXPECT_THAT(slopes, Pointwise(DoubleNear(1e-8), expectedSlopes));
  for (std::size_t i = 0; i < x.size(); ++i) {
    // The comparison is exact: a single call and a call for many positions must agree to the last
    // bit, whatever position was evaluated before.
    EXPECT_EQ(function(x[i], 1), values[i]) << x[i];
    EXPECT_EQ(function.Derivative(x[i], 1), slopes[i]) << x[i];
  }
}

TEST(Function, IsLinearBetweenNodes) {
  // The positions jump back and forth, so a search that only moves forward would fail. At a node
  // the slope is that of the piece on its right: 10 at 1, -10 at 2 and 0 at 4.
  const std::vector<Sample> samples = {{3, 10, -10}, {1.5, 15, 10}, {5, 0, 0}, {0.5, 10, 0},
                                       {1, 10, 10},  {2, 20, -10},  {4, 0, 0}};
  // 0, -3 and 12 are no modes and must behave as 2. The second function has the same nodes out of
  // order.
  for (const int mode : {2, 0, -3, 12}) {
    ExpectSamples(Make(mode, {1, 2, 4}, {10, 20, 0}), samples);
    ExpectSamples(Make(mode, {4, 1, 2}, {0, 10, 20}), samples);
  }
}

TEST(Function, StepsAtNodes) {
  // The distance between the two far nodes below is 2^1024, which overflows to infinity; the
  // constant must come out all the same.
  ExpectSamples(
      Make(CFunction::FM_CONSTANT, {1, 2, 4}, {10, 20, 0}),
      {{0.5, 10, 0}, {1, 10, 0}, {1.5, 10, 0}, {3, 20, 0}, {2, 20, 0}, {4, 0, 0}, {9, 0, 0}});
  // A constant over the whole axis.
  ExpectSamples(Make(CFunction::FM_CONSTANT, {-0x1p1023, 0x1p1023}, {5}),
                {{-1e308, 5, 0}, {0, 5, 0}, {1234.5, 5, 0}, {1e308, 5, 0}});
}

TEST(Function, CubicSplineContinuesItsEndPieces) {
  const Vector x = {0, 1, 2}, y = {0, 1, 0};
  Vector y2;
  // The second derivatives are 0, -3, 0. At 0.5 the chord gives 0.5 and the bend adds 3 * 0.375 /
  // 6 = 0.1875. At 3 the piece on [1, 2] goes on to -1.
  CSpline().xy_spline(x, y, CSpline::kNaturalEnd, CSpline::kNaturalEnd, y2);
  ExpectSamples(Make(CFunction::FM_CUBICSPLINE, x, y + y2),
                {{0, 0, 1.5}, {0.5, 0.6875, 1.125}, {1, 1, 0}, {2, 0, -1.5}, {3, -1, 0}});
}

TEST(Function, AkimaHoldsEndValuesAndFloor) {
  // The curve is t - t^2 on [0, 1] and its mirror image on [1, 2].
  const Vector x = {0, 1, 2}, y = {0, 0, 0}, slopes = {1, -1, 1};
  ExpectSamples(Make(CFunction::FM_AKIMA, x, y + slopes),
                {{-1, 0, 0}, {0.25, 0.1875, 0.5}, {1.25, -0.1875, -0.5}, {3, 0, 0}});
  // At 1.25 the curve would be -0.1875, but both nodes around it are 0, so it is held there and
  // its slope vanishes.
  ExpectSamples(Make(CFunction::FM_AKIMA_POSCONSTRAINED, x, y + slopes),
                {{-1, 0, 0}, {0.25, 0.1875, 0.5}, {1.25, 0, 0}, {3, 0, 0}});
  // The extra last value is a floor of 0.125. It lifts even the nodes and the ends, while 0.1875
  // at 0.25 lies above it and stays.
  for (const int mode : {CFunction::FM_AKIMA, CFunction::FM_AKIMA_POSCONSTRAINED}) {
    ExpectSamples(Make(mode, x, y + slopes + Vector{0.125}),
                  {{-1, 0.125, 0}, {0.25, 0.1875, 0.5}, {1.25, 0.125, 0}, {3, 0.125, 0}});
  }
}

TEST(Function, SlopeAtANodeIsTheMeanOfBothSides) {
  // The Akima curve falls from 0 and comes back; where it may not fall it is held at 0.
  const Vector x = {0, 1, 2}, dip = {0, 0, 0, -4, 4, 0};
  // At 0 the slope is 0 on the left and -4 on the right, which makes -2. Under the constraint the
  // piece on [0, 1] is flat, so at 1 the sides 0 and 4 make 2.
  ExpectSamples(Make(CFunction::FM_AKIMA, x, dip), {{0, 0, -2}, {0.5, -1, 0}, {1, 0, 4}});
  ExpectSamples(Make(CFunction::FM_AKIMA_POSCONSTRAINED, x, dip),
                {{0, 0, 0}, {0.5, 0, 0}, {1, 0, 2}});
  ExpectSamples(Make(CFunction::FM_FIXED_LINEAR, x, {0, 10, 0}),
                {{0.5, 5, 10}, {1, 10, 0}, {1.5, 5, -10}});
}

// Flight times in seconds, and digitizer points by the billion.
TEST(Function, SlopesOfCurvesDoNotDependOnTheUnit) {
  // The nodes lie on the square of x / unit, so the slope at 1.2 units, times the unit, is 2.4 for
  // the curves and 4 - 1 = 3 for the line. A difference step of fixed length would leave the
  // interval at 1e-9 and drown in rounding at 1e10.
  for (const double unit : {1e-9, 1.0, 1e10}) {
    const Vector x = {0, unit, 2 * unit, 3 * unit}, y = {0, 1, 4, 9};
    const Vector slopes = {0, 2 / unit, 4 / unit, 6 / unit}, bends(4, 2 / unit / unit);
    EXPECT_NEAR(Make(CFunction::FM_CUBICSPLINE, x, y + bends).Derivative(1.2 * unit) * unit, 2.4,
                1e-12);
    EXPECT_NEAR(Make(CFunction::FM_AKIMA, x, y + slopes).Derivative(1.2 * unit) * unit, 2.4, 1e-12);
    EXPECT_NEAR(Make(CFunction::FM_FIXED_LINEAR, x, y).Derivative(1.2 * unit) * unit, 3, 1e-12);
  }
}

TEST(Function, PolynomialsContinueAsTheirModeSays) {
  ExpectSamples(Make(CFunction::FM_POLYNOM, {0, 1}, {1, 2, 3}), {{2, 17, 14}, {-100, 29801, -598}});
  // A constant must not be multiplied by x on the way, since 0 times infinity is NaN.
  EXPECT_EQ(Make(CFunction::FM_POLYNOM, {}, {5})(std::numeric_limits<double>::infinity(), 1), 5);
  ExpectSamples(Make(CFunction::FM_POLYNOM, {}, {1, 2, 3}), {{2, 17, 14}});
  ExpectSamples(Make(CFunction::FM_POLYNOM, {0, 1}, {}), {{2, 0, 0}});

  // The end 20 still belongs to the polynomial and gives 40, while a position barely beyond it
  // gives itself.
  ExpectSamples(Make(CFunction::FM_POLYNOM_COPYEXT, {10, 20}, {0, 2}),
                {{15, 30, 2}, {20, 40, 2}, {20 + 2e-10, 20 + 2e-10, 1}, {5, 5, 1}});
  // One number makes no range, so the polynomial holds everywhere.
  ExpectSamples(Make(CFunction::FM_POLYNOM_COPYEXT, {10}, {0, 2}), {{5, 10, 2}, {1e9, 2e9, 2}});

  // The shift is 1 at both ends. At a distance of 10 it has faded to exp(-0.01 * 100), which is e,
  // and its slope there is 2 * 0.01 * 10 * e in size. At a distance of 100 nothing of it is left
  // in a double.
  const double e = std::exp(-1.0);
  ExpectSamples(Make(CFunction::FM_POLYNOM_KWBEXT, {100, 200, 0.01}, {1, 1}),
                {{150, 151, 1},
                 {200, 201, 1},
                 {210, 210 + e, 1 - 0.2 * e},
                 {90, 90 + e, 1 + 0.2 * e},
                 {300, 300, 1}});
}

TEST(Function, RealPowersContinueAlongTheirTangents) {
  // Below 1 the square root goes on as 1 + 0.5 (x - 1), which is 0.75 at 0.5; above 100 as 10 +
  // 0.05 (x - 100), which is 25 at 400.
  const auto mode = CFunction::FM_REALPOLYNOM_DERIVEXT;
  // The square root with its tangents.
  ExpectSamples(Make(mode, {1, 100}, {0, 1}, {0, 1, 1, 2}),
                {{25, 5, 0.1}, {0.5, 0.75, 0.5}, {400, 25, 0.05}});
  // x^(1/3 * 1/2) (1 + x^(1/3)): the slope is that of the function.
  ExpectSamples(Make(mode, {1, 100}, {1, 1}, {1, 2, 1, 3}),
                {{64, 2 * 5, 10.0 / 384 + 1.0 / 24}, {0, 2 - 2.0 / 3, 2.0 / 3}});
  // Without flags an ordinary polynomial. Ranges are put in order and cut at 0.
  ExpectSamples(Make(mode, {3, -5}, {1, 2, 1}), {{-1, -1, 2}, {0, 1, 2}, {2, 9, 6}, {4, 24, 8}});
  // Three numbers are not taken as a range. The values are those of the range from 0 to 1: at 3
  // the tangent at 1 gives 1 + 2 * 2 = 5.
  ExpectSamples(Make(mode, {0, 3, 9}, {0, 0, 1}), {{0.5, 0.25, 1}, {3, 5, 2}});
}

TEST(Function, WithoutContentIsZero) {
  const CFunction empty;
  ExpectSamples(empty, {{1, 0, 0}, {2, 0, 0}});
  // The old content and the greater length must both disappear.
  Vector x = {9, 9, 9}, deviation;
  std::vector<int> status;
  empty.Inverse({5, 6}, x, 0, 1, status, deviation);
  EXPECT_THAT(x, ElementsAre(0, 0));
  EXPECT_THAT(status, ElementsAre(0, 0));
  EXPECT_THAT(deviation, ElementsAre(0, 0));
  empty.GetXValues(x);
  EXPECT_THAT(x, ElementsAre());

  CFunction function = Make(2, {1, 2}, {5, 5});
  function = empty;
  EXPECT_EQ(function(1, 1), 0);
}

TEST(Function, CopiesAndKeepsItsContent) {
  CFunction function = Make(2, {1, 2}, {5, 6});
  const CFunction copy = function;
  const CFunction& self = function;
  // A self-assignment, which must not lose the content.
  function = self;
  EXPECT_EQ(function(1.5, 1), 5.5);
  int error = 0;
  function.Init(CFunction::FM_POLYNOM, {}, {3}, error);
  EXPECT_EQ(function(1.5, 1), 3);
  EXPECT_EQ(copy(1.5, 1), 5.5);

  // A failure to build leaves the function as it was.
  EXPECT_THROW(function.Init(CFunction::FM_LINEAR, {1, 2}, {3}, error), std::invalid_argument);
  EXPECT_EQ(error, CQTXError::CFUNCTION_EXCEPTION);
  EXPECT_EQ(function.Get_Error(), CQTXError::CFUNCTION_EXCEPTION);
  EXPECT_EQ(function(1.5, 1), 3);
}

TEST(Function, LinesReplaceLinesWholeOrNotAtAll) {
  CFunction function = Make(CFunction::FM_LINEAR, {0, 1, 2, 3, 4}, {5, 5, 5, 5, 7});
  const CFunction copy = function;
  // The position lies in the fourth interval. A place remembered from this call would be out of
  // range for the two nodes that come next.
  EXPECT_EQ(function(3.5), 6.0);
  int error = 0;
  function.Init(CFunction::FM_LINEAR, {4, 0}, {8, 0}, error);
  EXPECT_EQ(error, 1);
  EXPECT_EQ(function(3.5), 7.0);
  EXPECT_EQ(copy(3.5), 6.0);

  EXPECT_THROW(function.Init(CFunction::FM_LINEAR, {0, 1, 2}, {1}, error), std::invalid_argument);
  EXPECT_EQ(function(3.5), 7.0);
}

TEST(Function, EveryModeSurvivesEmptyShortAndUnusualInput) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const double infinity = std::numeric_limits<double>::infinity();
  const std::vector<std::pair<Vector, Vector>> inputs = {
      {{}, {}},
      {{}, {5}},
      {{3}, {5}},
      {{3}, {5, 0}},
      {{3, 3}, {5, 5, 0, 0}},
      {{nan, 1, infinity}, {nan, 1, 2, 0, 0, infinity}},
      {{1, 2, 3}, {5}}};
  // Each mode, and 12 as an unknown one, may either work or throw std::invalid_argument; another
  // exception fails the test. The error must fit the outcome.
  for (int mode = 1; mode <= 12; ++mode) {
    for (const auto& [x, y] : inputs) {
      int error = 0;
      try {
        const CFunction function(static_cast<Mode>(mode), x, y, error);
        Vector values, solutions, deviation, nodes;
        std::vector<int> status;
        function({nan, -infinity, 0, 3, 4, infinity}, values);
        function.Inverse({nan, 0, 5, infinity}, solutions, -infinity, nan, status, deviation);
        function.Inverse({nan, 0, 5, infinity}, solutions, -10, 10, status, deviation);
        function.Inverse({}, solutions, -10, 10, status, deviation);
        function.GetXValues(nodes);
        EXPECT_EQ(error, 1);
      } catch (const std::invalid_argument&) {
        EXPECT_EQ(error, CQTXError::CFUNCTION_EXCEPTION);
      }
    }
  }
  EXPECT_EQ(Make(2, {3}, {5})(7, 1), 5);
  EXPECT_EQ(Make(2, {3, 4}, {5, 6})(nan, 1), 0);
}

TEST(Function, GivesBackItsAbscissae) {
  Vector x;
  Make(2, {1, 2, 4}, {1, 2, 3}).GetXValues(x);
  EXPECT_THAT(x, ElementsAre(1, 2, 4));
  Make(CFunction::FM_POLYNOM, {1, 2, 4}, {1}).GetXValues(x);
  EXPECT_THAT(x, ElementsAre(1, 4));
  // Four nodes have three intervals, and the Haar grid needs four. The added node is 3 mirrored at
  // 5, which is 7.
  Make(CFunction::FM_FIXED_HAAR, {1, 2, 3, 5}, {1, 2, 3, 4}).GetXValues(x);
  EXPECT_THAT(x, ElementsAre(1, 2, 3, 5, 7));
}

TEST(FunctionInverse, FindsWhereTheFunctionTakesAValue) {
  int status = 0;
  double deviation = 0;
  const CFunction cube = Make(CFunction::FM_POLYNOM, {}, {0, 0, 0, 1});
  EXPECT_NEAR(cube.Inverse(1000, 1, 50, status, deviation), 10, 1e-12);
  EXPECT_EQ(status, 1);
  EXPECT_LE(std::abs(deviation), 1e-10);
  // A flat start sends the search to bisection.
  EXPECT_NEAR(cube.Inverse(8, 0, -5, 30, status, deviation), 2, 1e-12);
  EXPECT_EQ(status, 1);

  // Both ends on the same side: nothing is searched.
  EXPECT_EQ(cube.Inverse(1000, 3, 1, 5, status, deviation), 3);
  EXPECT_EQ(status, 0);
  // The deviation is taken at the start that comes back: 3 cubed is 27.
  EXPECT_EQ(deviation, 27 - 1000);

  // A step has no such x; the search ends at the jump.
  const CFunction step = Make(CFunction::FM_CONSTANT, {0, 1, 2}, {0, 10, 10});
  // The function takes only the values 0 and 10, so the search can do no more than close in on the
  // jump, here to within 1e-15.
  EXPECT_NEAR(step.Inverse(5, 0, 2, status, deviation), 1, 1e-15);
  EXPECT_EQ(status, 0);

  // On a grid the tolerance is relative to the value, so that 0 is met only exactly.
  const CFunction grid = Make(CFunction::FM_FIXED_LINEAR, {0, 1, 2}, {-3, 1, 2});
  EXPECT_NEAR(grid.Inverse(1.5, 0, 2, status, deviation), 1.5, 1e-9);
  EXPECT_EQ(status, 1);
  EXPECT_NEAR(grid.Inverse(0, 0, 2, status, deviation), 0.75, 1e-15);
  // Rounding decides whether the line is exactly 0 at the position found, so both outcomes are
  // allowed.
  EXPECT_TRUE(status == 0 || deviation == 0);
}

TEST(FunctionInverse, FindsManyValuesInEveryMode) {
  const Vector expected = {10, 11, 14, 19.5, 12};
  const std::vector<CFunction> functions = {
      Make(CFunction::FM_LINEAR, {10, 15, 20}, {100, 225, 400}),
      Make(CFunction::FM_POLYNOM, {}, {0, 0, 1}),
      Make(CFunction::FM_POLYNOM_KWBEXT, {5, 30, 1}, {0, 0, 1}),
      Make(CFunction::FM_REALPOLYNOM_DERIVEXT, {5, 30}, {0, 0, 0, 1}, {0, 1, 1, 2})};
  for (const CFunction& function : functions) {
    Vector y, x, deviation;
    std::vector<int> status;
    function(expected, y);
    // No function here falls so low within [10, 20], so this search fails. It starts at the
    // solution 12 before it, and its deviation is therefore f(12) + 1e6.
    y.push_back(-1e6);
    function.Inverse(y, x, 10, 20, status, deviation);
    EXPECT_THAT(status, ElementsAre(1, 1, 1, 1, 1, 0));
    // A value out of reach repeats the solution before it.
    EXPECT_THAT(x, Pointwise(DoubleNear(1e-8), expected + Vector{12}));
    EXPECT_NEAR(deviation[5], y[4] + 1e6, 1e-6);
  }
}

TEST(FunctionInverse, MeetsTheEndsOfTheRangeOfACorrection) {
  const CFunction correction = Make(CFunction::FM_POLYNOM_COPYEXT, {10, 20}, {0, 2});
  Vector x, deviation;
  std::vector<int> status;
  // 40 and 20 are reached only at the very ends of the range. Just above 20 the function falls
  // back from 40 to x itself, so the search has to meet the ends exactly.
  correction.Inverse({30, 40, 20}, x, 10, 20, status, deviation);
  EXPECT_THAT(x, ElementsAre(15, 20, 10));
  EXPECT_THAT(status, Each(1));
}

TEST(Function, StaysWithinItsMemory) {
  for (int mode = CFunction::FM_CONSTANT; mode <= CFunction::FM_AKIMA_POSCONSTRAINED; ++mode) {
    if (mode == CFunction::FM_POLYNOM_KWBEXT) continue;
    int error;
    const CFunction function(CFunction::E_FunctionMode(mode), {std::nan("")}, {1.0, 0.0}, error);
    // The results of these two calls are not compared; with a single NaN node they only have to
    // return.
    function(1.0);
    function.Derivative(1.0);
    std::vector<double> x(3), y(2);
    EXPECT_THROW(function(std::span(x), std::span(y)), std::invalid_argument);
  }
}

}  // namespace
}  // namespace ZELM::QTX
