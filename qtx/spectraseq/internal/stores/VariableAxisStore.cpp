/*
 * Spectra are served here on an axis that is built on first use and then kept. Reads by spectrum
 * and by trace both make sure the axis stands before they ask the derived store's Load_yValues for
 * values, a whole spectrum at once or a single point from each spectrum. Resample then carries
 * such values to a caller's masses by looking near each mass, without interpolating between
 * points.
 */
#include "qtx/spectraseq/internal/stores/VariableAxisStore.h"

#include <cmath>

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX::internal {

CQTXError::ERRORCODES VariableAxisStore::InitCommonAxis() {
  constexpr double kFinestAccuracy = 1e-8;
  if (m_hasAxis) return CQTXError::QTX_OK;
  // The floor keeps the accuracy positive, as BuildAxis requires. A failed or stopped build leaves
  // m_hasAxis false, so the next call tries again.
  const ERRORCODES error = BuildAxis(std::max(kFinestAccuracy, m_massAccuracy));
  m_hasAxis = error == CQTXError::QTX_OK;
  m_isAborted = error == CQTXError::QTX_USER_ABORT;
  return m_isAborted ? CQTXError::SPECTRASEQPROC_ABORT : error;
}

const std::vector<double>& VariableAxisStore::Get_yValues(unsigned int i, ERRORCODES& error) {
  error = InitCommonAxis();
  if (i >= m_times.size()) KeepFirstError(error, CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE);
  m_buffer.resize(m_x.size());
  if (error == CQTXError::QTX_OK)
    error = m_buffered.Fetch(i, [&] { return Load_yValues(i, 0, m_buffer); });
  if (error != CQTXError::QTX_OK) {
    // The cached index has to go together with the contents, or a repeated request for the same
    // spectrum could be answered with the emptied buffer.
    m_buffered.Drop();
    m_buffer.clear();
  }
  return m_buffer;
}

CQTXError::ERRORCODES VariableAxisStore::Get_Trace(unsigned int k, std::vector<double>& trace) {
  ERRORCODES error = Prepare();
  if (error != CQTXError::QTX_OK) return error;
  if (k >= m_x.size()) return CQTXError::SPECTRASEQACCESS_XINDEXOUTOFRANGE;
  trace.assign(m_times.size(), 0.0);
  for (unsigned int i = 0; i < trace.size(); ++i)
    KeepFirstError(error, Load_yValues(i, k, {&trace[i], 1}));
  return error;
}

void VariableAxisStore::Resample(std::span<const double> values, const std::vector<double>& x,
                                 std::vector<double>& y, const Addition& addition) const {
  const bool takesNeighbours =
      addition.mode == CSpectraSeqData::ADD || addition.mode == CSpectraSeqData::REPLACE;
  PositionCursor positionOf(m_x);
  addition.Apply(x.size(), y, [&](std::size_t k) {
    const auto valueAt = [&](std::size_t point) {
      return point < m_x.size() && std::abs(m_x[point] - x[k]) < m_massAccuracy ? values[point]
                                                                                : 0.0;
    };
    const double position = positionOf(x[k]);
    // At position 3.7 the point below is 3 and the nearest is 4, so ADD and REPLACE compare points
    // 3, 4 and 5.
    std::size_t nearest = PointBelow(position);
    if (position - nearest > 0.5) ++nearest;
    const double value = valueAt(nearest);
    if (!takesNeighbours) return value;
    // Magnitudes are compared but the signed value is returned, and a tie goes to the nearest
    // point. The test for 0 keeps the unsigned index from wrapping; an index past the end yields 0
    // in valueAt.
    return std::ranges::max({value, nearest > 0 ? valueAt(nearest - 1) : 0.0, valueAt(nearest + 1)},
                            {}, [](double intensity) { return std::abs(intensity); });
  });
}

}  // namespace ZELM::QTX::internal
