/*
 * Merges a later peak search into an existing list. Both lists are sorted by mass, then one walk
 * over them finds the new peaks and the rows before which they belong. With these places each
 * column is widened in the same way, so that the rows stay aligned. A last pass from left to right
 * cuts overlapping neighbours and integrates the cut peaks again.
 */
#include "qtx/peakfinding/internal/PeakListMerge.h"

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A row of the latest list, and the row of the other one before which it belongs.
struct NewPeak {
  std::size_t row;
  std::size_t place;
};

bool IsComplete(const CSumPeakFinderResult& peaks) {
  return std::ranges::all_of(
      std::initializer_list<const std::vector<double>*>{
          &peaks.m_dMass, &peaks.m_dArea, &peaks.m_dStartIdx, &peaks.m_dEndIdx,
          &peaks.m_dStartIntensity, &peaks.m_dEndIntensity},
      [&](const auto* column) { return column->size() == peaks.m_dDoubleIndex.size(); });
}

// The limits themselves are outside. A top at 100 is not within a peak from 90 to 100, so peaks
// that only touch there both stay.
bool IsWithin(double position, const CSumPeakFinderResult& peaks, std::size_t i) {
  return peaks.m_dStartIdx[i] < position && position < peaks.m_dEndIdx[i];
}

// Both lists must be in ascending order, because i never goes back. It stops at the first known
// top that is not before the start of the new peak, or at the last one. The peak before i is
// tested too, as its end may reach over the new top. New peaks are not compared with each other.
std::vector<NewPeak> FindNewPeaks(const CSumPeakFinderResult& peaks,
                                  const CSumPeakFinderResult& latest) {
  std::vector<NewPeak> found;
  const std::vector<double>& tops = peaks.m_dDoubleIndex;
  std::size_t i = 0;
  for (std::size_t j = 0; j < latest.m_dDoubleIndex.size(); ++j) {
    while (i + 1 < tops.size() && tops[i] < latest.m_dStartIdx[j]) ++i;
    const double top = latest.m_dDoubleIndex[j];
    const bool isKnown = IsWithin(tops[i], latest, j) || IsWithin(top, peaks, i) ||
                         (i > 0 && IsWithin(top, peaks, i - 1));
    // With known tops 15, 55 and 95, a peak from 30 to 40 stops i at 1 and goes before 55.
    if (!isKnown) found.push_back({j, i});
  }
  return found;
}

// The column with a new element before each place.
template <class T, class ValueOf>
std::vector<T> Insert(const std::vector<T>& column, const std::vector<NewPeak>& newPeaks,
                      ValueOf valueOf) {
  std::vector<T> merged;
  merged.reserve(column.size() + newPeaks.size());
  auto next = column.begin();
  // The places must not descend, or the range from next to place would run backwards. Equal places
  // are fine: places 1 and 1 in {a, b} give a, both new elements, b.
  for (const NewPeak& peak : newPeaks) {
    const auto place = column.begin() + peak.place;
    merged.insert(merged.end(), next, place);
    merged.push_back(valueOf(peak));
    next = place;
  }
  merged.insert(merged.end(), next, column.end());
  return merged;
}

void Integrate(CSumPeakFinderResult& peaks, std::size_t i, const CCalibrator& calibrator,
               const std::vector<double>& intensities, CArea::ENUM_LEVELBASELINE levelRule) {
  double area = 0.0, massPerPoint = 0.0;
  int error;
  CArea().IntegrateOverIndex(area, &intensities, SaturatingCast<int>(peaks.m_dStartIdx[i]),
                             SaturatingCast<int>(peaks.m_dEndIdx[i]), levelRule, error);
  // When either step fails the peak keeps its former area, although its limits have moved.
  if (error == CQTXError::QTX_OK &&
      calibrator.IndexWidthToMass(peaks.m_dMass[i], 1.0, massPerPoint) == CQTXError::QTX_OK) {
    // The integral counts in data points. Ten high over 16 points, with 0.5 mass units each, gives
    // 80.
    peaks.m_dArea[i] = area * massPerPoint;
  }
}

}  // namespace

void MergePeakList(CSumPeakFinderResult& peaks, CSumPeakFinderResult latest,
                   const CCalibrator& calibrator, const std::vector<double>& intensities,
                   CArea::ENUM_LEVELBASELINE levelRule) {
  if (latest.Size() == 0) return;
  if (peaks.Size() == 0) {
    // Taken over as it is, neither sorted nor checked for completeness.
    peaks = std::move(latest);
    return;
  }
  if (!IsComplete(peaks) || !IsComplete(latest)) return;
  peaks.Sort(CPeakOrder::SORT_MASS_ASC);
  latest.Sort(CPeakOrder::SORT_MASS_ASC);

  const std::vector<NewPeak> newPeaks = FindNewPeaks(peaks, latest);
  const std::size_t size = peaks.m_dDoubleIndex.size();
  PeakValues::ForEach([&](const auto& value) {
    auto& column = value.Column(peaks);
    const auto& added = value.Column(latest);
    // A column without one element for each peak, such as an empty one, has no matching places and
    // stays as it is.
    if (column.size() != size) return;
    column = Insert(column, newPeaks, [&](const NewPeak& peak) {
      return peak.row < added.size() ? added[peak.row] : value.Filler();
    });
  });
  const std::vector<bool> isNew =
      Insert(std::vector<bool>(size, false), newPeaks, [](const NewPeak&) { return true; });
  // A new peak behind the last one was put before it. The marks stay at their places.
  peaks.Sort(CPeakOrder::SORT_MASS_ASC);

  // From left to right, so a known peak cut first at its start and then at its end is integrated
  // again once both limits are final.
  for (std::size_t k = 1; k < isNew.size(); ++k) {
    if (!(peaks.m_dEndIdx[k - 1] > peaks.m_dStartIdx[k])) continue;
    if (isNew[k]) {
      peaks.m_dEndIdx[k - 1] = peaks.m_dStartIdx[k];
      peaks.m_dEndIntensity[k - 1] = peaks.m_dStartIntensity[k];
    } else {
      peaks.m_dStartIdx[k] = peaks.m_dEndIdx[k - 1];
      peaks.m_dStartIntensity[k] = peaks.m_dEndIntensity[k - 1];
    }
    Integrate(peaks, isNew[k] ? k - 1 : k, calibrator, intensities, levelRule);
  }
}

}  // namespace ZELM::QTX
