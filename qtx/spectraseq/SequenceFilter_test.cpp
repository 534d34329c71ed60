/*
 * Runs both modes of the filter over synthetic runs whose true masses are known, and measures what
 * error remains. The lock-mass tests distort line spectra by a known drift and judge the corrected
 * calibrators, mostly by an ion that the filter is not told about. The operator tests deliver
 * profile spectra with slightly wrong constants and compare centroids in the written run, the view
 * and the sum. Further tests spoil a run in one way at a time and expect the matching code, or
 * expect the spectrum to be passed on.
 */
#include "qtx/spectraseq/SequenceFilter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>

#include "qtx/calibration/TemperatureCompensatedConstants.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/spectraseq/internal/calibration/LockMassDrift.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/DriftingRun.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Values = std::vector<double>;
using Locks = CSpectraSeqLockMassParameter;
constexpr auto& kIons = DriftingRun::kIons;

const CTOFCalibrationConstants kTOF(20000, 0.5, 10, 1e6, 0);

// The masses drift by about 20 ppm, in the way that the mode corrects.
DriftingRun Drifting(const CCalibrator& calibrator, int mode = 1, unsigned int count = 301) {
  return DriftingRun(count, calibrator, [&](double mass, double drift) {
    // The comparisons count as 0 or 1, so one term acts per mode: mode 0 adds to the raw value,
    // mode 1 scales it, and mode 2 shifts the mass before it is converted. In mode 1 a drift of 1
    // changes the flight time by 10 ppm, and the mass by about 20, as it goes with the square of
    // the time.
    return calibrator.MassToRaw(mass + (mode == 2) * 0.012 * drift) *
               (1 + (mode == 1) * 1e-5 * drift) +
           (mode == 0) * 0.25 * drift;
  });
}

// Returns the code of the run. That of the settings is overwritten by Filter(), and that of
// GetResult() is kept apart so that it cannot hide a failed run.
int Lock(const ISpectraSeqAccess* run, const Locks& settings, CSequenceLockMassResult& result) {
  CQTXError::ERRORCODES error, errorOfResult;
  CSequenceFilter filter(CSequenceFilter::LOCK_MASS_CALIBRATION, settings, error);
  filter.Filter(run, nullptr, error, nullptr, nullptr);
  filter.GetResult(result, errorOfResult);
  return error;
}

// In ppm, of the ion that is never a lock mass.
double ErrorOf(const DriftingRun& run, CSequenceLockMassResult& result, unsigned int i) {
  const auto& spectrum = run.spectra[i];
  // The calibrator of the spectrum leads from the stored mass back to the raw value, which the
  // corrected calibrator then converts anew. 0 means that the drift is gone.
  return (result.Get_Calibrators().at(i)->RawToMass(spectrum.calibrator.MassToRaw(spectrum.x[2])) /
              kIons[2] -
          1) *
         1e6;
}

TEST(LockMasses, TakeTheDriftOutInEveryMode) {
  CTOF2TemperatureCompensatedCalibrationConstants warm;
  warm.Init(kTOF, false, warm.ALL_SENSORS, {20}, {22}, {15});
  CTOFTemperatureCompensatedCalibrationConstants cold;
  cold.Init(kTOF, false, cold.FIRST_SENSOR, {20}, {17}, {15});
  // The number tells how many modes are tried. Mode 2 is left to the constants of the TOF2 kind;
  // plain TOF constants are refused for SHIFT_MASS, as the case with code 161 shows.
  const std::pair<CCalibrator, int> calibratorsAndModes[] = {
      {CCalibrator(kTOF), 2},
      {CCalibrator(cold), 2},
      {CCalibrator(CTOF2CalibrationConstants(kTOF, 1e-5, 0.01)), 3},
      {CCalibrator(warm), 3}};
  for (const auto& [calibrator, modes] : calibratorsAndModes) {
    for (int mode = 0; mode < modes; ++mode) {
      DriftingRun run = Drifting(calibrator, mode);
      // An intensity of 1 is below the threshold of 10, so these ten spectra have no lock peak.
      // Their corrections are interpolated and count as found, which is why the coverage is still
      // 1.
      for (int i = 140; i < 150; ++i) run.spectra[i].y = Values(4, 1.0);  // a gap
      // It lies within the 0.05 around the lock mass and is strong, so neither window nor
      // threshold keeps it out. The smoothing over neighbouring spectra has to.
      run.spectra[30].x.push_back(kIons[1] + 0.04);                       // a false peak
      run.spectra[30].y.push_back(5000);
      for (const bool isKnown : {true, false}) {
        for (const bool hasSeveral : {true, false}) {
          // A lock mass that is not known exactly is given 0.003 too high, and still has to meet
          // the same limit of 2.5 ppm.
          std::vector lockMasses = {CLockMass(kIons[1] + (isKnown ? 0 : 0.003), 0.05, isKnown)};
          if (hasSeveral) lockMasses.emplace_back(kIons[3], 0.05, isKnown);
          Locks settings;
          settings.Set_LockMasses(lockMasses);
          settings.Set_LockMassMode(Locks::E_LOCKMASS_MODE(mode));
          settings.Set_IntensityThreshold(10);
          settings.Set_MinimalAveragingTime(5);
          settings.Set_UseIntensityWeighting(hasSeveral);
          CSequenceLockMassResult result;
          ASSERT_EQ(Lock(&run, settings, result), 1);
          double worst = 0;
          for (int i = 0; i <= 300; ++i) worst = std::max(worst, std::abs(ErrorOf(run, result, i)));
          EXPECT_LT(worst, 2.5) << calibrator.GetStrategyID() << " " << mode << isKnown
                                << hasSeveral;
          EXPECT_EQ(result.Get_Coverage(), 1);
          EXPECT_EQ(result.Get_MeanNumberOfLocks(), lockMasses.size());
        }
      }
    }
  }
}

