/*
 * Keeps the settings of a peak finder consistent where one of them affects another. A calibrator
 * is passed on to the baseline parameter and, together with a resolving power, determines the
 * summation width. Both derivations run again whenever one of their inputs is set, so the order of
 * the calls does not matter.
 */
#include "qtx/peakfinding/BaseFinderParameter.h"

#include <cmath>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

CBaseFinderParameter::CBaseFinderParameter() {
  m_finder.calculateArea.Set(true);
  m_finder.calculateWidth.Set(true);
}

void CBaseFinderParameter::Set_Calibrator(const CCalibrator& calibrator) {
  // The copy is complete before the old calibrator goes, so the argument may be the one this
  // object holds. It may be gone afterwards, which is why the steps below use the member.
  m_finder.calibrator = ClonePtr<CCalibrator>(calibrator);
  ConvertResolutionPowerToSummationWidth();
  HandCalibratorToBaseLine();
}

// Changes made through the pointer do not update the summation width; only the setters do that.
bool CBaseFinderParameter::Get_Calibrator(CCalibrator*& calibrator) const {
  if (m_finder.calibrator) calibrator = m_finder.calibrator.get();
  return static_cast<bool>(m_finder.calibrator);
}

void CBaseFinderParameter::Set_BaseLineParameter(const CBaseLineParameter* baseLine) {
  m_finder.baseLine = baseLine ? ClonePtr<CBaseLineParameter>(*baseLine) : nullptr;
  // A calibrator held here replaces the one that the copied baseline came with.
  HandCalibratorToBaseLine();
}

bool CBaseFinderParameter::Get_BaseLineParameter(CBaseLineParameter*& baseLine) const {
  if (m_finder.baseLine) baseLine = m_finder.baseLine.get();
  return static_cast<bool>(m_finder.baseLine);
}

void CBaseFinderParameter::HandCalibratorToBaseLine() {
  if (m_finder.baseLine && m_finder.calibrator) {
    m_finder.baseLine->Set_Calibrator(*m_finder.calibrator);
  }
}

void CBaseFinderParameter::Unset_MaxNumberOfPeaks() {
  m_finder.maxNumberOfPeaks.Unset();
  m_finder.peaksCriteria.Unset();
}

void CBaseFinderParameter::Set_PeakWidth(double width) {
  m_finder.peakWidth.Set(width);
  // A mass of 0 stops the conversion below. The resolving power itself stays set, as does a
  // summation width already derived.
  m_finder.resolutionMZ = 0.0;
}

void CBaseFinderParameter::Set_ResolutionPowerAtMZ(double resolutionPower, double mz) {
  // The comparison is false for NaN as well, so NaN is turned away like 0 and negative values.
  if (!m_finder.resolutionPower.SetIf(resolutionPower > 0.0, resolutionPower)) return;
  m_finder.resolutionMZ = mz;
  ConvertResolutionPowerToSummationWidth();
}

bool CBaseFinderParameter::Get_ResolutionPowerAtMZ(double& resolutionPower, double& mz) const {
  if (m_finder.resolutionPower.Has()) mz = m_finder.resolutionMZ;
  return m_finder.resolutionPower.Get(resolutionPower);
}

// Sums over 0.7 of the peak's width at half maximum, rounded.
void CBaseFinderParameter::ConvertResolutionPowerToSummationWidth() {
  const double mz = m_finder.resolutionMZ;
  if (!m_finder.calibrator || !m_finder.resolutionPower.Has() || !(mz > 0.0)) return;

  // Stays 0 if the calibrator gives no width, and the summation width is then left as it was.
  // Otherwise it is overwritten, even if it was set by hand. For example, power 10000 at mass 1000
  // means a width of 0.1; at 0.025 per point that is 4 points, and 4 * 0.7 + 0.5 = 3.3 gives 3.
  double points = 0.0;
  m_finder.calibrator->MassWidthToIndex(mz, mz / m_finder.resolutionPower.Value(), points);
  if (points > 0.0 && std::isfinite(points)) {
    m_finder.summationWidth.Set(SaturatingCast<int>(points * 0.7 + 0.5));
  }
}

void CBaseFinderParameter::Set_Noise(double average) {
  m_finder.noise.Set(average);
  int error = 0;
  // The range reaches 2^1023 to either side, so that practically any mass lies inside it.
  const CFunction constant(CFunction::FM_CONSTANT, {-0x1p1023, 0x1p1023}, {average}, error);
  m_finder.noiseFunction.SetIf(error == CQTXError::QTX_OK, constant);
}

}  // namespace ZELM::QTX
