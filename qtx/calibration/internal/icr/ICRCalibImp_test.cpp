/*
 * Checks ICR calibration through CCalibrator: conversions between index, frequency and mass, cuts
 * of the axis, refusals, fits, tuning by hand and storage. Cell supplies the starting constants,
 * and the tests change single fields before they build a calibrator. Expected values come from the
 * laws written out again, from going there and back, or from numbers worked out by hand.
 */
#include "qtx/calibration/internal/icr/ICRCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/ICRSpaceChargeCorrection.h"
#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CICRCalibrationConstants;
using Vector = std::vector<double>;

// A magnet of 7 tesla.
Constants Cell(int mode, double ml3 = -3e5) {
  Constants constants;
  constants.m_nCalibMode = mode;
  constants.m_dML1 = 1.075e8;
  // ML2 is a mass in modes 3 and 6 but a frequency in modes 0, 1, 4 and 5, hence 0.001 against 4.
  // The linear modes 0 and 4 have no term for ML3.
  constants.m_dML2 = mode % 3 == 0 && mode > 0 ? 0.001 : 4.0;
  constants.m_dML3 = mode % 4 == 0 ? 0.0 : ml3;
  constants.m_bTilt = true;
  constants.m_nTD = 1000;
  constants.m_dFRLow = 50000.0;
  constants.m_dSWh = 500000.0;
  return constants;
}

// Mode 2 is left out because its axis holds plain indices, so the sweep width plays no part.
constexpr int kFrequencyModes[] = {0, 1, 3, 4, 5, 6};
const Vector kMasses = {250.0, 400.0, 700.0, 1200.0, 2000.0};

TEST(ICRCalibration, FollowsTheLawAndTheGridOfItsMode) {
  for (const int mode : kFrequencyModes) {
    // The tiny values of ML3 test the root in modes 1 and 5: a difference divided by ML3 would
    // lose its digits, while q / (f - ML2) passes smoothly into the linear law.
    for (const double ml3 : {-3e5, 1e-3, 1e-30, 0.0}) {
      SCOPED_TRACE(testing::Message() << mode << ' ' << ml3);
      const Constants c = Cell(mode, ml3);
      const CCalibrator calibrator(c);
      const double f = 550000.0 - 100 * 500000.0 / (mode < 4 ? 999 : 1000);
      EXPECT_NEAR(calibrator.IndexToRaw(100), f, 1e-9);
      const double m = calibrator.IndexToMass(100);
      if (mode % 4 == 0) {
        EXPECT_NEAR(m, c.m_dML1 / (f + c.m_dML2), 1e-11);
      } else if (mode % 4 == 1) {
        EXPECT_NEAR(f, c.m_dML2 + c.m_dML1 / m + ml3 / m / m, 1e-8);
      } else {
        EXPECT_NEAR(m, c.m_dML2 + c.m_dML1 / f + ml3 / f / f, 1e-11);
      }
      Vector values;
      calibrator.IndexToMass(100, 101, values);
      EXPECT_EQ(values[0], m);
      EXPECT_EQ(calibrator.MassToDIndex(values, values), CQTXError::QTX_OK);
      EXPECT_NEAR(values[1], 101.0, 1e-9);
      EXPECT_EQ(calibrator.MassToIndex(m), 100);
    }
  }
}

TEST(ICRCalibration, KeepsIndicesOnItsAxis) {
  CCalibrator calibrator(Cell(4));
  // The last point takes the frequency of index 998, 550000 - 998 * 500 = 51000 Hz. Beyond the
  // ends, 1e6 Hz would be index -900 and is held at 0, and 0 Hz would be 1100 and is held at 999.
  EXPECT_EQ(calibrator.IndexToRaw(999), calibrator.IndexToRaw(998));
  EXPECT_EQ(calibrator.RawToDIndex(1e6), 0.0);
  EXPECT_EQ(calibrator.RawToIndex(0.0), 999);
  calibrator.SetIndexOffset(10);
  // The offset comes off before rounding: 12.5 - 10 = 2.5 gives 3. The last index moves with it,
  // to 1000 - 1 - 10 = 989.
  EXPECT_EQ(calibrator.RawToIndex(550000.0 - 12.5 * 500.0), 3);
  EXPECT_EQ(calibrator.RawToIndex(0.0), 989);

  Constants direct = Cell(2, 100.0);
  direct.m_dML2 = 2000.0;
  EXPECT_EQ(CCalibrator(direct).IndexToMass(250), 600.0);
  EXPECT_EQ(CCalibrator(direct).MassToIndex(600.0), 250);
}

