#include "qtx/isotopepatterns/PatternScoring.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>

#include "qtx/calibration/Calibrator.h"
#include "qtx/isotopepatterns/internal/ChargeMap.h"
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

// The least-squares factor from measured to theoretical intensities, damped by the interference.
struct DampedFit {
  DampedFit(Values pattern, Values found, double interference) {
    const double n = static_cast<double>(pattern.size());
    scale = Dot(found, pattern) / (n * interference * interference + Dot(found, found));
    const double penalty = scale * interference * scale * interference;
    double residuals = 0.0;
    for (std::size_t k = 0; k < pattern.size(); ++k) {
      const double residual = pattern[k] - scale * found[k];
      residuals += residual * residual + penalty;
    }
    fom = residuals == 0.0 ? 0.0 : n / residuals;
  }

  double scale;
  double fom;
};

// Theoretical over measured intensity: of the first position if it is the highest, otherwise of
// those of the highest that count. False when nothing was measured there.
template <class Counts>
bool FindRatio(Values pattern, Values found, Rank highest, Counts counts, double& ratio) {
  double theoretical = 0.0, measured = 0.0;
  for (const unsigned int k : highest[0] == 0 ? highest.first(1) : highest) {
    if (highest[0] != 0 && !counts(k)) continue;
    theoretical += pattern[k];
    measured += found[k];
  }
  ratio = measured == 0.0 ? 0.0 : theoretical / measured;
  return measured != 0.0;
}

struct PeakList {
  // The margin lets a search begin below a peak that has moved a little.
  std::int64_t StartBelow(std::int64_t peak, double position) const {
    return LastPeakBelow(mz, peak, position - 0.05);
  }

  // Calls visit(peak, distance) for the peaks from start to end that lie within reach.
  template <class Visit>
  void Around(double position, double reach, std::int64_t start, std::int64_t end,
              Visit visit) const {
    end = std::min(end, std::ssize(mz));
    for (auto i = FirstPeakFrom(mz, start, position - reach); i < end && mz[i] <= position + reach;
         ++i) {
      visit(i, std::abs(mz[i] - position));
    }
  }

  Values mz;
  const double* intensity;
  const double* initialIntensity;
};

// The levels of both figures of merit.
struct Interference {
  double current;
  double initial;
};

// The highest peaks one spacing before the pattern, and between its isotopes.
Interference FindInterference(const PeakList& list, std::int64_t start, std::int64_t end,
                              Values patternMZ, double tolerance, double noise) {
  constexpr double kShareOfValleys = 0.1;
  Interference level{noise, noise};
  if (patternMZ.size() <= 2) return level;
  const double n = static_cast<double>(patternMZ.size());
  const double spacing = patternMZ[2] - patternMZ[0];
  const auto raise = [](double& value, double to) { value = std::max(value, to); };

  const double before = 2.0 * patternMZ[0] - patternMZ[2];
  list.Around(before, spacing, list.StartBelow(start, before), end, [&](auto i, double distance) {
    if (distance >= tolerance) return;
    raise(level.current, list.intensity[i] / n);
    raise(level.initial, list.initialIntensity[i] / n);
  });
  for (std::size_t k = 0; k < patternMZ.size(); k += 2) {
    list.Around(patternMZ[k], spacing, start, end, [&](auto i, double distance) {
      if (spacing / 3.0 < distance && distance < 2.0 * spacing / 3.0) {
        raise(level.current, kShareOfValleys * list.intensity[i]);
      }
      if (spacing / 5.0 < distance && distance < 4.0 * spacing / 5.0) {
        raise(level.initial, list.initialIntensity[i]);
      }
    });
  }
  return level;
}

double FractionOfSmallPeaks(const PeakList& list, std::int64_t start, double position,
                            double height) {
  double all = 0.0, small = 0.0;
  list.Around(position, 0.75, start, std::ssize(list.mz), [&](auto i, double) {
    ++all;
    small += list.initialIntensity[i] < height;
  });
  return all > 0.0 ? small / all : 1.0;
}

