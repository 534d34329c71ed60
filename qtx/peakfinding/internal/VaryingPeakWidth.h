#pragma once

#include <cmath>

namespace ZELM::QTX::internal {

// Peak widths at both ends of a spectrum, and the number of segments in between.
class VaryingPeakWidth {
 public:
  // False for equal widths or a single segment: then the width does not vary.
  bool Set(double start, double end, int steps) {
    if (!(start != end && steps > 1)) return false;
    m_start = std::abs(start);
    m_end = std::abs(end);
    m_steps = steps;
    return true;
  }
  bool Get(double& start, double& end, int& steps) const {
    if (!Has()) return false;
    start = m_start;
    end = m_end;
    steps = m_steps;
    return true;
  }
  bool Has() const { return m_steps > 0; }

 private:
  double m_start = 0.0, m_end = 0.0;
  int m_steps = 0;
};

}  // namespace ZELM::QTX::internal
