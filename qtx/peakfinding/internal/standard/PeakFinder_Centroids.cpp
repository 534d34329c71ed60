// Centroids in place of maxima: of single peaks, and of peaks that overlap.

#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/peakfinding/internal/standard/PeakFinder.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

double CentroidPercent(const CStandardFinderParameter& settings) {
  return SettingOr(settings, &CStandardFinderParameter::Get_CentroidPercent,
                   CStandardFinderParameter::kDefaultCentroidPercent);
}

// The end of the run of peaks that overlap the first. A low peak that rises again begins a new run.
CMSPeakList::const_iterator EndOfRun(CMSPeakList::const_iterator first,
                                     CMSPeakList::const_iterator end, double percent) {
  constexpr double kLeastGap = 1.5;
  double top = first->intensity;
  auto next = first + 1;
  for (; next != end && std::abs(next->position - next[-1].position) < kLeastGap; ++next) {
    if (next->intensity <= top * percent / 100.0 && next[-1].intensity <= next->intensity) break;
    top = std::max(top, next->intensity);
  }
  return next;
}

}  // namespace

void CPeakFinder::MoveTo(const PeakCentroid& centroid, bool withWidth, CMSPeakEntry& peak) const {
  const int k = static_cast<int>(centroid.position);
  const double step = m_x[k + 1] - m_x[k];
  peak.position = m_x[k] + step * (centroid.position - k);
  peak.intensity = centroid.height;
  if (withWidth) peak.width = step * (centroid.rightHalf - centroid.leftHalf);
}

// Above the level between the ends of the peak. Without a centroid the peak stays as it is.
void CPeakFinder::CentroidAlone(const Settings& settings, CMSPeakEntry& peak) const {
  const double level = (m_y[peak.m_StartIdx] + m_y[peak.m_EndIdx]) / 2.0;
  if (const auto centroid = FindCentroid(m_y, peak.m_StartIdx, peak.m_EndIdx, peak.apex,
                                         {CentroidPercent(settings), level})) {
    MoveTo(*centroid, false, peak);
  }
}

// A run becomes one peak, the centroid around its highest member. Without one its members stay.
CMSPeakList CPeakFinder::MergeMultiplePeaks(const Settings& settings,
                                            const CMSPeakList& peaks) const {
  const double percent = CentroidPercent(settings);
  CMSPeakList merged;
  for (auto first = peaks.begin(), end = first; first != peaks.end(); first = end) {
    end = EndOfRun(first, peaks.end(), percent);
    CMSPeakEntry whole = *std::ranges::max_element(first, end, {}, &CMSPeakEntry::intensity);
    whole.m_StartIdx = first->m_StartIdx;
    whole.m_EndIdx = end[-1].m_EndIdx;
    if (const auto centroid =
            FindCentroid(m_y, whole.m_StartIdx, whole.m_EndIdx, whole.apex, {percent})) {
      MoveTo(*centroid, true, whole);
      merged.push_back(whole);
    } else {
      merged.insert(merged.end(), first, end);
    }
  }
  for (CMSPeakEntry& peak : merged) Complete(settings, peak, true);
  return merged;
}

// Every peak reaches at least to its cut level. Those within the one before, and those without a
// centroid, are dropped. At 100 percent there is nothing to take the centre of, and peaks stay.
CMSPeakList CPeakFinder::MergeMultiplePeaksWithValleys(const Settings& settings,
                                                       const CMSPeakList& peaks) const {
  int reach = 1;
  if (int points; settings.Get_SummationWidth(points)) {
    reach = std::max(RoundedIndex(points * 5.0 / 7.0), 1);  // half of a peak, of which it is 0.7
  } else if (double width; settings.Get_PeakWidth(width) && width > 0.0) {
    reach = std::max(RoundedIndex(0.5 * PointsPerUnit() * width), 0);
  }
  const CentroidRules rules = {
      .percent = CentroidPercent(settings),
      .givenMaximum = true,
      .riseCheck = true,
      .cutWidth = SettingOr(settings, &Settings::Get_LimitCentroidWidthToCutoffWidth, false)};

  CMSPeakList kept;
  for (CMSPeakEntry peak : peaks) {
    const int end = peak.apex + std::min(reach, Size() - 1 - peak.apex);
    for (int i = std::max(peak.apex - reach, 0); i < end; ++i) {
      if (m_y[i] > m_y[peak.apex]) peak.apex = i;
    }
    if (!kept.empty() && peak.apex < kept.back().m_EndIdx) continue;
    const auto centroid = FindCentroid(m_y, 0, Size() - 1, peak.apex, rules);
    if (centroid) {
      MoveTo(*centroid, true, peak);
      peak.m_StartIdx = std::clamp(RoundedIndex(centroid->leftCut), 0, peak.m_StartIdx);
      peak.m_EndIdx = std::clamp(RoundedIndex(centroid->rightCut), peak.m_EndIdx, Size() - 1);
    } else if (rules.percent < 100.0) {
      continue;
    }
    Complete(settings, peak, true);
    kept.push_back(peak);
  }
  return kept;
}

}  // namespace ZELM::QTX
