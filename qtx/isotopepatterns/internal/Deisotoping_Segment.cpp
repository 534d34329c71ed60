// The search for one pattern around one seed peak.
//
// 1. The charge map of the segment and the chains of its peaks tell which charges are possible.
// 2. If the best of them leads clearly, the model pattern of this charge is laid on the most
//    intense peak of its chain. That may be a neighbour of the largest isotope, so the pattern
//    moves by whole isotopes to where it fits best, but keeps one of them on that peak.
// 3. Weak peaks half way between isotopes, from ringing or a dimer, double the charge. If the
//    pattern of half of it fits far better, that charge is possible, too, and none is clear.
// 4. If the pattern fits badly or is too weak, or if no charge is clear, all possible charges are
//    tried with the seed as the largest peak, and the best match wins. It may begin above the
//    seed: in patterns with chlorine the isotopes from the third on often fit best.
// 5. The match gives the monoisotopic m/z, also of heavy ions, which have no peak there. It is a
//    result if it is reliable, and neither known nor the remainder of a pattern that was
//    subtracted.

#include <cmath>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/isotopepatterns/internal/ChargeRanking.h"
#include "qtx/isotopepatterns/internal/Deisotoping.h"
#include "qtx/isotopepatterns/internal/PatternMatch.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Engine = CDeisotoping<double, double>;
using P = CKirn2Parameter;

// A theoretical pattern where it fits best.
struct ModelMatch : PatternMatch {
  CIsotopePatternAttributes theory;
  double snRatio = 0.0;
};

// The pattern whose largest peak is at the m/z, and the same as it is scored: of heavy molecules
// only the high peaks, and with the gaps between them.
bool CalculatePattern(IIsotopePattern& model, double mz, unsigned int charge,
                      CIsotopePatternAttributes& whole, CIsotopePatternAttributes& scored) {
  if (model.Get_Pattern(mz, IIsotopePattern::LARGEST_PEAK, static_cast<int>(charge), whole) !=
      IIsotopePattern::PATTERN_OK)
    return false;
  scored = whole;
  const double mass = charge * mz;
  if (mass > 1000.0) scored.ThresholdPattern(mass > 2000.0 ? 0.2 : 0.1);
  scored.ZeroFill_Pattern();
  return true;
}

}  // namespace

class Engine::SegmentSearch {
 public:
  SegmentSearch(Engine& engine, PeakColumns& peaks, const PeakSegment& segment, const P& parameter,
                CInternalResults& record)
      : m_engine(engine),
        m_settings(engine.m_InternalParameters),
        m_peaks(peaks),
        m_segment(segment),
        m_parameter(parameter),
        m_record(record),
        m_tolerance(m_settings.ToleranceAt(segment.mzStart)) {}

  // Where two high charges compete, the peaks next to the seed decide.
  bool FindCharges() {
    constexpr double kNarrowReach = 0.45;
    if (!EvaluateMap(m_segment.first, m_segment.last, m_segment.mzEnd - m_segment.mzStart))
      return false;
    if (m_ranking.Best() > 2 && m_ranking.Second() > 2) {
      const double mz = m_peaks.mz[m_segment.seed];
      int first = -1, last = -1;
      CAlgorithmsForContainers<double, double>().BorderElementsForRange(
          m_peaks.mz.data(), m_peaks.Size(), mz - kNarrowReach, mz + kNarrowReach,
          static_cast<int>(m_segment.seed), first, last);
      if (first < 0 || last < 0) {
        first = static_cast<int>(m_segment.first);
        last = static_cast<int>(m_segment.last);
      }
      if (!EvaluateMap(first, last, m_peaks.mz[last] - m_peaks.mz[first])) return false;
    }
    m_record.m_vChargesPeaks = {m_ranking.Best(), m_ranking.Second()};
    m_record.m_vChargesProfile = {0, 0};
    m_record.m_dQChargePeaks = m_ranking.Quality();
    if (m_ranking.Best() > 0) m_record.m_dRMSChargeChain = m_ranking.Charges()[0].chainRMS;
    return true;
  }

