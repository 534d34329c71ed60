#include "qtx/numerics/filters1d/RunningMedian.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <numeric>
#include <span>
#include <utility>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/Vectorized.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The method: a stretch of data some windows long is sorted once, and every value is replaced by
// its rank. A window is then a set of small numbers, in which the quantile moves by at most one
// member when a point leaves and another enters.

// A value of a stretch of data: 32 bits that tell where it stands in ascending order, then its
// index.
using Entry = std::uint64_t;
constexpr int kOrderBits = 32;
constexpr unsigned int IndexOf(Entry entry) { return static_cast<unsigned int>(entry); }

// Bits that ascend with the value; those of NaN are the largest.
std::uint64_t OrderedBits(double value) {
  constexpr std::uint64_t kSign = std::uint64_t{1} << 63;
  const auto bits = std::bit_cast<std::uint64_t>(value);
  const std::uint64_t flipped = kSign | (0 - (bits >> 63));  // all bits of negative values
  return std::isnan(value) ? ~std::uint64_t{0} : bits ^ flipped;
}

// Makes an entry for each value. Tells whether the order bits distinguish all values that differ.
QTX_VECTORIZED bool MakeEntries(std::span<const double> data, Entry* entries) {
  std::uint64_t smallest = ~std::uint64_t{0}, largest = 0;
  for (std::size_t i = 0; i < data.size(); ++i) {
    const std::uint64_t bits = entries[i] = OrderedBits(data[i]);
    smallest = bits < smallest ? bits : smallest;
    largest = bits > largest ? bits : largest;
  }
  const auto usedBits = static_cast<int>(std::bit_width(largest - smallest));
  const int unusedBits = std::max(usedBits - kOrderBits, 0);
  for (std::size_t i = 0; i < data.size(); ++i) {
    entries[i] = (entries[i] - smallest) >> unusedBits << kOrderBits | i;
  }
  return unusedBits == 0;
}

// Without overflow.
double Halfway(double a, double b) { return 0.5 * a + 0.5 * b; }

// Sorts entries by their order bits, digit by digit. The result lies in one of the two spans, and
// they are swapped so that it is the first.
void SortByOrderBits(std::span<Entry>& entries, std::span<Entry>& scratch) {
  constexpr std::size_t kWorthCounting = 500;
  if (entries.size() < kWorthCounting) {
    std::ranges::sort(entries);
    return;
  }

  constexpr int kDigitBits = 11;
  constexpr unsigned int kDigits = 1 << kDigitBits;
  std::array<std::array<unsigned int, kDigits>, 3> places{};
  const auto digit = [](Entry entry, int position) {
    return (entry >> (kOrderBits + position * kDigitBits)) % kDigits;
  };
  for (const Entry entry : entries) {
    for (int position = 0; position < 3; ++position) ++places[position][digit(entry, position)];
  }
  for (int position = 0; position < 3; ++position) {
    auto& place = places[position];
    if (place[digit(entries[0], position)] == entries.size()) continue;  // all have this digit
    std::exclusive_scan(place.begin(), place.end(), place.begin(), 0u);
    for (const Entry entry : entries) scratch[place[digit(entry, position)]++] = entry;
    std::swap(entries, scratch);
  }
}

// Working memory for a stretch of data.
struct Memory {
  std::span<Entry> sorted, ranks;  // one entry each for every value
  std::span<unsigned int> bits;    // as many as a RankSet asks for
};

// A stretch of data in ascending order.
class RankedData {
 public:
  RankedData(std::span<const double> data, Memory memory)
      : m_data(data),
        m_sorted(memory.sorted.first(data.size())),
        m_ranks(memory.ranks.first(data.size())) {
    const bool isExact = MakeEntries(data, m_sorted.data());
    SortByOrderBits(m_sorted, m_ranks);
    if (!isExact) SortEqualOrderBits();
    for (std::size_t rank = 0; rank < data.size(); ++rank) {
      const unsigned int index = IndexOf(m_sorted[rank]);
      m_ranks[index] = rank;
      m_sorted[rank] = std::bit_cast<Entry>(data[index]);
    }
  }

