/*
 * Tests recalibration end to end on simulated data. Typically a test starts from true masses,
 * turns them into raw values with one set of constants and back into masses with constants that
 * are slightly off, and expects the control to undo the difference. Measurement does this for time
 * of flight; the tests of lock masses shift the frequencies themselves. Checks look at the masses,
 * the calibrator, the failing criterion, the log and the lists of calibrants. The random
 * generators keep their default seed, so a failure can be repeated.
 */
#include "qtx/recalibration/ReCalibrationControl.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/ICRSpaceChargeCorrection.h"
#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/recalibration/SwissStatData.h"
#include "qtx/testing/TrypticPeptides.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Control = CReCalibrationControl;
using testing::ElementsAre;
using testing::HasSubstr;

using Vector = std::vector<double>;

// The last three arguments are what GetMainCalibConstants returns as c0, c1 and c2; tests compare
// with 150.0, 402400.0 and 0.003 on that ground.
const CTOFCalibrationConstants kTruth(10000.0, 0.5, 150.0, 402400.0, 0.003);

// A peak list that was measured with constants some ppm off.
struct Measurement {
  // The true constants give the raw time and the distorted ones turn it back into a mass. The
  // distorted constants stay in calibrator, so a test starts with masses and a calibrator that
  // belong together. The noise is applied to the true mass before the conversion: with noisePPM
  // 1.0 it moves a mass of 1000 by at most 0.001.
  Measurement(Vector trueMasses, double ppm, double timeError = 0.0, double noisePPM = 0.0)
      : truth(std::move(trueMasses)) {
    CTOFCalibrationConstants constants = kTruth;
    constants.m_dMassFactor *= 1.0 + ppm * 1e-6;
    constants.m_dTimeOffset += timeError;
    calibrator.SetCalibConstants(constants);
    std::mt19937 random;
    std::uniform_real_distribution<double> noise(-1e-6, 1e-6);
    for (const double mass : truth) {
      const double time = CCalibrator(kTruth).MassToRaw(mass * (1.0 + noisePPM * noise(random)));
      masses.push_back(calibrator.RawToMass(time));
    }
  }

  Vector Every(std::size_t step) const {
    Vector references;
    for (std::size_t i = 0; i < truth.size(); i += step) references.push_back(truth[i]);
    return references;
  }
  double LargestErrorPPM() const {
    double largest = 0.0;
    for (std::size_t i = 0; i < truth.size(); ++i) {
      largest = std::max(largest, std::abs(masses[i] / truth[i] - 1.0) * 1e6);
    }
    return largest;
  }
  int Recalibrate(Control& control, Control::ENUM_RECAL_MODE mode) {
    return control.Recalibrate(mode, masses, calibrator);
  }

  Vector truth;
  Vector masses;
  CCalibrator calibrator;
};

