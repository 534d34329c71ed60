/*
 * Forwards the work of a calibrator to the strategy object of its type and keeps the error state
 * around it. Most calls go through Guarded(), whose rules say what must exist before the strategy
 * is called and how the outcome is treated. Many of them need constants, so SetCalibConstants() or
 * a successful Calibrate() comes first. The strategy has an error of its own, which
 * GetCalibrationError() takes over while m_error is QTX_OK. The index limits live in the
 * calibrator, not in the strategy.
 */
#include "qtx/calibration/Calibrator.h"

#include <cmath>
#include <iterator>
#include <numbers>

#include "qtx/calibration/internal/CalibrationKinds.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX {

using namespace internal;

// Stores the number before SetStrategy() runs, so it stays readable even when no strategy exists
// for it; SetStrategy() itself does not take over such a number.
CCalibrator::CCalibrator(int strategyID) : m_strategyID(strategyID) { SetStrategy(strategyID); }

CCalibrator::CCalibrator(const CCalibrationConstants& constants) { SetCalibConstants(constants); }

// Limits that a text has switched off apply again in a copy.
CCalibrator::CCalibrator(const CCalibrator& other)
    : m_strategy(other.m_strategy), m_strategyID(other.m_strategyID), m_error(other.m_error) {
  // Passing the stored limits through the setter works out isSet again. Absent limits survive
  // this: the lowest int is negative and the highest is not below kNone.max, so both count as
  // none.
  SetIndexLimits(other.m_limits.min, other.m_limits.max);
}

CCalibrator& CCalibrator::operator=(const CCalibrator& other) {
  if (this == &other) return *this;
  m_strategy = other.m_strategy;
  m_strategyID = other.m_strategyID;
  m_error = other.m_error;
  SetIndexLimits(other.m_limits.min, other.m_limits.max);
  return *this;
}

CCalibrator::~CCalibrator() = default;

// For an unknown number the strategy becomes null while m_strategyID keeps its old value; callers
// that need the two to agree must correct it, as SetCalibConstants() does.
void CCalibrator::SetStrategy(int strategyID) {
  m_strategy = MakeCalibratorImp(strategyID);
  if (m_strategy || strategyID == CCalibrationConstants::NO_CALIBRATION) {
    m_strategyID = strategyID;
  }
  // With a new strategy m_error stays as it was: NOTINIT remains until there are constants, and
  // QTX_OK makes GetCalibrationError() ask the new strategy.
  if (!m_strategy) m_error = CQTXError::CALIBRATOR_NOTINIT;
}

CCalibratorImp* CCalibrator::GetStrategy() const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Clone(); });
}

// The first error wins: once m_error holds one, the strategy is not asked again. An error found in
// the strategy is copied to m_error and stays there until something resets it.
CQTXError::ERRORCODES CCalibrator::GetCalibrationError() const {
  if (m_error == CQTXError::QTX_OK) {
    m_error = m_strategy ? m_strategy->GetCalibrationError() : CQTXError::CALIBRATOR_NOTINIT;
  }
  return m_error;
}

void CCalibrator::SetCalibrationError(ERRORCODES error) const {
  Guarded(kNeedsConstants, [&] {
    // Both places must be written. If only m_error were cleared, the next GetCalibrationError()
    // would fetch the old error from the strategy again.
    m_strategy->SetCalibrationError(error);
    m_error = error;
  });
}

bool CCalibrator::GetCalibrationStatus() const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->GetCalibrationStatus(); });
}

// Needs a strategy. Only QTX_OK and the two verdicts on constants, PARAMETER and DATAINVALID, are
// replaced; any other error stays and the result is true, because the constants were not found
// bad.
bool CCalibrator::RecheckConstants() const {
  if (m_error != CQTXError::QTX_OK && m_error != CQTXError::CALIBRATOR_PARAMETER &&
      m_error != CQTXError::CALIBRATOR_DATAINVALID) {
    return true;
  }
  m_error = m_strategy->CheckCalibData();
  return m_error == CQTXError::QTX_OK;
}

