/*
 * Fills the noise settings in m_noise, either from another object or with defaults that suit an
 * instrument mode. A mode only fills gaps, so what the caller has set survives it.
 */
#include "qtx/noise/HistogramNoiseParameter.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

unsigned int MaxSegmentsOf(E_INSTRUMENTMODE mode) {
  switch (mode) {
    case INSTRUMENT_FRAGMENT_TOF:
      return 40;
    case INSTRUMENT_ION_TRAP:
      return 5;
    default:
      return CHistogramNoiseParameter::kDefaultMaxSegmentsForNoise;
  }
}

}  // namespace

CHistogramNoiseParameter& CHistogramNoiseParameter::operator=(
    const CHistogramNoiseParameter& other) {
  // Without this, assigning an object to itself would unset the values before they are copied.
  if (&other == this) return *this;
  InvalidateParameter();
  // Copied after the reset, so unset switches fall back to the reset state, not to what this
  // object held earlier.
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
  // Mode 0 and numbers above 6 count as unknown and, like the ion trap, default to the isotope
  // cleanup.
  const bool isKnown = INSTRUMENT_LINEAR_TOF <= mode && mode <= INSTRUMENT_ICR;
  const bool hasWidePeaks = mode == INSTRUMENT_LINEAR_TOF;
  const bool isIonTrap = mode == INSTRUMENT_ION_TRAP;
  if (hasWidePeaks) {
    m_noise.peaklessNoise.SetDefault(true);
    m_noise.peaklessFactor.SetDefault(kDefaultPeaklessNoiseFactor);
    m_noise.peaklessMinWidth.SetDefault(kDefaultPeaklessNoiseMinWidth);
  }
  // Value and flag change together: linear TOF gets 0.0 without the flag, other modes 1.0 with it.
  // A later mode finds the minimum set and keeps both.
  if (!m_noise.minimalNoise.Has()) {
    m_noise.minimalNoise.Set(hasWidePeaks ? kDefaultMinimalNoise : 1.0);
    m_noise.isMinimumOneCount = !hasWidePeaks;
  }
  m_noise.logScaling.SetDefault(kDefaultLogScalingForNoise);
  m_noise.maxSegments.SetDefault(MaxSegmentsOf(mode));
  m_noise.useOldHistogramNoise.SetDefault(kDefaultUseOldHistogramNoise);
  // Bypasses Choose(), which would record a request by the caller.
  m_noise.useDiff.SetDefault(false);
  m_noise.distanceBasedCleanup.SetDefault(!isKnown || isIonTrap);
  m_noise.limitDynamic.SetDefault(hasWidePeaks);
  m_noise.monotoneNoiseFct.SetDefault(hasWidePeaks);
  return true;
}

}  // namespace ZELM::QTX
