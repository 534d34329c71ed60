#include "qtx/peakfinding/SumPeakFinderParameter.h"

#include <cmath>

namespace ZELM::QTX {

CSumPeakFinderParameter::CSumPeakFinderParameter() {
  m_own.areaStrategy.Set(kDefaultAreaStrategy);
  m_own.areaWidthStrategy.Set(kDefaultAreaWidthStrategy);
  m_own.areaBaseline.Set(kDefaultAreaBaseline);
}

void CSumPeakFinderParameter::Set_VaryingPeakWidth(double startWidth, double endWidth, int steps) {
  if (startWidth != endWidth && steps > 1) {
    m_own.varyingPeakWidth.Set({std::abs(startWidth), std::abs(endWidth), steps});
  } else {
    Set_PeakWidth(startWidth);
  }
}

bool CSumPeakFinderParameter::Get_VaryingPeakWidth(double& startWidth, double& endWidth,
                                                   int& steps) const {
  if (!m_own.varyingPeakWidth.Has()) return false;
  const VaryingPeakWidth& width = m_own.varyingPeakWidth.Value();
  startWidth = width.start;
  endWidth = width.end;
  steps = width.steps;
  return true;
}

bool CSumPeakFinderParameter::Get_Resolution(double& resolvingPower,
                                             int& minimalSummationWidth) const {
  if (!m_own.resolution.Has()) return false;
  resolvingPower = m_own.resolution.Value().power;
  minimalSummationWidth = m_own.resolution.Value().minimalSummationWidth;
  return true;
}

void CSumPeakFinderParameter::InvalidateParameter() {
  *this = CSumPeakFinderParameter();
  m_own.areaStrategy.Unset();
  m_own.areaWidthStrategy.Unset();
  m_own.areaBaseline.Unset();
}

}  // namespace ZELM::QTX