// Resets the error before the fit, since the strategy gets this calibrator and an old NOTINIT
// would make guarded calls on it refuse. The constants are checked only after a successful fit; a
// failed one can therefore return false with QTX_OK.
template <class Fit>
bool CCalibrator::CalibrateBy(Fit fit) {
  m_error = m_strategy ? CQTXError::QTX_OK : CQTXError::CALIBRATOR_NOTINIT;
  return m_strategy && fit() && RecheckConstants();
}

template <class Fit>
bool CCalibrator::CalibrateAnew(Fit fit) {
  // Tells a failed fit from a fit with unusable constants. The first ends in NOTINIT, also when
  // there was no strategy to call; the second keeps the verdict of RecheckConstants().
  bool isFitted = false;
  const bool isUsable = CalibrateBy([&] { return isFitted = fit(); });
  if (!isFitted) m_error = CQTXError::CALIBRATOR_NOTINIT;
  return isUsable;
}

bool CCalibrator::Calibrate(const std::vector<double>& raw, const std::vector<double>& mass) {
  return CalibrateAnew([&] { return m_strategy->Calibrate(*this, raw, mass); });
}

bool CCalibrator::Calibrate(const std::vector<int>& index, const std::vector<double>& mass) {
  return CalibrateAnew([&] { return m_strategy->Calibrate(*this, index, mass); });
}

bool CCalibrator::CalibrateDIndex(const std::vector<double>& index,
                                  const std::vector<double>& mass) {
  return CalibrateAnew([&] { return m_strategy->CalibrateDIndex(*this, index, mass); });
}

bool CCalibrator::Calibrate(const std::vector<double>& raw, const std::vector<double>& mass,
                            int baseMode) {
  // SetCalibMode() needs constants and would be refused in the state NOTINIT, so the error is
  // cleared first. The same holds for the two other forms with a base mode.
  m_error = CQTXError::QTX_OK;
  SetCalibMode(baseMode);
  return Calibrate(raw, mass);
}

bool CCalibrator::Calibrate(const std::vector<int>& index, const std::vector<double>& mass,
                            int baseMode) {
  m_error = CQTXError::QTX_OK;
  SetCalibMode(baseMode);
  return Calibrate(index, mass);
}

bool CCalibrator::CalibrateDIndex(const std::vector<double>& index, const std::vector<double>& mass,
                                  int baseMode) {
  m_error = CQTXError::QTX_OK;
  SetCalibMode(baseMode);
  return CalibrateDIndex(index, mass);
}

bool CCalibrator::Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                            const std::vector<double>& mass) {
  return CalibrateBy([&] { return m_strategy->Calibrate(*this, mode, raw, mass); });
}

bool CCalibrator::Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                            const std::vector<double>& mass, const std::vector<double>& weights) {
  return CalibrateBy([&] { return m_strategy->Calibrate(*this, mode, raw, mass, weights); });
}

bool CCalibrator::Calibrate(ENUM_CALIB_MODE mode, const std::vector<double>& raw,
                            const std::vector<double>& mass, std::vector<double>& errorsPPM,
                            double& stdDevPPM) {
  // These values stand if the fit fails. False can also follow a successful fit, when the errors
  // cannot be computed; stdDevPPM is then still -1.
  errorsPPM.clear();
  stdDevPPM = -1.0;
  if (!Calibrate(mode, raw, mass)) return false;
  if (CalcErrorInPPM(raw, mass, errorsPPM) != CQTXError::QTX_OK) return false;
  stdDevPPM = CalcStdDevInPPMMod(raw, mass, MinimalNumberOfPointsForCalibMode(mode));
  return true;
}

bool CCalibrator::Calibrate(ENUM_CALIB_MODE mode, std::vector<CBaseCalibrateData*>& data) {
  const bool isCalibrated = CalibrateBy([&] { return m_strategy->Calibrate(*this, mode, data); });
  // Runs after a failed fit too, under its own guard. Its outcome may change the error state but
  // not the result, which was taken before.
  CalcErrorInPPM(data);
  return isCalibrated;
}

