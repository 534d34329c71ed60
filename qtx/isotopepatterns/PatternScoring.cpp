#include "qtx/isotopepatterns/PatternScoring.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/isotopepatterns/ChargeChains.h"
#include "qtx/isotopepatterns/internal/ChargeMap.h"
#include "qtx/isotopepatterns/internal/PatternMatch.h"
#include "qtx/numerics/filters1d/Morphology.h"
#include "qtx/numerics/internal/VectorSums.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Scoring = CPatternScoring<double, double>;
using Code = Scoring::E_ERRORCODES;
using Values = std::span<const double>;
using Rank = std::span<const unsigned int>;

// A pattern of fewer than two positions is not compared with anything.
double FOMWithoutComparison(std::size_t positions) { return positions == 0 ? 0.0 : 100.0; }

// The three highest positions. None when the order does not belong to a pattern of that size.
Rank HighestPositions(Rank rank, std::size_t positions) {
  const std::size_t count = std::min<std::size_t>(positions, 3);
  const auto fits = [=](unsigned int k) { return k < positions; };
  return rank.size() >= count && std::ranges::all_of(rank.first(count), fits) ? rank.first(count)
                                                                              : Rank();
}

// A pattern of at least two positions where it is compared with measured data.
struct Placement {
  Values mz;
  Values intensity;         // theoretical
  Rank highest;             // the three highest positions
  std::span<double> found;  // receives the measured intensities
};

// A pattern that is compared at one place after the other.
class MovingPattern {
 public:
  MovingPattern(Values mz, Values intensity)
      : m_mz(mz),
        m_intensity(intensity),
        m_rank(SortedRows(intensity, SortDirection::kDescending)),
        m_placed(mz.size()),
        m_found(mz.size()) {}

  // Valid until the next call.
  Placement MovedBy(double shift) {
    std::ranges::transform(m_mz, m_placed.begin(), [=](double mz) { return mz + shift; });
    return {m_placed, m_intensity, HighestPositions(m_rank, m_mz.size()), m_found};
  }

 private:
  Values m_mz, m_intensity;
  std::vector<unsigned int> m_rank;
  std::vector<double> m_placed, m_found;
};

// The factor s from measured intensities f to theoretical ones p that minimises
//
//   Σ (p - s f)² + n (s σ)²
//
// over the n positions: least squares, damped by the interference σ that each of them may have. The
// figure of merit is n over this minimum.
struct DampedFit {
  DampedFit(const Placement& pattern, double interference) {
    const Values found = pattern.found;
    const double n = static_cast<double>(found.size());
    scale = Dot(found, pattern.intensity) / (n * interference * interference + Dot(found, found));
    const double penalty = scale * interference * scale * interference;
    double residuals = 0.0;
    for (std::size_t k = 0; k < found.size(); ++k) {
      const double residual = pattern.intensity[k] - scale * found[k];
      residuals += residual * residual + penalty;
    }
    fom = residuals == 0.0 ? 0.0 : n / residuals;
  }

  double scale;
  double fom;
};

// Theoretical over measured intensity: of the first position if it is the highest, otherwise of
// those of the highest that count. Nothing when none was measured there.
template <class Counts>
std::optional<double> FindRatio(const Placement& pattern, Counts counts) {
  const Rank highest = pattern.highest;
  double theoretical = 0.0, measured = 0.0;
  for (const unsigned int k : highest[0] == 0 ? highest.first(1) : highest) {
    if (highest[0] != 0 && !counts(k)) continue;
    theoretical += pattern.intensity[k];
    measured += pattern.found[k];
  }
  if (measured == 0.0) return std::nullopt;
  return theoretical / measured;
}

// The margin lets a search begin below a peak that has moved a little.
std::int64_t StartBelow(Values mz, std::int64_t peak, double position) {
  return LastPeakBelow(mz, peak, position - 0.05);
}

