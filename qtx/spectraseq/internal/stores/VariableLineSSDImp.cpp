/*
 * All line spectra are read once while the axis is built, and kept as pairs of axis point and
 * intensity. Later loads therefore work from memory alone and do not go back to the access object.
 * During the build the points are cluster numbers, which become axis points only after the last
 * spectrum has been placed.
 */
#include "qtx/spectraseq/internal/stores/VariableLineSSDImp.h"

#include "qtx/spectraseq/internal/OrderedPoints.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/spectraseq/internal/stores/MassClusters.h"

namespace ZELM::QTX {

using namespace internal;

CQTXError::ERRORCODES CVariableLineSSDImp::BuildAxis(double tolerance) {
  MassClusters clusters(tolerance);
  std::vector<Lines> spectra(m_times.size());
  const auto placeLines = [&](unsigned int i) {
    ERRORCODES error;
    const std::vector<double>& x = m_access->Get_xValues(i, error);
    // Reporting success keeps the loop going; the spectrum stays without lines and so reads as 0.
    if (error != CQTXError::QTX_OK) return CQTXError::QTX_OK;
    const std::vector<double>& y = m_access->Get_yValues(i, error);
    Lines& lines = spectra[i];
    lines.points.reserve(x.size());
    lines.intensities.reserve(x.size());
    for (const unsigned int k : OrderOfMasses(x)) {
      lines.intensities.push_back(x.size() == y.size() ? y[k] : 0.0);
      lines.points.push_back(clusters.Place(x[k], lines.intensities.back(), i));
    }
    return CQTXError::QTX_OK;
  };
  if (const auto error =
          ForEachIndex(m_times.size(), LongOperation(nullptr, m_request), placeLines);
      error != CQTXError::QTX_OK)
    return error;

  std::vector<unsigned int> pointOfCluster;
  clusters.GetAxis(m_x, pointOfCluster);
  for (Lines& lines : spectra) {
    // Clusters can be merged in the axis, so several cluster numbers may lead to the same point.
    for (unsigned int& point : lines.points) point = pointOfCluster[point];
  }
  m_spectra = std::move(spectra);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVariableLineSSDImp::Load_yValues(unsigned int i, std::size_t first,
                                                        std::span<double> values) const {
  std::ranges::fill(values, 0.0);
  const Lines& lines = m_spectra[i];
  for (std::size_t k = 0; k < lines.points.size(); ++k) {
    // Only points from first up to, but not including, first + values.size() are wanted; a trace
    // asks for one.
    if (lines.points[k] < first || lines.points[k] >= first + values.size()) continue;
    double& value = values[lines.points[k] - first];
    // Lines of 30 and 50 on one point give 50. As the values start from 0, a negative intensity
    // never shows.
    value = std::max(value, lines.intensities[k]);
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
