/*
 * Smoothes whole signals by repeated parabola fits and sets up the filter for traces. The two have
 * separate default widths, and the cycles count for whole signals alone.
 */
#include "qtx/filters/internal/smoothing/SavitskyGolaySmoothImp.h"

namespace ZELM::QTX {

using namespace internal;

void CSavitskyGolaySmoothImp::Initialize(int& /*error*/) {
  const int width = SettingOr(m_parameter, &CSavitskyGolayParameter::Get_SmoothingWidth,
                              CSavitskyGolayParameter::kDefaultSmoothingWidthOfRanges);
  m_trace.emplace(ParabolaFilter(ParabolaFilter::Output::kValue, width));
}

int CSavitskyGolaySmoothImp::Smooth(std::vector<double>& signal) {
  using Settings = CSavitskyGolayParameter;
  const int width =
      SettingOr(m_parameter, &Settings::Get_SmoothingWidth, Settings::kDefaultSmoothingWidth);
  const int cycles = SettingOr(m_parameter, &Settings::Get_Cycles, Settings::kDefaultCycles);
  // The width counts the points on one side, so a signal may be shorter than the full window: 4
  // points pass with a width of 3.
  if (std::ssize(signal) < width) return CQTXError::FILTER_INVALID_PARAMETER_VALUE;

  ParabolaFilter filter(ParabolaFilter::Output::kValue, width);
  for (int cycle = 0; cycle < cycles; ++cycle) filter.Apply(signal);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
