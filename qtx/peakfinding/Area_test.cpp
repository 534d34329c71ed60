/*
 * Checks the areas that CArea computes from a curve between two indices, counted in data points or
 * in masses, after it has subtracted a baseline. The expected numbers come from a Gaussian of
 * known area or from sums short enough to do by hand. Each call hands its result back through the
 * area argument and its outcome through the error argument, where 1 means success. The later tests
 * cover strategies that ignore the limits, and calls that must refuse without touching the area.
 */
#include "qtx/peakfinding/Area.h"

#include <gtest/gtest.h>

#include <limits>
#include <utility>

#include "qtx/foundation/QTXError.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

// Put into the area before calls that must fail. A call that wrote 0 or a partial sum before
// giving up would replace it and be noticed.
constexpr double kUntouched = -77.0;
constexpr CArea::ENUM_STRATEGY kAllStrategies[] = {CArea::CUBICS, CArea::TRAPEZOIDS, CArea::SPLINE,
                                                   CArea::POINT_CELLS};

TEST(Area, IntegratesAGaussianAboveItsBaseline) {
  const Gaussian peak{50.3, 4.0, 250.0};
  const double spacing = 0.01;
  Values x, y;
  for (int i = 0; i <= 100; ++i) {
    x.push_back(500.0 + spacing * i);
    // The baseline is a straight line from 10 at index 0 to 60 at index 100. The peak has died
    // away at the limits 20 and 80, so levels read at or outside them lie on that line.
    y.push_back(10.0 + 0.5 * i + peak.At(i));
  }
  const double expected = peak.Area();
  int error;
  for (const auto strategy : {CArea::CUBICS, CArea::TRAPEZOIDS, CArea::NO_AREAS}) {
    for (const auto rule : {CArea::LEVELS_AT_LIMITS, CArea::LEVELS_OUTSIDE_LIMITS}) {
      double area = 0.0;
      CArea(strategy).IntegrateOverIndex(area, &y, 20, 80, rule, error);
      EXPECT_EQ(error, 1);
      EXPECT_NEAR(area, expected, 1e-5 * expected);
    }
  }
  double area = 0.0;
  CArea().IntegrateOverMass(area, &x, &y, 20, 80, CArea::LEVELS_AT_LIMITS, error);
  // Neighbouring points are 0.01 mass units apart, so the area over the mass is 0.01 times the
  // area over the index.
  EXPECT_NEAR(area, spacing * expected, 1e-5 * spacing * expected);
  // The same baseline, now given as levels 10 and 60 at positions 0 and 100. Their mean of 35 is
  // also the mean of the true baseline between 20 and 80, because both ranges are centred on 50.
  CArea().IntegrateOverMass(area, &x, &y, 20, 80, 0.0, 100.0, 10.0, 60.0, error);
  EXPECT_NEAR(area, spacing * expected, 1e-5 * spacing * expected);
}

TEST(Area, SubtractsTheBaselineOfTheRule) {
  // Going outwards, the levels 4 and 6 are followed by others that agree with them, then by 50.
  const Values y = {50.0, 4.5, 4.5, 4.0, 90.0, 6.0, 5.5, 5.5, 50.0};
  // Trapezoids over 4, 90, 6: (4 + 90) / 2 + (90 + 6) / 2 = 95. The two end points count half, the
  // inner one fully.
  const double whole = 2.0 + 90.0 + 3.0;
  struct Case {
    int rule;
    double baseline;
  };
  // Each baseline is the mean of its two levels times the two index steps, which is simply their
  // sum. Rule 2 averages three points on each side: (4.5 + 4.5 + 4) / 3 and (6 + 5.5 + 5.5) / 3.
  // The value 50 further out must not enter. Rule 9 subtracts nothing, just as rule 0 does.
  const Case cases[] = {{0, 0.0}, {1, 4.0 + 6.0}, {2, 13.0 / 3.0 + 17.0 / 3.0}, {9, 0.0}};
  for (const Case& c : cases) {
    double area;
    int error;
    CArea(CArea::TRAPEZOIDS)
        .IntegrateOverIndex(area, &y, 3, 5, CArea::ENUM_LEVELBASELINE(c.rule), error);
    EXPECT_EQ(error, 1);
    EXPECT_NEAR(area, whole - c.baseline, 1e-12) << c.rule;
  }
  // There is nothing outside the first and the last point.
  double area;
  int error;
  CArea(CArea::TRAPEZOIDS).IntegrateOverIndex(area, &y, 0, 8, CArea::LEVELS_OUTSIDE_LIMITS, error);
  // All points add up to 220, and half of each end takes off 50, leaving 170. Both levels are the
  // end values of 50, over 8 steps. The result is negative and is not cut off at 0.
  EXPECT_NEAR(area, 170.0 - 8 * 50.0, 1e-12);
}

