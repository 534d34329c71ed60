/*
 * Scores candidate formulas by how well their calculated isotope patterns fit a measured peak
 * list. The CalculateScores overloads differ in their input and in the scores they hand out, but
 * they share one path: Score sorts the peaks, obtains the patterns, assigns a peak to each line
 * and rates each formula, then Deliver copies the wanted scores and ranks them.
 * Select_BestFormulas works afterwards on those columns and narrows a selection. The peak list is
 * sorted in place, and the assigned peaks are indices into the sorted list.
 */
#include "qtx/isotopes/FormulaScoring.h"

#include <limits>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/InstrumentKind.h"
#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/MassTolerance.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/isotopes/internal/IsoDist.h"
#include "qtx/isotopes/internal/PatternScores.h"
#include "qtx/numerics/statistics/Ranking.h"
#include "qtx/peakfinding/BasePeakFinderResult.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Code = CQTXError::ERRORCODES;
using Scores = CFormulaScoring::Scores;
using Patterns = CFormulaScoring::Patterns;
using Indices = CFormulaScoring::Indices;

// Takes the place of the score of a formula that is out of the running. It sorts behind all
// numbers, even infinity.
constexpr double kRanksLast = std::numeric_limits<double>::quiet_NaN();

std::vector<AC> CompositionsOf(const CMassAnalyzerResult& result) {
  std::vector<AC> formulas;
  result.Get_FormulaAC(formulas);
  return formulas;
}

// Sorts the list by mass, unless it is sorted, and gives the masses of the peaks that have one.
std::vector<double> SortedMasses(CBasePeakFinderResult& peaks) {
  // The order is checked first, with peaks without a mass at the end, to spare a list that is
  // already sorted the sorting.
  std::vector<double> masses;
  peaks.Get_XValues(masses);
  if (std::ranges::is_sorted(masses, AscendingNaNLast())) {
    // Nothing moves here; the list is only told which order it has.
    peaks.SetSortCriteria(CPeakOrder::SORT_MASS_ASC);
    peaks.SetSorted(true);
  } else {
    // Sorting moves the peaks, so the masses have to be read again to match their new places.
    peaks.Sort(CPeakOrder::SORT_MASS_ASC);
    peaks.Get_XValues(masses);
  }
  while (!masses.empty() && std::isnan(masses.back())) masses.pop_back();
  // Only the tail was cut off, so masses[i] still belongs to peak i of the sorted list.
  return masses;
}

Code CalculatePattern(const std::vector<AC>& formulas, const std::vector<int>& charges,
                      Patterns& masses, Patterns& intensities) {
  constexpr double kWeakestLine = 0.008;
  // Formula and charge belong together by index, so the lists have to be equally long.
  if (formulas.size() != charges.size()) return CQTXError::CFORMULASCORING_ARRAYSIZE;
  masses.resize(formulas.size());
  intensities.resize(formulas.size());
  for (std::size_t f = 0; f < formulas.size(); ++f) {
    CIsoDist distribution(&formulas[f], charges[f]);
    // Stops at the first formula that fails; the patterns before it are already filled in by then.
    if (const Code code = distribution.Calculate(kWeakestLine); code != CQTXError::QTX_OK)
      return code;
    distribution.GetMasses(masses[f]);
    distribution.GetIntensities(intensities[f]);
  }
  return CQTXError::QTX_OK;
}

// Tests patterns that the caller brings along. Each formula needs one, with as many intensities as
// masses. A value that isn't finite is reported with the same code as a wrong size.
Code CheckPatterns(std::size_t formulas, const Patterns& masses, const Patterns& intensities) {
  const auto fit = [](const auto& a, const auto& b) {
    return a.size() == b.size() && AllFinite(a) && AllFinite(b);
  };
  const bool ok = masses.size() == formulas && std::ranges::equal(masses, intensities, fit);
  return ok ? CQTXError::QTX_OK : CQTXError::CFORMULASCORING_ARRAYSIZE;
}

double SizeOf(const CBasePeakFinderResult& peaks, unsigned int i, bool useAreas) {
  return useAreas ? peaks.Get_Area(i) : peaks.Get_Intensity(i);
}

// What a peak that is not in the list may have: one count, or a thousandth of the strongest peak in
// spectra of another unit.
double SizeOfMissingPeak(const CBasePeakFinderResult& peaks, bool useAreas) {
  double strongest = 0.0;
  for (unsigned int i = 0; i < peaks.Size(); ++i) {
    strongest = std::max(strongest, SizeOf(peaks, i, useAreas));
  }
  // A strongest peak of 50000 gives 1, one of 200 gives 0.2, and an empty list gives 0.
  return std::min(strongest / 1000.0, 1.0);
}

