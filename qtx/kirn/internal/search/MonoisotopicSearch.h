#pragma once

#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/search/KirnFFTMethods.h"
#include "qtx/kirn/internal/search/TheoreticalPatterns.h"

// The searches walk down from the candidate to the first peak of its isotope series. They move
// clickIndex, peakIndexFirstOfSeries and the patterns of the data there, and note ACSNRatio. False
// when they fail.

namespace ZELM::QTX::internal {

// For spectra of mostly single charges. It starts with the pattern of charge 1 alone, and takes a
// higher charge only when another charge state and the spacing of the peaks agree on it.
bool FindMonoisotopicPeak(CKirnInputData& data, const KirnSettings& settings,
                          TheoreticalPatterns& theory, CKirnFFTMethods& deconvolution);

// For spectra of any charges. It keeps the patterns of all, and scores them for the choice that
// follows the fits.
bool FindMonoisotopicPeakHalvorn(CKirnInputData& data, const KirnSettings& settings);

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
