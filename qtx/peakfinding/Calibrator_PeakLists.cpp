/*
 * Carries peaks over from one calibration to another, and forwards the search for calibration
 * masses to the calibrator's strategy. CCalibrator gets the change from its saved constants and
 * CCalibrationTools from two given calibrators; both then run the same helpers. RecalibrateList
 * picks the helper by the type of the result: single peaks, columns, or patterns. In the helpers
 * masses go first, then widths, then areas, and the old masses are kept aside because widths are
 * converted at the old position.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "qtx/calibration/CalibrationTools.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorChange.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

CQTXError::ERRORCODES RecalibratePeak(const CalibratorChange& calibration,
                                      tagPeakFinderResult& peak) {
  // Both are saved before the conversion overwrites them: the old mass says where the width
  // applies, the old width is the divisor for the area.
  const double oldMass = peak.m_dMass;
  const double oldWidth = peak.m_dWidth;
  // An error of the calibration itself skips all the steps below, so the peak stays as it was.
  auto error = calibration.GetCalibrationError();
  if (error == CQTXError::QTX_OK && peak.m_bMass) {
    error = calibration.RecalibrateMass(peak.m_dMass);
  }
  if (error == CQTXError::QTX_OK && peak.m_bWidth) {
    error = calibration.RecalibrateMassWidth(oldMass, peak.m_dWidth);
  }
  if (error != CQTXError::QTX_OK || !peak.m_bArea) return error;

  // The ends take precedence over the width. They are positions in data points and stay unchanged;
  // the area follows from what the span between them measures before and after.
  if (peak.m_bStartIdx && peak.m_bEndIdx) {
    return calibration.RecalibrateArea(peak.m_dStartIdx, peak.m_dEndIdx, peak.m_dArea);
  }
  // Without its ends, the area grows like the width of the peak, or like a small one there.
  if (peak.m_bWidth && std::abs(oldWidth) > 1e-12) {
    // A width that goes from 3 to 6 doubles the area, say from 30 to 60. The check above keeps a
    // zero width out of the divisor.
    peak.m_dArea *= peak.m_dWidth / oldWidth;
  } else {
    constexpr double kSmallWidth = 0.001;
    double width = kSmallWidth;
    // Converts a tiny width at the old mass to get the local scale: where lengths double, 0.001
    // becomes 0.002 and the area is multiplied by 2.
    calibration.RecalibrateMassWidth(oldMass, width);
    peak.m_dArea *= width / kSmallWidth;
  }
  return calibration.GetCalibrationError();
}

// Recalibrates the first rows of a column. Peaks without the value keep their marker.
template <class Recalibrate>
CQTXError::ERRORCODES RecalibrateRows(const PeakValue<double>& value, CSumPeakFinderResult& peaks,
                                      std::size_t count, Recalibrate recalibrate) {
  std::vector<double>& column = value.Column(peaks);
  // Works on a copy, so that the markers in the column survive the conversion. Rows past the
  // count, or past the end of the column, keep their old values.
  std::vector<double> rows(column.begin(), column.begin() + std::min(count, column.size()));
  const CQTXError::ERRORCODES error = recalibrate(rows);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (!value.IsMarker(column[i])) column[i] = rows[i];
  }
  return error;
}

CQTXError::ERRORCODES RecalibrateColumns(const CalibratorChange& calibration,
                                         CSumPeakFinderResult& peaks) {
  // Refused before anything is changed, since widths cannot be converted without masses.
  if (!peaks.m_bMass) return CQTXError::CALIBRATOR_EMPTYTAG;
  std::vector<double> oldMasses = peaks.m_dMass;
  auto error = calibration.RecalibrateMasses(peaks.m_dMass);

  if (error == CQTXError::QTX_OK && peaks.m_bWidth) {
    // Cut to the rows that have both mass and width, so that the two lists passed on match: 3
    // masses and 2 widths give 2 rows.
    oldMasses.resize(std::min(oldMasses.size(), peaks.m_dWidth.size()));
    error = RecalibrateRows(PeakValues::kWidth, peaks, oldMasses.size(), [&](auto& widths) {
      return calibration.RecalibrateMassWidths(oldMasses, widths);
    });
  }
  // Columns have no fallback to the width as single peaks do: without both ends the areas stay as
  // they are. With 3 starts and 2 ends, the third area stays too.
  if (error == CQTXError::QTX_OK && peaks.m_bArea && peaks.m_bStartIdx && peaks.m_bEndIdx) {
    error = RecalibrateRows(
        PeakValues::kArea, peaks, std::min(peaks.m_dStartIdx.size(), peaks.m_dEndIdx.size()),
        [&](auto& areas) {
          return calibration.RecalibrateAreas(peaks.m_dStartIdx, peaks.m_dEndIdx, areas);
        });
  }
  return error;
}

// Ends at the first peak that cannot be converted.
CQTXError::ERRORCODES RecalibrateList(const CalibratorChange& change, CResult& result) {
  // Asked first, so that a calibration in error leaves the whole result untouched.
  CQTXError::ERRORCODES error = change.GetCalibrationError();
  if (error != CQTXError::QTX_OK) return error;
  if (auto* peaks = AsExactly<CPeakFinderResult>(result)) {
    for (tagPeakFinderResult& peak : peaks->GetResultRef()) {
      error = RecalibratePeak(change, peak);
      // Peaks before the failing one keep their new values, so a list can be partly converted
      // after an error.
      if (error != CQTXError::QTX_OK) break;
    }
  } else if (auto* columns = AsExactly<CSumPeakFinderResult>(result)) {
    error = RecalibrateColumns(change, *columns);
  } else {
    error = change.RecalibratePatterns(result);
  }
  return error;
}

}  // namespace

CQTXError::ERRORCODES CCalibrator::RecalibrateResultTags(tagPeakFinderResult& peak) {
  // An error of the calibrator goes before the missing mass: a calibrator that is not initialized
  // answers with its own error from the call below. The early return leaves the calibrator's error
  // state alone.
  if (!peak.m_bMass && m_error == CQTXError::QTX_OK) return CQTXError::CALIBRATOR_EMPTYTAG;
  return FromSavedConstants([&](const auto& change) { return RecalibratePeak(change, peak); });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateResult(CResult& result) {
  // Unlike RecalibrateResultTags, a peak without mass inside a CPeakFinderResult is no error here;
  // RecalibratePeak just skips its mass.
  return FromSavedConstants([&](const auto& change) { return RecalibrateList(change, result); });
}

CQTXError::ERRORCODES CCalibrator::FindCalibMasses(const std::vector<double>& intensities,
                                                   std::vector<double>& expectedMasses,
                                                   std::vector<double>& foundMasses,
                                                   std::vector<tagPeakFinderResult>& peaks,
                                                   const std::vector<std::string>& buildingBlocks,
                                                   int mode, double tolerance) const {
  // The empty braces are the offsets, which this overload does not take.
  return FindCalibMasses(intensities, expectedMasses, foundMasses, {}, peaks, buildingBlocks, mode,
                         tolerance);
}

CQTXError::ERRORCODES CCalibrator::FindCalibMasses(const std::vector<double>& intensities,
                                                   std::vector<double>& expectedMasses,
                                                   std::vector<double>& foundMasses,
                                                   const std::vector<double>& offsets,
                                                   std::vector<tagPeakFinderResult>& peaks,
                                                   const std::vector<std::string>& buildingBlocks,
                                                   int mode, double tolerance) const {
  // Cleared ahead of the guard, so that a refused call does not leave masses of an earlier search
  // behind. The expected masses and the peaks are kept in that case.
  foundMasses.clear();
  return Guarded(kNeedsSuccess | kRecordsException, [&] {
    return m_strategy->FindCalibMasses(*this, intensities, expectedMasses, foundMasses, offsets,
                                       peaks, buildingBlocks, mode, tolerance);
  });
}

CQTXError::ERRORCODES CCalibratorImp::FindCalibMasses(
    const CCalibrator&, const std::vector<double>&, std::vector<double>& expectedMasses,
    std::vector<double>& foundMasses, const std::vector<double>&,
    std::vector<tagPeakFinderResult>& peaks, const std::vector<std::string>&, int, double) const {
  // Searches nothing, yet reports success: a caller has to look at the emptied lists to see that
  // no mass was found.
  expectedMasses.clear();
  foundMasses.clear();
  peaks.clear();
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CCalibrationTools::Recalibrate(tagPeakFinderResult& peak,
                                                     const CCalibrator& from,
                                                     const CCalibrator& to) const {
  // A calibrator in error shows up through GetCalibrationError in RecalibratePeak, before the peak
  // changes. A missing mass is not refused here.
  const CalibratorChange change(from, to);
  return RecalibratePeak(change, peak);
}

CQTXError::ERRORCODES CCalibrationTools::Recalibrate(CResult& result, const CCalibrator& from,
                                                     const CCalibrator& to) const {
  return RecalibrateList(CalibratorChange(from, to), result);
}

}  // namespace ZELM::QTX