// The peaks within half a Da of the range of any pattern, in ascending order.
Indices PeaksNear(const Patterns& patterns, const std::vector<double>& masses) {
  constexpr double kMargin = 0.5;
  std::vector<std::pair<unsigned int, unsigned int>> ranges;
  for (const std::vector<double>& pattern : patterns) {
    // An empty pattern has no lightest and heaviest line, and minmax must not be called on it.
    if (pattern.empty()) continue;
    const auto [lightest, heaviest] = std::ranges::minmax(pattern);
    // Both limits are exclusive: a pattern from 500 to 502 takes the peaks above 499.5 and below
    // 502.5. The range is half-open, so nothing nearby gives an empty one.
    ranges.emplace_back(std::ranges::upper_bound(masses, lightest - kMargin) - masses.begin(),
                        std::ranges::lower_bound(masses, heaviest + kMargin) - masses.begin());
  }
  // In order of their starts, overlapping ranges can be merged in a single pass.
  std::ranges::sort(ranges);
  Indices near;
  for (const auto& [first, end] : ranges) {
    // Starts behind the last peak taken, so that none enters twice: the ranges 3 to 8 and 5 to 10,
    // ends excluded, give 3 to 9 once each. A range that lies within an earlier one adds nothing.
    for (auto i = near.empty() ? first : std::max(first, near.back() + 1); i < end; ++i)
      near.push_back(i);
  }
  return near;
}

// Gives each line of each pattern the index of its nearest measured peak, however far off that is;
// Measure decides later whether it is a match. A formula with no peak nearby may thus be assigned
// peaks from the range of another one.
std::vector<Indices> FindMeasuredPeaks(const Patterns& patterns,
                                       const std::vector<double>& masses) {
  const Indices near = PeaksNear(patterns, masses);
  // An empty result means that no pattern has a peak nearby. Score tests for this before it uses
  // an index.
  if (near.empty()) return {};
  std::vector<double> nearMasses;
  for (const unsigned int i : near) nearMasses.push_back(masses[i]);
  std::vector<Indices> assigned;
  // Each search is given the place found by the one before, across patterns too.
  std::int64_t nearest = kNoPlace;
  for (const std::vector<double>& pattern : patterns) {
    Indices& peaks = assigned.emplace_back(pattern.size());
    for (std::size_t i = 0; i < pattern.size(); ++i) {
      nearest = NearestIndex(nearMasses, pattern[i], Tie::kLower, nearest);
      // The search ran on the reduced list; this leads back to the index in the full one.
      peaks[i] = near[nearest];
    }
  }
  return assigned;
}

// The mass errors of a formula without a match are 0, as if it were the best.
bool IsMatched(double intensityResidual) { return !std::isinf(intensityResidual); }

// Formulas for which takesPart(index) is false come last, in their order.
template <class TakesPart>
Code Rank(Scores scores, Indices& ranks, TakesPart takesPart) {
  // The scores came by value, so the NaN reaches the ranking but not the caller's column.
  for (std::size_t f = 0; f < scores.size(); ++f) {
    if (!takesPart(f)) scores[f] = kRanksLast;
  }
  ranks.resize(scores.size());
  // Without formulas there is nothing to rank, and that counts as success.
  const bool isRanked = scores.empty() || CRanking<unsigned int, double>::RankByValue(
                                              ranks, scores) == CQTXError::QTX_OK;
  return isRanked ? CQTXError::QTX_OK : CQTXError::CFORMULASCORING_INVALIDRANKING;
}

// One score of all formulas, and where the caller wants it.
struct Column {
  // A pointer to a member, so that one loop in Deliver serves all the scores.
  double PatternScores::*score;
  Scores& values;
  // Null for a score that is handed out without ranks.
  Indices* ranks = nullptr;
};

// Copies the columns in the order given, ranking each before the next. If a ranking fails, the
// columns after it stay as the caller passed them.
Code Deliver(const std::vector<PatternScores>& formulas, std::initializer_list<Column> columns) {
  const auto isMatched = [&](std::size_t f) { return formulas[f].matched; };
  for (const auto& [score, values, ranks] : columns) {
    values.resize(formulas.size());
    std::ranges::transform(formulas, values.begin(), score);
    if (ranks == nullptr) continue;
    // Unmatched formulas rank last, yet the score in their column stays as it was calculated.
    if (const Code code = Rank(values, *ranks, isMatched); code != CQTXError::QTX_OK) return code;
  }
  return CQTXError::QTX_OK;
}

}  // namespace

