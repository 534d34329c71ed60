#include "qtx/chromatography/internal/finder/EventDetector.h"

#include <algorithm>
#include <cmath>
#include <optional>

// The slopes of a trace tell where it rises, falls or is level, by a threshold that follows from
// its noise. A single point may do any of that by chance, and so only runs of points count; they
// are longer the wider the slopes are smoothed.
//
// A rise is a start. From there the search looks ahead for three things, of which the first in the
// trace decides: an apex, which is a fall behind the rise; a shoulder, which is a pause behind
// which the trace rises twice as steeply; or a level stretch hardly higher than the start, which
// shows that the rise was no peak. Behind an apex the three are an end, a valley with a new rise,
// and a shoulder of the fall.
//
// A level stretch that is still high is a valley. How high a drifting baseline may have come
// follows from the threshold as well.

namespace ZELM::QTX::internal {

using enum CDetectionEvent::ENUM_EVENTCODE;

// The searches among the points up to a limit, with one threshold.
class EventDetector::Scanner {
 public:
  // What a search found, and how the detector goes on.
  struct Step {
    enum class Outcome { kUndecided, kEvent, kFalseStart } outcome;
    std::int64_t next;
    State state = State::kSeekingStart;
    EventCode code = ID_PEAK_START;
    std::int64_t point = 0;
  };

  Scanner(const FinderSettings& settings, const Chromatogram& trace, double threshold,
          std::int64_t limit)
      : m_apexRule(settings.rules.apex),
        m_trace(trace),
        m_y(trace.intensities.data()),
        m_slopes(trace.slopes.data()),
        m_run(settings.runLength),
        m_pause(settings.smoothingWidth > 1 ? 1 : 0),
        m_threshold(threshold),
        m_limit(limit) {}

  std::int64_t Limit() const { return m_limit; }

  Step ScanStart(std::int64_t from) const {
    const auto rise = FirstRise(from, m_limit);
    if (!rise) return Undecided(std::max(from, m_limit + 2 - m_run));
    return Event(ID_PEAK_START, Lower(*rise, *rise - 1), *rise + 1, State::kSeekingApex);
  }

  // lastEvent is the point of the start, valley or shoulder before.
  Step ScanMax(std::int64_t from, std::int64_t lastEvent, std::int64_t peakStart) const {
    const std::int64_t apex = FindApex(from, lastEvent).value_or(m_limit);

    const auto pause = FirstShoulder(from, apex + m_run + 1, m_run, kUp);
    const std::int64_t shoulder = pause ? *pause + m_run : m_limit;

    const auto isBackOnBaseline = [&](std::int64_t i, std::int64_t k) {
      return IsLevel(i) && (k > 0 || m_y[i] <= Drift(peakStart, i));
    };
    const std::int64_t level =
        FirstWindow(from, std::min(apex, shoulder) + 2 * m_run, 2 * m_run, isBackOnBaseline)
            .value_or(m_limit);

    const std::int64_t first = std::min({apex, shoulder, level});
    if (first == m_limit) return Undecided(std::max(from, m_limit + 1 - 2 * m_run));
    if (first == apex) return Event(ID_PEAK_MAX, apex + 1, apex + m_run, State::kSeekingEnd);
    if (first == shoulder) {
      return Event(ID_PEAK_LEFTSHOULDER, shoulder, shoulder + m_run, State::kSeekingApex);
    }
    return {Step::Outcome::kFalseStart, level + 2 * m_run, State::kSeekingStart};
  }

  Step ScanEnd(std::int64_t from, std::int64_t peakStart) const {
    const auto isLevel = [this](std::int64_t i, std::int64_t) { return IsLevel(i); };
    const std::int64_t end = FirstWindow(from, m_limit, m_run + 1, isLevel).value_or(m_limit);

    auto rise = FirstRise(from + m_pause, end + m_run);
    const std::int64_t valley = rise ? Lower(*rise, *rise - 1) : m_limit;

    // A rise that comes after a run's length puts the valley back by as much.
    rise = FirstRise(from + m_run, std::min(end, valley) + 2 * m_run);
    const std::int64_t wideValley = rise ? Lower(*rise - m_run, *rise - m_run + 1) : m_limit;

    const std::int64_t earliest = std::min({end, valley, wideValley});
    const auto pause = FirstShoulder(from + 1, earliest + 2 * m_run + 3, m_run + 1, kDown);
    const std::int64_t first = std::min(earliest, pause ? *pause - 1 : m_limit);

    if (first == m_limit) return Undecided(std::max(from, m_limit - 2 * m_run));
    if (first == end) {
      const std::int64_t next = end + m_run + 1;
      return m_y[end] <= Drift(peakStart, end + m_run)
                 ? Event(ID_PEAK_END, end, next, State::kSeekingStart)
                 : Event(ID_PEAK_VALLEY, end + m_run, next, State::kSeekingApex);
    }
    if (first == valley) return Event(ID_PEAK_VALLEY, first, first + m_pause, State::kSeekingApex);
    if (first == wideValley) {
      return Event(ID_PEAK_VALLEY, first, first + m_run + 1, State::kSeekingApex);
    }
    return Event(ID_PEAK_RIGHTSHOULDER, first, first + 2 * m_run + 2, State::kSeekingEnd);
  }

