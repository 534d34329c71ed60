#include "qtx/numerics/statistics/StatisticsMultipleTesting.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/numerics/statistics/internal/RankSum.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Status = CQTXError::ERRORCODES;
using Groups = std::vector<std::vector<double>>;

// The indices of the values in the order of their size, whatever the sign.
std::vector<unsigned int> OrderBySize(std::vector<double> values, SortDirection direction) {
  for (double& value : values) value = std::abs(value);
  return SortedRows(values, direction);
}

// The number of classes, or 0 when their labels have gaps.
std::size_t CountClasses(const std::vector<unsigned int>& labels) {
  std::vector<bool> isUsed(labels.size(), false);
  for (const unsigned int label : labels) {
    if (label >= labels.size()) return 0;
    isUsed[label] = true;
  }
  const auto end = std::ranges::find(isUsed, false);
  return std::find(end, isUsed.end(), true) == isUsed.end() ? end - isUsed.begin() : 0;
}

bool ComparesTwoSamples(const CStatisticalTestParameters& params) {
  return params.GetTestType() == CStatisticalTests::T_TEST ||
         params.GetTestType() == CStatisticalTests::WILCOXON;
}

// The rank sum less its mean, so that shifts in both directions count alike.
Status RunRankSum(const CStatisticalTestParametersWilcoxon& params, std::vector<double> x,
                  const std::vector<double>& y, double& statistic) {
  const double level = params.GetConfidenceLevel();
  if (params.GetConfidenceIntervals() && !(0.0 < level && level < 1.0)) {
    return CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL;
  }
  if (params.GetPaired()) {
    return x.size() == y.size() ? CQTXError::QTX_NO_IMPLEMENTATION
                                : CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE;
  }
  for (double& value : x) value -= params.GetDifferenceOfMeans();
  if (!IsTestable(x) || !IsTestable(y)) return CQTXError::CSTATISTICAL_FUNCTIONS_DOMAIN;
  const RankSum rankSum(x, y);
  statistic = rankSum.statistic - rankSum.mean;
  return rankSum.sigma > 0.0 ? CQTXError::QTX_OK : CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE;
}

// The statistic of the test that the parameters describe. It needs neither a confidence interval
// nor an exact p-value, which would take most of the time.
Status RunTest(const CStatisticalTestParameters& params, const Groups& groups, double& statistic) {
  constexpr double kNoInterval = 0.0;
  auto status = CQTXError::QTX_OK;
  switch (params.GetTestType()) {
    case CStatisticalTests::T_TEST: {
      const auto* own = dynamic_cast<const CStatisticalTestParametersTTest*>(&params);
      if (own == nullptr) return CQTXError::UNKNOWN;
      if (own->GetOneSampleTest()) return CQTXError::QTX_NO_IMPLEMENTATION;
      const double level = own->GetConfidenceLevel();
      if (!(0.0 <= level && level <= 1.0)) return CQTXError::CSTATISTICAL_TESTS_CONFIDENCE_LEVEL;
      CTTestResult result;
      CStatisticalTests::t_test(status, result, groups[0], groups[1], own->GetTestMethod(),
                                kNoInterval, own->GetDifferenceOfMeans(), own->GetPaired(),
                                own->GetEqualVariances());
      statistic = result.Get_TestStatistic();
      return status;
    }
    case CStatisticalTests::WILCOXON: {
      const auto* own = dynamic_cast<const CStatisticalTestParametersWilcoxon*>(&params);
      if (own == nullptr) return CQTXError::UNKNOWN;
      return RunRankSum(*own, groups[0], groups[1], statistic);
    }
    case CStatisticalTests::ANOVA: {
      const auto* own = dynamic_cast<const CStatisticalTestParametersAnova*>(&params);
      if (own == nullptr) return CQTXError::UNKNOWN;
      CTestResult result;
      AnalyseVariance(status, result, CStatistics::PointersTo(groups), own->GetEqualVariances(),
                      /*takesConstantGroups=*/true);
      statistic = result.Get_TestStatistic();
      return status;
    }
    case CStatisticalTests::KRUSKAL_WALLIS: {
      CTestResult result;
      CStatisticalTests::kruskal_wallis_test(status, result, CStatistics::PointersTo(groups));
      statistic = result.Get_TestStatistic();
      return status;
    }
    default:  // a correlation, or no test at all
      return params.GetTestType() < CStatisticalTests::NOT_SET
                 ? CQTXError::QTX_NO_IMPLEMENTATION
                 : CQTXError::CSTATISTICAL_TESTS_INVALID_PARAMETER;
  }
}

