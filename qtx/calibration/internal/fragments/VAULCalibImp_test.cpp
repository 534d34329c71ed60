/*
 * Tests the VAUL calibration on one quadratic law whose masses and times can be worked out by
 * hand. Spectrum builds the constants of that law for a chosen parent and range, and the tests
 * convert, fit, shift and store calibrators made from them. Fits are given masses computed from
 * the law itself, so any deviation comes from the fit.
 */
#include "qtx/calibration/internal/fragments/VAULCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CVAULCalibrationConstants;
using Vector = std::vector<double>;

// Point i lies at time 12000 + i, so index 8000 is at 20000 and the last index, 16000, at 28000.
const CTOFCalibrationConstants kTOF(12000.0, 1.0, 0.0, 1e6, 0.0);

// Of the parent 1600: mass = 5 + 0.01 t + 4e-6 t^2, with t the flight time after 10000.
Constants Spectrum(double parent = 1600.0, bool openRange = false) {
  Constants constants;
  // The coefficients belong to powers of the root of t, so t has the third and t^2 the fifth. At t
  // = 10000 the mass is 5 + 100 + 400 = 505.
  constants.Set_CalibData({5.0, 0.0, 0.01, 0.0, 4e-6}, 1600.0, 1000.0, 20000.0);
  constants.Set_MeasData(kTOF, parent, 10000.0, 0, 16000, openRange);
  return constants;
}