  // Puts the event of a step before a position of the list, and not before the point of the event
  // in front.
  void Insert(const Step& step, Events& events, std::int64_t position) const {
    const std::int64_t point =
        position > 0 ? std::max(step.point, PointOf(events[position - 1])) : step.point;
    CDetectionEvent event = EventOnTrace(step.code, m_trace, point);
    if (step.code == ID_PEAK_MAX) InterpolateApex(event);
    events.insert(events.begin() + position, event);
  }

 private:
  static constexpr double kUp = 1.0, kDown = -1.0;

  static Step Undecided(std::int64_t next) { return {Step::Outcome::kUndecided, next}; }
  static Step Event(EventCode code, std::int64_t point, std::int64_t next, State state) {
    return {Step::Outcome::kEvent, next, state, code, point};
  }

  bool Rises(std::int64_t i) const { return m_slopes[i] > m_threshold; }
  bool Falls(std::int64_t i) const { return m_slopes[i] < -m_threshold; }
  bool IsLevel(std::int64_t i) const { return std::abs(m_slopes[i]) < m_threshold; }

  // The neighbour if its intensity is lower, else the point.
  std::int64_t Lower(std::int64_t point, std::int64_t neighbour) const {
    return neighbour >= 0 && m_y[neighbour] < m_y[point] ? neighbour : point;
  }

  // How high a drifting baseline may have come at a point.
  double Drift(std::int64_t start, std::int64_t point) const {
    return m_y[start] + 2.0 * m_threshold * static_cast<double>(point - start);
  }

  // The first window of `length` points between from and last in which fits(i, k) holds for every
  // point i, the k-th of the window.
  template <class Fits>
  std::optional<std::int64_t> FirstWindow(std::int64_t from, std::int64_t last, std::int64_t length,
                                          Fits fits) const {
    for (last = std::min(last, m_limit); from + length - 1 <= last; ++from) {
      std::int64_t k = 0;
      while (k < length && fits(from + k, k)) ++k;
      if (k == length) return from;
    }
    return std::nullopt;
  }

  std::optional<std::int64_t> FirstRise(std::int64_t from, std::int64_t last) const {
    return FirstWindow(from, last, m_run,
                       [this](std::int64_t i, std::int64_t) { return Rises(i); });
  }
  std::optional<std::int64_t> FirstFall(std::int64_t from) const {
    return FirstWindow(from, m_limit, m_run,
                       [this](std::int64_t i, std::int64_t) { return Falls(i); });
  }

  // Level points, one that goes in the direction, and a run that does so twice as steeply.
  std::optional<std::int64_t> FirstShoulder(std::int64_t from, std::int64_t last,
                                            std::int64_t levelPoints, double direction) const {
    return FirstWindow(from, last, levelPoints + 1 + m_run, [&](std::int64_t i, std::int64_t k) {
      if (k < levelPoints) return IsLevel(i);
      return direction * m_slopes[i] > (k == levelPoints ? m_threshold : 2.0 * m_threshold);
    });
  }

  // The point before a fall that follows a rise. The first point of a trace never counts as rising.
  std::optional<std::int64_t> FindApex(std::int64_t from, std::int64_t lastEvent) const {
    auto fall = FirstFall(from);
    if (m_apexRule == FinderRules::Apex::kRiseRightBefore) {
      for (; fall; fall = FirstFall(*fall + 1)) {
        const std::int64_t top = *fall - (Rises(*fall - 1) || Falls(*fall - 1) ? 1 : 2);
        const std::int64_t foot = top - m_run + 1;
        if (foot >= std::max<std::int64_t>(from, 1) && FirstRise(foot, top)) return *fall - 1;
      }
      return std::nullopt;
    }
    if (!fall) return std::nullopt;
    const auto rise = FirstRise(std::max<std::int64_t>(lastEvent, 1), m_limit);
    if (!rise) return std::nullopt;
    if (*fall < *rise + m_run) fall = FirstFall(*rise + m_run);
    if (!fall) return std::nullopt;
    if (m_apexRule == FinderRules::Apex::kRiseSinceStart) return *fall - 1;
    return std::max_element(m_y + std::min(lastEvent + 1, *fall - 1), m_y + *fall) - m_y;
  }