unsigned int CCalibrator::MinimalNumberOfPointsForCalibMode(ENUM_CALIB_MODE mode) const {
  // In the order of the modes
  constexpr unsigned int kPoints[] = {1, 1, 1, 2, 1, 3, 3, 3, 3, 3, 3,
                                      2, 1, 1, 4, 4, 5, 4, 1, 1, 2, 3};
  // A mode outside the table counts as 1, so a new mode needs an entry here. For example,
  // CALIB_CUBIC_AND_MASS_OFFSET, number 16, gives 5: offset, factor, quadratic term, cubic term
  // and mass offset.
  return mode >= 0 && mode < std::ssize(kPoints) ? kPoints[mode] : 1;
}

// Constants of the present type go into the existing strategy; another type gets a new one and
// loses the index limits. A type without a strategy ends as NO_CALIBRATION.
void CCalibrator::SetCalibConstants(const CCalibrationConstants& constants) {
  const int oldStrategyID = m_strategyID;
  const int type = constants.GetClassID() == CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED_V1
                       ? CCalibrationConstants::NO_CALIBRATION  // the number has no constants
                       : constants.GetClassID();
  if (type != m_strategyID || !m_strategy) SetStrategy(type);
  if (!m_strategy) m_strategyID = CCalibrationConstants::NO_CALIBRATION;
  if (m_strategyID != oldStrategyID) SetIndexLimits(-1, -1);
  // Has to come before the guarded call: new constants end every earlier error, NOTINIT included.
  // The rule asks only for a strategy because this call is what brings the constants.
  m_error = CQTXError::QTX_OK;
  Guarded(kNeedsStrategy | kRechecksConstants, [&] { m_strategy->SetCalibConstants(constants); });
}

CCalibrationConstants* CCalibrator::GetCalibConstants() const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->GetCalibConstants(); });
}

void CCalibrator::GetCalibConstants(CCalibrationConstants* target) const {
  Guarded(kNeedsConstants, [&] { m_strategy->GetCalibConstants(target); });
}

void CCalibrator::SetMainCalibConstants(double a, double b, double c, int baseMode) {
  Guarded(kNeedsConstants | kRechecksConstants,
          [&] { m_strategy->SetMainCalibConstants(a, b, c, baseMode); });
}

void CCalibrator::SetMainCalibConstants(double a, double b, double c) {
  double oldA = 0.0, oldB = 0.0, oldC = 0.0;
  int baseMode = 0;
  // Only the base mode is kept from this reading. If it is refused for want of constants, the
  // setter is refused for the same reason, so the 0 is not stored.
  GetMainCalibConstants(oldA, oldB, oldC, baseMode);
  SetMainCalibConstants(a, b, c, baseMode);
}

void CCalibrator::GetMainCalibConstants(double& a, double& b, double& c, int& baseMode) const {
  Guarded(kNeedsConstants, [&] { m_strategy->GetMainCalibConstants(a, b, c, baseMode); });
}

void CCalibrator::GetMainCalibConstants(double& a, double& b, double& c) const {
  int baseMode = 0;
  GetMainCalibConstants(a, b, c, baseMode);
}

void CCalibrator::SetCalibMode(int baseMode) {
  double a = 0.0, b = 0.0, c = 0.0;
  GetMainCalibConstants(a, b, c);
  SetMainCalibConstants(a, b, c, baseMode);
}

void CCalibrator::SaveCalibConstants() {
  Guarded(kNeedsConstants, [&] { m_strategy->SaveCalibConstants(); });
}

// Restoring and switching replace the current constants, so these are checked again; saving leaves
// them alone and needs no check.
void CCalibrator::RestoreCalibConstants() {
  Guarded(kNeedsConstants | kRechecksConstants, [&] { m_strategy->RestoreCalibConstants(); });
}

void CCalibrator::SwitchCalibConstants() {
  Guarded(kNeedsConstants | kRechecksConstants, [&] { m_strategy->SwitchCalibConstants(); });
}

