/*
 * Checks the ICR calibration mostly by round trips: constants with known coefficients turn
 * reference masses into frequencies, and a calibrator then converts these back or is fitted to
 * them, so that masses or coefficients must return. Cell builds the constants of a mode, to which
 * the tests add TIC coefficients, a TIC factor and a TIC where they need them. Other tests offer
 * data that leave a law open and expect a refusal. The rest covers one-point corrections, the KWB
 * correction, the adaptation to a reference and storage.
 */
#include "qtx/calibration/internal/icr/ICRSpaceChargeCorrectionCalibImp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "qtx/testing/StoredCalibrators.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Constants = CICRSpaceChargeCorrectionCalibrationConstants;
using Peaks = CICRSpaceChargeCorrectionCalibrateData;
using Vector = std::vector<double>;

// No TIC coefficients are set here, so the law starts without space charge terms. Of the laws in
// SpaceChargeFormulas, only the direct one divides by m_nTD.
Constants Cell(int mode, double ml3, double ml2, double ml1 = 1.075e8) {
  CICRCalibrationConstants icr;
  icr.m_nCalibMode = mode;
  icr.m_dML1 = ml1;
  icr.m_dML2 = ml2;
  icr.m_dML3 = ml3;
  icr.m_nTD = 1000;
  icr.m_dFRLow = 50000.0;
  icr.m_dSWh = 500000.0;
  Constants constants;
  constants.Set_ICRCalibConstant(icr);
  return constants;
}

// With the default ml1, 1.075e8 / mass runs from 430000 down to 53750, within the 50000 and 500000
// set in Cell. Five distinct masses are more than the three that a parabola needs.
const Vector kMasses = {250.0, 400.0, 700.0, 1200.0, 2000.0};

TEST(SpaceChargeCorrection, ADamagedFrequencyIsNotFitted) {
  for (const int mode : {5, 15}) {
    CCalibrator calibrator(Cell(mode, -3e5, 4.0));
    Vector frequencies;
    calibrator.MassToRaw(kMasses, frequencies);
    // One absurd value must make the whole calibration fail, not just lose its weight against the
    // four good ones.
    frequencies[0] = 1e300;
    EXPECT_FALSE(calibrator.Calibrate(frequencies, kMasses)) << mode;
  }
}

TEST(SpaceChargeCorrection, MassesComeBackOnBothSidesOfTheTurningPoint) {
  for (const int mode : {5, 6}) {
    // The large terms turn at the mass 560, and at the frequency 186000.
    const double large = mode == 5 ? 3e10 : 1e13;
    // The value 1e-30 lies above the 1e-32 that SpaceChargeFormulas takes for zero, so Inverse
    // still solves a quadratic. There root - ml1 is lost to rounding, and only the form that
    // avoids the cancellation gives the mass back.
    for (const double ml3 : {-large, large, -1e-3, 1e-3, -1e-9, 1e-30, 0.0}) {
      const CCalibrator calibrator(Cell(mode, ml3, mode == 5 ? -4.0 : 0.001));
      Vector frequencies, back;
      calibrator.MassToRaw(kMasses, frequencies);
      // Frequencies have to fall with the mass even across the turning point. Without the
      // mirroring, the masses 250 and 400 of mode 5 would lie on the rising side of the curve for
      // ml3 = -3e10.
      EXPECT_TRUE(std::ranges::is_sorted(frequencies, std::greater()));
      EXPECT_EQ(calibrator.RawToMass(frequencies, back), CQTXError::QTX_OK);
      for (std::size_t i = 0; i < back.size(); ++i) {
        EXPECT_NEAR(back[i], kMasses[i], 1e-12 * kMasses[i]) << mode << ' ' << ml3;
      }
      EXPECT_EQ(calibrator.MassToRaw(0.0), Constants::kNoValue);
      // For mode 5, -10 is below the smallest invertible value, about ml2 = -4. For mode 6, the
      // parabola in the frequency has no value at or below zero.
      EXPECT_EQ(calibrator.RawToMass(-10.0), Constants::kNoValue);
    }
  }
}

