#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/CalibratorGuard.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/PeakValues.h"

namespace ZELM::QTX {
namespace {

// Recalibrates the first rows of a column. Peaks without the value keep their marker.
template <class Recalibrate>
CQTXError::ERRORCODES RecalibrateRows(const PeakValue<double>& value, CSumPeakFinderResult& peaks,
                                      std::size_t count, Recalibrate recalibrate) {
  std::vector<double>& column = value.Column(peaks);
  std::vector<double> rows(column.begin(), column.begin() + std::min(count, column.size()));
  const CQTXError::ERRORCODES error = recalibrate(rows);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (!value.IsMarker(column[i])) column[i] = rows[i];
  }
  return error;
}

CQTXError::ERRORCODES RecalibrateColumns(CCalibrator& calibrator, CSumPeakFinderResult& peaks) {
  if (!peaks.m_bMass) return CQTXError::CALIBRATOR_EMPTYTAG;
  std::vector<double> oldMasses = peaks.m_dMass;
  auto error = calibrator.RecalibrateMasses(peaks.m_dMass);

  if (error == CQTXError::QTX_OK && peaks.m_bWidth) {
    oldMasses.resize(std::min(oldMasses.size(), peaks.m_dWidth.size()));
    error = RecalibrateRows(PeakValues::kWidth, peaks, oldMasses.size(), [&](auto& widths) {
      return calibrator.RecalibrateMassWidths(oldMasses, widths);
    });
  }
  if (error == CQTXError::QTX_OK && peaks.m_bArea && peaks.m_bStartIdx && peaks.m_bEndIdx) {
    error = RecalibrateRows(
        PeakValues::kArea, peaks, std::min(peaks.m_dStartIdx.size(), peaks.m_dEndIdx.size()),
        [&](auto& areas) {
          return calibrator.RecalibrateAreas(peaks.m_dStartIdx, peaks.m_dEndIdx, areas);
        });
  }
  return error;
}

}  // namespace

CQTXError::ERRORCODES CCalibrator::RecalibrateResultTags(tagPeakFinderResult& peak) {
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    if (!peak.m_bMass) return CQTXError::CALIBRATOR_EMPTYTAG;
    const double oldMass = peak.m_dMass;
    if (RecalibrateMass(peak.m_dMass) != CQTXError::QTX_OK) return m_error;
    const double oldWidth = peak.m_dWidth;
    if (peak.m_bWidth && RecalibrateMassWidth(oldMass, peak.m_dWidth) != CQTXError::QTX_OK) {
      return m_error;
    }

    if (!peak.m_bArea) return GetCalibrationError();
    if (peak.m_bStartIdx && peak.m_bEndIdx) {
      return RecalibrateArea(peak.m_dStartIdx, peak.m_dEndIdx, peak.m_dArea);
    }
    // Without its ends, the area grows like the width of the peak, or like a small one there.
    if (peak.m_bWidth && std::abs(oldWidth) > 1e-12) {
      peak.m_dArea *= peak.m_dWidth / oldWidth;
    } else {
      constexpr double kSmallWidth = 0.001;
      double width = kSmallWidth;
      RecalibrateMassWidth(oldMass, width);
      peak.m_dArea *= width / kSmallWidth;
    }
    return GetCalibrationError();
  });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateResult(CResult& result) {
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    if (auto* peaks = As<CPeakFinderResult>(result)) {
      for (tagPeakFinderResult& peak : peaks->GetResultRef()) RecalibrateResultTags(peak);
    } else if (auto* columns = As<CSumPeakFinderResult>(result)) {
      const ERRORCODES error = RecalibrateColumns(*this, *columns);
      if (error != CQTXError::QTX_OK) return error;
    }
    return GetCalibrationError();
  });
}

}  // namespace ZELM::QTX
