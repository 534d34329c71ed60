/*
 * Assigns, resets and completes the settings of the deisotoping finder. Completion first needs a
 * calibrator, whose type suggests the kind of spectrum; that kind then gives the charge limit, the
 * isotope level and the ion trap noise. Values the caller has set mostly stay, though a few are
 * raised to a minimum or replaced when malformed.
 */
#include "qtx/isotopepatterns/Kirn2Parameter.h"

#include <algorithm>

#include "qtx/kirn/internal/KirnSettings.h"

namespace ZELM::QTX {

using namespace internal;

CBaseFinderParameter& CKirn2Parameter::operator=(const CBaseFinderParameter& other) {
  OwnPerioTab table;
  // A table already held here survives the assignment, as it does when the other object is of
  // another class or this very one. It is put back last, whatever the base assignment did to the
  // member.
  if (!m_perioTab.IsEmpty() || other.GetClassID() != kClassID || &other == this) table = m_perioTab;
  ParameterKind::operator=(other);
  m_perioTab = table;
  return *this;
}

void CKirn2Parameter::InvalidateParameter() {
  ResetFamilyPart();
  m_own = {};
}

void CKirn2Parameter::Copy_Calibrator(const CCalibrator* calibrator) {
  if (calibrator != nullptr) Set_Calibrator(*calibrator);
}

bool CKirn2Parameter::Set_Defaults() {
  CCalibrator* calibrator = nullptr;
  if (!Get_Calibrator(calibrator)) return false;
  const int type = calibrator->GetStrategyID();
  m_own.doDeconvolution.SetDefault(true);
  m_own.recalibrationMode.SetDefault(CDeconvolution::RECAL_NONE);
  // False here still leaves the two defaults above filled in.
  if (type == CCalibrationConstants::NO_CALIBRATION) return false;

  // The order matters: a charge limit set by the caller helps to choose the kind, and only then
  // does the kind supply a missing limit.
  const auto usual = KirnKind::OfCalibration(type, m_own.chargeLimit.Value());
  if (usual && type != CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION)
    m_own.kindOfSpectrum.SetDefault(*usual);
  const KirnKind& kind = KirnKind::Of(m_own.kindOfSpectrum.Value());
  m_own.chargeLimit.SetDefault(kind.chargeLimit);
  // Needs the final limit: with 20 the threshold becomes 20, unless the kind reports single
  // charges only.
  m_own.chargeThreshold.SetDefault(kind.reportsChargeOneOnly ? 1 : m_own.chargeLimit.Value());
  m_own.chargeCarrierMass.SetDefault(kDefaultChargeCarrierMass);
  m_own.isoDistLevel.SetDefault(kind.IsIonTrap() ? kIonTrapIsoDistLevel
                                                 : CKirnParameter::kDefaultIsoDistLevel);

  std::vector<std::string>& formulas = m_own.buildingBlockStrings.SetInPlace();
  if (formulas.empty()) formulas.push_back(CKirnParameter::kAveragine);
  // Leaves at least two entries, the second empty if only one formula was given.
  if (formulas.size() == 1) formulas.emplace_back();
  // Limits count in pairs, so an odd number, such as three, discards the whole list.
  if (m_own.exclusionMassRanges.Value().size() % 2 != 0) m_own.exclusionMassRanges.Set({});
  // False only if all three vectors were supplied.
  m_own.additionalVectorsIntoResults.SetDefault(
      !(m_own.abInitioBaseline.Has() && m_own.averageDeviations.Has() && m_own.simPeaks.Has()));
  m_own.widthFragments.SetDefault(CKirnParameter::kDefaultWidthFragments);
  m_own.removeFragments.SetDefault(true);
  m_own.useEMGForTOF.SetDefault(true);

  const double firstMass = CCalibrator(*calibrator).IndexToMass(0);
  // Raises even a start mass set by the caller to the lowest one allowed.
  Set_StartMass(
      std::max(SettingOr(*this, &Family::Get_StartMass, firstMass), KirnSettings::kLowestMass));
  SetDefaultsOfFinder(kind.IsIonTrap());
  return true;
}

void CKirn2Parameter::SetDefaultsOfFinder(bool isIonTrap) {
  Set_MaxNumberOfPeaks(
      SettingOr(*this, &Family::Get_MaxNumberOfPeaks, CKirnParameter::kDefaultMaxNumberOfPeaks));
  Set_MaxNumberOfPeaksCriteria(
      SettingOr(*this, &Family::Get_MaxNumberOfPeaksCriteria, SORT_GOODNESS_DESC));
  Set_ThreshSN(std::max(SettingOr(*this, &Family::Get_ThreshSN, kDefaultThreshSN),
                        CKirnParameter::kLeastThreshSN));
  Set_MinimumIntensity(SettingOr(*this, &Family::Get_MinimumIntensity, 0.0));
  Set_MaximumIntensity(
      SettingOr(*this, &Family::Get_MaximumIntensity, KirnSettings::kNoIntensityLimit));
  Set_RelativeThresholdBasePeak(SettingOr(*this, &Family::Get_RelativeThresholdBasePeak, 0.0));
  double noise = 0.0;
  // Either noise value, if already set, keeps the ion trap default out.
  if (isIonTrap && !Get_HalvornAnalyticalNoise(noise) && !Get_HalvornElectronicNoise(noise))
    Set_HalvornAnalyticalNoise(kIonTrapNoise);
}

}  // namespace ZELM::QTX
