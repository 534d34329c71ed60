#pragma once

#include <cmath>
#include <numeric>
#include <vector>

namespace ZELM::QTX::internal {

// The total ion current in millions. The area preparation divides by it, so that spectra of
// different strength become comparable.
inline double CalculateTIC(const std::vector<double>& intensities) {
  return std::accumulate(intensities.begin(), intensities.end(), 0.0) / 1e6;
}

// Whether a spectrum can be divided by it. One that is not positive has no signal to compare.
inline bool IsUsableTIC(double tic) { return std::isfinite(tic) && tic > 1e-50; }

// Lets the intensities add up to a million; false, without a change, when they cannot.
inline bool NormalizeToTIC(std::vector<double>& intensities) {
  const double tic = CalculateTIC(intensities);
  if (!IsUsableTIC(tic)) return false;
  const double scale = 1.0 / tic;
  for (double& intensity : intensities) intensity *= scale;
  return true;
}

}  // namespace ZELM::QTX::internal
