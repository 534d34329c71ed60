#pragma once

#include <optional>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// How to take the centroid of a peak: the arguments of CCentroid::StdCentroid(), which explains
// them.
struct CentroidRules {
  double percent;
  double baseline = 0.0;
  bool partialEnds = true;
  bool givenMaximum = false;
  double valley = 0.0;
  const std::vector<int>* peaks = nullptr;
  bool riseCheck = false;
  bool cutWidth = false;
};

// As fractional indices: the centre of mass of what lies above the cut level, and where the peak
// crosses this level and half its height.
struct PeakCentroid {
  double position = 0.0;
  double height = 0.0;
  double leftCut = 0.0;
  double rightCut = 0.0;
  double leftHalf = 0.0;
  double rightHalf = 0.0;
};

// The centroid of the peak at or near `top`; nothing when there is no complete peak in lo..hi.
std::optional<PeakCentroid> FindCentroid(std::span<const double> y, int lo, int hi, int top,
                                         const CentroidRules& rules);

}  // namespace ZELM::QTX::internal
