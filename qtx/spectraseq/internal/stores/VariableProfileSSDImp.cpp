#include "qtx/spectraseq/internal/stores/VariableProfileSSDImp.h"

#include <cmath>
#include <limits>

#include "qtx/spectraseq/internal/CheckedSpectrum.h"
#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CQTXError::ERRORCODES CVariableProfileSSDImp::BuildAxis(double step) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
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

CQTXError::ERRORCODES CVariableProfileSSDImp::Load_yValues(unsigned int i, std::size_t first,
                                                           std::span<double> values) const {
  ERRORCODES error;
  const std::vector<double>& x = m_access->Get_xValues(i, error);
  if (error != CQTXError::QTX_OK) return error;
  const std::vector<double>& y = m_access->Get_yValues(i, error);
  CheckedSpectrum spectrum(x, y);
  if (spectrum.x.empty()) {
    std::ranges::fill(values, 0.0);
  } else {
    if (m_spacing.HasGaps()) spectrum.RestoreZeros(m_spacing, true);
    StrongestInWindow strongestAt(spectrum.x, spectrum.y, m_massAccuracy / 2.0);
    PositionCursor positionOf(spectrum.x);
    for (std::size_t k = 0; k < values.size(); ++k) {
      const double mass = m_x[first + k];
      const std::optional<double> strongest = strongestAt(mass);
      values[k] = strongest ? *strongest : InterpolateAt(positionOf(mass), spectrum.y);
    }
  }
  return error;
}

}  // namespace ZELM::QTX
