#pragma once

#include "qtx/kirn/internal/KirnInputData.h"

// Moves the working pattern over the measured peaks, and asks whether the data carry it there.

namespace ZELM::QTX::internal {

// Puts its first peak at a mass, or on a measured peak that is then noted as the monoisotopic one.
void ShiftTheoryToMass(CKirnInputData& data, double mass);
void AlignTheoryToMonoPeak(CKirnInputData& data, int peak);

// Whether every peak stands out of the noise as far as its share of the pattern demands, and other
// patterns have left enough of the highest peak and its neighbour. The second test holds the
// pattern against the signal-to-noise threshold of the run.
bool IsPatternSignificantTOF(const CKirnInputData& data);
bool IsPatternSignificantHalvorn(const CKirnInputData& data);

// The shift in m/z, by whole isotopes and at most one upward, at which the pattern overlaps most
// with the working peaks around `start`. Nothing changes when it cannot be told.
void CrossCorrelationShift(const CKirnInputData& data, int start, double tolerance, double& shift);

}  // namespace ZELM::QTX::internal
