/*
 * Differentiates whole signals by repeated parabola fits and sets up the filter that follows a
 * trace. Both take their filter from MakeFilter(), so they share one width.
 */
#include "qtx/filters/internal/smoothing/SavitskyGolayDerivativeImp.h"

namespace ZELM::QTX {

using namespace internal;

ParabolaFilter CSavitskyGolayDerivativeImp::MakeFilter() const {
  const int width = SettingOr(m_parameter, &CSGDerivativeParameter::Get_SmoothingWidth,
                              CSGDerivativeParameter::kDefaultSmoothingWidth);
  return {ParabolaFilter::Output::kSlope, width};
}

void CSavitskyGolayDerivativeImp::Initialize(int& /*error*/) { m_trace.emplace(MakeFilter()); }

int CSavitskyGolayDerivativeImp::Smooth(std::vector<double>& signal) {
  const int order = SettingOr(m_parameter, &CSGDerivativeParameter::Get_Order,
                              CSGDerivativeParameter::kDefaultOrder);
  ParabolaFilter filter = MakeFilter();
  if (std::ssize(signal) < filter.HalfWidth()) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;
  // Each pass differentiates the result of the one before, so an order of 2 gives the second
  // derivative.
  for (int i = 0; i < order; ++i) filter.Apply(signal);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