TEST(SpaceChargeCorrection, SpectraOfSeveralIonCurrentsGiveTheCoefficients) {
  const struct {
    int mode;
    double ml3, ml2;
    Vector coefficients;
  } cases[] = {{13, -4e8, 0.0, {-2e8}},
               {16, -4e8, 0.0, {-2e8}},
               {14, 0.0, 4.0, {2.0}},
               {15, -3e5, -4.0, {-2.0}},
               {23, -4e8, 0.0, {-2e8, 0, -1e8}},
               {26, -4e8, 0.0, {-2e8, 0, -1e8}},
               {25, -3e5, -4.0, {-2.0, 300.0}},
               {35, -3e5, -4.0, {-2.0, 300.0}},
               {33, -4e8, 0.0, {-2e8, 0, 1e7}},
               {5, -3e5, -4.0, {}},
               {0, 0.0, 4.0, {}}};
  for (const auto& [mode, ml3, ml2, coefficients] : cases) {
    SCOPED_TRACE(mode);
    const bool hasIntensityTerm = mode == 23 || mode == 26;
    const Vector intensities = {10.0, 50.0, 20.0, 40.0, 5.0};
    std::vector<Peaks> spectra(3);
    // The leading null pointer has to be skipped by the fit and by the calculation of the errors.
    std::vector<CBaseCalibrateData*> data = {nullptr};
    for (int k = 0; k < 3; ++k) {
      // The currents are 100, 200 and 600, so their deviations from the mean are -2/3, -1/3 and 1.
      // Three distinct ones are needed for the reciprocal term of mode 33, and none may be zero.
      const double tic = 100.0 + 100.0 * k * k + 100.0 * (k == 2);  // their mean is 300
      Vector frequencies;
      for (std::size_t i = 0; i < kMasses.size(); ++i) {
        // The formulas take no peak intensity, so its share is put into ml3 peak by peak. Dividing
        // by 50, the largest intensity, matches the scale in Gather and makes the fitted
        // coefficient comparable.
        Constants truth = Cell(
            mode, ml3 + (hasIntensityTerm ? coefficients[2] * intensities[i] / 50.0 : 0.0), ml2);
        // Coefficients depend on the reference TIC they are relative to. This one equals the mean
        // that the fit will find.
        truth.Set_TICFactor(300.0);
        truth.Set_TICIntCoefficients(coefficients);
        truth.Set_TIC(tic);
        frequencies.push_back(CCalibrator(truth).MassToRaw(kMasses[i]));
      }
      spectra[k].Set_RawData(frequencies);
      spectra[k].Set_RefData(kMasses);
      spectra[k].Set_IntensityData(intensities);
      spectra[k].Set_TIC(tic);
      data.push_back(&spectra[k]);
    }
    CCalibrator calibrator(Cell(mode, 0.0, 0.0, 1e8));
    ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data));
    const auto fitted = ConstantsOf<Constants>(calibrator);
    EXPECT_NEAR(fitted.m_ICRCalibConstant.m_dML1, 1.075e8, 0.01);
    EXPECT_NEAR(fitted.m_ICRCalibConstant.m_dML2, ml2, 1e-5);
    EXPECT_NEAR(fitted.m_ICRCalibConstant.m_dML3, ml3, 1e-5 * std::abs(ml3));
    // A coefficient of 0 has a tolerance of 0. It must come out exactly, which holds because
    // FitTerms gives the factor 0 to a term that is 0 everywhere.
    for (std::size_t i = 0; i < coefficients.size(); ++i) {
      EXPECT_NEAR(fitted.m_vTICIntCoefficients[i], coefficients[i],
                  1e-5 * std::abs(coefficients[i]));
    }
    Vector errors;
    spectra[2].Get_Error(errors);
    // The errors are calculated at the TIC of the spectrum but without intensities, so that term
    // remains. At mass 1200 with intensity 40 it is 0.8 * 1e8 / 89583^2, about 0.01 or 8 ppm.
    EXPECT_THAT(errors, testing::Each(testing::DoubleNear(0.0, hasIntensityTerm ? 10.0 : 1e-4)));
  }
}