TEST(ReCalibrationControl, ReferencesRestoreMassesAndConstants) {
  Measurement measurement(TrypticPeptideMasses(), 120.0, 1.5, 1.0);
  Vector references = measurement.Every(6);
  // Index 9 is not among the multiples of 6, so this is an extra reference, 150 ppm above a mass
  // that is there. The wide first window can take it in, the later narrow ones must drop it.
  references.push_back(measurement.truth[9] * (1.0 + 150e-6));  // only seems to be there
  Control control;
  control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
  // Neither 0.0 nor 9000.0 has a counterpart in the list, which leaves one control mass to be
  // assigned.
  control.Set_ReferenceMasses(Control::CONTROL_LIST, {0.0, measurement.truth[4], 9000.0});
  ASSERT_EQ(measurement.Recalibrate(control, Control::REFERENCES), Control::kRecalibrated);
  EXPECT_LT(measurement.LargestErrorPPM(), 2.0);
  double c0, c1, c2;
  measurement.calibrator.GetMainCalibConstants(c0, c1, c2);
  EXPECT_NEAR(c0, 150.0, 0.3);
  EXPECT_NEAR(c1, 402400.0, 10.0);
  EXPECT_NEAR(c2, 0.003, 0.0003);
  // The window halves from 320 to 40; the next half, 20, lies below the smallest window, so the
  // last round uses 30.
  for (const char* window : {"=320 ", "=160 ", "=80 ", "=40 ", "=30 "}) {
    EXPECT_THAT(control.ReCalibLog(), HasSubstr(std::string("dError") + window));
  }

  unsigned int count = 0;
  double before = 0.0, after = 0.0, ofBestHalf = 0.0;
  EXPECT_EQ(control.Get_StdDevActive(count, before, after, 1.0), Control::kRecalibrated);
  EXPECT_EQ(count, references.size() - 1);
  EXPECT_NEAR(before, 70.0, 15.0);
  EXPECT_LT(after, 1.0);
  control.Get_StdDevActive(count, before, ofBestHalf, 0.5);
  EXPECT_LT(ofBestHalf, after);

  Vector measured, recalibrated, reference, deviations;
  std::vector<unsigned int> positions;
  double mean = 0.0;
  control.Get_AssignedMasses(Control::CONTROL_LIST, measured, recalibrated, reference, positions,
                             deviations, mean);
  EXPECT_THAT(positions, ElementsAre(0));
  EXPECT_THAT(recalibrated, ElementsAre(measurement.masses[4]));
  EXPECT_EQ(mean, std::abs(measurement.truth[4] - measurement.masses[4]));
  // A window of 200 takes in the false reference at 150 ppm again, so the count is that of the
  // full list.
  control.Get_AssignedMasses(Control::ACTIVE_LIST, 200.0, measured, recalibrated, reference,
                             positions, deviations, mean);
  EXPECT_EQ(positions.size(), references.size());
}

TEST(ReCalibrationControl, SubstitutesForACalibratorThatIsNotKnown) {
  for (const auto kind : {Control::LINEAR_CALIBRATOR, Control::TOF_CALIBRATOR}) {
    Measurement measurement(TrypticPeptideMasses(), 120.0, 1.5);
    Control control;
    // There is no calibrator in the call below, so the control works with a virtual one of this
    // kind. The TOF law can follow the distortion to within 1 ppm; the linear one merely
    // approximates it and is allowed 15.
    control.Set_VirtualCalibrator(kind);
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, measurement.Every(6));
    EXPECT_EQ(control.Recalibrate(Control::REFERENCES, measurement.masses), Control::kRecalibrated);
    EXPECT_LT(measurement.LargestErrorPPM(), kind == Control::TOF_CALIBRATOR ? 1.0 : 15.0);
  }
}

TEST(ReCalibrationControl, AFailureLeavesEverythingAndSaysWhy) {
  // Modes are numbers that are cast below, which admits a mode such as 12 that has no row in the
  // table of iterative modes. Mode 6 attempts nothing and therefore returns kFailed without a
  // criterion.
  const struct {
    Control::ENUM_ERROR_RESULT criterion;
    int mode;
    void (*prepare)(Control&);
  } cases[] = {
      {Control::TOO_FEW_CALIBRANTS, 4, [](Control& c) { c.Set_MinNumberOfCalibPoints(4, 0); }},
      {Control::NO_ITERATION, 4, [](Control& c) { c.Set_NumberOfIterations(0, 30.0, 50.0); }},
      {Control::FIT_FAILED, 4,
       [](Control& c) {
         c.Set_CalibMode(CCalibrator::CALIB_COMMON_SCALE);
         c.Set_NumberOfIterations(1, 0.0, 0.0);
       }},
      {Control::NO_USABLE_CALIBRATOR, 4, [](Control& c) { c.Set_Calibrator(CCalibrator()); }},
      {Control::MASS_MOVED_TOO_FAR, 2,
       [](Control& c) {
         // One reference lies 300 ppm above the true 1000, the other 125 ppm below the true 1600.
         // A fit through both tilts the scale, which moves masses further than the check allows.
         c.Set_ReferenceMasses(Control::INTERNAL_LIST, {1000.3, 1599.8});
         c.Set_NumberOfIterations(1, 0, 0);
       }},
      {Control::TOO_FEW_CALIBRANTS, 0, [](Control&) {}},
      {Control::NO_VALID_METHOD, 8,
       [](Control& c) { c.Set_ReferenceMasses(Control::INTERNAL_LIST, {1000.0}); }},
      {Control::NO_ITERATION, 12, [](Control&) {}},
      {Control::NO_FAILURE, 6, [](Control&) {}},
  };
  const Measurement before({300.0, 1000.0, 1600.0, 3000.0}, 100.0);
  for (const auto& [criterion, mode, prepare] : cases) {
    Measurement measurement = before;
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, {1000.0, 1600.0, 3000.0});
    prepare(control);
    EXPECT_EQ(measurement.Recalibrate(control, Control::ENUM_RECAL_MODE(mode)), Control::kFailed);
    EXPECT_EQ(control.Get_FailingCriterion(), criterion) << mode;
    EXPECT_EQ(measurement.masses, before.masses);
    EXPECT_EQ(measurement.calibrator, before.calibrator);
  }
}