// With the wrong sign of ML2, the mass is infinite at 20 Hz.
TEST(ICRCalibration, MassesRiseOnAnAxisThatPassesInfiniteMass) {
  for (const int mode : {0, 1, 4, 5}) {
    Constants cell = Cell(mode);
    cell.m_dML2 = mode % 4 == 0 ? -20.0 : 20.0;
    cell.m_nTD = 100000;
    // The axis now runs from 500000 Hz to near 0 in steps of about 5 Hz, so its last few points
    // lie below 20 Hz. They have to stay at the lowest frequency that has a mass, about 1e12, or
    // the masses would not be sorted and finite.
    cell.m_nDM = 1;
    CICRSpaceChargeCorrectionCalibrationConstants corrected;
    corrected.Set_ICRCalibConstant(cell);
    for (const CCalibrator& calibrator : {CCalibrator(cell), CCalibrator(corrected)}) {
      Vector masses;
      EXPECT_EQ(calibrator.IndexToMass(0, cell.m_nTD - 1, masses), CQTXError::QTX_OK);
      EXPECT_TRUE(std::ranges::is_sorted(masses)) << mode;
      // This estimate leaves out ML3, which in modes 1 and 5 changes the mass by about ML3 / ML1 =
      // -0.003.
      EXPECT_NEAR(masses[99000], 1.075e8 / (calibrator.IndexToRaw(99000) - 20.0), 0.01);
      EXPECT_TRUE(std::isfinite(masses.back()));
    }
    const CCalibrator calibrator(cell);
    EXPECT_EQ(calibrator.RawToMass(10.0), 0.0);
    EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::CALIBRATOR_ARGUMENT);
  }
}

TEST(ICRCalibration, CutsItsAxisToTheBounds) {
  CCalibrator calibrator(Cell(4));
  // The bounds may come in either order. From 50000 Hz, trunc(150100 / 500 + 1) = 301 steps lead
  // to 200500 Hz, and trunc(99600 / 500 + 1) = 200 steps follow, so the new top is 300500 Hz.
  calibrator.ApplyRawBounds(300100.0, 200100.0);
  const auto cut = ConstantsOf<Constants>(calibrator);
  EXPECT_EQ(cut.m_dFRLow, 200500.0);
  EXPECT_EQ(cut.m_nTD, 200);
  EXPECT_EQ(calibrator.IndexToRaw(1), 300000.0);
  // Every data point keeps its frequency.
  for (const int mode : kFrequencyModes) {
    for (const int endsAtZero : {0, 1}) {
      Constants constants = Cell(mode);
      constants.m_nDM = endsAtZero;
      const CCalibrator whole(constants);
      CCalibrator part = whole;
      part.ApplyRawBounds(200100.0, 300100.0);
      // The new point 0 must fall on a whole index of the old axis, or the cut would have moved
      // the grid.
      const double first = whole.RawToDIndex(part.IndexToRaw(0));
      EXPECT_NEAR(first, std::round(first), 1e-6) << mode;
      for (const int i : {1, 50, 190}) {
        EXPECT_NEAR(part.IndexToRaw(i), whole.IndexToRaw(static_cast<int>(first + 0.5) + i), 1e-6);
      }
    }
  }
}

