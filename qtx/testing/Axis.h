#pragma once

#include <vector>

namespace ZELM::QTX::internal {

// The n positions start, start + step, ...
inline std::vector<double> Axis(double start, double step, int n) {
  std::vector<double> x(n);
  for (int i = 0; i < n; ++i) x[i] = start + step * i;
  return x;
}

}  // namespace ZELM::QTX::internal
