#include "qtx/peakfinding/PeakFinderResult.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/GaussianWidth.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// The area of a Gaussian whose height and standard deviation are 1: sqrt(2 pi).
constexpr double kAreaOfUnitGaussian = 2.506628274631001;

double ValueOrNaN(const PeakValue<double>& value, const tagPeakFinderResult& peak) {
  return value.IsSet(peak) ? value.Get(peak) : kNaN;
}

}  // namespace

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
  return key != nullptr && !m_peaks.empty() && key->IsSet(m_peaks.front());
}

bool CPeakFinderResult::Sort(ENUM_SORTCRITERIA order) {
  return KeepFirstPeaks(order, m_peaks.size());
}

bool CPeakFinderResult::PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) {
  return KeepFirstPeaks(order, count);
}

bool CPeakFinderResult::KeepFirstPeaks(ENUM_SORTCRITERIA order, std::size_t count) {
  if (m_peaks.empty()) return true;
  SetSortCriteria(order);
  if (!SortCriteriaAvailable()) return false;

  std::vector<double> keys;
  keys.reserve(m_peaks.size());
  for (const auto& peak : m_peaks) keys.push_back(ValueOrNaN(*SortKey(order), peak));
  TakeRows(m_peaks, SortedRows(keys, order, count));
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
  for (tagPeakFinderResult& peak : m_peaks) {
    if (const double* start =
            FindIntensity(*intensities, ValueOrNaN(PeakValues::kStartIdx, peak))) {
      peak.Set_StartIntensity(*start);
    }
    if (const double* end = FindIntensity(*intensities, ValueOrNaN(PeakValues::kEndIdx, peak))) {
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
        peak.m_bPeakIndex ? peak.m_nPeakIndex : ValueOrNaN(PeakValues::kDoubleIndex, peak);
    if (const double* height = FindIntensity(*intensities, index)) peak.Set_Intensity(*height);
  }
}

void CPeakFinderResult::CalcAreaFromIntensityWidth() {
  for (tagPeakFinderResult& peak : m_peaks) {
    const bool isKnown = peak.m_bWidth && peak.m_bIntensity;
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
  const std::size_t end = std::min<std::size_t>(last, m_peaks.size() - 1) + 1;

  const auto weightOf = [&](std::size_t i) {
    return weights.size() == m_peaks.size() ? weights[i] : 1.0;
  };
  double weightSum = 0.0;
  for (std::size_t i = first; i < end; ++i) weightSum += weightOf(i);
  const double divisor = weightSum == 0.0 ? 1.0 : weightSum;

  PeakValues::ForEach([&]<class T>(const PeakValue<T>& value) {
    double sum = 0.0;
    for (std::size_t i = first; i < end; ++i) {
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
  return std::ranges::equal(
      m_peaks, other.m_peaks, [&](const tagPeakFinderResult& a, const tagPeakFinderResult& b) {
        return a.CheckEquivalence(b, absMass, absIndex, absIntensity, relMass, relIndex,
                                  relIntensity, relWidth, relArea, relQuality);
      });
}

double CPeakFinderResult::GetCell(const Value& value, unsigned int i) const {
  return i < m_peaks.size() ? ValueOrNaN(value, m_peaks[i]) : kNaN;
}

void CPeakFinderResult::SetCell(const Value& value, unsigned int i, double number) {
  if (i < m_peaks.size()) value.Set(m_peaks[i], number);
}

void CPeakFinderResult::GetCells(const Value& value, std::vector<double>& numbers) const {
  numbers.clear();
  if (m_peaks.empty() || !value.IsSet(m_peaks.front())) return;
  numbers.reserve(m_peaks.size());
  for (const tagPeakFinderResult& peak : m_peaks) numbers.push_back(value.Get(peak));
}

void CPeakFinderResult::SetCells(const Value& value, const std::vector<double>& numbers) {
  const std::size_t count = std::min(numbers.size(), m_peaks.size());
  for (std::size_t i = 0; i < count; ++i) value.Replace(m_peaks[i], numbers[i]);
}

}  // namespace ZELM::QTX
