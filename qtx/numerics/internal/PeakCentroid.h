#pragma once

namespace ZELM::QTX::internal {

// What CCentroid::StdCentroid() finds, as fractional indices: the centre of mass of what lies above
// the cut level, and where the peak crosses this level and half its height.
struct PeakCentroid {
  double position = 0.0;
  double height = 0.0;
  double leftCut = 0.0;
  double rightCut = 0.0;
  double leftHalf = 0.0;
  double rightHalf = 0.0;
};

}  // namespace ZELM::QTX::internal