  std::size_t Size() const { return m_data.size(); }
  unsigned int RankOf(std::size_t index) const { return static_cast<unsigned int>(m_ranks[index]); }
  double Value(unsigned int rank) const { return std::bit_cast<double>(m_sorted[rank]); }

 private:
  // Values that differ too little for the order bits.
  void SortEqualOrderBits() {
    const auto isLess = [this](Entry a, Entry b) {
      return AscendingNaNLast()(m_data[IndexOf(a)], m_data[IndexOf(b)]);
    };
    const auto areAlike = [](Entry a, Entry b) { return (a ^ b) >> kOrderBits == 0; };
    const auto end = m_sorted.end();
    for (auto last = m_sorted.begin(); last != end;) {
      const auto first = std::adjacent_find(last, end, areAlike);
      last = std::find_if_not(first, end, [&](Entry entry) { return areAlike(entry, *first); });
      if (!std::is_sorted(first, last, isLess)) std::sort(first, last, isLess);
    }
  }

  std::span<const double> m_data;
  std::span<Entry> m_sorted;  // the entries while they are sorted, then the bits of their values
  std::span<Entry> m_ranks;   // by index
};

// A set of ranks, a bit for each. Above these bits stand levels with a bit for each word below that
// is not empty, so that the neighbour of a rank is found in a few steps, however far away it is.
class RankSet {
 public:
  // The words that all levels take.
  static std::size_t WordsFor(std::size_t ranks) {
    const std::size_t words = WordsOfLevel(ranks);
    return words == 1 ? 1 : words + WordsFor(words);
  }

  RankSet(std::size_t ranks, std::span<unsigned int> memory) {
    std::ranges::fill(memory, 0);
    do {
      m_levels[m_height++] = memory.data();
      ranks = WordsOfLevel(ranks);
      memory = memory.subspan(ranks);
    } while (ranks > 1);
  }

  void Add(unsigned int rank) {
    for (int level = 0; level < m_height; ++level, rank /= kBits) {
      unsigned int& word = m_levels[level][rank / kBits];
      if (std::exchange(word, word | Bit(rank)) != 0) return;
    }
  }
  void Remove(unsigned int rank) {
    for (int level = 0; level < m_height; ++level, rank /= kBits) {
      if ((m_levels[level][rank / kBits] &= ~Bit(rank)) != 0) return;
    }
  }

  // The nearest member on one side of a rank. There has to be one.
  enum Side { kBelow, kAbove };
  unsigned int Neighbour(unsigned int rank, Side side) const {
    const auto nearest = [side](unsigned int word) {
      return side == kAbove ? std::countr_zero(word) : kBits - 1 - std::countl_zero(word);
    };
    const auto beyond = [&](int level) {
      return m_levels[level][rank / kBits] & (side == kAbove ? -Bit(rank) << 1 : Bit(rank) - 1);
    };
    int level = 0;
    for (; beyond(level) == 0; ++level) rank /= kBits;
    rank = rank / kBits * kBits + nearest(beyond(level));
    while (level-- > 0) rank = rank * kBits + nearest(m_levels[level][rank]);
    return rank;
  }

 private:
  static constexpr unsigned int kBits = 32;
  static std::size_t WordsOfLevel(std::size_t bits) { return (bits + kBits - 1) / kBits; }
  static unsigned int Bit(unsigned int rank) { return 1u << rank % kBits; }

  std::array<unsigned int*, 7> m_levels{};  // enough for ranks of 32 bits
  int m_height = 0;
};

// The ranks that the values of a window have in a longer stretch of data. One of them is the
// quantile: in every window the same number of ranks lies below it.
class RankedWindow {
 public:
  // The first window of the stretch.
  RankedWindow(const RankedData& values, unsigned int blockSize, unsigned int ranksBelow,
               std::span<unsigned int> memory)
      : m_ranks(values.Size(), memory), m_quantile(values.RankOf(0)) {
    for (unsigned int i = 0; i < blockSize; ++i) {
      m_ranks.Add(values.RankOf(i));
      m_quantile = std::min(m_quantile, values.RankOf(i));
    }
    for (; ranksBelow > 0; --ranksBelow) m_quantile = Next();
  }

