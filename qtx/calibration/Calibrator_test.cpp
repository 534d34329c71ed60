/*
 * Exercises CCalibrator through its public interface: how it gains and loses a calibration,
 * converts between index, raw value and mass, and fits itself to reference masses. The cases lean
 * on linear calibrations, where raw value and index coincide and the expected numbers can be
 * worked out by hand. GoodCalibrator supplies one whose constants are also saved, because
 * recalibration carries results from the saved constants to those set later. Outcomes arrive both
 * as error codes and through output arguments, so the failure cases check the two together.
 */
#include "qtx/calibration/Calibrator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>

#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using Vector = std::vector<double>;

// mass = 10 + 2 * index
CCalibrator GoodCalibrator() {
  CCalibrator calibrator(CLinearCalibrationConstants(10.0, 2.0));
  // Saved and current constants start out equal. A later SetCalibConstants moves only the current
  // ones, which gives the Recalibrate calls two different scales to work between.
  calibrator.SaveCalibConstants();
  return calibrator;
}

TEST(Calibrator, IsWithoutCalibrationUntilItHasConstants) {
  CCalibrator calibrator(CCalibrationConstants::LINEAR);
  calibrator.ClearCalibrationError();
  // A missing calibration outranks other errors: neither clearing the error nor setting another
  // one replaces CALIBRATOR_NOTINIT. The failed fit below, with two raw values for one reference
  // mass, leaves it in place as well.
  calibrator.SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);
  EXPECT_FALSE(calibrator.Calibrate(Vector{1.0, 2.0}, Vector{1.0}));
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);

  EXPECT_TRUE(calibrator.Calibrate(Vector{1.0, 2.0}, Vector{10.0, 20.0}));
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
  double x = 0.0, y = 0.0;
  // Linear constants cannot be expressed as PSD voltages, and a calibrator without constants has
  // no linear ones to give. Both calls throw instead of returning an error code.
  EXPECT_THROW(calibrator.SerializeToPsdVoltages(x, y), CQTXBaseException);
  EXPECT_THROW(CCalibrator().SerializeToLinearConstants(x, y), CQTXBaseException);
}

TEST(Calibrator, TakesTheStrategyOfItsConstants) {
  CCalibrator calibrator(0);
  EXPECT_EQ(calibrator.GetStrategyID(), 0);
  calibrator = GoodCalibrator();
  calibrator.SetIndexLimits(3, 10);

  // An unknown number ends the calibration, but constants of the type it had bring it back.
  calibrator.SetStrategy(99);
  EXPECT_EQ(calibrator.GetStrategyID(), CCalibrationConstants::LINEAR);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);
  calibrator.SetCalibConstants(CLinearCalibrationConstants(1.0, 1.0));
  EXPECT_EQ(calibrator.IndexToMass(20), 21.0);
  // Under 1 + 1 * index, mass 21 belongs to index 20, which the upper limit cuts to 10.
  // IndexToMass above takes the same index 20 without cutting it.
  EXPECT_EQ(calibrator.MassToIndex(21.0), 10);  // within the limits from before

  calibrator.SetStrategy(CCalibrationConstants::NO_CALIBRATION);
  EXPECT_EQ(calibrator.GetStrategyID(), CCalibrationConstants::NO_CALIBRATION);

  // No constants of the library have this number; those of a host are of no type.
  struct Foreign : CLinearCalibrationConstants {
    // The reported class decides, not the C++ base: the object carries complete linear constants,
    // yet the calibrator drops its previous calibration and ends up without a strategy.
    E_CALIB_CLASSES GetClassID() const override { return TOF_TEMPERATURE_COMPENSATED_V1; }
  };
  calibrator = GoodCalibrator();
  calibrator.SetCalibConstants(Foreign());
  EXPECT_EQ(calibrator.GetStrategyID(), CCalibrationConstants::NO_CALIBRATION);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);
}

