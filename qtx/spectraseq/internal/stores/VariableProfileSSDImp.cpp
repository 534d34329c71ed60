#include "qtx/spectraseq/internal/stores/VariableProfileSSDImp.h"

#include <cmath>
#include <limits>

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CQTXError::ERRORCODES CVariableProfileSSDImp::BuildAxis(double step) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  double low = kInfinity, high = -kInfinity;
  const auto cover = [&](unsigned int i) {
    ERRORCODES error;
    const std::vector<double>& x = m_access->Get_xValues(i, error);
    if (error == CQTXError::QTX_OK && !x.empty()) {
      low = std::min(low, x.front());
      high = std::max(high, x.back());
    }
    return CQTXError::QTX_OK;
  };
  if (const auto error = ForEachIndex(m_times.size(), LongOperation(nullptr, m_request), cover);
      error != CQTXError::QTX_OK)
    return error;
  if (low == kInfinity) return CQTXError::QTX_OK;

  const double steps = std::max((high - low) / step, 0.0);
  if (!(steps < kMostAxisPoints) || !std::isfinite(step)) return CQTXError::QTX_ALLOC;
  std::size_t last = steps;
  while (low + last * step < high) ++last;
  m_x.resize(last + 1);
  for (std::size_t k = 0; k <= last; ++k) m_x[k] = low + k * step;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVariableProfileSSDImp::Load_yValues(unsigned int i, std::size_t first,
                                                           std::span<double> values) const {
  ERRORCODES error;
  const std::vector<double>& x = m_access->Get_xValues(i, error);
  if (error != CQTXError::QTX_OK) return error;
  const std::vector<double>& y = m_access->Get_yValues(i, error);
  if (x.empty() || y.empty()) {
    std::ranges::fill(values, 0.0);
  } else {
    StrongestInWindow strongestAt(x, y, m_massAccuracy);
    for (std::size_t k = 0; k < values.size(); ++k) values[k] = strongestAt(m_x[first + k]);
  }
  return error;
}

}  // namespace ZELM::QTX
