/*
 * Differentiates a signal in place with one summation width for all points or, if the settings
 * have them, with widths that change at given start indices; it reports success in either case.
 */
#include "qtx/filters/internal/smoothing/SlidingSumDerivativeImp.h"

namespace ZELM::QTX {

using namespace internal;

int CSlidingSumDerivativeImp::Smooth(std::vector<double>& signal) {
  if (m_parameter.Has_VaryingSummationWidth()) {
    m_derivative.Apply(signal, m_parameter.Get_StartIndices(), m_parameter.Get_SummationWidths());
  } else {
    m_derivative.Apply(signal, SettingOr(m_parameter, &CSlidingSumParameter::Get_SummationWidth,
                                         CSlidingSumParameter::kDefaultSummationWidth));
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
