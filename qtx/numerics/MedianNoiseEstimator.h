#pragma once

#include <vector>

namespace ZELM::QTX {

// Level and noise of a run of intensities that may hold peaks. The median and the mean absolute
// deviation from it decide which values count as noise, and are taken again of those, several
// times over.
class CMedianNoiseEstimator {
 public:
  // The median of the first n values that count as noise, and their standard deviation, estimated
  // from the mean absolute deviation as for normal noise. Values that are not finite are left
  // out. Always returns 1.
  int MedianNoiseEst(const std::vector<double>& values, int n, double& median, double& noise) const;

  // Copies those of the first n values that lie in [lo, hi] to the front of the buffer, which grows
  // to n values where it is shorter. Always returns 1.
  int SelectWithinBounds(const std::vector<double>& values, int n, std::vector<double>& buffer,
                         unsigned int& count, double lo, double hi) const;
};

}  // namespace ZELM::QTX
