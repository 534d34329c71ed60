#pragma once

#include <algorithm>
#include <bitset>
#include <cstdint>
#include <limits>
#include <ranges>
#include <vector>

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
// several calls in a row. A value always stands for its bin and both neighbours.
class ExclusionBins {
 public:
  void Resize(std::size_t size) {
    excludedUntil = std::vector<int>(size);
    callsInARow = std::vector<int>(size);
    isTouched = std::vector<unsigned char>(size);
  }
  void Clear() {
    std::ranges::fill(excludedUntil, 0);
    std::ranges::fill(callsInARow, 0);
    std::ranges::fill(isTouched, false);
  }
  std::size_t size() const { return excludedUntil.size(); }

  // The bin of a position counted in bins; the first and the last take what lies outside.
  std::size_t BinAt(double position) const {
    return std::min<std::size_t>(SaturatingCast<unsigned int>(position), size() - 1);
  }
  // Nothing when there are no bins.
  auto Around(double position) const {
    const std::size_t bin = size() > 0 ? BinAt(position) : 0;
    return std::views::iota(bin > 0 ? bin - 1 : 0, std::min(bin + 2, size()));
  }

  // The earliest end among the exclusions there; 0 when none holds.
  unsigned int ExcludedUntil(double position, unsigned int now) const {
    unsigned int earliest = 0;
    for (const std::size_t bin : Around(position)) {
      const auto until = static_cast<unsigned int>(excludedUntil[bin]);
      if (until > now && (earliest == 0 || until < earliest)) earliest = until;
    }
    return earliest;
  }

  void Touch(double position) {
    for (const std::size_t bin : Around(position)) isTouched[bin] = true;
  }

  // Whether EndCall() is going to exclude the bin.
  bool IsDue(std::size_t bin, const ExclusionClock& clock) const {
    return (isTouched[bin] ? callsInARow[bin] + 1 : 0) >= clock.callsInARow;
  }

  void EndCall(ExclusionClock clock) {
    for (std::size_t bin = 0; bin < size(); ++bin) {
      const int count = isTouched[bin] ? callsInARow[bin] + 1 : 0;
      const bool isDue = count >= clock.callsInARow;
      const bool lasts = static_cast<unsigned int>(excludedUntil[bin]) > clock.now;
      excludedUntil[bin] = isDue ? static_cast<int>(clock.end) : lasts ? excludedUntil[bin] : 0;
      callsInARow[bin] = isDue ? 0 : count;
    }
    std::ranges::fill(isTouched, false);
  }

  std::vector<int> excludedUntil;  // unsigned times
  std::vector<int> callsInARow;
  std::vector<unsigned char> isTouched;  // in the present call
};

// Bins of molecules also know the charges with which they were selected, and when these are free
// again; 0 is never.
struct MoleculeBins : ExclusionBins {
  void Resize(std::size_t size) {
    ExclusionBins::Resize(size);
    usedCharges = std::vector<std::bitset<32>>(size);
    chargesUntil = std::vector<unsigned int>(size);
  }
  void Clear() {
    ExclusionBins::Clear();
    std::ranges::fill(usedCharges, std::bitset<32>());
    std::ranges::fill(chargesUntil, 0);
  }

  void FreeCharges(unsigned int now) {
    for (std::size_t bin = 0; bin < size(); ++bin) {
      if (chargesUntil[bin] != 0 && chargesUntil[bin] <= now) usedCharges[bin].reset();
    }
  }

  std::vector<std::bitset<32>> usedCharges;
  std::vector<unsigned int> chargesUntil;
};

}  // namespace ZELM::QTX::internal