  // The quantile moves to its neighbour when the two ranks lie on different sides of it.
  void Replace(unsigned int leaving, unsigned int entering) {
    m_ranks.Remove(leaving);
    m_ranks.Add(entering);
    const bool rises = entering > m_quantile;
    if (rises ? leaving <= m_quantile : leaving >= m_quantile) {
      m_quantile = m_ranks.Neighbour(m_quantile, rises ? RankSet::kAbove : RankSet::kBelow);
    }
  }

  unsigned int Quantile() const { return m_quantile; }
  // The rank behind the quantile, which must exist.
  unsigned int Next() const { return m_ranks.Neighbour(m_quantile, RankSet::kAbove); }

 private:
  RankSet m_ranks;
  unsigned int m_quantile;
};

// The rank of the quantile in a window, counted from 0.
unsigned int RankOfLevel(unsigned int blockSize, double level) {
  const double evenSize = blockSize + blockSize % 2;
  auto rank = SaturatingCast<unsigned int>(evenSize * level + 0.5);
  if (rank > 0) --rank;
  return std::min(rank, blockSize - 1);
}

// Gives each data point the value of the window around it. Between two points, where windows of
// even length have their centre, the values of both neighbours are averaged. The values may stand
// at the start of `out`.
void CentreOnPoints(std::span<const double> windowValues, unsigned int blockSize,
                    std::span<double> out) {
  const unsigned int half = blockSize / 2;
  const double first = windowValues.front();
  const double last = windowValues.back();
  if (blockSize % 2 != 0) {
    std::copy_backward(windowValues.begin(), windowValues.end(), out.end() - half);
  } else {
    std::transform(windowValues.rbegin() + 1, windowValues.rend(), windowValues.rbegin(),
                   out.rbegin() + half, Halfway);
  }
  std::fill_n(out.begin(), half, first);
  std::fill_n(out.rbegin(), half, last);
}

// Writes the quantile of every window. As many windows as the memory allows share a stretch of data
// that is sorted once. The data may be the place for the quantiles.
void FindQuantiles(std::span<const double> data, unsigned int blockSize, double level,
                   Memory memory, double* quantiles) {
  const unsigned int rank = RankOfLevel(blockSize, level);
  const bool isMeanOfTwo = blockSize % 2 == 0 && level > 0.0 && rank + 1 < blockSize;
  const std::size_t windowCount = data.size() - blockSize + 1;
  const std::size_t windowsTogether = memory.sorted.size() - blockSize + 1;
  for (std::size_t start = 0; start < windowCount; start += windowsTogether) {
    const std::size_t count = std::min(windowsTogether, windowCount - start);
    const RankedData values(data.subspan(start, count + blockSize - 1), memory);
    RankedWindow window(values, blockSize, rank, memory.bits);
    for (std::size_t i = 0;; ++i) {
      const double value = values.Value(window.Quantile());
      quantiles[start + i] = isMeanOfTwo ? Halfway(value, values.Value(window.Next())) : value;
      if (i + 1 == count) break;
      window.Replace(values.RankOf(i), values.RankOf(i + blockSize));
    }
  }
}

