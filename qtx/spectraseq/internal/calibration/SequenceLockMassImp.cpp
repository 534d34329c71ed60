/*
 * Corrects the calibrators of a run for drift and reports how well the lock masses then fit.
 * Filter builds a LockMassRun for a single call, and its Calibrate runs the steps in a fixed
 * order, since each reads members that earlier ones filled. Two ways of counting meet here: times
 * and calibrators go by the index i in the run, while lock traces and drift go by the position j
 * among the MS1 spectra, and m_ms1[j] leads from one to the other. No spectrum is written; the
 * outcome is handed over in the result alone.
 */
#include "qtx/spectraseq/internal/calibration/SequenceLockMassImp.h"

#include <boost/make_shared.hpp>
#include <optional>

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/spectraseq/internal/calibration/LockMassDrift.h"

// Lock masses are those of ions that are present throughout a run. Where their peaks lie tells how
// the calibration drifts:
//
//   1. In every MS1 spectrum the strongest peak near each lock mass is taken.
//   2. The mean of their deviations, smoothed by a running median over time, is the drift.
//   3. Each calibrator is corrected by it. The other spectra take the drift of the MS1 spectra on
//      both sides.
//
// A wide median cannot follow a fast drift, and a narrow one passes the scatter of single peaks on.
// With several lock masses the width is chosen at which their corrected masses scatter least. A
// single one cannot tell: the narrowest median would always bring it exactly to its place.

namespace ZELM::QTX {

using namespace internal;

namespace {

using Settings = CSpectraSeqLockMassParameter;

// How values deviate from a reference. NaN is left out, and fewer than two values tell nothing.
struct Deviations {
  // For the values 101 and 103 with the reference 100, the mean is 2, the rms is sqrt((1 + 9) / 2)
  // = 2.24, the mean absolute deviation is 2 and the standard deviation is sqrt(2 / 1) = 1.41. The
  // last one is taken about the mean, so a constant offset does not enter it.
  Deviations(const std::vector<double>& values, double reference) {
    double count = 0.0, sum = 0.0, absolutes = 0.0, squares = 0.0, scatter = 0.0;
    for (const double value : values) {
      if (std::isnan(value)) continue;
      count += 1.0;
      sum += value - reference;
      absolutes += std::abs(value - reference);
      squares += (value - reference) * (value - reference);
    }
    if (count < 2.0) return;
    mean = sum / count;
    for (const double value : values) {
      if (!std::isnan(value)) scatter += (value - reference - mean) * (value - reference - mean);
    }
    rms = std::sqrt(squares / count);
    meanAbsolute = absolutes / count;
    standardDeviation = std::sqrt(scatter / (count - 1.0));
  }

  double rms = kUnknown, mean = kUnknown, meanAbsolute = kUnknown, standardDeviation = kUnknown;
};

// The calibration of one run, step by step. Positions j count the MS1 spectra.
class LockMassRun {
 public:
  // Reader and settings are held by reference and must outlive this object.
  LockMassRun(const ISpectraSeqAccess& reader, const Settings& settings)
      : m_reader(reader),
        m_settings(settings),
        m_mode(SettingOr(settings, &Settings::Get_LockMassMode, Settings::kDefaultLockMassMode)) {}

  // The result is touched only in the last step, so an error in any step before leaves it as it
  // came in.
  CQTXError::ERRORCODES Calibrate(const IMSMSInfoSeqAccess& info, CSequenceLockMassResult& result) {
    if (const auto error = ListLockMasses(); error != CQTXError::QTX_OK) return error;
    if (const auto error = ListSurveySpectra(info); error != CQTXError::QTX_OK) return error;
    if (const auto error = MatchLockPeaks(); error != CQTXError::QTX_OK) return error;
    if (const auto error = CopyOtherCalibrators(); error != CQTXError::QTX_OK) return error;
    if (std::ranges::none_of(m_locks, &LockTrace::WasFound))
      return CQTXError::LOCKMASS_NO_MATCHING_LOCKPEAKS;
    InterpolateLockPeakGaps(m_locks);
    if (const auto error = MeasureDrift(); error != CQTXError::QTX_OK) return error;
    // Every spectrum gets a calibrator object of its own, at first equal to the delivered one.
    // Later steps overwrite these objects in place, so m_delivered stays the unchanged starting
    // point.
    for (const CCalibrator& calibrator : m_delivered)
      m_corrected.push_back(boost::make_shared<CCalibrator>(calibrator));
    if (const auto error = CalibrateForBestWidth(); error != CQTXError::QTX_OK) return error;
    if (const auto error = ApplyDriftToOtherSpectra(); error != CQTXError::QTX_OK) return error;
    FillLockMassResult(result);
    return CQTXError::QTX_OK;
  }

