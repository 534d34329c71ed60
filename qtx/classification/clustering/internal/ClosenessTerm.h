#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ZELM::QTX::internal {

// How close things lie, from 0.5 for far apart to 1 for touching: atan(unit / distance) / π + ½
// with the geometric mean of their squared distances. A product instead of the mean would come so
// near to 0.5 or 1 that nothing else could count.
class ClosenessTerm {
 public:
  explicit ClosenessTerm(double unit = 1.0) : m_unit(unit) {}

  void Add(double squaredDistance) {
    ++m_count;
    if (squaredDistance == 0.0) {
      m_touches = true;
    } else {
      m_logarithms += std::log(m_unit / squaredDistance);
    }
  }

  double Value() const {
    return m_touches
               ? 1.0
               : std::atan(std::exp(m_logarithms / std::max(m_count, 1.0))) / std::numbers::pi +
                     0.5;
  }

 private:
  double m_unit;
  double m_logarithms = 0.0, m_count = 0.0;
  bool m_touches = false;
};

}  // namespace ZELM::QTX::internal
