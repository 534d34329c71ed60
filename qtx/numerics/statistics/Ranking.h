#pragma once

#include <utility>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Sorts indices by the values that belong to them, and turns values into ranks.
//
// NaN comes after every number, in ascending and in descending order. Where nothing else is said,
// equal values put their indices in ascending order, whatever the direction, so that each result is
// fixed. Refused arguments give RANKING_ARRAY and change nothing.
//
// Available for the value types double, float, int and unsigned int with unsigned indices, and for
// int with int indices.
template <class Index, class Value>
class CRanking {
 public:
  // Sorts the stretch of `count` indices from `start` on by the values that stand at the same
  // positions; a stretch that passes the end is cut there. Both vectors have the same length.
  static CQTXError::ERRORCODES SortIndexByValue(std::vector<Index>& indices,
                                                const std::vector<Value>& values,
                                                unsigned int count, unsigned int start,
                                                bool ascending);

  // Sort a stretch of indices by values[index], the value that each of them points to. The stretch
  // must lie within the vector.
  static CQTXError::ERRORCODES SortIndexByIndexedValue(std::vector<Index>& indices,
                                                       const Value* values, unsigned int count,
                                                       unsigned int start);
  static CQTXError::ERRORCODES SortIndexByIndexedValue(std::vector<Index>& indices,
                                                       const std::vector<Value>& values,
                                                       unsigned int count, unsigned int start,
                                                       bool ascending);
  // Without values there is nothing to sort by, and the indices stay as they are.
  static CQTXError::ERRORCODES SortIndexByIndexedValue(Index* indices, const Value* values,
                                                       unsigned int count, bool ascending);

  // The first `count` of all (value, index) pairs in sorted order; `start` only limits them, to
  // that many fewer than there are. In descending order equal values have descending indices.
  static CQTXError::ERRORCODES SortIndexByValueWithPairs(
      const std::vector<Index>& indices, const std::vector<Value>& values,
      std::vector<std::pair<Value, Index>>& pairs, unsigned int count, unsigned int start,
      bool ascending);

  // The place of every value in ascending order, counted from 1. Equal values take consecutive
  // ranks in the order in which they stand.
  static CQTXError::ERRORCODES RankByValue(std::vector<Index>& ranks,
                                           const std::vector<Value>& values);

  // The same with mid-ranks: equal values share the mean of their ranks, which integer types
  // truncate. sumT and sumT3 are the sums of the sizes and of the cubed sizes of all groups of
  // equal values, single ones included; sumT3 - sumT is the usual correction for ties.
  static CQTXError::ERRORCODES RankByValueWithTies(std::vector<Value>& ranks, Value& sumT,
                                                   Value& sumT3, const std::vector<Value>& values);
};

extern template class CRanking<unsigned int, float>;
extern template class CRanking<unsigned int, double>;
extern template class CRanking<unsigned int, unsigned int>;
extern template class CRanking<unsigned int, int>;
extern template class CRanking<int, int>;

}  // namespace ZELM::QTX