 private:
  CQTXError::ERRORCODES ListLockMasses() {
    std::vector<CLockMass> records;
    if (!m_settings.Get_LockMasses(records)) return CQTXError::LOCKMASS_NOREFERENCES;
    m_choosesWidth = records.size() > 1;
    for (const CLockMass& record : records) {
      LockTrace lock{};
      // A record that lacks one of the three values is dropped silently. Only when none is left
      // does the run fail.
      if (record.Get_MZ(lock.mz) && record.Get_MZTolerance(lock.tolerance) &&
          record.Get_SpecifiedLockMass(lock.isSpecified))
        m_locks.push_back(lock);
    }
    return m_locks.empty() ? CQTXError::LOCKMASS_NOVALIDREFERENCES : CQTXError::QTX_OK;
  }

  CQTXError::ERRORCODES ListSurveySpectra(const IMSMSInfoSeqAccess& info) {
    if (const auto error = m_reader.Load_tValues(m_times); error != CQTXError::QTX_OK) return error;
    if (m_times.empty()) return CQTXError::LOCKMASS_NOSPECTRA;
    for (unsigned int i = 0; i < m_times.size(); ++i) {
      int index = -1;
      double precursor = 0.0;
      if (const auto error = info.Load_MSMSIndex(i, index); error != CQTXError::QTX_OK)
        return error;
      // The precursor mass is not used further, but a run in which it cannot be loaded is refused.
      if (const auto error = info.Load_MZPrecursor(i, precursor); error != CQTXError::QTX_OK)
        return error;
      // A negative index marks an MS1 spectrum. As i rises, m_ms1 comes out sorted, which the
      // binary search in CopyOtherCalibrators depends on.
      if (index < 0) m_ms1.push_back(i);
    }
    return m_ms1.size() < 2 ? CQTXError::LOCKMASS_NOMS1SPECTRA : CQTXError::QTX_OK;
  }

  // Takes the lock peaks and the calibrator from each MS1 spectrum in one pass. The spectrum must
  // be a line spectrum with a supported TOF calibrator, and SHIFT_MASS asks for a
  // second-generation one as well. Whether all calibrators are of one type is checked after the
  // loop, so the other errors come first.
  CQTXError::ERRORCODES MatchLockPeaks() {
    const double threshold = SettingOr(m_settings, &Settings::Get_IntensityThreshold, 0.0);
    m_delivered.resize(m_times.size());
    RunSpectrum spectrum;
    for (const unsigned int i : m_ms1) {
      if (const auto error = spectrum.LoadChecked(m_reader, i); error != CQTXError::QTX_OK)
        return error;
      const int strategy = spectrum.calibrator.GetStrategyID();
      if (spectrum.type != ISpectraSeqAccess::LINE_SPECTRUM)
        return CQTXError::LOCKMASS_WRONGSPECTRUMTYPE;
      if (!IsPlainTOF(strategy) && !IsTemperatureCompensatedTOF(strategy))
        return CQTXError::LOCKMASS_UNSUPPORTED_CALIBRATORTYPE;
      if (m_mode == Settings::SHIFT_MASS && !IsSecondGenerationTOF(strategy))
        return CQTXError::LOCKMASS_MODE_NOTAVAILABLE;
      m_delivered[i] = spectrum.calibrator;
      for (LockTrace& lock : m_locks) AppendStrongestPeak(spectrum, threshold, lock);
    }
    const bool isConsistent =
        std::ranges::all_of(m_ms1, [&](unsigned int i) { return HasTypeOfRun(m_delivered[i]); });
    return isConsistent ? CQTXError::QTX_OK : CQTXError::LOCKMASS_INCONSISTENT_CALIBRATORTYPE;
  }

  static void AppendStrongestPeak(const RunSpectrum& spectrum, double threshold, LockTrace& lock) {
    const MassWindow window = MassTolerance::Absolute(lock.tolerance).Window(lock.mz);
    double mass = kUnknown, intensity = kUnknown;
    for (std::size_t k = 0; k < spectrum.x.size(); ++k) {
      // The negated comparison lets the first peak in, because any comparison with the initial NaN
      // is false. Of intensities 50, 80 and 80 in the window, the 50 is taken, then the first 80;
      // the second is refused, so the earlier of two equal peaks wins.
      if (window.Contains(spectrum.x[k]) && spectrum.y[k] >= threshold &&
          !(spectrum.y[k] <= intensity)) {
        mass = spectrum.x[k];
        intensity = spectrum.y[k];
      }
    }
    // Something is appended even when no peak was found. Otherwise the entries behind the gap
    // would no longer stand at their position j.
    lock.masses.push_back(mass);
    lock.intensities.push_back(intensity);
  }