// Calls visit(peak, distance) for the peaks from start to end that lie within reach.
template <class Visit>
void Around(Values mz, double position, double reach, std::int64_t start, std::int64_t end,
            Visit visit) {
  end = std::min(end, std::ssize(mz));
  for (auto i = FirstPeakFrom(mz, start, position - reach); i < end && mz[i] <= position + reach;
       ++i) {
    visit(i, std::abs(mz[i] - position));
  }
}

// The levels of both figures of merit.
struct Interference {
  double current;
  double initial;
};

// The highest peaks one spacing before the pattern, and between its isotopes. Its positions are
// those of the isotopes and of the gaps between them; if there are but two, both are isotopes.
Interference FindInterference(const ScoredPeaks& peaks, std::int64_t start, Values patternMZ,
                              double tolerance) {
  constexpr double kShareOfValleys = 0.1;
  Interference level{peaks.noise, peaks.noise};
  if (patternMZ.size() < 2) return level;
  const double n = static_cast<double>(patternMZ.size());
  const double spacing = patternMZ[patternMZ.size() > 2 ? 2 : 1] - patternMZ[0];
  const auto raise = [](double& value, double to) { value = std::max(value, to); };

  const double before = patternMZ[0] - spacing;
  Around(peaks.mz, before, spacing, StartBelow(peaks.mz, start, before), peaks.end,
         [&](auto i, double distance) {
           if (distance >= tolerance) return;
           raise(level.current, peaks.intensity[i] / n);
           raise(level.initial, peaks.initialIntensity[i] / n);
         });
  for (std::size_t k = 0; k < patternMZ.size(); k += 2) {
    Around(peaks.mz, patternMZ[k], spacing, start, peaks.end, [&](auto i, double distance) {
      if (spacing / 3.0 < distance && distance < 2.0 * spacing / 3.0) {
        raise(level.current, kShareOfValleys * peaks.intensity[i]);
      }
      if (spacing / 5.0 < distance && distance < 4.0 * spacing / 5.0) {
        raise(level.initial, peaks.initialIntensity[i]);
      }
    });
  }
  return level;
}

double FractionOfSmallPeaks(const ScoredPeaks& peaks, std::int64_t start, double position,
                            double height) {
  double all = 0.0, small = 0.0;
  Around(peaks.mz, position, 0.75, start, std::ssize(peaks.mz), [&](auto i, double) {
    ++all;
    small += peaks.initialIntensity[i] < height;
  });
  return all > 0.0 ? small / all : 1.0;
}

// Finds the intensities at the positions, and gives by how much their peaks miss the isotopes.
WeightedSpread MeasurePositions(const ScoredPeaks& peaks, std::int64_t start, double tolerance,
                                const Placement& pattern) {
  WeightedSpread deviations;
  for (std::size_t k = 0; k < pattern.mz.size(); ++k) {
    const std::int64_t peak = NearestPeak(peaks.mz, start, pattern.mz[k], tolerance);
    pattern.found[k] = peak < 0 ? 0.0 : peaks.intensity[peak];
    if (pattern.intensity[k] > 0.0) {
      deviations.Add(peak < 0 ? 0.0 : peaks.mz[peak] - pattern.mz[k], pattern.intensity[k]);
    }
  }
  return deviations;
}

