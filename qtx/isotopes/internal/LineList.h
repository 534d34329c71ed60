#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "qtx/chemistry/internal/IonMass.h"

namespace ZELM::QTX::internal {

// A pattern as sticks: a mass and an intensity for each line.
struct LineList {
  std::vector<double> masses;
  std::vector<double> intensities;

  std::size_t size() const { return masses.size(); }
  bool empty() const { return masses.empty(); }

  void Add(double mass, double intensity) {
    masses.push_back(mass);
    intensities.push_back(intensity);
  }

  // The first of the strongest lines; 0 without lines.
  std::size_t IndexOfLargest() const {
    return std::ranges::max_element(intensities) - intensities.begin();
  }
  double Largest() const { return empty() ? 0.0 : intensities[IndexOfLargest()]; }

  // Gives the strongest line the intensity 1.
  void ScaleToStrongest() {
    const double largest = Largest();
    if (largest <= 0.0) return;
    for (double& intensity : intensities) intensity /= largest;
  }

  // Turns the masses of a composition into the m/z of its ion.
  void ApplyCharge(int charge) {
    for (double& mass : masses) mass = MassOverCharge(mass, charge);
  }
};

}  // namespace ZELM::QTX::internal
