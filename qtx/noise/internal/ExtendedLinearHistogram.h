#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace ZELM::QTX {

// Counts values in bins of one width, so that the quantiles of a sliding window cost a step or two
// per value. Bin i is centred on lower bound + i * width. No value lies below the lower bound;
// those from the upper bound on, and NaN, are overflow.
template <class T>
class CExtendedLinearHistogram {
 public:
  // A place among the counted values in ascending order.
  struct Cursor {
    void Note(std::int64_t changedBin, int change) { below += changedBin < bin ? change : 0; }

    std::int64_t bin = 0;
    std::int64_t below = 0;  // the values in the bins before
  };

  CExtendedLinearHistogram(T lowerBound, T width, std::size_t bins)
      : m_counts(bins + 1), m_lower(lowerBound), m_width(width), m_upper(GetBinValue(bins)) {}

  T GetLowerBound() const { return m_lower; }
  T GetUpperBound() const { return m_upper; }
  T GetBinValue(std::int64_t bin) const { return m_lower + static_cast<T>(bin) * m_width; }
  std::int64_t GetNumberOfBins() const { return std::ssize(m_counts) - 1; }
  std::int64_t GetCount(std::int64_t bin) const { return m_counts[bin]; }
  std::int64_t GetOverflowCount() const { return m_counts.back(); }

  // The nearest bin; for overflow the number of bins.
  std::int64_t BinOf(T value) const {
    if (!(value < m_upper)) return GetNumberOfBins();
    return std::min(static_cast<std::int64_t>((value - m_lower) / m_width + 0.5),
                    GetNumberOfBins() - 1);
  }

  // Both return the bin.
  std::int64_t AddValue(T value) { return Change(BinOf(value), 1); }
  std::int64_t RemoveValue(T value) { return Change(BinOf(value), -1); }

  // To the bin of the value that has so many before it. There has to be one.
  void MoveCursor(Cursor& cursor, std::int64_t rank) const {
    while (cursor.below > rank) cursor.below -= m_counts[--cursor.bin];
    while (cursor.below + m_counts[cursor.bin] <= rank) cursor.below += m_counts[cursor.bin++];
  }

 private:
  std::int64_t Change(std::int64_t bin, int change) {
    m_counts[bin] += change;
    return bin;
  }

  std::vector<std::int32_t> m_counts;  // the overflow last
  T m_lower;
  T m_width;
  T m_upper;
};

}  // namespace ZELM::QTX
