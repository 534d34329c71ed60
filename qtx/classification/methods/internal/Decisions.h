#pragma once

#include <boost/make_shared.hpp>
#include <vector>

#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX::internal {

// The loop in which every model classifies. Each vector appends a result of its own, which is
// unclassified until decide(vector, result) changes or replaces it, and is counted. Outliers of
// `screen`, if there is one, are not decided about. proceed(done) follows each vector, and stops
// the loop by answering false. Otherwise the code is the first failure of a decision.
template <class Decide, class Proceed>
CQTXError::ERRORCODES DecideEach(const std::vector<std::vector<double>>& vectors,
                                 const CClassificationModelMethod* screen,
                                 std::vector<Verdicts::Result>& results,
                                 std::vector<unsigned int>& classCounts, unsigned int& unclassified,
                                 Decide decide, Proceed proceed) {
  CQTXError::ERRORCODES outcome = CQTXError::QTX_OK;
  unclassified = 0;
  for (std::size_t i = 0; i < vectors.size(); ++i) {
    Verdicts::Result result = boost::make_shared<CClassificationResult>();
    if (screen == nullptr || !screen->IsOutlier(vectors[i])) {
      const CQTXError::ERRORCODES error = decide(vectors[i], result);
      if (outcome == CQTXError::QTX_OK) outcome = error;
    }
    if (result->Get_IsClassified()) {
      CountClass(classCounts, result->Get_Class());
    } else {
      ++unclassified;
    }
    results.push_back(std::move(result));
    if (!proceed(i + 1.0)) return CQTXError::QTX_USER_ABORT;
  }
  return outcome;
}

// The `proceed` of a loop that reports its progress and cannot be stopped.
inline auto ReportsShareOf(const LongOperation& operation, double all) {
  return [=](double done) {
    operation.Report(done / all);
    return true;
  };
}

}  // namespace ZELM::QTX::internal