void CCalibrator::GetSavedCalibConstants(CCalibrationConstants* target) const {
  Guarded(kNeedsConstants, [&] { m_strategy->GetSavedCalibConstants(target); });
}

CQTXError::ERRORCODES CCalibrator::Set_DeCALConstant(double value) {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Set_DeCALConstant(value); });
}

CQTXError::ERRORCODES CCalibrator::Get_DeCALConstant(double& value) const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Get_DeCALConstant(value); });
}

CQTXError::ERRORCODES CCalibrator::Get_DeCALConstantRange(double& low, double& high) const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Get_DeCALConstantRange(low, high); });
}

CQTXError::ERRORCODES CCalibrator::Set_DistCALConstant(double value) {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Set_DistCALConstant(value); });
}

CQTXError::ERRORCODES CCalibrator::Get_DistCALConstant(double& value) const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Get_DistCALConstant(value); });
}

CQTXError::ERRORCODES CCalibrator::Get_DistCALConstantRange(double& low, double& high) const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->Get_DistCALConstantRange(low, high); });
}

// The results go out through references and there is no return code, so a calibrator without
// constants answers with an exception, here and in the two members below.
void CCalibrator::SerializeToLinearConstants(double& massAtZero, double& massPerRaw) const {
  Guarded(kNeedsConstants | kThrowsNotInit,
          [&] { m_strategy->SerializeToLinearConstants(massAtZero, massPerRaw); });
}

void CCalibrator::SerializeToTofConstants(double& delay, double& interval, double& c0, double& c1,
                                          double& c2) const {
  Guarded(kNeedsConstants | kThrowsNotInit,
          [&] { m_strategy->SerializeToTofConstants(delay, interval, c0, c1, c2); });
}

void CCalibrator::SerializeToPsdVoltages(double& reflector, double& segment) const {
  Guarded(kNeedsConstants | kThrowsNotInit,
          [&] { m_strategy->SerializeToPsdVoltages(reflector, segment); });
}

// A max equal to the largest int counts as none, like a negative one. (50, -1) keeps indices at 50
// or above, (-1, -1) switches the limits off. A min above max is accepted, as Clamp() sorts the
// two.
void CCalibrator::SetIndexLimits(int min, int max) {
  constexpr IndexLimits kNone;
  const bool hasMin = min >= 0;
  const bool hasMax = max >= 0 && max < kNone.max;
  m_limits = {hasMin || hasMax, hasMin ? min : kNone.min, hasMax ? max : kNone.max};
}

bool CCalibrator::GetIndexLimits(int& min, int& max) const {
  // Without limits the arguments stay untouched. If only one limit was given, the other comes back
  // as the lowest or highest int.
  if (m_limits.isSet) {
    min = m_limits.min;
    max = m_limits.max;
  }
  return m_limits.isSet;
}

// Needs only a strategy, so the offset can be set before there are constants; reading it back
// needs them.
void CCalibrator::SetIndexOffset(int offset) {
  Guarded(kNeedsStrategy | kRecordsException, [&] { m_strategy->SetIndexOffset(offset); });
}

int CCalibrator::GetIndexOffset() const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->GetIndexOffset(); });
}

bool CCalibrator::CheckIndexRange(const unsigned int& first, const unsigned int& last) const {
  return Guarded(kNeedsConstants | kRecordsException,
                 [&] { return m_strategy->CheckIndexRange(first, last, *this); });
}

void CCalibrator::ApplyRawBounds(double low, double high) {
  Guarded(kNeedsConstants | kRecordsException, [&] { m_strategy->ApplyRawBounds(low, high); });
}

void CCalibrator::SetKWBData(const CKWBData& data) {
  Guarded(kNeedsStrategy, [&] {
    m_strategy->SetKWBData(data);
    // A check is due in two cases: the old correction may have caused DATAINVALID, which the new
    // one can end, or the new data are bad themselves. Without constants NOTINIT survives the
    // check.
    if (m_error == CQTXError::CALIBRATOR_DATAINVALID ||
        data.CheckCalibData() != CQTXError::QTX_OK) {
      RecheckConstants();
    }
  });
}

