/*
 * Checks time-of-flight calibrations through CCalibrator and, where single steps matter, through
 * CTOFCalibImp itself. Conversion tests go from indices over raw times to masses and back, and
 * look at the error code that a refused conversion leaves behind. Fitting tests make flight times
 * from known constants, start from wrong ones and expect the known ones back, or expect the old
 * constants to survive a refused fit. The remaining tests cover bounds, rounding, adapting to a
 * reference and comparing constants.
 */
#include "qtx/calibration/internal/tof/TOFCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <typeinfo>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Vector = std::vector<double>;

// With a baseMode of 1 the fits below mostly end with a quadratic term of 0, so tests of that
// behaviour pass it explicitly.
CTOFCalibrationConstants Constants(double delay, double interval, double c0, double c1, double c2,
                                   int baseMode = 2) {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = delay;
  constants.m_dSampleInterval = interval;
  constants.m_dTimeOffset = c0;
  constants.m_dMassFactor = c1;
  constants.m_dQuadraticTerm = c2;
  constants.m_nCalibMode = baseMode;
  return constants;
}

// A reflector instrument in nanoseconds: mass 1000 after 50 microseconds.
const CTOFCalibrationConstants kReflector = Constants(10000.0, 0.5, 150.0, 402400.0, 0.003);

// Spells the law out a second time instead of calling the calibrator, so that a mistake there
// cannot cancel out. Masses must not be negative, as the mirroring is left out.
Vector FlightTimes(const CTOFCalibrationConstants& constants, const Vector& masses) {
  Vector times;
  for (const double m : masses) {
    times.push_back(constants.m_dTimeOffset + std::sqrt(1e12 * m / constants.m_dMassFactor) +
                    constants.m_dQuadraticTerm * m);
  }
  return times;
}

TEST(TOFCalibration, IndexFlightTimeAndMassInvertEachOther) {
  const CTOFCalibrationConstants cases[] = {
      kReflector,
      Constants(10000.0, 0.5, 150.0, 402400.0, 0.0),
      Constants(10000.0, 0.5, 150.0, 402400.0, 1e-20),
      Constants(10000.0, 0.5, -80.0, 402400.0, -0.003),
      Constants(0.0, 1.0, 60000.0, 402400.0, 0.003),  // starts at negative masses
  };
  for (const auto& constants : cases) {
    CCalibrator calibrator(constants);
    // The raw time of an index is delay + (index + offset) * interval, so index 3 lies exactly at
    // the delay.
    calibrator.SetIndexOffset(-3);
    std::vector<int> indices, indicesBack;
    // The step of 1237 picks 324 indices, enough to cover the range without converting each point.
    for (int i = 3; i < 400000; i += 1237) indices.push_back(i);
    Vector masses, places, raw;
    ASSERT_EQ(calibrator.IndexToMass(indices, masses), CQTXError::QTX_OK);
    ASSERT_EQ(calibrator.MassToIndex(masses, indicesBack), CQTXError::QTX_OK);
    ASSERT_EQ(calibrator.MassToDIndex(masses, places), CQTXError::QTX_OK);
    ASSERT_EQ(calibrator.DIndexToRaw(places, raw), CQTXError::QTX_OK);
    // Rounding has to absorb the error of the way back, so the integers must match exactly.
    EXPECT_EQ(indicesBack, indices);
    for (std::size_t i = 0; i < indices.size(); ++i) {
      // The tolerance is relative, because the masses range over several orders of magnitude. The
      // absolute value keeps it positive for negative masses.
      EXPECT_NEAR(calibrator.DIndexToMass(places[i]), masses[i], 1e-9 * std::abs(masses[i]));
      EXPECT_DOUBLE_EQ(calibrator.IndexToMass(indices[i]), masses[i]);
      EXPECT_NEAR(calibrator.RawToMass(raw[i]), masses[i], 1e-9 * std::abs(masses[i]));
    }
  }
}