TEST(Calibrator, CopiesAreIndependent) {
  CCalibrator calibrator = GoodCalibrator();
  const CCalibrator copy(calibrator);
  // Self-assignment must keep the calibrator usable; an assignment that released its own state
  // first would lose the source. Afterwards the new constants give 0 + 1 = 1 for index 1, while
  // the copy still gives 10 + 2 = 12.
  calibrator = *&calibrator;
  calibrator.SetCalibConstants(CLinearCalibrationConstants(0.0, 1.0));
  EXPECT_EQ(calibrator.IndexToMass(1), 1.0);
  EXPECT_EQ(copy.IndexToMass(1), 12.0);
}

TEST(Calibrator, KeepsIndicesWithinLimits) {
  // A negative limit leaves its side open, which reads back as the extreme int: -5 becomes kMin,
  // and a maximum of -1 becomes kMax. With both sides open no limits count as set.
  constexpr int kMin = std::numeric_limits<int>::min(), kMax = std::numeric_limits<int>::max();
  struct {
    int min, max;
    bool isSet;
    int setMin, setMax;
  } cases[] = {{10, 20, true, 10, 20},
               {-5, 100, true, kMin, 100},
               {3, -1, true, 3, kMax},
               {-1, kMax, false, 7, 7},
               {-1, -1, false, 7, 7}};
  for (const auto& c : cases) {
    CCalibrator calibrator = GoodCalibrator();
    calibrator.SetIndexLimits(c.min, c.max);
    // The start value 7 shows whether GetIndexLimits wrote to its arguments; without limits it
    // must leave them alone.
    int min = 7, max = 7;
    EXPECT_EQ(calibrator.GetIndexLimits(min, max), c.isSet);
    EXPECT_EQ(min, c.setMin);
    EXPECT_EQ(max, c.setMax);
  }

  CCalibrator calibrator = GoodCalibrator();
  calibrator.SetIndexLimits(10, 20);
  // Raw value 5 and mass 20 both mean index 5, below the lower limit, so both give 10. The
  // fractional conversion is cut to the same limits.
  EXPECT_EQ(calibrator.RawToIndex(5.0), 10);
  EXPECT_EQ(calibrator.MassToIndex(20.0), 10);
  EXPECT_EQ(calibrator.RawToDIndex(25.5), 20.0);
  std::vector<int> indices;
  // 1e300 does not fit an int, so it has to be limited before the conversion to one.
  calibrator.RawToIndex({5.0, 15.0, 1e300}, indices);
  EXPECT_THAT(indices, ElementsAre(10, 15, 20));
}

TEST(Calibrator, MovesWidthsIntoTheSpectrum) {
  CCalibrator calibrator = GoodCalibrator();
  double width = 0.0;
  calibrator.IndexWidthToMass(12.0, 4.0, width);  // 0 to 4 in place of -1 to 3
  EXPECT_EQ(width, 8.0);
  // Mass 11 lies at index 0.5, and a mass width of 8 spans 4 indices around it, from -1.5 to 2.5.
  // The interval is shifted into the spectrum, not clipped, so the width stays 4.
  calibrator.MassWidthToIndex(11.0, 8.0, width);
  EXPECT_EQ(width, 4.0);
  calibrator.MassWidthToIndex(1e300, 1.0, width);  // no mass tried is small enough for a width
  EXPECT_EQ(width, 0.0);
  calibrator.MassWidthToIndex(std::nan(""), 1.0, width);
  EXPECT_TRUE(std::isnan(width));
  calibrator.IndexWidthToMass(std::nan(""), 1.0, width);
  EXPECT_TRUE(std::isnan(width));

  struct {
    int min, max;
    double mass, massWidth, indexWidth;
  } cases[] = {
      {10, 20, 40.0, 4.0, 2.0},    // inside
      {10, 20, 30.0, 4.0, 2.0},    // moved up
      {10, 20, 50.0, 4.0, 2.0},    // moved down
      {10, 20, 40.0, 40.0, 18.0},  // wider than the limits
      {10, 20, 40.0, 0.0, 1.0},   {10, 10, 30.0, 4.0, 1.0},
  };
  // Limits of 10 and 20 correspond to masses 30 and 50. At mass 30 a width of 4 would cover 28 to
  // 32; moved up to 30 to 34 it covers indices 10 to 12, hence 2. A zero width and limits that
  // hold a single index both give a width of 1.
  for (const auto& c : cases) {
    calibrator.SetIndexLimits(c.min, c.max);
    EXPECT_EQ(calibrator.MassWidthToIndex(c.mass, c.massWidth, width), CQTXError::QTX_OK);
    EXPECT_DOUBLE_EQ(width, c.indexWidth) << c.mass << ' ' << c.massWidth;
  }
}

