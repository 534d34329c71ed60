#pragma once

#include <cmath>
#include <random>
#include <vector>

namespace ZELM::QTX::internal {

// A spectrum from mass 100 to 1100 for tests: narrow peaks and normal noise over a baseline that
// falls with the mass.
struct SpectrumWithBaseLine {
  std::vector<double> x, y, baseLine;

  SpectrumWithBaseLine(std::size_t size, double sigma, double peakHeight)
      : x(size), y(size), baseLine(size) {
    std::mt19937 random;
    std::normal_distribution<double> noise(0.0, sigma);
    for (std::size_t i = 0; i < size; ++i) {
      const double place = static_cast<double>(i) / static_cast<double>(size - 1);
      x[i] = 100.0 + 1000.0 * place;
      baseLine[i] = 200.0 + 800.0 * std::exp(-3.0 * place);
      const double distance = static_cast<double>(i % 200) - 100.0;
      y[i] = baseLine[i] + noise(random) + peakHeight * std::exp(-0.5 * distance * distance / 9.0);
    }
  }
};

}  // namespace ZELM::QTX::internal