// Two masses with a ratio of 1.5 fix the scale alone. A ratio of 3 allows the offset as well, and
// the quadratic term needs a point well between the ends: 1500 will do, 1100 is too close to 1000.
TEST(ReCalibrationControl, TheSpreadOfTheCalibrantsDecidesWhatIsFitted) {
  const struct {
    Vector references;
    bool fitsOffset, fitsQuadraticTerm;
  } cases[] = {{{1000.0, 1500.0}, false, false},
               {{1000.0, 1100.0, 3000.0}, true, false},
               {{1000.0, 1500.0, 3000.0}, true, true}};
  for (const auto& [references, fitsOffset, fitsQuadraticTerm] : cases) {
    // Starts with an offset of 151.0 and a quadratic term of 0.003. A term that is not fitted
    // keeps its exact value, which the comparisons below rely on; the noise of 1 ppm makes it
    // practically impossible for a fitted one to land there again.
    Measurement measurement(references, 50.0, 1.0, 1.0);
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
    ASSERT_EQ(measurement.Recalibrate(control, Control::REFERENCES), Control::kRecalibrated);
    double c0, c1, c2;
    measurement.calibrator.GetMainCalibConstants(c0, c1, c2);
    EXPECT_EQ(c0 != 151.0, fitsOffset);
    EXPECT_EQ(c2 != 0.003, fitsQuadraticTerm);
  }
}

TEST(ReCalibrationControl, TermsThatAreNotFittedStay) {
  const CTOF2CalibrationConstants truth({10000.0, 0.5, 150.0, 402400.0, 0.02}, 5e-5, 0.1);
  CHalvornCalibrationConstants trap;
  trap.m_dMassPerRaw = 1.0;
  trap.m_dMassQuadratic = 1e-5;
  trap.m_dPointsPerRaw = 10.0;
  const Vector masses = {500.0, 800.0, 1300.0, 2000.0, 3500.0};
  // The masses are exact before the run, so a correct fit changes next to nothing. A law that lost
  // its additional terms on the way would show up as moved masses.
  for (const CCalibrator& calibrated : {CCalibrator(truth), CCalibrator(trap)}) {
    for (const Vector& references : {Vector{800.0, 1300.0}, Vector{800.0, 2000.0}}) {
      Vector recalibrated = masses;
      CCalibrator calibrator = calibrated;
      Control control;
      control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
      ASSERT_EQ(control.Recalibrate(Control::REFERENCES, recalibrated, calibrator), 1);
      EXPECT_THAT(recalibrated, testing::Pointwise(testing::DoubleNear(1e-5), masses));
    }
  }
}