TEST(Calibrator, BringsResultsFromTheSavedToTheCurrentConstants) {
  CCalibrator calibrator = GoodCalibrator();
  // From here on mass = 10 + 2 * index is the saved scale and mass = 3 * index the current one.
  // Mass 32 is index 11 and becomes 33; a width of 4 is 2 indices and becomes 6.
  calibrator.SetCalibConstants(CLinearCalibrationConstants(0.0, 3.0));
  double mass = 30.0, width = 4.0, area = 100.0;
  Vector masses = {30.0, 32.0}, widths = {4.0, 2.0}, areas = {100.0, 10.0, 1.0};
  // The widths go first, while mass and masses still hold values of the saved scale; the calls
  // after them overwrite these.
  EXPECT_EQ(calibrator.RecalibrateMassWidth(mass, width), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.RecalibrateMassWidths(masses, widths), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.RecalibrateMass(mass), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.RecalibrateMasses(masses), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.RecalibrateArea(9.0, 11.0, area), CQTXError::QTX_OK);
  // An area grows with the width of its interval, here by 3 / 2. The second interval runs from 9
  // to 9 and offers no ratio, so its area stays 10.
  EXPECT_EQ(calibrator.RecalibrateAreas({9.0, 9.0, 9.0}, {11.0, 9.0, 10.0}, areas),
            CQTXError::QTX_OK);
  EXPECT_EQ(mass, 30.0);
  EXPECT_EQ(width, 6.0);
  EXPECT_EQ(area, 150.0);
  EXPECT_THAT(masses, ElementsAre(30.0, 33.0));
  EXPECT_THAT(widths, ElementsAre(6.0, 3.0));
  EXPECT_THAT(areas, ElementsAre(150.0, 10.0, 1.5));
  // Working with the saved constants must not leave them in force: index 1 still has the mass of
  // the current ones.
  EXPECT_EQ(calibrator.IndexToMass(1), 3.0);
}

TEST(Calibrator, LeavesResultsAloneWhenThereAreNoSavedConstants) {
  const CCalibrator unsaved(CLinearCalibrationConstants(0.0, 3.0));
  double value = 30.0;
  Vector values = {30.0, 31.0};
  std::pair<const char*, std::function<CQTXError::ERRORCODES(CCalibrator&)>> calls[] = {
      {"mass", [&](CCalibrator& c) { return c.RecalibrateMass(value); }},
      {"masses", [&](CCalibrator& c) { return c.RecalibrateMasses(values); }},
      {"width", [&](CCalibrator& c) { return c.RecalibrateMassWidth(100.0, value); }},
      {"widths",
       [&](CCalibrator& c) {
         return c.RecalibrateMassWidths({100.0, 200.0}, values);
       }},
      {"area", [&](CCalibrator& c) { return c.RecalibrateArea(1.0, 2.0, value); }},
      {"areas",
       [&](CCalibrator& c) {
         return c.RecalibrateAreas({1, 2}, {3, 4}, values);
       }},
  };
  for (const auto& [name, call] : calls) {
    // Each call gets a fresh copy, so that an error left by one cannot make the next one fail.
    CCalibrator calibrator = unsaved;
    EXPECT_NE(call(calibrator), CQTXError::QTX_OK) << name;
    EXPECT_EQ(value, 30.0) << name;
    EXPECT_THAT(values, ElementsAre(30.0, 31.0)) << name;
    calibrator.ClearCalibrationError();
    EXPECT_EQ(calibrator.IndexToMass(1), 3.0) << name;
  }

  CCalibrator calibrator = GoodCalibrator();
  // A mismatch of array sizes is only returned. It is a mistake in the call, not in the
  // calibration, so the stored error stays QTX_OK.
  EXPECT_EQ(calibrator.RecalibrateMassWidths({1, 2, 3}, values), CQTXError::CALIBRATOR_ARRAYSIZE);
  EXPECT_EQ(calibrator.RecalibrateAreas({1}, {1, 2}, values), CQTXError::CALIBRATOR_ARRAYSIZE);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
}

