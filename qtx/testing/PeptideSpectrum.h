#pragma once

#include <random>
#include <vector>

#include "qtx/testing/Axis.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX::internal {

// A profile spectrum of average peptides over an even mass axis, with a flat baseline and normal
// noise of the standard deviation kNoise.
struct PeptideSpectrum {
  static constexpr double kNoise = 10.0;

  struct Ion {
    double mz;  // monoisotopic
    int charge;
    double height;
  };

  PeptideSpectrum(double firstMass, double lastMass, double step, double baseline = 100.0,
                  unsigned int seed = 1)
      : calibrator(Linear(firstMass, step)),
        x(Axis(firstMass, step, static_cast<int>((lastMass - firstMass) / step))),
        y(x.size()) {
    std::mt19937 random(seed);
    std::normal_distribution<double> noise(baseline, kNoise);
    for (double& value : y) value = noise(random);
  }

  // The width is the full one at half maximum, in m/z.
  void Add(const Ion& ion, double width) {
    AddProfile(PeptidePattern((ion.mz - kSimulatedProtonMass) * ion.charge, ion.charge), ion.height,
               ion.mz / width, x, y);
    ions.push_back(ion);
  }

  CCalibrator calibrator;
  std::vector<double> x, y;
  std::vector<Ion> ions;
};

}  // namespace ZELM::QTX::internal
