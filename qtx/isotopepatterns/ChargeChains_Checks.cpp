// One charge or one pattern, checked against the peaks around it.

#include <algorithm>
#include <cmath>
#include <span>

#include "qtx/isotopepatterns/ChargeChains.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Chains = CChargeChains<double, double>;
using Indices = std::vector<unsigned int>;

// Grows a range around the most intense peak of a series, on both sides in turn, until it is longer
// than its spacings allow. The series keeps that range, with the peak that ended it.
void TrimSeries(const double* mz, const double* intensity, double spacing, double tolerance,
                Indices& series, double& meanStepDeviation) {
  auto left = std::ranges::max_element(series, {}, [&](unsigned int i) { return intensity[i]; });
  auto right = left;
  int steps = 0;
  double deviation = 0.0;
  // A side that has reached its end is skipped while the other goes on. Only excess width stops
  // the growth: with spacing 1, tolerance 0.01, peaks 1.006 apart and the first the most intense,
  // one step is 0.006 too wide and two are 0.012, so the third peak is the last one kept.
  for (bool goesLeft = true; right - left + 1 < std::ssize(series); goesLeft = !goesLeft) {
    if (goesLeft ? left == series.begin() : right + 1 == series.end()) continue;
    goesLeft ? --left : ++right;
    deviation = mz[*right] - mz[*left] - static_cast<double>(right - left) * spacing;
    if (deviation > tolerance) break;
    ++steps;
  }
  if (steps > 0) meanStepDeviation = deviation / steps;
  // The right end goes first, as erasing at the front would invalidate right.
  series.erase(right + 1, series.end());
  series.erase(series.begin(), left);
}

// The peaks of a zero-filled pattern.
struct PatternPeaks {
  // Of equally intense peaks the first wins. Starting the second at -1 lets a peak of zero
  // intensity take that place. A pattern with one peak leaves both indices at 0, which
  // LargestMatchingChain tests for.
  PatternPeaks(const double* mz, const double* intensity, unsigned int size)
      : mz(mz), intensity(intensity), size(size) {
    for (std::size_t k = 2; k < size; k += 2) {
      if (intensity[k] > intensity[largest]) largest = k;
    }
    double secondIntensity = -1.0;
    for (std::size_t k = 0; k < size; k += 2) {
      if (k != largest && intensity[k] > secondIntensity) secondIntensity = intensity[second = k];
    }
  }

  unsigned int CountFrom(double level) const {
    unsigned int count = 0;
    for (std::size_t k = 0; k < size; k += 2) count += intensity[k] >= level;
    return count;
  }

  const double* mz;
  const double* intensity;
  std::size_t size;
  std::size_t largest = 0;
  std::size_t second = 0;
};

struct Match {
  unsigned int longestRun = 0;
  bool hasLargest = false;
  bool hasSecond = false;
  double largestIntensity = 0.0;
  std::size_t firstPeak = 0;  // the measured peaks that it spans
  // Zero means that nothing has matched yet, since a match sets it to at least 1.
  std::size_t endPeak = 0;
};

// Walks along the pattern and the peaks side by side. A peak serves one position at most.
Match MatchPattern(std::span<const double> mz, const double* intensity, std::size_t peak,
                   const PatternPeaks& pattern, double tolerance) {
  Match match;
  unsigned int run = 0;
  // Both lists must ascend. A position that the current peak has already passed is missing and
  // ends the run; otherwise the next peak is tried. The pattern 500, 501, 502 against peaks at 500
  // and 502 gives two runs of one, so longestRun is 1.
  for (std::size_t k = 0; peak < mz.size() && k < pattern.size;) {
    const auto deviation = [&](std::size_t i) { return std::abs(pattern.mz[k] - mz[i]); };
    if (deviation(peak) <= tolerance && intensity[peak] > 0.0) {
      for (double best = deviation(peak); peak + 1 < mz.size() && deviation(peak + 1) < best;) {
        if (intensity[++peak] > 0.0) best = deviation(peak);
      }
      match.longestRun = std::max(match.longestRun, ++run);
      match.hasLargest |= k == pattern.largest;
      match.hasSecond |= k == pattern.second;
      match.largestIntensity = std::max(match.largestIntensity, intensity[peak]);
      if (match.endPeak == 0) match.firstPeak = peak;
      match.endPeak = ++peak;
      k += 2;
    } else if (pattern.mz[k] + tolerance < mz[peak]) {
      run = 0;
      k += 2;
    } else {
      ++peak;
    }
  }
  return match;
}