TEST(LockMasses, TellOfNoDriftBeyondTheirPeaks) {
  const CCalibrator calibrator(kTOF);
  // The error is 20 ppm throughout, whatever the drift, so the remaining error tells directly how
  // much correction a spectrum got: 20 for none, 0 for the full one.
  DriftingRun run(31, calibrator,
                  [&](double mass, double) { return calibrator.MassToRaw(mass * (1 + 20e-6)); });
  for (const int i : {0, 1, 2, 3, 27, 28, 29, 30}) run.spectra[i].y = Values(4, 1.0);
  Locks settings;
  settings.Set_LockMasses({CLockMass(kIons[1], 0.05, true)});
  settings.Set_IntensityThreshold(10);
  CSequenceLockMassResult result;
  ASSERT_EQ(Lock(&run, settings, result), 1);
  for (int i = 0; i <= 30; ++i) {
    const bool isBetween = i == 26;  // a fragment spectrum beside the last survey with a peak
    // Spectrum 26 gets the mean of a full correction on one side and none on the other, so half of
    // the 20 ppm remains.
    EXPECT_NEAR(ErrorOf(run, result, i), i < 4 || i > 26 ? 20 : isBetween ? 10 : 0, 2) << i;
  }
}

TEST(LockMasses, ReportWhatIsLeft) {
  DriftingRun run = Drifting(CCalibrator(kTOF));
  run.spectra[75].y = Values(4, 0.0);  // found, but without weight
  Locks settings;
  // The empty lock mass is dropped, so the ion kIons[3] has index 1 in the result. The one with a
  // negative width keeps its place at index 2 but finds no peaks, hence the NaN there.
  settings.Set_LockMasses({CLockMass(kIons[0], 0.05, true), CLockMass(),
                           CLockMass(kIons[3], 0.05, true), CLockMass(kIons[1], -0.05, true)});
  settings.Set_UseIntensityWeighting(true);
  CSequenceLockMassResult result;
  ASSERT_EQ(Lock(&run, settings, result), 1);
  EXPECT_NEAR(ErrorOf(run, result, 75), 0, 1.5);
  for (const Values& ofSpectrum : result.Get_ResultingErrorInPPM()) {
    for (const double error : ofSpectrum) EXPECT_LT(std::abs(error), 2.0);
  }
  const Values errors = result.Get_ResultingErrorInPPM()[3];
  ASSERT_EQ(errors.size(), 2u);
  // For two values the standard deviation is their distance divided by the root of 2: errors of 1
  // and -1 ppm give 2 / 1.414 = 1.414.
  EXPECT_NEAR(result.Get_StandardDeviationPPMLockPeaks()[3],
              std::abs(errors[0] - errors[1]) / std::sqrt(2), 1e-12);
  EXPECT_TRUE(result.Get_ResultingLockMasses()[2].empty());
  EXPECT_NEAR(result.Get_RMSLockPeaks()[1] / kIons[3], 0.3e-6 / std::sqrt(2), 0.05e-6);
  EXPECT_TRUE(std::isnan(result.Get_RMSLockPeaks().at(2)));

  CSequenceLockMassResult copy = result;
  EXPECT_TRUE(copy == result);
  // Empties the figures of the copy alone. Its calibrators stay, one for each of the 301 spectra.
  copy.InvalidateResult();
  EXPECT_TRUE(copy != result);
  EXPECT_EQ(copy.Get_Calibrators().size(), 301u);

  settings.Set_MinimalAveragingTime(1e9);  // one correction for all
  ASSERT_EQ(Lock(&run, settings, result), 1);
  EXPECT_TRUE(*result.Get_Calibrators()[75] == *result.Get_Calibrators()[225]);
  // From 5 on, each step is one wider than the step before: 2, 3, 4 and so on up to 13, which
  // leads to 95. The next would lead to 109, so the list ends with 100 instead.
  EXPECT_EQ(MakeAveragingWidths(100, 0),
            (std::vector<unsigned int>{1, 1, 2, 3, 4, 5, 7, 10, 14, 19, 25, 32, 40, 49, 59, 70, 82,
                                       95, 100}));
}

