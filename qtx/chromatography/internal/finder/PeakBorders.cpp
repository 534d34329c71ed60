#include "qtx/chromatography/internal/finder/PeakBorders.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <ranges>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/Averages.h"

// The detector stops part of the way up a peak, where the slope passes its threshold. What belongs
// to the peak ends on the baseline, and there are two ways to find that.
//
// The hull under the trace, raised by the noise, is the baseline of a whole segment: a border goes
// outward until the trace has come down to it. Lines that are fitted to a third of a typical peak
// need no such overview: a border goes outward until they are as level as the noise lets them be,
// or turn upward again. That level is the standard error that the slope of such a line has in
// noise. Both work in points and heights alone, so that the unit of time does not matter.
//
// Afterwards an end and a start that have met are a valley, at the lowest point between its peaks,
// and one line lies under all peaks that valleys join. Where the trace comes to rest between two of
// them they part again. In the end borders move inward to where that line leaves the trace.

namespace ZELM::QTX::internal {

using enum CDetectionEvent::ENUM_EVENTCODE;

void PeakBorders::Place() {
  if (m_events.empty()) return;
  SplitAtDeepValleys();
  m_baseline = m_y;
  const bool byRegression = m_settings.parameter.Get_UseLinearRegression();
  if (byRegression) m_buffers.lines.Restart(m_y.size());

  for (std::size_t number = 0; number <= m_trace.LastSegment(); ++number) {
    const PointRange points = m_trace.Points(number);
    Segment segment{number, points, CountEventsUpTo(m_events, points.first - 1),
                    CountEventsUpTo(m_events, points.last)};
    segment.peakWidth = TypicalPeakWidth(segment);
    if (segment.peakWidth == 0.0) continue;
    if (!byRegression || !m_settings.parameter.Get_FACMode()) FlattenEdges(segment);
    if (byRegression) {
      PlaceByRegression(segment);
    } else {
      PlaceOnHull(segment);
    }
  }
  PlaceValleys();
  SplitAtBaseline(m_trace, m_events);

  std::int64_t start = FindEvent(m_events, ID_PEAK_START, 0);
  while (start + 1 < std::ssize(m_events)) {
    const std::int64_t end =
        std::min(FindEvent(m_events, ID_PEAK_END, start), std::ssize(m_events) - 1);
    RefineGroup(start, end);
    start = FindEvent(m_events, ID_PEAK_START, end + 1);
  }
}

// A valley that stands no higher above the line of its group than the two ends of that line differ
// parts the group.
void PeakBorders::SplitAtDeepValleys() {
  constexpr double kNoDuration = 1e-20;
  Events& split = m_buffers.events;
  split.clear();
  CDetectionEvent start;
  std::int64_t end = -1;
  for (std::int64_t i = 0; i < std::ssize(m_events); ++i) {
    split.push_back(m_events[i]);
    if (m_events[i].Get_Code() == ID_PEAK_START) start = m_events[i];
    if (m_events[i].Get_Code() != ID_PEAK_VALLEY) continue;
    if (end < i) end = FindEvent(m_events, ID_PEAK_END, i);
    if (end == std::ssize(m_events)) continue;
    const CDetectionEvent& last = m_events[end];
    if (std::abs(last.Get_RetentionTime() - start.Get_RetentionTime()) >= kNoDuration &&
        std::abs(start.Get_Signal() - last.Get_Signal()) >=
            EventLine(start, last).HeightOf(m_events[i])) {
      split.back().Set_Code(ID_PEAK_END);
      start = m_events[i];
      start.Set_Code(ID_PEAK_START);
      split.push_back(start);
    }
  }
  m_events = split;
}

// The mean duration of the widest peaks: of ten, or of a quarter of many.
double PeakBorders::TypicalPeakWidth(const Segment& segment) {
  std::vector<double>& spans = m_buffers.spans;
  spans.clear();
  for (std::int64_t i = segment.begin + 1; i + 1 < segment.end; ++i) {
    if (!m_events[i].Is_PeakMax()) continue;
    spans.push_back(m_events[i + 1].Get_RetentionTime() - m_events[i - 1].Get_RetentionTime());
  }
  if (spans.empty()) return 0.0;
  const std::int64_t all = std::ssize(spans);
  const std::int64_t count = all <= 40 ? std::min<std::int64_t>(all, 10) : (all + 2) / 4;
  std::ranges::partial_sort(spans, spans.begin() + count, std::greater());
  return std::accumulate(spans.begin(), spans.begin() + count, 0.0) / static_cast<double>(count);
}

// A steep rise out of the edge of a segment is no baseline. It takes the level at which it ends.
void PeakBorders::FlattenEdges(const Segment& segment) {
  constexpr std::int64_t kFewestPoints = 10;
  constexpr double kClearlyBelow = 0.95;
  if (segment.points.Count() < kFewestPoints) return;
  const double threshold = m_noise.SlopeThreshold(segment.number);
  const std::vector<double>& slopes = m_trace.slopes;
  std::vector<double>& w = m_baseline;

  const auto flatten = [&](std::int64_t edge, std::int64_t other, int inward) {
    double sum = w[edge] + w[edge + inward] + w[edge + 2 * inward];
    std::int64_t i = edge;
    for (; inward * (other - i) > 3 && 3.0 * w[i] < kClearlyBelow * sum &&
           inward * slopes[i + inward] <= inward * slopes[i] && std::abs(slopes[i]) >= threshold;
         i += inward) {
      sum = sum + w[i + 3 * inward] - w[i];
    }
    for (; edge != i; edge += inward) w[edge] = sum / 3.0;
  };
  flatten(segment.points.first, segment.points.last, 1);
  flatten(segment.points.last, segment.points.first, -1);
}

// A part of the typical width of a peak in points: three or more, as far as the segment has them.
std::int64_t PeakBorders::PointsOfPeak(const Segment& segment, double part) const {
  const auto [first, last] = segment.points;
  const std::int64_t count = segment.points.Count();
  const double duration = std::abs(m_trace.times[last] - m_trace.times[first]);
  const int points = RoundedIndex(segment.peakWidth / duration * static_cast<double>(count) * part);
  return std::min<std::int64_t>(std::max(points, 3), count);
}

// Where a start or an end may go: up to its neighbours, and past the border of the next group.
PointRange PeakBorders::WindowOf(std::int64_t position, const Segment& segment) const {
  const std::int64_t size = std::ssize(m_events);
  std::int64_t before = position - 1, after = position + 1;
  if (m_events[position].Get_Code() == ID_PEAK_START) {
    if (before > 0 && m_events[before].Get_Code() == ID_PEAK_END) --before;
  } else if (after + 1 < size && m_events[after].Get_Code() == ID_PEAK_START) {
    ++after;
  }
  PointRange window = segment.points;
  if (before >= 0) window.first = std::max(window.first, PointOf(m_events[before]));
  if (after < size) window.last = std::min(window.last, PointOf(m_events[after]));
  return window;
}

// newPoint(position, window, isStart) tells where a start or an end goes.
template <class NewPoint>
void PeakBorders::MoveBorders(const Segment& segment, NewPoint newPoint) {
  for (std::int64_t i = segment.begin; i < segment.end; ++i) {
    const EventCode code = m_events[i].Get_Code();
    if (code != ID_PEAK_START && code != ID_PEAK_END) continue;
    const std::int64_t point = newPoint(i, WindowOf(i, segment), code == ID_PEAK_START);
    MoveEvent(m_events[i], point, m_trace.times[point], m_baseline[point]);
  }
}

// An end and a start that have met, or passed each other, are a valley.
void PeakBorders::MergeEndsAndStarts(const Segment& segment, std::int64_t length) {
  const std::int64_t near = std::max<std::int64_t>(2, length / 20);
  std::int64_t kept = segment.begin;
  for (std::int64_t i = segment.begin; i < segment.end; ++i) {
    if (i + 1 < segment.end && m_events[i].Get_Code() == ID_PEAK_END &&
        m_events[i + 1].Get_Code() == ID_PEAK_START &&
        PointOf(m_events[i + 1]) - PointOf(m_events[i]) <= near) {
      m_events[i + 1].Set_Code(ID_PEAK_VALLEY);
    } else {
      m_events[kept++] = m_events[i];
    }
  }
  m_events.erase(m_events.begin() + kept, m_events.begin() + segment.end);
}

void PeakBorders::PlaceValleys() {
  for (std::int64_t i = 1; i + 1 < std::ssize(m_events); ++i) {
    if (m_events[i].Get_Code() != ID_PEAK_VALLEY) continue;
    const auto lowest = std::min_element(m_y.begin() + PointOf(m_events[i - 1]),
                                         m_y.begin() + PointOf(m_events[i + 1]) + 1);
    m_events[i] = EventOnTrace(ID_PEAK_VALLEY, m_trace, lowest - m_y.begin());
  }
}

namespace {

// Whether the trace comes to rest between two apexes, by its heights above the line under their
// group. It takes two signs:
//
//   1. The peaks stand apart. Above its lowest point, the trace fills less of the height of the
//      apexes than between two equal Gaussian peaks six standard deviations apart.
//   2. The trace lies lower than tails. On a logarithmic scale a tail falls straight from the apex
//      to the lowest point, and a flank bends outward.
//
// The first alone would part a small peak from the tail that it stands on. The second alone would
// part wide peaks that overlap: the trace between them bends like one at rest, however high it is.
bool RestsBetween(PointRange apexes, const Chromatogram& trace, const EventLine& line) {
  constexpr double kMostFilled = 0.42;  // sqrt(2 pi) / 6
  const auto [left, right] = apexes;
  const auto points = std::views::iota(left, right + 1);
  const auto heightAt = [&](std::int64_t i) { return trace.intensities[i] - line(trace.times[i]); };
  const std::int64_t valley = *std::ranges::min_element(points, {}, heightAt);
  const double lowest = heightAt(valley);
  if (!(lowest > 0.0)) return false;

  const auto riseTo = [&](std::int64_t i) { return std::log(heightAt(i) / lowest); };
  double filled = 0.0, area = 0.0;
  for (const std::int64_t i : points) {
    filled += heightAt(i) - lowest;
    area += riseTo(i);
  }
  const double ofApexes = 0.5 * (heightAt(left) + heightAt(right)) - lowest;
  const double ofTails = 0.5 * (riseTo(left) * static_cast<double>(valley - left) +
                                riseTo(right) * static_cast<double>(right - valley));
  return filled < kMostFilled * ofApexes * static_cast<double>(apexes.Count()) && area < ofTails;
}

}  // namespace

// On a baseline that never rests, such as that of a gradient, the detector sees valleys between all
// peaks, and a single line would lie under a whole group of them. It parts where the trace rests.
void SplitAtBaseline(const Chromatogram& trace, Events& events) {
  const auto y = trace.intensities.begin();
  std::int64_t start = 0, end = FindEvent(events, ID_PEAK_END, 0);  // of the whole group
  for (std::int64_t i = 1; i + 1 < std::ssize(events); ++i) {
    if (events[i].Get_Code() == ID_PEAK_START) {
      start = i;
      end = FindEvent(events, ID_PEAK_END, i);
    }
    if (events[i].Get_Code() != ID_PEAK_VALLEY || end == std::ssize(events)) continue;
    const std::int64_t left = PointOf(events[i - 1]), right = PointOf(events[i + 1]);
    if (!RestsBetween({left, right}, trace, {events[start], events[end]})) continue;

    const auto middle = y + (left + right) / 2;
    events[i] = EventOnTrace(ID_PEAK_END, trace, std::min_element(y + left, middle) - y);
    events.insert(events.begin() + ++i,
                  EventOnTrace(ID_PEAK_START, trace, std::min_element(middle, y + right) - y));
    ++end;
  }
}

// The baseline is the convex hull under the trace, raised by the noise. Before that the hull is
// lowered by its excess over the trace, and by as much as flattening has lifted an edge, but
// nowhere below the lowest point of the segment. A border goes outward until the trace is down to
// the baseline.
void PeakBorders::PlaceOnHull(const Segment& segment) {
  const auto [first, last] = segment.points;
  const double lowest = *std::min_element(m_y.begin() + first, m_y.begin() + last + 1);
  // No hull is drawn below zero, so a trace that lies there is lifted for it.
  const double lift = std::max(0.0, -lowest);
  for (std::int64_t i = first; i <= last; ++i) m_baseline[i] += lift;
  const double excess = SubtractHull(segment);
  double noise = m_noise.OfSegments()[segment.number];
  if (noise == RunningNoise::kUnknown) noise = 0.0;
  for (std::int64_t i = first; i <= last; ++i) {
    m_baseline[i] = std::max(m_y[i] - m_baseline[i] - excess, lowest) + noise;
  }

  MoveBorders(segment, [&](std::int64_t position, PointRange window, bool isStart) {
    const int outward = isStart ? -1 : 1;
    std::int64_t i = PointOf(m_events[position]), foot = i;
    while (i != (isStart ? window.first : window.last) && m_y[i] > m_baseline[i]) {
      i += outward;
      if (m_y[i] < m_y[foot]) foot = i;
    }
    // Beyond its outermost nodes the hull is level, so that it leaves a sloping trace. Downhill it
    // was drawn far above the point where a border stops. Uphill it lets a border climb from the
    // foot of the peak to the edge of the segment, where the peak would count as cut off. Either
    // way the foot is the better border.
    constexpr double kFarAbove = 5.0, kClimb = 2.0;  // times the noise
    const std::int64_t edge = isStart ? segment.points.first : segment.points.last;
    const bool isAtEdge = std::abs(edge - i) <= m_settings.smoothingWidth;
    if (m_baseline[i] + excess > m_y[i] + kFarAbove * noise ||
        (isAtEdge && m_y[i] > m_y[foot] + kClimb * noise)) {
      m_baseline[foot] = m_y[foot];
      return foot;
    }
    const std::int64_t inner = i - outward;
    const bool isInnerNearer = window.first <= inner && inner <= window.last &&
                               m_y[inner] - m_baseline[inner] < std::abs(m_y[i] - m_baseline[i]);
    return isInnerNearer ? inner : i;
  });
  constexpr double kPartOfWidth = 0.15;
  MergeEndsAndStarts(segment, PointsOfPeak(segment, kPartOfWidth));
}

// The points around an apex that stand out from the line between the events on both sides. On a
// sloping baseline these events can lie far out, and the hull needs its nodes there.
HullWindow PeakBorders::BodyOfPeak(std::int64_t apex) const {
  constexpr double kShareOfHeight = 0.01;
  const CDetectionEvent &before = m_events[apex - 1], &after = m_events[apex + 1];
  const EventLine line(before, after);
  const auto heightAt = [&](std::int64_t i) { return m_y[i] - line(m_trace.times[i]); };
  const std::int64_t top = PointOf(m_events[apex]);
  const auto footToward = [&](std::int64_t limit, int step) {
    std::int64_t i = top;
    while (i != limit && heightAt(i) > kShareOfHeight * heightAt(top)) i += step;
    return static_cast<int>(i);
  };
  return {footToward(std::min(PointOf(before), top), -1),
          footToward(std::max(PointOf(after), top), 1)};
}

// Where no hull can be drawn, zero takes its place. Smoothing the trace lifts the hull beside
// peaks, and all of it where the trace is short. Gives the median of what it exceeds the trace by
// outside the peaks, if that is positive.
double PeakBorders::SubtractHull(const Segment& segment) {
  const auto [first, last] = segment.points;
  if (first == last) return 0.0;
  // The hull forces a node into every long stretch, even onto an apex. Such a node would lift the
  // baseline into the peak.
  m_buffers.peaks.clear();
  for (std::int64_t i = segment.begin + 1; i + 1 < segment.end; ++i) {
    if (m_events[i].Is_PeakMax()) m_buffers.peaks.push_back(BodyOfPeak(i));
  }
  // Nodes nearer than two peaks are joined. A rising baseline makes peaks seem far wider than their
  // bodies, and would be left with a single level.
  constexpr double kMostBodiesInPeak = 2.0;
  double widestBody = 0.0;
  for (const HullWindow& body : m_buffers.peaks)
    widestBody = std::max(widestBody, m_trace.times[body.last] - m_trace.times[body.first]);
  const double peakWidth = std::min(segment.peakWidth, kMostBodiesInPeak * widestBody);
  m_buffers.hull.Subtract(m_trace.times, m_baseline,
                          {static_cast<int>(first), static_cast<int>(last - 1)},
                          {.generation = HullBaseLine::Generation::kThird,
                           .leastDistance = 2.0 * peakWidth,
                           .peaks = m_buffers.peaks});

  std::vector<double>& outside = m_buffers.outside;
  outside.clear();
  std::int64_t i = first;
  for (const HullWindow& body : m_buffers.peaks) {
    for (; i <= body.first; ++i) outside.push_back(m_baseline[i]);
    i = body.last;
  }
  for (; i <= last; ++i) outside.push_back(m_baseline[i]);
  return std::max(-Quantile(outside, 0.5, m_buffers.spans), 0.0);
}

// A border goes from the flank outward until lines through a third of a peak are as level as noise
// lets them be, or turn upward.
void PeakBorders::PlaceByRegression(const Segment& segment) {
  constexpr double kPartOfWidth = 0.3333;
  const std::int64_t length = PointsOfPeak(segment, kPartOfWidth);
  m_buffers.lines.Fit(m_trace.times, m_baseline, segment.points, length);

  const Regression regression{length,
                              ExpectedSlopeError(length) * m_noise.OfSegments()[segment.number]};
  MoveBorders(segment, [&](std::int64_t position, PointRange window, bool isStart) {
    return isStart ? BorderByRegression(position, window.first, regression, -1)
                   : BorderByRegression(position, window.last, regression, 1);
  });
  MergeEndsAndStarts(segment, length);
}

bool PeakBorders::IsLevel(std::int64_t point, const Regression& regression) const {
  return std::abs(m_buffers.lines.slopes[point]) + m_buffers.lines.errors[point] < regression.level;
}

// Where the border of the peak goes that lies from its apex in the direction `outward`, -1 for a
// start and 1 for an end. A start stops at the first level line; the end of a long peak goes on to
// the last, as tails do. It is on these stretches that a limit to the moves holds.
std::int64_t PeakBorders::BorderByRegression(std::int64_t position, std::int64_t limit,
                                             const Regression& regression, int outward) const {
  constexpr std::int64_t kLongPeak = 10;  // points from start to end
  const bool isLimited = m_settings.rules.limitsRegressionMoves;
  const std::int64_t length = regression.length;
  const std::int64_t old = PointOf(m_events[position]);
  const std::int64_t top = PointOf(m_events[position - outward]);
  const std::int64_t other = position - 2 * outward;  // the event behind the apex
  const bool isLong = 0 <= other && other < std::ssize(m_events) &&
                      outward * (old - PointOf(m_events[other])) >= kLongPeak;
  // Along the way outward, the trace climbs where this is above 0.
  const auto climb = [&](std::int64_t i) { return outward * m_buffers.lines.slopes[i]; };

  std::int64_t border = old;
  const auto mayNotReach = [&](std::int64_t i) {
    const std::int64_t moved = outward * (border - old);
    return isLimited && (m_trace.smoothed[i] == 0.0 || moved < 0 || moved >= length);
  };

  std::int64_t i = (old + top) / 2 + outward * (length / 2 - length);
  if (outward * (i - top) < 1) i = top + outward;
  while (outward * (old - i) > 0 && climb(i) > -regression.level) i += outward;

  for (; outward * (limit - i) >= 0; i += outward) {
    if (outward < 0 && mayNotReach(i)) break;
    if (climb(i) > 0.0) {
      border = isLong && m_baseline[i] < m_baseline[i - outward] ? i : i - outward;
      break;
    }
    if (IsLevel(i, regression)) {
      border = i;
      break;
    }
    if (m_y[i] < m_y[border]) border = i;
  }
  if (outward > 0 && isLong) {
    while (border < limit && IsLevel(border + 1, regression) && !mayNotReach(border + 1)) ++border;
  }
  const bool isTooFar = isLimited && outward * (border - old) > length;
  return isTooFar ? old + outward * length : border;
}

// Nothing of a peak shall lie below the line under it.
void PeakBorders::RefineGroup(std::int64_t start, std::int64_t end) {
  CDetectionEvent& first = m_events[start];
  CDetectionEvent& last = m_events[end];
  // A peak that is cut off has its baseline on the level of its other side.
  const bool isFalling = last.Get_Signal() < first.Get_Signal();
  const std::int64_t higher = isFalling ? start : end, lower = isFalling ? end : start;
  if (IsNearBorder(higher) && !IsOnSlope(higher, lower)) {
    m_events[higher].Set_Baseline(m_events[lower].Get_Baseline());
  }

  EventLine line(first, last);
  for (std::int64_t i = start + 1; i < end; ++i) {
    if (line.PassesAboveValley(m_events[i])) line = EventLine(first, m_events[i]);
  }
  MoveToCrossing(start, -1, line);

  line = EventLine(first, last);
  for (std::int64_t i = end - 1; i > start; --i) {
    if (line.PassesAboveValley(m_events[i])) line = EventLine(m_events[i], last);
  }
  MoveToCrossing(end, 1, line);
}

// Whether it is the background that rises to the higher end of a group. That end and the valley
// beside it then stand more than halfway up from the lower end to the mean apex.
bool PeakBorders::IsOnSlope(std::int64_t higher, std::int64_t lower) const {
  const int inward = lower < higher ? -1 : 1;
  double excess = 0.0;
  for (std::int64_t i = higher + inward; i != lower; i += inward) {
    if (!m_events[i].Is_PeakMax()) continue;
    const double level =
        std::min(m_events[higher].Get_Signal(), m_events[higher + 2 * inward].Get_Signal());
    excess += 2.0 * level - m_events[lower].Get_Signal() - m_events[i].Get_Signal();
  }
  return excess > 0.0;
}

// Whether a start or an end lies within the smoothing width of an end of the trace or its segment.
bool PeakBorders::IsNearBorder(std::int64_t position) const {
  const std::int64_t width = m_settings.smoothingWidth;
  const std::int64_t point = PointOf(m_events[position]);
  if (position == 0) return point <= width;
  if (position + 1 == std::ssize(m_events)) return m_trace.Size() - 1 - point <= width;
  if (m_events[position].Get_Code() == ID_PEAK_START) {
    const std::int64_t boundary =
        m_trace.Boundary(m_trace.SegmentOf(PointOf(m_events[position - 1])));
    return boundary < point && point - boundary - 1 <= width;
  }
  const std::int64_t boundary = m_trace.Boundary(m_trace.SegmentOf(point));
  return boundary < PointOf(m_events[position + 1]) && boundary - point <= width;
}

// Moves a border to the innermost place where the flank passes below the line.
void PeakBorders::MoveToCrossing(std::int64_t position, int outward, const EventLine& line) {
  const std::vector<double>& x = m_trace.times;
  CDetectionEvent& border = m_events[position];
  for (std::int64_t inner = PointOf(m_events[position - outward]) + outward;
       outward * (PointOf(border) - inner) > 0; inner += outward) {
    const std::int64_t outer = inner + outward;
    const double above = m_y[inner] - line(x[inner]);
    const double below = line(x[outer]) - m_y[outer];
    if (!(above > 0.0 && below > 0.0)) continue;
    if (m_settings.parameter.Get_InterpolateEndpoints() && x[inner] != x[outer]) {
      const double time = x[outer] + (x[inner] - x[outer]) * below / (below + above);
      return MoveEvent(border, outer, time, line(time));
    }
    const std::int64_t nearer = below < above ? outer : inner;
    return MoveEvent(border, nearer, x[nearer], m_y[nearer]);
  }
}

}  // namespace ZELM::QTX::internal
