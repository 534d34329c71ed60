#pragma once

#include <iostream>
#include <span>
#include <vector>

#include "qtx/classification/methods/internal/TrainingData.h"

namespace ZELM::QTX::internal {

// How the QuickClassifier and the linear machine come from rated features to their best columns.

// The columns whose score exceeds the one of rank `count` + 1, in ascending order. Ties with that
// one leave fewer than `count`; without such a rank all are taken.
std::vector<unsigned int> ColumnsOfHighestScores(const std::vector<double>& scores,
                                                 std::size_t count);

// Every fixed column once, and then other columns in the order of their ranks until there are
// `count` or no more. The result ascends.
std::vector<unsigned int> CombineFixedAndRankedColumns(std::span<const unsigned int> fixed,
                                                       std::span<const unsigned int> ranked,
                                                       std::size_t count);

// There is a weight for every feature.
std::vector<double> GetWeightsOfColumns(std::span<const unsigned int> columns,
                                        std::span<const double> weights);

struct ColumnCount {
  unsigned int count = 0;     // 0 when none could be tried
  double correctRate = -1.0;  // of the training vectors
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
};

// The smallest count from 1 to `most` whose model classifies the training vectors best.
// modelWith(count) points to that model, or is null for a count to be passed over. Every trial
// writes a line for each class to the standard output. A failure to classify ends the search.
template <class ModelWith>
ColumnCount SearchColumnCount(const ClassVectors& classes, unsigned int most, ModelWith modelWith) {
  const Report report(&std::cout);
  ColumnCount best;
  for (unsigned int count = 1; count <= most; ++count) {
    const auto* model = modelWith(count);
    if (model == nullptr) continue;
    double correct = 0.0, all = 0.0;
    for (std::size_t c = 0; c < classes.size(); ++c) {
      std::vector<Verdicts::Result> results;
      Verdicts::Counts counts(classes.size());
      unsigned int unclassified = 0;
      best.error = model->Classify(classes[c], results, counts, unclassified, nullptr, nullptr);
      if (best.error != CQTXError::QTX_OK) return best;
      report << "Class " << c << ": true = " << counts[c] << "  unclassified = " << unclassified
             << std::endl;
      correct += counts[c];
      all += classes[c].size();
    }
    if (correct / all > best.correctRate) best = {count, correct / all};
  }
  return best;
}

}  // namespace ZELM::QTX::internal
