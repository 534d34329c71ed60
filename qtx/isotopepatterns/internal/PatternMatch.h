#pragma once

#include <span>

#include "qtx/isotopepatterns/IsotopePatternAttributes.h"

namespace ZELM::QTX::internal {

// The peaks that a pattern is matched against, by ascending m/z. Areas and widths may be null.
struct ScoredPeaks {
  std::span<const double> mz;
  const double* intensity;
  const double* initialIntensity;
  const double* area = nullptr;
  const double* width = nullptr;
  double mzLow, mzHigh;     // of the positions that tell the ratio of the intensities
  unsigned int first, end;  // where searches start, and where interference no longer counts
  double tolerance;         // in m/z
  double noise;
  bool movesByIsotopes = false;  // otherwise onto any peak
  bool keepsAnchor = false;      // moves only as far as an isotope still lies there
};

// How well a pattern fits, and where. CPatternScoring explains the numbers; all are 0, and no peaks
// are matched, where nothing fits.
struct PatternMatch {
  double fom = 0.0, fomVar = 0.0;
  double scale = 0.0, ratio = 0.0, scaleLS = 0.0;
  double shift = 0.0, mzCorrection = 0.0, mzStdDev = 0.0;
  double meanWidth = 0.0, fractionSmallerPeaks = 0.0;
  CIsotopePatternAttributes matched;
};

// Finds the best placement of a pattern that stands on the anchor peak, within so many isotopes
// from there. This is CPatternScoring::FOMMatch.
PatternMatch MatchPattern(const ScoredPeaks& peaks, std::span<const double> patternMZ,
                          std::span<const double> patternIntensity, unsigned int anchor,
                          double spacingsBelow, double spacingsAbove);

}  // namespace ZELM::QTX::internal