// The match of a pattern where it stands, without shift, width and peaks.
//
// 1. As many of its isotopes as stand above the noise, from 2 to 4, have to be found in a row. A
//    pattern of two positions has no gaps and counts as one isotope; step 4 asks for both.
// 2. The intensities nearest to its positions are scaled onto it. Those halfway between the
//    isotopes should be 0: what is measured there counts as a residual.
// 3. Peaks of others between the isotopes and before the first raise the interference.
// 4. Both of its highest positions have to stand clear of the noise, in the data and in theory.
PatternMatch MatchPlacement(const ScoredPeaks& peaks, const Placement& pattern) {
  constexpr double kVisible = 5.0, kSignificant = 1.5;  // times the noise
  PatternMatch match;
  if (peaks.mz.empty()) return match;
  const std::size_t n = pattern.mz.size(), size = peaks.mz.size();
  const std::int64_t start =
      StartBelow(peaks.mz, std::min<std::size_t>(peaks.first, size - 1), pattern.mz[0]);
  unsigned int run, expectedRun;
  CChargeChains<double, double>().LargestMatchingChain(
      peaks.mz.data(), peaks.intensity, start, size - 1, pattern.mz.data(),
      pattern.intensity.data(), n, kVisible * peaks.noise, peaks.tolerance, true, true, run,
      expectedRun);
  if (run < std::clamp(expectedRun, n < 3 ? 1u : 2u, 4u)) return match;

  const unsigned int charge =
      n < 3 ? 1 : RoundedCharge(kPeptideIsotopeDistance / (pattern.mz[2] - pattern.mz[0]));
  const double tolerance = ToleranceAtCharge(peaks.tolerance, charge);
  const WeightedSpread deviations = MeasurePositions(peaks, start, tolerance, pattern);
  if (deviations.Weights() != 0.0) {
    match.mzCorrection = deviations.Mean();
    match.mzStdDev = deviations.StdDev();
  }

  const Rank highest = pattern.highest;
  const auto ratio = FindRatio(pattern, [&](unsigned int k) {
    return peaks.mzLow < pattern.mz[k] && pattern.mz[k] < peaks.mzHigh;
  });
  if (!ratio) {
    if (highest[0] == 0) match.ratio = -1.0;
    return match;
  }
  match.ratio = *ratio;

  const Interference level = FindInterference(peaks, start, pattern.mz, tolerance);
  const DampedFit fit(pattern, level.current);
  const double overlap = Dot(pattern.found, pattern.intensity);
  match.scale = fit.scale;
  match.scaleLS =
      overlap != 0.0 ? Dot(pattern.intensity, pattern.intensity) / overlap : match.scale;
  const auto isSignificant = [&](unsigned int k) {
    return pattern.intensity[k] > kSignificant * peaks.noise * match.scaleLS &&
           pattern.found[k] > kSignificant * peaks.noise;
  };
  if (isSignificant(highest[0]) && isSignificant(highest[1])) {
    match.fom = fit.fom;
    match.fomVar = DampedFit(pattern, level.initial).fom;
  }
  match.fractionSmallerPeaks =
      FractionOfSmallPeaks(peaks, start, pattern.mz[highest[0]], 1.2 / match.scaleLS);
  return match;
}

// Adds the peaks that stand at the isotopes of a pattern, and their mean width.
void CollectAnalyzedPeaks(const ScoredPeaks& peaks, const Placement& pattern, PatternMatch& match) {
  std::vector<double> masses, intensities, areas;
  for (auto* values : {&masses, &intensities, &areas}) values->reserve(pattern.mz.size());
  WeightedSpread widths;
  for (std::size_t k = 0; k < pattern.mz.size(); ++k) {
    const double share = pattern.intensity[k];
    if (share == 0.0) continue;
    const std::int64_t i = NearestPeak(peaks.mz, 0, pattern.mz[k], peaks.tolerance);
    masses.push_back(i < 0 ? pattern.mz[k] : peaks.mz[i]);
    const double height = intensities.emplace_back(i < 0 ? 0.0 : peaks.intensity[i]);
    areas.push_back(peaks.area && height != 0.0 ? peaks.area[i] * share / height : 0.0);
    if (peaks.width && i >= 0) widths.Add(peaks.width[i], share);
  }
  match.matched.Set_Masses(masses);
  match.matched.Set_Intensities(intensities);
  if (peaks.area) match.matched.Set_Area(areas);
  if (widths.Weights() != 0.0) match.meanWidth = widths.Mean();
}

