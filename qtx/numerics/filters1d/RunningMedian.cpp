#include "qtx/numerics/filters1d/RunningMedian.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <span>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/foundation/Numbers.h"

namespace ZELM::QTX {
namespace {

using Node = CRMNode<double>;

constexpr AscendingNaNLast kLess;

// One half of the sorted window, as a heap with the value next to the other half on top. The lower
// half (step -1) has its largest value on top and grows downwards in memory, the upper half (step
// 1) has its smallest value on top and grows upwards.
template <int step>
class HalfWindow {
 public:
  // places[slot] tells where the node of a slot stands, counted from `nodes`.
  HalfWindow(Node* nodes, unsigned* places, std::ptrdiff_t top, std::ptrdiff_t size)
      : m_nodes(nodes), m_places(places), m_top(top), m_size(size) {}

  // Whether a new value of the other half belongs into this one.
  bool Takes(double value) const { return m_size > 0 && IsAbove(At(0).value, value); }

  // Replaces the node at a place.
  void Replace(std::ptrdiff_t place, Node node) {
    const std::ptrdiff_t position = (place - m_top) * step;
    if (position > 0 && IsAbove(node.value, At((position - 1) / 2).value)) {
      Rise(position, node);
    } else {
      Sink(position, node);
    }
  }

  // Takes a node in exchange for the one on top.
  Node ExchangeTop(Node node) {
    const Node top = At(0);
    Sink(0, node);
    return top;
  }

 private:
  static bool IsAbove(double a, double b) { return step < 0 ? kLess(b, a) : kLess(a, b); }

  const Node& At(std::ptrdiff_t position) const { return m_nodes[m_top + step * position]; }

  void Put(std::ptrdiff_t position, Node node) {
    const std::ptrdiff_t place = m_top + step * position;
    m_nodes[place] = node;
    m_places[node.slot] = static_cast<unsigned>(place);
  }

  void Rise(std::ptrdiff_t position, Node node) {
    while (position > 0) {
      const std::ptrdiff_t parent = (position - 1) / 2;
      if (!IsAbove(node.value, At(parent).value)) break;
      Put(position, At(parent));
      position = parent;
    }
    Put(position, node);
  }

  void Sink(std::ptrdiff_t position, Node node) {
    for (std::ptrdiff_t child = 2 * position + 1; child < m_size; child = 2 * position + 1) {
      if (child + 1 < m_size && IsAbove(At(child + 1).value, At(child).value)) ++child;
      if (!IsAbove(At(child).value, node.value)) break;
      Put(position, At(child));
      position = child;
    }
    Put(position, node);
  }

  Node* m_nodes;
  unsigned* m_places;
  std::ptrdiff_t m_top;
  std::ptrdiff_t m_size;
};

// The values of a window, split behind the one with a given rank.
class RankedWindow {
 public:
  // An array in ascending order is a pair of such heaps already.
  RankedWindow(std::span<Node> ascending, unsigned* places, unsigned rank)
      : m_places(places),
        m_rank(rank),
        m_lower(ascending.data(), places, rank, rank + 1),
        m_upper(ascending.data(), places, rank + 1, std::ssize(ascending) - rank - 1) {
    for (unsigned place = 0; place < ascending.size(); ++place) {
      m_places[ascending[place].slot] = place;
    }
  }

  void Replace(unsigned slot, double value) {
    const unsigned place = m_places[slot];
    if (place <= m_rank) {
      Replace(m_lower, m_upper, place, {value, slot});
    } else {
      Replace(m_upper, m_lower, place, {value, slot});
    }
  }

 private:
  // A value that belongs into the other half goes there, and the top of that half comes over.
  template <class Half, class OtherHalf>
  static void Replace(Half& half, OtherHalf& other, unsigned place, Node node) {
    half.Replace(place, other.Takes(node.value) ? other.ExchangeTop(node) : node);
  }