// The number of ions shifts the frequencies of a scan, and the field scales them. A law that does
// not follow the ion current is fitted anew, to as many lock masses as that takes.
TEST(ReCalibrationControl, LockMassesCorrectAScanAndKeepTheLawOfTheCell) {
  CICRCalibrationConstants cell;
  cell.m_dML1 = 1.075e8;
  cell.m_bTilt = true;
  cell.m_nTD = 100000;
  cell.m_dFRLow = 50000.0;
  cell.m_dSWh = 500000.0;
  const Vector truth = {300.0, 500.0, 650.0, 800.0, 1200.0, 2000.0};
  for (const int mode : {1, 4, 6, 14, 25}) {
    cell.m_nCalibMode = mode;
    cell.m_dML3 = mode % 4 == 0 || mode == 14 ? 0.0 : -3e5;
    CICRSpaceChargeCorrectionCalibrationConstants correction;
    correction.Set_Data(cell, 100.0);
    correction.Set_TICFactor(100.0);
    correction.Set_TICIntCoefficients({5.0, 0.0});
    std::vector<CCalibrator> calibrators = {CCalibrator(correction)};
    if (mode < 10) calibrators.emplace_back(cell);
    for (const CCalibrator& before : calibrators) {
      for (const Vector& references :
           {Vector{650.0}, Vector{500.0, 800.0}, Vector{500.0, 650.0, 800.0},
            Vector{500.0, 650.0, 2000.0}, Vector{300.0, 800.0, 2000.0},
            Vector{300.0, 500.0, 650.0, 800.0}}) {
        SCOPED_TRACE(testing::Message() << mode << ' ' << references.size());
        Vector frequencies, masses;
        before.MassToRaw(truth, frequencies);
        // The reference lists that begin with 300 get a change of scale of 10 ppm on top of the
        // shift of 2.0. The others get the shift alone, which a single lock mass can determine for
        // modes above 10.
        const double scale = references.front() == 300.0 ? 1.00001 : 1.0;
        for (double& frequency : frequencies) frequency = frequency * scale + 2.0;
        before.RawToMass(frequencies, masses);
        CCalibrator calibrator = before;
        Control control;
        control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
        // Modes above 10 manage with one lock mass, mode 4 needs three, modes 1 and 6 need four.
        // With two references, for instance, mode 14 succeeds and mode 4 has to fail.
        const std::size_t needed = mode > 10 ? 1 : mode == 4 ? 3 : 4;
        const bool isRecalibrated = references.size() >= needed;
        ASSERT_EQ(control.Recalibrate(Control::REFERENCES, masses, calibrator), isRecalibrated);
        if (!isRecalibrated) continue;
        for (std::size_t i = 0; i < truth.size(); ++i) {
          EXPECT_NEAR(masses[i], truth[i], 1e-6 * truth[i]);
        }
        CICRSpaceChargeCorrectionCalibrationConstants after;
        calibrator.GetCalibConstants(&after);
        if (mode > 10) {
          EXPECT_EQ(after.m_vTICIntCoefficients, Vector({5.0, 0.0}));
        }
      }
    }
  }
}

// 1000 ions from m/z 200 to 1200, three ppm off and accurate to 0.2. Some other ion is always near.
TEST(ReCalibrationControl, AMissingLockMassDoesNotSpoilACrowdedScan) {
  CICRCalibrationConstants cell;
  cell.m_nCalibMode = 4;
  cell.m_dML1 = 1.075e8;
  cell.m_bTilt = true;
  cell.m_nTD = 1 << 20;
  cell.m_dFRLow = 50000.0;
  cell.m_dSWh = 600000.0;
  std::mt19937 random;
  const auto even = [&](double from, double to) { return from + (to - from) * random() / 0x1p32; };
  for (std::size_t missing = 0; missing < 60; ++missing) {
    SCOPED_TRACE(missing);
    Vector truth(1000);
    for (double& mass : truth) mass = even(200.0, 1200.0);
    std::ranges::sort(truth);
    Vector references;
    // Takes six references, at 80, 246, 412, 578, 744 and 910. They are picked before the erase,
    // so one of them loses its ion; over 60 rounds that happens to each of the six ten times.
    for (std::size_t i = 80; i < truth.size(); i += 166) references.push_back(truth[i]);
    truth.erase(truth.begin() + 80 + 166 * (missing % 6));

    CCalibrator calibrator(cell);
    Vector frequencies, masses;
    calibrator.MassToRaw(truth, frequencies);
    for (double& frequency : frequencies) frequency = frequency * (1.0 + even(-2e-7, 2e-7)) + 0.9;
    calibrator.RawToMass(frequencies, masses);
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, references);
    ASSERT_EQ(control.Recalibrate(Control::REFERENCES, masses, calibrator), 1);
    // A wrong neighbour taken for the missing lock mass would bend the calibration, so masses
    // everywhere are checked, to 10 ppm.
    for (std::size_t i = 0; i < truth.size(); ++i)
      ASSERT_NEAR(masses[i], truth[i], 1e-5 * truth[i]);
  }
}

