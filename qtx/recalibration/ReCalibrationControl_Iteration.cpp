#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/recalibration/internal/Agreement.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// The index of the first mass that is no number any more or, where that counts, has moved by more
// than the window; the number of masses when there is none.
std::size_t FirstMovedTooFar(const Vector& before, const Vector& after, double window,
                             bool checksShift) {
  for (std::size_t i = 0; i < before.size(); ++i) {
    const double shift = std::abs(after[i] - before[i]);
    const bool isFine =
        checksShift ? shift * 1e6 <= std::abs(before[i] * window) : std::isfinite(shift);
    if (!isFine && std::isfinite(before[i])) return i;
  }
  return before.size();
}

// The masses of one spectrum determine less than those that an instrument is calibrated with: what
// the mode does not fit stays as it is, where CCalibrator::Calibrate() may drop it. False when the
// new constants are not usable.
bool FitConstants(CCalibrator& calibrator, CCalibrator::ENUM_CALIB_MODE mode, const Vector& raw,
                  const Vector& mass) {
  const std::unique_ptr<CCalibratorImp> strategy(calibrator.GetStrategy());
  if (!strategy || !strategy->Refit(calibrator, mode, raw, mass)) return false;
  calibrator.SetCalibConstants(*strategy->GetCalibConstantsRef());
  return calibrator.GetCalibrationError() == CQTXError::QTX_OK;
}

}  // namespace

// Pairs the masses with calibrants and fits the calibrator to them, in a window that narrows from
// turn to turn: the masses come closer, and chance pairs drop out. Every fit starts from the
// calibrator that came in, so that the turns differ only in their pairs. True when one was
// accepted.
bool CReCalibrationControl::Calibrate(const Iteration& iteration, Calibration& calibration) {
  const Calibration entry = calibration;
  std::ranges::stable_sort(calibration.calibrants, AscendingNaNLast(), &CCalibrant::m_mass);
  FindCalibrants(iteration.search, iteration.window, calibration.calibrants, entry.masses);
  m_failure = NO_ITERATION;
  m_log.Line("Start iteration");

  double window = iteration.window;
  for (unsigned int number = 0; number < iteration.maxIterations; ++number) {
    const auto failure = Attempt(iteration, entry, window, number, calibration);
    const bool isFirstReason = m_failure != NO_FAILURE && failure != NO_ITERATION;
    if (failure == NO_FAILURE || isFirstReason) m_failure = failure;
    const double next =
        std::max(m_shrinksBySubtraction ? window - 0.5 * m_accuracy : window * m_dampingFactor,
                 iteration.minWindow);
    if (!(next < window)) break;
    window = next;
  }
  return m_failure == NO_FAILURE;
}

CReCalibrationControl::ENUM_ERROR_RESULT CReCalibrationControl::Attempt(
    const Iteration& iteration, const Calibration& entry, double window, unsigned int number,
    Calibration& calibration) const {
  const bool isCalibrated = m_failure == NO_FAILURE;
  Calibration trial = {entry.calibrator, calibration.calibrants, calibration.masses};
  const Pairs pairs = FindCalibrants(iteration.search, window, trial.calibrants, trial.masses);
  m_log.Line("    iter", number, "       dError=", window, "  num=", pairs.measured.size());

  const auto failure = Refit(iteration, pairs, calibration.calibrator, trial);
  if (failure != NO_FAILURE) {
    trial.calibrator = entry.calibrator;
    if (isCalibrated || !PinThirdConstant(trial.calibrator)) return failure;
  }
  // A conversion that fails leaves its code in the calibrator, so a copy converts.
  if (CCalibrationTools().RecalibrateMass(trial.masses, CCalibrator(calibration.calibrator),
                                          trial.calibrator) != CQTXError::QTX_OK) {
    return failure != NO_FAILURE ? failure : NO_ITERATION;
  }
  const std::size_t moved = FirstMovedTooFar(entry.masses, trial.masses, iteration.window,
                                             iteration.errorMode != ACCEPT_ANY_MASS_SHIFT);
  if (moved < entry.masses.size()) {
    const double before = entry.masses[moved];
    const double shift = trial.masses[moved] - before;
    if (!isCalibrated) {
      m_log.Line(" check fail m= ", before, " ", trial.masses[moved], " ",
                 before > 1e-8 ? shift * 1e6 / before : shift, " ", iteration.window);
    }
    return MASS_MOVED_TOO_FAR;
  }
  for (CCalibrant& calibrant : trial.calibrants) {
    if (calibrant.IsAssigned()) calibrant.Set_Status(CCalibrant::USED);
  }
  calibration = std::move(trial);
  return NO_FAILURE;
}

