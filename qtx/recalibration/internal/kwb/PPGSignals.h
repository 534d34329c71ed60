#pragma once

#include <vector>

#include "qtx/recalibration/internal/kwb/KWBSettings.h"

namespace ZELM::QTX::internal {

// The members of the PPG series in the mass range of the settings. Beyond the usual range, none is
// needed above the heaviest peak.
std::vector<double> PPGReferenceMasses(const KWBSettings& settings, double heaviestPeak);

// Keeps one peak for each member of the PPG series that has one: the most intense near it or, where
// that does not continue the mass error of its neighbours, a weaker one that does.
void ReduceToPPGSignals(const KWBSettings& settings, std::vector<double>& masses,
                        std::vector<double>& intensities);

}  // namespace ZELM::QTX::internal