TEST(LockMasses, NameWhatIsWrongWithARun) {
  using Spoil = void (*)(DriftingRun&, Locks&);
  // Each case spoils one thing in a run of six spectra that is otherwise in order, so the code can
  // be traced to that one change. Run and settings are built anew for every case.
  const std::pair<int, Spoil> cases[] = {
      {100,
       [](auto& run, auto&) {  // with constants it would be of the later version
         for (auto& spectrum : run.spectra)
           spectrum.calibrator = CCalibrator(CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED_V1);
       }},
      {109,
       [](auto& run, auto&) {  // of an MS/MS spectrum, in which no lock mass is converted
         run.spectra[2].calibrator.SetMainCalibConstants(10, 0, 0, 2);
       }},
      {153, [](auto&, auto& settings) { settings = Locks(); }},
      {154, [](auto&, auto& settings) { settings.Set_LockMasses({CLockMass()}); }},
      {155, [](auto& run, auto&) { run.spectra.clear(); }},
      {156, [](auto& run, auto&) { run.spectra.resize(1); }},
      {157, [](auto& run, auto&) { run.type = run.PROFILE_SPECTRUM; }},
      {158, [](auto& run, auto&) { run.spectra[1].calibrator = Linear(0, 1); }},
      {159, [](auto& run, auto&) { run.spectra[2].calibrator = Linear(0, 1); }},
      {160, [](auto&, auto& settings) { settings.Set_IntensityThreshold(1e6); }},
      {161, [](auto&, auto& settings) { settings.Set_LockMassMode(Locks::SHIFT_MASS); }},
      {3011, [](auto& run, auto&) { run.failing = {2}; }},
      {3019, [](auto& run, auto&) { run.spectra[1].y.pop_back(); }},
  };
  CSequenceLockMassResult result;
  for (const auto& [code, spoil] : cases) {
    DriftingRun run = Drifting(CCalibrator(kTOF), 1, 6);
    Locks settings;
    settings.Set_LockMasses({CLockMass(kIons[1], 0.05, true)});
    spoil(run, settings);
    EXPECT_EQ(Lock(&run, settings, result), code);
  }
  // The settings are empty as well, which alone would give 153; the missing run is reported first.
  EXPECT_EQ(Lock(nullptr, Locks(), result), 151);

  CQTXError::ERRORCODES error;
  // Mode 7 means operator calibration, which refuses lock-mass settings. The filter therefore
  // still counts as not initialized.
  const CSequenceFilter filter(CSequenceFilter::E_SequenceFilterMode(7), Locks(), error);
  EXPECT_EQ(error, 1980);
  EXPECT_EQ(filter.Get_ErrorCode(), 3081);
  filter.GetResult(result, error);
  EXPECT_EQ(error, 3086);
}

const Values kCalibrants = {420, 445, 470, 495, 520, 545};

