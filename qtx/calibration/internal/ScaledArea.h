#pragma once

#include <cmath>

namespace ZELM::QTX::internal {

// The mass span of a peak before and after a recalibration.
struct MassSpan {
  double before;
  double after;
};

// An area grows with the mass span of its peak. A peak without width keeps its area.
inline double ScaledArea(double area, double startDIndex, double endDIndex, MassSpan span) {
  const bool hasWidth = std::abs(span.before) > 1e-12 && startDIndex != endDIndex;
  return hasWidth ? area * span.after / span.before : area;
}

}  // namespace ZELM::QTX::internal
