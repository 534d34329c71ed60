/*
 * Checks the VAUL2 calibration against made-up fragments whose masses and flight times are known
 * beforehand. Calibration data for a few parents goes into a calibrator as pointers, and flight
 * times of another parent or mass are then turned back into masses. The later tests start from
 * ready constants instead and check interpolation, recalibration, storage and adaptation. The data
 * has to outlive the calibration, since errors and debug text are read from it afterwards.
 */
#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/Vaul2CalibrateData.h"
#include "qtx/testing/StoredCalibrators.h"
#include "qtx/testing/Vaul2Instrument.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CVaul2CalibrationConstants;
using testing::HasSubstr;
using Vector = std::vector<double>;

// Entry 0 has a mass of exactly 60, which the fit excludes, so 14 fragments count, evenly spaced
// from 70 up to the parent itself. For a parent of 1500, entry 5 is 70 + 1430 * 4 / 13 = 510.
CVaul2CalibrateData Fragments(double parent) {
  Vector times, masses;
  for (int i = 0; i <= 14; ++i) {
    masses.push_back(i == 0 ? 60.0 : std::lerp(70.0, parent, (i - 1) / 13.0));
    times.push_back(
        i == 0 ? 0.0 : FragmentFlightTime(masses.back(), parent));  // the first does not count
  }
  CVaul2CalibrateData data;
  data.Set_RawData(times);
  data.Set_RefData(masses);
  data.Set_ParentMass(parent);
  data.Set_VAULTime(VaulTime(parent));
  return data;
}

TEST(Vaul2Calibration, PredictsTheFragmentsOfAnUnseenParent) {
  constexpr double kParent = 1700.0;
  for (const unsigned int code : {0, 1, 2, 3, 4, 5, 11, 14, 15, 20}) {
    for (const bool usePolynomialRange : {false, true}) {
      SCOPED_TRACE(testing::Message() << code << ' ' << usePolynomialRange);
      std::vector<CVaul2CalibrateData> parents = {Fragments(2465.0), Fragments(1046.0),
                                                  Fragments(1500.0), Fragments(3100.0),
                                                  Fragments(2000.0)};
      // The fit reads its settings from the first VAUL2 element alone, so the other parents need
      // none.
      parents[0].Set_PolynomialDegrees({4, 3, 5, code});
      // One time against 15 masses makes the fit skip this parent, and four local polynomials
      // remain.
      parents[4].Set_RawData({1.0});  // left out
      std::vector<CBaseCalibrateData*> data = {nullptr};
      for (auto& parent : parents) data.push_back(&parent);
      CCalibrator calibrator(Vaul2Measurement(kParent, usePolynomialRange));
      ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
      const auto constants = ConstantsOf<Constants>(calibrator);
      EXPECT_EQ(constants.m_vLocalPolynomials.size(), 4u);
      // Above 10 the code keeps the global polynomial and its last digit decides the rest. So 15
      // acts as 5 and fits no C0 polynomial, while 20 acts as 0 and does.
      EXPECT_EQ(constants.m_vdC0Coefficients.empty(), code % 10 == 3 || code % 10 == 5);

      const Vector truth = {1650.0, 120.0, 1234.5, 500.0};
      Vector times, masses;
      for (const double mass : truth) times.push_back(FragmentFlightTime(mass, kParent));
      EXPECT_EQ(calibrator.RawToMass(times, masses), CQTXError::QTX_OK);
      for (std::size_t i = 0; i < truth.size(); ++i) {
        EXPECT_NEAR(masses[i], truth[i], 1e-3);
        EXPECT_NEAR(calibrator.RawToMass(times[i]), masses[i], 1e-5);
        EXPECT_NEAR(calibrator.MassToRaw(masses[i]), times[i], 1e-4);
      }
      parents[1].Get_Error(masses);
      EXPECT_NEAR(masses.at(5), 0.0, 1.0);
    }
  }
}

TEST(Vaul2Calibration, TheGlobalPolynomialMakesUpForSimpleLocalOnes) {
  double errors[2];
  for (const bool keepsGlobal : {false, true}) {
    CVaul2CalibrateData light = Fragments(1500.0), heavy = Fragments(1900.0);
    // Both codes fit the global polynomial and leave out C0, but only 15 applies it to the final
    // local polynomials. Those are mere parabolas here, so the correction has errors left to
    // remove.
    light.Set_PolynomialDegrees({6, 2, 2, keepsGlobal ? 15u : 5u});
    light.Set_DebugMode(1);
    std::vector<CBaseCalibrateData*> data = {&light, &heavy};
    CCalibrator calibrator(Vaul2Measurement(1700.0));
    ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
    Vector times, masses;
    calibrator.RawToMass({FragmentFlightTime(1690.0, 1700.0), FragmentFlightTime(300.0, 1700.0)},
                         masses);
    errors[keepsGlobal] = std::abs(masses[0] - 1690.0) + std::abs(masses[1] - 300.0);
    // Ten turns count from 0, so 9 is the last, and parents are traced by ascending mass, which
    // puts 1500 first.
    EXPECT_THAT(light.Get_DebugInfo().str(), HasSubstr("Loop:9\nParent;TVaul;\n1500;"));
    EXPECT_THAT(light.Get_DebugInfo().str(), HasSubstr("VAUL2 calibration Done. ErrorCode:1\n"));
  }
  EXPECT_LT(errors[1], 0.2 * errors[0]);
}

