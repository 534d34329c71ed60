#pragma once

#include <vector>

#include "qtx/calibration/CalibrationTools.h"

namespace ZELM::QTX::internal {

// The number of data points that are summed on either side of a place: widths[i] between the data
// points bounds[i] and bounds[i + 1]. CCalibrationTools::CalcPointWidth() delivers them.
struct SummationWidths {
  // As many in a whole spectrum of so many points as a width in mass units takes.
  static SummationWidths Of(double massWidth, const CCalibrator& calibrator, std::size_t points) {
    SummationWidths summation;
    CCalibrationTools().CalcPointWidth(calibrator, 0, static_cast<unsigned int>(points - 1),
                                       massWidth, summation.bounds, summation.widths);
    return summation;
  }

  std::vector<unsigned int> bounds;
  std::vector<unsigned int> widths;
};

}  // namespace ZELM::QTX::internal