TEST(Calibrator, ChecksThatMassesIncrease) {
  const CCalibrator rising = GoodCalibrator();
  EXPECT_TRUE(rising.CheckIndexRange(5, 5));
  EXPECT_TRUE(rising.CheckIndexRange(0, 200000));
  // The upper end exceeds the largest int, 2147483647, and so cannot be an index.
  EXPECT_FALSE(rising.CheckIndexRange(0, 3000000000u));
  CCalibrator falling(CLinearCalibrationConstants(10.0, -2.0));
  // With the error cleared, a refusal cannot stem from one left by the negative slope.
  falling.ClearCalibrationError();
  EXPECT_FALSE(falling.CheckIndexRange(0, 2147483647u));
}

TEST(Calibrator, ASampleIntervalAndTheMassesOfATextFileMakeACalibration) {
  for (const double interval : {0.25, 4.0}) {
    const CCalibrator instrument(CTOFCalibrationConstants(42000.0, interval, 150.0, 4e5, 0.003));
    Vector indices(1000), masses, back;
    std::iota(indices.begin(), indices.end(), 0.0);
    ASSERT_EQ(instrument.DIndexToMass(indices, masses), CQTXError::QTX_OK);
    CTOFCalibrationConstants constants;
    // The start interval is far from both 0.25 and 4.0, so the fit has to absorb the difference in
    // its other constants. Only the masses must agree afterwards, not the constants.
    constants.m_dSampleInterval = 0.01;
    CCalibrator calibrator(constants);
    ASSERT_TRUE(calibrator.CalibrateDIndex(indices, masses));
    EXPECT_EQ(calibrator.DIndexToMass(indices, back), CQTXError::QTX_OK);
    EXPECT_THAT(back, testing::Pointwise(testing::DoubleNear(1e-5), masses));
  }
}

TEST(Calibrator, WritingBackTheMainConstantsChangesNothing) {
  CICRCalibrationConstants cell;
  cell.m_dML1 = 1e8;
  CHalvornCalibrationConstants trap;
  // Ion-trap constants are usable only if both values are at least 1e-12; the default of 0 would
  // fail.
  trap.m_dMassPerRaw = trap.m_dPointsPerRaw = 1.0;
  const CTOFCalibrationConstants tof(0.0, 1.0, 150.0, 4e5, 0.0);
  for (const CCalibrator& before :
       {CCalibrator(tof), CCalibrator(CTOF2CalibrationConstants(tof)), CCalibrator(trap),
        CCalibrator(cell), CCalibrator(CLinearCalibrationConstants(1.0, 2.0))}) {
    CCalibrator calibrator = before;
    double a = 0.0, b = 0.0, c = 0.0;
    calibrator.GetMainCalibConstants(a, b, c);
    calibrator.SetMainCalibConstants(a, b, c);
    EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK) << before.GetStrategyID();
    EXPECT_EQ(calibrator, before);
  }
}