// Whether the two largest peaks of the pattern are found well above the threshold, and at their
// distance within half the tolerance.
bool HasClearPair(const double* mz, const double* intensity, const PatternPeaks& pattern,
                  const Match& match, double threshold, double tolerance) {
  struct Peak {
    double mz = 0.0;
    double intensity = 0.0;
  };
  // Keeps the last measured peak within the tolerance, or zeros when there is none. Zero intensity
  // then fails the comparison below for any threshold from zero up.
  const auto lastNear = [&](std::size_t k) {
    Peak peak;
    for (std::size_t i = match.firstPeak; i < match.endPeak; ++i) {
      if (std::abs(mz[i] - pattern.mz[k]) <= tolerance) peak = {mz[i], intensity[i]};
    }
    return peak;
  };
  const Peak a = lastNear(pattern.largest), b = lastNear(pattern.second);
  const double distance = std::abs(pattern.mz[pattern.second] - pattern.mz[pattern.largest]);
  return std::min(a.intensity, b.intensity) > 5.0 * threshold &&
         std::abs(std::abs(a.mz - b.mz) - distance) < tolerance / 2.0;
}

}  // namespace

Chains::E_ERRORCODES Chains::CountConnectedPeaks(const double* mz, const double* intensity,
                                                 const double* reference, unsigned int first,
                                                 unsigned int last, double tolerance,
                                                 double minRatio, unsigned int charge,
                                                 Indices& chain, double& spacingRMS,
                                                 double& meanStepDeviation, double& meanSpacing,
                                                 double& spacingStdDev, double& summedIntensity) {
  chain.clear();
  spacingRMS = 0.0;
  if (last < first || !mz || !intensity || !reference) return CHAINS_OK;

  const double spacing = m_dAssumedIsotopeMassDistance / charge;
  summedIntensity = 0.0;
  // The first condition lets a list of a single peak through. With a 64-bit size_t, k <= last can
  // become false even when last is the largest unsigned value.
  for (std::size_t start = first; start == first || start < last; ++start) {
    // This buffer belongs to the object, so calls on the same object must not overlap.
    Indices& series = m_vChainPeaks;
    series.clear();
    double sum = 0.0;
    for (std::size_t k = start; k <= last; ++k) {
      // Peaks too close to the last member are passed over, and the first one too far ends the
      // series. At charge 2, with the default distance and a tolerance of 0.01, the next member
      // has to lie between 0.491175 and 0.511175 higher.
      if (!series.empty()) {
        const double distance = mz[k] - mz[series.back()];
        if (distance >= spacing + tolerance) break;
        if (!(distance > spacing - tolerance)) continue;
      }
      // Negated so that a NaN ratio, such as 0 / 0, is turned away as well.
      if (!(intensity[k] / reference[k] >= minRatio)) continue;
      series.push_back(k);
      sum += intensity[k];
    }
    if (series.size() > chain.size() || (series.size() == chain.size() && sum > summedIntensity)) {
      chain = series;
      summedIntensity = sum;
    }
  }
  if (chain.size() < 2) return CHAINS_OK;

  // At least two peaks are left after this, because the range takes in one neighbour before it can
  // stop. The division by chain.size() - 1 relies on that.
  TrimSeries(mz, intensity, spacing, tolerance, chain, meanStepDeviation);
  const auto sumOverSteps = [&](auto term) {
    double sum = 0.0;
    for (std::size_t k = 1; k < chain.size(); ++k) {
      const unsigned int from = chain[k - 1], to = chain[k];
      sum += term(mz[to] - mz[from], std::sqrt(intensity[from] * intensity[to]));
    }
    return sum;
  };
  const auto square = [](double x) { return x * x; };
  spacingRMS =
      std::sqrt(sumOverSteps([&](double step, double) { return square(step - spacing); })) /
      static_cast<double>(chain.size() - 1);
  const double weights = sumOverSteps([](double, double weight) { return weight; });
  meanSpacing = sumOverSteps([](double step, double weight) { return weight * step; }) / weights;
  // meanSpacing must be set by now, as the lambda reads it. Steps of 1.00 and 1.02 with weights 1
  // and 3 have the mean 1.015 and a standard deviation of sqrt(0.0003 / 4), about 0.0087.
  const double scatter =
      sumOverSteps([&](double step, double weight) { return weight * square(step - meanSpacing); });
  spacingStdDev = std::sqrt(scatter / weights);
  summedIntensity = 0.0;
  for (std::size_t k = 1; k < chain.size(); ++k) summedIntensity += intensity[chain[k]];
  return CHAINS_OK;
}

