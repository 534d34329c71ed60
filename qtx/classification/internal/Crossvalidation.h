#pragma once

#include <vector>

#include "qtx/classification/CrossvalidationParameter.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

// The splits of a cross-validation, one after the other. A split names for every class the samples
// to train on and those to test, by their ascending indices within the class.
//
//   CCrossvalidation splits(&random);
//   splits.SetParameter(parameter);
//   splits.SetClassSizes({12, 9});
//   for (bool has = splits.GetFirstPartition(training, test); has;
//        has = splits.GetNextPartition(training, test)) ...
class CCrossvalidation {
 public:
  using IndexLists = std::vector<std::vector<unsigned int>>;

  // The generator belongs to the caller. Leave one out needs none.
  explicit CCrossvalidation(CRandom* random) : m_random(random) {}

  // Both end the sequence of splits.
  void SetParameter(const CCrossvalidationParameter& parameter);
  void SetClassSizes(std::vector<unsigned int> sizes);

  // False, with the lists left alone, when there is no such split. There is none at all without
  // classes, with a class of fewer than two samples, with fewer than two folds or without
  // iterations.
  bool GetFirstPartition(IndexLists& training, IndexLists& test);
  bool GetNextPartition(IndexLists& training, IndexLists& test);

  // The number of splits, once the first one has been made.
  unsigned int GetNumberOfIterations() const;

 private:
  struct Sample {
    unsigned int classIndex, index;
  };

  bool CanSplit() const;
  std::vector<Sample> AllSamples() const;
  void AssignFolds();
  unsigned int CountLeaveOuts() const;
  IndexLists TestPartOfFold(unsigned int fold) const;
  IndexLists DrawTestPart();

  CCrossvalidationParameter m_parameter;
  std::vector<unsigned int> m_Sizes;
  unsigned int m_total = 0;
  std::vector<Sample> m_order;  // cut into folds; leave one out has a fold for every sample
  unsigned int m_splitsLeft = 0;
  CRandom* m_random;
};

}  // namespace ZELM::QTX