TEST(Calibrator, CalibratesWithTheFirstPointsAndWritesErrorsToAll) {
  CGeneralCalibrateData first, second;
  first.Set_RawData({1.0, 2.0});
  first.Set_RefData({10.0, 20.0});
  second.Set_RawData({3.0, 4.0, 5.0});
  second.Set_RefData({20.0, 40.0});
  // The null entry is skipped, so the first set with points determines the fit, mass = 10 * raw.
  // Its zero errors show that the second set took no part.
  std::vector<CBaseCalibrateData*> data = {nullptr, &first, &second};
  CCalibrator calibrator(CCalibrationConstants::LINEAR);
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
  Vector errors;
  first.Get_Error(errors);
  EXPECT_THAT(errors, ElementsAre(0.0, 0.0));
  second.Get_Error(errors);
  // Raw value 3 gives mass 30 against a reference of 20, an error of 10 / 20 or 5e5 ppm. Raw value
  // 5 has no reference mass and gets no error.
  EXPECT_THAT(errors, ElementsAre(5e5, 0.0));

  double deviation = 0.0;
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, Vector{1.0, 2.0}, {10.0, 20.0},
                                   errors, deviation));
  EXPECT_THAT(errors, ElementsAre(0.0, 0.0));
  EXPECT_EQ(deviation, 0.0);
}

TEST(Calibrator, KnowsHowManyPointsAModeTakes) {
  // The first element is spelled out as a pair because the braced ones after it have no type of
  // their own to deduce. The calibrator has no constants, so the mode alone decides.
  for (const auto& [mode, points] : {std::pair(16, 5u), {3, 2u}, {22, 1u}, {-1, 1u}}) {
    EXPECT_EQ(CCalibrator().MinimalNumberOfPointsForCalibMode(CCalibrator::ENUM_CALIB_MODE(mode)),
              points);
  }
}

TEST(Calibrator, MeasuresTheSpreadOfMassErrors) {
  const CCalibrator calibrator(CLinearCalibrationConstants(0.0, 1.0));
  const Vector raw = {101.0, 199.0, 302.0}, reference = {100.0, 200.0, 300.0, 400.0};
  // The fourth reference mass has no partner and is ignored. The errors 1, -1 and 2 are taken
  // about zero, not about their mean: (1 + 1 + 4) / (3 - 1) = 3.
  EXPECT_DOUBLE_EQ(calibrator.CalcStdDev(raw, reference), std::sqrt(3.0));
  const double ppm = std::sqrt((1e4 * 1e4 + 5e3 * 5e3 + 2e4 * 2e4 / 9.0) / 2.0);
  EXPECT_NEAR(calibrator.CalcStdDevInPPM(raw, reference), ppm, 1e-6);
  // The mean of the standard deviation of three normal values is sqrt(pi) / 2 of the true one.
  EXPECT_NEAR(calibrator.CalcStdDevInPPMMod(raw, reference, 1), ppm * 2.0 / std::sqrt(M_PI), 1e-6);
  EXPECT_EQ(calibrator.CalcStdDevInPPMMod(raw, reference, 3), -1.0);
  // A single pair has no spread, and n - 1 would divide by zero.
  EXPECT_EQ(calibrator.CalcStdDevInPPM({1.0}, {2.0}), 0.0);

  const Vector many(1000, 101.0), references(1000, 100.0);
  // The correction fades with the number of pairs: for 1000 it adds about 2.5 to some 10005 ppm.
  // It rests on gamma functions near 500, which overflow a double unless handled by logarithms or
  // an approximation.
  EXPECT_NEAR(calibrator.CalcStdDevInPPMMod(many, references, 1),
              calibrator.CalcStdDevInPPM(many, references), 5.0);
  // This is the probability that a normal value lies within one standard deviation of its mean.
  EXPECT_NEAR(calibrator.Score(1.0, 1.0), 0.6826894921370859, 1e-15);
}

}  // namespace
}  // namespace ZELM::QTX
