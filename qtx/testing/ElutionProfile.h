#pragma once

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace ZELM::QTX::internal {

// A chromatographic peak: a Gaussian, smeared toward later times by an exponential decay.
struct ElutionProfile {
  double centre, sigma, area;
  double tail = 0.0;  // the time constant of the decay

  static ElutionProfile OfHeight(double centre, double sigma, double height) {
    return {centre, sigma, height * sigma * std::sqrt(2.0 * std::numbers::pi)};
  }

  double At(double time) const {
    const double z = (time - centre) / sigma;
    if (tail == 0.0) {
      return area * std::exp(-0.5 * z * z) / (sigma * std::sqrt(2.0 * std::numbers::pi));
    }
    if (z < -10.0) return 0.0;
    const double ratio = sigma / tail;
    return area / (2.0 * tail) * std::exp(ratio * (0.5 * ratio - z)) *
           std::erfc((ratio - z) / std::numbers::sqrt2);
  }
};

// A trace with a point at every whole time from 0 on.
struct SimulatedTrace {
  std::vector<double> times, intensities;

  // The background is level + slope * t + curvature * t * t.
  struct Background {
    double level = 0.0, slope = 0.0, curvature = 0.0;
  };

  SimulatedTrace(int points, const std::vector<ElutionProfile>& peaks, Background background,
                 double noise, unsigned int seed = 1) {
    std::mt19937 random(seed);
    std::normal_distribution<double> normal;
    for (double t = 0.0; t < points; ++t) {
      double y = background.level + t * (background.slope + t * background.curvature);
      for (const ElutionProfile& peak : peaks) y += peak.At(t);
      times.push_back(t);
      intensities.push_back(y + noise * normal(random));
    }
  }
};

}  // namespace ZELM::QTX::internal
