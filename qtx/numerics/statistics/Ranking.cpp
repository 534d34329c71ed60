/*
 * Sorts indices and computes ranks by copying values and indices into pairs and sorting those. The
 * index decides between equal values, so the unstable std::sort still gives a fixed order. The
 * sorting functions check their arguments before they write, then use SortIndices or, for the
 * leading pairs, a partial sort. The rank functions sort (value, position) pairs and write each
 * result back to the position it came from.
 */
#include "qtx/numerics/statistics/Ranking.h"

#include <algorithm>
#include <functional>
#include <span>
#include <type_traits>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Orders (value, index) pairs by value, and equal values by index. Every value type converts to
// double without loss.
template <class ValueOrder, class IndexOrder>
struct ByValueThenIndex {
  template <class Pair>
  bool operator()(const Pair& a, const Pair& b) const {
    // Values are equivalent when neither goes before the other, which also lets two NaNs fall
    // through to the index, as a test with == would not.
    constexpr ValueOrder before;
    return before(a.first, b.first) ||
           (!before(b.first, a.first) && IndexOrder()(a.second, b.second));
  }
};

template <class Pair>
void SortPairs(std::vector<Pair>& pairs, bool ascending) {
  if (ascending) {
    std::ranges::sort(pairs, ByValueThenIndex<AscendingNaNLast, std::less<>>());
  } else {
    std::ranges::sort(pairs, ByValueThenIndex<DescendingNaNLast, std::less<>>());
  }
}

// Sorts the indices by valueAt(position).
template <class Value, class Index, class ValueAt>
void SortIndices(std::span<Index> indices, bool ascending, ValueAt valueAt) {
  std::vector<std::pair<Value, Index>> pairs(indices.size());
  // All values are read before the first index is overwritten. SortIndexByIndexedValue needs this,
  // since its valueAt looks values up through the same indices.
  for (std::size_t i = 0; i < pairs.size(); ++i) pairs[i] = {valueAt(i), indices[i]};
  SortPairs(pairs, ascending);
  for (std::size_t i = 0; i < pairs.size(); ++i) indices[i] = pairs[i].second;
}

// The values with their positions, in ascending order.
template <class Index, class Value>
std::vector<std::pair<Value, Index>> SortedWithPositions(const std::vector<Value>& values) {
  std::vector<std::pair<Value, Index>> pairs(values.size());
  for (std::size_t i = 0; i < pairs.size(); ++i) pairs[i] = {values[i], static_cast<Index>(i)};
  SortPairs(pairs, true);
  return pairs;
}

