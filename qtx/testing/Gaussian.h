#pragma once

#include <cmath>
#include <cstddef>
#include <numbers>
#include <vector>

#include "qtx/numerics/internal/GaussianWidth.h"

namespace ZELM::QTX::internal {

// A peak for tests, over the mass or the data points.
struct Gaussian {
  double centre, sigma, height;

  double At(double x) const {
    const double distance = (x - centre) / sigma;
    return height * std::exp(-0.5 * distance * distance);
  }
  double Width() const { return kWidthOfSigma * sigma; }  // full, at half maximum
  double Area() const { return height * sigma * std::sqrt(2.0 * std::numbers::pi); }

  // Adds the peak to a signal whose points lie at first, first + step and so on.
  void AddTo(std::vector<double>& signal, double first = 0.0, double step = 1.0) const {
    for (std::size_t i = 0; i < signal.size(); ++i) {
      signal[i] += At(first + step * static_cast<double>(i));
    }
  }
};

}  // namespace ZELM::QTX::internal
