/*
 * Checks how a time-of-flight calibration follows the temperatures of its sensors, for two
 * generations of constants. At() builds constants whose reference state is 25 degrees; the tests
 * wrap them in a CCalibrator, convert, recalibrate, adapt or store it, and read the constants back
 * with ConstantsOf to compare them. The typed tests run once for First and once for Second, so
 * they use only what both types offer. The last test stands apart because it mixes the
 * generations: a calibrator that starts with constants of the first holds those of the second
 * after it has been adapted to such a reference.
 */
#include "qtx/calibration/internal/tof/TemperatureCompensatedImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using First = CTOFTemperatureCompensatedCalibrationConstants;
using Second = CTOF2TemperatureCompensatedCalibrationConstants;
using testing::ElementsAre;
using Vector = std::vector<double>;

// The first two numbers turn an index into a time: index 1000 lies at 10000 + 0.5 * 1000 = 10500.
// The others are the time offset, the mass factor and the quadratic term.
const CTOFCalibrationConstants kTOF(10000.0, 0.5, 150.0, 2e6, 1e-3);

// Calibrated at 25 degrees, with sensors of 10 and of 5 ppm per degree.
template <class Constants>
Constants At(const Vector& temperatures, typename Constants::Mode mode = Constants::ALL_SENSORS) {
  Constants constants;
  constants.Init(kTOF, false, mode, {25.0, 25.0}, temperatures, {10.0, 5.0});
  return constants;
}

template <class Constants>
class TemperatureCompensation : public testing::Test {};
using Generations = testing::Types<First, Second>;
TYPED_TEST_SUITE(TemperatureCompensation, Generations);

