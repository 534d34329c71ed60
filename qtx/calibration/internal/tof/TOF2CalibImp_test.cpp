/*
 * Checks the flight-time law and its fits against times that FlightTimes works out from known
 * constants, without using TOF2Law. Most tests start a CCalibrator at kBefore, calibrate it with
 * such times and compare the constants that ConstantsOf reads back. The starting values therefore
 * show what a mode left alone, and the constants behind the times show what it had to find. The
 * check for turning points calls the strategy directly.
 */
#include "qtx/calibration/internal/tof/TOF2CalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CTOF2CalibrationConstants;
using Mode = CCalibrator::ENUM_CALIB_MODE;
using Vector = std::vector<double>;

const Constants kBefore({10000.0, 0.5, 150.0, 402400.0, 0.003}, 2e-5, 0.02);
// All masses differ, so the first n of them count as n distinct masses wherever a mode depends on
// that number.
const Vector kMasses = {200, 3500, 1200, 600, 2300, 350, 900, 1700, 2900, 4200, 5000};

// Holds only for masses whose sum with the mass offset is not negative; the mirrored branch of the
// law is left out.
Vector FlightTimes(const Constants& c, const Vector& masses) {
  Vector times;
  for (const double mass : masses) {
    const double x = mass + c.m_dMassOffset;
    times.push_back(c.m_dTimeOffset + std::sqrt(1e12 * x / c.m_dMassFactor) +
                    c.m_dQuadraticTerm * x + c.m_dCubicTerm * std::pow(x, 1.5));
  }
  return times;
}

TEST(TOF2Calibration, MassesOfBothSignsComeBack) {
  const CCalibrator calibrator(kBefore);
  EXPECT_NEAR(calibrator.MassToRaw(1000.0), FlightTimes(kBefore, {1000.0})[0], 1e-9);
  // With the mass offset of 0.02, the mass -0.02 falls on the time offset itself, and lighter ones
  // take the mirrored branch.
  const Vector masses = {-3000.0, -0.5, -0.02, 0.0, 1.0, 1000.0, 1e5};
  Vector back;
  calibrator.MassToRaw(masses, back);
  EXPECT_EQ(calibrator.RawToMass(back, back), CQTXError::QTX_OK);
  for (std::size_t i = 0; i < masses.size(); ++i) {
    EXPECT_NEAR(back[i], masses[i], 1e-12 + 1e-13 * std::abs(masses[i]));
    EXPECT_EQ(calibrator.RawToMass(calibrator.MassToRaw(masses[i])), back[i]);
  }
  // Without a root, quadratic or cubic term the divisor in TOF2Law::Mass is 0. The root is then
  // taken as 0, so any flight time gives minus the mass offset.
  EXPECT_EQ(CCalibrator(Constants({0.0, 1.0, 5.0, 0.0, 0.0}, 0.0, 2.0)).RawToMass(77.0), -2.0);
}

TEST(TOF2Calibration, EveryModeRecoversItsConstantsAndLeavesTheOthers) {
  // What becomes of the time offset, the mass factor, the quadratic and the cubic term and the mass
  // offset: fitted, kept (-) or 0.
  const struct {
    int mode;
    std::size_t pairs;
    // In the order of the constants table below. Mode 16 with 4 pairs gives fff0f, as fewer than
    // five distinct masses leave the cubic term out.
    std::string_view outcome;
  } cases[] = {
      {0, 1, "-f00-"},  {0, 2, "ff00-"},  {0, 3, "fff0-"},  {0, 4, "fff0f"},  {14, 8, "fffff"},
      {1, 1, "f----"},  {1, 3, "f----"},  {2, 1, "-f---"},  {2, 4, "-f---"},  {3, 1, "-f00-"},
      {3, 5, "ff00-"},  {11, 2, "ff00-"}, {4, 2, "ff00-"},  {4, 11, "fff0-"}, {5, 1, "f----"},
      {5, 2, "ff00-"},  {5, 3, "fff0-"},  {6, 1, "-f00-"},  {6, 6, "fff0-"},  {7, 1, "-f00-"},
      {7, 2, "-ff0-"},  {7, 3, "fff0-"},  {12, 3, "f----"}, {15, 3, "fff0-"}, {15, 6, "fff0f"},
      {16, 4, "fff0f"}, {16, 9, "fffff"}, {17, 3, "fff0-"}, {17, 5, "ffff-"}, {18, 2, "----f"},
      {19, 6, "fff00"}, {20, 4, "ff000"}, {21, 4, "fff00"}};
  // Each fitted value lies much further from kBefore than its tolerance, 402500 against 402400
  // with 0.3 for instance, so a constant that was not fitted cannot pass.
  const struct {
    double Constants::*member;
    double fitted, tolerance;
  } constants[] = {{&Constants::m_dTimeOffset, 152.0, 0.01},
                   {&Constants::m_dMassFactor, 402500.0, 0.3},
                   {&Constants::m_dQuadraticTerm, 0.005, 1e-5},
                   {&Constants::m_dCubicTerm, 5e-5, 1e-7},
                   {&Constants::m_dMassOffset, 0.07, 2e-4}};
  for (const auto& [mode, pairs, outcome] : cases) {
    SCOPED_TRACE(testing::Message() << "mode " << mode << ", pairs " << pairs);
    Constants truth = kBefore;
    for (int i = 0; i < 5; ++i) {
      if (outcome[i] != '-')
        truth.*constants[i].member = outcome[i] == 'f' ? constants[i].fitted : 0.0;
    }
    const Vector masses(kMasses.begin(), kMasses.begin() + pairs);
    CCalibrator calibrator(kBefore);
    ASSERT_TRUE(calibrator.Calibrate(Mode(mode), FlightTimes(truth, masses), masses));
    const auto result = ConstantsOf<Constants>(calibrator);
    for (int i = 0; i < 5; ++i) {
      // The zero tolerance demands that kept and cleared constants match exactly.
      EXPECT_NEAR(result.*constants[i].member, truth.*constants[i].member,
                  outcome[i] == 'f' ? constants[i].tolerance : 0.0);
    }
  }
}

