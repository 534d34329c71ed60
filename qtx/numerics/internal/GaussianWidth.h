#pragma once

namespace ZELM::QTX::internal {

// From the full width at half maximum of a Gaussian to its standard deviation, and back: the factor
// is 2 sqrt(2 ln 2).
inline constexpr double kSigmaOfWidth = 0.4246609001440095;
inline constexpr double kWidthOfSigma = 2.3548200450309493;

}  // namespace ZELM::QTX::internal
