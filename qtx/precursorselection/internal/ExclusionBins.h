#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <ranges>
#include <span>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// The time of a call, and what the exclusion makes of it.
struct ExclusionClock {
  // An exclusion "for ever" ends with the largest int, unless the clock has passed that.
  ExclusionClock(unsigned int time, unsigned int duration, unsigned int calls)
      : now(time), callsInARow(static_cast<int>(calls)) {
    constexpr unsigned int kLargestInt = std::numeric_limits<int>::max();
    const std::uint64_t last =
        time < kLargestInt ? kLargestInt : std::numeric_limits<unsigned int>::max();
    end = static_cast<unsigned int>(std::min(std::uint64_t{time} + duration, last));
  }

  unsigned int now;
  unsigned int end;  // of the exclusions that begin now
  int callsInARow;   // that exclude a bin
};

// Bins of m/z, or of molecular masses, that are excluded for a time once they have been touched in
// several calls in a row. A value always stands for its bin and both neighbours. The arrays belong
// to somebody else; they hold the unsigned times as int.
class ExclusionBins {
 public:
  ExclusionBins() = default;
  ExclusionBins(std::size_t size, int* excludedUntil, int* callsInARow, unsigned char* isTouched)
      : m_size(size), m_until(excludedUntil), m_calls(callsInARow), m_isTouched(isTouched) {}

  std::size_t size() const { return m_size; }

  // The bin of a position counted in bins; the first and the last take what lies outside.
  std::size_t BinAt(double position) const {
    return std::min<std::size_t>(SaturatingCast<unsigned int>(position), m_size - 1);
  }
  // Nothing when there are no bins.
  auto Around(double position) const {
    const std::size_t bin = m_size > 0 ? BinAt(position) : 0;
    return std::views::iota(bin > 0 ? bin - 1 : 0, std::min(bin + 2, m_size));
  }

  // The earliest end among the exclusions there; 0 when none holds.
  unsigned int ExcludedUntil(double position, unsigned int now) const {
    unsigned int earliest = 0;
    for (const std::size_t bin : Around(position)) {
      const auto until = static_cast<unsigned int>(m_until[bin]);
      if (until > now && (earliest == 0 || until < earliest)) earliest = until;
    }
    return earliest;
  }

  void Touch(double position) const {
    for (const std::size_t bin : Around(position)) m_isTouched[bin] = true;
  }

  // Whether EndCall() is going to exclude the bin.
  bool IsDue(std::size_t bin, const ExclusionClock& clock) const {
    return (m_isTouched[bin] ? m_calls[bin] + 1 : 0) >= clock.callsInARow;
  }

  void EndCall(const ExclusionClock clock) const {
    const std::span until(m_until, m_size), calls(m_calls, m_size);
    const std::span isTouched(m_isTouched, m_size);
    for (std::size_t bin = 0; bin < until.size(); ++bin) {
      const int inARow = calls[bin] + 1;
      const int count = isTouched[bin] ? inARow : 0;
      const int lasting = static_cast<unsigned int>(until[bin]) > clock.now ? until[bin] : 0;
      until[bin] = count >= clock.callsInARow ? static_cast<int>(clock.end) : lasting;
      calls[bin] = count >= clock.callsInARow ? 0 : count;
    }
    std::ranges::fill(isTouched, false);
  }

 private:
  std::size_t m_size = 0;
  int* m_until = nullptr;
  int* m_calls = nullptr;
  unsigned char* m_isTouched = nullptr;
};

}  // namespace ZELM::QTX::internal
