#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/kirn/internal/KirnSettings.h"

namespace ZELM::QTX::internal {

struct Candidates {
  std::vector<tagKirnPeak> peaks;  // all inside the data
  double minimumIntensity = 0.0;   // that of the settings, or more by the relative threshold
};

// The measured peaks, as a summation finder with a low threshold sees them. It is set up by the
// kind of spectrum; where it fails there are no peaks.
Candidates BuildPeakList(const CKirnInputData& data, const KirnSettings& settings,
                         const CKirnParameter& parameter);

}  // namespace ZELM::QTX::internal
