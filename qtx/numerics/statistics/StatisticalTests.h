#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/statistics/StatisticalTestResults.h"
#include "qtx/numerics/statistics/Statistics.h"

namespace ZELM::QTX {

class CStatisticalFunctions;

// Hypothesis tests on samples:
//
//   CQTXError::ERRORCODES status;
//   CTTestResult difference;
//   const double p = CStatisticalTests::t_test(status, difference, controls, patients,
//                                              CStatisticalTests::TWO_SIDED, 0.95, 0.0,
//                                              /*paired=*/false, /*equalVariances=*/false);
//   const std::vector<double>* const groups[] = {&controls, &patients, &treated};
//   CTestResult variances;
//   CStatisticalTests::anova_test(status, variances, groups, false);
//
// Each test returns its p-value, fills the result and sets the status:
//   QTX_OK                               the test was made,
//   CSTATISTICAL_TESTS_CONFIDENCE_LEVEL  the confidence level is no probability,
//   CSTATISTICAL_TESTS_ARRAYSIZE         samples are missing, too small or of unequal length,
//   CSTATISTICAL_TESTS_ZERO_VARIANCE     the values do not vary, so that there is nothing to test,
//   CSTATISTICAL_FUNCTIONS_DOMAIN        values are not finite, or too large for a variance.
// When no test was made, the p-value is 1.
class CStatisticalTests {
 public:
  // The alternative hypothesis. Other values count as two-sided, except in the rank-sum test.
  enum T_TEST_METHOD : int {
    TWO_SIDED = 0,
    LESS = 1,     // the first sample lies lower, or the correlation is negative
    GREATER = 2,  // the first sample lies higher, or the correlation is positive
  };

  // The tests below, as CStatisticalTestParameters names them.
  enum TEST_TYPE : int {
    T_TEST = 1,          // do two means differ?
    ANOVA = 2,           // the same for several groups
    PEARSON = 3,         // a linear correlation
    WILCOXON = 4,        // two samples by ranks
    KRUSKAL_WALLIS = 5,  // several groups by ranks
    KENDALL = 6,         // a correlation by ranks
    NOT_SET = 7,
  };

  // Student's test whether the means differ by `difference`: of two samples, with Welch's degrees
  // of freedom unless their variances are equal, of pairs, or of one sample (an empty y) against
  // the mean `difference`.
  static double t_test(CQTXError::ERRORCODES& status, CTTestResult& result,
                       const std::vector<double>& x, const std::vector<double>& y,
                       T_TEST_METHOD method, double confidenceLevel, double difference, bool paired,
                       bool equalVariances);
  static double t_test(CQTXError::ERRORCODES& status, CTTestResult& result,
                       const std::vector<double>& x, T_TEST_METHOD method, double confidenceLevel,
                       double mean);

  // The rank-sum test of Wilcoxon, Mann and Whitney whether two samples are shifted by
  // `difference`. Without ties the distribution is exact for samples below 50 values, with `exact`
  // for all that CStatisticalFunctions::IsExactWilcoxon admits; otherwise normal, with a correction
  // for continuity if wanted. The interval and the estimate of the shift take longer than the test.
  // Paired and single samples answer QTX_NO_IMPLEMENTATION. An unknown alternative gives an exact
  // p-value of 1, or the normal one of LESS without a correction, and no interval. Many tests
  // of samples with the same sizes can share one object that keeps the exact distribution.
  static double wilcoxon_test(CQTXError::ERRORCODES& status, CWilcoxonTestResult& result,
                              const std::vector<double>& x, const std::vector<double>& y,
                              T_TEST_METHOD method, double confidenceLevel, double difference,
                              bool paired, bool exact, bool correct, bool confidenceInterval,
                              CStatisticalFunctions* distributions = nullptr);

  // Whether at least 8 values are normally distributed.
  static double anderson_darling_test(CQTXError::ERRORCODES& status, CTestResult& result,
                                      std::vector<double> x);

  // Whether all groups have the same mean: one-way analysis of variance, after Welch unless the
  // variances are equal. No group may be constant.
  static double anova_test(CQTXError::ERRORCODES& status, CTestResult& result,
                           CStatistics::RowPointers groups, bool equalVariances);

  // Whether all groups have the same distribution, by ranks.
  static double kruskal_wallis_test(CQTXError::ERRORCODES& status, CTestResult& result,
                                    CStatistics::RowPointers groups);

  // Whether the pairs are correlated, by ranks. Exact without ties below 50 pairs, and with `exact`
  // up to CStatisticalFunctions::kLargestExactKendall. There is no confidence interval.
  static double kendall_correlation_test(CQTXError::ERRORCODES& status,
                                         CKendallsTauCorrTestResult& result,
                                         const std::vector<double>& x, const std::vector<double>& y,
                                         double confidenceLevel, T_TEST_METHOD method, bool exact);

  // Whether the pairs are linearly correlated. From 4 pairs on with a confidence interval, for
  // which a level that is no probability gives CSTATISTICAL_FUNCTIONS_DOMAIN beside a valid test.
  static double pearson_correlation_test(CQTXError::ERRORCODES& status,
                                         CPearsonCorrTestResult& result,
                                         const std::vector<double>& x, const std::vector<double>& y,
                                         double confidenceLevel, T_TEST_METHOD method);
};

namespace internal {

// What anova_test() does. Where features are only compared, a constant group is as good as any
// other, or the markers that one class lacks would be lost.
double AnalyseVariance(CQTXError::ERRORCODES& status, CTestResult& result,
                       CStatistics::RowPointers groups, bool equalVariances,
                       bool takesConstantGroups);

}  // namespace internal

}  // namespace ZELM::QTX
