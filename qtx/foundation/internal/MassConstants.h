#pragma once

namespace ZELM::QTX::internal {

inline constexpr double kProtonMass = 1.0072764521889999;  // in Da
inline constexpr double kElectronMass = 0.000548579911;    // in Da

// The mean distance of neighbouring isotope peaks of a singly charged peptide.
inline constexpr double kPeptideIsotopeDistance = 1.00235;

}  // namespace ZELM::QTX::internal
