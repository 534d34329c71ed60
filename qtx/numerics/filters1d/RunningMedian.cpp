#include "qtx/numerics/filters1d/RunningMedian.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <iterator>
#include <numeric>
#include <span>

#include "qtx/foundation/AlgorithmsForContainers.h"
#include "qtx/foundation/Numbers.h"

namespace ZELM::QTX {
namespace {

// A value of a stretch of data: 32 bits that tell where it stands in ascending order, then its
// index.
using Entry = std::uint64_t;
constexpr int kOrderBits = 32;
constexpr unsigned int IndexOf(Entry entry) { return static_cast<unsigned int>(entry); }

// Bits that ascend with the value; those of NaN are the largest.
std::uint64_t OrderedBits(double value) {
  constexpr std::uint64_t kSign = std::uint64_t{1} << 63;
  if (std::isnan(value)) return ~std::uint64_t{0};
  const auto bits = std::bit_cast<std::uint64_t>(value);
  return (bits & kSign) != 0 ? ~bits : bits | kSign;
}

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
  std::span<unsigned int> bits;    // one bit for every value
};

// A stretch of data in ascending order.
class RankedData {
 public:
  RankedData(std::span<const double> data, Memory memory)
      : m_data(data),
        m_sorted(memory.sorted.first(data.size())),
        m_ranks(memory.ranks.first(data.size())) {
    std::uint64_t smallest = ~std::uint64_t{0}, largest = 0;
    for (const double value : data) {
      smallest = std::min(smallest, OrderedBits(value));
      largest = std::max(largest, OrderedBits(value));
    }
    const auto usedBits = static_cast<int>(std::bit_width(largest - smallest));
    const int unusedBits = std::max(usedBits - kOrderBits, 0);
    for (std::size_t i = 0; i < data.size(); ++i) {
      m_sorted[i] = (OrderedBits(data[i]) - smallest) >> unusedBits << kOrderBits | i;
    }
    SortByOrderBits(m_sorted, m_ranks);
    if (unusedBits > 0) SortEqualOrderBits();
    for (unsigned int rank = 0; rank < data.size(); ++rank) m_ranks[IndexOf(m_sorted[rank])] = rank;
  }

  unsigned int RankOf(std::size_t index) const { return static_cast<unsigned int>(m_ranks[index]); }
  double Value(unsigned int rank) const { return m_data[IndexOf(m_sorted[rank])]; }

 private:
  // Values that differ too little for the order bits.
  void SortEqualOrderBits() {
    const auto isLess = [this](Entry a, Entry b) {
      return AscendingNaNLast()(m_data[IndexOf(a)], m_data[IndexOf(b)]);
    };
    for (auto first = m_sorted.begin(); first != m_sorted.end();) {
      first = std::is_sorted_until(first, m_sorted.end(), isLess);
      if (first == m_sorted.end()) return;
      const Entry orderBits = *first >> kOrderBits;
      const auto hasOthers = [=](Entry entry) { return entry >> kOrderBits != orderBits; };
      const auto begin =
          std::find_if(std::reverse_iterator(first), m_sorted.rend(), hasOthers).base();
      const auto end = std::find_if(first, m_sorted.end(), hasOthers);
      std::sort(begin, end, isLess);
      first = end;
    }
  }

  std::span<const double> m_data;
  std::span<Entry> m_sorted;
  std::span<Entry> m_ranks;  // by index
};

// The ranks that the values of a window have in a longer stretch of data: a bit for each. One of
// them is the place of the quantile, which as many ranks of the window precede as in any other
// window.
class RankedWindow {
 public:
  explicit RankedWindow(std::span<unsigned int> words) : m_words(words) {
    std::ranges::fill(words, 0);
  }

  void Add(unsigned int rank) { m_words[rank / kWordBits] |= 1u << rank % kWordBits; }
  void SetPlace(unsigned int ranksBefore) {
    m_place = After(kBeforeFirst);
    for (; ranksBefore > 0; --ranksBefore) m_place = After(m_place);
  }

  void Replace(unsigned int leaving, unsigned int entering) {
    m_words[leaving / kWordBits] &= ~(1u << leaving % kWordBits);
    Add(entering);
    if (leaving <= m_place && entering > m_place) {
      m_place = After(m_place);
    } else if (leaving >= m_place && entering < m_place) {
      m_place = Before(m_place);
    }
  }

  unsigned int Place() const { return m_place; }

  // The next rank of the window, which must exist.
  unsigned int After(unsigned int rank) const {
    std::size_t word = (rank + 1) / kWordBits;
    unsigned int bits = m_words[word] & (~0u << (rank + 1) % kWordBits);
    while (bits == 0) bits = m_words[++word];
    return static_cast<unsigned int>(word * kWordBits) + std::countr_zero(bits);
  }

 private:
  static constexpr unsigned int kWordBits = 32;
  static constexpr unsigned int kBeforeFirst = ~0u;  // the next rank is 0

  unsigned int Before(unsigned int rank) const {
    std::size_t word = rank / kWordBits;
    unsigned int bits = m_words[word] & ~(~0u << rank % kWordBits);
    while (bits == 0) bits = m_words[--word];
    return static_cast<unsigned int>(word * kWordBits) +
           static_cast<unsigned int>(std::bit_width(bits)) - 1;
  }

  std::span<unsigned int> m_words;
  unsigned int m_place = kBeforeFirst;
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
                   out.rbegin() + half, [](double a, double b) { return std::midpoint(a, b); });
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
    RankedWindow window(memory.bits);
    for (unsigned int i = 0; i < blockSize; ++i) window.Add(values.RankOf(i));
    window.SetPlace(rank);
    for (std::size_t i = 0;; ++i) {
      const unsigned int place = window.Place();
      const double value = values.Value(place);
      quantiles[start + i] =
          isMeanOfTwo ? std::midpoint(value, values.Value(window.After(place))) : value;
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
  // Long enough that few values are sorted twice, short enough for the cache.
  const std::size_t sortedTogether =
      std::min(count, std::max<std::size_t>(8000, 4 * std::size_t{blockSize}));
  std::vector<Entry> sorted(sortedTogether), ranks(sortedTogether);
  std::vector<unsigned int> bits(sortedTogether / 32 + 1);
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