void CFormulaScoring::Set_Calibrator(const CCalibrator& calibrator) {
  // Only the identifier is kept, so the calibrator needn't outlive this call. It later decides
  // which deviation enters the combined score.
  m_calibratorID = calibrator.GetStrategyID();
}

Code CFormulaScoring::Score(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                            const std::vector<int>& charges, bool useAreas, Patterns& patternMZ,
                            Patterns& patternIntensities, std::vector<Indices>& assignedPeaks,
                            std::vector<PatternScores>& scores) const {
  // This sorts the caller's list, even if the call fails further on.
  const std::vector<double> masses = SortedMasses(peaks);
  // Patterns from the caller are used if there are as many mass lists as intensity lists and at
  // least one; the charges then play no part. Otherwise both are calculated and overwritten. Since
  // they come back filled, passing the same lists again uses them as given.
  const bool given = !patternMZ.empty() && patternMZ.size() == patternIntensities.size();
  const Code code = given ? CheckPatterns(formulas.size(), patternMZ, patternIntensities)
                          : CalculatePattern(formulas, charges, patternMZ, patternIntensities);
  if (code != CQTXError::QTX_OK) return code;
  assignedPeaks = FindMeasuredPeaks(patternMZ, masses);

  const double missing = SizeOfMissingPeak(peaks, useAreas);
  std::vector<MatchedLine> lines;
  for (std::size_t f = 0; f < formulas.size(); ++f) {
    lines.clear();
    for (std::size_t i = 0; i < patternMZ[f].size(); ++i) {
      const double mass = patternMZ[f][i];
      // Each line starts as unmatched: its own mass stands for the measured one, so it shows no
      // mass error, and its intensity is that of a missing peak. Measure replaces both if it finds
      // a match.
      lines.push_back({mass, patternIntensities[f][i], mass, missing});
      if (!assignedPeaks.empty())
        Measure(peaks, masses, assignedPeaks[f][i], useAreas, lines.back());
    }
    // The results are appended, so the vector has to be empty on entry for index f to mean formula
    // f.
    scores.push_back(ScorePattern(lines));
    // Brings the theory to the height of the data for the caller. The lines hold copies of the
    // unscaled values, so the scores don't depend on this.
    for (double& intensity : patternIntensities[f]) intensity *= scores.back().scale;
  }
  // Works on the scores of all formulas together and so has to wait for the end of the loop. ICR
  // instruments are judged by the spacing of the lines, others by the masses themselves.
  CalculateCombinedScore(scores, IsICR(m_calibratorID) ? &PatternScores::spacingDeviation
                                                       : &PatternScores::massDeviation);
  return CQTXError::QTX_OK;
}

// Matches the line if the nearest peak and those that coalesce with it lie within the tolerance.
void CFormulaScoring::Measure(const CBasePeakFinderResult& peaks, const std::vector<double>& masses,
                              unsigned int nearest, bool useAreas, MatchedLine& line) const {
  // Average widths from here on count as not known, and the tolerance set for masses applies.
  constexpr double kUnknownWidth = 1e10;
  // The distance counts from the nearest peak and not from neighbour to neighbour, so a dense row
  // of peaks can't extend the group without end. With a distance of 0 the nearest peak stays
  // alone.
  const auto coalesces = [&](unsigned int i) {
    return std::abs(masses[i] - masses[nearest]) < m_coalescenceDistance;
  };
  unsigned int first = nearest, end = nearest + 1;
  while (first > 0 && coalesces(first - 1)) --first;
  while (end < masses.size() && coalesces(end)) ++end;

  // Sums weighted by peak size. Offsets from the nearest peak stay small and so lose less to
  // rounding than whole masses: a nearest peak at 500.000 of size 300 and one at 500.004 of size
  // 100 give 0.4 / 400, hence 500.001.
  double intensity = 0.0, offset = 0.0, width = 0.0;
  for (unsigned int i = first; i < end; ++i) {
    const double weight = SizeOf(peaks, i, useAreas);
    intensity += weight;
    offset += weight * (masses[i] - masses[nearest]);
    if (m_usePeakWidth) width += weight * peaks.Get_Width(i);
  }
  // Peaks of size 0 turn this into NaN; the test for a positive intensity below then leaves the
  // line unmatched.
  const double mass = masses[nearest] + offset / intensity;
  width /= intensity;

  // The later setting wins: the fixed tolerance gives way to one in ppm, and that to half the
  // average peak width where one is known.
  double tolerance = m_tolerance;
  if (m_tolerancePPM > 0.0) tolerance = MassTolerance::PPM(m_tolerancePPM).WidthAt(line.mass);
  if (m_usePeakWidth && width < kUnknownWidth) tolerance = width / 2.0;
  // The least tolerance keeps a setting of 0 or a very narrow peak from ruling out every match.
  if (intensity > 0.0 && std::abs(mass - line.mass) <= std::max(kLeastTolerance, tolerance)) {
    // The theory stays, and the merged peak takes the place of the assumed values.
    line = {line.mass, line.intensity, mass, intensity, true};
  }
}