TEST(Area, SubtractsTheLineHalfWayBetweenGivenLevels) {
  // With a curve of zeros, the result is the subtracted baseline alone, with its sign reversed.
  const Values y(8, 0.0);
  // Points 2 and 3 share the mass 3. Their positions differ over the index but coincide over the
  // mass.
  const Values x = {0.0, 2.0, 3.0, 3.0, 5.0, 6.0, 7.0, 8.0};
  struct Case {
    int start, end;
    double levelPosStart, levelPosEnd;
    double overIndex, overMass;
  };
  // The levels are 2 and 6.
  const Case cases[] = {
      {0, 4, 0.0, 4.0, 16.0, 20.0}, {1, 2, 0.0, 4.0, 4.0, 4.0},
      {0, 4, 1.5, 2.49, 8.0, 10.0},  // one data point
      {0, 4, 2.0, 3.0, 16.0, 10.0},  // two points with one mass
      {0, 4, -0.7, 0.2, 8.0, 10.0}, {4, 0, 0.0, 4.0, -16.0, -20.0},
      {3, 3, 0.0, 4.0, 0.0, 0.0},
  };
  for (const Case& c : cases) {
    double overIndex, overMass;
    int error;
    CArea(CArea::TRAPEZOIDS)
        .IntegrateOverIndex(overIndex, &y, c.start, c.end, c.levelPosStart, c.levelPosEnd, 2.0, 6.0,
                            error);
    EXPECT_EQ(error, 1);
    EXPECT_EQ(overIndex, -c.overIndex);
    CArea().IntegrateOverMass(overMass, &x, &y, c.start, c.end, c.levelPosStart, c.levelPosEnd, 2.0,
                              6.0, error);
    EXPECT_EQ(overMass, -c.overMass);
  }
}

TEST(Area, SomeStrategiesIntegrateAllPoints) {
  struct Case {
    CArea::ENUM_STRATEGY strategy;
    Values x, y;
    double area;
  };
  // A single point counts with its height, and no points give 0 without an error. In POINT_CELLS
  // an inner point is as wide as half the distance between its neighbours, and an end point as
  // wide as its only gap: for masses 0, 1, 3 the widths are 1, 1.5 and 2.
  const Case cases[] = {
      {CArea::SPLINE, {}, {}, 0.0},
      {CArea::SPLINE, {5.0}, {3.0}, 3.0},
      {CArea::SPLINE, {0.0, 1.0}, {3.0, 3.0}, 1.1 * 3.0},
      {CArea::SPLINE, {0.0, 1.0, 3.0}, {-1.0, -1.0, -1.0}, 0.0},
      {CArea::POINT_CELLS, {}, {}, 0.0},
      {CArea::POINT_CELLS, {5.0}, {3.0}, 3.0},
      {CArea::POINT_CELLS, {0.0, 2.0}, {3.0, 4.0}, 14.0},
      {CArea::POINT_CELLS, {0.0, 1.0, 3.0}, {1.0, 2.0, 4.0}, 1.0 + 2.0 * 1.5 + 4.0 * 2.0},
  };
  for (const Case& c : cases) {
    double area;
    int error;
    // The limits 7 and -3 would be out of range for these arrays. Success shows that both
    // strategies ignore them.
    CArea(c.strategy).IntegrateOverMass(area, &c.x, &c.y, 7, -3, CArea::LEVELS_AT_LIMITS, error);
    EXPECT_EQ(error, 1);
    EXPECT_NEAR(area, c.area, 1e-12);
  }
}

