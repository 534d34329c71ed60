#include "qtx/chromatography/internal/finder/PeakBuilder.h"

#include <algorithm>
#include <cmath>

// A group of peaks that touch, from a start to the next end, is cut into stretches at the valleys
// that reach below the line under the group. In a stretch:
//
//   1. Peaks on both sides of a valley are parted there by a drop to the line.
//   2. A drop would give a small peak low on the tail of a large one the area of that tail. Such a
//      peak is a rider, as is a shoulder, and stands on a curve along the flank.
//   3. Each peak is measured on its heights above what it stands on, and those that the thresholds
//      refuse go at the end, when the highest is known.

namespace ZELM::QTX::internal {

using enum CDetectionEvent::ENUM_EVENTCODE;
using Peak = tagChromPeakFinderResult;

namespace {

// The flank of a larger peak under a rider: flat at its lower end, from which it rises with the
// fourth power of the distance.
class SkimCurve {
 public:
  struct Node {
    double time, level;
  };

  SkimCurve(Node start, Node end)
      : m_low(start.level < end.level ? start : end),
        m_high(start.level < end.level ? end : start) {}

  double operator()(double time) const {
    if (m_high.time == m_low.time) return m_low.level;
    const double part = (time - m_low.time) / (m_high.time - m_low.time);
    return m_low.level + (m_high.level - m_low.level) * (part * part) * (part * part);
  }

