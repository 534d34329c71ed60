#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace ZELM::QTX::internal {

// The first of the highest scores, one for each class, and by how much it exceeds all others.
struct Winner {
  // There is at least one score. A lone one leads by infinity.
  explicit Winner(std::span<const double> scores)
      : index(std::ranges::max_element(scores) - scores.begin()) {
    for (std::size_t c = 0; c < scores.size(); ++c) {
      if (c != index) lead = std::min(lead, scores[index] - scores[c]);
    }
  }

  unsigned int index;
  double lead = std::numeric_limits<double>::infinity();
};

// How close a value lies to a class average, for the QuickClassifier. Two exact hits add up to
// infinity, so that a value equal to two averages gives its vote to nobody.
inline double Closeness(double average, double value) {
  constexpr double kOfExactHit = 0x1p1023;
  return average == value ? kOfExactHit : 1.0 / std::abs(average - value);
}

}  // namespace ZELM::QTX::internal
