/*
 * Scales a copy of the signal to counts, runs CRunningMedian over it, and writes the quantiles
 * back in the signal's own unit. Defaults stand in for settings that are absent or of another
 * class.
 */
#include "qtx/filters/internal/CalculateRunningMedian.h"

#include <algorithm>

#include "qtx/filters/RunningMedianParameter.h"
#include "qtx/foundation/internal/Setting.h"
#include "qtx/numerics/filters1d/RunningMedian.h"
#include "qtx/numerics/internal/OneCount.h"

namespace ZELM::QTX {

using namespace internal;

void CCalculateRunningMedian::Filter(std::vector<double>* /*in*/, std::vector<double>* out,
                                     int& error) {
  if (out == nullptr) {
    error = CQTXError::FILTER_POINTER;
    return;
  }
  const CRunningMedianParameter defaults;
  const auto* settings =
      m_parameter != nullptr ? AsExactly<CRunningMedianParameter>(*m_parameter) : nullptr;
  if (settings == nullptr) settings = &defaults;
  using Settings = CRunningMedianParameter;
  const double quantile = SettingOr(*settings, &Settings::Get_Quantile, Settings::kDefaultQuantile);
  // A width of 10000 on a signal of 3 points becomes 3.
  const auto width = static_cast<unsigned int>(std::min<std::size_t>(
      out->size(),
      SettingOr(*settings, &Settings::Get_WindowWidth, Settings::kDefaultWindowWidth)));
  const bool masksZeros =
      SettingOr(*settings, &Settings::Get_DataMasking, Settings::kDefaultDataMasking);

  // Points below half a count are masked, whatever unit the signal has.
  const double oneCount = masksZeros ? OneCount(*out) : 1.0;
  std::vector<double> quantiles = *out;
  // With a count of 0.01, a value of 0.004 becomes 0.4 and is masked, while 0.02 becomes 2 and is
  // not. Without masking the divisor is 1.
  for (double& value : quantiles) value /= oneCount;
  const int status = CRunningMedian<double>().RunningMedian(quantiles, width, quantile, quantiles,
                                                            true, masksZeros);
  // On failure only the copy is affected, so the signal keeps its values.
  if (status == CQTXError::QTX_OK && quantiles.size() == out->size()) {
    std::ranges::transform(quantiles, out->begin(), [=](double value) { return value * oneCount; });
  }
}

}  // namespace ZELM::QTX
