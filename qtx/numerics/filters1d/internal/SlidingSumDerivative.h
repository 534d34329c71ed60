#pragma once

#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// The slope per point of a signal, from the difference of the sums over `width` points on either
// side of each point. It takes signals of any length, with sums that are short enough for them. The
// memory is kept: one object serves many signals.
class SlidingSumDerivative {
 public:
  // Replaces the signal by its derivative.
  void Apply(std::vector<double>& signal, unsigned int width);
  // With a width for each segment of the signal. The starts begin at 0 and never decrease.
  void Apply(std::vector<double>& signal, std::span<const unsigned int> starts,
             std::span<const unsigned int> widths);

 private:
  std::vector<double> m_derivative;
};

}  // namespace ZELM::QTX::internal
