/*
 * Computes exact counts and probabilities for two rank statistics, Wilcoxon's and Kendall's, and
 * quantiles for the first. Both statistics are integers spread symmetrically from 0 to a largest
 * value, so the arrangements behind each value are counted only up to the middle and mirrored
 * beyond it. Wilcoxon counts are kept by the class for later calls, Kendall counts in a cache that
 * the caller passes in. Partial sums of counts over the number of all arrangements give a tail.
 * Where exact counting is ruled out, the distributions fall back on a normal one with the same
 * mean and variance.
 */
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/statistics/StatisticalFunctions.h"
#include "qtx/numerics/statistics/internal/TailProbability.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Status = CQTXError::ERRORCODES;

// Statistics that are integers but for rounding are truncated with this margin.
constexpr double kRoundingMargin = 1e-7;

// Counts from 0 to the middle of a symmetric distribution that ends at `largest`, as coefficients
// of a polynomial in q. Products of ratios (1 - q^a)/(1 - q^b) count the arrangements behind both
// statistics. Their differences cancel digits, which the longer numbers have to spare.
class HalfOfCounts {
 public:
  // Starts as the constant 1. Dropping all above the middle is exact, since a coefficient depends
  // only on lower ones.
  explicit HalfOfCounts(std::int64_t largest) : m_counts(largest / 2 + 1) { m_counts[0] = 1.0; }

  void MultiplyByRatio(std::size_t a, std::size_t b) {
    // Runs downwards so that m_counts[k - a] is still the old coefficient. The division below runs
    // upwards because it needs the new ones.
    for (std::size_t k = m_counts.size(); k-- > a;) m_counts[k] -= m_counts[k - a];
    for (std::size_t k = b; k < m_counts.size(); ++k) m_counts[k] += m_counts[k - b];
  }

  std::vector<double> Counts() const { return {m_counts.begin(), m_counts.end()}; }

 private:
  std::vector<long double> m_counts;
};

double SymmetricCount(const std::vector<double>& half, std::int64_t largest, std::int64_t k) {
  return half[std::min(k, largest - k)];
}

// P[K <= k] for 0 <= k < largest.
TailProbability SymmetricTail(const std::vector<double>& half, double all, double largest,
                              double k) {
  const bool isLower = k <= 0.5 * largest;
  // The upper tail P[K > k] has largest - k terms, read from the low end by symmetry, so neither
  // sum passes the middle. With half = 1, 1, 2, all = 6 and largest = 4, k = 3 gives an upper tail
  // of 1/6.
  const auto terms = SaturatingCast<std::ptrdiff_t>(isLower ? k + 1.0 : largest - k);
  return {isLower, std::accumulate(half.begin(), half.begin() + terms, 0.0) / all};
}

double WilcoxonSigma(double m, double n) { return std::sqrt(m * n * (m + n + 1.0) / 12.0); }

}  // namespace

bool CStatisticalFunctions::IsExactWilcoxon(double m, double n) {
  constexpr double kLargestStatistic = 1e6;  // bounds memory and time
  constexpr double kMostFactors = 200.0;     // more ratios multiply the rounding of the counts
  // The code stays local: this is only a test, and callers choose what to report.
  auto status = CQTXError::QTX_OK;
  return std::min(m, n) <= kMostFactors && m * n <= kLargestStatistic &&
         BinomialCoefficient(status, m + n, m) < kInfinity;
}

const std::vector<double>& CStatisticalFunctions::WilcoxonCounts(double m, double n) {
  const int smaller = SaturatingCast<int>(std::min(m, n));
  const int larger = SaturatingCast<int>(std::max(m, n));
  // Swapping the samples leaves the counts unchanged, so both orders share one entry. An empty
  // vector marks an entry not built yet.
  std::vector<double>& counts = m_wilcoxonCounts[{smaller, larger}];
  if (counts.empty()) {
    HalfOfCounts half(std::int64_t{smaller} * larger);
    // For sizes 2 and 2 the ratios turn 1, 0, 0 into 1, 1, 1 and then 1, 1, 2. With the mirrored
    // 1, 1 these are the 6 ways to choose 2 of 4.
    for (int i = 1; i <= smaller; ++i) half.MultiplyByRatio(larger + i, i);
    counts = half.Counts();
  }
  return counts;
}

double CStatisticalFunctions::WilcoxonCount(int k, int m, int n) {
  const std::int64_t largest = std::int64_t{m} * n;
  if (m < 0 || n < 0 || k < 0 || k > largest) return 0.0;
  return IsExactWilcoxon(m, n) ? SymmetricCount(WilcoxonCounts(m, n), largest, k) : kNotANumber;
}