TEST(ReCalibrationControl, ReferencesThatAreAllPresentAllCount) {
  // Sorted at the start, because next_permutation runs through the orders from the first one and
  // reports found as false on return to it. All 120 are tried.
  Vector errors = {-25.0, -20.0, 0.0, 20.0, 25.0};
  do {
    Measurement measurement({757.4, 1296.7, 1619.8, 2093.1, 3147.5}, 100.0);
    for (std::size_t i = 0; i < errors.size(); ++i) measurement.masses[i] *= 1.0 + errors[i] * 1e-6;
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, measurement.truth);
    // With five references and a minimum of five, dropping a single one as an outlier would make
    // the run fail, even though the errors span 50 ppm.
    control.Set_MinNumberOfCalibPoints(5, 10);
    EXPECT_EQ(measurement.Recalibrate(control, Control::REFERENCES), Control::kRecalibrated);
  } while (std::ranges::next_permutation(errors).found);
}

TEST(ReCalibrationControl, TenPeptidesAreEnough) {
  const Vector peptides = TrypticPeptideMasses();
  // Slides a window of ten neighbouring peptides over the list. No references are set, so the
  // projections are the only calibrants.
  for (std::size_t i = 0; i + 10 <= peptides.size(); ++i) {
    Measurement measurement({peptides.begin() + i, peptides.begin() + i + 10}, 100.0);
    Control control;
    EXPECT_EQ(measurement.Recalibrate(control, Control::PROJECTIONS), Control::kRecalibrated) << i;
  }
}

TEST(ReCalibrationControl, ProjectionsThatWereGivenBelongToTheNearestMasses) {
  Measurement measurement(TrypticPeptideMasses(), 100.0, 1.0);
  Vector given = measurement.Every(4);
  given.push_back(9000.0);  // not there
  Control control;
  control.Set_ReferenceMasses(Control::PROJECTION_LIST, given);
  ASSERT_EQ(measurement.Recalibrate(control, Control::PROJECTIONS), Control::kRecalibrated);
  EXPECT_LT(measurement.LargestErrorPPM(), 0.01);

  // The same control goes on with another list, given in descending order. 1200.0 has no partner
  // in it and stays.
  Vector masses = {1000.1, 1200.0, 1500.1};
  control.Set_ReferenceMasses(Control::PROJECTION_LIST, {1500.0, 1000.0});
  EXPECT_EQ(control.Recalibrate(Control::NEAREST_PROJECTIONS_ONLY, masses), 1);
  EXPECT_THAT(masses, ElementsAre(1000.0, 1200.0, 1500.0));
}

TEST(ReCalibrationControl, AKeptThirdConstantIsSetEvenWithoutCalibrants) {
  Measurement measurement({1000.0, 2000.0}, 0.0);
  Control control;
  control.Define_CalibData(Control::THIRD_CONSTANT, 0.002);
  control.Define_CalibFlag(Control::KEEP_THIRD_CONSTANT, true);
  // Not a single calibrant is set, yet the run succeeds, since the kept constant by itself changes
  // the calibrator.
  EXPECT_EQ(measurement.Recalibrate(control, Control::REFERENCES), Control::kRecalibrated);
  double c0, c1, c2;
  measurement.calibrator.GetMainCalibConstants(c0, c1, c2);
  EXPECT_EQ(c2, 0.002);
}

TEST(ReCalibrationControl, AnICRCalibratorKeepsItsLawWhenTheThirdConstantIsPinned) {
  CICRCalibrationConstants cell;
  cell.m_nCalibMode = 4;
  cell.m_dML1 = 1e8;
  cell.m_nTD = 1000;
  cell.m_dSWh = 5e5;
  CCalibrator calibrator(cell);
  const Vector truth = {500.0, 1000.0, 2000.0};
  Vector masses = {500.01, 1000.02, 2000.04};
  Control control;
  control.Define_CalibFlag(Control::KEEP_THIRD_CONSTANT, true);
  // In contrast to the test above, the flag alone is not enough for this calibrator: without
  // references the run fails. It leaves the masses alone, which the second run with the same
  // vector needs.
  EXPECT_EQ(control.Recalibrate(Control::REFERENCES, masses, calibrator), Control::kFailed);
  control.Set_ReferenceMasses(Control::INTERNAL_LIST, truth);
  EXPECT_EQ(control.Recalibrate(Control::REFERENCES, masses, calibrator), Control::kRecalibrated);
  EXPECT_THAT(masses, testing::Pointwise(testing::DoubleNear(1e-8), truth));
}