  // Needs the calibrator of the first MS1 spectrum, so MatchLockPeaks must have stored it before.
  bool HasTypeOfRun(const CCalibrator& calibrator) const {
    return calibrator.GetStrategyID() == m_delivered[m_ms1.front()].GetStrategyID();
  }

  CQTXError::ERRORCODES CopyOtherCalibrators() {
    RunSpectrum spectrum;
    for (unsigned int i = 0; i < m_times.size(); ++i) {
      if (std::ranges::binary_search(m_ms1, i)) continue;
      if (const auto error = spectrum.Load(m_reader, i); error != CQTXError::QTX_OK) return error;
      if (!HasTypeOfRun(spectrum.calibrator))
        return CQTXError::LOCKMASS_INCONSISTENT_CALIBRATORTYPE;
      m_delivered[i] = spectrum.calibrator;
    }
    return CQTXError::QTX_OK;
  }

  CQTXError::ERRORCODES MeasureDrift() {
    std::vector<const CCalibrator*> calibrators;
    for (const unsigned int i : m_ms1) calibrators.push_back(&m_delivered[i]);
    for (LockTrace& lock : m_locks) {
      // The copy gives the right length and keeps the gaps. Found masses are then turned back into
      // flight times through the delivered calibrator. These do not depend on any correction, so
      // each width tried later can convert the same values again.
      lock.flightTimes = lock.masses;
      for (std::size_t j = 0; j < m_ms1.size(); ++j) {
        if (!lock.Has(j)) continue;
        lock.flightTimes[j] = calibrators[j]->MassToRaw(lock.masses[j]);
        if (const auto error = calibrators[j]->GetCalibrationError(); error != CQTXError::QTX_OK)
          return error;
      }
      m_correctedMasses.push_back(lock.masses);
    }
    return EstimateDrift(m_locks, calibrators, m_mode,
                         SettingOr(m_settings, &Settings::Get_UseIntensityWeighting, false),
                         m_drift);
  }

  // Turns the minimal averaging time into a number of MS1 spectra. With 600 of them over a
  // duration of 1200 and a time of 10, the width is 600 * 10 / 1200 = 5. It never exceeds the
  // number of MS1 spectra, and a duration of zero gives 0 instead of a division by zero.
  unsigned int LeastWidth() const {
    const double duration = m_times.back() - m_times.front();
    if (duration == 0.0) return 0;
    const double width =
        m_ms1.size() * SettingOr(m_settings, &Settings::Get_MinimalAveragingTime, 0.0) / duration;
    return std::min<std::size_t>(SaturatingCast<unsigned int>(width), m_ms1.size());
  }

  // The scatter of a width is the sum of the standard deviations of all lock masses; one with too
  // few values adds nothing. On a tie the width tried first is kept.
  CQTXError::ERRORCODES CalibrateForBestWidth() {
    if (!m_choosesWidth) return CalibrateForWidth(LeastWidth());
    std::optional<std::pair<double, unsigned int>> best;  // scatter and width
    for (const unsigned int width : MakeAveragingWidths(m_ms1.size(), LeastWidth())) {
      if (const auto error = CalibrateForWidth(width); error != CQTXError::QTX_OK) return error;
      double scatter = 0.0;
      for (std::size_t k = 0; k < m_locks.size(); ++k) {
        const double deviation = Deviations(m_correctedMasses[k], m_locks[k].mz).standardDeviation;
        if (!std::isnan(deviation)) scatter += deviation;
      }
      if (!best || scatter < best->first) best = {scatter, width};
    }
    // The members still hold the outcome of the last width tried. If 3, 5 and 9 scatter by 0.004,
    // 0.002 and 0.003, they belong to 9, so 5 has to be calculated again.
    return CalibrateForWidth(best->second);
  }

  // Starts from the delivered calibrators each time, so corrections do not pile up and the order
  // in which widths are tried does not change their outcome. An MS1 spectrum has its own drift,
  // hence the same value is passed for both sides.
  CQTXError::ERRORCODES CalibrateForWidth(unsigned int width) {
    SmoothDrift(m_drift, width, m_smoothed);
    for (std::size_t j = 0; j < m_ms1.size(); ++j) {
      CCalibrator& corrected = *m_corrected[m_ms1[j]];
      if (const auto error = CorrectCalibrator(m_delivered[m_ms1[j]], m_mode, m_smoothed[j],
                                               m_smoothed[j], corrected);
          error != CQTXError::QTX_OK)
        return error;
      for (std::size_t k = 0; k < m_locks.size(); ++k) {
        if (!m_locks[k].Has(j)) continue;
        m_correctedMasses[k][j] = corrected.RawToMass(m_locks[k].flightTimes[j]);
        if (const auto error = corrected.GetCalibrationError(); error != CQTXError::QTX_OK)
          return error;
      }
    }
    return CQTXError::QTX_OK;
  }

