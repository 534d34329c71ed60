#pragma once

#include <span>

namespace ZELM::QTX::internal {

// The noise of a spectrum of counted ions that is 0 at most of its points, in any unit: twice the
// reading of a single ion, which the lowest of the other points have. Estimators that look for a
// scatter around the baseline see none there. Other spectra give 0.
double IonCountNoise(std::span<const double> intensities);

}  // namespace ZELM::QTX::internal
