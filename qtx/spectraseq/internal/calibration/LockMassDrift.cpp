/*
 * Measures the drift of a run from its lock peaks and takes it out of calibrators. Unknown values
 * travel as NaN through the series, the means leave them out, and EstimateDrift replaces the last
 * of them, so its drift is a number wherever the references are usable. SmoothDrift can even out
 * that series, and CorrectCalibrator takes two of its values at a time. The mode must be the same
 * for estimate and correction, because it decides whether the drift is a shift or a ratio.
 */
#include "qtx/spectraseq/internal/calibration/LockMassDrift.h"

#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/numerics/filters1d/RunningMedian.h"

namespace ZELM::QTX::internal {
namespace {

using Settings = CSpectraSeqLockMassParameter;

// Calls fill(j, before, after) for every NaN that lies between two numbers.
template <class Fill>
void ForEachGap(const std::vector<double>& series, Fill fill) {
  // With this start the inner loop does nothing at the first number, so leading NaN are passed
  // over. Trailing ones are too, as no number follows them.
  std::size_t before = series.size();  // none yet
  for (std::size_t after = 0; after < series.size(); ++after) {
    if (std::isnan(series[after])) continue;
    for (std::size_t j = before + 1; j < after; ++j) fill(j, before, after);
    before = after;
  }
}

void Interpolate(std::vector<double>& series, std::size_t j, std::size_t before,
                 std::size_t after) {
  // Between 2 and 8 with two unknown values, the parts 1/3 and 2/3 give 4 and 6.
  const double part = static_cast<double>(j - before) / (after - before);
  series[j] = (1.0 - part) * series[before] + part * series[after];
}

struct WeightedMean {
  double sum = 0.0, weight = 0.0;

