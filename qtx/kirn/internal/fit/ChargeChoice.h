#pragma once

#include <span>

// Chooses among the fits of one candidate with different charges, of which there is one at least.

namespace ZELM::QTX::internal {

struct ChargeEvidence {
  double chi2 = 0.0;
  double localScore = 0.0;  // see tagKirnPattern
  double globalScore = 0.0;
  double mzShift = 0.0;  // of the first peak against the others
  double mass = 0.0;     // m/z times charge
};

struct ChargeChoice {
  int index = 0;
  bool isTrusted = true;
};

// Ion traps: grades shift, chi-square and both scores, and takes the best blend. It is trusted when
// no other comes near.
ChargeChoice SelectPatternFuzzy(std::span<const ChargeEvidence> charges);

// Ion traps: among the fits with a plausible shift, that of the least chi-square, unless one nearly
// as good has much better scores. It is trusted when it has no rival.
ChargeChoice SelectPatternByShift(std::span<const ChargeEvidence> charges);

// The same among all fits, and always trusted. For large molecules the local score tells little.
ChargeChoice SelectPatternByMass(std::span<const ChargeEvidence> charges);

}  // namespace ZELM::QTX::internal
