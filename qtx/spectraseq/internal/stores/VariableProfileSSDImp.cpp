/*
 * The build makes one pass over the masses to find their range, their number and whether any
 * spectrum has gaps, and then lays an even axis over that range. No intensities are kept: each
 * load reads its spectrum again and walks the axis and the gaps upward together.
 */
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
  double low = kInfinity, high = -kInfinity;
  std::size_t points = 0;
  m_hasGaps = false;
  const auto cover = [&](unsigned int i) {
    ERRORCODES error;
    const std::vector<double>& x = m_access->Get_xValues(i, error);
    if (error != CQTXError::QTX_OK) return CQTXError::QTX_OK;
    // Only the masses matter here, so they also stand in for the intensities.
    if (const CheckedSpectrum spectrum(x, x); !spectrum.x.empty()) {
      low = std::min(low, spectrum.x.front());
      high = std::max(high, spectrum.x.back());
      points += spectrum.x.size();
      m_hasGaps =
          m_hasGaps || !FindGaps(spectrum.x, [&](double mass) { return mass / step; }).empty();
    }
    return CQTXError::QTX_OK;
  };
  if (const auto error = ForEachIndex(m_times.size(), LongOperation(nullptr, m_request), cover);
      error != CQTXError::QTX_OK)
    return error;
  // Without a single usable point there is no range to cover, and the build succeeds without
  // setting an axis.
  if (low == kInfinity) return CQTXError::QTX_OK;

  const double steps = std::max((high - low) / step, 0.0);
  // The negated comparison also rejects a NaN. An infinite step would give 0 steps and pass it,
  // hence the second test.
  if (!(steps < MostAxisPoints(points)) || !std::isfinite(step)) return CQTXError::QTX_ALLOC;
  // The conversion rounds down, and the loop then adds points until the highest mass is covered.
  // From 100 to 101 in steps of 0.3, last goes from 3 to 4, and the five points end at 101.2.
  std::size_t last = steps;
  while (low + last * step < high) ++last;
  m_x.resize(last + 1);
  for (std::size_t k = 0; k <= last; ++k) m_x[k] = low + k * step;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVariableProfileSSDImp::Load_yValues(unsigned int i, std::size_t first,
                                                           std::span<double> values) const {
  ERRORCODES error;
  const std::vector<double>& masses = m_access->Get_xValues(i, error);
  if (error != CQTXError::QTX_OK) return error;
  const CheckedSpectrum spectrum(masses, m_access->Get_yValues(i, error));
  const std::span<const double> x = spectrum.x;
  if (x.empty()) {
    std::ranges::fill(values, 0.0);
    return error;
  }
  std::vector<AxisGap> gaps;
  if (m_hasGaps) gaps = FindGaps(x, [&](double mass) { return mass / m_massAccuracy; });
  auto gap = gaps.begin();
  StrongestInWindow strongestAt(x, spectrum.y, m_massAccuracy);
  for (std::size_t k = 0; k < values.size(); ++k) {
    const double mass = m_x[first + k];
    while (gap != gaps.end() && x[gap->next] < mass) ++gap;
    // The gaps that end below this mass have been passed, so the mass lies in the current one if
    // the last point before that gap is below it.
    const bool isInGap = gap != gaps.end() && x[gap->next - 1] < mass;
    const bool isBeyond = m_hasGaps && (mass < x.front() || mass > x.back());
    const std::optional<double> strongest = strongestAt(mass);
    // An intensity within the window wins even inside a gap, close to its edge. Next() takes no
    // mass, so strongestAt must have been asked for this one first.
    values[k] = strongest ? *strongest : isInGap || isBeyond ? 0.0 : strongestAt.Next();
  }
  return error;
}

}  // namespace ZELM::QTX
