#include "qtx/filters/internal/CalculateRunningMedian.h"

#include <algorithm>

#include "qtx/filters/RunningMedianParameter.h"
#include "qtx/numerics/filters1d/RunningMedian.h"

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
  double quantile = 0.0;
  unsigned int width = 0;
  bool masksZeros = false;
  settings->Get_Quantile(quantile);
  settings->Get_WindowWidth(width);
  settings->Get_DataMasking(masksZeros);

  std::vector<double> quantiles;
  const int status =
      CRunningMedian<double>().RunningMedian(*out, width, quantile, quantiles, true, masksZeros);
  if (status == CQTXError::QTX_OK && quantiles.size() == out->size()) {
    std::ranges::copy(quantiles, out->begin());
  }
}

}  // namespace ZELM::QTX