bool IsWithin(std::size_t size, unsigned int count, unsigned int start) {
  // Subtracts instead of adding, because start + count can wrap: 0xffffffff + 2 is 1 in 32 bits.
  // The first test keeps size - start from wrapping.
  return start <= size && count <= size - start;
}

}  // namespace

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::SortIndexByValue(std::vector<Index>& indices,
                                                               const std::vector<Value>& values,
                                                               unsigned int count,
                                                               unsigned int start, bool ascending) {
  if (indices.empty()) return CQTXError::QTX_OK;
  if (values.size() != indices.size()) return CQTXError::RANKING_ARRAY;
  if (start > indices.size()) return CQTXError::QTX_OK;
  const std::size_t length = std::min<std::size_t>(count, indices.size() - start);
  SortIndices<Value>(std::span(indices).subspan(start, length), ascending,
                     [&](std::size_t i) { return values[start + i]; });
  return CQTXError::QTX_OK;
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::SortIndexByIndexedValue(std::vector<Index>& indices,
                                                                      const Value* values,
                                                                      unsigned int count,
                                                                      unsigned int start) {
  if (!IsWithin(indices.size(), count, start)) return CQTXError::RANKING_ARRAY;
  // The overload called below takes missing values as success, so they have to be refused here.
  if (values == nullptr && count > 0) return CQTXError::RANKING_ARRAY;
  return SortIndexByIndexedValue(indices.data() + start, values, count, true);
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::SortIndexByIndexedValue(
    std::vector<Index>& indices, const std::vector<Value>& values, unsigned int count,
    unsigned int start, bool ascending) {
  if (!IsWithin(indices.size(), count, start)) return CQTXError::RANKING_ARRAY;
  const auto stretch = std::span(indices).subspan(start, count);
  // The cast turns a negative index into a huge one, so -1 fails the same comparison as an index
  // past the end.
  const auto isKnown = [&](Index index) { return static_cast<std::size_t>(index) < values.size(); };
  if (!std::ranges::all_of(stretch, isKnown)) return CQTXError::RANKING_ARRAY;
  return SortIndexByIndexedValue(stretch.data(), values.data(), count, ascending);
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::SortIndexByIndexedValue(Index* indices,
                                                                      const Value* values,
                                                                      unsigned int count,
                                                                      bool ascending) {
  if (indices == nullptr || values == nullptr) return CQTXError::QTX_OK;
  // Reads values[index] unchecked: each index must be below the length of values, which a bare
  // pointer cannot tell.
  SortIndices<Value>(std::span(indices, count), ascending,
                     [&](std::size_t i) { return values[indices[i]]; });
  return CQTXError::QTX_OK;
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::SortIndexByValueWithPairs(
    const std::vector<Index>& indices, const std::vector<Value>& values,
    std::vector<std::pair<Value, Index>>& pairs, unsigned int count, unsigned int start,
    bool ascending) {
  if (values.size() != indices.size()) return CQTXError::RANKING_ARRAY;
  if (start > indices.size()) return CQTXError::QTX_OK;

  pairs.resize(indices.size());
  for (std::size_t i = 0; i < pairs.size(); ++i) pairs[i] = {values[i], indices[i]};

  const std::size_t length = std::min<std::size_t>(count, pairs.size() - start);
  const auto end = pairs.begin() + length;
  const auto sortFirst = [&](auto before) {
    // Brings the first length pairs to the front in linear time on average, so that the sort has
    // only these to order.
    if (end != pairs.end()) std::nth_element(pairs.begin(), end, pairs.end(), before);
    std::sort(pairs.begin(), end, before);
  };
  if (ascending) {
    sortFirst(ByValueThenIndex<AscendingNaNLast, std::less<>>());
  } else {
    // Takes std::greater, unlike SortPairs: equal values with the indices 1 and 2 come out as 2,
    // 1.
    sortFirst(ByValueThenIndex<DescendingNaNLast, std::greater<>>());
  }
  pairs.resize(length);
  return CQTXError::QTX_OK;
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::RankByValue(std::vector<Index>& ranks,
                                                          const std::vector<Value>& values) {
  const auto sorted = SortedWithPositions<Index>(values);
  ranks.resize(sorted.size());
  for (std::size_t i = 0; i < sorted.size(); ++i) {
    // Inverts the sorted order: {3, 1, 3, 2} sorts to the positions 1, 3, 0, 2, which get the
    // ranks 1 to 4, so ranks becomes {3, 1, 4, 2}.
    ranks[sorted[i].second] = static_cast<Index>(i + 1);
  }
  return CQTXError::QTX_OK;
}

template <class Index, class Value>
CQTXError::ERRORCODES CRanking<Index, Value>::RankByValueWithTies(
    std::vector<Value>& ranks, Value& sumT, Value& sumT3, const std::vector<Value>& values) {
  // The sorted copy is complete before ranks is resized, so ranks and values may be the same
  // vector.
  const auto sorted = SortedWithPositions<Index>(values);
  ranks.resize(sorted.size());
  double sumOfCubes = 0.0;  // leaves 32 bits above 1625 equal values
  for (std::size_t first = 0, last = 0; first < sorted.size(); first = last) {
    // Steps at least once, because NaN is unequal even to itself: each NaN forms a group of one,
    // and the outer loop still advances.
    do {
      ++last;
    } while (last < sorted.size() && sorted[last].first == sorted[first].first);
    // The group holds the ranks first + 1 to last. With first = 2 and last = 4 these are 3 and 4,
    // and the mean is 3.5.
    const double midRank = static_cast<double>(first + 1 + last) / 2.0;
    for (std::size_t i = first; i < last; ++i) {
      ranks[sorted[i].second] = static_cast<Value>(midRank);
    }
    const double groupSize = static_cast<double>(last - first);
    sumOfCubes += groupSize * groupSize * groupSize;
  }
  sumT = static_cast<Value>(sorted.size());
  if constexpr (std::is_integral_v<Value>) {
    // The sum can pass the integer range, where a plain cast from double is undefined: 2000 equal
    // values give 8e9, more than an int holds.
    sumT3 = SaturatingCast<Value>(sumOfCubes);
  } else {
    sumT3 = static_cast<Value>(sumOfCubes);
  }
  return CQTXError::QTX_OK;
}

template class CRanking<unsigned int, float>;
template class CRanking<unsigned int, double>;
template class CRanking<unsigned int, unsigned int>;
template class CRanking<unsigned int, int>;
template class CRanking<int, int>;

}  // namespace ZELM::QTX
