// How well the peaks of a list keep to the isotope spacing.

#include <algorithm>
#include <cmath>

#include "qtx/isotopepatterns/ChargeChains.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Chains = CChargeChains<double, double>;

// At charge 1: how far a pair may be from the spacing, and how near no other peak may come.
constexpr double kWindow = 0.1;

// The deviations of pairs of peaks from their spacing.
class Deviations {
 public:
  Deviations(const double* mz, const double* snRatio, bool isRelative)
      : m_mz(mz), m_snRatio(snRatio), m_isRelative(isRelative) {}

  // Pairs in the noise do not count.
  void Add(std::int64_t i, std::int64_t j, double deviation) {
    // Both peaks need a ratio above 2 and one of them above 5: 2.1 with 5.1 counts, 4.9 with 4.9
    // does not. The negated form also drops a pair with a NaN.
    const double a = m_snRatio[i], b = m_snRatio[j];
    if (!(a > 2.0 && b > 2.0 && std::max(a, b) > 5.0)) return;
    // Relative deviations are in ppm of the mean m/z, hence 2e6 over the sum: 0.001 between 500
    // and 501 gives 2000 / 1001, about 2 ppm.
    m_values.push_back(m_isRelative ? deviation * 2e6 / (m_mz[i] + m_mz[j]) : deviation);
  }

  // Takes the spread twice, the second time without values further from zero than 2.5 of the first
  // standard deviations, so that chance pairs widen it less. With too few pairs estimate stays
  // untouched, which is why both callers set it to 0 first.
  Chains::E_ERRORCODES ThreeSigma(double& estimate) const {
    constexpr double kLeastPairs = 30.0;
    constexpr double kOutlier = 2.5;  // standard deviations
    WeightedSpread all, kept;
    for (const double value : m_values) all.Add(value);
    const double limit = kOutlier * all.StdDev();
    for (const double value : m_values) {
      if (std::abs(value) < limit) kept.Add(value);
    }
    if (kept.Weights() < kLeastPairs) return Chains::CHAINS_TOO_FEW_SPACINGS;
    estimate = 3.0 * kept.StdDev();
    return Chains::CHAINS_OK;
  }

 private:
  const double* m_mz;
  const double* m_snRatio;
  bool m_isRelative;
  std::vector<double> m_values;
};

// Whether one of the peaks low to high lies within the window and is nearly as intense.
bool HasRival(const double* mz, const double* intensity, std::int64_t peak, std::int64_t low,
              std::int64_t high, double window) {
  // Walks outwards, first down and then up, and stops at the edge of the window, which needs mz in
  // ascending order. The signed k can fall to -1 and so end the loop when low is 0.
  for (const int direction : {-1, 1}) {
    for (std::int64_t k = peak + direction;
         low <= k && k <= high && std::abs(mz[k] - mz[peak]) <= window; k += direction) {
      if (intensity[k] > 0.8 * intensity[peak]) return true;
    }
  }
  return false;
}

bool HasDeepValley(const double* intensity, std::int64_t i, std::int64_t j) {
  // Between peaks of 100 and 50 one of 5 is still allowed, one of 6 is not. Direct neighbours have
  // nothing between them and pass.
  const double limit = 0.1 * std::min(intensity[i], intensity[j]);
  return std::none_of(intensity + i + 1, intensity + j, [=](double y) { return y > limit; });
}

}  // namespace

// Looks at direct neighbours alone: a pair counts if it fits the spacing of a charge and no
// further peak is close to either end. The index last is included.
Chains::E_ERRORCODES Chains::EstimateMZDeviation(const double* mz, const double* snRatio,
                                                 unsigned int first, unsigned int last,
                                                 bool isRelative, unsigned int highestCharge,
                                                 double& estimate) const {
  estimate = 0.0;
  if (!mz || !snRatio) return CHAINS_TOO_FEW_SPACINGS;
  Deviations deviations(mz, snRatio, isRelative);
  for (double charge = 1.0; charge <= highestCharge; ++charge) {
    const double spacing = m_dAssumedIsotopeMassDistance / charge, window = kWindow / charge;
    for (unsigned int i = first; i < last; ++i) {
      const double deviation = mz[i + 1] - mz[i] - spacing;
      // At both ends of the range the missing outer neighbour is not read.
      if (std::abs(deviation) < window && (i == first || mz[i] - mz[i - 1] >= window) &&
          (i + 1 == last || mz[i + 2] - mz[i + 1] >= window)) {
        deviations.Add(i, i + 1, deviation);
      }
    }
  }
  return deviations.ThreeSigma(estimate);
}

// Lets weak peaks lie inside and around a pair, which EstimateMZDeviation does not. A peak without
// a rival is paired with each later one in reach that has none either.
Chains::E_ERRORCODES Chains::EstimateMZDeviationVar2(const double* mz, const double* intensity,
                                                     const double* snRatio, int first, int last,
                                                     bool isRelative, unsigned int highestCharge,
                                                     double& estimate) const {
  estimate = 0.0;
  if (!mz || !intensity || !snRatio || first < 0) return CHAINS_TOO_FEW_SPACINGS;
  Deviations deviations(mz, snRatio, isRelative);
  for (double charge = 1.0; charge <= highestCharge; ++charge) {
    const double spacing = m_dAssumedIsotopeMassDistance / charge, window = kWindow / charge;
    for (std::int64_t i = first; i < last; ++i) {
      if (HasRival(mz, intensity, i, first, last, window)) continue;
      for (std::int64_t j = i + 1; j <= last && mz[j] - mz[i] <= spacing + window; ++j) {
        const double deviation = mz[j] - mz[i] - spacing;
        if (!(std::abs(deviation) < window) || HasRival(mz, intensity, j, i + 1, last, window)) {
          continue;
        }
        // Too strong a peak in between ends the search for this i, not just for this j.
        if (!HasDeepValley(intensity, i, j)) break;
        deviations.Add(i, j, deviation);
      }
    }
  }
  return deviations.ThreeSigma(estimate);
}

// A pair counts for the one charge that its distance rounds to: with an isotope distance of
// 1.00235, a distance of 0.51 gives 1.97, so charge 2, and is 0.009 off.
Chains::E_ERRORCODES Chains::CountMatchingDistances(const double* mz, unsigned int first,
                                                    unsigned int last, double tolerance,
                                                    std::vector<unsigned int> charges,
                                                    std::vector<unsigned int>& counts) const {
  const double isotopeDistance = m_dAssumedIsotopeMassDistance;
  std::map<unsigned int, unsigned int> pairsOfCharge;
  for (std::size_t i = first; mz != nullptr && i < last; ++i) {
    for (std::size_t j = i + 1; j <= last; ++j) {
      const double distance = std::abs(mz[j] - mz[i]);
      const unsigned int charge = RoundedCharge(isotopeDistance / distance);
      // Too wide for an isotope step, and in a sorted list the later peaks are wider still.
      if (charge == 0) break;
      if (std::abs(distance - isotopeDistance / charge) < tolerance) ++pairsOfCharge[charge];
    }
  }
  // Since charges is a copy, the caller may pass one vector for both.
  counts.clear();
  for (const unsigned int charge : charges) counts.push_back(pairsOfCharge[charge]);
  return CHAINS_OK;
}

}  // namespace ZELM::QTX
