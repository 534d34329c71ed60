/*
 * Wraps the calls of CCalibrator into its strategy with checks before the call and error recording
 * after it. The rules are bit flags that say which state a call needs and what happens to
 * exceptions; the failure callback supplies the result when the call is not made. The other
 * templates here build on Guarded().
 */
#pragma once

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/foundation/QTXBaseException.h"

// The guards of CCalibrator, for the sources that define its members.

namespace ZELM::QTX {

template <class Call, class Failure>
std::invoke_result_t<Call> CCalibrator::Guarded(unsigned rules, Call call, Failure failure) const {
  const bool isReady =
      (rules & (kNeedsConstants | kNeedsSuccess)) ? IsInitialised() : static_cast<bool>(m_strategy);
  if (!isReady) {
    // This happens outside the try block, so the error stays CALIBRATOR_NOTINIT even when the
    // exception is thrown.
    m_error = CQTXError::CALIBRATOR_NOTINIT;
    if (rules & kThrowsNotInit) throw CQTXBaseException(CQTXBaseException::CALIBRATOR_NOTINIT);
    return failure();
  }
  if ((rules & kNeedsSuccess) && m_error != CQTXError::QTX_OK) return failure();

  try {
    if constexpr (std::is_void_v<std::invoke_result_t<Call>>) {
      call();
      // Takes effect for calls without a result only; the other branch returns directly.
      if (rules & kRechecksConstants) RecheckConstants();
    } else {
      return call();
    }
  } catch (...) {
    if (rules & kRecordsException) m_error = CQTXError::CALIBRATOR_EXCEPTION;
    throw;
  }
}

template <class Call>
std::invoke_result_t<Call> CCalibrator::Guarded(unsigned rules, Call call) const {
  using Result = std::invoke_result_t<Call>;
  return Guarded(rules, call, [this]() -> Result {
    // Calls that return an error code pass on the recorded one; others give an empty or zero
    // result.
    if constexpr (std::is_same_v<Result, ERRORCODES>) return m_error;
    return Result();
  });
}

template <class From, class To, class Call>
CQTXError::ERRORCODES CCalibrator::GuardedVector(const std::vector<From>& from, std::vector<To>& to,
                                                 Call call) const {
  return Guarded(kNeedsSuccess | kRecordsException, call, [&] {
    // The output still gets one default element per input, so callers can index it after a
    // failure.
    to.assign(from.size(), To());
    return m_error;
  });
}

template <class Call>
CQTXError::ERRORCODES CCalibrator::FromSavedConstants(Call call) {
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    ClearCalibrationError();  // of a conversion before, whose outcome nobody asked for
    CCalibrator before(*this);
    before.m_limits = m_limits;
    // The copy goes back to the saved constants and is the source of the change; this calibrator,
    // with its current ones, is the target.
    before.m_strategy->RestoreCalibConstants();
    const internal::CalibratorChange change(before, *this);
    const ERRORCODES result = call(change);
    // Keeps what the two calibrators recorded. The returned code can differ, for example when the
    // call refuses the array sizes.
    m_error = change.GetCalibrationError();
    return result;
  });
}

}  // namespace ZELM::QTX
