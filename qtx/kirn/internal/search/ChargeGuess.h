#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnPeakList.h"

// A molecule that takes several charges shows at several of them. A charge is the likelier for a
// peak, the longer the rows of peaks are that it predicts at the next higher and lower charges.

namespace ZELM::QTX::internal {

struct ChargeQuestion {
  double mz;  // the nearest peak is meant; the list has one
  int chargeLimit;
  double carrierMass;
  double highestMass;  // of the spectrum
};

struct ChargeGuess {
  std::vector<double> scores;  // from charge 1 on
  int charge = 1;              // the best; of equals the higher
  double lead = 0.0;           // its score, less half that of the best lower charge
  // The highest charge at which the singly charged molecule would still be in the spectrum.
  int highestWithSinglyCharged = 1;
};

// A peak at a higher charge counts when it is smaller than the candidate, one at a lower charge
// when it has three tenths of its height.
ChargeGuess GlobalChargeGuessTOF(const KirnPeakList& peaks, const ChargeQuestion& question);

// Every peak counts, and much more with isotope peaks at the distance of its charge.
ChargeGuess GlobalChargeGuess(const KirnPeakList& peaks, const ChargeQuestion& question);

}  // namespace ZELM::QTX::internal
