/*
 * Exercises the linear calibration through CCalibrator: index and mass conversions, fits by one,
 * two and more pairs, refused input, raw bounds and conversion in place. The expected values
 * follow from small lines that can be worked out by hand.
 */
#include "qtx/calibration/internal/LinearCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;

TEST(LinearCalibration, IndicesAreRawValuesAfterTheOffset) {
  CCalibrator calibrator(CLinearCalibrationConstants(100.0, 0.5));
  calibrator.SetIndexOffset(5);
  EXPECT_EQ(calibrator.IndexToRaw(0), 5.0);
  EXPECT_EQ(calibrator.RawToDIndex(5.0), 0.0);
  EXPECT_EQ(calibrator.RawToIndex(5.4), 0);
  EXPECT_EQ(calibrator.RawToIndex(5.5), 1);
  EXPECT_EQ(calibrator.IndexToMass(15), 110.0);
  EXPECT_EQ(calibrator.MassToDIndex(110.25), 15.5);
}

TEST(LinearCalibration, FitsALineToReferenceMasses) {
  // The single pair keeps massAtZero at 50, so the slope is (250 - 50) / 100 = 2. The four pairs
  // have the means 1.5 and 3, hence the slope 7 / 5 = 1.4 and the start 3 - 1.4 * 1.5 = 0.9.
  struct {
    std::vector<double> raw, mass;
    double massAtZero, massPerRaw;
  } cases[] = {
      {{100.0}, {250.0}, 50.0, 2.0},
      {{100.0, 200.0}, {200.0, 400.0}, 0.0, 2.0},
      {{0.0, 1.0, 2.0, 3.0}, {1.0, 2.0, 4.0, 5.0}, 0.9, 1.4},
  };
  for (const auto& c : cases) {
    CCalibrator calibrator(CLinearCalibrationConstants(50.0, 1.0));
    ASSERT_TRUE(calibrator.Calibrate(c.raw, c.mass));
    CLinearCalibrationConstants fitted;
    calibrator.GetCalibConstants(&fitted);
    EXPECT_NEAR(fitted.m_dMassAtZero, c.massAtZero, 1e-12);
    EXPECT_NEAR(fitted.m_dMassPerRaw, c.massPerRaw, 1e-12);
  }
}

TEST(LinearCalibration, RefusesReferenceMassesWithoutALine) {
  const CCalibrator good(CLinearCalibrationConstants(50.0, 1.0));
  const auto mode = CCalibrator::CALIB_DEFAULT;
  // Empty vectors make the calibration return false without setting an error. Equal raw values and
  // NaN are noticed by the constants they lead to.
  struct {
    std::vector<double> raw, mass;
    CQTXError::ERRORCODES error;
  } cases[] = {
      {{1.0, 2.0}, {1.0}, CQTXError::CALIBRATOR_ARRAYSIZE},
      {{}, {}, CQTXError::QTX_OK},
      {{0.0}, {1.0}, CQTXError::CALIBRATOR_PARAMETER},
      {{3.0, 3.0}, {1.0, 2.0}, CQTXError::CALIBRATOR_DATAINVALID},
      {{1.0, 2.0, std::nan("")}, {1.0, 2.0, 3.0}, CQTXError::CALIBRATOR_DATAINVALID},
  };
  for (const auto& c : cases) {
    // A fresh copy for each case keeps an error or altered constants from reaching the next one.
    CCalibrator calibrator = good;
    EXPECT_FALSE(calibrator.Calibrate(mode, c.raw, c.mass));
    EXPECT_EQ(calibrator.GetCalibrationError(), c.error);
    // The next good calibration makes up for it.
    EXPECT_TRUE(calibrator.Calibrate(mode, {1.0, 2.0}, {10.0, 20.0}));
    EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
    EXPECT_NEAR(calibrator.RawToMass(3.0), 30.0, 1e-12);
  }
}

TEST(LinearCalibration, AFallingLineConvertsInOneDirection) {
  const CCalibrator calibrator(CLinearCalibrationConstants(10.0, -1.0));
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);
  EXPECT_EQ(calibrator.RawToMass(3.0), 7.0);
  // The line could be inverted to raw 3, but a slope below 0 is refused in this direction and the
  // result is 0.
  EXPECT_EQ(calibrator.MassToRaw(7.0), 0.0);

  std::vector<double> values;
  // Clears the error left by construction, so that the code expected next comes from the refused
  // conversion itself.
  calibrator.ClearCalibrationError();
  EXPECT_EQ(calibrator.MassToRaw({7.0, 8.0}, values), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_THAT(values, ElementsAre(0.0, 0.0));
  // Both ends of the index range are included: 10 - 3 = 7 and 10 - 4 = 6.
  EXPECT_EQ(calibrator.IndexToMass(3, 4, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(7.0, 6.0));
}

TEST(LinearCalibration, AFlatLineConvertsNothing) {
  const CCalibrator calibrator(CLinearCalibrationConstants(10.0, 0.0));
  calibrator.ClearCalibrationError();
  // Starts with one element to show that a refused conversion still sizes the output to the two
  // indices asked for.
  std::vector<double> values = {1.0};
  EXPECT_EQ(calibrator.IndexToMass(3, 4, values), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_THAT(values, ElementsAre(0.0, 0.0));
}

TEST(LinearCalibration, StartsAtTheLowerRawBound) {
  // 12.9 is cut to point 12, giving 5 + 2 * 12 = 29; a bound below 0 counts as 0 and leaves the
  // line alone.
  for (const auto& [low, massAtZero] : {std::pair(12.9, 29.0), std::pair(-3.7, 5.0)}) {
    CCalibrator calibrator(CLinearCalibrationConstants(5.0, 2.0));
    calibrator.ApplyRawBounds(low, 1000.0);
    EXPECT_EQ(calibrator.RawToMass(0.0), massAtZero);
  }
}

TEST(LinearCalibration, ConvertsVectorsInPlace) {
  const CCalibrator calibrator(CLinearCalibrationConstants(1.0, 2.0));
  std::vector<double> values = {0.0, 1.0, 2.5};
  EXPECT_EQ(calibrator.DIndexToMass(values, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(1.0, 3.0, 6.0));
  EXPECT_EQ(calibrator.MassToDIndex(values, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(0.0, 1.0, 2.5));
  // Bounds in reverse order give the same ascending masses as 3 to 7, from 1 + 2 * 3 = 7 to 1 + 2
  // * 7 = 15.
  EXPECT_EQ(calibrator.IndexToMass(7, 3, values), CQTXError::QTX_OK);
  EXPECT_THAT(values, ElementsAre(7.0, 9.0, 11.0, 13.0, 15.0));
}

}  // namespace
}  // namespace ZELM::QTX