// The arguments of the public operations. Without one of the first three arrays there are no peaks.
ScoredPeaks PeaksOf(const double* mz, const double* intensity, const double* initialIntensity,
                    const double* area, const double* width, unsigned int peaks, double mzLow,
                    double mzHigh, unsigned int first, unsigned int end, double noise,
                    double tolerance) {
  return {.mz = mz && intensity && initialIntensity ? Values(mz, peaks) : Values(),
          .intensity = intensity,
          .initialIntensity = initialIntensity,
          .area = area,
          .width = width,
          .mzLow = mzLow,
          .mzHigh = mzHigh,
          .first = first,
          .end = end,
          .tolerance = tolerance,
          .noise = noise};
}

struct ProfileFit {
  double fom = 0.0, scale = 0.0, ratio = 0.0, slope = 0.0;
};

// The points first to last of a profile.
struct ProfileRange {
  const double* profile;
  const CCalibrator& calibrator;
  unsigned int first, last;
};

ProfileFit FitProfile(const ProfileRange& range, const Placement& pattern, double interference) {
  const auto& [profile, calibrator, first, last] = range;
  for (std::size_t k = 0; k < pattern.mz.size(); ++k) {
    // The end points reach one point further.
    const double index = calibrator.MassToDIndex(pattern.mz[k]);
    const bool isInside =
        profile && first <= last && first - 1.0 <= std::trunc(index) && std::trunc(index) <= last;
    pattern.found[k] = isInside ? ValueAtIndex({profile + first, last - first + std::size_t{1}},
                                               std::max(index - first, 0.0))
                                : 0.0;
  }
  const auto ratio = FindRatio(pattern, [](unsigned int) { return true; });
  if (!ratio) return {.ratio = -1.0};
  const DampedFit fit(pattern, interference);
  const double squares = Dot(pattern.found, pattern.found);
  return {.fom = fit.fom,
          .scale = fit.scale,
          .ratio = *ratio,
          .slope = squares != 0.0 ? Dot(pattern.found, pattern.intensity) / squares : fit.scale};
}

// The running maximum of the points first to last, over a window of that width in m/z.
std::vector<double> Dilated(const double* profile, const CCalibrator& calibrator, int first,
                            int last, double window) {
  std::vector<double> values(profile + first, profile + last + 1);
  const auto size = static_cast<int>(values.size());
  std::vector<int> widths;
  for (std::int64_t covered = 0; covered <= size; covered += widths.back()) {
    const int start = first + static_cast<int>(std::min<std::int64_t>(covered, size - 1));
    const int end = calibrator.MassToIndex(calibrator.IndexToMass(start) + window);
    // A calibrator may know no points behind the last, so that the windows would shrink there.
    const bool keepsWidth = end >= last && !widths.empty();
    const auto points = std::clamp<std::int64_t>(std::int64_t{end} - start, 1, size);
    widths.push_back(keepsWidth ? widths.back() : static_cast<int>(points - 1 + points % 2));
  }
  const CMorphologyCoreAlgorithms<double> morphology;
  if (morphology.Dilation1DVariableWidthFlatSE(values, widths) !=
      CMorphology<double>::MORPHOLOGY_OK) {
    morphology.Dilation1DFixedFlatSE(values, widths.front());
  }
  return values;
}

}  // namespace