TEST(TOFCalibration, MirrorsNegativeMasses) {
  // A mass factor of 1e12 makes the root coefficient 1, so the flight time is simply the square
  // root of the mass.
  const CCalibrator calibrator(Constants(0.0, 1.0, 0.0, 1e12, 0.0));
  EXPECT_EQ(calibrator.MassToRaw(4.0), 2.0);
  EXPECT_EQ(calibrator.MassToRaw(-4.0), -2.0);
  EXPECT_EQ(calibrator.RawToMass(2.0), 4.0);
  EXPECT_EQ(calibrator.RawToMass(-2.0), -4.0);
  EXPECT_EQ(calibrator.RawToMass(0.0), 0.0);
  // A tiny quadratic term changes nothing on either side of the time offset.
  const CCalibrator tiny(Constants(0.0, 1.0, 0.0, 1e12, 1e-18));
  // The textbook root formula would fail here: 1 + 4e-17 rounds to 1, and subtracting 1 leaves 0.
  // The form in TOFLaw gives 20 / 2 = 10, the mass 100.
  EXPECT_DOUBLE_EQ(tiny.RawToMass(-10.0), -100.0);
  EXPECT_DOUBLE_EQ(tiny.RawToMass(10.0), 100.0);
}

TEST(TOFCalibration, WidthsFollowTheSlopeOfTheLaw) {
  CCalibrator calibrator(kReflector);
  for (const double mass : {200.0, 1000.0, 3000.0}) {
    // The derivative of the law by mass. At mass 1000 it is about 24.928 ns, so a width of 0.1
    // covers 2.493 ns or 4.99 points of 0.5 ns.
    const double timePerMass = std::sqrt(1e12 / kReflector.m_dMassFactor / mass) / 2.0 + 0.003;
    double points = 0.0, massWidth = 0.0;
    ASSERT_EQ(calibrator.MassWidthToIndex(mass, 0.1, points), CQTXError::QTX_OK);
    EXPECT_NEAR(points, 0.1 * timePerMass / 0.5, 1e-6 * points);
    // Feeding the points back must return the width that they came from.
    ASSERT_EQ(calibrator.IndexWidthToMass(mass, points, massWidth), CQTXError::QTX_OK);
    EXPECT_NEAR(massWidth, 0.1, 1e-7);
  }
}

TEST(TOFCalibration, RefusesTimesBeyondTheTurningPoint) {
  // The flight time grows up to 1 at the mass 4 and falls from there.
  const CTOFCalibrationConstants turning = Constants(0.0, 1.0, 0.0, 1e12, -0.25);
  const CCalibrator calibrator(turning);
  // At 1.1 the discriminant is 1 - 1.1, below zero, so no mass exists and the result is 0.
  EXPECT_EQ(calibrator.RawToMass(1.1), 0.0);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_PARAMETER);

  // A new calibrator is needed, because the first one now holds an error.
  const CCalibrator atTheTurn(turning);
  Vector masses;
  // A vector with a time that has no mass still succeeds as a whole; that element just becomes 0.
  EXPECT_EQ(atTheTurn.RawToMass({0.75, 1.0, 1.1}, masses), CQTXError::QTX_OK);
  EXPECT_THAT(masses, ElementsAre(1.0, 4.0, 0.0));
  // The single conversion gives 0 at the turning point itself, where the vector above gives 4.
  EXPECT_EQ(atTheTurn.RawToMass(1.0), 0.0);
}