// Two masses leave a parabola open, however many spectra have them. Two ion currents also leave a
// term of their reciprocal open, but the law can do without.
TEST(SpaceChargeCorrection, RefusesDataThatDoNotDetermineTheLaw) {
  // Counting points is not enough: two masses in four spectra give 8 points for the 4 unknowns of
  // mode 15. But 1, 1/m and 1/m^2 are dependent over two masses, which shows only in the singular
  // values.
  const struct {
    int mode;
    std::size_t masses, spectra;
    bool isDetermined;
  } cases[] = {{15, 2, 4, false}, {25, 2, 4, false}, {15, 3, 2, true},
               {14, 2, 2, true},  {33, 5, 2, true},  {33, 5, 3, true}};
  for (const auto& [mode, masses, count, isDetermined] : cases) {
    std::vector<Peaks> spectra(count);
    std::vector<CBaseCalibrateData*> data;
    for (std::size_t k = 0; k < count; ++k) {
      const Vector references(kMasses.begin(), kMasses.begin() + masses);
      Vector frequencies;
      // The offset changes with k but the TIC with k * k, so three or more spectra don't follow a
      // linear TIC term exactly. The test asks only whether the unknowns are determined.
      for (const double mass : references) frequencies.push_back(1.075e8 / mass - 20.0 - 3.0 * k);
      spectra[k].Set_RawData(frequencies);
      spectra[k].Set_RefData(references);
      spectra[k].Set_TIC(1.0 + k * k);
      data.push_back(&spectra[k]);
    }
    const CCalibrator before(Cell(mode, 0.0, 0.0));
    CCalibrator calibrator = before;
    EXPECT_EQ(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, data), isDetermined) << mode;
    // A refused fit must leave the constants as they were. FitSpaceCharge therefore works on a
    // copy and stores it only after success.
    EXPECT_EQ(calibrator == before, !isDetermined) << mode;
  }
}

TEST(SpaceChargeCorrection, PlainPairsFitWhatTheyDetermine) {
  Vector frequencies;
  CCalibrator(Cell(6, -4e8, 0.0)).MassToRaw(kMasses, frequencies);
  // Plain pairs have no TIC and equal intensities. Both terms are constant and drop out, which
  // leaves the law of mode 6.
  for (const int mode : {13, 23, 33}) {
    CCalibrator calibrator(Cell(mode, 0.0, 0.0));
    ASSERT_TRUE(calibrator.Calibrate(CCalibrator::CALIB_DEFAULT, frequencies, kMasses));
    EXPECT_NEAR(ConstantsOf<Constants>(calibrator).m_dAdaptedML3, -4e8, 100.0);
  }
  // One point can't determine the three coefficients of the parabola.
  EXPECT_FALSE(CCalibrator(Cell(15, 0.0, 0.0)).Calibrate(Vector{1e5}, Vector{1000.0}));
}

TEST(SpaceChargeCorrection, AOnePointCorrectionIsStoredAndCanBeRepeated) {
  for (const auto fit : {CCalibrator::CALIB_COMMON_SCALE, CCalibrator::CALIB_COMMON_SHIFT}) {
    Constants constants = Cell(25, -3e5, -4.0);
    // Even a single zero matters: with an empty vector the correction would go into the ICR
    // constants instead of being stored.
    constants.Set_TICIntCoefficients({0.0});
    CCalibrator calibrator(constants);
    // The law puts mass 1000 at 107495.7, so the deviation is 4.3. The second round must find the
    // same again; measured on top of the stored correction it would be 0, and storing that would
    // undo the first.
    for (int repeat = 0; repeat < 2; ++repeat) {
      ASSERT_TRUE(calibrator.Calibrate(fit, Vector{107500.0}, Vector{1000.0}));
      EXPECT_NEAR(calibrator.RawToMass(107500.0), 1000.0, 1e-6);
    }
    EXPECT_EQ(ConstantsOf<Constants>(calibrator).m_ICRCalibConstant, constants.m_ICRCalibConstant);
  }
}