  // Leaves NaN out.
  void Add(double value, double weightOfValue) {
    if (std::isnan(value)) return;
    sum += weightOfValue * value;
    weight += weightOfValue;
  }
  // Without weight the mean is unknown rather than 0, so that FillDrift can tell it from a
  // measured drift.
  double Value() const { return weight > 0.0 ? sum / weight : kUnknown; }
};

// Between the lock peaks, what is unknown follows its neighbours.
void FillDrift(std::vector<double>& drift, double noDrift) {
  ForEachGap(drift, [&](std::size_t j, std::size_t before, std::size_t after) {
    Interpolate(drift, j, before, after);
  });
  // Only the values before the first and after the last known one are still NaN here.
  std::ranges::replace_if(
      drift, [](double value) { return std::isnan(value); }, noDrift);
}

// Only the second generation has a mass offset.
CQTXError::ERRORCODES ShiftMasses(const CCalibrator& delivered, double shift,
                                  CCalibrator& corrected) {
  if (const auto error = delivered.GetCalibrationError(); error != CQTXError::QTX_OK) return error;
  UseTOFConstants(delivered, [&](auto& constants, auto& law) {
    // A calibration law without this member is left as it is, and the call still succeeds.
    if constexpr (requires { law.m_dMassOffset; }) {
      law.m_dMassOffset += shift;
      corrected.SetCalibConstants(constants);
    }
  });
  return CQTXError::QTX_OK;
}

}  // namespace

void InterpolateLockPeakGaps(std::vector<LockTrace>& locks) {
  // Needs at least one lock mass, and series of equal length.
  std::vector<bool> isLocked(locks.front().masses.size());
  for (std::size_t j = 0; j < isLocked.size(); ++j) {
    // Settled for all spectra before any gap is filled. Otherwise the interpolated masses of a
    // specified lock would count as found and keep later locks from being filled.
    isLocked[j] = std::ranges::any_of(
        locks, [j](const LockTrace& lock) { return lock.isSpecified && lock.Has(j); });
  }
  for (LockTrace& lock : locks) {
    ForEachGap(lock.masses, [&](std::size_t j, std::size_t before, std::size_t after) {
      if (isLocked[j]) return;
      Interpolate(lock.masses, j, before, after);
      // The intensity is filled as well, since it may serve as the weight of the interpolated
      // mass.
      Interpolate(lock.intensities, j, before, after);
    });
  }
}

CQTXError::ERRORCODES EstimateDrift(const std::vector<LockTrace>& locks,
                                    const std::vector<const CCalibrator*>& calibrators,
                                    LockMassMode mode, bool weighsByIntensity,
                                    std::vector<double>& drift) {
  const bool hasSpecified = std::ranges::any_of(
      locks, [](const LockTrace& lock) { return lock.isSpecified && lock.WasFound(); });
  const bool isMass = mode == Settings::SHIFT_MASS, isRatio = mode == Settings::SCALE_FLIGHT_TIME;
  const std::size_t count = calibrators.size();
  std::vector<WeightedMean> means(count);
  for (const LockTrace& lock : locks) {
    // One specified lock found anywhere shuts out the others for the whole run, even in spectra
    // where it has no peak.
    if (hasSpecified && !lock.isSpecified) continue;
    const std::vector<double>& measured = isMass ? lock.masses : lock.flightTimes;
    // Intensities of 100 and 400 weigh 10 and 20. A NaN fails the comparison and weighs 0.
    const auto weightOf = [&](std::size_t j) {
      return !weighsByIntensity          ? 1.0
             : lock.intensities[j] > 0.0 ? std::sqrt(lock.intensities[j])
                                         : 0.0;
    };
    WeightedMean overRun;
    for (std::size_t j = 0; j < count; ++j) overRun.Add(measured[j], weightOf(j));
    for (std::size_t j = 0; j < count; ++j) {
      if (!lock.Has(j)) continue;
      const double reference = !hasSpecified ? overRun.Value()
                               : isMass      ? lock.mz
                                             : calibrators[j]->MassToRaw(lock.mz);
      // Catches a failure of MassToRaw before its value enters a mean. The caller's drift is still
      // untouched then.
      if (const auto error = calibrators[j]->GetCalibrationError(); error != CQTXError::QTX_OK)
        return error;
      means[j].Add(isRatio ? measured[j] / reference : measured[j] - reference, weightOf(j));
    }
  }
  drift.resize(count);
  std::ranges::transform(means, drift.begin(), &WeightedMean::Value);
  FillDrift(drift, isRatio ? 1.0 : 0.0);
  return CQTXError::QTX_OK;
}

void SmoothDrift(const std::vector<double>& drift, unsigned int width,
                 std::vector<double>& smoothed) {
  // If the median fails, the drift is passed on unsmoothed and the failure is not reported.
  if (width < 2 || CRunningMedian<double>().RunningMedian(drift, width, 0.5, smoothed, true,
                                                          false) != CQTXError::QTX_OK)
    smoothed = drift;
}

std::vector<unsigned int> MakeAveragingWidths(unsigned int spectra, unsigned int leastWidth) {
  constexpr unsigned int kSingleSteps = 5;
  std::vector<unsigned int> widths;
  // For 20 spectra and a least width of 3 this gives 3 to 8; the growing steps add 10, 13 and 17,
  // and the end adds 20.
  for (unsigned int width = leastWidth; width < spectra && width <= leastWidth + kSingleSteps;
       ++width) {
    widths.push_back(std::max(width, 1u));
  }
  // The least width already reaches the length of the run.
  if (widths.empty()) return {spectra};
  for (unsigned int step = 2; widths.back() + step <= spectra; ++step)
    widths.push_back(widths.back() + step);
  if (widths.back() < spectra) widths.push_back(spectra);
  return widths;
}

CQTXError::ERRORCODES CorrectCalibrator(const CCalibrator& delivered, LockMassMode mode,
                                        double driftBefore, double driftAfter,
                                        CCalibrator& corrected) {
  constexpr int kNoBaseMode = -1, kQuadraticBaseMode = 2;
  corrected.ClearCalibrationError();
  double timeOffset = 0.0, massFactor = 0.0, quadraticTerm = 0.0;
  int baseMode = kNoBaseMode;
  // Starts from the delivered constants, so correcting the same calibrator again does not add up.
  delivered.GetMainCalibConstants(timeOffset, massFactor, quadraticTerm, baseMode);
  if (mode == Settings::SHIFT_FLIGHT_TIME) {
    // The mean of both sides: 0.2 and 0.4 give 0.3, and a spectrum's own drift given twice gives
    // just that drift.
    timeOffset += (driftBefore + driftAfter) / 2.0;
  } else if (mode == Settings::SCALE_FLIGHT_TIME) {
    // A product, not a mean: in time of flight the mass goes with the square of the time, and a
    // spectrum's own ratio given twice yields its square.
    massFactor /= driftBefore * driftAfter;
  } else if (mode == Settings::SHIFT_MASS) {
    if (const auto error = ShiftMasses(delivered, (driftBefore + driftAfter) / 2.0, corrected);
        error != CQTXError::QTX_OK)
      return error;
  }
  // Also needed after a mass shift, where these constants are passed on unchanged.
  corrected.SetMainCalibConstants(timeOffset, massFactor, quadraticTerm,
                                  baseMode == kNoBaseMode ? kQuadraticBaseMode : baseMode);
  return corrected.GetCalibrationError();
}

}  // namespace ZELM::QTX::internal