  // Takes time and signal from where the slope passes zero, if it does.
  void InterpolateApex(CDetectionEvent& apex) const {
    std::int64_t j = PointOf(apex);
    if (m_slopes[j] > 0.0) {
      while (j < m_limit && m_slopes[j] > 0.0) ++j;
      if (m_slopes[j--] > 0.0) return;
    } else if (m_slopes[j] < 0.0) {
      while (j > 0 && m_slopes[j] < 0.0) --j;
      if (m_slopes[j] < 0.0) return;
    } else {
      return;
    }
    const double drop = m_slopes[j] - m_slopes[j + 1];
    const double part = drop > 0.0 ? m_slopes[j] / drop : 0.0;
    const std::vector<double>& x = m_trace.times;
    apex.Set_RetentionTime(x[j] + (x[j + 1] - x[j]) * part);
    apex.Set_Baseline(m_y[j] + (m_y[j + 1] - m_y[j]) * part);
  }

  FinderRules::Apex m_apexRule;
  const Chromatogram& m_trace;
  const double* m_y;
  const double* m_slopes;
  std::int64_t m_run;
  std::int64_t m_pause;  // points between an apex and a valley, and behind a valley
  double m_threshold;
  std::int64_t m_limit;
};

void EventDetector::Restart() {
  m_events.clear();
  m_state = State::kSeekingStart;
  m_next = m_peakStart = 0;
}

void EventDetector::Advance(const FinderSettings& settings, const Chromatogram& trace,
                            const RunningNoise& noise, PointRange range) {
  m_next = std::max(m_next, range.first);
  for (std::size_t segment = trace.SegmentOf(m_next);; ++segment) {
    const std::int64_t first = std::max(trace.Points(segment).first, range.first);
    const std::int64_t boundary = trace.Boundary(segment);
    const bool isOpen = boundary > range.last;
    if (isOpen && range.last <= first) return;
    if (m_next < first) {
      m_next = first;
      m_state = State::kSeekingStart;
      TerminateEvents(settings, trace, noise.SlopeThreshold(segment - 1), first - 1, m_events);
    }
    if (m_next <= boundary) {
      // The slopes beside a boundary come from parabolas that are not centred on them.
      m_next = std::max(m_next, first + settings.runLength);
      RunUpTo(Scanner(settings, trace, noise.SlopeThreshold(segment),
                      std::min(range.last, boundary - settings.runLength)));
    }
    if (isOpen) return;
  }
}

void EventDetector::RunUpTo(const Scanner& scanner) {
  using Outcome = Scanner::Step::Outcome;
  while (m_next <= scanner.Limit()) {
    const Scanner::Step step = m_state == State::kSeekingStart ? scanner.ScanStart(m_next)
                               : m_state == State::kSeekingApex
                                   ? scanner.ScanMax(m_next, PointOf(m_events.back()), m_peakStart)
                                   : scanner.ScanEnd(m_next, m_peakStart);
    m_next = step.next;
    if (step.outcome == Outcome::kUndecided) return;
    m_state = step.state;
    if (step.outcome == Outcome::kFalseStart) {
      TreatOffset();
      continue;
    }
    scanner.Insert(step, m_events, std::ssize(m_events));
    if (step.code == ID_PEAK_START) m_peakStart = step.point;
  }
}

// The last rise was a step of the baseline. Its start goes; a valley in that place is an end.
void EventDetector::TreatOffset() {
  while (!m_events.empty()) {
    const EventCode code = m_events.back().Get_Code();
    if (code == ID_PEAK_VALLEY) return m_events.back().Set_Code(ID_PEAK_END);
    m_events.pop_back();
    if (code == ID_PEAK_START) return;
  }
}

void EventDetector::TerminateEvents(const FinderSettings& settings, const Chromatogram& trace,
                                    double threshold, std::int64_t last, Events& events) const {
  // Every search for the end is more generous than the one before, so that a shoulder that is found
  // again and again gives way at last.
  constexpr int kTries = 3;
  constexpr double kWidening = 1.5;
  constexpr std::int64_t kWidthsOfTail = 4;

  while (const std::int64_t count = CountEventsUpTo(events, last)) {
    CDetectionEvent& open = events[count - 1];
    if (open.Get_Code() == ID_PEAK_VALLEY) open.Set_Code(ID_PEAK_END);
    if (open.Get_Code() == ID_PEAK_END) return;
    if (open.Get_Code() != ID_PEAK_MAX && open.Get_Code() != ID_PEAK_RIGHTSHOULDER) {
      events.erase(events.begin() + count - 1);
      continue;
    }
    const std::int64_t from = PointOf(open);
    bool isFound = false;
    for (int i = 0; i < kTries && !isFound; ++i) {
      threshold *= kWidening;
      const Scanner scanner(settings, trace, threshold, last);
      const Scanner::Step step = scanner.ScanEnd(from, m_peakStart);
      isFound = step.outcome == Scanner::Step::Outcome::kEvent;
      if (isFound) scanner.Insert(step, events, count);
    }
    if (!isFound) {
      const std::int64_t end = std::min(from + kWidthsOfTail * settings.smoothingWidth, last);
      events.insert(events.begin() + count, EventOnTrace(ID_PEAK_END, trace, end));
    }
  }
}

}  // namespace ZELM::QTX::internal