Code CFormulaScoring::CalculateScores(
    CBasePeakFinderResult& peaks, const std::vector<AC>& formulas, const std::vector<int>& charges,
    bool useAreas, Scores& intensityResidual, Scores& weightedResidual, Scores& massDeviation,
    Scores& spacingDeviation, Scores& combined, Scores& meanErrorPPM, Scores& meanErrorDa,
    Scores& firstErrorPPM, Scores& firstErrorDa, Flags& firstLineFound, Scores& sigmaIntensity,
    Scores& sigmaMass, Scores& sigma, Indices& rankIntensityResidual, Indices& rankWeightedResidual,
    Indices& rankMassDeviation, Indices& rankSpacingDeviation, Indices& rankCombined,
    Indices& rankMeanErrorPPM, Indices& rankMeanErrorDa, Indices& rankSigmaIntensity,
    Indices& rankSigmaMass, Indices& rankSigma, Patterns& patternMZ, Patterns& patternIntensities,
    std::vector<Indices>& assignedPeaks) const {
  std::vector<PatternScores> scores;
  // On an error the score and rank lists stay untouched, though the peaks are sorted and the
  // patterns may be partly filled.
  const Code code = Score(peaks, formulas, charges, useAreas, patternMZ, patternIntensities,
                          assignedPeaks, scores);
  if (code != CQTXError::QTX_OK) return code;
  // Filled apart from the rest, because a Column takes scores and not flags.
  firstLineFound.resize(scores.size());
  std::ranges::transform(scores, firstLineFound.begin(), &PatternScores::firstLineFound);
  // The errors of the first line come without ranks, so their columns name none.
  return Deliver(scores,
                 {{&PatternScores::intensityResidual, intensityResidual, &rankIntensityResidual},
                  {&PatternScores::weightedResidual, weightedResidual, &rankWeightedResidual},
                  {&PatternScores::massDeviation, massDeviation, &rankMassDeviation},
                  {&PatternScores::spacingDeviation, spacingDeviation, &rankSpacingDeviation},
                  {&PatternScores::combined, combined, &rankCombined},
                  {&PatternScores::meanErrorPPM, meanErrorPPM, &rankMeanErrorPPM},
                  {&PatternScores::meanErrorDa, meanErrorDa, &rankMeanErrorDa},
                  {&PatternScores::firstErrorPPM, firstErrorPPM},
                  {&PatternScores::firstErrorDa, firstErrorDa},
                  {&PatternScores::sigmaIntensity, sigmaIntensity, &rankSigmaIntensity},
                  {&PatternScores::sigmaMass, sigmaMass, &rankSigmaMass},
                  {&PatternScores::sigma, sigma, &rankSigma}});
}

Code CFormulaScoring::CalculateScores(
    CBasePeakFinderResult& peaks, const CMassAnalyzerResult& formulas,
    const std::vector<int>& charges, bool useAreas, Scores& intensityResidual,
    Scores& weightedResidual, Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
    Scores& meanErrorPPM, Scores& meanErrorDa, Scores& firstErrorPPM, Scores& firstErrorDa,
    Flags& firstLineFound, Scores& sigmaIntensity, Scores& sigmaMass, Scores& sigma,
    Indices& rankIntensityResidual, Indices& rankWeightedResidual, Indices& rankMassDeviation,
    Indices& rankSpacingDeviation, Indices& rankCombined, Indices& rankMeanErrorPPM,
    Indices& rankMeanErrorDa, Indices& rankSigmaIntensity, Indices& rankSigmaMass,
    Indices& rankSigma, Patterns& patternMZ, Patterns& patternIntensities,
    std::vector<Indices>& assignedPeaks) const {
  // The compositions keep the order in which the result gives them, and the charges have to follow
  // the same order.
  return CalculateScores(peaks, CompositionsOf(formulas), charges, useAreas, intensityResidual,
                         weightedResidual, massDeviation, spacingDeviation, combined, meanErrorPPM,
                         meanErrorDa, firstErrorPPM, firstErrorDa, firstLineFound, sigmaIntensity,
                         sigmaMass, sigma, rankIntensityResidual, rankWeightedResidual,
                         rankMassDeviation, rankSpacingDeviation, rankCombined, rankMeanErrorPPM,
                         rankMeanErrorDa, rankSigmaIntensity, rankSigmaMass, rankSigma, patternMZ,
                         patternIntensities, assignedPeaks);
}

