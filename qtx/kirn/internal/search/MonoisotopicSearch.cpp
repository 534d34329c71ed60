#include "qtx/kirn/internal/search/MonoisotopicSearch.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/search/ChargeGuess.h"
#include "qtx/kirn/internal/search/KirnPatternScorer.h"
#include "qtx/kirn/internal/search/PatternPlacement.h"
#include "qtx/numerics/internal/GaussianWidth.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kLongestStep = 1.3;  // in m/z, from one peak of a series to the one before

// Goes down from the candidate for as long as open peaks lie within a step of `mass`, which follows
// every peak that is accepted as the new first one. The working pattern is tried on each, and stays
// on the last that was tried. Returns the first peak.
template <class IsOpen, class Accepts>
int WalkDownTheSeries(CKirnInputData& data, double step, double& mass, IsOpen isOpen,
                      Accepts accepts) {
  const KirnPeakList& peaks = data.workingPeaks;
  int first = data.peakIndexFirstOfSeries;
  for (int i = first - 1; i >= 0 && peaks[i].mass + step >= mass; --i) {
    if (!(peaks[i].intensity > 0.0) || !isOpen(i)) continue;
    AlignTheoryToMonoPeak(data, i);
    if (!accepts(peaks[i].intensity / peaks[first].intensity)) continue;
    first = i;
    mass = peaks[i].mass;
  }
  return first;
}

ChargeQuestion QuestionAt(const CKirnInputData& data, const KirnSettings& settings, double mz) {
  return {mz, settings.chargeLimit, settings.chargeCarrierMass,
          data.m_pCalibrator->IndexToMass(data.n_data_points - 1)};
}

// Returns the working peak nearest to the mass, which becomes the candidate unless it is used up.
int TakeAsFirstPeak(CKirnInputData& data, double mass) {
  const int peak = data.workingPeaks.FindNearestPeak(mass);
  if (data.workingPeaks[peak].intensity != 0.0) data.peakIndexFirstOfSeries = peak;
  data.ACSNRatio = data.workingPeaks[data.peakIndexFirstOfSeries].snRatio;
  return peak;
}

class TOFSearch {
 public:
  TOFSearch(CKirnInputData& data, const KirnSettings& settings, TheoreticalPatterns& theory,
            CKirnFFTMethods& deconvolution)
      : m_data(data),
        m_calibrator(*data.m_pCalibrator),
        m_peaks(data.workingPeaks),
        m_pattern(data.WorkingPattern()),
        m_settings(settings),
        m_theory(theory),
        m_deconvolution(deconvolution),
        m_isVAUL(settings.kind.search == KirnKind::Search::kVAUL),
        m_mass(m_peaks[data.peakIndexFirstOfSeries].mass) {}

  bool Run() {
    const double width = m_peaks[m_data.peakIndexFirstOfSeries].width;
    AlignTheoryToMonoPeak(m_data, m_data.peakIndexFirstOfSeries);
    const int first = WalkDownTheSeries(
        m_data, m_isVAUL ? m_settings.maxIsotopeDistance : kLongestStep, m_mass,
        [](int) { return true; }, [&](double ratio) { return MayStartSeries(ratio); });
    double shift = 0.0;
    if (!m_isVAUL) CrossCorrelationShift(m_data, first, width, shift);
    if (!ChargeFromSpacing(first)) return false;

    const int peak = TakeAsFirstPeak(m_data, m_mass);
    AlignTheoryToMonoPeak(m_data, peak);
    CrossCorrelationShift(m_data, peak,
                          m_isVAUL ? m_peaks[m_data.peakIndexFirstOfSeries].width : width, shift);
    const double shifted = m_peaks[peak].mass + shift;
    m_data.clickIndex = m_calibrator.MassToIndex(
        m_isVAUL ? m_peaks[m_peaks.FindNearestPeak(shifted)].mass : shifted);
    if (!m_isVAUL) ShiftTheoryToMass(m_data, shifted);

    return !m_data.m_bUseFFT || (!m_isVAUL && m_mass >= KirnSettings::kHighestMass) ||
           RefineByDeconvolution();
  }

 private:
  double SecondOverFirst() const {
    return m_pattern.intensitiesTheory[1] / m_pattern.intensitiesTheory[0];
  }
  bool HasSecondPeak() const { return m_pattern.massesTheory.size() > 1; }

  // The ratio is that of a lower peak to the first one so far.
  bool MayStartSeries(double ratio) const {
    return IsPatternSignificantTOF(m_data) &&
           !(HasSecondPeak() && ratio < 0.35 / SecondOverFirst() && ratio < 0.5);
  }

  bool SetCharge(int charge) {
    m_pattern.charge = charge;
    return m_theory.CalcIsotopicPattern(m_data, m_settings, m_mass) == CQTXError::QTX_OK;
  }