CKWBData* CCalibrator::GetKWBData() const {
  return Guarded(kNeedsConstants, [&] { return m_strategy->GetKWBData().Copy(); });
}

void CCalibrator::SetKWBUse(bool use) {
  Guarded(kNeedsConstants | kRechecksConstants, [&] { m_strategy->SetKWBUse(use); });
}

// Asks the strategy without a guard: no calibration simply means false, and the error state does
// not change.
bool CCalibrator::GetKWBUse() const { return m_strategy && m_strategy->GetKWBData().GetKWBUse(); }

bool CCalibrator::KWB_IsSet() const { return m_strategy && m_strategy->KWB_IsSet(); }

double CCalibrator::CalcErrorInPPM(double raw, double refMass) const {
  return Guarded(
      kNeedsSuccess | kRecordsException, [&] { return m_strategy->CalcErrorInPPM(raw, refMass); },
      [] { return kUnknownError; });
}

double CCalibrator::CalcErrorInPPM(int index, double refMass) const {
  return Guarded(
      kNeedsSuccess | kRecordsException, [&] { return m_strategy->CalcErrorInPPM(index, refMass); },
      [] { return kUnknownError; });
}

CQTXError::ERRORCODES CCalibrator::CalcErrorInPPM(std::vector<CBaseCalibrateData*>& data) const {
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    m_strategy->CalcErrorInPPM(*this, data);
    return m_error;
  });
}

// Serves raw values and indices alike; the element type of places picks the overload of the
// strategy.
template <class Place>
CQTXError::ERRORCODES CCalibrator::CalcErrorsInPPM(const std::vector<Place>& places,
                                                   const std::vector<double>& refMass,
                                                   std::vector<double>& errorsPPM) const {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        m_strategy->CalcErrorInPPM(places, refMass, errorsPPM);
        return m_error;
      },
      [&] {
        // One zero for each reference mass keeps the output as long as the caller expects. Such
        // zeros are no measured errors; only the returned code tells the difference.
        errorsPPM.assign(refMass.size(), 0.0);
        return m_error;
      });
}

CQTXError::ERRORCODES CCalibrator::CalcErrorInPPM(const std::vector<double>& raw,
                                                  const std::vector<double>& refMass,
                                                  std::vector<double>& errorsPPM) const {
  return CalcErrorsInPPM(raw, refMass, errorsPPM);
}

CQTXError::ERRORCODES CCalibrator::CalcErrorInPPM(const std::vector<int>& index,
                                                  const std::vector<double>& refMass,
                                                  std::vector<double>& errorsPPM) const {
  return CalcErrorsInPPM(index, refMass, errorsPPM);
}

// Unlike the guarded members, this one and the two below still compute after errors other than
// NOTINIT. Without constants they give 0.0 and set no error, so 0.0 alone does not prove a perfect
// fit.
double CCalibrator::CalcStdDev(const std::vector<double>& raw,
                               const std::vector<double>& refMass) const {
  return IsInitialised() ? m_strategy->CalcStdDev(raw, refMass) : 0.0;
}

double CCalibrator::CalcStdDevInPPM(const std::vector<double>& raw,
                                    const std::vector<double>& refMass) const {
  return IsInitialised() ? m_strategy->CalcStdDevInPPM(raw, refMass) : 0.0;
}

double CCalibrator::CalcStdDevInPPMMod(const std::vector<double>& raw,
                                       const std::vector<double>& refMass,
                                       unsigned int fitted) const {
  return IsInitialised() ? m_strategy->CalcStdDevInPPMMod(raw, refMass, fitted) : 0.0;
}

// Uses no calibration, so it works in any error state. With delta equal to sigma it gives
// erf(0.7071), about 0.683; with twice sigma, about 0.954. When both are 0 the result is NaN.
double CCalibrator::Score(double sigma, double delta) const {
  return std::erf(delta / (std::numbers::sqrt2 * sigma));
}

}  // namespace ZELM::QTX