Code CFormulaScoring::CalculateScores(
    CBasePeakFinderResult& peaks, const std::vector<AC>& formulas, const std::vector<int>& charges,
    bool useAreas, Scores& intensityResidual, Scores& weightedResidual, Scores& massDeviation,
    Scores& spacingDeviation, Scores& combined, Scores& meanErrorPPM,
    Indices& rankIntensityResidual, Indices& rankWeightedResidual, Indices& rankMassDeviation,
    Indices& rankSpacingDeviation, Indices& rankCombined, Indices& rankMeanErrorPPM,
    Patterns& patternMZ, Patterns& patternIntensities, std::vector<Indices>& assignedPeaks) const {
  // The same calculation as for the full set of scores; the others are worked out too but not
  // handed out.
  std::vector<PatternScores> scores;
  const Code code = Score(peaks, formulas, charges, useAreas, patternMZ, patternIntensities,
                          assignedPeaks, scores);
  if (code != CQTXError::QTX_OK) return code;
  return Deliver(scores,
                 {{&PatternScores::intensityResidual, intensityResidual, &rankIntensityResidual},
                  {&PatternScores::weightedResidual, weightedResidual, &rankWeightedResidual},
                  {&PatternScores::massDeviation, massDeviation, &rankMassDeviation},
                  {&PatternScores::spacingDeviation, spacingDeviation, &rankSpacingDeviation},
                  {&PatternScores::combined, combined, &rankCombined},
                  {&PatternScores::meanErrorPPM, meanErrorPPM, &rankMeanErrorPPM}});
}

Code CFormulaScoring::CalculateScores(
    CBasePeakFinderResult& peaks, const CMassAnalyzerResult& formulas,
    const std::vector<int>& charges, bool useAreas, Scores& intensityResidual,
    Scores& weightedResidual, Scores& massDeviation, Scores& spacingDeviation, Scores& combined,
    Scores& meanErrorPPM, Indices& rankIntensityResidual, Indices& rankWeightedResidual,
    Indices& rankMassDeviation, Indices& rankSpacingDeviation, Indices& rankCombined,
    Indices& rankMeanErrorPPM, Patterns& patternMZ, Patterns& patternIntensities,
    std::vector<Indices>& assignedPeaks) const {
  // Only unpacks the formulas; the overload for compositions does the work.
  return CalculateScores(peaks, CompositionsOf(formulas), charges, useAreas, intensityResidual,
                         weightedResidual, massDeviation, spacingDeviation, combined, meanErrorPPM,
                         rankIntensityResidual, rankWeightedResidual, rankMassDeviation,
                         rankSpacingDeviation, rankCombined, rankMeanErrorPPM, patternMZ,
                         patternIntensities, assignedPeaks);
}

Code CFormulaScoring::CalculateScores(CBasePeakFinderResult& peaks, const std::vector<AC>& formulas,
                                      const std::vector<int>& charges, Scores& sigmaIntensity,
                                      Scores& sigmaMass, Scores& sigma) const {
  // These start out empty, so the patterns are calculated afresh on each call, and they are
  // dropped at the end together with the assigned peaks.
  Patterns patternMZ, patternIntensities;
  std::vector<Indices> assignedPeaks;
  std::vector<PatternScores> scores;
  const Code code =
      Score(peaks, formulas, charges, false, patternMZ, patternIntensities, assignedPeaks, scores);
  if (code != CQTXError::QTX_OK) return code;
  // No ranks are asked for, so unmatched formulas can't be told from these columns by their place.
  return Deliver(scores, {{&PatternScores::sigmaIntensity, sigmaIntensity},
                          {&PatternScores::sigmaMass, sigmaMass},
                          {&PatternScores::sigma, sigma}});
}