  // These two tell whether they have found a useful pattern.
  bool FitClearCharge() {
    if (!(m_ranking.Quality() > m_settings.m_dMinChargeQualityPeaks) || m_ranking.Best() == 0)
      return false;
    const ConfirmedCharge& clear = m_ranking.Charges()[0];
    const double mz = m_peaks.mz[clear.peak];
    m_record.m_nCharge = clear.charge;
    m_record.m_nChargeAlgorithm = CInternalResults::BY_CHARGE_MAP;
    bool isUseful = false;
    for (const auto& model : *m_engine.m_spIsotopePatterns) {
      ModelMatch match = Match(*model, clear.charge, mz, clear.peak, /*keepsAnchor=*/true);
      if (!(match.fom > m_record.m_dFOM)) continue;
      isUseful = isUseful || (match.fom > m_settings.m_dMinFOMPeaks && IsHighEnough(match));
      m_record.m_dRelativeNPeaks = match.ratio != 0.0 ? match.scale / match.ratio : 0.0;
      Take(std::move(match), CInternalResults::BY_CHARGE_MAP);
    }
    if (!isUseful || clear.charge % 2 != 0) return isUseful;

    constexpr double kFarBetter = 3.0;
    const unsigned int half = clear.charge / 2;
    for (const auto& model : *m_engine.m_spIsotopePatterns) {
      const ModelMatch match = Match(*model, half, mz, clear.peak, /*keepsAnchor=*/true);
      const bool isOnPeak = std::abs(match.shift) < m_tolerance;
      if (!isOnPeak || !(match.fom > kFarBetter * m_record.m_dFOM)) continue;
      m_ranking.Add({.charge = half, .score = 0.0, .peak = clear.peak, .chainRMS = 0.0});
      return false;
    }
    return true;
  }

  bool ScanCharges() {
    bool isUseful = false;
    for (const auto& model : *m_engine.m_spIsotopePatterns) {
      double best = 0.0;
      for (const ConfirmedCharge& candidate : m_ranking.Charges()) {
        ModelMatch match = Match(*model, candidate.charge, m_peaks.mz[m_segment.seed],
                                 candidate.peak, /*keepsAnchor=*/false);
        if (!(match.fom > best)) continue;
        best = match.fom;
        if (!IsHighEnough(match)) continue;
        isUseful = isUseful || match.fom > m_settings.m_dMinFOMFit;
        Take(std::move(match), CInternalResults::BY_FOM_SCAN);
        m_record.m_nChargeAlgorithm = CInternalResults::BY_FOM_SCAN;
        m_record.m_nFOMFitPeaksBestCharge = m_record.m_nCharge = candidate.charge;
        m_record.m_dFOMFitPeaksBestMZ = m_record.m_dMZ;
      }
    }
    return isUseful;
  }

  E_ERRORCODES CodeOfLastPattern() const {
    return m_hadPattern ? DEISOTOPING_OK : NO_ISOTOPE_PATTERN;
  }

 private:
  // The map is that of the peaks first to last; the chains that confirm it may use the whole
  // segment.
  bool EvaluateMap(unsigned int first, unsigned int last, double width) {
    auto& detection = m_engine.m_PattersonChargeDetection;
    double* const charges = m_engine.m_mapCharges.data();
    double* const map = m_engine.m_mapValues.data();
    const int chargeLimit = SettingOr(m_parameter, &P::Get_ChargeLimit, kChargeLimitUnlessSet);
    const double carrierMass =
        SettingOr(m_parameter, &P::Get_ChargeCarrierMass, P::kDefaultChargeCarrierMass);
    unsigned int count = 0;
    if (detection.ProductChargeMapPeaks(m_peaks.mz.data(), m_peaks.intensity.data(), first, last,
                                        m_tolerance, chargeLimit, charges, map, kMapSize,
                                        count) != detection.PATTERSON_OK)
      return false;
    m_ranking = RankBySpacing({charges, map, count},
                              {.mz = m_peaks.mz.data(),
                               .intensity = m_peaks.intensity.data(),
                               .initialIntensity = m_peaks.initialIntensity.data(),
                               .first = m_segment.first,
                               .last = m_segment.last,
                               .tolerance = m_tolerance,
                               .width = width,
                               .residualFraction = m_settings.m_dResidualIntensityFraction,
                               .peaksByMZ = &m_engine.m_MassMap,
                               .carrierMass = carrierMass});
    return true;
  }

