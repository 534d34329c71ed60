#include "qtx/peakfinding/PeakFinderResult.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "qtx/foundation/Numbers.h"
#include "qtx/peakfinding/PeakValues.h"

namespace ZELM::QTX {
namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// A Gaussian of height 1 and full width 1 at half maximum has the area of these two, its standard
// deviation 1 / (2 sqrt(2 ln 2)) and sqrt(2 pi).
constexpr double kSigmaOfUnitWidth = 0.4246609001440095;
constexpr double kSqrtTwoPi = 2.506628274631001;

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
    column.reserve(m_vResult.size());
    for (const tagPeakFinderResult& peak : m_vResult) {
      if (value.IsSet(peak)) value.SetPresent(columns, true);
      column.push_back(value.IsSet(peak) ? value.Get(peak) : value.Filler());
    }
  });
}

void CPeakFinderResult::Clear() {
  m_vResult.clear();
  NoteUnsorted();
}

void CPeakFinderResult::InvalidateResult() {
  for (tagPeakFinderResult& peak : m_vResult) peak.Invalidate();
  NoteUnsorted();
}

bool CPeakFinderResult::SortCriteriaAvailable() const {
  const Value* key = SortKey(GetSortCriteria());
  return key != nullptr && !m_vResult.empty() && key->IsSet(m_vResult.front());
}

bool CPeakFinderResult::Sort(ENUM_SORTCRITERIA order) {
  return KeepFirstPeaks(order, m_vResult.size());
}

bool CPeakFinderResult::PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) {
  return KeepFirstPeaks(order, count);
}

bool CPeakFinderResult::KeepFirstPeaks(ENUM_SORTCRITERIA order, std::size_t count) {
  if (m_vResult.empty()) return true;
  SetSortCriteria(order);
  if (!SortCriteriaAvailable()) return false;

  std::vector<double> keys;
  keys.reserve(m_vResult.size());
  for (const auto& peak : m_vResult) keys.push_back(ValueOrNaN(*SortKey(order), peak));
  TakeRows(m_vResult, SortedRows(keys, order, count));
  SetSorted(true);
  return true;
}

void CPeakFinderResult::OverwritePeakAttributes(unsigned int source, unsigned int destination) {
  if (source < m_vResult.size() && destination < m_vResult.size()) {
    m_vResult[destination] = m_vResult[source];
  }
}

void CPeakFinderResult::SetEndPointIntensity(const std::vector<double>* intensities) {
  if (intensities == nullptr) return;
  for (tagPeakFinderResult& peak : m_vResult) {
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
  for (tagPeakFinderResult& peak : m_vResult) {
    // -1 is no data point, although it rounds to the first one.
    if (peak.m_bPeakIndex && peak.m_nPeakIndex < 0) continue;
    const double index =
        peak.m_bPeakIndex ? peak.m_nPeakIndex : ValueOrNaN(PeakValues::kDoubleIndex, peak);
    if (const double* height = FindIntensity(*intensities, index)) peak.Set_Intensity(*height);
  }
}

void CPeakFinderResult::CalcAreaFromIntensityWidth() {
  for (tagPeakFinderResult& peak : m_vResult) {
    const bool isKnown = peak.m_bWidth && peak.m_bIntensity;
    peak.Set_Area(isKnown ? peak.m_dWidth * peak.m_dIntensity * kSigmaOfUnitWidth * kSqrtTwoPi
                          : 0.0);
  }
}

tagPeakFinderResult CPeakFinderResult::Average(const std::vector<double>& weights) const {
  return Average(weights, 0, std::numeric_limits<unsigned int>::max());
}

tagPeakFinderResult CPeakFinderResult::Average(const std::vector<double>& weights,
                                               unsigned int first, unsigned int last) const {
  tagPeakFinderResult average;
  if (m_vResult.empty()) return average;
  const std::size_t end = std::min<std::size_t>(last, m_vResult.size() - 1) + 1;

  const auto weightOf = [&](std::size_t i) {
    return weights.size() == m_vResult.size() ? weights[i] : 1.0;
  };
  double weightSum = 0.0;
  for (std::size_t i = first; i < end; ++i) weightSum += weightOf(i);
  const double divisor = weightSum == 0.0 ? 1.0 : weightSum;

  PeakValues::ForEach([&]<class T>(const PeakValue<T>& value) {
    double sum = 0.0;
    for (std::size_t i = first; i < end; ++i) {
      if (!value.IsSet(m_vResult[i])) return;
      sum += value.Get(m_vResult[i]) * weightOf(i);
    }
    if constexpr (std::is_same_v<T, int>) {
      value.Set(average, SaturatingCast<int>(sum / divisor + 0.5));
    } else {
      value.Set(average, sum / divisor);
    }
  });

  // The ratio of the mean height to the noise of all peaks together.
  double noise = 0.0;
  if (average.m_bIntensity && average.m_bSNRatio) {
    for (std::size_t i = first; i < end; ++i) {
      noise += m_vResult[i].m_dIntensity / m_vResult[i].m_dSNRatio;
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
      m_vResult, other.m_vResult, [&](const tagPeakFinderResult& a, const tagPeakFinderResult& b) {
        return a.CheckEquivalence(b, absMass, absIndex, absIntensity, relMass, relIndex,
                                  relIntensity, relWidth, relArea, relQuality);
      });
}

double CPeakFinderResult::GetCell(const Value& value, unsigned int i) const {
  return i < m_vResult.size() ? ValueOrNaN(value, m_vResult[i]) : kNaN;
}

void CPeakFinderResult::SetCell(const Value& value, unsigned int i, double number) {
  if (i < m_vResult.size()) value.Set(m_vResult[i], number);
}

void CPeakFinderResult::GetCells(const Value& value, std::vector<double>& numbers) const {
  numbers.clear();
  if (m_vResult.empty() || !value.IsSet(m_vResult.front())) return;
  numbers.reserve(m_vResult.size());
  for (const tagPeakFinderResult& peak : m_vResult) numbers.push_back(value.Get(peak));
}

void CPeakFinderResult::SetCells(const Value& value, const std::vector<double>& numbers) {
  const std::size_t count = std::min(numbers.size(), m_vResult.size());
  for (std::size_t i = 0; i < count; ++i) value.Replace(m_vResult[i], numbers[i]);
}

}  // namespace ZELM::QTX