 private:
  Node m_low, m_high;
};

void SetBorders(Peak& peak, const CDetectionEvent& start, const CDetectionEvent& end) {
  peak.Set_RetTimeStart(start.Get_RetentionTime());
  peak.Set_IntStart(start.Get_Intensity());
  peak.Set_BaseIntStart(start.Get_Baseline());
  peak.Set_RetTimeEnd(end.Get_RetentionTime());
  peak.Set_IntEnd(end.Get_Intensity());
  peak.Set_BaseIntEnd(end.Get_Baseline());
}

void SetTypes(Peak& peak, unsigned char left, unsigned char right) {
  peak.Set_BaselineType(left, 0);
  peak.Set_BaselineType(right, 1);
}

// Half the height of the band that holds the points of a range and runs along its chord.
double DistanceFromChord(const Chromatogram& trace, PointRange range) {
  const EventLine chord(EventOnTrace(ID_PEAK_START, trace, range.first),
                        EventOnTrace(ID_PEAK_END, trace, range.last));
  double lowest = 0.0, highest = 0.0;
  for (std::int64_t i = range.first; i <= range.last; ++i) {
    const double height = trace.intensities[i] - chord(trace.times[i]);
    lowest = std::min(lowest, height);
    highest = std::max(highest, height);
  }
  return 0.5 * (highest - lowest);
}

CDetectionEvent Grounded(CDetectionEvent event) {
  SetBaselineOf(event, event.Get_Signal());
  return event;
}

}  // namespace

PeakBuilder::PeakBuilder(const FinderSettings& settings, const Chromatogram& trace,
                         std::span<const double> noise, std::vector<Peak>& peaks, Buffers& buffers)
    : m_settings(settings),
      m_trace(trace),
      m_noise(noise),
      m_peaks(peaks),
      m_stretch(buffers.stretch),
      m_shape(buffers.shape) {
  if (settings.rules.timeWindow != FinderRules::TimeWindow::kOfApexes) return;
  double time;
  if (settings.parameter.Get_StartTime(time) && time > m_firstTime) m_firstTime = time;
  if (settings.parameter.Get_EndTime(time) && time < m_lastTime) m_lastTime = time;
}

bool PeakBuilder::Build(const Events& events, Events& rewritten) {
  for (std::int64_t i = 0; i < std::ssize(events); ++i) {
    const std::int64_t end =
        events[i].Get_Code() == ID_PEAK_START ? FindEvent(events, ID_PEAK_END, i) : i;
    if (end == i || end == std::ssize(events)) {
      rewritten.push_back(events[i]);
      continue;
    }
    if (!ProcessGroup(std::span(events).subspan(i, end - i + 1), rewritten)) return false;
    i = end;
  }
  return true;
}

bool PeakBuilder::ProcessGroup(std::span<const CDetectionEvent> group, Events& rewritten) {
  rewritten.push_back(group.front());
  for (auto rest = group.subspan(1); !rest.empty();) {
    // A stretch begins with the event that ended the one before.
    m_stretch.assign(1, rewritten.back());
    rewritten.pop_back();
    const EventLine toEnd(m_stretch.front(), rest.back());
    const auto cut = std::find_if(rest.begin(), rest.end() - 1, [&](const CDetectionEvent& event) {
      return toEnd.PassesAboveValley(event);
    });
    m_stretch.insert(m_stretch.end(), rest.begin(), cut + 1);
    rest = {cut + 1, rest.end()};
    if (!rest.empty()) m_stretch.back().Set_Code(ID_PEAK_PENVALLEY);

    const EventLine line(m_stretch.front(), m_stretch.back());
    if (!DropPeaksWithoutApex() || !ProcessSubGroup(line)) return false;
    rewritten.insert(rewritten.end(), m_stretch.begin(), m_stretch.end());
  }
  return true;
}

// When borders move, an apex can come to lie before the start of its peak. That peak then belongs
// to the one before.
bool PeakBuilder::DropPeaksWithoutApex() {
  double apexTime = m_stretch.front().Get_RetentionTime();
  double borderTime = apexTime;
  for (std::int64_t i = 1; i < std::ssize(m_stretch); ++i) {
    if (m_stretch[i].Is_PeakMax()) apexTime = m_stretch[i].Get_RetentionTime();
    if (m_stretch[i].Get_Code() != ID_PEAK_VALLEY && i + 1 < std::ssize(m_stretch)) continue;
    if (apexTime < borderTime) {
      if (i < 2) return false;
      m_stretch.erase(m_stretch.begin() + i - 2, m_stretch.begin() + i);
      i -= 2;
      if (i == 0) m_stretch.front().Set_Code(ID_PEAK_START);
    }
    borderTime = m_stretch[i].Get_RetentionTime();
  }
  return true;
}

bool PeakBuilder::ProcessSubGroup(const EventLine& line) {
  m_apex = m_stretch.front();
  m_startType = PutOnLine(m_stretch.front(), line);
  m_start = m_stretch.front();
  for (m_position = 1; m_position < std::ssize(m_stretch); ++m_position) {
    CDetectionEvent& event = m_stretch[m_position];
    if (event.Get_Code() == ID_PEAK_VALLEY && StartsRider(m_position, line)) {
      event.Set_Code(ID_PEAK_RIGHTSHOULDER);
    }
    switch (event.Get_Code()) {
      case ID_PEAK_MAX:
        SetBaselineOf(event, line(event.Get_RetentionTime()));
        m_apex = event;
        break;
      case ID_PEAK_END:
      case ID_PEAK_VALLEY:
      case ID_PEAK_PENVALLEY: {
        const unsigned char type = PutOnLine(event, line);
        Record(PeakOnLine(line, m_position, type));
        m_start = event;
        m_startType = type;
        break;
      }
      case ID_PEAK_RIGHTSHOULDER:
        m_position = SkimTail(line);
        break;
      case ID_PEAK_LEFTSHOULDER:
        m_position = SkimFront();
        break;
      default:
        return false;
    }
  }
  return true;
}

// Whether a valley lies low on the tail of a peak, with one small peak behind it. Beneath that one
// the tail must come down farther than the baseline changes: a skim curve sags below a slope.
bool PeakBuilder::StartsRider(std::int64_t valley, const EventLine& line) const {
  if (m_settings.rules.knowsFACMode && m_settings.parameter.Get_FACMode()) return false;
  const double height = line.HeightOf(m_stretch[valley]);
  const std::int64_t end = NextBorder(valley);
  const double baselineChange =
      line(m_stretch[end].Get_RetentionTime()) - line(m_stretch[valley].Get_RetentionTime());
  return end == valley + 2 &&
         std::abs(m_stretch[valley - 1].Get_Intensity() / height) >= m_settings.skimRatio &&
         std::abs(line.HeightOf(m_stretch[valley + 1]) / height) <= m_settings.skimRatio &&
         line.HeightOf(m_stretch[end]) + std::abs(baselineChange) < height;
}

// The next valley, or the last event of the stretch.
std::int64_t PeakBuilder::NextBorder(std::int64_t position) const {
  return std::min(FindEvent(m_stretch, ID_PEAK_VALLEY, position + 1), std::ssize(m_stretch) - 1);
}

// A valley stands above the line, any other border on it. Gives the type of the baseline there.
unsigned char PeakBuilder::PutOnLine(CDetectionEvent& border, const EventLine& line) const {
  if (border.Get_Code() == ID_PEAK_VALLEY) {
    SetBaselineOf(border, line(border.Get_RetentionTime()));
    return Peak::kTypeValley;
  }
  border = Grounded(border);
  return border.Get_Code() == ID_PEAK_PENVALLEY ? Peak::kTypePenetrating : Peak::kTypeBaseline;
}

// The rider reaches from the shoulder to the next border. The larger peak goes on beneath it.
std::int64_t PeakBuilder::SkimTail(const EventLine& line) {
  const std::int64_t end = NextBorder(m_position);
  m_stretch[m_position] = Grounded(m_stretch[m_position]);
  const unsigned char endType = PutOnLine(m_stretch[end], line);

  Peak rider = Rider(m_stretch[m_position], m_stretch[end]);
  SetTypes(rider, Peak::kTypeSkimmed, endType);
  Peak parent = PeakOnLine(line, end, endType);
  parent.Set_Area(parent.Get_Area() - rider.Get_Area());
  Record(parent);
  Record(rider);

  m_start = m_stretch[end];
  m_startType = endType;
  const auto behindShoulder =
      m_stretch.erase(m_stretch.begin() + m_position + 1, m_stretch.begin() + end);
  m_stretch.insert(behindShoulder, {ApexOf(rider), EventOnTrace(ID_PEAK_RIGHTSHOULDEND, m_trace,
                                                                PointOf(m_start))});
  return m_position + 3;
}

// The rider reaches from the border before to the last of a row of shoulders. The larger peak keeps
// that border, and the area of the rider with it.
std::int64_t PeakBuilder::SkimFront() {
  while (m_stretch[m_position + 1].Get_Code() == ID_PEAK_LEFTSHOULDER) {
    m_stretch.erase(m_stretch.begin() + m_position);
  }
  m_stretch[m_position] = Grounded(m_stretch[m_position]);
  Peak rider = Rider(m_start, m_stretch[m_position]);
  if (IsRamp(rider, {PointOf(m_start), PointOf(m_stretch[m_position])})) return m_position;
  SetTypes(rider, m_startType, Peak::kTypeSkimmed);
  Record(rider);

  m_stretch.insert(
      m_stretch.begin() + m_position,
      {EventOnTrace(ID_PEAK_LEFTSHOULDSTART, m_trace, PointOf(m_start)), ApexOf(rider)});
  return m_position + 2;
}

// A baseline that rises in front of a peak has shoulders wherever the noise lets it rest, and
// stands far above the skim curve, which sags. But it keeps to a straight line as far as the noise
// can tell.
bool PeakBuilder::IsRamp(const Peak& rider, PointRange range) const {
  constexpr std::int64_t kFewestPoints = 30;  // a short stretch may be straight by chance
  constexpr double kShareOfHeight = 1.0 / 3.0;
  if (range.Count() < kFewestPoints) return false;
  const double noise = m_noise[m_trace.SegmentOf(rider.Get_Index())];
  const double leastPeak = 2.0 * CChromPeakFinderParameter::kDefaultThreshSN * noise;
  const double tolerance = std::min(leastPeak, kShareOfHeight * rider.Get_Intensity());
  return DistanceFromChord(m_trace, range) < tolerance;
}

// The peak from the last border to the event at `end`. Its width is sought between the current
// event and the second before it, which keeps riders out.
Peak PeakBuilder::PeakOnLine(const EventLine& line, std::int64_t end, unsigned char endType) {
  Peak peak;
  peak.Set_Index(m_apex.Get_Index());
  peak.Set_RetTime(m_apex.Get_RetentionTime());
  peak.Set_Intensity(m_apex.Get_Intensity());
  peak.Set_Baseline(m_apex.Get_Baseline());
  SetBorders(peak, m_start, m_stretch[end]);
  SetTypes(peak, m_startType, endType);

  m_shape.Take(m_trace, {PointOf(m_start), PointOf(m_stretch[end])}, line);
  const CDetectionEvent& before = m_stretch[std::max<std::int64_t>(m_position - 2, 0)];
  Measure(peak, {PointOf(before), PointOf(m_stretch[m_position])}, line);
  return peak;
}

Peak PeakBuilder::Rider(const CDetectionEvent& start, const CDetectionEvent& end) {
  const PointRange range{PointOf(start), PointOf(end)};
  const SkimCurve curve({m_trace.times[range.first], start.Get_Signal()},
                        {m_trace.times[range.last], end.Get_Signal()});
  m_shape.Take(m_trace, range, curve);
  const std::int64_t top = m_shape.Top();
  const double height = range.Count() > 1 ? m_shape.Height() : 0.0;

  Peak peak;
  peak.Set_Index(static_cast<unsigned int>(top));
  peak.Set_RetTime(m_trace.times[top]);
  peak.Set_Intensity(height);
  peak.Set_Baseline(m_trace.intensities[top] - height);
  SetBorders(peak, Grounded(start), Grounded(end));
  Measure(peak, range, curve);
  if (range.Count() == 1) {
    peak.Set_Area(0.0);
    peak.Set_WidthSignalStart(m_trace.intensities[top]);
    peak.Set_WidthSignalEnd(m_trace.intensities[top]);
  }
  return peak;
}

template <class Baseline>
void PeakBuilder::Measure(Peak& peak, PointRange limits, const Baseline& baseline) const {
  peak.Set_Area(m_shape.Area(m_settings.rules.area));
  peak.Set_Skewness(m_shape.Skewness(peak.Get_Index()));
  const auto [width, start, end] = m_shape.WidthAtHalfHeight(limits);
  peak.Set_Width(width);
  peak.Set_WidthStart(start);
  peak.Set_WidthEnd(end);
  peak.Set_WidthSignalStart(baseline(start) + 0.5 * m_shape.Height());
  peak.Set_WidthSignalEnd(baseline(end) + 0.5 * m_shape.Height());
}

CDetectionEvent PeakBuilder::ApexOf(const Peak& rider) const {
  CDetectionEvent apex = EventOnTrace(ID_PEAK_MAX, m_trace, rider.Get_Index());
  apex.Set_Intensity(rider.Get_Intensity());
  apex.Set_Baseline(rider.Get_Baseline());
  return apex;
}

void PeakBuilder::Record(Peak peak) {
  if (peak.Get_RetTime() < m_firstTime || peak.Get_RetTime() > m_lastTime) return;
  const double noise = m_noise[m_trace.SegmentOf(peak.Get_Index())];
  if (noise != 0.0) peak.Set_SNRatio(peak.Get_Intensity() / (2.0 * noise));
  m_peaks.push_back(peak);
}

void ApplyThresholds(const FinderSettings& settings, std::vector<Peak>& peaks) {
  using Parameter = CChromPeakFinderParameter;
  // No value is below or above a threshold that is not set.
  const auto limit = [&](bool (Parameter::*get)(double&) const) {
    return SettingOr(settings.parameter, get, std::numeric_limits<double>::quiet_NaN());
  };
  std::erase_if(peaks, [&](const Peak& peak) {
    const double height = peak.Get_Intensity();
    return (peak.Has_SNRatio() && peak.Get_SNRatio() < settings.threshSN) ||
           peak.Get_Width() < limit(&Parameter::Get_PeakWidthThreshold) ||
           (settings.rules.knowsGreatestWidth &&
            peak.Get_Width() > limit(&Parameter::Get_PeakWidthMaxThreshold)) ||
           peak.Get_Area() < limit(&Parameter::Get_AreaThresholdAbs) ||
           height < limit(&Parameter::Get_IntensityThresholdAbs) ||
           height > limit(&Parameter::Get_IntensityMaximumAbs) ||
           peak.Get_Baseline() + height > limit(&Parameter::Get_SignalMaximumAbs);
  });

  double highest = 0.0, largest = 0.0;
  for (const Peak& peak : peaks) {
    highest = std::max(highest, peak.Get_Intensity());
    largest = std::max(largest, peak.Get_Area());
  }
  const double leastHeight = highest * limit(&Parameter::Get_IntensityThresholdRel) / 100.0;
  const double leastArea = largest * limit(&Parameter::Get_AreaThresholdRel) / 100.0;
  std::erase_if(peaks, [&](const Peak& peak) {
    return peak.Get_Intensity() < leastHeight || peak.Get_Area() < leastArea;
  });
}

}  // namespace ZELM::QTX::internal
