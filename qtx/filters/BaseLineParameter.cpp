/*
 * Decides what becomes of the histogram noise settings when a median baseline parameter is unset
 * or assigned, and gives a top hat parameter the defaults of an instrument.
 */
#include "qtx/filters/BaseLineParameter.h"

namespace ZELM::QTX {

using namespace internal;

void CMedianBaseLineParameter::InvalidateParameter() {
  CMedianBaseLineParameter unset;
  // Carries the noise settings over first, or the assignment below would wipe them.
  unset.CHistogramNoiseParameter::SetVariables(*this);
  *this = unset;
}

CBaseFilterParameter& CMedianBaseLineParameter::operator=(const CBaseFilterParameter& other) {
  // Has to be copied before the assignment, which may overwrite these settings.
  const CHistogramNoiseParameter before = *this;
  ParameterKind::operator=(other);
  HoldSwitchesOf(before);
  return *this;
}

bool CTopHatBaseLineParameter::Set_InstrumentMode(E_INSTRUMENTMODE mode) {
  CHistogramNoiseParameter::Set_InstrumentMode(mode);
  m_own.positiveValuesOnly.SetDefault(mode == INSTRUMENT_HIGH_CHARGE_TOF ||
                                      mode == INSTRUMENT_ION_TRAP);
  m_own.prefiltering.SetDefault(kDefaultPrefiltering);
  m_own.subtractMedian.SetDefault(kDefaultSubtractMedian);
  m_own.minimalRelativeWidth.SetDefault(mode == INSTRUMENT_LINEAR_TOF
                                            ? kLinearTOFMinimalRelativeWidth
                                            : kDefaultMinimalRelativeWidth);
  return true;
}

}  // namespace ZELM::QTX
