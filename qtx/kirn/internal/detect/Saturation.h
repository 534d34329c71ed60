#pragma once

#include <span>
#include <vector>

// Peaks that a detector has cut off at its limit. Their isotopes are too high beside them, and what
// a pattern then leaves unexplained would pass for further patterns.

namespace ZELM::QTX::internal {

// Consecutive points of the same intensity, the last one included.
struct Plateau {
  int first, last;
};

// Those of three points or more that have the highest intensity of all.
std::vector<Plateau> FindSaturatedPeaks(std::span<const double> intensities);

// Replaces the plateau by the top of the Gaussian that joins both flanks. The baseline has to be
// off. Without a falling flank on either side nothing changes.
void CompletePeak(const Plateau& plateau, std::span<double> intensities);

}  // namespace ZELM::QTX::internal
