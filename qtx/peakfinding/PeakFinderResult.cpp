/*
 * Holds peaks as a list of records and converts them to and from the columns of
 * CSumPeakFinderResult, sorts, shortens, averages and compares them. In a record each value has a
 * flag that tells whether it is set, and the code leaves unset values out instead of reading them.
 * PeakValues describes the values one by one, so conversion and averaging run through the same
 * descriptions. The sort criterion and the sorted state are kept beside the list, and emptying or
 * invalidating it resets that state.
 */
#include "qtx/peakfinding/PeakFinderResult.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/numerics/internal/RoundedGaussian.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

CPeakFinderResult::CPeakFinderResult(const CSumPeakFinderResult& columns) { *this = columns; }

CPeakFinderResult& CPeakFinderResult::operator=(const CSumPeakFinderResult& columns) {
  columns.ConvertToPeakFinderResult(*this);
  return *this;
}

void CPeakFinderResult::ConvertToSumPeakFinderResult(CSumPeakFinderResult& columns) const {
  columns.Clear();
  if (IsSorted()) {
    columns.SetSorted(true);
    columns.SetSortCriteria(GetSortCriteria());
  }
  // Each column gets one entry per peak, so that index i means the same peak in all of them. A
  // peak without the value gets the filler: widths of 0.2 and unset become 0.2 and the filler. One
  // peak that has the value is enough to mark the column as present.
  PeakValues::ForEach([&](const auto& value) {
    auto& column = value.Column(columns);
    column.reserve(m_peaks.size());
    for (const tagPeakFinderResult& peak : m_peaks) {
      if (value.IsSet(peak)) value.SetPresent(columns, true);
      column.push_back(value.IsSet(peak) ? value.Get(peak) : value.Filler());
    }
  });
}

void CPeakFinderResult::Clear() {
  m_peaks.clear();
  NoteUnsorted();
}

void CPeakFinderResult::InvalidateResult() {
  for (tagPeakFinderResult& peak : m_peaks) peak.Invalidate();
  NoteUnsorted();
}

bool CPeakFinderResult::SortCriteriaAvailable() const {
  const Value* key = SortKey(GetSortCriteria());
  return key != nullptr && key->HasCells(m_peaks);
}

bool CPeakFinderResult::Sort(ENUM_SORTCRITERIA order) { return PartialSortResize(order, Size()); }

bool CPeakFinderResult::PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) {
  if (m_peaks.empty()) return true;
  // Comes before the check because SortCriteriaAvailable reads the criterion from here. When the
  // check fails, the peaks keep their order and number.
  SetSortCriteria(order);
  if (!SortCriteriaAvailable()) return false;

  internal::SortRecords(m_peaks, *SortKey(order), DirectionOf(order), count);
  SetSorted(true);
  return true;
}

void CPeakFinderResult::OverwritePeakAttributes(unsigned int source, unsigned int destination) {
  if (source < m_peaks.size() && destination < m_peaks.size()) {
    m_peaks[destination] = m_peaks[source];
  }
}

void CPeakFinderResult::SetEndPointIntensity(const std::vector<double>* intensities) {
  if (intensities == nullptr) return;
  // An index that is not set is looked up as NaN. Where the lookup finds no point, the peak keeps
  // the intensity it had.
  for (tagPeakFinderResult& peak : m_peaks) {
    if (const double* start = FindIntensity(*intensities, PeakValues::kStartIdx.GetOrNaN(peak))) {
      peak.Set_StartIntensity(*start);
    }
    if (const double* end = FindIntensity(*intensities, PeakValues::kEndIdx.GetOrNaN(peak))) {
      peak.Set_EndIntensity(*end);
    }
  }
}

void CPeakFinderResult::SetIntensityFromData(const std::vector<double>* intensities) {
  if (intensities == nullptr) return;
  for (tagPeakFinderResult& peak : m_peaks) {
    // -1 is no data point, although it rounds to the first one.
    if (peak.m_bPeakIndex && peak.m_nPeakIndex < 0) continue;
    const double index =
        peak.m_bPeakIndex ? peak.m_nPeakIndex : PeakValues::kDoubleIndex.GetOrNaN(peak);
    if (const double* height = FindIntensity(*intensities, index)) peak.Set_Intensity(*height);
  }
}

