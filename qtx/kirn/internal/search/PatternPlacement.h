#pragma once

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/kirn/internal/KirnSettings.h"

// Moves a pattern over the measured peaks, and asks whether the data carry it there.

namespace ZELM::QTX::internal {

// Puts its first peak at a mass, or on a measured peak that is then noted as the monoisotopic one.
void ShiftTheoryToMass(tagKirnPattern& pattern, double mass);
void AlignTheoryToMonoPeak(tagKirnPattern& pattern, const KirnPeakList& peaks, int peak);

// Whether every peak stands out of the noise as far as its share of the pattern demands, and other
// patterns have left enough of the highest peak and its neighbour. The second test holds the
// pattern against the signal-to-noise threshold of the run.
bool IsPatternSignificantTOF(const CKirnInputData& data, const KirnSettings& settings,
                             const tagKirnPattern& pattern);
bool IsPatternSignificantHalvorn(const CKirnInputData& data, const KirnSettings& settings,
                                 const tagKirnPattern& pattern);

// The shift in m/z, by whole isotopes and at most one upward, at which the pattern overlaps most
// with the peaks around `start`; 0 when it cannot be told.
double CrossCorrelationShift(const tagKirnPattern& pattern, const KirnPeakList& peaks, int start,
                             double tolerance);

}  // namespace ZELM::QTX::internal