  unsigned* m_places;
  unsigned m_rank;
  HalfWindow<-1> m_lower;
  HalfWindow<1> m_upper;
};

// The rank of the quantile in a window, counted from 0.
unsigned RankOfLevel(unsigned blockSize, double level) {
  const double evenSize = blockSize + blockSize % 2;
  auto rank = SaturatingCast<unsigned>(evenSize * level + 0.5);
  if (rank > 0) --rank;
  return std::min(rank, blockSize - 1);
}

// Gives each data point the value of the window around it. Between two points, where windows of
// even length have their centre, the values of both neighbours are averaged.
void CentreOnPoints(std::span<const double> windowValues, unsigned blockSize,
                    std::span<double> out) {
  const unsigned half = blockSize / 2;
  std::fill_n(out.begin(), half, windowValues.front());
  std::fill_n(out.rbegin(), half, windowValues.back());
  if (blockSize % 2 != 0) {
    std::copy(windowValues.begin(), windowValues.end(), out.begin() + half);
  } else {
    std::transform(windowValues.begin(), windowValues.end() - 1, windowValues.begin() + 1,
                   out.begin() + half, [](double a, double b) { return std::midpoint(a, b); });
  }
}

}  // namespace

int CRunningMedian<double>::SortCriterium(const void* a, const void* b) {
  const auto& first = *static_cast<const CRMSortnode<double>*>(a);
  const auto& second = *static_cast<const CRMSortnode<double>*>(b);
  if (kLess(first.value, second.value)) return -1;
  if (kLess(second.value, first.value)) return 1;
  return second.index < first.index ? -1 : 1;
}

CQTXError::ERRORCODES CRunningMedian<double>::RunningMedian(const double* data, unsigned n,
                                                            unsigned blockSize, double level,
                                                            double* out, CRMNode<double>* nodes,
                                                            CRMSortnode<double>* sortNodes,
                                                            unsigned* places, bool fullLength,
                                                            double* windowValues) const {
  if (data == nullptr || out == nullptr || nodes == nullptr || sortNodes == nullptr ||
      places == nullptr || (fullLength && windowValues == nullptr)) {
    return CQTXError::RUNNINGMEDIAN_POINTERS;
  }
  if (!(level >= 0.0 && level <= 1.0)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;
  if (blockSize < 2 || n < blockSize) return CQTXError::RUNNINGMEDIAN_BLOCKSIZE;

  for (unsigned i = 0; i < blockSize; ++i) sortNodes[i] = {data[i], i};
  std::sort(sortNodes, sortNodes + blockSize,
            [](const auto& a, const auto& b) { return SortCriterium(&a, &b) < 0; });
  std::transform(sortNodes, sortNodes + blockSize, nodes, [](const auto& node) {
    return Node{node.value, node.index};
  });

  const unsigned rank = RankOfLevel(blockSize, level);
  const bool isMeanOfTwo = blockSize % 2 == 0 && level > 0.0 && rank + 1 < blockSize;
  const auto quantile = [&] {
    return isMeanOfTwo ? std::midpoint(nodes[rank].value, nodes[rank + 1].value)
                       : nodes[rank].value;
  };

  RankedWindow window({nodes, blockSize}, places, rank);
  const std::span<double> values(fullLength ? windowValues : out, n - blockSize + 1);
  values[0] = quantile();
  unsigned oldest = 0;
  for (unsigned i = 1; i < values.size(); ++i) {
    window.Replace(oldest, data[i + blockSize - 1]);
    values[i] = quantile();
    if (++oldest == blockSize) oldest = 0;
  }
  if (fullLength) CentreOnPoints(values, blockSize, {out, n});
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CRunningMedian<double>::RunningMedian(const std::vector<double>& data,
                                                            unsigned blockSize, double level,
                                                            std::vector<double>& out,
                                                            bool fullLength, bool maskZeros) const
    try {
  const std::size_t count = data.size();
  if (maskZeros) {
    std::vector<double> kept;
    std::vector<unsigned> lastKept;
    const auto masked =
        CAlgorithmsForContainers<double, double>().DataMasking(data, kept, lastKept, -0.5, 0.5);
    if (masked != CQTXError::QTX_OK) return masked;
    if (kept.empty()) {
      out.clear();
      return CQTXError::QTX_OK;
    }
    const auto keptBlockSize = SaturatingCast<unsigned>(static_cast<double>(kept.size()) *
                                                        blockSize / static_cast<double>(count));
    const auto status = RunningMedian(kept, keptBlockSize, level, kept, true, false);
    if (status != CQTXError::QTX_OK) return status;
    out.resize(count);
    std::ranges::transform(lastKept, out.begin(), [&](unsigned index) { return kept[index]; });
    return CQTXError::QTX_OK;
  }

  if (blockSize < 2 || blockSize > count) return CQTXError::RUNNINGMEDIAN_BLOCKSIZE;
  const std::size_t windowCount = count - blockSize + 1;
  std::vector<CRMNode<double>> nodes(blockSize);
  std::vector<CRMSortnode<double>> sortNodes(blockSize);
  std::vector<unsigned> places(blockSize);
  std::vector<double> windowValues(fullLength ? windowCount : 0);
  // Not shorter than the data yet, which may be the same vector.
  out.resize(count);
  const auto status =
      RunningMedian(data.data(), static_cast<unsigned>(count), blockSize, level, out.data(),
                    nodes.data(), sortNodes.data(), places.data(), fullLength, windowValues.data());
  if (!fullLength) out.resize(windowCount);
  return status;
} catch (const std::exception&) {
  return CQTXError::QTX_ALLOC;
}

}  // namespace ZELM::QTX