TEST(ReCalibrationControl, PeptideStatisticsHalveTheErrorAndKeepTheOrder) {
  for (const auto projection : {Control::PROJECT_ON_STATISTICS, Control::PROJECT_BY_WALK}) {
    for (const int mode : {0, 3, 5, 7}) {
      for (const double ppm : {-100.0, 100.0}) {
        Measurement measurement(TrypticPeptideMasses(), ppm);
        Control control;
        control.Set_ProteinProjectionMode(projection);
        control.Set_DeltaM(500.0, 5000.0);
        control.Define_CalibData(Control::THIRD_CONSTANT, 0.003);
        ASSERT_EQ(measurement.Recalibrate(control, Control::ENUM_RECAL_MODE(mode)), 1);
        EXPECT_LT(measurement.LargestErrorPPM(), 50.0) << projection << ' ' << mode;
        EXPECT_TRUE(std::ranges::is_sorted(measurement.masses));
      }
    }
  }
}

// From 150 ppm on, heavy peptides are projected on the wrong mass unit.
TEST(ReCalibrationControl, DefaultStatisticsHalveTheError) {
  for (const auto mode : {Control::PROJECTIONS, Control::PROJECTIONS_ROBUST}) {
    for (const double ppm : {-200.0, -100.0, 100.0, 200.0}) {
      Measurement measurement(TrypticPeptideMasses(), ppm);
      Control control;
      ASSERT_EQ(measurement.Recalibrate(control, mode), 1);
      EXPECT_LT(measurement.LargestErrorPPM(), 0.5 * std::abs(ppm)) << mode << ' ' << ppm;
    }
  }
}

TEST(ReCalibrationControl, ProjectionAloneKeepsMassesWithoutPartner) {
  Control control;
  Vector masses = {1000.4, 4100.0, 1000.4};
  EXPECT_EQ(control.Recalibrate(Control::NEAREST_PROJECTIONS_ONLY, masses), Control::kRecalibrated);
  EXPECT_THAT(masses, ElementsAre(testing::DoubleNear(1000.522, 1e-9), 4100.0, 1000.4));

  control.Set_ProteinProjectionMode(Control::PROJECT_ON_PPG);
  // The polymer series has a member near 621.4 and none close enough to 650.0, which therefore
  // stays.
  std::vector<CCalibPeak> peaks = {{621.5, 1.0}, {650.0, 2.0}};
  EXPECT_EQ(control.Recalibrate(Control::FOLLOWING_PROJECTIONS_ONLY, peaks), 1);
  control.Get_RecalMasses(masses);
  EXPECT_THAT(masses, ElementsAre(testing::DoubleNear(621.4184341, 1e-6), 650.0));
  peaks[0].Get_Mass(masses[1]);
  EXPECT_EQ(masses[1], masses[0]);
}

TEST(ReCalibrationControl, PeakListsComeInAnyOrder) {
  Measurement measurement({3000.0, 1000.0, 1700.0, 1200.0}, 80.0);
  CPeakFinderResult peaks;
  for (const double mass : measurement.masses) {
    tagPeakFinderResult peak;
    peak.Set_Mass(mass);
    // The first three peaks get an intensity. The fourth has none, is left out of the run and has
    // to keep its mass.
    if (peaks.Size() < 3) peak.Set_Intensity(1.0);
    peaks.push_back_PeakItem(peak);
  }
  std::vector<CCalibrant> calibrants = {{3000.0, 1.0}, {1000.0, 1.0}, {2000.0, 1.0}};
  Control control;
  ASSERT_EQ(control.Recalibrate(Control::REFERENCES, calibrants, peaks, measurement.calibrator), 1);
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(peaks.GetResultRef()[i].m_dMass, measurement.truth[i], 1e-6);
  }
  EXPECT_EQ(peaks.GetResultRef()[3].m_dMass, measurement.masses[3]);
  // The calibrants come back ascending: index 0 is 1000.0 and index 1 is 2000.0, for which there
  // is no peak. The 3000.0 given first is now last.
  EXPECT_EQ(calibrants[0].Get_Status(), CCalibrant::USED);
  EXPECT_FALSE(calibrants[1].IsAssigned());
}

