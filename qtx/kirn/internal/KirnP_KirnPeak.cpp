/*
 * Turns one candidate peak into the isotope patterns that may explain it. Theoretical patterns are
 * laid out for the charges in question, a search then settles the monoisotopic position, and
 * patterns outside the mass range or at a position already analysed are dropped. The series of the
 * finder carries the state: it must arrive with its first peak set and no patterns, and the fit
 * reads what is left in it.
 */
#include "qtx/kirn/internal/KirnP_KirnPeak.h"

#include <algorithm>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/kirn/internal/search/MonoisotopicSearch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Whether the pattern and its surroundings reach into the mass range.
bool IsInRange(const tagKirnPattern& pattern, const CKirnInputData& data,
               const KirnSettings& settings) {
  const CCalibrator& calibrator = *data.m_pCalibrator;
  const tagKirnPeak& first = data.workingPeaks[pattern.peakIndexMonoIsotopicPeak];
  // With a first peak at m/z 1000 and a width of 0.1 the margin is 0.3, and the lower edge lies at
  // 998.7.
  const double margin = 3.0 * first.width;
  return calibrator.MassToIndex(std::max(settings.startMass, first.mass - 1.0 - margin)) !=
         calibrator.MassToIndex(std::min(settings.endMass, pattern.massesTheory.back() + margin));
}

// The highest charge whose isotopes have a data point between them.
int HighestVisibleCharge(const CCalibrator& calibrator, double mass) {
  // Isotopes of charge z lie about 1/z apart and need two data points for each step. With 8 points
  // per m/z the answer is 4; it is never below 1.
  double pointsPerMass = 0.0;
  calibrator.MassWidthToIndex(mass, 1.0, pointsPerMass);
  return std::max(SaturatingCast<int>(0.5 * pointsPerMass), 1);
}

}  // namespace

int CKirnP_KirnPeak::Do_KirnPeak(CKirnFinderImp* finder) {
  const CKirnInputData& data = *finder->InputData;
  const CCalibrator& calibrator = *data.m_pCalibrator;
  const KirnSettings& settings = finder->m_runSettings;
  IsotopeSeries& series = finder->m_series;
  int& reason = finder->m_actualPeak.m_nErrorCode;

  series.point = RoundedIndex(data.peaks[series.firstPeak].doubleIndex);
  const double mass = calibrator.IndexToMass(series.point);
  // Written as a negation so that a mass that is not a number is refused too.
  if (!(mass > KirnSettings::kLowestMass)) return reason = CQTXError::KIRN_KIRNPEAK_MASSTOSMALL;
  if (settings.chargeLimit == 0) return CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;
  series.isotopeDistance = IsotopeDistanceAt(data.peaks, series.firstPeak, settings);
  // The other searches start from charge 1, and ask for another pattern when they need it.
  const bool scoresAllCharges = settings.kind.search == KirnKind::Search::kScoring;
  // With a limit of 4 and 6 points per m/z, patterns for the charges 1 to 3 are made.
  const int highestCharge =
      scoresAllCharges ? std::min(settings.chargeLimit, HighestVisibleCharge(calibrator, mass)) : 1;
  for (int charge = 1; charge <= highestCharge; ++charge) {
    series.patterns.push_back(m_theory.CalcIsotopicPattern(charge, mass, series.isotopeDistance,
                                                           data.peaks[series.firstPeak].width));
    if (series.patterns.back().massesTheory.empty())
      return reason = CQTXError::KIRN_KIRNPEAK_NUMMASS;
  }

  // The search may move the first peak and the point. When this step fails afterwards, the caller
  // clears the surroundings of the moved peak.
  series = scoresAllCharges ? FindMonoisotopicPeakHalvorn(data, settings, std::move(series))
                            : FindMonoisotopicPeak(data, settings, m_theory, m_PatternCorrelation,
                                                   std::move(series));
  // Several peaks of one pattern can lead to the same monoisotopic position, so this is tested
  // after the search, with the point that it returned.
  if (series.patterns.empty() ||
      finder->m_accepted.IsMonoisotopicMassAnalysed(calibrator.IndexToMass(series.point))) {
    return CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;
  }
  // Charges drop out one by one; the candidate fails when none remains.
  std::erase_if(series.patterns,
                [&](const tagKirnPattern& pattern) { return !IsInRange(pattern, data, settings); });
  if (series.patterns.empty()) return reason = CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