PatternMatch internal::MatchPattern(const ScoredPeaks& peaks, Values patternMZ,
                                    Values patternIntensity, unsigned int anchor,
                                    double spacingsBelow, double spacingsAbove) {
  PatternMatch best;
  const Values mz = peaks.mz;
  const std::size_t n = patternMZ.size();
  if (anchor >= mz.size()) return best;
  if (n < 2) {
    best.fom = best.fomVar = FOMWithoutComparison(n);
    return best;
  }

  const bool isZeroFilled = n >= 3 && patternIntensity[1] == 0.0;
  const double spacing = patternMZ[isZeroFilled ? 2 : 1] - patternMZ[0];
  std::size_t low = anchor, high = anchor;
  while (low > 0 && mz[low - 1] > mz[anchor] - (spacingsBelow + 0.5) * spacing) --low;
  while (high + 1 < mz.size() && mz[high + 1] < mz[anchor] + (spacingsAbove + 0.5) * spacing) {
    ++high;
  }

  MovingPattern pattern(patternMZ, patternIntensity);
  for (std::size_t peak = low; peak <= high; ++peak) {
    const double shift = mz[peak] - mz[anchor];
    if (peaks.movesByIsotopes && std::abs(std::remainder(shift, spacing)) >= peaks.tolerance)
      continue;
    const Placement placement = pattern.MovedBy(shift);
    if (peaks.keepsAnchor && NearestPeak(placement.mz, 0, mz[anchor], peaks.tolerance) < 0)
      continue;
    PatternMatch match = MatchPlacement(peaks, placement);
    if (!(match.fom > best.fom)) continue;
    best = std::move(match);
    best.shift = shift + best.mzCorrection;
  }
  if (best.fom > 0.0) CollectAnalyzedPeaks(peaks, pattern.MovedBy(best.shift), best);
  return best;
}

Code Scoring::FOMSingleMatch(const double* mz, const double* intensity,
                             const double* initialIntensity, double mzLow, double mzHigh,
                             unsigned int first, unsigned int end, unsigned int peaks,
                             const std::vector<double>& patternMZ,
                             const std::vector<double>& patternIntensity,
                             const std::vector<unsigned int>& rank, double tolerance, double noise,
                             double& fom, double& fomVar, double& scale, double& ratio,
                             double& scaleLS, double& mzCorrection, double& mzStdDev,
                             double& fractionSmallerPeaks) {
  const std::size_t n = patternMZ.size();
  const Rank highest = HighestPositions(rank, n);
  if (n != patternIntensity.size() || (n >= 2 && highest.empty())) return SCORING_PATTERN_SIZES;
  if (n < 2) {
    fom = fomVar = FOMWithoutComparison(n);
    return SCORING_OK;
  }
  std::vector<double> found(n);
  const PatternMatch match =
      MatchPlacement(PeaksOf(mz, intensity, initialIntensity, nullptr, nullptr, peaks, mzLow,
                             mzHigh, first, end, noise, tolerance),
                     {patternMZ, patternIntensity, highest, found});
  fom = match.fom;
  fomVar = match.fomVar;
  scale = match.scale;
  ratio = match.ratio;
  scaleLS = match.scaleLS;
  mzCorrection = match.mzCorrection;
  mzStdDev = match.mzStdDev;
  fractionSmallerPeaks = match.fractionSmallerPeaks;
  return SCORING_OK;
}

Code Scoring::FOMMatch(const double* mz, const double* intensity, const double* initialIntensity,
                       const double* area, const double* width, unsigned int peaks, double mzLow,
                       double mzHigh, unsigned int first, unsigned int end, unsigned int anchor,
                       const std::vector<double>& patternMZ,
                       const std::vector<double>& patternIntensity, double noise, double tolerance,
                       double spacingsBelow, double spacingsAbove, double& fom, double& fomVar,
                       double& scale, double& ratio, double& scaleLS, double& shiftPattern,
                       double& mzCorrection, double& mzStdDev, double& meanWidth,
                       double& fractionSmallerPeaks, CIsotopePatternAttributes& matched) {
  fom = fomVar = scale = shiftPattern = mzCorrection = mzStdDev = 0.0;
  if (patternMZ.size() != patternIntensity.size()) return SCORING_PATTERN_SIZES;
  PatternMatch match =
      MatchPattern(PeaksOf(mz, intensity, initialIntensity, area, width, peaks, mzLow, mzHigh,
                           first, end, noise, tolerance),
                   patternMZ, patternIntensity, anchor, spacingsBelow, spacingsAbove);
  fom = match.fom;
  fomVar = match.fomVar;
  if (match.matched.Get_Masses().empty()) return SCORING_OK;
  scale = match.scale;
  ratio = match.ratio;
  scaleLS = match.scaleLS;
  shiftPattern = match.shift;
  mzCorrection = match.mzCorrection;
  mzStdDev = match.mzStdDev;
  meanWidth = match.meanWidth;
  fractionSmallerPeaks = match.fractionSmallerPeaks;
  matched = std::move(match.matched);
  return SCORING_OK;
}

