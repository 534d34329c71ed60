/*
 * Gives the area settings their starting values and takes them away again on invalidation.
 */
#include "qtx/peakfinding/SumPeakFinderParameter.h"

namespace ZELM::QTX {

CSumPeakFinderParameter::CSumPeakFinderParameter() {
  m_own.areaStrategy.Set(kDefaultAreaStrategy);
  m_own.areaWidthStrategy.Set(kDefaultAreaWidthStrategy);
  m_own.areaBaseline.Set(kDefaultAreaBaseline);
}

bool CSumPeakFinderParameter::Get_Resolution(double& resolvingPower,
                                             int& minimalSummationWidth) const {
  // Without a resolution both arguments keep what the caller put in.
  if (!m_own.resolution.Has()) return false;
  resolvingPower = m_own.resolution.Value().power;
  minimalSummationWidth = m_own.resolution.Value().minimalSummationWidth;
  return true;
}

void CSumPeakFinderParameter::InvalidateParameter() {
  *this = CSumPeakFinderParameter();
  // The assignment above ran the constructor, which sets these three to their defaults, so they
  // can only be unset after it.
  m_own.areaStrategy.Unset();
  m_own.areaWidthStrategy.Unset();
  m_own.areaBaseline.Unset();
}

}  // namespace ZELM::QTX