// Each sensor contributes its coefficient times its distance from the reference: (25 - 23) * 10 +
// (25 - 21) * 5 = 40 ppm, hence 1.00004. The mass factor is multiplied by it and the quadratic
// term divided, while the reference mass factor keeps 2e6.
TYPED_TEST(TemperatureCompensation, ScalesTheLawOnce) {
  const auto constants = At<TypeParam>({23.0, 21.0});
  EXPECT_DOUBLE_EQ(constants.m_TOFConstants.m_dMassFactor, 2e6 * 1.00004);
  EXPECT_DOUBLE_EQ(constants.m_TOFConstants.m_dQuadraticTerm, 1e-3 / 1.00004);
  EXPECT_EQ(constants.m_dRefMassFactor, 2e6);
  const CCalibrator calibrator(constants);
  EXPECT_NEAR(calibrator.IndexToMass(5000), CCalibrator(kTOF).IndexToMass(5000) * 1.00004, 1e-8);
  EXPECT_EQ(calibrator.MassToIndex(calibrator.IndexToMass(5000)), 5000);

  TypeParam other;
  // The flag true says that the law passed in is compensated already. Scaling it again would give
  // 1.00004 squared and break the equality.
  other.Init(constants.m_TOFConstants, true, TypeParam::ALL_SENSORS, {25.0, 25.0}, {23.0, 21.0},
             {10.0, 5.0});
  EXPECT_EQ(other, constants);
  // Back at the reference temperatures the 40 ppm vanish, so the mass factor returns to 2e6 but
  // for rounding.
  other.Init(other, {25.0, 25.0});
  EXPECT_NEAR(other.m_TOFConstants.m_dMassFactor, 2e6, 0.01);
  EXPECT_EQ(At<TypeParam>({0.0, 0.0}, TypeParam::TEMPERATURES_ONLY).m_TOFConstants.m_dMassFactor,
            2e6);
  // One temperature cannot be paired with two reference temperatures and two coefficients.
  EXPECT_EQ(At<TypeParam>({23.0}).CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
}

// After a successful calibration the current temperatures, 23 and 21, replace the 25 degrees as
// the reference, and the new law is its own reference law. Otherwise the next compensation would
// count the old distance a second time.
TYPED_TEST(TemperatureCompensation, ACalibrationBecomesTheReferenceState) {
  CCalibrator calibrator(At<TypeParam>({23.0, 21.0}));
  calibrator.SetIndexOffset(100);
  calibrator.SetKWBData(CKWBData({0.01}, 0.0, 0.0, 100.0, 5000.0, true));
  ASSERT_TRUE(calibrator.Calibrate(std::vector<int>{20000, 40000}, {800.0, 1800.0}));
  EXPECT_NEAR(calibrator.IndexToMass(40000), 1800.0, 1e-6);
  const auto constants = ConstantsOf<TypeParam>(calibrator);
  typename TypeParam::Mode mode;
  Vector temperatures, coefficients;
  EXPECT_THAT(constants.m_vdRefTemperature, ElementsAre(23.0, 21.0));
  EXPECT_EQ(constants.m_dRefMassFactor, constants.m_TOFConstants.m_dMassFactor);
  // ReferenceFields() yields a tuple of member pointers. Unpacking it lets one call pass the
  // fields of either generation, whose number may differ, as output arguments.
  std::apply(
      [&](auto... field) {
        TypeParam values;
        EXPECT_TRUE(
            constants.Get_ReferenceData(mode, temperatures, coefficients, values.*field...));
        EXPECT_EQ(values.m_dRefTimeOffset, constants.m_TOFConstants.m_dTimeOffset);
      },
      TypeParam::ReferenceFields());

  // The larger index has the smaller mass here. The calibration is refused, and the constants must
  // stay those of the last success.
  EXPECT_FALSE(
      calibrator.Calibrate(CCalibrator::CALIB_LINEAR, Vector{2e4, 1e4}, Vector{100.0, 900.0}));
  EXPECT_EQ(ConstantsOf<TypeParam>(calibrator), constants);
}

TYPED_TEST(TemperatureCompensation, AnErrorOfTheInnerLawIsClearedAndLeavesAFullOutput) {
  // With a start of 0 and a step of 1 the index equals the time, so a range from 20000 to 40000
  // crosses the limit of 25000. The call reports the error but still fills all 20001 places, both
  // ends included.
  TypeParam constants;
  constants.Init(CTOFCalibrationConstants(0.0, 1.0, 0.0, 1e6, -10.0), {20.0},
                 TypeParam::NO_TEMPERATURES);
  const CCalibrator calibrator(constants);  // no ion flies for longer than 25000
  Vector masses;
  EXPECT_EQ(calibrator.IndexToMass(20000, 40000, masses), CQTXError::CALIBRATOR_PARAMETER);
  EXPECT_EQ(masses.size(), 20001u);
  calibrator.ClearCalibrationError();
  EXPECT_EQ(calibrator.IndexToMass(20000), masses[0]);
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
}

TYPED_TEST(TemperatureCompensation, AReferenceBlobAdaptsAnotherSpectrum) {
  std::vector<unsigned char> blob;
  CCalibrator(At<TypeParam>({20.0, 30.0})).Serialize(blob, 1, 2, 3, 4);
  EXPECT_EQ(CCalibratorImp::CreateFromBlob(blob)->GetScanMode(), 3);
  const CCalibrator reference = FromBlob(blob);

  // The spectrum has its own start and step, 7 and 2, which must survive: index 1 still reads 7 +
  // 2 * 1 = 9. Only the law comes from the reference, brought from 20 and 30 degrees to this
  // spectrum's 23 and 21.
  TypeParam own;
  own.Init(CTOFCalibrationConstants(7.0, 2.0, 0.0, 1e6, 0.0), {23.0, 21.0},
           TypeParam::TEMPERATURES_ONLY);
  CCalibrator calibrator(own);
  EXPECT_EQ(calibrator.AdaptToReference(reference, CCalibrator::ADAPT_KWB_CORRECTION),
            CQTXError::QTX_OK);
  EXPECT_EQ(ConstantsOf<TypeParam>(calibrator), own);
  EXPECT_EQ(calibrator.AdaptToReference(reference, CCalibrator::ADAPT_TO_TEMPERATURE),
            CQTXError::QTX_OK);
  EXPECT_EQ(calibrator.IndexToRaw(1), 9.0);
  EXPECT_NEAR(calibrator.RawToMass(3e4), CCalibrator(At<TypeParam>({23.0, 21.0})).RawToMass(3e4),
              1e-9);
  EXPECT_EQ(calibrator.AdaptToReference(CCalibrator(kTOF), {}),
            CQTXError::CALIBRATOR_TYPE_MISMATCH);
}

TYPED_TEST(TemperatureCompensation, IsStored) {
  constexpr bool kIsFirst = std::is_same_v<TypeParam, First>;
  TypeParam constants;
  constants.Init(kTOF, {21.0}, TypeParam::TEMPERATURES_ONLY);
  ExpectToBeStored(CCalibrator(constants), kIsFirst ? 52 : 76);
  constants.Init(kTOF, {21.0, 22.0, 23.0}, TypeParam::ALL_SENSORS);
  ExpectToBeStored(CCalibrator(constants), kIsFirst ? 52 + 44 : 92);

  std::ostringstream out;
  out << At<TypeParam>({23.0, 21.0});
  // Swaps the first word for an older header and keeps the rest from the first space on. Both
  // generations must still read it.
  const std::string older =
      "V1.0CTarsynCalibrationConstants" + out.str().substr(out.str().find(' '));
  EXPECT_EQ(FromText<TypeParam>(older), At<TypeParam>({23.0, 21.0}));
}

TEST(ReferenceCalibrators, TheFirstGenerationFollowsTheSecondAndIsPromotedByIt) {
  EXPECT_DOUBLE_EQ(At<First>({23.0, 21.0}, First::FIRST_SENSOR).m_TOFConstants.m_dMassFactor,
                   2e6 * 1.00002);
  First own;
  own.Init(kTOF, {23.0, 21.0}, First::TEMPERATURES_ONLY);
  CCalibrator calibrator(own);
  calibrator.SetIndexLimits(0, 99);
  calibrator.SetIndexOffset(1000);
  const CCalibrator reference(At<Second>({25.0, 25.0}));
  // Promotion refuses a reference of the second generation here, whereas the adaptation below
  // accepts it and changes the type of the constants.
  EXPECT_EQ(calibrator.PromoteToReference(reference), CQTXError::CALIBRATOR_TYPE_MISMATCH);
  EXPECT_EQ(calibrator.AdaptToReference(reference, CCalibrator::ADAPT_TO_TEMPERATURE),
            CQTXError::QTX_OK);
  EXPECT_EQ(ConstantsOf<Second>(calibrator), At<Second>({23.0, 21.0}));
  // The index limits and the offset of 1000 outlive the change of type: the result is held at the
  // upper limit 99, and index 0 reads 10000 + 0.5 * 1000.
  EXPECT_EQ(calibrator.MassToIndex(5000.0), 99);
  EXPECT_EQ(calibrator.IndexToRaw(0), 10500.0);

  EXPECT_EQ(calibrator.PromoteToReference(CCalibrator(First())), CQTXError::CALIBRATOR_NOTINIT);
  own.Init(kTOF, true, First::FIRST_SENSOR, {0.0}, {0.0}, {7.0});
  EXPECT_EQ(calibrator.PromoteToReference(CCalibrator(own)), CQTXError::QTX_OK);
  // The promoted constants take the coefficient 7 from the reference but keep their own
  // temperatures, and the mode is ALL_SENSORS although the reference has FIRST_SENSOR.
  const auto promoted = ConstantsOf<Second>(calibrator);
  EXPECT_THAT(promoted.m_vdRefTemperature, ElementsAre(23.0, 21.0));
  EXPECT_THAT(promoted.m_vdTempCoefficient, ElementsAre(7.0));
  EXPECT_EQ(promoted.m_dRefMassFactor, promoted.m_TOFConstants.m_dMassFactor);
  EXPECT_EQ(promoted.m_nCompensationMode, Second::ALL_SENSORS);
}

}  // namespace
}  // namespace ZELM::QTX
