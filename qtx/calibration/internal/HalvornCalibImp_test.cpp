/*
 * Checks the curve of mass over raw value through CCalibrator: conversions there and back, the
 * choice between parabola and line in a fit, the start of the axis, and stored records. The tests
 * start from the constants of Trap(), which differ just in the quadratic term.
 */
#include "qtx/calibration/internal/HalvornCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CHalvornCalibrationConstants;
using Vector = std::vector<double>;

Constants Trap(double quadratic) {
  Constants constants;
  constants.m_dMassAtZero = 2.0;
  constants.m_dMassPerRaw = 1.5;
  constants.m_dMassQuadratic = quadratic;
  constants.m_dDelayPoints = 400.0;
  constants.m_dPointsPerRaw = 4.0;
  return constants;
}

TEST(IonTrapCalibration, IndicesComeBackFromTheirMasses) {
  // Covers the line, clear and slight bends, a term so small that it vanishes in the discriminant,
  // and a parabola that opens downward.
  for (const double quadratic : {0.0, 1e-4, 1e-6, 1e-20, -1e-5}) {
    CCalibrator calibrator(Trap(quadratic));
    calibrator.SetIndexOffset(40);
    // Index 3560 is raw value (400 + 40 + 3560) / 4 = 1000, so the mass is 2 + 1500 + 1e6 *
    // quadratic.
    EXPECT_DOUBLE_EQ(calibrator.IndexToMass(3560), 1502.0 + 1e6 * quadratic);
    Vector masses, indices;
    calibrator.IndexToMass(3559, 3560, masses);
    EXPECT_EQ(calibrator.MassToDIndex(masses, indices), CQTXError::QTX_OK);
    EXPECT_NEAR(indices[0], 3559.0, 1e-9) << quadratic;
    EXPECT_NEAR(calibrator.MassToDIndex(masses[1]), 3560.0, 1e-9) << quadratic;
  }
  EXPECT_DOUBLE_EQ(CCalibrator(Trap(-1e-3)).MassToRaw(5000.0), 750.0);  // the turning point
}

TEST(IonTrapCalibration, FitsACurvatureThatIsMoreThanNoise) {
  const Vector raw = {100.0, 500.0, 900.0, 1300.0};
  // The limit is 5e-4 of the heaviest mass, about 0.98. At raw value 1300 a term of 1e-6 bends by
  // 1.69 and is fitted, while -1e-7 bends by 0.169 and gives a line.
  for (const auto& [quadratic, isFitted] :
       {std::pair(1e-4, true), {2e-6, true}, {1e-6, true}, {-1e-7, false}, {-1e-4, true}}) {
    Vector masses, fitted;
    CCalibrator(Trap(quadratic)).RawToMass(raw, masses);
    CCalibrator calibrator(Trap(0.0));
    ASSERT_TRUE(calibrator.Calibrate(raw, masses));
    calibrator.RawToMass(raw, fitted);
    EXPECT_NEAR(ConstantsOf<Constants>(calibrator).m_dMassQuadratic, isFitted ? quadratic : 0.0,
                1e-12);
    // What the best line leaves.
    const double tolerance = isFitted ? 1e-6 : 1.601e5 * std::abs(quadratic);
    EXPECT_THAT(fitted, testing::Pointwise(testing::DoubleNear(tolerance), masses));
  }
  CCalibrator calibrator(Trap(0.0));
  EXPECT_FALSE(calibrator.Calibrate(Vector{1.0}, Vector{1.0}));
  // Equal raw values leave the slope undetermined.
  EXPECT_FALSE(calibrator.Calibrate(Vector{1.0, 1.0}, Vector{1.0, 2.0}));
}

TEST(IonTrapCalibration, StartsAtAWholePoint) {
  CCalibrator calibrator(Trap(0.0));
  calibrator.ApplyRawBounds(10.3, 0.0);
  EXPECT_EQ(calibrator.IndexToRaw(0), 10.25);
}

TEST(IonTrapCalibration, IsStored) {
  ExpectToBeStored(CCalibrator(Trap(1e-4)), 40);
  const std::string values = ".0CHalvornCalibrationConstants 2 1.5 0 400 4 -1 ";
  EXPECT_EQ(FromText<Constants>("V1" + values), Trap(0.0));
  EXPECT_EQ(FromText<Constants>("V2" + values + "V1.0VectorDouble 1 5 1 2 0 3"), Trap(0.0));
  // A V2 record needs the vector after the same values, though it does not affect the comparison
  // above.
  EXPECT_THROW(FromText<Constants>("V2" + values), CQTXSerializeException);
}

}  // namespace
}  // namespace ZELM::QTX
