#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// The values of the maxima in a stretch of spectrum, in ascending order. Most of them are noise and
// rise slowly from rank to rank; the few signals above them rise steeply.
struct SortedValues {
  // Values below the step in which the instrument counts are raised to it. With logarithmic scaling
  // all become logarithms. The slope comes from sums over `width` ranks on either side, and over
  // ten at least.
  SortedValues(std::span<const double> unsorted, double intensityStep, bool logScaling,
               std::size_t width);

  std::size_t size() const { return values.size(); }
  // The rank with the steepest slope from `first` on, the last one of equals.
  std::size_t SteepestRank(std::size_t first) const;

  std::vector<double> values;
  std::vector<double> slope;  // the rise per rank
};

}  // namespace ZELM::QTX::internal
