#include "qtx/kirn/internal/KirnP_KirnPeak.h"

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/KirnFinderImp.h"
#include "qtx/kirn/internal/search/MonoisotopicSearch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Notes the data points of each pattern within the mass range, and drops those that have none.
bool SetPatternRange(CKirnInputData& data, double startMass, double endMass) {
  const CCalibrator& calibrator = *data.m_pCalibrator;
  for (tagKirnPattern& pattern : data.patterns) {
    const tagKirnPeak& first = data.workingPeaks[pattern.peakIndexMonoIsotopicPeak];
    pattern.startIndexPattern =
        calibrator.MassToIndex(std::max(startMass, first.mass - 1.0 - 3.0 * first.width));
    pattern.endIndexPattern =
        calibrator.MassToIndex(std::min(endMass, pattern.massesTheory.back() + 3.0 * first.width));
  }
  std::erase_if(data.patterns, [](const tagKirnPattern& pattern) {
    return pattern.startIndexPattern == pattern.endIndexPattern;
  });
  return !data.patterns.empty();
}

// The highest charge whose isotopes have a data point between them.
int HighestVisibleCharge(const CCalibrator& calibrator, double mass) {
  double pointsPerMass = 0.0;
  calibrator.MassWidthToIndex(mass, 1.0, pointsPerMass);
  return std::max(SaturatingCast<int>(0.5 * pointsPerMass), 1);
}

}  // namespace

int CKirnP_KirnPeak::Do_KirnPeak(CKirnFinderImp* finder) {
  CKirnInputData& data = *finder->InputData;
  const KirnSettings& settings = finder->m_runSettings;
  int& reason = finder->m_actualPeak.m_nErrorCode;
  const double mass = data.m_pCalibrator->IndexToMass(data.clickIndex);
  if (!(mass > KirnSettings::kLowestMass)) return reason = CQTXError::KIRN_KIRNPEAK_MASSTOSMALL;
  if (settings.chargeLimit == 0) return CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;

  // The other searches start from charge 1, and ask for another pattern when they need it.
  const bool scoresAllCharges = settings.kind.search == KirnKind::Search::kScoring;
  data.patterns.resize(scoresAllCharges ? std::min(settings.chargeLimit,
                                                   HighestVisibleCharge(*data.m_pCalibrator, mass))
                                        : 1);
  for (int charge = 1; tagKirnPattern & pattern : data.patterns) {
    pattern.charge = charge++;
    pattern.scoreMass = pattern.scoreIntensity = 0.0;
  }
  data.iActualWorkingPattern = 0;
  if (m_theory.CalcIsotopicPattern(data, settings, mass) != CQTXError::QTX_OK)
    return reason = CQTXError::KIRN_KIRNPEAK_NUMMASS;

  const bool isFound = scoresAllCharges
                           ? FindMonoisotopicPeakHalvorn(data, settings)
                           : FindMonoisotopicPeak(data, settings, m_theory, m_PatternCorrelation);
  if (!isFound || finder->m_accepted.IsMonoisotopicMassAnalysed(
                      data.m_pCalibrator->IndexToMass(data.clickIndex))) {
    return CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;
  }
  data.m_dNoiseAtClick = (*data.m_pAverageDeviations)[data.clickIndex];
  if (!SetPatternRange(data, settings.startMass, settings.endMass))
    return reason = CQTXError::KIRN_KIRNPEAK_NOTSIGNPATTERN;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