TEST(TOFCalibration, NeedsConstantsToConvert) {
  const CTOFCalibImp fresh;
  // Without constants a conversion returns 0 and records an error, while asking for the polarity
  // throws.
  EXPECT_EQ(fresh.RawToDIndex(5.0), 0.0);
  EXPECT_EQ(fresh.MassToRaw(1000.0), 0.0);
  EXPECT_EQ(fresh.GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);
  EXPECT_THROW(fresh.GetPolarity(), CQTXBaseException);

  CTOFCalibImp useless;
  // Constants of another type throw, and the error code stays behind as well.
  EXPECT_THROW(useless.SetCalibConstants(CLinearCalibrationConstants(0.0, 0.0)), std::bad_cast);
  EXPECT_EQ(useless.GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);
  // These are taken without a throw. The interval and the mass factor of 0 show up as errors once
  // something is converted.
  useless.SetCalibConstants(Constants(0.0, 0.0, 0.0, 0.0, 0.0));
  Vector out;
  // The unary plus turns each lambda into a plain function pointer. The lambdas have different
  // types otherwise, and the list could not be deduced.
  for (const auto& convert : {+[](const CTOFCalibImp& imp) { imp.RawToDIndex(5.0); },
                              +[](const CTOFCalibImp& imp) { imp.DIndexToRaw(5.0); },
                              +[](const CTOFCalibImp& imp) { imp.RawToMass(5.0); },
                              +[](const CTOFCalibImp& imp) { imp.MassToRaw(5.0); }}) {
    // Clearing the error first proves that each conversion reports it on its own.
    useless.SetCalibrationError(CQTXError::QTX_OK);
    convert(useless);
    EXPECT_EQ(useless.GetCalibrationError(), CQTXError::CALIBRATOR_PARAMETER);
  }
  EXPECT_EQ(useless.RawToMass({1.0}, out), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(useless.RawToDIndex({1.0}, out), CQTXError::CALIBRATOR_PARAMETER);
}

TEST(TOFCalibration, RoundsToTheNearestPoint) {
  CTOFCalibImp imp;
  imp.SetCalibConstants(Constants(10.0, 1.0, 0.0, 1e12, 0.0));
  // Raw 12.5 lies 2.5 points after the delay of 10 and goes to 3, or to -2 with an offset of 5.
  // Raw 10.3 with an offset of 1 is the place -0.7, where the two ways differ: -0.7 + 0.5 cut
  // toward zero gives 0, and rounded down gives -1.
  struct {
    int offset;
    double raw;
    int single, inVector;
  } cases[] = {{0, 12.5, 3, 3}, {5, 12.5, -2, -2}, {1, 10.3, 0, -1}};
  for (const auto& c : cases) {
    imp.SetIndexOffset(c.offset);
    std::vector<int> index;
    imp.RawToIndex(Vector{c.raw}, index);
    EXPECT_EQ(imp.RawToIndex(c.raw), c.single);
    EXPECT_THAT(index, ElementsAre(c.inVector));
    // RawToIndexEach takes a vector too, but has to agree with the single conversion.
    imp.RawToIndexEach({c.raw}, index);
    EXPECT_THAT(index, ElementsAre(c.single));
  }
}

TEST(TOFCalibration, StartsAtTheGridPointOfTheLowerBound) {
  // The start moves to the last grid point not above the bound, even below the old delay: 7.5
  // gives 7, and 12.3 gives 12. NaN leaves the delay at 10.
  for (const auto& [low, delay] : {std::pair(7.5, 7.0), std::pair(12.3, 12.0),
                                   std::pair(12.0, 12.0), std::pair(std::nan(""), 10.0)}) {
    CCalibrator calibrator(Constants(10.0, 1.0, 0.0, 1e12, 0.0));
    calibrator.ApplyRawBounds(low, 0.0);
    EXPECT_EQ(calibrator.IndexToRaw(0), delay);
  }
}

TEST(TOFCalibration, KnowsUnusableConstants) {
  // Tiny values are still valid, as is a negative quadratic term.
  EXPECT_EQ(Constants(0.0, 1e-12, 1e-12, 1e-12, -1e-12).CheckCalibData(), CQTXError::QTX_OK);
  // Each set differs from (0, 1, 0, 1, 0) in a single value, so a failure points at the check for
  // that value.
  for (const auto& constants :
       {Constants(0.0, 0.0, 0.0, 1.0, 0.0), Constants(0.0, 1.0, 0.0, 0.0, 0.0),
        Constants(0.0, 1.0, 2.0, 1.0, 0.0), Constants(0.0, 1.0, 0.0, 1.0, -2.0),
        Constants(std::nan(""), 1.0, 0.0, 1.0, 0.0), Constants(0.0, INFINITY, 0.0, 1.0, 0.0)}) {
    EXPECT_EQ(constants.CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
    // Construction does not throw on such constants; it leaves the error in the calibrator.
    EXPECT_EQ(CCalibrator(constants).GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);
  }
}

// Every mode finds the constants that it may adjust when the others are right.
TEST(TOFCalibration, FitsWhatItsModeAdjusts) {
  // The constants behind the flight times. A start value of 9.0, 4e5 or 0.1 is wrong on purpose
  // and has to be corrected by the fit.
  const double c0 = 150.0, c1 = 402400.0, c2 = 0.003;
  const Vector all = {500.0,  700.0,  1000.0, 1300.0, 1600.0, 2000.0,
                      2300.0, 2700.0, 3000.0, 3300.0, 3500.0};
  struct {
    int mode;
    int baseMode;
    std::size_t pairs;
    double startC0, startC1, startC2;
    // 0.0 where the fit is to drop the quadratic term instead of finding it. Mode 0 does so with
    // one or two pairs, but finds the term with five in base mode 2.
    double trueC2;
  } cases[] = {
      {0, 2, 1, c0, 4e5, 0.1, 0.0},  {0, 2, 2, 9.0, 4e5, 0.1, 0.0},  {0, 2, 5, 9.0, 4e5, 0.1, c2},
      {0, 1, 5, 9.0, 4e5, 0.1, 0.0}, {1, 2, 1, 9.0, c1, c2, c2},     {1, 2, 5, 9.0, c1, c2, c2},
      {2, 2, 1, c0, 4e5, c2, c2},    {2, 2, 5, c0, 4e5, c2, c2},     {3, 2, 1, c0, 4e5, c2, c2},
      {3, 2, 5, 9.0, 4e5, c2, c2},   {11, 2, 2, 9.0, 4e5, 0.1, 0.0}, {11, 2, 5, 9.0, 4e5, 0.1, 0.0},
      {4, 2, 9, 9.0, 4e5, 0.1, c2},  {4, 2, 11, 9.0, 4e5, 0.1, c2},  {5, 2, 1, 9.0, c1, c2, c2},
      {5, 2, 2, 9.0, 4e5, c2, c2},   {5, 2, 5, 9.0, 4e5, 0.1, c2},   {6, 2, 1, c0, 4e5, c2, c2},
      {6, 2, 5, 9.0, 4e5, 0.1, c2},  {6, 1, 5, 9.0, 4e5, 0.1, 0.0},  {7, 2, 1, c0, 4e5, c2, c2},
      {7, 2, 2, c0, 4e5, 0.1, c2},   {7, 1, 2, c0, 4e5, 0.1, c2},    {7, 2, 5, 9.0, 4e5, 0.1, c2},
      {12, 2, 5, 9.0, c1, c2, c2},
  };
  for (const auto& c : cases) {
    // Takes the first masses of the list, so a case with one pair has just the mass 500.
    const Vector masses(all.begin(), all.begin() + c.pairs);
    const Vector times = FlightTimes(Constants(0.0, 1.0, c0, c1, c.trueC2), masses);
    CCalibrator calibrator(Constants(0.0, 1.0, c.startC0, c.startC1, c.startC2, c.baseMode));
    const auto mode = static_cast<CCalibrator::ENUM_CALIB_MODE>(c.mode);
    ASSERT_TRUE(calibrator.Calibrate(mode, times, masses)) << c.mode << ' ' << c.pairs;
    CTOFCalibrationConstants fitted;
    calibrator.GetCalibConstants(&fitted);
    EXPECT_NEAR(fitted.m_dTimeOffset, c0, 1e-6) << c.mode << ' ' << c.pairs;
    EXPECT_NEAR(fitted.m_dMassFactor, c1, 1e-4) << c.mode << ' ' << c.pairs;
    EXPECT_NEAR(fitted.m_dQuadraticTerm, c.trueC2, 1e-9) << c.mode << ' ' << c.pairs;
    // Fitting changes the constants but must leave the base mode alone.
    EXPECT_EQ(fitted.m_nCalibMode, c.baseMode);
  }
}

TEST(TOFCalibration, ScalesFlightTimes) {
  CCalibrator calibrator(Constants(0.0, 1.0, 0.0, 1e6, 0.0));
  const Vector masses = {100.0, 400.0};
  // These times are half of what the starting constants expect: mass 400 arrives at 10000 instead
  // of 20000. Scaling has to make up for that factor.
  const Vector times = FlightTimes(Constants(0.0, 1.0, 0.0, 4e6, 0.0), masses);
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_SCALE_RAW, times, masses));
  EXPECT_NEAR(calibrator.RawToMass(times[1]), 400.0, 1e-9);
}