double CStatisticalFunctions::CumulativeWilcoxonDistribution(Status& status, double q, double m,
                                                             double n, bool lowerTail,
                                                             bool logScale) {
  status = CQTXError::QTX_OK;
  m = std::floor(m + 0.5);
  n = std::floor(n + 0.5);
  if (!IsFinite(m) || !IsFinite(n) || m <= 0.0 || n <= 0.0) return OutsideDomain(status);
  if (IsNaN(q)) return kNotANumber;
  // A statistic of 2.99999995 thus counts as 3.
  q = std::floor(q + kRoundingMargin);
  const double largest = m * n;
  // Both ends are settled first, since SymmetricTail requires 0 <= q < largest.
  if (q < 0.0) return TailZero(lowerTail, logScale);
  if (q >= largest) return TailOne(lowerTail, logScale);
  if (!IsExactWilcoxon(m, n)) {
    status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
    // The half step is the continuity correction: the integer q stands for all up to q + 0.5.
    return CumulativeNormalDistribution(status, q + 0.5, 0.5 * largest, WilcoxonSigma(m, n),
                                        lowerTail, logScale);
  }
  return SymmetricTail(WilcoxonCounts(m, n), BinomialCoefficient(status, m + n, n), largest, q)
      .On(lowerTail, logScale);
}

double CStatisticalFunctions::QuantileWilcoxonDistribution(Status& status, double p, double m,
                                                           double n, bool lowerTail,
                                                           bool logScale) {
  m = std::floor(m + 0.5);
  n = std::floor(n + 0.5);
  if (!TailProbability::IsValid(p, logScale) || !IsFinite(m) || !IsFinite(n) || m <= 0.0 ||
      n <= 0.0) {
    return OutsideDomain(status);
  }
  const double largest = m * n;
  const auto tail = TailProbability::Smaller(p, lowerTail, logScale);
  if (tail.IsZero()) return tail.isLower ? 0.0 : largest;
  if (!IsExactWilcoxon(m, n)) {
    status = CQTXError::CSTATISTICAL_FUNCTIONS_PRECISION;
    const double q = QuantileNormalDistribution(status, p, 0.5 * largest, WilcoxonSigma(m, n),
                                                lowerTail, logScale);
    // Undoes the half step by taking the smallest integer k with k + 0.5 >= q: 7.2 gives 7, 7.6
    // gives 8. The normal distribution has no ends, hence the clamp.
    return std::clamp(std::ceil(q - 0.5), 0.0, largest);
  }
  // A probability that misses a step of the distribution by rounding alone still means that step.
  constexpr double kRounding = 10.0 * std::numeric_limits<double>::epsilon();
  const std::vector<double>& counts = WilcoxonCounts(m, n);
  const double all = BinomialCoefficient(status, m + n, n);
  double sum = 0.0;
  const auto last = SaturatingCast<std::int64_t>(largest);
  // Sums from the end where the tail lies; by symmetry the same counts serve both. For sizes 2 and
  // 2 and an upper tail of 0.2, the sums 1/6 and 2/6 stop at q = 1 and give 3, the smallest value
  // exceeded with a probability of at most 0.2.
  for (std::int64_t q = 0; q < last; ++q) {
    sum += SymmetricCount(counts, last, q) / all;
    if (tail.isLower && sum >= tail.Value() - kRounding) return q;
    if (!tail.isLower && sum > tail.Value() + kRounding) return largest - q;
  }
  return tail.isLower ? largest : 0.0;
}

double CStatisticalFunctions::KendallCount(int k, int n, std::vector<std::vector<double>>& cache) {
  const std::int64_t largest = std::int64_t{n} * (n - 1) / 2;
  if (n < 1 || k < 0 || k > largest) return 0.0;
  if (n > kLargestExactKendall) return kNotANumber;
  // Must come before the reference is taken, since resizing may move the vectors.
  if (cache.size() <= static_cast<std::size_t>(n)) cache.resize(n + 1);
  std::vector<double>& counts = cache[n];
  if (counts.empty()) {
    HalfOfCounts half(largest);
    // Counts the orders of n items by their inversions. For n = 3 the half is 1, 2, mirrored to 1,
    // 2, 2, 1, which sums to 3! = 6.
    for (int i = 2; i <= n; ++i) half.MultiplyByRatio(i, 1);
    counts = half.Counts();
  }
  return SymmetricCount(counts, largest, k);
}

// Replaces each statistic in place by its lower tail probability. For n < 1 every value becomes
// the result of OutsideDomain.
void CStatisticalFunctions::CumulativeKendallDistribution(Status& status,
                                                          std::vector<double>& values, int n) {
  status = CQTXError::QTX_OK;
  if (n < 1) {
    std::ranges::fill(values, OutsideDomain(status));
    return;
  }
  const double largest = 0.5 * n * (n - 1.0);
  const double sigma = std::sqrt(largest * (2.0 * n + 5.0) / 36.0);
  std::vector<std::vector<double>> cache;
  // Called only to fill cache[n], which the loop reads directly. Above kLargestExactKendall it
  // builds nothing, and the loop takes the normal branch instead.
  KendallCount(0, n, cache);
  for (double& value : values) {
    const double q = std::floor(value + kRoundingMargin);
    if (IsNaN(value)) {
      value = kNotANumber;
    } else if (q < 0.0 || q >= largest) {
      value = q < 0.0 ? 0.0 : 1.0;
    } else if (n > kLargestExactKendall) {
      value = CumulativeNormalDistribution(status, q + 0.5, 0.5 * largest, sigma, true, false);
    } else {
      // Gamma(n + 1) = n! is the number of all orders, the sum of the counts over both halves.
      value = SymmetricTail(cache[n], Gamma(status, n + 1.0), largest, q).On(true, false);
    }
  }
}

}  // namespace ZELM::QTX
