#include "qtx/spectraseq/internal/stores/VariableProfileSSDImp.h"

#include <cmath>
#include <limits>
#include <numeric>

#include "qtx/spectraseq/internal/CheckedSpectrum.h"
#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {
constexpr double kInfinity = std::numeric_limits<double>::infinity();
}

CQTXError::ERRORCODES CVariableProfileSSDImp::BuildAxis(double step) {
  if (!(step > 0.0)) return CQTXError::QTX_ALLOC;
  double low = kInfinity, high = -kInfinity;
  std::size_t points = 0;
  m_spacing = PointSpacing(step);
  const auto cover = [&](unsigned int i) {
    ERRORCODES error;
    const std::vector<double>& x = m_access->Get_xValues(i, error);
    if (error != CQTXError::QTX_OK) return CQTXError::QTX_OK;
    if (const CheckedSpectrum spectrum(x, x); !spectrum.x.empty()) {
      low = std::min(low, spectrum.x.front());
      high = std::max(high, spectrum.x.back());
      points += spectrum.x.size();
      m_spacing.Learn(spectrum.x, &m_access->Get_Calibrator(i, error));
    }
    return CQTXError::QTX_OK;
  };
  if (const auto error = ForEachIndex(m_times.size(), LongOperation(nullptr, m_request), cover);
      error != CQTXError::QTX_OK)
    return error;
  if (low == kInfinity) return CQTXError::QTX_OK;

  const double steps = std::max((high - low) / step, 0.0);
  if (!(steps < MostAxisPoints(points)) || !std::isfinite(step)) return CQTXError::QTX_ALLOC;
  std::size_t last = steps;
  while (low + last * step < high) ++last;
  m_x.resize(last + 1);
  for (std::size_t k = 0; k <= last; ++k) m_x[k] = low + k * step;
  return CQTXError::QTX_OK;
}

// Each point of the spectrum belongs to exactly one point of the axis, the nearest.
CQTXError::ERRORCODES CVariableProfileSSDImp::Load_yValues(unsigned int i, std::size_t first,
                                                           std::span<double> values) const {
  ERRORCODES error;
  const std::vector<double>& masses = m_access->Get_xValues(i, error);
  if (error != CQTXError::QTX_OK) return error;
  CheckedSpectrum spectrum(masses, m_access->Get_yValues(i, error));
  if (spectrum.x.empty()) {
    std::ranges::fill(values, 0.0);
    return error;
  }
  if (m_spacing.HasGaps()) spectrum.RestoreZeros(m_spacing, true);
  const std::span<const double> x = spectrum.x, y = spectrum.y;
  const auto endOf = [&](std::size_t point) {
    return point + 1 < m_x.size() ? std::midpoint(m_x[point], m_x[point + 1]) : kInfinity;
  };
  std::size_t next = first > 0 ? std::ranges::lower_bound(x, endOf(first - 1)) - x.begin() : 0;
  PositionCursor positionOf(x);
  for (std::size_t k = 0; k < values.size(); ++k) {
    const double end = endOf(first + k);
    const std::size_t begin = next;
    while (next < x.size() && x[next] < end) ++next;
    values[k] = next > begin ? std::ranges::max(y.subspan(begin, next - begin))
                             : InterpolateAt(positionOf(m_x[first + k]), y);
  }
  return error;
}

}  // namespace ZELM::QTX
