#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "qtx/chromatography/ChromPeakRecord.h"

namespace ZELM::QTX::internal {

// Spectra of a run, both included. It is empty when last lies before first.
struct SpectrumRange {
  unsigned int first, last;

  bool Overlaps(SpectrumRange other) const { return first <= other.last && other.first <= last; }
};

// Retention times, both included.
struct TimeWindow {
  double start, end;

  static TimeWindow OfPeak(const tagChromPeakFinderResult& peak) {
    return {peak.Get_RetTimeStart(), peak.Get_RetTimeEnd()};
  }
  // Where the peak stands above half its height. All of the peak when that is not known, or belongs
  // to a single high point beside the apex of the smoothed trace.
  static TimeWindow OfWidth(const tagChromPeakFinderResult& peak) {
    TimeWindow window = OfPeak(peak);
    peak.Get_WidthStart(window.start);
    peak.Get_WidthEnd(window.end);
    return window.Contains(peak.Get_RetTime()) ? window : OfPeak(peak);
  }

  bool Contains(double time) const { return start <= time && time <= end; }

  // The spectra within the window, of a run that has some. Neither limit leaves the run.
  SpectrumRange Spectra(const std::vector<double>& times) const {
    const auto index = [&](std::int64_t i) {
      return static_cast<unsigned int>(std::clamp<std::int64_t>(i, 0, std::ssize(times) - 1));
    };
    return {index(std::ranges::lower_bound(times, start) - times.begin()),
            index(std::ranges::upper_bound(times, end) - times.begin() - 1)};
  }
  // Those of them that lie in a range.
  SpectrumRange Spectra(const std::vector<double>& times, SpectrumRange within) const {
    const SpectrumRange all = Spectra(times);
    return {std::max(all.first, within.first), std::min(all.last, within.last)};
  }
};

}  // namespace ZELM::QTX::internal