// What right pairs scatter by, the final window tells, since it is chosen to fit the instrument.
std::vector<bool> CReCalibrationControl::AgreeingPairs(const Iteration& iteration,
                                                       const Vector& raw,
                                                       const Pairs& pairs) const {
  constexpr double kMostOfFrequencies = 5.0;  // the default window is that of flight times
  if (iteration.search != Search::kConfirm) {
    const bool isICR = IsICR(m_calibrator.GetStrategyID());
    return FindAgreeingPairs(
        raw, pairs.measured, pairs.reference,
        isICR ? std::min(iteration.minWindow, kMostOfFrequencies) : iteration.minWindow);
  }
  // The members of a polymer series were found by their errors.
  if (m_projectionMode == PROJECT_ON_PEG || m_projectionMode == PROJECT_ON_PPG) {
    return std::vector<bool>(raw.size(), true);
  }
  // Peptides scatter around their projections by more than errors change over the masses.
  return FindAgreeingPairs({}, pairs.measured, pairs.reference, iteration.minWindow);
}

// Fits the trial calibrator to the pairs that agree. Half of those that a fit needs may be strays.
CReCalibrationControl::ENUM_ERROR_RESULT CReCalibrationControl::Refit(const Iteration& iteration,
                                                                      const Pairs& pairs,
                                                                      const CCalibrator& current,
                                                                      Calibration& trial) const {
  if (pairs.measured.size() < iteration.minPoints) return TOO_FEW_CALIBRANTS;
  Vector raw, references = pairs.reference;
  if (CCalibrator(current).MassToRaw(pairs.measured, raw) != CQTXError::QTX_OK) return FIT_FAILED;

  const std::vector<bool> agree = AgreeingPairs(iteration, raw, pairs);
  std::size_t i = 0;
  for (CCalibrant& calibrant : trial.calibrants) {
    if (calibrant.IsAssigned() && !agree[i++]) calibrant.Unassign();
  }
  KeepFlagged(agree, raw);
  KeepFlagged(agree, references);
  if (2 * raw.size() < iteration.minPoints) return TOO_FEW_CALIBRANTS;

  PinThirdConstant(trial.calibrator);
  const auto mode = ModeOfFit(references, iteration.calibMode);
  return FitConstants(trial.calibrator, mode, raw, references) ? NO_FAILURE : FIT_FAILED;
}

// The wider the ascending reference masses spread, the more constants they determine.
CCalibrator::ENUM_CALIB_MODE CReCalibrationControl::ModeOfFit(
    const Vector& references, CCalibrator::ENUM_CALIB_MODE wideMode) const {
  const double range = references.back() - references.front();
  const auto isInterior = [&, margin = m_rangeOfLine / 6.0](double mass) {
    return mass - references.front() > margin && references.back() - mass > margin;
  };
  if (range > m_rangeOfLine && std::ranges::any_of(references, isInterior)) {
    return m_keepsThirdConstant ? CCalibrator::CALIB_LINEAR : wideMode;
  }
  return range > m_rangeOfScaling ? CCalibrator::CALIB_LINEAR : CCalibrator::CALIB_SCALE;
}

// False when the settings do not ask for it. The third constant of an ICR calibrator is no
// quadratic term but the main coefficient, and its base mode the law itself: both have to stay.
bool CReCalibrationControl::PinThirdConstant(CCalibrator& calibrator) const {
  constexpr int kQuadraticBaseMode = 2;
  if (IsICR(calibrator.GetStrategyID()) || (!m_pinsThirdConstant && !m_keepsThirdConstant))
    return false;
  double first = 0.0, second = 0.0, third = 0.0;
  calibrator.GetMainCalibConstants(first, second, third);
  calibrator.SetMainCalibConstants(first, second, m_thirdConstant, kQuadraticBaseMode);
  return true;
}

}  // namespace ZELM::QTX
