/*
 * Picks columns by score or rank and looks up their weights. ColumnsOfHighestScores uses a
 * threshold, CombineFixedAndRankedColumns fills up a set, and both thereby return ascending
 * columns without duplicates.
 */
#include "qtx/classification/methods/internal/BestColumns.h"

#include <algorithm>
#include <set>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

std::vector<unsigned int> ColumnsOfHighestScores(const std::vector<double>& scores,
                                                 std::size_t count) {
  std::vector<unsigned int> columns = IndicesBelow(scores.size());
  // Also keeps ranked[count] below within bounds.
  if (count >= scores.size()) return columns;
  std::vector<double> ranked = scores;
  // Afterwards ranked[count] is the score of rank count + 1. For the scores 5, 3, 3, 1 and a count
  // of 2 it is 3, so only column 0 remains.
  std::ranges::nth_element(ranked, ranked.begin() + count, DescendingNaNLast());
  // Written as a negation so that NaN scores are dropped too.
  std::erase_if(columns, [&](unsigned int column) { return !(scores[column] > ranked[count]); });
  return columns;
}

std::vector<unsigned int> CombineFixedAndRankedColumns(std::span<const unsigned int> fixed,
                                                       std::span<const unsigned int> ranked,
                                                       std::size_t count) {
  std::set<unsigned int> columns(fixed.begin(), fixed.end());
  // A ranked column that is already in the set does not add to its size. Fixed 4, 1 and ranked 1,
  // 7, 2 with a count of 3 give 1, 4, 7.
  for (std::size_t rank = 0; rank < ranked.size() && columns.size() < count; ++rank) {
    columns.insert(ranked[rank]);
  }
  return {columns.begin(), columns.end()};
}

std::vector<double> GetWeightsOfColumns(std::span<const unsigned int> columns,
                                        std::span<const double> weights) {
  std::vector<double> chosen;
  // The access is unchecked, so each column must be below the number of weights.
  for (const unsigned int column : columns) chosen.push_back(weights[column]);
  return chosen;
}

}  // namespace ZELM::QTX::internal
