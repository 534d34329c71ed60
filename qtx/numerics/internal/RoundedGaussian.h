#pragma once

namespace ZELM::QTX::internal {

// The measures of a Gaussian with the digits that stored peak lists were computed with. Where no
// such list has to be matched, take the exact factors of GaussianWidth.h.

// From the full width at half maximum to the standard deviation, and back. A width that goes both
// ways comes back larger by two parts in ten million.
inline constexpr double kRoundedSigmaOfWidth = 0.424661;
inline constexpr double kRoundedWidthOfSigma = 2.35482;

// The area when height and standard deviation are 1: sqrt(2 pi).
inline constexpr double kAreaOfUnitGaussian = 2.506628274631001;

}  // namespace ZELM::QTX::internal
