/*
 * Moves scanned peaks to the centroids of the data between their limits. Three variants treat
 * peaks singly, in overlapping groups or between valleys; each starts from the highest point near
 * the scanned index, asks for a centroid and passes it to SetCentroid(), which rewrites the row.
 * They need a calibrator and the limits and widths that were found before. Only the variant for
 * groups removes rows.
 */
#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/PeakCentroid.h"
#include "qtx/peakfinding/internal/PeakValues.h"
#include "qtx/peakfinding/internal/sum/SumPeakDetection.h"

namespace ZELM::QTX::internal {

double SumPeakDetection::CentroidPercent() const {
  using Settings = CSumPeakFinderParameter;
  return SettingOr(m_settings, &Settings::Get_CentroidPercent, Settings::kDefaultCentroidPercent);
}

// The highest point near the top of a peak.
int SumPeakDetection::FindTop(int index) const {
  // A scanned width of 7 points gives a reach of 3. The minimum of 1 keeps the search from
  // shrinking to nothing at narrow widths.
  const int reach = std::max(ScannedWidthAt(index) / 2, 1);
  const auto begin = m_intensities->begin();
  int top = index;
  for (int i = std::max(index - reach, 0); i < std::min(index + reach, LastIndex()); ++i) {
    if (begin[i] > begin[top]) top = i;
  }
  return top;
}

void SumPeakDetection::SetCentroid(CSumPeakFinderResult& peaks, std::size_t i,
                                   const PeakCentroid& centroid, double start, double end,
                                   double widthOtherwise) const {
  const double mass = m_calibrator->DIndexToMass(centroid.position);
  peaks.m_dMass[i] = mass;
  peaks.m_dIntensity[i] = centroid.height;
  peaks.m_dStartIdx[i] = start;
  peaks.m_dEndIdx[i] = end;
  peaks.m_dArea[i] = m_wanted.areas ? Integrate(start, end) : PeakValues::kArea.Filler();
  // The caller may pass this same width as widthOtherwise: it arrives as a copy, so it is still
  // there if the conversion fails.
  peaks.m_dWidth[i] = PeakValues::kWidth.Filler();
  if (!m_wanted.widths) return;
  const int error = m_calibrator->IndexWidthToMass(mass, centroid.rightHalf - centroid.leftHalf,
                                                   peaks.m_dWidth[i]);
  if (error != CQTXError::QTX_OK) peaks.m_dWidth[i] = widthOtherwise;
}

void SumPeakDetection::CentroidPeaks(CSumPeakFinderResult& peaks) const {
  const CentroidRules rules{CentroidPercent()};
  for (std::size_t i = 0; i < peaks.m_dMass.size(); ++i) {
    const int first = RoundedIndex(peaks.m_dStartIdx[i]);
    const int last = RoundedIndex(peaks.m_dEndIdx[i]);
    const int top = FindTop(peaks.m_nPeakIndex[i]);
    if (const auto centroid = FindCentroid(*m_intensities, first, last, top, rules)) {
      SetCentroid(peaks, i, *centroid, first, last, peaks.m_dWidth[i]);
    }
  }
}

// Peaks that overlap become one.
void SumPeakDetection::CentroidOverlappingPeaks(CSumPeakFinderResult& peaks) const {
  constexpr double kLargestDistance = 1.5;
  const double percent = CentroidPercent();
  const std::vector<double>& masses = peaks.m_dMass;
  const std::vector<double>& heights = peaks.m_dIntensity;

  std::vector<unsigned int> kept;
  std::vector<int> tops;
  // The rules point to tops, so that list is refilled for each group before its centroid is
  // searched.
  const CentroidRules rules{
      .percent = percent, .givenMaximum = true, .valley = m_noise.Mean(), .peaks = &tops};
  for (std::size_t i = 0, next; i < masses.size(); i = next) {
    std::size_t highest = i;
    int top = FindTop(peaks.m_nPeakIndex[i]);
    tops.assign(1, top);
    // A neighbour belongs to the group while it rises above the cut level, or the peaks fall.
    for (next = i + 1; next < masses.size(); ++next) {
      // Distance counts from the previous peak, so 500, 501 and 502 can form one group. At 50
      // percent, heights of 100, 40 and 60 join, as 40 is a fall and 60 exceeds 50; with 45 in
      // place of 60 the group ends after 40.
      const bool isNear = std::abs(masses[next] - masses[next - 1]) < kLargestDistance;
      if (!isNear || !(heights[next] > heights[highest] * percent / 100.0 ||
                       heights[next - 1] > heights[next])) {
        break;
      }
      tops.push_back(peaks.m_nPeakIndex[next]);
      if (heights[next] > heights[highest]) {
        highest = next;
        top = tops.back();
      }
    }
    const int first = RoundedIndex(peaks.m_dStartIdx[i]);
    const int last = RoundedIndex(peaks.m_dEndIdx[next - 1]);
    kept.push_back(i);
    if (const auto centroid = FindCentroid(*m_intensities, first, last, top, rules)) {
      SetCentroid(peaks, i, *centroid, first, last, peaks.m_dWidth[highest]);
    } else {
      // Without a centroid the group isn't merged, and all its rows stay. Row numbers are
      // collected in ascending order.
      for (std::size_t k = i + 1; k < next; ++k) kept.push_back(k);
    }
  }
  peaks.KeepRows(kept);
}

// Peaks end where the signal rises again. One without a centroid stays as it was found.
void SumPeakDetection::CentroidBetweenValleys(CSumPeakFinderResult& peaks) const {
  CentroidRules rules{.percent = CentroidPercent(), .givenMaximum = true, .riseCheck = true};
  m_settings.Get_LimitCentroidWidthToCutoffWidth(rules.cutWidth);

  for (std::size_t i = 0; i < peaks.m_dMass.size(); ++i) {
    const int first = RoundedIndex(peaks.m_dStartIdx[i]);
    const int last = RoundedIndex(peaks.m_dEndIdx[i]);
    // The inner maximum keeps the upper bound from falling below the lower one, which std::clamp
    // doesn't allow.
    const int top = std::clamp(FindTop(peaks.m_nPeakIndex[i]), first, std::max(first, last));
    // The search sees one more point on either side, where the data has one, while the row keeps
    // the limits themselves.
    if (const auto centroid = FindCentroid(*m_intensities, std::max(first - 1, 0),
                                           std::min(last + 1, LastIndex()), top, rules)) {
      SetCentroid(peaks, i, *centroid, first, last, peaks.m_dWidth[i]);
    }
  }
}

}  // namespace ZELM::QTX::internal
