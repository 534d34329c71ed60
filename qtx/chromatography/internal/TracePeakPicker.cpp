/*
 * Finds the peaks of a mass trace and decides whether the trace is split. The values are smoothed
 * if there is a filter, then go through the finder. Several peaks are sorted by time and grouped:
 * a deep valley or a long gap starts a new part, and the peaks within a part are merged into one.
 * The outcome is either a list of parts or, without any, the most intense peak stored in the trace
 * itself.
 */
#include "qtx/chromatography/internal/TracePeakPicker.h"

#include <algorithm>

namespace ZELM::QTX::internal {
namespace {

using Parameter = CChromPeakFinderParameter;
using Peak = tagChromPeakFinderResult;

// The group must not be empty and must be in order of time, since the start comes from the first
// peak and the end from the last. Areas 30 and 50 with baselines 2 and 4 become area 80 and
// baseline 3. A single peak is returned whole, with fields that a merged one lacks.
Peak Merge(std::span<const Peak> group) {
  const Peak &first = group.front(), &last = group.back();
  if (group.size() == 1) return first;
  const Peak* highest = &first;
  double baseline = 0.0, area = 0.0, width = 0.0;
  for (const Peak& peak : group) {
    // Among equal heights the earlier peak stays.
    if (peak.Get_Intensity() > std::max(highest->Get_Intensity(), 0.0)) highest = &peak;
    baseline += peak.Get_Baseline();
    area += peak.Get_Area();
    width += peak.Get_Width();
  }
  Peak merged;
  merged.Set_RetTimeStart(first.Get_RetTimeStart());
  merged.Set_BaseIntStart(first.Get_BaseIntStart());
  merged.Set_WidthStart(first.Get_WidthStart());
  merged.Set_WidthSignalStart(first.Get_WidthSignalStart());
  merged.Set_RetTimeEnd(last.Get_RetTimeEnd());
  merged.Set_BaseIntEnd(last.Get_BaseIntEnd());
  merged.Set_WidthEnd(last.Get_WidthEnd());
  merged.Set_WidthSignalEnd(last.Get_WidthSignalEnd());
  merged.Set_Index(highest->Get_Index());
  merged.Set_Intensity(highest->Get_Intensity());
  merged.Set_RetTime(highest->Get_RetTime());
  merged.Set_SNRatio(highest->Get_SNRatio());
  merged.Set_Baseline(baseline / static_cast<double>(group.size()));
  merged.Set_Area(area);
  merged.Set_Width(width);
  return merged;
}

// Whether the gap between two peaks exceeds half the duration of the first.
bool AreFarApart(const Peak& peak, const Peak& next) {
  // After a peak from 10 to 14 the next must start later than 16. Without the needed limits the
  // answer is no, and the valley alone decides.
  return peak.Has_RetTimeStart() && peak.Has_RetTimeEnd() && next.Has_RetTimeStart() &&
         next.Get_RetTimeStart() - peak.Get_RetTimeEnd() >
             0.5 * (peak.Get_RetTimeEnd() - peak.Get_RetTimeStart());
}

}  // namespace

void FitToMassTraces(Parameter& parameter, double minimalNoise) {
  parameter.Set_MinimalNoise(minimalNoise);
  parameter.Set_UseLinearRegression(true);
  parameter.Set_InterpolateEndpoints(true);
  parameter.Set_FACMode(true);
  parameter.Set_UseHalvornHistNoise(true);
  parameter.Set_NoiseType(Parameter::NOISE_MASS_TRACE);
  parameter.Set_SkimRatio(Parameter::kDefaultSkimRatio);
  parameter.Set_AreaThresholdRel(0.0);
  parameter.Set_IntensityThresholdRel(0.0);
  parameter.Set_AreaThresholdAbs(0.0);
  parameter.Set_IntensityThresholdAbs(0.0);
  // The one setting of the caller that is respected; the others above are overwritten.
  if (!parameter.Has_ThreshSN()) parameter.Set_ThreshSN(Parameter::kDefaultThreshSN);
}

void SplitAtValleys(const MassTrace& trace, const std::vector<double>& times,
                    std::span<const Peak> peaks, std::vector<TracePart>& parts) {
  constexpr double kOverlap = 0.99;  // of the time at which the peak before ends
  const std::vector<double>& y = trace.Get_Intensities();
  // The trace needs at least one point, or the subtraction wraps around.
  const auto lastPoint = static_cast<unsigned int>(y.size() - 1);
  unsigned int point = 0, firstPoint = 0;
  std::size_t firstPeak = 0;
  const auto closePart = [&](unsigned int last, std::size_t lastPeak) {
    // A part needs two points. A shorter one is dropped with its peaks, but the next part still
    // starts behind it.
    if (last > firstPoint) {
      parts.push_back(
          {firstPoint, last, Merge(peaks.subspan(firstPeak, lastPeak - firstPeak + 1))});
    }
    firstPoint = last + 1;
    firstPeak = lastPeak + 1;
  };

  double nextStart = times.front(), end = times.back();
  for (std::size_t i = 0; i + 1 < peaks.size(); ++i) {
    peaks[i].Get_RetTimeEnd(end);
    peaks[i + 1].Get_RetTimeStart(nextStart);
    const bool overlap = nextStart < kOverlap * end;
    // Puts the middle of the gap at the end of the earlier peak. Peaks that overlap are not split,
    // yet the walk has to move on.
    if (overlap) nextStart = end;

    // The highest point up to the middle of the gap, and the lowest behind that one.
    const double baseline = peaks[i].Has_Baseline() ? peaks[i].Get_Baseline() : 0.0;
    // The walk continues where the last round stopped, so top and valley cover the stretch since
    // then.
    double top = y[point] - baseline, valley = top;
    while (point < lastPoint && trace.Get_TimeOfPoint(times, point) < 0.5 * (nextStart + end)) {
      const double height = y[++point] - baseline;
      // A new top resets the valley, which must happen before top is raised. Heights 2, 10, 6, 4,
      // 5 end with top 10 and valley 4, which is below half and splits.
      if (height > top || height < valley) valley = height;
      top = std::max(top, height);
    }
    if (!overlap && (valley < 0.5 * top || AreFarApart(peaks[i], peaks[i + 1])))
      closePart(point, i);
  }
  // Without a split this makes one part of the whole trace, with all peaks merged.
  closePart(lastPoint, peaks.size() - 1);
}

bool TracePeakPicker::PickFromRegularTrace(MassTrace& trace, const std::vector<double>& times) {
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  m_finder.Initialize(error);
  if (error != CQTXError::QTX_OK) return false;
  if (m_filter != nullptr) Smooth();
  m_finder.Detect(&m_x, &m_y, error);
  // The result is reused between traces, so peaks of the one before must go even if detection
  // failed.
  m_result.ClearResult();
  if (error == CQTXError::QTX_OK) m_finder.GetResult(m_result, error);
  if (error != CQTXError::QTX_OK) return false;

  if (m_result.GetCount() > 1) {
    // SplitAtValleys compares neighbours and relies on this order.
    m_result.Sort(Parameter::SORT_RETTIME_ASC);
    SplitAtValleys(trace, times, m_result.GetResultRef(), m_parts);
    if (!m_parts.empty()) return true;
    // Brings the highest peak to the front, where it is taken from below.
    m_result.Sort(Parameter::SORT_INTENSITY_DESC);
  }
  if (m_result.GetCount() > 0) trace.Set_FoundPeak(m_result.GetResultRef().front());
  return true;
}

// Beside a narrow peak a smoothing parabola swings below the trace, and would take the baseline
// with it.
void TracePeakPicker::Smooth() {
  m_unsmoothed = m_y;
  int error = CQTXError::QTX_OK;
  m_filter->Filter(&m_x, &m_y, error);
  // The filter works in place, so the copy is swapped back and detection runs on unsmoothed
  // values.
  if (error != CQTXError::QTX_OK) return m_y.swap(m_unsmoothed);
  const double lowest = std::ranges::min(m_unsmoothed);
  for (double& y : m_y) y = std::max(y, lowest);
}

}  // namespace ZELM::QTX::internal
