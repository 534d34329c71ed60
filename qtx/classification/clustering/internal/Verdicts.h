#pragma once

#include <algorithm>
#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/classification/ClassificationResult.h"

namespace ZELM::QTX::internal {

// The counts grow when a stored model names a class that the caller did not expect.
inline void CountClass(std::vector<unsigned int>& counts, unsigned int classIndex) {
  if (classIndex >= counts.size()) counts.resize(classIndex + std::size_t{1});
  ++counts[classIndex];
}

// How vectors of known classes were classified. Everything has an entry for each true class.
struct Verdicts {
  using Counts = std::vector<unsigned int>;
  using IndexLists = std::vector<std::vector<unsigned int>>;
  using Result = boost::shared_ptr<CClassificationResult>;
  using ResultLists = std::vector<std::vector<Result>>;

  explicit Verdicts(std::size_t classes)
      : correct(classes),
        wrong(classes),
        unclassified(classes),
        wrongRows(classes),
        unclassifiedRows(classes),
        results(classes) {}

  // The result learns the true class as its prototype class.
  void Add(unsigned int trueClass, unsigned int row, const Result& result) {
    result->Set_ProtoTypeClass(trueClass);
    results[trueClass].push_back(result);
    if (!result->Get_IsClassified()) {
      ++unclassified[trueClass];
      unclassifiedRows[trueClass].push_back(row);
    } else if (result->Get_Class() != trueClass) {
      ++wrong[trueClass];
      wrongRows[trueClass].push_back(row);
    } else {
      ++correct[trueClass];
    }
  }

  Counts correct, wrong, unclassified;
  IndexLists wrongRows, unclassifiedRows;
  ResultLists results;
};

// Add to a caller's outputs class by class, and let them grow where they are too short.
inline void AddPerClass(Verdicts::Counts& sums, const Verdicts::Counts& counts) {
  sums.resize(std::max(sums.size(), counts.size()));
  for (std::size_t c = 0; c < counts.size(); ++c) sums[c] += counts[c];
}

template <class T>
void AppendPerClass(std::vector<std::vector<T>>& lists, const std::vector<std::vector<T>>& more) {
  lists.resize(std::max(lists.size(), more.size()));
  for (std::size_t c = 0; c < more.size(); ++c) {
    lists[c].insert(lists[c].end(), more[c].begin(), more[c].end());
  }
}

}  // namespace ZELM::QTX::internal