TEST(SpaceChargeCorrection, AOnePointCorrectionActsInEveryModeWithALaw) {
  for (const int mode : {0, 1, 3, 4, 5, 6, 13, 14, 15, 16, 23, 25, 26, 35}) {
    const bool isOfFrequency = SpaceChargeMode(mode).law == ICRLaw::kParabolaInFrequency;
    // The empty vector sends the correction into the ICR constants, while the zero lets it be
    // stored in modes that support this. Both ways must remove the deviation.
    for (const Vector& coefficients : {Vector{}, Vector{0.0}}) {
      Constants constants = Cell(mode, isOfFrequency ? -4e8 : 0.0, isOfFrequency ? 0.0 : 4.0);
      constants.Set_TICIntCoefficients(coefficients);
      for (const auto fit : {CCalibrator::CALIB_COMMON_SCALE, CCalibrator::CALIB_COMMON_SHIFT}) {
        CCalibrator calibrator(constants);
        Vector frequencies;
        calibrator.MassToRaw(kMasses, frequencies);
        for (double& frequency : frequencies) {
          // Left uncorrected, the shift is about 37 ppm at the lowest frequency and the scale 10
          // ppm, far above the limit of 0.01.
          frequency += fit == CCalibrator::CALIB_COMMON_SHIFT ? 2.0 : 1e-5 * frequency;
        }
        ASSERT_TRUE(calibrator.Calibrate(fit, frequencies, kMasses)) << mode;
        EXPECT_LT(calibrator.CalcStdDevInPPM(frequencies, kMasses), 0.01) << mode << ' ' << fit;
      }
    }
  }
  // The direct law gives 100 + 2000 * 100 / 1000 = 300 here, so there is a deviation from 301 to
  // correct, and still the call must refuse.
  CCalibrator direct(Cell(2, 100.0, 2000.0));
  EXPECT_FALSE(direct.Calibrate(CCalibrator::CALIB_COMMON_SCALE, Vector{100.0}, Vector{301.0}));
}

TEST(SpaceChargeCorrection, AFitGivesTheMassesThatTheKWBCorrectionLeads) {
  for (const int mode : {5, 15}) {
    CCalibrator calibrator(Cell(mode, -3e5, -4.0));
    calibrator.SetKWBData(CKWBData({0.0, 2e-5}, 0.0, 0.0, 100.0, 3000.0, true));
    Vector frequencies;
    // These frequencies come from a calibrator without KWB data. The fit has to take the
    // correction out of the reference masses first, or it would count twice when masses are
    // calculated. Mode 5 does so in CalibrateICRLaw, mode 15 in FitSpaceCharge.
    CCalibrator(Cell(mode, -3e5, -4.0)).MassToRaw(kMasses, frequencies);
    ASSERT_TRUE(calibrator.Calibrate(frequencies, kMasses));
    EXPECT_LT(calibrator.CalcStdDevInPPM(frequencies, kMasses), 0.01) << mode;
  }
}

TEST(SpaceChargeCorrection, AdaptsAReferenceToItsOwnIonCurrent) {
  EXPECT_EQ(Constants().CheckCalibData(), CQTXError::CALIBRATOR_DATAINVALID);
  Constants reference = Cell(14, 0.0, 4.0), own = Cell(4, 0.0, 0.0);
  reference.Set_TICFactor(100.0);
  reference.Set_TICIntCoefficients({2.0});
  own.Set_TIC(150.0);
  CCalibrator calibrator(own);
  ASSERT_EQ(calibrator.AdaptToReference(CCalibrator(reference), {}), CQTXError::QTX_OK);
  double offset = 0.0;
  calibrator.Get_DeCALConstant(offset);
  // The TIC of 150 deviates from the reference 100 by 0.5, which gives 4 + 2 * 0.5 = 5.
  EXPECT_EQ(offset, 5.0);
}

TEST(SpaceChargeCorrection, IsStored) {
  Constants constants = Cell(25, -3e5, -4.0);
  constants.Set_TIC(2.0);
  ExpectToBeStored(CCalibrator(constants), 84);
  EXPECT_EQ(FromText<Constants>(
                "V1.0CICRSCCCC 1 V3.0CICRCalibrationConstants -3e5 -4 1.075e8 0 1000 25 0 "
                "50000 500000 1 2 1 V1.0VectorDouble 0 -3e5 -4 1.075e8"),
            constants);
  constants.Set_TICIntCoefficients({1.0, 2.0, 3.0});
  constants.Set_CalibCoefficients({Constants::kScaleInPPM, 10.0});
  // Three coefficients and two correction values of 8 bytes each follow the fixed 84 bytes.
  ExpectToBeStored(CCalibrator(constants), 84 + 5 * 8);
}

}  // namespace
}  // namespace ZELM::QTX
