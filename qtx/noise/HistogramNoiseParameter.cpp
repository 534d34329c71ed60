#include "qtx/noise/HistogramNoiseParameter.h"

namespace ZELM::QTX {

using namespace internal;

CHistogramNoiseParameter& CHistogramNoiseParameter::operator=(
    const CHistogramNoiseParameter& other) {
  if (&other == this) return *this;
  InvalidateParameter();
  const CHistogramNoiseParameter before = *this;
  SetVariables(other);
  HoldSwitchesOf(before);
  return *this;
}

void CHistogramNoiseParameter::HoldSwitchesOf(const CHistogramNoiseParameter& before) {
  for (const auto readWhileUnset :
       {&Noise::useDiff, &Noise::distanceBasedCleanup, &Noise::limitDynamic,
        &Noise::monotoneNoiseFct, &Noise::fromSmallestSegment}) {
    Setting<bool>& setting = m_noise.*readWhileUnset;
    if (!setting.Has()) setting = Setting<bool>((before.m_noise.*readWhileUnset).Value());
  }
}

bool CHistogramNoiseParameter::Set_InstrumentMode(E_INSTRUMENTMODE mode) {
  m_noise.instrumentMode = mode;
  if (mode == 1) {
    m_noise.peaklessNoise.SetDefault(true);
    m_noise.peaklessFactor.SetDefault(1.1);
    m_noise.peaklessMinWidth.SetDefault(10);
  }
  m_noise.minimalNoise.SetDefault(mode == 1 ? 0.0 : 1.0);
  m_noise.logScaling.SetDefault(false);
  m_noise.maxSegments.SetDefault(mode == 3 ? 40 : mode == 5 ? 5 : 20);
  m_noise.useOldHistogramNoise.SetDefault(false);
  m_noise.useDiff.SetDefault(false);
  m_noise.distanceBasedCleanup.SetDefault(mode < 1 || mode == 5 || mode > 6);
  m_noise.limitDynamic.SetDefault(mode == 1);
  m_noise.monotoneNoiseFct.SetDefault(mode == 1);
  return true;
}

}  // namespace ZELM::QTX
