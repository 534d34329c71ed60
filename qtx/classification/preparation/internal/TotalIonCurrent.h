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

// Whether a spectrum can be divided by it.
inline bool IsUsableTIC(double tic) { return std::isfinite(tic) && std::abs(tic) > 1e-50; }

// Lets the intensities add up to a million; false, without a change, when they cannot. Those of a
// blank can fall below 0 in sum: they keep their signs, and add up to minus a million.
inline bool NormalizeToTIC(std::vector<double>& intensities) {
  const double tic = CalculateTIC(intensities);
  if (!IsUsableTIC(tic)) return false;
  const double scale = 1.0 / std::abs(tic);
  for (double& intensity : intensities) intensity *= scale;
  return true;
}

}  // namespace ZELM::QTX::internal