// The first bracket ends at six times a positive estimate, or at 0.1 if that is more, so 0.5 is
// out of reach for estimates below about 0.083. Eight masses exceed the five constants of the
// cubic fit, which lets BestMassOffset widen the bracket.
TEST(TOF2Calibration, FindsALargeMassOffsetBesideACubicTerm) {
  for (const double massOffset : {-0.3, 0.3, 0.42, 0.5}) {
    const Constants truth({10000.0, 0.5, 300.0, 1.4e6, 0.004}, 1e-4, massOffset);
    const Vector masses = {300.0, 500.0, 800.0, 1200.0, 1700.0, 2200.0, 3000.0, 4000.0};
    const Vector times = FlightTimes(truth, masses);
    CCalibrator calibrator(kBefore);
    ASSERT_TRUE(calibrator.Calibrate(times, masses));
    EXPECT_LT(calibrator.CalcStdDevInPPM(times, masses), 0.01);
    EXPECT_NEAR(ConstantsOf<Constants>(calibrator).m_dMassOffset, massOffset, 1e-3);
  }
}

TEST(TOF2Calibration, AFailedFitKeepsTheConstants) {
  const Vector times = FlightTimes(kBefore, kMasses);
  const Vector ones(kMasses.size(), 1.0);
  // Mirrored times fall as the mass grows, so the fitted slope is negative and the fit has to be
  // refused.
  Vector falling = times;
  for (double& time : falling) time = 2e5 - time;
  const struct {
    int mode;
    Vector times, weights;
    // Only the weights of the wrong length leave an error code; the other failures show in the
    // return value alone. Weights that are all 0 make the mean deviation 0 / 0, which is not
    // finite.
    CQTXError::ERRORCODES state;
  } cases[] = {{8, times, ones, CQTXError::QTX_OK},
               {22, times, ones, CQTXError::QTX_OK},
               {6, falling, ones, CQTXError::QTX_OK},
               {15, falling, ones, CQTXError::QTX_OK},
               {18, times, Vector(times.size()), CQTXError::QTX_OK},
               {16, times, {1.0}, CQTXError::CALIBRATOR_ARRAYSIZE}};
  for (const auto& [mode, raw, weights, state] : cases) {
    CCalibrator calibrator(kBefore);
    EXPECT_FALSE(calibrator.Calibrate(Mode(mode), raw, kMasses, weights)) << mode;
    EXPECT_EQ(calibrator.GetCalibrationError(), state) << mode;
    EXPECT_EQ(ConstantsOf<Constants>(calibrator), kBefore) << mode;
  }
}

TEST(TOF2Calibration, FindsTurningPoints) {
  struct Strategy : CTOF2CalibImp {
    using CTOF2CalibImp::CheckMonotonicity;
  } strategy;
  // The slope is 1000 - 20 * root, with 1000 from sqrt(1e12 / 1e6). Without a cubic term the ends
  // of the range count as inside, so 50 is already refused.
  strategy.SetCalibConstants(Constants({0.0, 1.0, 0.0, 1e6, -10.0}));  // turns at 50
  EXPECT_TRUE(strategy.CheckMonotonicity(0.0, 49.0));
  EXPECT_FALSE(strategy.CheckMonotonicity(0.0, 50.0));
  // Here the slope is 1000 - 0.1 * root^2, whose other zero at -100 lies outside both ranges.
  strategy.SetCalibConstants(Constants({0.0, 1.0, 0.0, 1e6, 0.0}, -1.0 / 30.0));  // at 100
  EXPECT_TRUE(strategy.CheckMonotonicity(0.0, 99.0));
  EXPECT_FALSE(strategy.CheckMonotonicity(99.0, 101.0));
}

TEST(TOF2Calibration, IsStored) {
  ExpectToBeStored(CCalibrator(kBefore), 56);
  EXPECT_EQ(
      FromText<Constants>("V1.0CTOF2CalibrationConstants 10000 .5 150 402400 .003 2e-5 .02 -1"),
      kBefore);
  // Both texts carry eight numbers, so it is the type name that has to be rejected.
  EXPECT_THROW(FromText<Constants>("V1.0CTOFCalibrationConstants 1 1 1 1 1 1 1 1"),
               CQTXSerializeException);
}

}  // namespace
}  // namespace ZELM::QTX