TEST(Vaul2Calibration, AFitTakesTheKWBCorrectionIntoAccount) {
  CVaul2CalibrateData fragments = Fragments(1700.0);
  fragments.Set_PolynomialDegrees({4, 3, 5, 0});
  std::vector<CBaseCalibrateData*> data = {&fragments};
  CCalibrator calibrator(Vaul2Measurement(1700.0));
  // The correction has to be set before the calibration, because the fit takes it out of the
  // reference masses before it fits them.
  calibrator.SetKWBData(CKWBData({0.0, 5e-5}, 0.0, 0.0, 50.0, 3000.0, true));
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
  EXPECT_NEAR(calibrator.RawToMass(FragmentFlightTime(1234.5, 1700.0)), 1234.5, 1e-3);
  Vector errors;
  fragments.Get_Error(errors);
  EXPECT_NEAR(errors.at(5), 0.0, 0.1);
}

TEST(Vaul2Calibration, CopesWithFewDataAndHugeOrders) {
  CVaul2CalibrateData only = Fragments(1500.0), empty;
  // This order fits an unsigned int but not an int. The number of distinct masses has to limit it
  // first, here to a degree of at most 13.
  only.Set_PolynomialDegrees({4'000'000'000, 3, 3});
  std::vector<CBaseCalibrateData*> data = {&only};
  CCalibrator calibrator(Vaul2Measurement(1700.0));
  ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
  EXPECT_NEAR(calibrator.RawToMass(FragmentFlightTime(500.0, 1700.0)), 500.0, 0.01);

  // The empty data gives no parent to fit, and a failed calibration must leave the earlier
  // constants in place.
  const CCalibrator before = calibrator;
  data = {&empty};
  EXPECT_FALSE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
  EXPECT_FALSE(calibrator.Calibrate(CCalibrator::CALIB_LINEAR, data));
  EXPECT_EQ(calibrator, before);
}

TEST(Vaul2Calibration, WidensARangeFarBelowZeroInFewSteps) {
  Constants constants = Vaul2Measurement(1600.0);
  // The time above the VAUL time is 18000, so the root of the mass is 18000 / 900 = 20 and the
  // mass 400. That root lies about 1e13 above the range given here, so the search has to widen it
  // enormously.
  constants.Set_CalibData({{{0.0, 900.0}, 1600.0, -2e13, -1e13}}, {}, {}, 0, 0);
  EXPECT_NEAR(CCalibrator(constants).RawToMass(VaulTime(1600.0) + 18000.0), 400.0, 1.0);
}

TEST(Vaul2Calibration, InterpolatesBetweenTheNeighbouringParents) {
  const std::vector<CCalibPolynomial> locals = {{{0.0, 1.0}, 1000.0, 1.0, 30.0},
                                                {{0.0, 2.0}, 2000.0, 1.0, 40.0}};
  // A parent of 1250 lies a quarter of the way from 1000 to 2000, so mode 0 gives a slope of 1 +
  // 0.25 * (2 - 1) = 1.25, linear in the mass and not in its root. Modes 1 and 3 take the slope of
  // the parent at 1000. The constant 7 comes from the C0 polynomial, which mode 3 does not use.
  for (const auto& [mode, constant, slope] :
       {std::tuple(0, 7.0, 1.25), {1, 7.0, 1.0}, {3, 0.0, 1.0}}) {
    Constants constants = Vaul2Measurement(1250.0);
    constants.Set_CalibData(locals, {}, {7.0}, mode, 0);
    EXPECT_THAT(constants.Get_VaulPolynomial().m_vdCoefficients,
                testing::ElementsAre(constant, testing::DoubleEq(slope)));
  }
}

TEST(Vaul2Calibration, IsRecalibratedByOnePairOrBySeveral) {
  CCalibrator calibrator(ExactVaul2Constants(1700.0));
  const double late = FragmentFlightTime(500.0, 1700.0) + 20.0;
  EXPECT_EQ(calibrator.Recalibrate({500.0}, {calibrator.RawToMass(late)}, 0), CQTXError::QTX_OK);
  EXPECT_NEAR(ConstantsOf<Constants>(calibrator).m_dTimeCorr, VaulTime(1700.0) + 20.0, 1e-4);

  // The times below are off by 4.2 at mass 300 and by 9.8 at 1700, which no single shift can make
  // up for.
  const Vector truth = {300.0, 900.0, 1700.0};
  Vector times, measured;
  for (const double mass : truth)
    times.push_back(FragmentFlightTime(mass, 1700.0) + 3.0 + 0.004 * mass);
  calibrator.RawToMass(times, measured);
  EXPECT_EQ(calibrator.Recalibrate(truth, measured, 0), CQTXError::QTX_OK);
  calibrator.RawToMass(times, measured);
  EXPECT_THAT(measured, testing::Pointwise(testing::DoubleNear(1e-5), truth));
  // Two pairs that share one reference mass are refused.
  EXPECT_EQ(calibrator.Recalibrate({1700.0, 1700.0}, {1700.0, 1701.0}, 0),
            CQTXError::CALIBRATOR_ARGUMENT);
}

TEST(Vaul2Calibration, IsStoredAndAdapted) {
  ExpectToBeStored(CCalibrator(ExactVaul2Constants(1700.0)), 100 + (32 + 2 * 8) + (32 + 4 * 8));
  // The text breaks off after a huge number. Any other exception, such as a failed allocation,
  // would fail the test.
  EXPECT_THROW(
      FromText<Constants>(
          "V1.0CVaul2CalibrationConstants V3.0CTOFCalibrationConstants 0 1 0 1 0 2 2000000000"),
      CQTXSerializeException);
  CCalibrator calibrator(Vaul2Measurement(900.0));
  EXPECT_EQ(calibrator.AdaptToReference(CCalibrator(ExactVaul2Constants(1700.0)), {}),
            CQTXError::QTX_OK);
  // The calibrator keeps its own parent mass of 900 and does not become a copy of the reference.
  EXPECT_EQ(calibrator, CCalibrator(ExactVaul2Constants(900.0)));
}

}  // namespace
}  // namespace ZELM::QTX