  // Must follow the final choice of width, as it reads m_smoothed. With MS1 spectra at 0, 4 and 7,
  // spectra 1 to 3 take the drifts at positions 0 and 1, and spectra 5 and 6 those at 1 and 2.
  CQTXError::ERRORCODES ApplyDriftToOtherSpectra() {
    for (std::size_t j = 0; j + 1 < m_ms1.size(); ++j) {
      for (unsigned int i = m_ms1[j] + 1; i < m_ms1[j + 1]; ++i) {
        if (const auto error = CorrectCalibrator(m_delivered[i], m_mode, m_smoothed[j],
                                                 m_smoothed[j + 1], *m_corrected[i]);
            error != CQTXError::QTX_OK)
          return error;
      }
    }
    return CQTXError::QTX_OK;
  }

  void FillLockMassResult(CSequenceLockMassResult& result) const {
    result.Get_Calibrators() = m_corrected;
    auto& masses = result.Get_ResultingLockMasses();
    auto& errors = result.Get_ResultingErrorInPPM();
    // Both lists have an entry for every spectrum of the run; those of spectra other than MS1 stay
    // empty.
    masses.resize(m_times.size());
    errors.resize(m_times.size());
    for (std::size_t k = 0; k < m_locks.size(); ++k) {
      const double mz = m_locks[k].mz;
      for (std::size_t j = 0; j < m_ms1.size(); ++j) {
        if (!m_locks[k].Has(j)) continue;
        masses[m_ms1[j]].push_back(m_correctedMasses[k][j]);
        // A corrected mass of 500.001 for a lock mass of 500 is an error of 2 ppm.
        errors[m_ms1[j]].push_back((m_correctedMasses[k][j] - mz) * MassTolerance::kPPM / mz);
      }
      const Deviations deviations(m_correctedMasses[k], mz);
      result.Get_RMSLockPeaks().push_back(deviations.rms);
      result.Get_MeanDeviationLockPeaks().push_back(deviations.mean);
      result.Get_MeanAbsDeviationLockPeaks().push_back(deviations.meanAbsolute);
      result.Get_StandardDeviationLockPeaks().push_back(deviations.standardDeviation);
    }
    double covered = 0.0, peaks = 0.0;
    for (const std::vector<double>& ofSpectrum : errors) {
      result.Get_StandardDeviationPPMLockPeaks().push_back(
          Deviations(ofSpectrum, 0.0).standardDeviation);
      // Counts a spectrum once if it has any lock peak. With 2, 2, 1 and 0 peaks in four MS1
      // spectra, the coverage is 3 / 4 and the mean number of locks 5 / 3, so spectra without
      // peaks do not lower the mean.
      covered += !ofSpectrum.empty();
      peaks += ofSpectrum.size();
    }
    result.Set_Coverage(covered / m_ms1.size());
    result.Set_MeanNumberOfLocks(peaks / covered);
  }

  const ISpectraSeqAccess& m_reader;
  const Settings& m_settings;
  LockMassMode m_mode;
  bool m_choosesWidth = false;

  std::vector<double> m_times;
  std::vector<unsigned int> m_ms1;  // indices in the run
  std::vector<LockTrace> m_locks;
  // Indexed by i, and complete only after CopyOtherCalibrators.
  std::vector<CCalibrator> m_delivered;
  std::vector<double> m_drift;

  // For the width that was tried last.
  std::vector<double> m_smoothed;
  CSequenceLockMassResult::Calibrators m_corrected;
  // First index the lock mass, second the position j.
  std::vector<std::vector<double>> m_correctedMasses;
};

}  // namespace

CQTXError::ERRORCODES CSequenceLockMassImp::Filter(const ISpectraSeqAccess* reader,
                                                   ISpectraSeqWrite*,
                                                   const LongOperation& operation) {
  m_result = CSequenceLockMassResult();
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  // The cast of a null reader gives null too, so this one check covers both cases and the reader
  // can be dereferenced below.
  const auto* info = dynamic_cast<const IMSMSInfoSeqAccess*>(reader);
  if (info == nullptr) return CQTXError::LOCKMASS_IREADACCESS_WRONG;
  if (const auto error = LockMassRun(*reader, m_parameter).Calibrate(*info, m_result);
      error != CQTXError::QTX_OK)
    return error;
  operation.Report(0.0);
  return operation.Finish();
}

}  // namespace ZELM::QTX
