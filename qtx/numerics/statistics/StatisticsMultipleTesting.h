#pragma once

#include <vector>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/statistics/StatisticalTestParameters.h"
#include "qtx/numerics/statistics/StatisticalTestResults.h"

namespace ZELM::QTX {

// Corrects p-values for the number of hypotheses that were tested together, one for each feature of
// a data set. Functions that fail leave their results as they were. Whether p-values lie between
// 0 and 1 is not checked.
class CStatisticsMultipleTesting {
 public:
  // Bonferroni: no false discovery at all, with the probability 1 - p.
  CQTXError::ERRORCODES pBonferroni_corr(const std::vector<double>& p,
                                         std::vector<double>& adjusted) const;

  // Benjamini and Hochberg: the expected share of false discoveries.
  CQTXError::ERRORCODES pBenjaminiHochberg_corr(const std::vector<double>& p,
                                                std::vector<double>& adjusted) const;

  // Westfall and Young's step-down max-T procedure. It repeats the test that the parameters name
  // with shuffled labels, the same in every call, and counts how often a feature's statistic is
  // reached by itself (rawP) and by the best of the features that are no better (adjustedP).
  //
  // Each row of the data is a feature with one value per sample; the labels are the classes of the
  // samples, numbered from 0 without gaps. Tests of two samples compare class 0 with all others.
  // `observed` has the results of the test with the true labels. 0 permutations, or more than
  // 10000, become 10000. Progress and request may be null.
  CQTXError::ERRORCODES max_T(const std::vector<std::vector<double>>& data,
                              const std::vector<unsigned int>& labels,
                              const std::vector<CTestResult>& observed,
                              const CStatisticalTestParameters& params,
                              std::vector<double>& adjustedP, std::vector<double>& rawP,
                              unsigned int& permutations, IProgressEvent* progress,
                              IRequest* request) const;
};

}  // namespace ZELM::QTX