// The statistics of all rows under the given labels. The last group takes what has no group of its
// own. A feature that doesn't vary says nothing, and one that varies only between the groups
// everything.
Status RunTests(const CStatisticalTestParameters& params, const Groups& data,
                const std::vector<unsigned int>& labels, Groups& groups,
                std::vector<double>& statistics) {
  for (std::size_t row = 0; row < data.size(); ++row) {
    for (auto& group : groups) group.clear();
    for (std::size_t i = 0; i < labels.size(); ++i) {
      groups[std::min<std::size_t>(labels[i], groups.size() - 1)].push_back(data[row][i]);
    }
    const Status status = RunTest(params, groups, statistics[row]);
    if (status == CQTXError::CSTATISTICAL_TESTS_ZERO_VARIANCE) {
      const auto [least, most] = std::ranges::minmax(data[row]);
      statistics[row] = least == most ? 0.0 : std::numeric_limits<double>::infinity();
    } else if (status != CQTXError::QTX_OK) {
      return status;
    }
  }
  return CQTXError::QTX_OK;
}

// The numbers of the C library's rand after srand(seed), from a state of its own: the host's
// sequence goes on undisturbed.
class PrivateRand {
 public:
  explicit PrivateRand(unsigned int seed) {
    initstate_r(seed, m_state.data(), m_state.size(), &m_generator);
  }
  PrivateRand(const PrivateRand&) = delete;
  PrivateRand& operator=(const PrivateRand&) = delete;

  unsigned int operator()() {
    std::int32_t number = 0;
    random_r(&m_generator, &number);
    return static_cast<unsigned int>(number);
  }

 private:
  std::array<char, 128> m_state{};  // the size that rand uses
  random_data m_generator{};
};

void Shuffle(std::vector<unsigned int>& labels, PrivateRand& random) {
  for (std::size_t i = 1; i < labels.size(); ++i) {
    std::swap(labels[i], labels[random() % (i + 1)]);
  }
}

// Counts over all permutations how often the observed statistic of a feature is reached, whatever
// the sign: by the feature itself, and by the best of the features that were observed to be no
// better.
class MaxTCounter {
 public:
  explicit MaxTCounter(const std::vector<double>& observed)
      : m_order(OrderBySize(observed, SortDirection::kDescending)),
        m_reachedBySelf(observed.size()),
        m_reachedByAny(observed.size()) {
    constexpr double kRounding = 1e-14;  // statistics this close count as equal
    for (const double statistic : observed) m_thresholds.push_back(std::abs(statistic) - kRounding);
  }

  // The statistics of one permutation.
  void Add(const std::vector<double>& statistics) {
    double largest = 0.0;
    for (std::size_t i = m_order.size(); i-- > 0;) {
      const unsigned int row = m_order[i];
      const double size = std::abs(statistics[row]);
      largest = std::max(largest, size);
      // An undefined statistic counts as always reached.
      m_reachedBySelf[row] += !(size < m_thresholds[row]);
      m_reachedByAny[row] += !(largest < m_thresholds[row]);
    }
  }

  void GetPValues(double permutations, std::vector<double>& adjustedP,
                  std::vector<double>& rawP) const {
    adjustedP.resize(m_order.size());
    rawP.resize(m_order.size());
    double previous = 0.0;  // a feature is never more significant than a better one
    for (const unsigned int row : m_order) {
      rawP[row] = m_reachedBySelf[row] / permutations;
      previous = std::max(previous, m_reachedByAny[row] / permutations);
      adjustedP[row] = previous;
    }
  }