TEST(TOFCalibration, ShiftsAndScalesDropAnUnwantedQuadraticTerm) {
  for (const auto mode : {CCalibrator::CALIB_SHIFT_RAW, CCalibrator::CALIB_SCALE_RAW}) {
    CCalibrator calibrator(Constants(0.0, 1.0, 0.0, 1e6, 0.1, 1));
    // Without a quadratic term the mass 400 arrives at exactly 20000, so the pair asks for no
    // other change once the term is gone.
    ASSERT_TRUE(calibrator.Calibrate(mode, {20000.0}, {400.0}));
    // Starting at 7.0 shows that the call really writes c2.
    double c0 = 0.0, c1 = 0.0, c2 = 7.0;
    calibrator.GetMainCalibConstants(c0, c1, c2);
    EXPECT_EQ(c2, 0.0);
  }
}

TEST(TOFCalibration, RobustFitLeavesAnOutlierOut) {
  Vector masses;
  // Gives 15 masses from 600 to 3400; index 7 is the mass 2000.
  for (double m = 600.0; m < 3600.0; m += 200.0) masses.push_back(m);
  Vector times = FlightTimes(kReflector, masses);
  times[7] += 20.0;
  CCalibrator calibrator(kReflector);
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_ROBUST, times, masses));
  // Checked at the mass of the outlier itself, where a fit that followed the 20 ns error would be
  // furthest off.
  EXPECT_NEAR(calibrator.MassToRaw(2000.0), FlightTimes(kReflector, {2000.0})[0], 1e-3);
}

