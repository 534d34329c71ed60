#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"

namespace ZELM::QTX {

// Works with calibrators from the outside: moves results from the calibrator that they were
// computed with to another one of the same spectrum, and tells how many data points a peak spans.
class CCalibrationTools {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  enum ENUM_TIC_MODE : int {
    TIC_BASELINE_CORRECTED = 0,  // what lies above the running median
    TIC_PEAKS = 1,               // the heights of the peaks that rise out of the noise
    TIC_SUM = 2,                 // all intensities as they are
  };

  virtual ~CCalibrationTools() = default;

  // The mass that `to` gives for what `from` saw at this mass. Calibrators in an error state are
  // refused with their code.
  ERRORCODES RecalibrateMass(double& mass, const CCalibrator& from, const CCalibrator& to) const;
  ERRORCODES RecalibrateMass(std::vector<double>& masses, const CCalibrator& from,
                             const CCalibrator& to) const;

  // The mass, width and area of a peak, or of all peaks of a list; what is not known stays unknown.
  // A list of columns without masses gives CALIBRATOR_EMPTYTAG, other results stay as they are. A
  // peak that cannot be converted ends the work with its code.
  ERRORCODES Recalibrate(tagPeakFinderResult& peak, const CCalibrator& from,
                         const CCalibrator& to) const;
  ERRORCODES Recalibrate(CResult& result, const CCalibrator& from, const CCalibrator& to) const;
  // The same for all masses, widths and pattern areas of an isotope pattern; the area of the plain
  // peak stays. Its source is qtx/kirn/Calibrator_KirnRecords.cpp.
  ERRORCODES Recalibrate(tagKirnFinderResult& peak, const CCalibrator& from,
                         const CCalibrator& to) const;

  // The total ion current of a spectrum; other modes give 0. The calibrator tells the mass of every
  // data point. Where it cannot, the given masses or the indices serve. The error is 1 (QTX_OK) or
  // that of the baseline or the peak finder.
  double CalcTIC(ENUM_TIC_MODE mode, const CCalibrator& calibrator,
                 const std::vector<double>* masses, const std::vector<double>* intensities,
                 int& error) const;

  // The number of data points, at least 2, that a peak of the given width in mass units spans on
  // average between two indices. There is one segment, from the first to the last index.
  ERRORCODES CalcPointWidth(const CCalibrator& calibrator, unsigned int first, unsigned int last,
                            double peakWidth, std::vector<unsigned int>& segments,
                            std::vector<unsigned int>& pointWidths) const;
  // The same for peaks of one resolution (mass / width), whose number of points changes along the
  // spectrum: the peaks of segment i, from index segments[i] to segments[i + 1], span
  // pointWidths[i] points.
  ERRORCODES CalcPointWidth(const CCalibrator& calibrator, unsigned int first, unsigned int last,
                            double resolution, unsigned int minPoints,
                            std::vector<unsigned int>& segments,
                            std::vector<unsigned int>& pointWidths) const;
};

}  // namespace ZELM::QTX
