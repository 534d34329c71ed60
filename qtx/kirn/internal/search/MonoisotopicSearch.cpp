#include "qtx/kirn/internal/search/MonoisotopicSearch.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/kirn/internal/search/ChargeGuess.h"
#include "qtx/kirn/internal/search/KirnPatternScorer.h"
#include "qtx/kirn/internal/search/PatternPlacement.h"
#include "qtx/numerics/internal/GaussianWidth.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kLongestStep = 1.3;  // in m/z, from one peak of a series to the one before

// Goes down from a peak for as long as open peaks lie within a step of `mass`, which follows every
// peak that is accepted as the new first one, and returns the last of them. The pattern is tried on
// each peak, and stays on the last that was tried.
template <class IsOpen, class Accepts>
int WalkDownTheSeries(const KirnPeakList& peaks, int start, double mass, double step,
                      tagKirnPattern& pattern, IsOpen isOpen, Accepts accepts) {
  int first = start;
  for (int i = start - 1; i >= 0 && peaks[i].mass + step >= mass; --i) {
    if (!(peaks[i].intensity > 0.0) || !isOpen(i)) continue;
    AlignTheoryToMonoPeak(pattern, peaks, i);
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

// Most ions here have charge 1, and its pattern is the yardstick. The search
//
//   1. walks down from the candidate while the peaks keep the proportions of that pattern;
//   2. asks for other charge states of the molecule, and takes a higher charge when they and the
//      spacing of the series speak for it;
//   3. moves the pattern by whole isotopes to where it overlaps most with the measured peaks;
//   4. checks that place on the profile itself, by deconvolution, which also sees first peaks that
//      are too weak for the list.
class TOFSearch {
 public:
  TOFSearch(const CKirnInputData& data, const KirnSettings& settings, TheoreticalPatterns& theory,
            CKirnFFTMethods& deconvolution)
      : m_data(data),
        m_calibrator(*data.m_pCalibrator),
        m_peaks(data.workingPeaks),
        m_settings(settings),
        m_theory(theory),
        m_deconvolution(deconvolution),
        m_isVAUL(settings.kind.search == KirnKind::Search::kVAUL) {}

  IsotopeSeries Run(IsotopeSeries series) {
    tagKirnPattern& pattern = series.patterns.front();
    const int candidate = series.firstPeak;
    series.firstPeak = FirstPeak(candidate, pattern);
    const tagKirnPeak& first = m_peaks[series.firstPeak];
    pattern = PatternFromSpacing(series);
    if (pattern.massesTheory.empty()) return Failed(series);

    AlignTheoryToMonoPeak(pattern, m_peaks, series.firstPeak);
    const double width = m_isVAUL ? first.width : m_peaks[candidate].width;
    const double mass =
        first.mass + CrossCorrelationShift(pattern, m_peaks, series.firstPeak, width);
    if (m_isVAUL) {
      series.point = m_calibrator.MassToIndex(m_peaks[m_peaks.FindNearestPeak(mass)].mass);
    } else {
      series.point = m_calibrator.MassToIndex(mass);
      ShiftTheoryToMass(pattern, mass);
    }
    const bool isTooHeavy = !m_isVAUL && first.mass >= KirnSettings::kHighestMass;
    return m_settings.kind.UsesDeconvolution() && !isTooHeavy
               ? RefineByDeconvolution(std::move(series))
               : series;
  }

 private:
  static IsotopeSeries Failed(const IsotopeSeries& series) {
    return {.firstPeak = series.firstPeak};
  }
  static double SecondOverFirst(const tagKirnPattern& pattern) {
    return pattern.intensitiesTheory[1] / pattern.intensitiesTheory[0];
  }
  static bool HasSecondPeak(const tagKirnPattern& pattern) {
    return pattern.massesTheory.size() > 1;
  }

  int FirstPeak(int candidate, tagKirnPattern& pattern) const {
    AlignTheoryToMonoPeak(pattern, m_peaks, candidate);
    // The ratio is that of a lower peak to the first one so far.
    const auto mayStartSeries = [&](double ratio) {
      return IsPatternSignificantTOF(m_data, m_settings, pattern) &&
             !(HasSecondPeak(pattern) && ratio < 0.35 / SecondOverFirst(pattern) && ratio < 0.5);
    };
    return WalkDownTheSeries(
        m_peaks, candidate, m_peaks[candidate].mass,
        m_isVAUL ? m_settings.maxIsotopeDistance : kLongestStep, pattern, [](int) { return true; },
        mayStartSeries);
  }

  tagKirnPattern PatternOf(int charge, const IsotopeSeries& series) {
    return m_theory.CalcIsotopicPattern(charge, m_peaks[series.firstPeak].mass,
                                        series.isotopeDistance, m_peaks[series.firstPeak].width);
  }

  // Where the series still rises, the second gap is as telling as the first.
  double SpacingFrom(int first) const {
    const double gap = m_peaks[first + 1].mass - m_peaks[first].mass;
    const double nextGap = m_peaks[first + 2].mass - m_peaks[first + 1].mass;
    const bool rises = m_peaks[first + 2].intensity >
                       std::min(m_peaks[first].intensity, m_peaks[first + 1].intensity);
    return rises && nextGap < 1.0 ? std::sqrt(gap * nextGap) : gap;
  }

  // The pattern of charge 1 that the series has, unless other charge states and the spacing of its
  // peaks agree on another.
  tagKirnPattern PatternFromSpacing(const IsotopeSeries& series) {
    const tagKirnPattern& single = series.patterns.front();
    const int first = series.firstPeak;
    const ChargeGuess guess =
        GlobalChargeGuessTOF(m_data.peaks, QuestionAt(m_data, m_settings, m_peaks[first].mass));
    if (guess.charge == 1 || guess.highestWithSinglyCharged == 1 || !(guess.lead > 0.5) ||
        first + 2 >= m_peaks.Size() || !HasSecondPeak(single)) {
      return single;
    }
    const double spacing = SpacingFrom(first);
    for (int z = 2; z <= m_settings.chargeLimit; ++z) {
      if (!(1.0 / std::sqrt(z * (z + 1.0)) < spacing && spacing < 1.0 / std::sqrt(z * (z - 1.0))))
        continue;
      tagKirnPattern multiple = PatternOf(z, series);
      const bool isPossible =
          (z < guess.highestWithSinglyCharged || z == guess.charge) && HasSecondPeak(multiple);
      return isPossible && EvidenceAt(first, spacing, single, multiple).ConfirmsCharge()
                 ? multiple
                 : PatternOf(1, series);
    }
    return single;
  }

  SpacingEvidence EvidenceAt(int first, double spacing, const tagKirnPattern& single,
                             const tagKirnPattern& multiple) const {
    const int z = multiple.charge;
    const double next = m_peaks[first + 1].intensity / m_peaks[first].intensity;
    const double oneUp =
        first + z < m_peaks.Size() ? m_peaks[first + z].intensity / m_peaks[first].intensity : 0.0;
    return {.misfitOfChargeOne = std::abs(std::log(std::abs(oneUp / SecondOverFirst(single)))),
            .misfitOfCharge = std::abs(std::log(std::abs(next / SecondOverFirst(multiple)))),
            .hasBothPeaks = oneUp != 0.0 && next != 0.0,
            .relativeSpacingError = std::abs(spacing * z - 1.0),
            .leftOfFirst = m_peaks[first].intensity / m_data.peaks[first].intensity,
            .leftOfNext = m_peaks[first + 1].intensity / m_data.peaks[first + 1].intensity};
  }

  // The deconvolution is smoothed over an eighth of an m/z. Of much narrower peaks it tells which
  // one is meant but not where it is, and a fit that starts beside the peak would miss it.
  std::optional<int> OntoNarrowPeak(std::optional<int> point, const IsotopeSeries& series) const {
    constexpr double kBlur = 0.14;  // in m/z
    if (!point || *point == series.point) return point;
    const double mass = m_calibrator.IndexToMass(*point);
    const double reach = std::min(kBlur, 0.5 / series.patterns.front().charge);
    const int i = m_peaks.IndexOfMostIntensivePeakInRange(mass - reach, mass + reach);
    const bool isOnNarrowPeak =
        i >= 0 && m_peaks[i].intensity > 0.0 && m_peaks[i].width < kBlur / 2.0;
    return isOnNarrowPeak ? RoundedIndex(m_peaks[i].doubleIndex) : point;
  }

  IsotopeSeries RefineByDeconvolution(IsotopeSeries series) {
    constexpr double kFarthestMove = 5.0;  // in m/z
    tagKirnPattern& pattern = series.patterns.front();
    const double massBefore = m_calibrator.IndexToMass(series.point);
    const double play = m_isVAUL ? 1.1 + massBefore / 2000.0 : 1.1;
    const std::optional<int> point = OntoNarrowPeak(
        pattern.charge == 1 ? m_deconvolution.RefineMonoisotopicIndexChargeOne(m_data, series, play)
                            : m_deconvolution.RefineMonoisotopicIndex(m_data, series),
        series);
    if (!point) return Failed(series);

    const double mass = m_calibrator.IndexToMass(*point);
    if (std::abs(mass - massBefore) >= kFarthestMove ||
        !IsPatternSignificantTOF(m_data, m_settings, pattern)) {
      if (m_isVAUL) ShiftTheoryToMass(pattern, massBefore);
      return series;
    }
    series.point = *point;

    // Seen from the new position, the other charge states may tell of a higher charge.
    const int guess =
        GlobalChargeGuessTOF(m_data.peaks, QuestionAt(m_data, m_settings, mass)).charge;
    if (guess > pattern.charge) {
      const int peak = m_data.peaks.FindNearestPeak(mass);
      const bool hasSpacing = peak + 2 < m_data.peaks.Size() &&
                              std::abs((m_data.peaks[peak + 1].mass - mass) * guess - 1.0) < 0.1;
      if (hasSpacing) {
        series.isotopeDistance = IsotopeDistanceAt(m_data.peaks, series.firstPeak, m_settings);
        pattern = PatternOf(guess, series);
        pattern.peakIndexMonoIsotopicPeak = series.firstPeak;
      }
      if (pattern.massesTheory.empty()) return Failed(series);
      const std::optional<int> again =
          OntoNarrowPeak(m_deconvolution.RefineMonoisotopicIndex(m_data, series), series);
      if (!again) return Failed(series);
      series.point = *again;
    }
    ShiftTheoryToMass(pattern, m_calibrator.IndexToMass(series.point));
    return series;
  }

  const CKirnInputData& m_data;
  const CCalibrator& m_calibrator;
  const KirnPeakList& m_peaks;
  const KirnSettings& m_settings;
  TheoreticalPatterns& m_theory;
  CKirnFFTMethods& m_deconvolution;
  bool m_isVAUL;
};

// Scores the patterns against the open peaks from the first one on, and moves each to its best
// match. Returns the start of the last pattern, or none when there is too little to match.
//
// The match allows for shifts as large as the peaks of an ion trap are wide. With narrower ones it
// may end beside the first peak, where the fit would start in vain.
std::optional<double> ScorePatterns(const KirnKind& kind, const KirnPeakList& peaks, int first,
                                    std::vector<tagKirnPattern>& patterns) {
  constexpr double kSpan = 6.0, kSigma = 0.2 * kSigmaOfWidth, kTolerance = 1.5;  // in m/z
  std::vector<double> masses, intensities;
  for (int i = first; i < peaks.Size() && peaks[i].mass <= peaks[first].mass + kSpan; ++i) {
    if (!(peaks[i].intensity > 0.0)) continue;
    masses.push_back(peaks[i].mass);
    intensities.push_back(peaks[i].intensity);
  }
  if (first + 2 >= peaks.Size() || masses.size() < 2) return std::nullopt;

  std::vector<int> assignment;
  double shift = 0.0, start = 0.0;
  for (tagKirnPattern& pattern : patterns) {
    CKirnPatternScorer().ScoreBestAssignment(
        pattern.massesTheory, pattern.intensitiesTheory, masses, intensities, 0,
        static_cast<int>(masses.size()) - 1, kSigma, kTolerance, assignment, pattern.localScore,
        pattern.scoreMass, pattern.scoreIntensity, shift);
    start = peaks[pattern.peakIndexMonoIsotopicPeak].mass + shift;
    const double distance = std::abs(start - peaks[first].mass);
    const bool isBesidePeak = distance > peaks[first].width && distance < 0.5 / pattern.charge;
    if (isBesidePeak && !kind.IsIonTrap()) start = peaks[first].mass;
    ShiftTheoryToMass(pattern, start);
  }
  return start;
}

}  // namespace

bool SpacingEvidence::ConfirmsCharge() const {
  if (misfitOfChargeOne >= misfitOfCharge && hasBothPeaks) return true;
  if (relativeSpacingError > 0.1) return false;
  if (misfitOfChargeOne < 0.6 * misfitOfCharge && leftOfFirst == 1.0) return false;
  return misfitOfChargeOne >= 0.5 * misfitOfCharge || relativeSpacingError <= 0.05 ||
         leftOfFirst <= 0.5 || !(leftOfNext > 0.5);
}

std::optional<double> IsotopeDistanceAt(const KirnPeakList& peaks, int i,
                                        const KirnSettings& settings) {
  constexpr double kLeast = 0.9, kUsual = 1.1;
  if (!settings.kind.IsFragmentSpectrum()) return std::nullopt;
  const auto isPlausible = [&](double distance) {
    return kLeast <= distance && distance <= settings.maxIsotopeDistance;
  };
  const double above = i + 1 < peaks.Size() ? peaks[i + 1].mass - peaks[i].mass : NAN;
  const double below = i > 0 && peaks[i - 1].intensity > 0.2 * peaks[i].intensity
                           ? peaks[i].mass - peaks[i - 1].mass
                           : NAN;
  if (isPlausible(above) != isPlausible(below)) return isPlausible(above) ? above : below;
  const double mean = 0.5 * (above + below);
  return isPlausible(mean) ? mean : kUsual;
}

IsotopeSeries FindMonoisotopicPeak(const CKirnInputData& data, const KirnSettings& settings,
                                   TheoreticalPatterns& theory, CKirnFFTMethods& deconvolution,
                                   IsotopeSeries series) {
  return TOFSearch(data, settings, theory, deconvolution).Run(std::move(series));
}

// No charge is preferred here. The pattern of each walks down from the candidate for itself, and is
// then matched with all peaks from the first one on, as a whole and with a common shift. How well
// it matches, and how many other charge states of the molecule there are, is what the choice
// between the fits will know beside their residuals.
IsotopeSeries FindMonoisotopicPeakHalvorn(const CKirnInputData& data, const KirnSettings& settings,
                                          IsotopeSeries series) {
  constexpr double kLeastRatio = 0.2;
  const KirnPeakList& peaks = data.workingPeaks;
  const int candidate = series.firstPeak;
  int first = candidate;
  double mass = peaks[candidate].mass;  // from which the next pattern walks on
  for (tagKirnPattern& pattern : series.patterns) {
    pattern.peakIndexMonoIsotopicPeak = candidate;
    pattern.localScore = 1.0;
    first = WalkDownTheSeries(
        peaks, candidate, mass, kLongestStep, pattern,
        [&](int i) { return data.peaksUnassigned[i].intensity > 0.0; },
        [&](double ratio) {
          return IsPatternSignificantHalvorn(data, settings, pattern) &&
                 !(pattern.massesTheory.size() > 1 && ratio < kLeastRatio);
        });
    if (first != candidate) mass = peaks[first].mass;
  }

  const ChargeGuess guess =
      GlobalChargeGuess(data.peaks, QuestionAt(data, settings, peaks[first].mass));
  mass = ScorePatterns(settings.kind, peaks, first, series.patterns).value_or(mass);
  const int peak = peaks.FindNearestPeak(mass);
  if (peaks[peak].intensity != 0.0) series.firstPeak = peak;
  series.point = RoundedIndex(peaks[peak].doubleIndex);
  for (tagKirnPattern& pattern : series.patterns) {
    pattern.globalScore = guess.scores[pattern.charge - 1];
    pattern.peakIndexMonoIsotopicPeak = peak;
  }
  return series;
}

}  // namespace ZELM::QTX::internal
