/*
 * Checks how calibrators behave with refused standards, open or reversed limits, ranges at the
 * edge of int and corrections that hold NaN. Most tests build a time-of-flight calibrator from
 * five constants, provoke the fault, and then look at the returned code as well as the state left
 * behind. That state matters as much as the code: old constants must go on working, outputs must
 * keep their length, and an error must survive being written and read.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <memory>
#include <sstream>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/TOF2CalibrationConstants.h"

// What a calibrator does with input that gives no calibration, and after it.

namespace ZELM::QTX {
namespace {

using Vector = std::vector<double>;

CCalibrator TOF(double delay, double interval, double c0, double c1, double c2) {
  return CCalibrator(CTOFCalibrationConstants(delay, interval, c0, c1, c2));
}

TEST(CalibratorFaults, FlightTimesThatFallWithTheRootOfTheMassAreNoCalibration) {
  // The raw values rise, but faster than the roots of the masses: by about 2650 per unit of root
  // and then by 3040. A parabola in the root through all three points therefore slopes downwards
  // at root zero.
  CCalibrator calibrator = TOF(0.0, 1.0, 0.0, 1e6, 0.0);
  EXPECT_FALSE(calibrator.Calibrate(Vector{10000, 19900, 30150}, Vector{1000, 1250, 1500}));
}

TEST(CalibratorFaults, ARefusedCalibrationLeavesTheDataAxis) {
  CCalibrator calibrator = TOF(20000.0, 0.5, 250.0, 1.3e6, -0.004);
  EXPECT_FALSE(calibrator.Calibrate(std::vector<int>{16000}, {-1.0}));
  // Succeeds only if the refused call before it has left intact what turns index 16000 into a raw
  // value.
  ASSERT_TRUE(calibrator.Calibrate(std::vector<int>{16000}, {1000.0}));
  EXPECT_NEAR(calibrator.IndexToMass(16000), 1000.0, 1e-9);
}

// Two masses, three times each, leave no say about a curvature, though the raw values all differ.
TEST(CalibratorFaults, StandardsThatWereMeasuredSeveralTimesCountOnce) {
  const CTOFCalibrationConstants tof(10000.0, 0.5, 150.0, 4e5, 0.0);
  CHalvornCalibrationConstants trap;
  trap.m_dMassPerRaw = 0.1;
  trap.m_dPointsPerRaw = 1.0;
  CICRCalibrationConstants cell;
  cell.m_nCalibMode = 6;
  cell.m_dML1 = 1e8;
  const Vector standards = {500.0, 500.0, 500.0, 1500.0, 1500.0, 1500.0};
  // The first entry spells out the pair type, so that the others can be plain braces. The flag
  // tells whether two distinct masses are enough for that type of constants.
  for (const auto& [calibrated, isDetermined] :
       {std::pair(CCalibrator(tof), true),
        {CCalibrator(CTOF2CalibrationConstants(tof)), true},
        {CCalibrator(trap), true},
        {CCalibrator(cell), false}}) {
    SCOPED_TRACE(calibrated.GetStrategyID());
    Vector raw;
    calibrated.MassToRaw(standards, raw);
    // Spreads the three readings of each mass by factors of 1, 1.000003 and 1.000006, so that no
    // two raw values are equal.
    for (std::size_t i = 0; i < raw.size(); ++i) raw[i] *= 1.0 + 3e-6 * (i % 3);
    CCalibrator calibrator = calibrated;
    EXPECT_EQ(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, raw, standards), isDetermined);
    // Holds after a refusal too, because the copy then still has the constants it started with.
    EXPECT_NEAR(calibrator.RawToMass(calibrated.MassToRaw(1000.0)), 1000.0, 0.01);
  }
}

TEST(CalibratorFaults, SegmentsOfPointWidthsAreFoundFarFromTheFirstGuess) {
  const CCalibrator calibrator = TOF(30000.0, 4.0, 250.0, 1.3e6, 0.0);
  std::vector<unsigned int> starts, widths;
  ASSERT_EQ(CCalibrationTools().CalcPointWidth(calibrator, 0, 80000, 500.0, 2, starts, widths),
            CQTXError::QTX_OK);
  ASSERT_GT(widths.size(), 70u);
  // Starts at 1 because the first segment begins where the range does, not where the width
  // changes.
  for (std::size_t i = 1; i < widths.size(); ++i) {
    // A peak lasts for the flight time over twice the resolution.
    const double points = (calibrator.IndexToRaw(starts[i]) - 250.0) / 1000.0 / 4.0;
    // Widths are rounded, so a segment starts half a point below its width: a raw value of 30250
    // gives 7.5 points, where width 8 begins.
    EXPECT_NEAR(points, widths[i] - 0.5, 0.102);
  }
  EXPECT_EQ(CCalibrationTools().CalcPointWidth(CCalibrator(), 0, 100, 1.0, starts, widths),
            CQTXError::CALIBRATOR_NOTINIT);
}

TEST(CalibratorFaults, WidthsHoldWithOpenAndWithReversedLimits) {
  CCalibrator calibrator = TOF(20000.0, 0.5, 250.0, 1.3e6, -0.004);
  double expected = 0.0, width = 0.0;
  calibrator.MassWidthToIndex(1000.0, 1.0, expected);
  for (const auto& [min, max] : {std::pair(10, -1), {-1, 50000}, {50000, 10}}) {
    calibrator.SetIndexLimits(min, max);
    EXPECT_EQ(calibrator.MassWidthToIndex(1000.0, 1.0, width), CQTXError::QTX_OK);
    EXPECT_NEAR(width, expected, 1e-9);
  }
  // The last, reversed limits are still set. This interval is far wider than their range, so the
  // width comes from the average density of points.
  calibrator.MassWidthToIndex(1000.0, 1e5, width);
  EXPECT_GT(width, 0.0);
}

TEST(CalibratorFaults, OutputsHaveTheirLength) {
  Vector values;
  // The count must come out as 1 without any step past INT_MAX.
  EXPECT_EQ(TOF(0.0, 1.0, 0.0, 1e6, 0.0).IndexToMass(INT_MAX, INT_MAX, values), CQTXError::QTX_OK);
  EXPECT_EQ(values.size(), 1u);

  const CCalibrator withoutAxis = TOF(0.0, 0.0, 0.0, 1e6, 0.0);
  // Cleared so that the code checked next stems from the conversion itself and not from the
  // construction with an interval of zero.
  withoutAxis.ClearCalibrationError();
  EXPECT_EQ(withoutAxis.RawToDIndex({1.0, 2.0}, values), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(values.size(), 2u);
}

TEST(CalibratorFaults, ACorrectionWithNaNIsInvalidWhileItIsInUse) {
  CCalibrator calibrator = TOF(20000.0, 0.5, 250.0, 1.3e6, 0.0);
  calibrator.SetKWBData(CKWBData({0.0, NAN}, 0.0, 0.0, 500.0, 3000.0, true));
  Vector masses;
  EXPECT_EQ(calibrator.IndexToMass(0, 1, masses), CQTXError::CALIBRATOR_DATAINVALID);

  std::vector<unsigned char> blob;
  calibrator.Serialize(blob);
  // Deserialize hands over a plain pointer, which the unique_ptr frees after the check.
  EXPECT_EQ(std::unique_ptr<CCalibrator>(CCalibrator::Deserialize(blob))->GetCalibrationError(),
            CQTXError::CALIBRATOR_DATAINVALID);
  std::stringstream text;
  CCalibrator read;
  text << calibrator;
  text >> read;
  EXPECT_EQ(read.GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);

  // The constants themselves are valid, so the error has to go once the correction is no longer
  // applied.
  calibrator.SetKWBUse(false);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
}

}  // namespace
}  // namespace ZELM::QTX
