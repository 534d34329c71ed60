#pragma once

#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/detect/RecordsByMass.h"

// What a pattern has to satisfy. The highest intensity is that of all patterns accepted so far.

namespace ZELM::QTX::internal {

// Whether a pattern that was just fitted may join the accepted ones. Four fifths of the
// signal-to-noise threshold are enough here, as the refit may yet raise it. Notes in the record
// whether it has a stronger labelled partner.
bool CheckPeak(tagKirnFinderResult& record, const RecordsByMass& accepted,
               const KirnSettings& settings, double highestIntensity);

// These two take records in the order of their masses.

// Removes those that miss a threshold and, on request, those beside a far better one. A labelled
// partner may well be that much weaker.
enum class Neighbours { kIgnored, kDominate };
void ApplyFinalFilter(KirnRecords& records, const KirnSettings& settings, double highestIntensity,
                      Neighbours neighbours);

// Ion traps: removes what is merely a second, much worse reading of another pattern's peaks.
void RemoveCrazyPatterns(KirnRecords& records);

}  // namespace ZELM::QTX::internal