// Profile spectra whose true constants differ from those they are delivered with, by up to 120 ppm.
HostRun MiscalibratedRun() {
  HostRun run(ISpectraSeqAccess::PROFILE_SPECTRUM);
  std::mt19937 random;
  std::uniform_real_distribution<double> noise(9, 11);
  // The four errors add up to 0, so calibrants averaged over the run lie at the true masses. The
  // same numbers serve as times, which therefore do not ascend.
  for (const double ppm : {0, 100, -120, 20}) {
    CTOFCalibrationConstants truth = kTOF;
    truth.m_dMassFactor *= 1 + 1e-6 * ppm;
    HostRun::Spectrum spectrum{ppm, {}, {}, CCalibrator(kTOF)};
    // Holds the true mass of each point for the moment; the loop below replaces it by the
    // intensity there. The masses in x come from the uncorrected constants, so the peaks appear
    // displaced.
    CCalibrator(truth).IndexToMass(0, 7499, spectrum.y);
    spectrum.calibrator.IndexToMass(0, 7499, spectrum.x);
    for (double& value : spectrum.y)
      value =
          noise(random) + Gaussian{420 + 25 * std::round((value - 420) / 25), 0.07, 1000}.At(value);
    run.spectra.push_back(spectrum);
  }
  return run;
}

// Subtracts 10, the mean of the noise, or the background would pull the centroid to the middle of
// the window. The window of 0.5 holds a peak even when it is 120 ppm off, which is 0.065 at 545.
double CentroidNear(const Values& x, const Values& y, double mass) {
  double sum = 0, weight = 0;
  for (std::size_t k = 0; k < x.size(); ++k) {
    if (std::abs(x[k] - mass) > 0.5) continue;
    sum += (y[k] - 10) * x[k];
    weight += y[k] - 10;
  }
  return sum / weight;
}

TEST(OperatorCalibration, BringsEverySpectrumToTheCalibrants) {
  for (const bool areGiven : {true, false}) {
    const HostRun run = MiscalibratedRun();
    CSpectraSeqOpCalibParameter calibration;
    calibration.Set_AlgorithmMode(CSpectraSeqOpParameter::AVERAGE);
    calibration.Set_ThreshSN(20);
    calibration.Set_CalibListMode(calibration.GIVEN_CALIBRANTS);
    if (areGiven) calibration.Set_CalibList(kCalibrants);
    CSequenceOpCalibParameter settings;
    settings.Set_SpectraSeqOpCalibParameter(calibration);
    // The last two spectra are past the end of the list and count once. The sum is then 7000 at a
    // peak, and the average over the weights 2 + 3 + 1 + 1 is 1000 again, as checked below.
    settings.Set_Scaling({2, 3});
    CQTXError::ERRORCODES error;
    CSequenceFilter filter(CSequenceFilter::OPERATOR_CALIBRATION, settings, error);
    HostRun written(run.type);
    WatchingHost host;
    filter.Filter(&run, &written, error, &host, &host);
    ASSERT_EQ(error, 1);
    // Without given calibrants a first pass goes over the four spectra, which accounts for the
    // four additional reports.
    EXPECT_EQ(host.progress.size(), areGiven ? 6u : 10u);
    EXPECT_TRUE(std::ranges::is_sorted(host.progress));

    CSequenceOpCalibResult result;
    filter.GetResult(result, error);
    const ISpectraSeqAccess* view;
    ASSERT_TRUE(result.Get_IAccessResult(view));
    const std::unique_ptr<const ISpectraSeqAccess> owner(view);
    RunSpectrum spectrum;
    for (unsigned int i = 0; i < 4; ++i) {
      ASSERT_EQ(spectrum.Load(*view, i), 1);
      EXPECT_EQ(spectrum.x, written.spectra.at(i).x);
      for (const double mass : kCalibrants)
        EXPECT_NEAR(CentroidNear(spectrum.x, spectrum.y, mass), mass, 0.003);
    }
    CSpectraSeqFilterResult sum;
    result.Get_SpectraSeqResult(sum);
    sum.Get_XValues(spectrum.x);
    sum.Get_YValues(spectrum.y);
    sum.Get_Calibrator(spectrum.calibrator);
    EXPECT_NEAR(CentroidNear(spectrum.x, spectrum.y, 470), 470, 0.003);
    EXPECT_NEAR(std::ranges::max(spectrum.y), 1000, 30);
    EXPECT_NEAR(spectrum.calibrator.IndexToMass(100), spectrum.x[100], 1e-8);
  }
}