// The peaks that stand at the isotopes of a pattern. Returns their mean width.
double CollectAnalyzedPeaks(const PeakList& list, const double* area, const double* width,
                            Values patternMZ, Values pattern, double tolerance,
                            CIsotopePatternAttributes& matched) {
  std::vector<double> masses, intensities, areas;
  for (auto* values : {&masses, &intensities, &areas}) values->reserve(pattern.size());
  WeightedSpread widths;
  for (std::size_t k = 0; k < pattern.size(); ++k) {
    if (pattern[k] == 0.0) continue;
    const std::int64_t i = NearestPeak(list.mz, 0, patternMZ[k], tolerance);
    masses.push_back(i < 0 ? patternMZ[k] : list.mz[i]);
    const double height = intensities.emplace_back(i < 0 ? 0.0 : list.intensity[i]);
    areas.push_back(area && height != 0.0 ? area[i] * pattern[k] / height : 0.0);
    if (width && i >= 0) widths.Add(width[i], pattern[k]);
  }
  matched.Set_Masses(masses);
  matched.Set_Intensities(intensities);
  if (area) matched.Set_Area(areas);
  return widths.Weights() != 0.0 ? widths.Mean() : 0.0;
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

void Scoring::RankPositions(const std::vector<double>& patternIntensity) {
  m_rank.resize(patternIntensity.size());
  std::iota(m_rank.begin(), m_rank.end(), 0u);
  std::ranges::stable_sort(m_rank, DescendingNaNLast(),
                           [&](unsigned int k) { return patternIntensity[k]; });
}

void Scoring::Place(const std::vector<double>& patternMZ, double shift) {
  m_placed = patternMZ;
  for (double& position : m_placed) position += shift;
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
  constexpr double kVisible = 5.0;      // times the noise
  constexpr double kSignificant = 1.5;  // times the noise
  const std::size_t n = patternMZ.size();
  const Rank highest = HighestPositions(rank, n);
  if (n != patternIntensity.size() || (n >= 2 && highest.empty())) return SCORING_PATTERN_SIZES;
  fom = fomVar = n < 2 ? FOMWithoutComparison(n) : 0.0;
  if (n < 2 || peaks == 0 || !mz || !intensity || !initialIntensity) return SCORING_OK;

  const PeakList list{{mz, peaks}, intensity, initialIntensity};
  const std::int64_t start = list.StartBelow(std::min(first, peaks - 1), patternMZ[0]);
  unsigned int run, expectedRun;
  m_chains.LargestMatchingChain(mz, intensity, start, peaks - 1, patternMZ.data(),
                                patternIntensity.data(), n, kVisible * noise, tolerance, true, true,
                                run, expectedRun);
  if (run < std::clamp(expectedRun, 2u, 4u)) return SCORING_OK;

  const unsigned int charge =
      n < 3 ? 1 : RoundedCharge(kPeptideIsotopeDistance / (patternMZ[2] - patternMZ[0]));
  tolerance = ToleranceAtCharge(tolerance, charge);
  m_found.resize(n);
  WeightedSpread deviations;
  for (std::size_t k = 0; k < n; ++k) {
    const std::int64_t peak = NearestPeak(list.mz, start, patternMZ[k], tolerance);
    m_found[k] = peak < 0 ? 0.0 : intensity[peak];
    if (patternIntensity[k] > 0.0) {
      deviations.Add(peak < 0 ? 0.0 : mz[peak] - patternMZ[k], patternIntensity[k]);
    }
  }
  mzCorrection = deviations.Weights() != 0.0 ? deviations.Mean() : 0.0;
  if (deviations.Weights() != 0.0) mzStdDev = deviations.StdDev();

  const auto isInside = [&](unsigned int k) {
    return mzLow < patternMZ[k] && patternMZ[k] < mzHigh;
  };
  if (!FindRatio(patternIntensity, m_found, highest, isInside, ratio)) {
    if (highest[0] == 0) ratio = -1.0;
    return SCORING_OK;
  }

  const Interference level = FindInterference(list, start, end, patternMZ, tolerance, noise);
  const DampedFit fit(patternIntensity, m_found, level.current);
  const double overlap = Dot(m_found, patternIntensity);
  scale = fit.scale;
  scaleLS = overlap != 0.0 ? Dot(patternIntensity, patternIntensity) / overlap : scale;
  const auto isSignificant = [&](unsigned int k) {
    return patternIntensity[k] > kSignificant * noise * scaleLS &&
           m_found[k] > kSignificant * noise;
  };
  if (isSignificant(highest[0]) && isSignificant(highest[1])) {
    fom = fit.fom;
    fomVar = DampedFit(patternIntensity, m_found, level.initial).fom;
  }
  fractionSmallerPeaks = FractionOfSmallPeaks(list, start, patternMZ[highest[0]], 1.2 / scaleLS);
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
  const std::size_t n = patternMZ.size();
  if (n != patternIntensity.size()) return SCORING_PATTERN_SIZES;
  if (anchor >= peaks || !mz) return SCORING_OK;
  if (n < 2) {
    fom = fomVar = FOMWithoutComparison(n);
    return SCORING_OK;
  }

  const bool isZeroFilled = n >= 3 && patternIntensity[1] == 0.0;
  const double spacing = patternMZ[isZeroFilled ? 2 : 1] - patternMZ[0];
  unsigned int low = anchor, high = anchor;
  while (low > 0 && mz[low - 1] > mz[anchor] - (spacingsBelow + 0.5) * spacing) --low;
  while (high + 1 < peaks && mz[high + 1] < mz[anchor] + (spacingsAbove + 0.5) * spacing) ++high;

  RankPositions(patternIntensity);
  double bestShift = 0.0;
  for (unsigned int peak = low; peak <= high; ++peak) {
    struct {
      double fom, fomVar, scale, ratio, scaleLS, correction, stdDev, fraction;
    } trial{};
    const double shift = mz[peak] - mz[anchor];
    if (std::abs(std::remainder(shift, spacing)) > tolerance) continue;
    Place(patternMZ, shift);
    FOMSingleMatch(mz, intensity, initialIntensity, mzLow, mzHigh, first, end, peaks, m_placed,
                   patternIntensity, m_rank, tolerance, noise, trial.fom, trial.fomVar, trial.scale,
                   trial.ratio, trial.scaleLS, trial.correction, trial.stdDev, trial.fraction);
    if (!(trial.fom > fom)) continue;
    fom = trial.fom;
    fomVar = trial.fomVar;
    scale = trial.scale;
    ratio = trial.ratio;
    scaleLS = trial.scaleLS;
    mzCorrection = trial.correction;
    mzStdDev = trial.stdDev;
    fractionSmallerPeaks = trial.fraction;
    bestShift = shift;
  }
  if (fom == 0.0) return SCORING_OK;

  shiftPattern = bestShift + mzCorrection;
  Place(patternMZ, shiftPattern);
  meanWidth = CollectAnalyzedPeaks({{mz, peaks}, intensity, initialIntensity}, area, width,
                                   m_placed, patternIntensity, tolerance, matched);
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
  fom = n < 2 ? FOMWithoutComparison(n) : 0.0;
  if (n < 2) return SCORING_OK;

  m_found.assign(n, 0.0);
  for (std::size_t k = 0; profile && first <= last && k < n; ++k) {
    // The end points reach one point further.
    const double index = calibrator.MassToDIndex(patternMZ[k]);
    if (first - 1.0 <= std::trunc(index) && std::trunc(index) <= last) {
      m_found[k] = ValueAtIndex({profile + first, last - first + std::size_t{1}},
                                std::max(index - first, 0.0));
    }
  }
  if (!FindRatio(
          patternIntensity, m_found, highest, [](unsigned int) { return true; }, ratio)) {
    ratio = -1.0;
    return SCORING_OK;
  }
  const DampedFit fit(patternIntensity, m_found, noise);
  const double squares = Dot(m_found, m_found);
  fom = fit.fom;
  scale = fit.scale;
  slope = squares != 0.0 ? Dot(m_found, patternIntensity) / squares : scale;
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
  RankPositions(patternIntensity);
  double worst = std::numeric_limits<double>::infinity();
  for (double trialShift = -below; trialShift < above; trialShift += step) {
    Place(patternMZ, trialShift);
    double between = 0.0;
    for (std::size_t k = 0; k < n; k += 2) {
      between = std::max(
          {between, highestAround(m_placed[k] + third), highestAround(m_placed[k] + 2.0 * third)});
    }
    struct {
      double fom, scale, ratio, slope;
    } trial{};
    FOMSingleMatchProfil(profile, calibrator, first, last, m_placed, patternIntensity, m_rank,
                         0.1 * between, trial.fom, trial.scale, trial.ratio, trial.slope);
    if (trial.fom > 0.0) worst = std::min(worst, trial.fom);
    if (!(trial.fom > fom)) continue;
    fom = trial.fom;
    scale = trial.scale;
    ratio = trial.ratio;
    slope = trial.slope;
    shift = trialShift;
  }
  if (std::isfinite(worst)) fom -= worst;
  return SCORING_OK;
}

}  // namespace ZELM::QTX