CQTXError::ERRORCODES MedianOfAllPoints(const std::vector<double>& data, unsigned int blockSize,
                                        double level, std::vector<double>& out, bool fullLength) {
  const std::size_t count = data.size();
  if (blockSize < 2 || blockSize > count) return CQTXError::RUNNINGMEDIAN_BLOCKSIZE;
  if (!(level >= 0.0 && level <= 1.0)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;
  // Long enough that few values are sorted twice; short enough for the cache, and for the ranks of
  // a window to lie close together.
  const std::size_t width = blockSize;
  const std::size_t sortedTogether =
      std::min(count, std::max(std::clamp<std::size_t>(14 * width, 2000, 8000), 4 * width));
  std::vector<Entry> sorted(sortedTogether), ranks(sortedTogether);
  std::vector<unsigned int> bits(RankSet::WordsFor(sortedTogether));
  // Not shorter than the data yet, which may be the same vector.
  out.resize(count);
  FindQuantiles(data, blockSize, level, {sorted, ranks, bits}, out.data());
  const std::size_t windowCount = count - blockSize + 1;
  if (fullLength) {
    CentreOnPoints(std::span(out).first(windowCount), blockSize, out);
  } else {
    out.resize(windowCount);
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES MedianWithoutZeros(const std::vector<double>& data, unsigned int blockSize,
                                         double level, std::vector<double>& out) {
  constexpr double kLargestZero = 0.5;
  const std::size_t count = data.size();
  std::vector<double> kept;
  std::vector<unsigned int> lastKept;  // for each point, the index of the last one kept up to there
  auto status = CAlgorithmsForContainers<double, double>().DataMasking(data, kept, lastKept,
                                                                       -kLargestZero, kLargestZero);
  if (status != CQTXError::QTX_OK) return status;
  if (kept.empty()) {
    out.clear();
    return CQTXError::QTX_OK;
  }
  const auto keptBlockSize = SaturatingCast<unsigned int>(static_cast<double>(kept.size()) *
                                                          blockSize / static_cast<double>(count));
  status = MedianOfAllPoints(kept, keptBlockSize, level, kept, true);
  if (status != CQTXError::QTX_OK) return status;
  out.resize(count);
  std::ranges::transform(lastKept, out.begin(), [&](unsigned int index) { return kept[index]; });
  return CQTXError::QTX_OK;
}

}  // namespace

int CRunningMedian<double>::SortCriterium(const void* a, const void* b) {
  const auto& first = *static_cast<const CRMSortnode<double>*>(a);
  const auto& second = *static_cast<const CRMSortnode<double>*>(b);
  constexpr AscendingNaNLast isLess;
  if (isLess(first.value, second.value)) return -1;
  if (isLess(second.value, first.value)) return 1;
  return second.index < first.index ? -1 : 1;
}

CQTXError::ERRORCODES CRunningMedian<double>::RunningMedian(const double* data, unsigned int n,
                                                            unsigned int blockSize, double level,
                                                            double* out, CRMNode<double>* nodes,
                                                            CRMSortnode<double>* sortNodes,
                                                            unsigned int* places, bool fullLength,
                                                            double* windowValues) const {
  if (data == nullptr || out == nullptr || nodes == nullptr || sortNodes == nullptr ||
      places == nullptr || (fullLength && windowValues == nullptr)) {
    return CQTXError::RUNNINGMEDIAN_POINTERS;
  }
  if (!(level >= 0.0 && level <= 1.0)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;
  if (blockSize < 2 || n < blockSize) return CQTXError::RUNNINGMEDIAN_BLOCKSIZE;

  // Both arrays have room for the entries of twice as many values as a window has.
  static_assert(sizeof(*nodes) == 2 * sizeof(Entry) && sizeof(*sortNodes) == 2 * sizeof(Entry));
  const std::size_t room = 2 * std::size_t{blockSize};
  const std::span<Entry> sorted(reinterpret_cast<Entry*>(nodes), room);
  const std::span<Entry> ranks(reinterpret_cast<Entry*>(sortNodes), room);
  double* const quantiles = fullLength ? windowValues : out;
  FindQuantiles({data, n}, blockSize, level, {sorted, ranks, {places, blockSize}}, quantiles);
  if (fullLength) {
    CentreOnPoints({quantiles, n - blockSize + 1}, blockSize, {out, n});
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CRunningMedian<double>::RunningMedian(const std::vector<double>& data,
                                                            unsigned int blockSize, double level,
                                                            std::vector<double>& out,
                                                            bool fullLength, bool maskZeros) const {
  try {
    return maskZeros ? MedianWithoutZeros(data, blockSize, level, out)
                     : MedianOfAllPoints(data, blockSize, level, out, fullLength);
  } catch (const std::exception&) {
    return CQTXError::QTX_ALLOC;
  }
}

}  // namespace ZELM::QTX