TEST(OperatorCalibration, TakesExportsWithoutTheirZeros) {
  HostRun run = MiscalibratedRun(), written(run.type);
  for (auto& [time, x, y, calibrator] : run.spectra) {
    Values masses, intensities;
    for (std::size_t k = 0; k < x.size(); ++k) {
      // The noise stays below 11, so the peaks alone survive. The position of a point in the list
      // then no longer equals its index on the time axis, and masses must not be derived from it.
      if (y[k] < 20) continue;
      masses.push_back(x[k]);
      intensities.push_back(y[k]);
    }
    x = masses;
    y = intensities;
  }
  CSpectraSeqOpCalibParameter calibration;
  calibration.Set_CalibListMode(calibration.GIVEN_CALIBRANTS);
  calibration.Set_CalibList(kCalibrants);
  CSequenceOpCalibParameter settings;
  settings.Set_SpectraSeqOpCalibParameter(calibration);
  CQTXError::ERRORCODES error;
  CSequenceFilter filter(CSequenceFilter::OPERATOR_CALIBRATION, settings, error);
  filter.Filter(&run, &written, error, nullptr, nullptr);
  ASSERT_EQ(error, 1);
  for (const auto& spectrum : written.spectra) {
    for (const double mass : kCalibrants)
      EXPECT_NEAR(CentroidNear(spectrum.x, spectrum.y, mass), mass, 0.003);
  }
}

TEST(OperatorCalibration, LeavesASpectrumWithAStrayMassOut) {
  // Tries the stray mass in the first spectrum and in a later one, since the sum must not depend
  // on where it turns up.
  for (const unsigned int stray : {0, 2}) {
    HostRun run = MiscalibratedRun(), written(run.type);
    run.spectra[stray].x.push_back(1e12);
    run.spectra[stray].y.push_back(1);
    CSequenceFilter filter(CSequenceFilter::OPERATOR_CALIBRATION);
    CQTXError::ERRORCODES error;
    filter.Filter(&run, &written, error, nullptr, nullptr);
    EXPECT_EQ(error, 1);
    EXPECT_EQ(written.spectra.size(), 4u);

    CSequenceOpCalibResult result;
    filter.GetResult(result, error);
    CSpectraSeqFilterResult sum;
    result.Get_SpectraSeqResult(sum);
    Values y;
    sum.Get_YValues(y);
    // Three spectra of height 1000 are summed. A fourth would give about 4000, yet the writer
    // still received all four.
    EXPECT_NEAR(std::ranges::max(y), 3000, 100) << stray;
  }
}

TEST(OperatorCalibration, PassesOnWhatItCannotCalibrate) {
  HostRun run = MiscalibratedRun(), written(run.type);
  // The first spectrum has no usable calibrator, the second has masses without intensities, and
  // the third fails to load. The run succeeds all the same.
  run.spectra[0].calibrator = CCalibrator();
  run.spectra[1].y.clear();
  run.failing = {2};
  CSequenceFilter filter(CSequenceFilter::OPERATOR_CALIBRATION);
  CQTXError::ERRORCODES error;
  filter.Filter(nullptr, nullptr, error, nullptr, nullptr);
  EXPECT_EQ(error, 3083);
  filter.Filter(&run, &written, error, nullptr, nullptr);
  EXPECT_EQ(error, 1);
  EXPECT_EQ(written.spectra.at(0).x, run.spectra[0].x);
  // The spectrum that failed to load leaves an empty entry, so the next one does not move into its
  // place.
  EXPECT_TRUE(written.spectra.at(2).x.empty());

  WatchingHost host;
  // Makes the host stop the run early. The view fetched afterwards comes from the run before,
  // whose result a stopped run must not touch.
  host.patience = 1;
  filter.Filter(&run, nullptr, error, nullptr, &host);
  EXPECT_EQ(error, 3);
  CSequenceOpCalibResult result;
  filter.GetResult(result, error);
  const ISpectraSeqAccess* view;
  ASSERT_TRUE(result.Get_IAccessResult(view));
  EXPECT_EQ(RunSpectrum().Load(*view, 0), 1);
  auto* own = const_cast<ICalibSSA*>(static_cast<const ICalibSSA*>(view));
  // The first call hands the view over, so it is not deleted here. The second passes the pointer
  // that the result already holds, which must not free it.
  for (int twice = 0; twice < 2; ++twice) EXPECT_TRUE(result.Set_ICalibSSA(own));

  // With one spectrum, whose calibrator is marked as faulty, the run has nothing to calibrate and
  // fails, instead of passing the spectrum on.
  run.spectra = {{0, {500}, {1}, CCalibrator(kTOF)}};
  run.spectra[0].calibrator.SetCalibrationError(CQTXError::CALIBRATOR_PARAMETER);
  filter.Filter(&run, &written, error, nullptr, nullptr);
  EXPECT_EQ(error, 3084);
}

}  // namespace
}  // namespace ZELM::QTX