  // Where the series still rises, the second gap is as telling as the first.
  double SpacingFrom(int first) const {
    const double gap = m_peaks[first + 1].mass - m_peaks[first].mass;
    const double nextGap = m_peaks[first + 2].mass - m_peaks[first + 1].mass;
    const bool rises = m_peaks[first + 2].intensity >
                       std::min(m_peaks[first].intensity, m_peaks[first + 1].intensity);
    return rises && nextGap < 1.0 ? std::sqrt(gap * nextGap) : gap;
  }

  bool ChargeFromSpacing(int first) {
    const ChargeGuess guess =
        GlobalChargeGuessTOF(m_data.peaks, QuestionAt(m_data, m_settings, m_peaks[first].mass));
    if (guess.charge == 1 || guess.highestWithSinglyCharged == 1 || !(guess.lead > 0.5) ||
        first + 2 >= m_peaks.Size() || !HasSecondPeak()) {
      return true;
    }
    const double spacing = SpacingFrom(first);
    for (int z = 2; z <= m_settings.chargeLimit; ++z) {
      if (!(1.0 / std::sqrt(z * (z + 1.0)) < spacing && spacing < 1.0 / std::sqrt(z * (z - 1.0))))
        continue;
      const double ratioOfChargeOne = SecondOverFirst();
      if (!SetCharge(z)) return false;
      const bool isPossible =
          (z < guess.highestWithSinglyCharged || z == guess.charge) && HasSecondPeak();
      return (isPossible && EvidenceAt(first, spacing, ratioOfChargeOne).ConfirmsCharge()) ||
             SetCharge(1);
    }
    return true;
  }

  SpacingEvidence EvidenceAt(int first, double spacing, double ratioOfChargeOne) const {
    const int z = m_pattern.charge;
    const double next = m_peaks[first + 1].intensity / m_peaks[first].intensity;
    const double oneUp =
        first + z < m_peaks.Size() ? m_peaks[first + z].intensity / m_peaks[first].intensity : 0.0;
    return {.misfitOfChargeOne = std::abs(std::log(std::abs(oneUp / ratioOfChargeOne))),
            .misfitOfCharge = std::abs(std::log(std::abs(next / SecondOverFirst()))),
            .hasBothPeaks = oneUp != 0.0 && next != 0.0,
            .relativeSpacingError = std::abs(spacing * z - 1.0),
            .leftOfFirst = m_peaks[first].intensity / m_data.peaks[first].intensity,
            .leftOfNext = m_peaks[first + 1].intensity / m_data.peaks[first + 1].intensity};
  }

  // The deconvolution is smoothed over an eighth of an m/z. Of much narrower peaks it tells which
  // one is meant but not where it is, and a fit that starts beside the peak would miss it.
  void MoveOntoNarrowPeak() {
    constexpr double kBlur = 0.14;  // in m/z
    const double mass = m_calibrator.IndexToMass(m_data.clickIndex);
    const double reach = std::min(kBlur, 0.5 / m_pattern.charge);
    const int i = m_peaks.IndexOfMostIntensivePeakInRange(mass - reach, mass + reach);
    if (i >= 0 && m_peaks[i].intensity > 0.0 && m_peaks[i].width < kBlur / 2.0) {
      m_data.clickIndex = RoundedIndex(m_peaks[i].doubleIndex);
    }
  }

  bool RefineByDeconvolution() {
    constexpr double kFarthestMove = 5.0;  // in m/z
    const int before = m_data.clickIndex;
    const double massBefore = m_calibrator.IndexToMass(before);
    const double play = m_isVAUL ? 1.1 + massBefore / 2000.0 : 1.1;
    int error = m_pattern.charge == 1 ? m_deconvolution.RefineMonoisotopicIndexChargeOne(
                                            &m_data, m_data.m_dIsotopeDistance, play)
                                      : m_deconvolution.RefineMonoisotopicIndex(&m_data);
    if (error != CQTXError::QTX_OK) return false;
    if (m_data.clickIndex != before) MoveOntoNarrowPeak();

    const double mass = m_calibrator.IndexToMass(m_data.clickIndex);
    if (std::abs(mass - massBefore) >= kFarthestMove || !IsPatternSignificantTOF(m_data)) {
      m_data.clickIndex = before;
      if (m_isVAUL) ShiftTheoryToMass(m_data, massBefore);
      return true;
    }

    // Seen from the new position, the other charge states may tell of a higher charge.
    const int guess =
        GlobalChargeGuessTOF(m_data.peaks, QuestionAt(m_data, m_settings, mass)).charge;
    if (guess > m_pattern.charge) {
      const int peak = m_data.peaks.FindNearestPeak(mass);
      const bool hasSpacing = peak + 2 < m_data.peaks.Size() &&
                              std::abs((m_data.peaks[peak + 1].mass - mass) * guess - 1.0) < 0.1;
      if (hasSpacing && !SetCharge(guess)) return false;
      const int confirmed = m_data.clickIndex;
      error = m_deconvolution.RefineMonoisotopicIndex(&m_data);
      if (m_data.clickIndex != confirmed) MoveOntoNarrowPeak();
    }
    ShiftTheoryToMass(m_data, m_calibrator.IndexToMass(m_data.clickIndex));
    return error == CQTXError::QTX_OK;
  }