Code CFormulaScoring::CalculateScores(CBasePeakFinderResult& peaks,
                                      const CMassAnalyzerResult& formulas,
                                      const std::vector<int>& charges, Scores& sigmaIntensity,
                                      Scores& sigmaMass, Scores& sigma) const {
  return CalculateScores(peaks, CompositionsOf(formulas), charges, sigmaIntensity, sigmaMass,
                         sigma);
}

// Narrows the selection to the best formulas by one score and ranks all six columns anew. It
// clears flags but sets none, so repeated calls can sift by one criterion after another.
Code CFormulaScoring::Select_BestFormulas(
    Flags& selection, SELECTION_CRITERIUM criterion, unsigned int keep,
    const std::vector<AC>& formulas, const Scores& intensityResidual,
    const Scores& weightedResidual, const Scores& massDeviation, const Scores& spacingDeviation,
    const Scores& combined, const Scores& meanErrorPPM, Indices& rankIntensityResidual,
    Indices& rankWeightedResidual, Indices& rankMassDeviation, Indices& rankSpacingDeviation,
    Indices& rankCombined, Indices& rankMeanErrorPPM) const {
  // The criterion serves as an index into this array, so the order here has to agree with the
  // enumeration.
  const std::pair<const Scores&, Indices&> columns[] = {{intensityResidual, rankIntensityResidual},
                                                        {weightedResidual, rankWeightedResidual},
                                                        {massDeviation, rankMassDeviation},
                                                        {spacingDeviation, rankSpacingDeviation},
                                                        {combined, rankCombined},
                                                        {meanErrorPPM, rankMeanErrorPPM}};
  const std::size_t count = formulas.size();
  // The rank lists need their full size as well, even though they are written anew below.
  const auto fits = [&](const auto& column) {
    return column.first.size() == count && column.second.size() == count;
  };
  if (selection.size() != count || !std::ranges::all_of(columns, fits)) {
    return CQTXError::CFORMULASCORING_ARRAYSIZE;
  }
  // A criterion beyond the last one counts as the mean error in ppm.
  const Scores& deciding = columns[std::min<unsigned int>(criterion, MEAN_ERROR_PPM)].first;
  const auto distance = [&](std::size_t f) {
    // Errors may have either sign, and what counts is how far they are from 0. An unmatched
    // formula has mass errors of 0 and would win without the NaN.
    return IsMatched(intensityResidual[f]) ? std::abs(deciding[f]) : kRanksLast;
  };
  Scores selected;
  for (std::size_t f = 0; f < count; ++f) {
    if (selection[f]) selected.push_back(distance(f));
  }
  // Nothing can drop out here, and the ranks stay as the caller passed them.
  if (selected.size() == count && keep >= count) return CQTXError::QTX_OK;

  if (!selected.empty()) {
    // Points to the worst place that is still kept: keep = 3 of 10 gives index 2. A keep of 0
    // counts as 1, and one beyond the end as the last place.
    const auto last = selected.begin() + std::clamp<std::size_t>(keep, 1, selected.size()) - 1;
    std::ranges::nth_element(selected, last, AscendingNaNLast());
    for (std::size_t f = 0; f < count; ++f) {
      // Only formulas strictly worse than the limit go, so ties stay: of the distances 1, 2, 2 and
      // 5 with keep = 2, the limit is 2 and three remain. If fewer matched formulas are selected
      // than may be kept, the limit is NaN, nothing sorts behind it, and no flag is cleared.
      if (AscendingNaNLast()(*last, distance(f))) selection[f] = 0;
    }
  }
  // A formula without a match can still be selected, but it ranks behind the matched ones like
  // those that dropped out.
  const auto isLeft = [&](std::size_t f) {
    return selection[f] && IsMatched(intensityResidual[f]);
  };
  for (const auto& [scores, ranks] : columns) {
    if (const Code code = Rank(scores, ranks, isLeft); code != CQTXError::QTX_OK) return code;
  }
  return CQTXError::QTX_OK;
}

void CFormulaScoring::Mark_TooLargeMassErrorPPM(const Scores& errorsPPM, double limit,
                                                Flags& selection) const {
  // Replaces the selection passed in: 1 for an error within the limit, 0 for the others. With a
  // limit of 5, an error of -3 gives 1, while 5 itself and NaN give 0.
  selection.resize(errorsPPM.size());
  std::ranges::transform(errorsPPM, selection.begin(),
                         [&](double error) { return std::abs(error) < limit; });
}

}  // namespace ZELM::QTX
