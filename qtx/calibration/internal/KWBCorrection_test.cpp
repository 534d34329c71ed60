/*
 * Checks the correction by itself and then inside a CCalibrator. By itself it has to follow its
 * polynomial in the mass range, fade outside it, and be undone by its inverse; in a calibrator it
 * has to take part in single values, vectors and fits.
 */
#include "qtx/calibration/internal/KWBCorrection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// Adds -0.3 + 0.0002 * mass between the masses 1000 and 3000.
const CKWBData kData({-0.3, 0.0002}, 0.0, 0.0, 1000.0, 3000.0, true);

TEST(KWBCorrection, AddsThePolynomialAndFadesBeyondItsRange) {
  KWBCorrection correction;
  EXPECT_FALSE(correction.IsSet());
  EXPECT_EQ(correction.PreciseMassToMass(2000.0), 2000.0);

  correction.SetData(kData);
  EXPECT_TRUE(correction.IsActive());
  EXPECT_NEAR(correction.PreciseMassToMass(2000.0), 2000.1, 1e-9);
  EXPECT_NEAR(correction.PreciseMassToMass(1000.0), 999.9, 1e-9);
  // The shift at the upper end is 0.3, and one mass unit beyond it a factor of exp(-1) is left. At
  // 3100 nothing measurable remains.
  EXPECT_NEAR(correction.PreciseMassToMass(3001.0), 3001.0 + 0.3 * std::exp(-1.0), 1e-9);
  EXPECT_NEAR(correction.PreciseMassToMass(3100.0), 3100.0, 1e-9);
  // Starts and ends outside the range, so the inverse also has to work in the fading parts and
  // across both ends.
  for (double mass = 990.0; mass < 3010.0; mass += 0.7) {
    EXPECT_NEAR(correction.MassToPreciseMass(correction.PreciseMassToMass(mass)), mass, 1e-6);
  }
}

TEST(KWBCorrection, LargeShiftsFadeSlowlyEnoughToKeepTheOrderOfMasses) {
  // With a fading of 1, a shift of 5 would fall off with a slope of up to about 4.3 and reverse
  // the order of masses. SetData() lowers the fading to e / 100, which keeps that slope near 0.71.
  for (const double shift : {5.0, -5.0}) {
    KWBCorrection correction;
    correction.SetData(CKWBData({shift}, 0.0, 0.0, 1000.0, 3000.0, true));
    double before = 0.0;
    for (double mass = 950.0; mass < 3050.0; mass += 0.7) {
      const double shifted = correction.PreciseMassToMass(mass);
      EXPECT_GT(shifted, before);
      EXPECT_NEAR(correction.MassToPreciseMass(shifted), mass, 1e-6);
      before = shifted;
    }
  }
}

TEST(KWBCorrection, StaysWhenDataHaveNoCoefficients) {
  KWBCorrection correction;
  correction.SetData(CKWBData({1.0}, 0.0, 0.0, 1000.0, 3000.0, true));
  // A single coefficient is stored with a linear one of 0 added.
  EXPECT_EQ(correction.Data(), CKWBData({1.0, 0.0}, 0.0, 0.0, 1000.0, 3000.0, true));
  correction.SetUse(false);
  EXPECT_TRUE(correction.IsSet());
  EXPECT_EQ(correction.PreciseMassToMass(2000.0), 2000.0);
  correction.SetData(CKWBData());
  // The function of the earlier data remains, but the use flag comes from the new data, so the
  // correction is off.
  EXPECT_TRUE(correction.IsSet());
  EXPECT_FALSE(correction.IsActive());
}

TEST(KWBCorrection, IsPartOfEveryMass) {
  // Raw value and mass are equal in this calibration, so differences below come from the
  // correction alone.
  CCalibrator calibrator(CLinearCalibrationConstants(0.0, 1.0));
  calibrator.SetKWBData(kData);
  EXPECT_TRUE(calibrator.KWB_IsSet() && calibrator.GetKWBUse());
  EXPECT_NEAR(calibrator.MassToRaw(2000.0), 2000.1, 1e-9);
  EXPECT_NEAR(calibrator.RawToMass(2000.1), 2000.0, 1e-9);
  EXPECT_NEAR(calibrator.PreciseMassToMass(2000.0), 2000.1, 1e-9);

  Vector masses = {2000.0, 2500.0}, raw;
  EXPECT_EQ(calibrator.MassToRaw(masses, raw), CQTXError::QTX_OK);
  EXPECT_NEAR(raw[1], 2500.2, 1e-9);
  // Input and output are the same vector here.
  EXPECT_EQ(calibrator.RawToMass(raw, raw), CQTXError::QTX_OK);
  EXPECT_NEAR(raw[1], 2500.0, 1e-9);

  // A fit takes the correction off its reference masses.
  const CCalibrator copy(calibrator);
  // The raw values equal the masses after their shifts of 0, 0.1 and 0.2, so the fitted line is
  // again the identity. With the correction off, 2000.1 therefore stays 2000.1.
  ASSERT_TRUE(calibrator.Calibrate(Vector{1500.0, 2000.1, 2500.2}, Vector{1500.0, 2000.0, 2500.0}));
  EXPECT_NEAR(calibrator.RawToMass(2000.1), 2000.0, 1e-6);
  calibrator.SetKWBUse(false);
  EXPECT_NEAR(calibrator.RawToMass(2000.1), 2000.1, 1e-6);
  // The copy has its own correction, which neither the fit nor SetKWBUse() on the original
  // changes.
  EXPECT_NEAR(copy.RawToMass(2000.1), 2000.0, 1e-9);
}

}  // namespace
}  // namespace ZELM::QTX