 private:
  std::vector<unsigned int> m_order;  // the best feature first
  std::vector<double> m_thresholds;
  std::vector<unsigned int> m_reachedBySelf;
  std::vector<unsigned int> m_reachedByAny;
};

}  // namespace

Status CStatisticsMultipleTesting::pBonferroni_corr(const std::vector<double>& p,
                                                    std::vector<double>& adjusted) const {
  if (p.empty()) return CQTXError::CSTATISTICAL_TESTS_INVALID_PARAMETER;
  const double n = p.size();
  adjusted.resize(p.size());
  std::ranges::transform(p, adjusted.begin(),
                         [n](double value) { return std::min(n * value, 1.0); });
  return CQTXError::QTX_OK;
}

Status CStatisticsMultipleTesting::pBenjaminiHochberg_corr(const std::vector<double>& p,
                                                           std::vector<double>& adjusted) const {
  if (p.empty()) return CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE;
  const std::vector<unsigned int> order = OrderBySize(p, SortDirection::kAscending);
  const double n = p.size();
  std::vector<double> result = p;
  for (std::size_t i = p.size() - 1; i-- > 0;) {
    const double scaled = std::min(n / (i + 1.0) * p[order[i]], 1.0);
    result[order[i]] = std::min(scaled, result[order[i + 1]]);  // which may be NaN at the end
  }
  adjusted = std::move(result);
  return CQTXError::QTX_OK;
}

Status CStatisticsMultipleTesting::max_T(const std::vector<std::vector<double>>& data,
                                         const std::vector<unsigned int>& labels,
                                         const std::vector<CTestResult>& observed,
                                         const CStatisticalTestParameters& params,
                                         std::vector<double>& adjustedP, std::vector<double>& rawP,
                                         unsigned int& permutations, IProgressEvent* progress,
                                         IRequest* request) const {
  constexpr unsigned int kMostPermutations = 10000;
  constexpr unsigned int kSeed = 3455660;

  const LongOperation operation(progress, request);
  if (!operation.Proceed(0, 1)) return CQTXError::QTX_USER_ABORT;
  const std::size_t classes = CountClasses(labels);
  const auto fits = [&](const auto& row) { return row.size() == labels.size(); };
  if (data.empty() || observed.size() != data.size() || classes < 2 ||
      !std::ranges::all_of(data, fits)) {
    return CQTXError::CSTATISTICAL_TESTS_ARRAYSIZE;
  }
  if (permutations == 0 || permutations > kMostPermutations) permutations = kMostPermutations;

  // A result of 0 may come from a test that was refused, though the feature parts the classes
  // perfectly. It is rated as under the permutations.
  std::vector<double> statistics(data.size());
  Groups groups(ComparesTwoSamples(params) ? 2 : classes);
  const Status status = RunTests(params, data, labels, groups, statistics);
  if (status != CQTXError::QTX_OK) return status;
  const double first = std::ranges::count(labels, 0u);
  const bool hasRankSums = params.GetTestType() == CStatisticalTests::WILCOXON;
  const double mean = hasRankSums ? 0.5 * first * (labels.size() - first) : 0.0;
  for (std::size_t row = 0; row < data.size(); ++row) {
    const double statistic = observed[row].Get_TestStatistic();
    if (statistic != 0.0) statistics[row] = statistic - mean;
  }
  MaxTCounter counter(statistics);
  std::vector<unsigned int> shuffled = labels;
  PrivateRand random(kSeed);
  for (unsigned int permutation = 0; permutation < permutations; ++permutation) {
    if (!operation.Proceed(permutation, permutations)) return CQTXError::QTX_USER_ABORT;
    Shuffle(shuffled, random);
    if (permutation > 0) {  // the true labels count as the first permutation
      const Status status = RunTests(params, data, shuffled, groups, statistics);
      if (status != CQTXError::QTX_OK) return status;
    }
    counter.Add(statistics);
  }
  counter.GetPValues(permutations, adjustedP, rawP);
  if (progress != nullptr) progress->Set_ProgressValue(1.0);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