TEST(ICRCalibration, RefusesWhatHasNoCounterpart) {
  Constants withoutWidth = Cell(4);
  withoutWidth.m_dSWh = 0.0;
  // At 1e11 the discriminant is negative in mode 5 for the mass and in mode 6 for the frequency.
  // At 0.001 Hz mode 6 is on the branch where mass rises with frequency, as 1.075e5 - 6e5 < 0.
  // Mode 13 is no plain mode.
  const struct {
    Constants constants;
    double (CCalibrator::*convert)(double) const;
    double value;
    CQTXError::ERRORCODES code;
  } cases[] = {{Cell(4), &CCalibrator::MassToRaw, 0.0, CQTXError::CALIBRATOR_ARGUMENT},
               {Cell(5), &CCalibrator::RawToMass, 1e11, CQTXError::CALIBRATOR_ARGUMENT},
               {Cell(6), &CCalibrator::RawToMass, 1e-3, CQTXError::CALIBRATOR_ARGUMENT},
               {Cell(6), &CCalibrator::MassToRaw, 1e11, CQTXError::CALIBRATOR_PARAMETER},
               {Cell(13), &CCalibrator::RawToDIndex, 1e5, CQTXError::CALIBRATOR_CALIBMODE},
               {withoutWidth, &CCalibrator::RawToDIndex, 1e5, CQTXError::CALIBRATOR_PARAMETER}};
  for (const auto& [constants, convert, value, code] : cases) {
    const CCalibrator calibrator(constants);
    EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
    EXPECT_EQ((calibrator.*convert)(value), 0.0);
    EXPECT_EQ(calibrator.GetCalibrationError(), code);
  }
}

TEST(ICRCalibration, FitsAndCorrectionsRestoreTheMasses) {
  for (const int mode : kFrequencyModes) {
    SCOPED_TRACE(mode);
    Vector frequencies;
    CCalibrator(Cell(mode)).MassToRaw(kMasses, frequencies);
    const auto expectRestored = [&](Constants start, int fit) {
      CCalibrator calibrator(start);
      ASSERT_TRUE(calibrator.Calibrate(CCalibrator::ENUM_CALIB_MODE(fit), frequencies, kMasses));
      EXPECT_LT(calibrator.CalcStdDevInPPM(frequencies, kMasses), 1e-3) << fit;
    };
    Constants start = Cell(mode);
    start.m_dML1 *= 1.00002;
    expectRestored(start, CCalibrator::CALIB_COMMON_SCALE);
    // Starting from the other root makes modes 1 and 5 depend on ChooseRoot, as StoreIn sets only
    // the coefficients.
    start.m_bTilt = false;
    start.m_dML2 = start.m_dML3 = 0.0;
    expectRestored(start, CCalibrator::CALIB_DEFAULT);
    start = Cell(mode);
    // A common shift can make up for an error in ML2 only where ML2 is a frequency offset. In
    // modes 3 and 6 it moves ML3 instead.
    if (mode != 3 && mode != 6) start.m_dML2 += 3.0;
    for (double& frequency : frequencies) frequency += 2.0;
    expectRestored(start, CCalibrator::CALIB_COMMON_SHIFT);
    EXPECT_FALSE(CCalibrator(start).Calibrate(Vector{1e5, 2e5, 0.0}, Vector{1000.0, 500.0, 1.0}));
    start.m_dML1 = 0.0;
    EXPECT_FALSE(
        CCalibrator(start).Calibrate(CCalibrator::CALIB_COMMON_SHIFT, frequencies, kMasses));
  }
}

// Its frequencies are those of a spring: m = ML3 / f^2.
TEST(ICRCalibration, OneLockMassScalesAnOrbitalTrap) {
  for (const int mode : {3, 6}) {
    Constants trap = Cell(mode, 1.4e14);
    trap.m_dML1 = trap.m_dML2 = 0.0;
    CCalibrator calibrator(trap);
    const double frequency = std::sqrt(1.4e14 / 445.12);
    // One pair is enough, since with ML1 and ML2 at 0 the scale acts on ML3 alone. Half the
    // frequency then means four times the mass.
    ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_COMMON_SCALE, Vector{frequency},
                                     Vector{445.12 * 1.00001}));
    EXPECT_NEAR(calibrator.RawToMass(0.5 * frequency), 4.0 * 445.12 * 1.00001, 1e-9);
  }
}