  // The figure of merit is 0 when nothing fits.
  ModelMatch Match(IIsotopePattern& model, unsigned int charge, double mz, unsigned int anchor,
                   bool keepsAnchor) {
    CIsotopePatternAttributes theory;
    m_hadPattern = CalculatePattern(model, mz, charge, theory, m_scored);
    if (!m_hadPattern) return {};
    const unsigned int seed = m_segment.seed;
    ModelMatch match{
        MatchPattern({.mz = m_peaks.mz,
                      .intensity = m_peaks.intensity.data(),
                      .initialIntensity = m_peaks.initialIntensity.data(),
                      .area = m_peaks.Areas(),
                      .width = m_peaks.width.data(),
                      .mzLow = mz - m_settings.m_dSegmentWidthBelow,
                      .mzHigh = mz + m_settings.m_dSegmentWidthAbove,
                      .first = m_segment.first,
                      .end = m_segment.last,
                      .tolerance = m_tolerance,
                      .noise = m_peaks.intensity[seed] / m_peaks.snRatio[seed],
                      .movesByIsotopes = true,
                      .keepsAnchor = keepsAnchor},
                     m_scored.Get_Masses(), m_scored.Get_Intensities(), anchor,
                     m_settings.m_dPatternSpacingsBelow, m_settings.m_dPatternSpacingsAbove),
        std::move(theory)};
    const double noiseOverHeight = m_peaks.noise[seed] * match.scaleLS;
    if (noiseOverHeight != 0.0) match.snRatio = 1.0 / noiseOverHeight;
    return match;
  }

  bool IsHighEnough(const ModelMatch& match) const {
    return match.snRatio > SettingOr(m_parameter, &P::Get_ThreshSN, P::kDefaultThreshSN) &&
           m_peaks.noise[m_segment.seed] * match.snRatio >
               SettingOr(m_parameter, &P::Get_MinimumIntensity, 0.0);
  }

  void Take(ModelMatch match, CInternalResults::Algorithm algorithm) {
    m_record.m_nMZAlgorithm = algorithm;
    m_record.m_dMZ = match.theory.Get_MassMonoisotopicPeak() + match.shift;
    m_record.m_dFOM = m_record.m_dFOMPeaks = match.fom;
    m_record.m_dFOMVar = m_record.m_dFOMPeaksVar = match.fomVar;
    m_record.m_dMZCorrection = match.mzCorrection;
    m_record.m_dMZStdDev = match.mzStdDev;
    m_record.m_dShiftPattern = match.shift;
    m_record.m_dWidth = match.meanWidth;
    m_record.m_dFractionSmallerPeaks = match.fractionSmallerPeaks;
    m_record.m_dSNRatio = match.snRatio;
    if (match.scaleLS != 0.0) {
      match.theory.MultiplyIntensity(1.0 / match.scaleLS);
      match.matched.MultiplyArea(1.0 / match.scaleLS);
    }
    match.theory.ShiftPattern(match.shift);
    m_record.m_PatternAttributes = std::move(match.theory);
    m_record.m_MatchedAttributes = std::move(match.matched);
  }

  Engine& m_engine;
  const CInternalParameters& m_settings;
  PeakColumns& m_peaks;
  const PeakSegment& m_segment;
  const P& m_parameter;
  CInternalResults& m_record;
  double m_tolerance;  // in m/z
  ChargeRanking m_ranking;
  CIsotopePatternAttributes m_scored;
  bool m_hadPattern = true;
};

Engine::E_ERRORCODES Engine::Do_SegmentDeisotoping(const CCalibrator& calibrator,
                                                   PeakColumns& peaks, const PeakSegment& segment,
                                                   const P& parameter, bool& bUseful,
                                                   bool& bStored) {
  bUseful = bStored = false;
  if (segment.first > segment.last) return DEISOTOPING_OK;
  if (!m_spIsotopePatterns) return NO_ISOTOPE_PATTERN;
  CInternalResults record;
  record.m_dSeedMZ = peaks.mz[segment.seed];
  record.m_dMZSegment0 = segment.mzStart;
  record.m_dMZSegment1 = segment.mzEnd;
  record.m_nIndexSegment0 = calibrator.MassToIndex(segment.mzStart);
  record.m_nIndexSegment1 = calibrator.MassToIndex(segment.mzEnd);

  SegmentSearch search(*this, peaks, segment, parameter, record);
  if (!search.FindCharges()) return CHARGE_DETERMINATION_FAILED;
  const bool hasPattern = search.FitClearCharge() || search.ScanCharges();
  record.SetRL();
  const bool hasMZ =
      record.m_nMZAlgorithm != CInternalResults::UNDECIDED && std::isfinite(record.m_dMZ);
  record.m_bUseful = hasPattern && hasMZ &&
                     record.m_dRL > SettingOr(parameter, &P::Get_QFThreshold, 0.0) &&
                     CheckNewPattern(record);

  bUseful = record.m_bUseful;
  bStored = true;
  if (bUseful) ++m_nUsefulResults;
  if (hasMZ) m_recordsByMZ.emplace(record.m_dMZ, m_vInternalResults.size());
  m_vInternalResults.push_back(std::move(record));
  return search.CodeOfLastPattern();
}

}  // namespace ZELM::QTX