TEST(ReCalibrationControl, ScoresCountCalibrantsAndTheirErrors) {
  Control control;
  control.Set_ProteinProjectionMode(Control::ENUM_PROJECTION_MODE(0));
  Vector masses = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  EXPECT_EQ(control.Scoring(30.0, masses), 0.0);
  control.Set_ReferenceMasses(Control::INTERNAL_LIST, masses);
  EXPECT_NEAR(control.Scoring(30.0, masses), 24.92, 0.01);
  for (double& mass : masses) mass *= 1.0 + 15e-6;
  // An error of 15 ppm is half the window of 30 and costs about half the score: exp(-0.69) is
  // 0.50, so 24.92 becomes 12.50.
  EXPECT_NEAR(control.Scoring(30.0, masses), 24.92 * std::exp(-0.69), 0.01);
}

TEST(ReCalibrationControl, TheComparisonFindsAMethodThatSuitsTheList) {
  const Vector peptides = TrypticPeptideMasses();
  {  // Many references: the iterative methods.
    Measurement measurement(peptides, 150.0, 1.0, 2.0);
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, measurement.Every(8));
    EXPECT_GE(measurement.Recalibrate(control, Control::BEST_METHOD), Control::kRecalibrated);
    EXPECT_LT(measurement.LargestErrorPPM(), 6.0);
    // The number is -1 as an unsigned value of 32 bits.
    EXPECT_THAT(control.ReCalibLog(), HasSubstr(" stat shift=4294967295\n"));
    EXPECT_THAT(control.ReCalibLog(), HasSubstr("dError=335  num="));
  }
  {  // Two are too few for them: the dominant pair.
    Measurement measurement(peptides, 150.0, 1.0);
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, {peptides[2], peptides.end()[-3]});
    EXPECT_EQ(measurement.Recalibrate(control, Control::BEST_METHOD), Control::kRecalibrated);
    EXPECT_LT(measurement.LargestErrorPPM(), 0.01);
  }
  {  // Two references that are themselves off, among typical peptides: the statistics.
    Vector typical;
    for (const double mass : peptides) typical.push_back(SwissStatRKData().NearestCentre(mass));
    Measurement measurement(typical, 150.0, 1.0, 2.0);
    Control control;
    // Both references are 15 ppm too high. Calibrating on them would leave an error of that size,
    // which the limit of 6 ppm rules out, so the statistics have to win.
    control.Set_ReferenceMasses(Control::INTERNAL_LIST,
                                {typical[2] * (1.0 + 15e-6), typical.end()[-3] * (1.0 + 15e-6)});
    EXPECT_EQ(measurement.Recalibrate(control, Control::BEST_METHOD), Control::kRecalibrated);
    EXPECT_LT(measurement.LargestErrorPPM(), 6.0);
    std::vector<CCalibrant> used;
    control.Get_Calibrants(Control::ACTIVE_LIST, used);
    // Far more calibrants than the two references, which shows that the projections are the active
    // list.
    EXPECT_GT(used.size(), 0.8 * typical.size());
  }
  {  // Masses that are right stay so.
    Measurement measurement(peptides, 0.0);
    Control control;
    control.Set_ReferenceMasses(Control::INTERNAL_LIST, measurement.Every(8));
    EXPECT_GE(measurement.Recalibrate(control, Control::BEST_METHOD), Control::kRecalibrated);
    EXPECT_LT(measurement.LargestErrorPPM(), 0.01);
  }
}

TEST(ReCalibrationControl, DominantCalibrantsAreAWidePairAndOneBetween) {
  Measurement measurement({1000.0, 1600.0, 2500.0, 3000.0}, 0.0);
  Control control;
  control.Set_ReferenceMasses(Control::INTERNAL_LIST, measurement.truth);
  measurement.Recalibrate(control, Control::BEST_METHOD);
  // The wide pair comes first in the log line, 1000 and 2500, then the one between, 1600. 3000 is
  // not chosen, although it would make the pair wider.
  EXPECT_THAT(control.ReCalibLog(), HasSubstr("DOM= 1000 2500 1600\n"));
}

}  // namespace
}  // namespace ZELM::QTX