void Chains::GlobalChargeMatchingPeaks(double carrierMass, double tolerance, bool isRelative,
                                       unsigned int peak, unsigned int charge,
                                       unsigned int highestCharge,
                                       const std::map<double, unsigned int>& peaksByMZ,
                                       const double* mz, const double* intensity,
                                       unsigned int& count) const {
  constexpr double kLeastShare = 0.1;
  count = 0;
  if (!mz || !intensity || charge == 0) return;
  for (const int direction : {-1, 1}) {
    double reference = intensity[peak];
    // As a double, the charge does not wrap when it goes below 1 or past the largest unsigned
    // value. The count grows only in the loop's own step, so a state that is missing and leaves by
    // break is not counted.
    for (double other = double(charge) + direction;
         direction < 0 ? other >= 1.0 : other <= highestCharge; other += direction, ++count) {
      // Taking the carriers off gives charge * (mz - carrierMass); putting on as many as the other
      // charge and dividing by it gives the target. For m/z 500 at charge 2 and a carrier of
      // 1.00728, charge 3 is expected at 1001.00728 / 3, about 333.669.
      const double target = (charge * mz[peak] + (other - charge) * carrierMass) / other;
      const double width = isRelative ? target * tolerance * 1e-6 : tolerance;
      auto match = peaksByMZ.lower_bound(target - width);
      // The lowest peak in the window that is intense enough counts, not the closest.
      const auto isInside = [&] {
        return match != peaksByMZ.end() && match->first <= target + width;
      };
      while (isInside() && !(intensity[match->second] > kLeastShare * reference)) ++match;
      if (!isInside()) break;
      // The next state is measured against this one, so a series of 100, 20 and 3 passes.
      reference = intensity[match->second];
    }
  }
}

Chains::E_ERRORCODES Chains::LargestMatchingChain(
    const double* mz, const double* intensity, unsigned int first, unsigned int last,
    const double* patternMZ, const double* patternIntensity, unsigned int patternSize,
    double threshold, double tolerance, bool requiresLargest, bool requiresSecond,
    unsigned int& longestRun, unsigned int& expectedRun) const {
  constexpr double kLeastVisible = 0.1;  // of the largest peak
  constexpr double kRounding = 0.99995;
  longestRun = expectedRun = 0;
  if (patternSize == 0 || !patternMZ || !patternIntensity) return CHAINS_OK;

  const PatternPeaks pattern(patternMZ, patternIntensity, patternSize);
  Match match;
  if (mz && intensity && first <= last) {
    const std::span peaks(mz, std::size_t{last} + 1);
    match = MatchPattern(peaks, intensity,
                         FirstPeakFrom(peaks, first, patternMZ[0] - 2.0 * std::abs(tolerance)),
                         pattern, tolerance);
  }
  if ((requiresLargest || requiresSecond) && !match.hasLargest) return CHAINS_OK;
  if (requiresSecond && !match.hasSecond) return CHAINS_OK;
  // With nothing found, longestRun stays 0 and so remains below the expected 1.
  if (match.largestIntensity == 0.0) {
    expectedRun = 1;
    return CHAINS_OK;
  }
  longestRun = match.longestRun;
  // Both shares refer to the largest peak, so the pattern is taken to have a maximum of 1. With
  // threshold 50 and a largest match of 200 the level is 0.2499875, so that an entry of exactly
  // 0.25 counts.
  expectedRun =
      pattern.CountFrom(std::max(kLeastVisible, threshold / match.largestIntensity) * kRounding);
  // Something has matched, so mz and intensity are not null here. Equal indices mean a pattern of
  // one peak, which has no pair to look for.
  if (expectedRun > std::max(longestRun, 2u) && pattern.largest != pattern.second &&
      HasClearPair(mz, intensity, pattern, match, threshold, tolerance)) {
    expectedRun = 2;
  }
  return CHAINS_OK;
}

}  // namespace ZELM::QTX
