/*
 * Places theoretical patterns on measured peaks and decides whether the spectrum supports them
 * there. The significance test turns the masses of a pattern into data points, so a pattern has to
 * be moved to its place before it is tested. It compares the measured curve with the noise, and
 * the residual curve with the measured one. The correlation only proposes a shift and leaves the
 * pattern as it is.
 */
#include "qtx/kirn/internal/search/PatternPlacement.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace ZELM::QTX::internal {
namespace {

// The window is cut at both ends of the data, and the sum is divided by the points that remain:
// centre 1 with reach 2 averages the four points 0 to 3. The centre itself must be a valid index.
double MeanIntensityAround(const std::vector<double>& intensities, int centre, int reach) {
  const int first = std::max(centre - reach, 0);
  const int last = centre + std::min(reach, static_cast<int>(intensities.size()) - 1 - centre);
  return std::accumulate(intensities.begin() + first, intensities.begin() + last + 1, 0.0) /
         (last - first + 1);
}

bool IsPatternSignificant(const CKirnInputData& data, KirnKind::Significance significance,
                          const tagKirnPattern& pattern, double snRatio, int reachOfPeak) {
  constexpr int kReach = 2;
  const std::vector<double>& noise = *data.m_pAverageDeviations;
  const auto pointOf = [&](int k) {
    return data.m_pCalibrator->MassToIndex(pattern.massesTheory[k]);
  };
  const auto measuredAt = [&](int point) {
    return MeanIntensityAround(data.m_intensitiesData, point, kReach);
  };
  const int count = static_cast<int>(pattern.massesTheory.size());
  const int highest = pattern.indexMostIntensiveTheoryPeak;
  const int top = pointOf(highest);
  // Written as a negated comparison so that a value that is not a number is rejected too. The
  // pattern must have at least one peak by now.
  if (!(measuredAt(top) >= snRatio * pattern.intensitiesTheory[highest] * noise[top])) return false;

  const bool isStrict = significance == KirnKind::Significance::kStrict;
  const auto isLeftBelow = [&](int point, double share) {
    return MeanIntensityAround(data.m_intensitiesResidual, point, kReach) <
           share * measuredAt(point);
  };
  // The neighbour is the peak before the highest one, or the second when the highest is the first.
  // A pattern of a single peak is its own neighbour.
  const int neighbour = pointOf(highest > 0 ? highest - 1 : std::min(1, count - 1));
  if (isLeftBelow(neighbour, 0.2)) return false;
  // If 30 of 100 are left at both peaks, the strict test fails and the other passes. Without
  // strictness, a pattern of charge 1 may even have less than a fifth left at its highest peak.
  if (isStrict ? isLeftBelow(neighbour, 0.5) || isLeftBelow(top, 0.5)
               : pattern.charge != 1 && isLeftBelow(top, 0.2))
    return false;

  for (int k = 0; k < count; ++k) {
    const int point = std::max(std::min(pointOf(k), data.n_data_points - 2), 0);
    // With a ratio of 4, noise of 10 and a share of 0.5, the expected height is 20: the point
    // itself may fall to 0, but the mean around it only to 10. For small shares both limits drop
    // below zero, so weak isotopes seldom decide.
    const double expected = snRatio * noise[point] * pattern.intensitiesTheory[k];
    if (data.m_intensitiesData[point] < expected - 2.0 * noise[point] ||
        MeanIntensityAround(data.m_intensitiesData, point, reachOfPeak) < expected - noise[point]) {
      return false;
    }
  }
  return true;
}

}  // namespace

void ShiftTheoryToMass(tagKirnPattern& pattern, double mass) {
  // Taken before the loop, which changes the first mass as well. One shift for all peaks keeps
  // their distances.
  const double shift = mass - pattern.massesTheory.front();
  for (double& value : pattern.massesTheory) value += shift;
}

void AlignTheoryToMonoPeak(tagKirnPattern& pattern, const KirnPeakList& peaks, int peak) {
  pattern.peakIndexMonoIsotopicPeak = peak;
  ShiftTheoryToMass(pattern, peaks[peak].mass);
}

bool IsPatternSignificantTOF(const CKirnInputData& data, const KirnSettings& settings,
                             const tagKirnPattern& pattern) {
  // Reach 4 averages up to nine points for each peak, against five in the other test.
  return IsPatternSignificant(data, settings.kind.significance, pattern, 1.5, 4);
}

bool IsPatternSignificantHalvorn(const CKirnInputData& data, const KirnSettings& settings,
                                 const tagKirnPattern& pattern) {
  return IsPatternSignificant(data, settings.kind.significance, pattern, settings.threshSN, 2);
}

double CrossCorrelationShift(const tagKirnPattern& pattern, const KirnPeakList& peaks, int start,
                             double tolerance) {
  const std::vector<double>& masses = pattern.massesTheory;
  if (masses.size() < 2 || !(masses[1] > masses[0])) return 0.0;
  const double spacing = masses[1] - masses[0];
  const double reach = masses[pattern.indexMostIntensiveTheoryPeak] - masses[0] + spacing;

  // The lower end of the window follows the start peak, the upper end the present place of the
  // pattern, so the pattern should already sit on that peak. The peaks have to be sorted by mass.
  // The extra 1.1 leaves room for the one step upward.
  int begin = start;
  while (begin > 0 && peaks[begin].mass > peaks[start].mass - reach) --begin;
  int end = begin;
  while (end < peaks.Size() && peaks[end].mass < masses.back() + 1.1 + tolerance) ++end;

  // However uneven the spacing is, the highest peak is no more isotopes away than its number says.
  const double mostSteps = std::min((reach + 0.0001) / spacing, masses.size() + 1.0);
  double best = 0.0, shift = 0.0;
  // If the second peak is the highest, the reach is two spacings and the trials run from one up to
  // two down. The small addition to the reach keeps rounding from losing the last one.
  for (int steps = -1; steps <= mostSteps; ++steps) {
    const double trial = -steps * spacing;
    double overlap = 0.0;
    for (int i = begin; i < end; ++i) {
      for (std::size_t k = 0; k < masses.size(); ++k) {
        // Take heights of 0.6, 1.0, 0.8 and 0.3 in both pattern and peaks, with the pattern one
        // isotope too high. Unshifted it scores 0.6 + 0.8 + 0.24 = 1.64, one step down 0.36 + 1 +
        // 0.64 + 0.09 = 2.09, which wins.
        if (std::abs(peaks[i].mass - (masses[k] + trial)) < tolerance)
          overlap += pattern.intensitiesTheory[k] * peaks[i].intensity;
      }
    }
    // On a tie the earlier trial, at the higher m/z, stays. Without overlap the shift remains 0.
    if (overlap > best) {
      best = overlap;
      shift = trial;
    }
  }
  return shift;
}

}  // namespace ZELM::QTX::internal
