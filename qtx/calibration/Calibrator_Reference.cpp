/*
 * Ties a time-of-flight calibrator to a reference calibrator, either by adapting it or by making
 * it a reference of its own that takes over the temperature coefficients. Both ways compare the
 * strategy IDs first, because the constants are copied out into a type fixed at compile time.
 * Adapting may turn a First calibrator into a Second one, while promoting keeps its type.
 */
#include <cstdio>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TemperatureCompensatedConstants.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX {
namespace {

using First = CTOFTemperatureCompensatedCalibrationConstants;
using Second = CTOF2TemperatureCompensatedCalibrationConstants;

// Constants must be the type that belongs to the calibrator's strategy. The result of the call is
// not looked at, so callers check the IDs beforehand.
template <class Constants>
Constants ConstantsOf(const CCalibrator& calibrator) {
  Constants constants;
  calibrator.GetCalibConstants(&constants);
  return constants;
}

// Keeps the calibrator's own constants and takes only the temperature coefficients and the mode
// from the reference. The work is done on a copy that is set at the end, so an early return leaves
// the calibrator as it was.
template <class Constants, class ReferenceConstants>
CQTXError::ERRORCODES Promote(CCalibrator& calibrator, const CCalibrator& reference) {
  const auto theirs = ConstantsOf<ReferenceConstants>(reference);
  if (!calibrator.GetCalibrationStatus() || theirs.m_nCompensationMode == theirs.NO_TEMPERATURES) {
    return CQTXError::CALIBRATOR_NOTINIT;
  }
  auto own = ConstantsOf<Constants>(calibrator);
  own.MakeReference();
  own.m_vdTempCoefficient = theirs.m_vdTempCoefficient;
  own.m_bTempCompensated = true;
  if constexpr (std::is_same_v<Constants, ReferenceConstants>) {
    own.m_nCompensationMode = theirs.m_nCompensationMode;
  } else {
    // The two types have modes of their own, so the value cannot be copied across. Any mode that
    // compensates becomes ALL_SENSORS.
    own.m_nCompensationMode =
        theirs.Compensates(theirs.m_nCompensationMode) ? own.ALL_SENSORS : own.NO_TEMPERATURES;
  }
  calibrator.SetCalibConstants(own);
  return CQTXError::QTX_OK;
}

}  // namespace

CQTXError::ERRORCODES CCalibrator::AdaptToReference(const CCalibrator& reference,
                                                    ENUM_ADAPT_MODE mode) {
  return Guarded(kNeedsStrategy | kRecordsException, [&] {
    // The one pair of different types that is accepted; a Second calibrator with a First reference
    // is a mismatch.
    const bool isUpgrade =
        m_strategyID == First::kClassID && reference.m_strategyID == Second::kClassID;
    if (m_strategyID != reference.m_strategyID && !isUpgrade) {
      return CQTXError::CALIBRATOR_TYPE_MISMATCH;
    }
    if (!reference.GetCalibrationStatus()) return CQTXError::CALIBRATOR_NOTINIT;
    if (isUpgrade) return AdaptTOFToTOF2Reference(reference, mode);
    return m_error = m_strategy->AdaptToReference(*this, reference, mode);
  });
}

CQTXError::ERRORCODES CCalibrator::AdaptTOFToTOF2Reference(const CCalibrator& reference,
                                                           ENUM_ADAPT_MODE mode) {
  if (m_error != CQTXError::QTX_OK) return m_error;
  // Constants and index offset are read before SetStrategy replaces the strategy, and put back
  // afterwards. First constants convert to Second ones here. If the adaptation at the end fails,
  // the calibrator has already changed its type.
  const Second constants = ConstantsOf<First>(*this);
  const int indexOffset = GetIndexOffset();
  SetStrategy(Second::kClassID);  // by itself, which keeps the index limits
  SetIndexOffset(indexOffset);
  SetCalibConstants(constants);
  return m_error = m_strategy->AdaptToReference(*this, reference, mode);
}

CQTXError::ERRORCODES CCalibrator::PromoteToReference(const CCalibrator& reference) {
  return Guarded(kNeedsStrategy | kRecordsException, [&] {
    std::printf("id %d, idRef %d\n", m_strategyID, reference.m_strategyID);
    const auto areOfTypes = [&](int own, int theirs) {
      return m_strategyID == own && reference.m_strategyID == theirs;
    };
    // The template arguments must repeat the tested IDs, own type first. A First calibrator with a
    // Second reference has no case here and ends as a mismatch, unlike in AdaptToReference.
    if (areOfTypes(First::kClassID, First::kClassID))
      return Promote<First, First>(*this, reference);
    if (areOfTypes(Second::kClassID, First::kClassID))
      return Promote<Second, First>(*this, reference);
    if (areOfTypes(Second::kClassID, Second::kClassID))
      return Promote<Second, Second>(*this, reference);
    return CQTXError::CALIBRATOR_TYPE_MISMATCH;
  });
}

}  // namespace ZELM::QTX
