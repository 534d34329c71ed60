#pragma once

#include <random>
#include <vector>

#include "qtx/testing/Axis.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/Gaussian.h"
#include "qtx/testing/Runs.h"

namespace ZELM::QTX::internal {

// Profile spectra of samples for tests of the classification: peaks on a noisy level, from mass
// 1000 on. They differ by chance in their strength, in the heights of their peaks and in their
// calibration.
struct SampleSpectra {
  static constexpr double kFirstMass = 1000.0;
  static constexpr double kStep = 0.5;
  static constexpr double kSigma = 1.5;

  // The peaks lie evenly over the spectrum, a half distance from its ends.
  double MassOfPeak(std::size_t peak, std::size_t peaks) const {
    return kFirstMass + kStep * points * (peak + 0.5) / peaks;
  }

  HostRun Measure(const std::vector<double>& heights, int count) {
    std::normal_distribution<double> normal;
    HostRun run(ISpectraSeqAccess::PROFILE_SPECTRUM);
    for (int s = 0; s < count; ++s) {
      std::vector<double> y(points);
      for (double& intensity : y) intensity = 50.0 + noise * normal(random);
      const double shift = drift * normal(random);
      for (std::size_t p = 0; p < heights.size(); ++p) {
        const double height = heights[p] * (1.0 + scatter * normal(random));
        Gaussian{MassOfPeak(p, heights.size()) + shift, kSigma, height}.AddTo(y, kFirstMass, kStep);
      }
      const double strength = 2.0 + s % 3;
      for (double& intensity : y) intensity *= strength;
      run.spectra.push_back(
          {1.0 * s, Axis(kFirstMass, kStep, points), y, Linear(kFirstMass, kStep)});
    }
    return run;
  }

  int points = 1200;
  double noise = 3.0;
  double scatter = 0.05;  // relative
  double drift = 0.0;     // in Da
  std::mt19937 random{};
};

}  // namespace ZELM::QTX::internal
