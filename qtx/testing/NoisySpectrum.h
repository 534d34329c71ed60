#pragma once

#include <cmath>
#include <random>
#include <vector>

namespace ZELM::QTX::internal {

// A spectrum from mass 100 to 3000 for tests: noise around sigma, as the magnitudes of complex
// Gaussian noise have it, and a peak every 50 points.
struct NoisySpectrum {
  std::vector<double> x, y;

  NoisySpectrum(std::size_t size, double sigma, double peakHeight) : x(size), y(size) {
    std::mt19937 random;
    std::normal_distribution<double> noise;
    for (std::size_t i = 0; i < size; ++i) {
      x[i] = 100.0 + 2900.0 * static_cast<double>(i) / static_cast<double>(size - 1);
      y[i] = sigma * std::hypot(noise(random), noise(random));
      const double distance = static_cast<double>(i % 50) - 25.0;
      const double height = peakHeight * static_cast<double>(1 + i / 50 % 7);
      y[i] += height * std::exp(-0.5 * distance * distance / 9.0);
    }
  }
};

}  // namespace ZELM::QTX::internal