void CPeakFinderResult::CalcAreaFromIntensityWidth() {
  for (tagPeakFinderResult& peak : m_peaks) {
    const bool isKnown = peak.m_bWidth && peak.m_bIntensity;
    // Treats the peak as a Gaussian: the width becomes a standard deviation, and this times the
    // height scales the area of the unit Gaussian. Without width or intensity the area becomes 0,
    // even if there was one before.
    peak.Set_Area(isKnown ? peak.m_dWidth * peak.m_dIntensity * kSigmaOfWidth * kAreaOfUnitGaussian
                          : 0.0);
  }
}

tagPeakFinderResult CPeakFinderResult::Average(const std::vector<double>& weights) const {
  return Average(weights, 0, std::numeric_limits<unsigned int>::max());
}

tagPeakFinderResult CPeakFinderResult::Average(const std::vector<double>& weights,
                                               unsigned int first, unsigned int last) const {
  tagPeakFinderResult average;
  if (m_peaks.empty()) return average;
  // last is included and cut to the last peak: with 5 peaks, a range from 1 to 9 averages 1 to 4.
  // The subtraction needs the check for an empty list above.
  const std::size_t end = std::min<std::size_t>(last, m_peaks.size() - 1) + 1;

  const auto weightOf = [&](std::size_t i) {
    // Weights count when there is one for each peak of the whole list, not of the range. Otherwise
    // all peaks weigh the same.
    return weights.size() == m_peaks.size() ? weights[i] : 1.0;
  };
  double weightSum = 0.0;
  for (std::size_t i = first; i < end; ++i) weightSum += weightOf(i);
  const double divisor = weightSum == 0.0 ? 1.0 : weightSum;

  PeakValues::ForEach([&]<class T>(const PeakValue<T>& value) {
    double sum = 0.0;
    for (std::size_t i = first; i < end; ++i) {
      // Ends the work on this value alone. A value that one peak of the range lacks stays unset in
      // the average.
      if (!value.IsSet(m_peaks[i])) return;
      sum += value.Get(m_peaks[i]) * weightOf(i);
    }
    if constexpr (std::is_same_v<T, int>) {
      value.Set(average, RoundedIndex(sum / divisor));
    } else {
      value.Set(average, sum / divisor);
    }
  });

  // The ratio of the mean height to the noise of all peaks together.
  double noise = 0.0;
  // Replaces the averaged ratio. Heights of 100 and 300 with ratios of 10 and 30 have a noise of
  // 10 each, 20 together, so the mean height of 200 gives a ratio of 10. A ratio of 0 makes the
  // noise infinite or NaN, and the result is then unset.
  if (average.m_bIntensity && average.m_bSNRatio) {
    for (std::size_t i = first; i < end; ++i) {
      noise += m_peaks[i].m_dIntensity / m_peaks[i].m_dSNRatio;
    }
  }
  const bool isKnown = noise != 0.0 && std::isfinite(noise);
  average.m_dSNRatio = isKnown ? average.m_dIntensity / noise : 0.0;
  average.m_bSNRatio = isKnown;
  return average;
}

bool CPeakFinderResult::CheckEquivalence(const CPeakFinderResult& other, double absMass,
                                         double absIndex, double absIntensity, double relMass,
                                         double relIndex, double relIntensity, double relWidth,
                                         double relArea, double relQuality) const {
  // Compares by position, so both lists need the same length and order.
  return std::ranges::equal(
      m_peaks, other.m_peaks, [&](const tagPeakFinderResult& a, const tagPeakFinderResult& b) {
        return a.CheckEquivalence(b, absMass, absIndex, absIntensity, relMass, relIndex,
                                  relIntensity, relWidth, relArea, relQuality);
      });
}

double CPeakFinderResult::GetCell(const Value& value, unsigned int i) const {
  return value.GetCell(m_peaks, i);
}

void CPeakFinderResult::SetCell(const Value& value, unsigned int i, double number) {
  value.SetCell(m_peaks, i, number);
}

void CPeakFinderResult::GetCells(const Value& value, std::vector<double>& numbers) const {
  value.GetCells(m_peaks, numbers);
}

void CPeakFinderResult::SetCells(const Value& value, const std::vector<double>& numbers) {
  value.ReplaceCells(m_peaks, numbers);
}

}  // namespace ZELM::QTX
