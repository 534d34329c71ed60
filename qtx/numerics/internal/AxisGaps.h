#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// Exports of profile spectra often leave out points that are zero. What is left are islands of
// points a spacing apart, down to single ones, with gaps between them.
struct AxisGap {
  std::size_t next;  // the point behind it
  double spacing;    // of the points around it
};
constexpr double kLeastGap = 2.5;  // spacings; rounded masses at most double an interval

// The gaps of an ascending axis in any unit: masses, flight times or point numbers.
std::vector<AxisGap> FindGaps(std::span<const double> axis);

}  // namespace ZELM::QTX::internal