TEST(TOFCalibration, KeepsItsConstantsWhenReferencesDoNotDetermineNewOnes) {
  // Unequal sizes and negative or NaN masses are refused with an error. The other cases return
  // false without one, since the references are well formed but determine no usable constants. A
  // time equal to the offset of 150, for example, leaves a flight time of 0 for the mass 1000.
  struct {
    int mode;
    Vector raw, mass;
    CQTXError::ERRORCODES error;
  } cases[] = {
      {0, {1.0, 2.0}, {1.0}, CQTXError::CALIBRATOR_ARRAYSIZE},
      {3, {1.0, 2.0}, {1.0, -1.0}, CQTXError::CALIBRATOR_NOTINIT},
      {3, {1.0, 2.0}, {1.0, std::nan("")}, CQTXError::CALIBRATOR_NOTINIT},
      {3, {}, {}, CQTXError::QTX_OK},
      {0, {150.0}, {1000.0}, CQTXError::QTX_OK},  // at the time offset
      {0, {4e4, 4e4}, {1000.0, 1000.0}, CQTXError::QTX_OK},
      {6, {4e4, 5e4, 6e4}, {1000.0, 1000.0, 1000.0}, CQTXError::QTX_OK},
      {6, {2e4, 3e4, 3.1e4}, {400.0, 900.0, 1600.0}, CQTXError::QTX_OK},  // turns back before 1600
      // ... and before the time 42000
      {6, {2e4, 3.5e4, 3.3e4, 4.2e4}, {400.0, 900.0, 1600.0, 2500.0}, CQTXError::QTX_OK},
      {1, {4e4}, {0.0}, CQTXError::QTX_OK},
      {8, {4e4}, {1000.0}, CQTXError::QTX_OK},
      {12, {std::nan("")}, {1000.0}, CQTXError::QTX_OK},
      {13, {std::nan("")}, {1000.0}, CQTXError::QTX_OK},
      {14, {4e4}, {1000.0}, CQTXError::QTX_OK},
  };
  // In the first case that turns back, the parabola through the roots 20, 30 and 40 peaks at the
  // root 36.1, the mass 1304. The reference at 1600 would lie beyond it.
  for (const auto& c : cases) {
    CCalibrator calibrator(kReflector);
    const auto mode = static_cast<CCalibrator::ENUM_CALIB_MODE>(c.mode);
    EXPECT_FALSE(calibrator.Calibrate(mode, c.raw, c.mass)) << c.mode;
    CTOFCalibrationConstants kept;
    calibrator.GetCalibConstants(&kept);
    // The comparison covers the whole set, so a partly applied fit would be noticed.
    EXPECT_TRUE(kept == kReflector) << c.mode;
    EXPECT_EQ(calibrator.GetCalibrationError(), c.error) << c.mode;
    // The next good calibration makes up for it.
    const Vector masses = {500.0, 1000.0, 2000.0};
    // Mode 0 has to recover in its own mode, the others with a linear fit.
    EXPECT_TRUE(calibrator.Calibrate(mode == 0 ? mode : CCalibrator::CALIB_LINEAR,
                                     FlightTimes(kReflector, masses), masses));
    EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK) << c.mode;
  }
}

