/*
 * Checks the PSD calibration against laws worked out separately, for plain voltage ratios,
 * coefficients and SPC/OCP constants. Further tests cover a polynomial that turns, refused
 * constants, adapting to a reference, and storage as blob and text. Most of them share one time
 * axis, on which index 10000 is the flight time 30000 and the apparent mass 900.
 */
#include "qtx/calibration/internal/fragments/PSDCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CPSDCalibrationConstants;
using Vector = std::vector<double>;

// The apparent masses of the indices 0 to 20000 run from 400 to 1600.
const CTOFCalibrationConstants kTOF(20000.0, 1.0, 0.0, 1e6, 0.0);
const Vector kCoefficients = {-0.004, 0.001, 0.052, 2e-4};

// The reflector voltage is 20, the segment voltage 10 and the parent mass 1500, which makes 1500 /
// 20 = 75 mass units per volt.
Constants Segment(const Vector& coefficients = kCoefficients, int last = 20000) {
  Constants constants;
  constants.Init(kTOF, coefficients, 20.0, 10.0, 1500.0, 0, last);
  return constants;
}

// Computes the expected mass term by term with powers of one half, independently of the polynomial
// class under test.
double MassOf(double apparentMass, double voltage, double massPerVoltage) {
  double sum = 0.0;
  for (int k = 0; k < 4; ++k)
    sum += kCoefficients[k] * std::pow(apparentMass / massPerVoltage, 0.5 * k);
  return sum * voltage * massPerVoltage;
}

TEST(PSDCalibration, EveryModeFollowsItsLaw) {
  Constants ratio, spc;
  // The expected 450 is 900 * 10 / 20: the segment voltage of 5 set after Init() does not enter
  // the law.
  ratio.Init(kTOF, 20.0, 10.0, 1500.0, 0, 20000);
  ratio.Set_USegment(5.0);
  // The reference voltage of 25 replaces the reflector's 20 here, hence 1500 / 25 = 60 mass units
  // per volt.
  spc.Init(kTOF, kCoefficients, {30.0, 0.2}, 20.0, 10.0, 1500.0, 25.0, 0, 20000);
  spc.Set_MParent(0.0);
  const std::pair<Constants, double> cases[] = {
      {ratio, 450.0}, {Segment(), MassOf(900.0, 10.0, 75.0)}, {spc, MassOf(900.0, 10.05, 60.0)}};
  for (const auto& [constants, mass] : cases) {
    const CCalibrator calibrator(constants);
    EXPECT_NEAR(calibrator.IndexToMass(10000), mass, 1e-10);
    EXPECT_NEAR(calibrator.MassToAppMass(mass), 900.0, 1e-6);
    Vector values;
    calibrator.IndexToMass(0, 20000, values);
    EXPECT_EQ(calibrator.MassToDIndex(values, values), CQTXError::QTX_OK);
    for (int i = 0; i <= 20000; i += 1000) EXPECT_NEAR(values[i], i, 1e-5);
    // Masses out of reach end at the borders of the segment, 400 and 1600, each widened by the
    // margin of 0.001.
    EXPECT_NEAR(calibrator.MassToAppMass(1e6), 1600.001, 1e-9);
    EXPECT_NEAR(calibrator.MassToAppMass(-5.0), 399.999, 1e-9);
  }
}

TEST(PSDCalibration, APolynomialThatTurnsIsTrustedAroundTheParentOnly) {
  const CCalibrator calibrator(Segment({1.0, -0.6, 0.1}));  // turns at the apparent mass 675
  EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);
  EXPECT_TRUE(calibrator.CheckIndexRange(0, 20000));
  // 1200 / 75 = 16 has the root 4, so the mass is 750 * (1 - 2.4 + 1.6) = 150: the polynomial
  // itself holds here.
  EXPECT_NEAR(calibrator.AppMassToMass(1200.0), 150.0, 1e-9);
}

TEST(PSDCalibration, RefusesFallingLawsEndlessSegmentsAndFits) {
  // The constants are unset, falling, or reach an apparent mass of about 4e12, far over the limit
  // of 1e6 that keeps the check short.
  for (const Constants& constants :
       {Constants(), Segment({0.0, 0.0, -0.05}), Segment(kCoefficients, 2'000'000'000)}) {
    EXPECT_EQ(CCalibrator(constants).GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);
  }
  EXPECT_FALSE(CCalibrator(Segment()).Calibrate(Vector{3e4}, Vector{500.0}));
  EXPECT_EQ(CPSDCalibImp().RawToMass(1.0), 100.0);
}

TEST(PSDCalibration, AdaptsAReferenceToItsOwnSegment) {
  Constants own;
  own.Init(kTOF, 20.0, 8.0, 1400.0, 0, 20000);
  CCalibrator calibrator(own);
  ASSERT_EQ(calibrator.AdaptToReference(CCalibrator(Segment()), {}), CQTXError::QTX_OK);
  // The reference brings its coefficients, while the voltage 8 and 1400 / 20 = 70 mass units per
  // volt remain the calibrator's own.
  EXPECT_NEAR(calibrator.IndexToMass(10000), MassOf(900.0, 8.0, 70.0), 1e-10);
  double reflector = 0.0, segment = 0.0;
  calibrator.SerializeToPsdVoltages(reflector, segment);
  EXPECT_EQ(std::pair(reflector, segment), std::pair(20.0, 8.0));

  Constants parent;
  parent.Init(kTOF, 20.0, 20.0, 1500.0, 0, 20000);
  ASSERT_EQ(calibrator.AdaptToReference(CCalibrator(parent), {}), CQTXError::QTX_OK);
  EXPECT_NEAR(calibrator.IndexToMass(10000), 900.0 * 8.0 / 20.0, 1e-10);
}

TEST(PSDCalibration, IsStored) {
  Constants ratio, spc;
  ratio.Init(kTOF, 20.0, 10.0, 1500.0, 0, 20000);
  spc.Init(kTOF, kCoefficients, {30.0, 0.2}, 20.0, 10.0, 1500.0, 25.0, 0, 20000);
  // The fixed part takes 104 bytes, and each coefficient adds 8.
  ExpectToBeStored(CCalibrator(ratio), 104);
  ExpectToBeStored(CCalibrator(Segment()), 104 + 4 * 8);
  ExpectToBeStored(CCalibrator(spc), 104 + 6 * 8);
  EXPECT_THROW(BlobOf(CCalibrator(Constants())), CQTXBaseException);

  std::ostringstream out;
  out << spc;
  // Drops two characters at either end, so that other version marks and closing fields can be put
  // around the same values.
  const std::string values = out.str().substr(2, out.str().size() - 4),
                    none = "V1.0VectorDouble 0 ";
  EXPECT_EQ(FromText<Constants>("V2" + values + "0 " + none + "1 2 1 7"), spc);
  EXPECT_EQ(FromText<Constants>("V1" + values + none + none + none + none + "0 1 7"), spc);
  // Without the closing fields the text is incomplete and must throw.
  EXPECT_THROW(FromText<Constants>("V1" + values), CQTXSerializeException);
}

}  // namespace
}  // namespace ZELM::QTX
