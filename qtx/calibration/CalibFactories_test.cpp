/*
 * Builds calibrators through the factories and checks them by the masses they give or by equality
 * with an original. Stored calibrators pass through Taken, which copies them and hands the object
 * back to its factory; transformations are deleted right after use. The round trips cover text,
 * blob and quick-info data, and the last test recovers an axis from masses alone.
 */
#include "qtx/calibration/CalibFactories.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

const CalibSerializationFactory kStores;
const CalibTransformationFactory kConverts;

// The copy has to come before Delete, which ends the life of the stored object. Null must not be
// passed, and an object that is no CCalibrator throws std::bad_cast.
CCalibrator Taken(ICalibSerialization* stored) {
  const CCalibrator calibrator = dynamic_cast<CCalibrator&>(*stored);
  kStores.Delete(stored);
  return calibrator;
}

// Each law is checked at index 100. The linear one gives 5 + 2 * 100 = 205, and the shift of 1
// makes it 204.
TEST(CalibFactories, CreateEveryTypeWithItsLaw) {
  const Vector shift = {1.0};  // masses are lower by 1
  const struct {
    ICalibTransformation* calibration;
    double massOfIndex100;
  } cases[] = {
      {kConverts.CreateTrap(20.0, 4.0), 30.0},
      {kConverts.CreateIcr(1000, 4, 0, true, 100.0, 1000.0, 0.0, 0.0, 1e5), 100.0},
      {kConverts.CreateLinear(5.0, 2.0), 205.0},
      {kConverts.CreateLinear(5.0, 2.0, shift, 0.0, 0.0, 1.0, 1e4, true), 204.0},
      {kConverts.CreateTof(1e4, 100.0, 0.0, 1e6, 0.0, shift, 0.0, 0.0, 1.0, 1e4, true), 399.0},
      {kConverts.CreateTofPsdOld(1e4, 100.0, 0.0, 1e6, 0.0, 20.0, 10.0, 500.0, 0, 200, {}), 200.0},
      {kConverts.CreateTofPsdOld(1e4, 100.0, 0.0, 1e6, 0.0, 20.0, 10.0, 500.0, 0, 200,
                                 {0.0, 0.0, 0.1}, shift, 0.0, 0.0, 1.0, 1e4, true),
       399.0},
      {kConverts.CreateTofPsdNew(1e4, 100.0, 0.0, 1e6, 0.0, 20.0, 10.0, 500.0, 20.0, 0, 200,
                                 {0.0, 0.0, 0.1}, {1000.0}, shift, 0.0, 0.0, 1.0, 1e4, true),
       439.0},
      {kConverts.CreateTofVaul(0.0, 2.0, 0.0, 1e6, 0.0, 900.0, 50.0, {0.0, 0.0, 1.0}, 900.0, 1.0,
                               500.0, 0, 200, shift, 0.0, 0.0, 1.0, 1e4, true),
       149.0}};
  for (const auto& [calibration, mass] : cases) {
    EXPECT_NEAR(calibration->IndexToMass(100), mass, 1e-6);
    kConverts.Delete(calibration);
  }
}

TEST(CalibFactories, ReadTextsBlobsBlocksAndKeys) {
  const CCalibrator calibrator =
      Taken(kStores.CreateTof(1e4, 1.0, 0.0, 1e6, 0.0, {0.0, 1e-6}, 1.0, 2.0, 100.0, 2000.0, true));
  // The factory takes the two numbers after the coefficients in the opposite order to CKWBData:
  // 1.0, 2.0 there is 2.0, 1.0 here.
  EXPECT_EQ(*std::unique_ptr<CKWBData>(calibrator.GetKWBData()),
            CKWBData({0.0, 1e-6}, 2.0, 1.0, 100.0, 2000.0, true));
  std::string text;
  std::vector<unsigned char> data;
  unsigned short type = 0, flags = 0;
  calibrator.Serialize(text);
  calibrator.SerializeToTeskQuickInfo(type, flags, data);
  EXPECT_EQ(Taken(kStores.Create(text)), calibrator);
  EXPECT_EQ(Taken(kStores.Create(BlobOf(calibrator))), calibrator);
  EXPECT_EQ(Taken(kStores.Create(type, flags, data)), calibrator);

  calibrator.Serialize(data, 1, 2, 3, 4);
  IRefCalibKey* key = kStores.CreateRefCalibKey(data);
  EXPECT_EQ(key->GetMSMSLevel(), 4);
  kStores.Delete(key);
  EXPECT_EQ(kStores.CreateRefCalibKey({0xFF, 0xFF, 0, 0}), nullptr);
  // The bytes that gave a key above are refused here with an exception, while CreateRefCalibKey
  // answers unreadable bytes with null.
  EXPECT_THROW(kStores.CreateTofPsdOld(data, {}), CQTXBaseException);
}

TEST(CalibFactories, ReplaceTheCoefficientsOfAStoredPSDCalibration) {
  const auto blob = BlobOf(Taken(kStores.CreateTofPsdNew(
      1e4, 100.0, 0.0, 1e6, 0.0, 20.0, 10.0, 500.0, 20.0, 0, 200, {0.0, 0.0, 0.1}, {})));
  // The blob holds 0.1 as its third coefficient. The mass grows in proportion to it, so 0.2 gives
  // 800 and 0.3 gives 1200; 400 would mean that the stored value was still in use.
  EXPECT_NEAR(Taken(kStores.CreateTofPsdNew(blob, {0.0, 0.0, 0.2}, {})).IndexToMass(100), 800.0,
              1e-9);
  EXPECT_NEAR(Taken(kStores.CreateTofPsdOld(blob, {0.0, 0.0, 0.3})).IndexToMass(100), 1200.0, 1e-9);
}

TEST(CalibFactories, FindTheAxisOfASpectrumFromItsMasses) {
  Vector masses, intensities;
  CCalibrator(CTOFCalibrationConstants(2e4, 2.0, 0.0, 1e6, 0.0)).IndexToMass(0, 999, masses);
  const auto peak = [](double mass) { return std::exp(-std::pow(mass - 440.0, 2)); };
  for (const double mass : masses) intensities.push_back(peak(mass));
  Vector few = {1.0}, negative = {-1.0};
  // Vectors of different lengths give null, and so does a negative mass.
  EXPECT_EQ(kStores.CreateSorvaneTof(masses, few), nullptr);
  EXPECT_EQ(kStores.CreateSorvaneTof(negative, few), nullptr);

  const CCalibrator calibrator = Taken(kStores.CreateSorvaneTof(masses, intensities));
  // The call may change both vectors, so the size has some play and the intensities are compared
  // with the peak at the masses as they are now.
  ASSERT_NEAR(masses.size(), 1000, 2);
  for (int i = 0; i < std::ssize(masses); i += 7) {
    EXPECT_NEAR(calibrator.IndexToMass(i), masses[i], 1e-6);
    EXPECT_NEAR(intensities[i], peak(masses[i]), 1e-3);
  }
}

}  // namespace
}  // namespace ZELM::QTX
