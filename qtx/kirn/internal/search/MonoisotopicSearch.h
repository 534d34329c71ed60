#pragma once

#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/search/KirnFFTMethods.h"
#include "qtx/kirn/internal/search/TheoreticalPatterns.h"

// The searches take a series that starts at the candidate, with the patterns of all charges in
// question, and return it from its true first peak on. It is without patterns when they fail.

namespace ZELM::QTX::internal {

// In fragment spectra the distance of a peak to its neighbours, as far as that can be one of
// isotopes. Other spectra have the usual one.
std::optional<double> IsotopeDistanceAt(const KirnPeakList& peaks, int i,
                                        const KirnSettings& settings);

// For spectra of mostly single charges. It starts with the pattern of charge 1 alone, and takes a
// higher charge only when another charge state and the spacing of the peaks agree on it.
IsotopeSeries FindMonoisotopicPeak(const CKirnInputData& data, const KirnSettings& settings,
                                   TheoreticalPatterns& theory, CKirnFFTMethods& deconvolution,
                                   IsotopeSeries series);

// For spectra of any charges. It keeps the patterns of all, and scores them for the choice that
// follows the fits.
IsotopeSeries FindMonoisotopicPeakHalvorn(const CKirnInputData& data, const KirnSettings& settings,
                                          IsotopeSeries series);

// What decides between charge 1 and the charge that the spacing of a series suggests.
struct SpacingEvidence {
  // How far the peak one m/z up is from the height that charge 1 expects, and the next peak from
  // that of the higher charge: as absolute logarithms of the ratios.
  double misfitOfChargeOne = 0.0;
  double misfitOfCharge = 0.0;
  bool hasBothPeaks = true;
  double relativeSpacingError = 0.0;
  // The shares of the first and the next peak that no other pattern explains.
  double leftOfFirst = 1.0;
  double leftOfNext = 1.0;

  bool ConfirmsCharge() const;
};

}  // namespace ZELM::QTX::internal
