#pragma once

#include <span>

#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/detect/RecordsByMass.h"

// The goodness of a pattern grows with its area, and with how closely the sum of all patterns
// (`simulated`) follows the measured intensities under it. One that cannot be computed is 0.

namespace ZELM::QTX::internal {

// A pattern whose isotopes are not all there loses the trust in its charge. Also marks the peaks of
// fragments and removes them on request. Then it lowers the goodness, to a tenth at most, of
// patterns whose shape is unlike that of the others or less well determined.
void CalcGoodness(KirnRecords& records, std::span<const double> measured,
                  std::span<const double> simulated, const KirnSettings& settings);

// Ion traps, whose peaks have a known width: others lose goodness. A poor pattern loses the trust
// in its charge.
void CalcGoodnessHalvorn(KirnRecords& records, std::span<const double> measured,
                         std::span<const double> simulated);

}  // namespace ZELM::QTX::internal
