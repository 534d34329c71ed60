#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// The number of data points that are summed on either side of a place: widths[i] between the data
// points bounds[i] and bounds[i + 1]. CCalibrationTools::CalcPointWidth() delivers them.
struct SummationWidths {
  std::vector<unsigned int> bounds;
  std::vector<unsigned int> widths;
};

}  // namespace ZELM::QTX::internal
