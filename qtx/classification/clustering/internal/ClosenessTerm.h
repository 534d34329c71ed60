#pragma once

#include <cmath>
#include <numbers>

namespace ZELM::QTX::internal {

// How close things lie, from 0.5 for far apart to 1 for touching: atan(Π 1/distance) / π + ½. The
// product is kept as a logarithm, since hundreds of factors leave the range of doubles.
class ClosenessTerm {
 public:
  void Add(double squaredDistance) {
    if (squaredDistance == 0.0) {
      m_touches = true;
    } else {
      m_logarithm -= std::log(squaredDistance);
    }
  }

  double Value() const {
    return m_touches ? 1.0 : std::atan(std::exp(m_logarithm)) / std::numbers::pi + 0.5;
  }

 private:
  double m_logarithm = 0.0;
  bool m_touches = false;
};

}  // namespace ZELM::QTX::internal
