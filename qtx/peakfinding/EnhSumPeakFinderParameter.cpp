/*
 * Keeps the finder's own copy of the baseline settings and its own noise, filling in what the
 * caller left out.
 */
#include "qtx/peakfinding/EnhSumPeakFinderParameter.h"

namespace ZELM::QTX {

void CEnhSumPeakFinderParameter::Set_BaseLineParameter(const CBaseLineParameter* baseLine) {
  m_own.baseLine = baseLine ? internal::ClonePtr<CBaseLineParameter>(*baseLine) : nullptr;
  CCalibrator *calibrator, *ofBaseLine;
  // Fills in the calibrator if the baseline has none. One set on this object later does not reach
  // the copy through here.
  if (m_own.baseLine && Get_Calibrator(calibrator) && !m_own.baseLine->Get_Calibrator(ofBaseLine)) {
    m_own.baseLine->Set_Calibrator(*calibrator);
  }
}

bool CEnhSumPeakFinderParameter::Get_BaseLineParameter(CBaseLineParameter*& baseLine) const {
  // The object keeps ownership; without a baseline the caller's pointer is left as it was.
  if (m_own.baseLine) baseLine = m_own.baseLine.get();
  return static_cast<bool>(m_own.baseLine);
}

void CEnhSumPeakFinderParameter::Set_Noise(double average) {
  CBaseFinderParameter::Set_Noise(average);
  // The base class turns the average into a constant function, which is stored again here, where
  // the finder reads it.
  if (CFunction constant; CBaseFinderParameter::Get_Noise(constant)) Set_Noise(constant);
}

}  // namespace ZELM::QTX