TEST(VAULCalibration, ScalesItsLawToTheParent) {
  EXPECT_NEAR(CCalibrator(Spectrum()).IndexToMass(8000), 505.0, 1e-10);
  // A quarter of the parent mass divides masses by 4 and times by 2, the root of 4. The corrected
  // time 5000 thus stands for 10000 in the law of 1600.
  EXPECT_NEAR(CCalibrator(Spectrum(400.0)).RawToMass(15000.0), 505.0 / 4.0, 1e-10);
  CCalibrator calibrator(Spectrum(400.0));
  const CCalibrator reference(Spectrum(1600.0, true));
  ASSERT_EQ(calibrator.AdaptToReference(reference, {}), CQTXError::QTX_OK);
  EXPECT_EQ(calibrator, CCalibrator(Spectrum(400.0, true)));

  Constants falling = Spectrum();
  // The slope 0.01 - 8e-6 t turns negative at t = 1250, inside the domain, so the law has no
  // single inverse there.
  falling.Set_CalibData({5.0, 0.0, 0.01, 0.0, -4e-6}, 1600.0, 1000.0, 20000.0);
  EXPECT_EQ(falling.CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
  falling.Set_CalibData({}, 1600.0, 1000.0, 20000.0);
  EXPECT_EQ(falling.m_nOrder, 0u);
}

TEST(VAULCalibration, FindsFlightTimesWithinItsRangeOrAnywhere) {
  for (const bool openRange : {false, true}) {
    const CCalibrator calibrator(Spectrum(1600.0, openRange));
    Vector times;
    // The mass 19 = 5 + 10 + 4 belongs to t = 1000, before the first point, and 1805 = 5 + 200 +
    // 1600 to t = 20000, after the last one.
    EXPECT_EQ(calibrator.MassToRaw({505.0, 19.0, 1805.0}, times), CQTXError::QTX_OK);
    EXPECT_THAT(times,
                testing::Pointwise(testing::DoubleNear(1e-4),
                                   openRange ? Vector{2e4, 11000.0, 3e4} : Vector{2e4, 0.0, 0.0}));
    // A fresh calibrator has to widen its interval by itself, without help from the call above.
    EXPECT_NEAR(CCalibrator(Spectrum(1600.0, openRange)).MassToRaw(1805.0), times[2], 1e-4);
  }
}

TEST(VAULCalibration, IsFittedToSixPairsAndShiftedByOne) {
  const Vector times = {13000, 15000, 17000, 19000, 21000, 23000, 25000, 27000};
  Vector masses;
  CCalibrator(Spectrum()).RawToMass(times, masses);
  Constants start = Spectrum();
  // A law and a domain far from the right ones, so that the fit has to replace both.
  start.Set_CalibData({0.0, 1.0}, 1600.0, 1.0, 2.0);
  CCalibrator calibrator(start);
  // The shorter vector decides: five times make five pairs, whatever the number of masses.
  EXPECT_FALSE(CCalibrator(start).Calibrate(Vector(times.begin(), times.begin() + 5), masses));
  ASSERT_TRUE(calibrator.Calibrate(times, masses));
  EXPECT_NEAR(calibrator.RawToMass(20000.0), 505.0, 1e-4);

  const double measured = calibrator.RawToMass(20000.0);
  EXPECT_EQ(calibrator.Recalibrate({506.0}, {measured}, 0), CQTXError::QTX_OK);
  EXPECT_NEAR(calibrator.RawToMass(20000.0), 506.0, 1e-5);
  // No flight time in the range gives this mass, so there is nothing to shift by.
  EXPECT_EQ(calibrator.Recalibrate({506.0}, {1e6}, 0), CQTXError::CALIBRATOR_ARGUMENT);
}

TEST(VAULCalibration, SixPairsGiveTheMassesBetweenThemToo) {
  const Vector times = {13000, 16000, 18000, 21000, 24000, 27000};
  Vector masses;
  CCalibrator(Spectrum()).RawToMass(times, masses);
  CCalibrator calibrator(Spectrum());
  ASSERT_TRUE(calibrator.Calibrate(times, masses));
  // The sixth power is not determined by six pairs but keeps its place. The law needs only powers
  // up to the fourth, which is why the masses between the pairs agree as well.
  EXPECT_EQ(ConstantsOf<Constants>(calibrator).m_vdCalibCoefficients.size(), 7u);
  for (const double time : {14500.0, 20000.0, 25500.0}) {
    EXPECT_NEAR(calibrator.RawToMass(time), CCalibrator(Spectrum()).RawToMass(time), 1e-3);
  }
}

TEST(VAULCalibration, AFitHoldsForTheParentOfItsSpectrumAndServesForOthers) {
  const Vector times = {11000, 12000, 13000, 14000, 15000, 16000, 17000, 18000};
  Vector masses, fitted;
  CCalibrator(Spectrum(400.0)).RawToMass(times, masses);
  CCalibrator calibrator(Spectrum(400.0));
  ASSERT_TRUE(calibrator.Calibrate(times, masses));
  calibrator.RawToMass(times, fitted);
  EXPECT_THAT(fitted, testing::Pointwise(testing::DoubleNear(1e-4), masses));

  CCalibrator other(Spectrum());
  other.AdaptToReference(calibrator, {});
  // For the parent 1600 the corrected time 5000 gives 5 + 50 + 100 = 155. It corresponds to 2500
  // at the parent 400, within the fitted times of 1000 to 8000.
  EXPECT_NEAR(other.RawToMass(15000.0), 155.0, 1e-3);
}

TEST(VAULCalibration, IsStored) {
  Constants constants = Spectrum(900.0);
  // Differs from the measured correction of 10000, so that mixing up the two would show.
  constants.Set_TimeCorr(10001.0);
  ExpectToBeStored(CCalibrator(constants), 104 + 5 * 8);

  std::ostringstream out;
  out << constants;
  const std::string values = out.str().substr(4), none = "V1.0VectorDouble 0 ";
  EXPECT_EQ(FromText<Constants>("V2.1" + values + "0 " + none + "1 2 1 7"), constants);
  std::string older = values;
  // The older texts lack the flag for the open range, which follows the last index; without it the
  // range is closed.
  older.replace(older.find(" 16000 0 "), 9, " 16000 ");
  EXPECT_EQ(FromText<Constants>("V2.0" + older + "0 " + none + "1 2 1 7"), constants);
  EXPECT_EQ(FromText<Constants>("V1.0" + older + none + none + none + none + "0 1 7"), constants);
}

}  // namespace
}  // namespace ZELM::QTX