TEST(Area, LeavesTheAreaAloneWhereItRefuses) {
  const Values x = {0.0, 1.0, 2.0, 3.0}, y = {1.0, 2.0, 3.0, 1.0}, shorter = {1.0, 2.0};
  const double nan = std::numeric_limits<double>::quiet_NaN();
  double area = kUntouched;
  int error;
  // The area is never reset between calls, so each check also covers the calls before it.
  const auto expectError = [&](int expected) {
    EXPECT_EQ(error, expected);
    EXPECT_EQ(area, kUntouched);
  };
  // One index before the first point, one past the last, and an empty range that starts past the
  // end. Trapezoids report the same limits with a different code than the default strategy does.
  for (const auto& [start, end] : {std::pair{-1, 2}, {0, 4}, {4, 4}}) {
    CArea().IntegrateOverMass(area, &x, &y, start, end, CArea::LEVELS_AT_LIMITS, error);
    expectError(CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
    CArea().IntegrateOverIndex(area, &y, start, end, CArea::LEVELS_OUTSIDE_LIMITS, error);
    expectError(CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
    CArea(CArea::TRAPEZOIDS).IntegrateOverIndex(area, &y, start, end, CArea::NO_LEVELS, error);
    expectError(CQTXError::CINTEGRATION_ARRAYSIZE);
  }
  // Valid positions end at 3. The value 1e300 fits no int, and NaN fails every ordered comparison,
  // so a range check has to reject both before any conversion.
  for (const double position : {4.0, 1e300, nan}) {
    CArea().IntegrateOverIndex(area, &y, 0, 3, 0.0, position, 1.0, 1.0, error);
    expectError(CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE);
  }
  for (const auto strategy : kAllStrategies) {
    const CArea integrator(strategy);
    integrator.IntegrateOverMass(area, &x, &shorter, 0, 1, CArea::NO_LEVELS, error);
    // Trapezoids have no integration over the mass, and say so before the lengths are compared. A
    // null array is reported earlier still, as the next call shows.
    expectError(strategy == CArea::TRAPEZOIDS ? CQTXError::AREA_NOIMPLEMENTATION
                                              : CQTXError::CINTEGRATION_ARRAYSIZE);
    integrator.IntegrateOverMass(area, nullptr, &y, 0, 1, CArea::NO_LEVELS, error);
    expectError(CQTXError::CINTEGRATION_ARRAYSIZE);
    integrator.IntegrateOverIndex(area, nullptr, 0, 1, 0.0, 1.0, 0.0, 0.0, error);
    expectError(CQTXError::CINTEGRATION_ARRAYSIZE);

    // Of the four strategies these two integrate over the index. Levels at given positions over
    // the mass are left to CUBICS alone.
    const bool overIndex = strategy == CArea::CUBICS || strategy == CArea::TRAPEZOIDS;
    if (strategy != CArea::CUBICS) {
      integrator.IntegrateOverMass(area, &x, &y, 0, 1, 0.0, 1.0, 0.0, 0.0, error);
      expectError(CQTXError::AREA_NOIMPLEMENTATION);
    }
    if (strategy == CArea::TRAPEZOIDS) {
      integrator.IntegrateOverMass(area, &x, &y, 0, 1, CArea::NO_LEVELS, error);
      expectError(CQTXError::AREA_NOIMPLEMENTATION);
    }
    if (!overIndex) {
      integrator.IntegrateOverIndex(area, &y, 0, 1, CArea::NO_LEVELS, error);
      expectError(CQTXError::AREA_NOIMPLEMENTATION);
    }
    // A refusal shows in the error argument only. The object's own code is still 1 after all the
    // failed calls.
    EXPECT_EQ(integrator.GetErrorCode(), 1);
  }
}

}  // namespace
}  // namespace ZELM::QTX