  CKirnInputData& m_data;
  const CCalibrator& m_calibrator;
  const KirnPeakList& m_peaks;
  tagKirnPattern& m_pattern;
  const KirnSettings& m_settings;
  TheoreticalPatterns& m_theory;
  CKirnFFTMethods& m_deconvolution;
  bool m_isVAUL;
  double m_mass;  // of the first peak of the series
};

// Scores every pattern against the open peaks from the first one on, and moves it to its best
// match. `mass` becomes the start of the last pattern.
void ScorePatterns(CKirnInputData& data, int first, double& mass) {
  constexpr double kSpan = 6.0, kSigma = 0.2 * kSigmaOfWidth, kTolerance = 1.5;  // in m/z
  // Isotopes of higher charges lie so close that with the whole sigma each passes for the next.
  constexpr double kHighestChargeOfWholeSigma = 4.0;
  const KirnPeakList& peaks = data.workingPeaks;
  std::vector<double> masses, intensities;
  for (int i = first; i < peaks.Size() && peaks[i].mass <= peaks[first].mass + kSpan; ++i) {
    if (!(peaks[i].intensity > 0.0)) continue;
    masses.push_back(peaks[i].mass);
    intensities.push_back(peaks[i].intensity);
  }
  if (first + 2 >= peaks.Size() || masses.size() < 2) return;

  std::vector<int> assignment;
  double shift = 0.0;
  for (int k = 0; k < std::ssize(data.patterns); ++k) {
    tagKirnPattern& pattern = data.patterns[data.iActualWorkingPattern = k];
    const double sigma = kSigma * std::min(kHighestChargeOfWholeSigma / pattern.charge, 1.0);
    CKirnPatternScorer().ScoreBestAssignment(
        pattern.massesTheory, pattern.intensitiesTheory, masses, intensities, 0,
        static_cast<int>(masses.size()) - 1, sigma, kTolerance, assignment, pattern.localScore,
        pattern.scoreMass, pattern.scoreIntensity, shift);
    mass = peaks[pattern.peakIndexMonoIsotopicPeak].mass + shift;
    ShiftTheoryToMass(data, mass);
  }
}

}  // namespace

bool SpacingEvidence::ConfirmsCharge() const {
  if (misfitOfChargeOne >= misfitOfCharge && hasBothPeaks) return true;
  if (relativeSpacingError > 0.1) return false;
  if (misfitOfChargeOne < 0.6 * misfitOfCharge && leftOfFirst == 1.0) return false;
  return misfitOfChargeOne >= 0.5 * misfitOfCharge || relativeSpacingError <= 0.05 ||
         leftOfFirst <= 0.5 || !(leftOfNext > 0.5);
}

bool FindMonoisotopicPeak(CKirnInputData& data, const KirnSettings& settings,
                          TheoreticalPatterns& theory, CKirnFFTMethods& deconvolution) {
  return TOFSearch(data, settings, theory, deconvolution).Run();
}

bool FindMonoisotopicPeakHalvorn(CKirnInputData& data, const KirnSettings& settings) {
  constexpr double kLeastRatio = 0.2;
  const KirnPeakList& peaks = data.workingPeaks;
  int first = data.peakIndexFirstOfSeries;
  double mass = peaks[first].mass;
  for (int k = 0; k < std::ssize(data.patterns); ++k) {
    tagKirnPattern& pattern = data.patterns[data.iActualWorkingPattern = k];
    pattern.peakIndexMonoIsotopicPeak = data.peakIndexFirstOfSeries;
    pattern.localScore = 1.0;
    first = WalkDownTheSeries(
        data, kLongestStep, mass, [&](int i) { return data.peaksUnassigned[i].intensity > 0.0; },
        [&](double ratio) {
          return IsPatternSignificantHalvorn(data) &&
                 !(pattern.massesTheory.size() > 1 && ratio < kLeastRatio);
        });
  }

  const ChargeGuess guess =
      GlobalChargeGuess(data.peaks, QuestionAt(data, settings, peaks[first].mass));
  ScorePatterns(data, first, mass);
  const int peak = TakeAsFirstPeak(data, mass);
  data.clickIndex = RoundedIndex(peaks[peak].doubleIndex);
  for (tagKirnPattern& pattern : data.patterns) {
    pattern.globalScore = guess.scores[pattern.charge - 1];
    pattern.peakIndexMonoIsotopicPeak = peak;
  }
  return !data.patterns.empty();
}

}  // namespace ZELM::QTX::internal