Code Scoring::FOMSingleMatchProfil(const double* profile, const CCalibrator& calibrator,
                                   unsigned int first, unsigned int last,
                                   const std::vector<double>& patternMZ,
                                   const std::vector<double>& patternIntensity,
                                   const std::vector<unsigned int>& rank, double noise, double& fom,
                                   double& scale, double& ratio, double& slope) {
  const std::size_t n = patternMZ.size();
  const Rank highest = HighestPositions(rank, n);
  if (n != patternIntensity.size() || (n >= 2 && highest.empty())) return SCORING_PATTERN_SIZES;
  if (n < 2) {
    fom = FOMWithoutComparison(n);
    return SCORING_OK;
  }
  std::vector<double> found(n);
  const ProfileFit fit = FitProfile({profile, calibrator, first, last},
                                    {patternMZ, patternIntensity, highest, found}, noise);
  fom = fit.fom;
  scale = fit.scale;
  ratio = fit.ratio;
  slope = fit.slope;
  return SCORING_OK;
}

Code Scoring::FOMMatchProfil(const double* profile, const CCalibrator& calibrator,
                             unsigned int first, unsigned int last,
                             const std::vector<double>& patternMZ,
                             const std::vector<double>& patternIntensity, unsigned int charge,
                             double extentBelow, double extentAbove, double& fom, double& scale,
                             double& ratio, double& slope, double& shift) {
  constexpr double kMostSteps = 1e5;
  const std::size_t n = patternMZ.size();
  if (n < 2) {
    fom = FOMWithoutComparison(n);
    return SCORING_OK;
  }
  calibrator.ClearCalibrationError();
  const double below = extentBelow / charge, above = extentAbove / charge;
  const double range = std::abs(below) + std::abs(above);
  double step = 0.0;
  if (charge == 0 || calibrator.IndexWidthToMass(patternMZ[0], 0.25, step) != CQTXError::QTX_OK ||
      !(step > 0.0) || !std::isfinite(range)) {
    return SCORING_NO_STEP;
  }
  step = std::max(step, range / kMostSteps);
  if (n != patternIntensity.size()) return SCORING_PATTERN_SIZES;
  if (!profile || first > last || last >= std::numeric_limits<int>::max()) return SCORING_OK;

  const double third = 1.0 / (3.0 * charge);  // of the spacing
  const std::vector<double> dilated = Dilated(profile, calibrator, first, last, third);
  const auto highestAround = [&](double mz) {
    return dilated[std::clamp<std::int64_t>(calibrator.MassToIndex(mz), first, last) - first];
  };
  MovingPattern pattern(patternMZ, patternIntensity);
  double worst = std::numeric_limits<double>::infinity();
  for (double trialShift = -below; trialShift < above; trialShift += step) {
    const Placement placement = pattern.MovedBy(trialShift);
    double between = 0.0;
    for (std::size_t k = 0; k < n; k += 2) {
      between = std::max({between, highestAround(placement.mz[k] + third),
                          highestAround(placement.mz[k] + 2.0 * third)});
    }
    const ProfileFit fit = FitProfile({profile, calibrator, first, last}, placement, 0.1 * between);
    if (fit.fom > 0.0) worst = std::min(worst, fit.fom);
    if (!(fit.fom > fom)) continue;
    fom = fit.fom;
    scale = fit.scale;
    ratio = fit.ratio;
    slope = fit.slope;
    shift = trialShift;
  }
  if (std::isfinite(worst)) fom -= worst;
  return SCORING_OK;
}

}  // namespace ZELM::QTX