TEST(TOFCalibration, FollowsAReferenceOnItsOwnAxis) {
  const auto mode = static_cast<CCalibrator::ENUM_ADAPT_MODE>(0);
  CCalibrator calibrator(Constants(5.0, 2.0, 1.0, 1e6, 0.0));
  // The strategy belongs to the caller, and the pointer deletes it.
  const std::unique_ptr<CCalibratorImp> imp(calibrator.GetStrategy());
  // A calibrator made from a type alone has no constants. The mismatch of types is reported before
  // that matters.
  EXPECT_EQ(imp->AdaptToReference(calibrator, CCalibrator(CCalibrationConstants::LINEAR), mode),
            CQTXError::CALIBRATOR_TYPE_MISMATCH);
  EXPECT_EQ(imp->AdaptToReference(calibrator, CCalibrator(CCalibrationConstants::TOF), mode),
            CQTXError::CALIBRATOR_NOTINIT);
  EXPECT_EQ(imp->IndexToRaw(1), 7.0);
  EXPECT_EQ(imp->AdaptToReference(calibrator, CCalibrator(kReflector), mode), CQTXError::QTX_OK);
  // Still 5 + 2 * 1 = 7: the delay and interval stay, while the masses below already follow the
  // reference.
  EXPECT_EQ(imp->IndexToRaw(1), 7.0);
  EXPECT_DOUBLE_EQ(imp->MassToRaw(1000.0), FlightTimes(kReflector, {1000.0})[0]);
}

TEST(TOFCalibration, ComparesConstantsTo14Digits) {
  CTOFCalibrationConstants other = kReflector;
  // This moves the factor by about 1.6e-9, many steps of a double at this size, so plain equality
  // would see a difference.
  other.m_dMassFactor *= 1.0 + 4e-15;
  EXPECT_TRUE(kReflector == other);
  other.m_dMassFactor *= 1.0 + 1e-13;
  EXPECT_TRUE(kReflector != other);
  other = kReflector;
  // The base mode counts too, although it is no measured value.
  other.m_nCalibMode = 1;
  EXPECT_TRUE(kReflector != other);
}

}  // namespace
}  // namespace ZELM::QTX