TEST(ICRCalibration, ACommonShiftOfNoisyPairsLeavesTheOtherConstants) {
  for (const int mode : kFrequencyModes) {
    Vector frequencies;
    CCalibrator calibrator(Cell(mode));
    calibrator.MassToRaw(kMasses, frequencies);
    const double errors[] = {0.5, -0.3, 0.1, -0.5, 0.2};  // their mean is 0
    for (std::size_t i = 0; i < frequencies.size(); ++i) frequencies[i] += 2.0 + errors[i];
    ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_COMMON_SHIFT, frequencies, kMasses));
    Constants expected = Cell(mode), shifted = ConstantsOf<Constants>(calibrator);
    // The 2 Hz go into one constant: ML2 falls by 2 in the linear law and rises by 2 in the
    // parabola of the mass, while ML3 rises by ML1 * 2 = 2.15e8 in that of the frequency.
    double Constants::*term = mode % 3 == 0 && mode > 0 ? &Constants::m_dML3 : &Constants::m_dML2;
    const double step = mode % 3 == 0 && mode > 0 ? 2.0 * 1.075e8 : mode % 4 == 0 ? -2.0 : 2.0;
    EXPECT_NEAR(shifted.*term, expected.*term + step, 1e-6 * std::abs(step)) << mode;
    shifted.*term = expected.*term;
    EXPECT_EQ(shifted, expected) << mode;
  }
}

TEST(ICRCalibration, ADamagedFrequencyNeverMovesTheMasses) {
  for (const int mode : kFrequencyModes) {
    Vector frequencies;
    CCalibrator(Cell(mode)).MassToRaw(kMasses, frequencies);
    frequencies[0] = 1e300;
    for (const auto fit : {CCalibrator::CALIB_DEFAULT, CCalibrator::CALIB_COMMON_SHIFT,
                           CCalibrator::CALIB_COMMON_SCALE}) {
      SCOPED_TRACE(testing::Message() << mode << ' ' << fit);
      CCalibrator calibrator(Cell(mode));
      // The scale goes by the pairs that have a mass.
      EXPECT_EQ(calibrator.Calibrate(fit, frequencies, kMasses),
                fit == CCalibrator::CALIB_COMMON_SCALE);
      EXPECT_NEAR(calibrator.RawToMass(frequencies[2]), kMasses[2], 1e-6);
    }
  }
}

TEST(ICRCalibration, IsTunedByHand) {
  CCalibrator calibrator(Cell(4));
  double low = 1.0, high = 1.0;
  EXPECT_EQ(calibrator.Set_DeCALConstant(10.0), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.Set_DistCALConstant(1e8), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.RawToMass(99990.0), 1000.0);
  calibrator.Get_DeCALConstantRange(low, high);
  EXPECT_EQ(std::pair(low, high), std::pair(-40.0, 60.0));
  EXPECT_EQ(CCalibrator(Cell(3)).Get_DeCALConstantRange(low, high),
            CQTXError::CALIBRATOR_NOIMPLEMENTATION);
  EXPECT_EQ(high, 0.0);
  // Mode 3 lacks kDistCAL in the table of modes, but PlainICRMode adds it.
  EXPECT_EQ(CCalibrator(Cell(3)).Get_DistCALConstant(low), CQTXError::QTX_OK);
}

TEST(ICRCalibration, IsStored) {
  ExpectToBeStored(CCalibrator(Cell(5)), 56);
  // The text begins with ML3, ML2 and ML1, in this order. The vector at the end of the V2 text
  // leaves the constants the same.
  const std::string values = ".0CICRCalibrationConstants -3e5 4 1.075e8 1 1000 5 0 50000 500000 ";
  EXPECT_EQ(FromText<Constants>("V1" + values), Cell(5));
  EXPECT_EQ(FromText<Constants>("V2" + values + "V1.0VectorDouble 0 1 2 0 3"), Cell(5));
}

}  // namespace
}  // namespace ZELM::QTX
