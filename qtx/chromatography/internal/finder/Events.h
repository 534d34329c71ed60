#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "qtx/chromatography/DetectionEvent.h"
#include "qtx/chromatography/internal/finder/Chromatogram.h"

namespace ZELM::QTX::internal {

// Events in the order of their data points. A group is a start, the next end, and what lies
// between.
using Events = std::vector<CDetectionEvent>;
using EventCode = CDetectionEvent::ENUM_EVENTCODE;

inline std::int64_t PointOf(const CDetectionEvent& event) { return event.Get_Index(); }

// Puts an event on a data point, with a baseline that is its whole signal.
inline void MoveEvent(CDetectionEvent& event, std::int64_t point, double time, double level) {
  event.Set_Index(static_cast<unsigned int>(point));
  event.Set_RetentionTime(time);
  event.Set_Intensity(0.0);
  event.Set_Baseline(level);
}

inline CDetectionEvent EventOnTrace(EventCode code, const Chromatogram& trace, std::int64_t point) {
  CDetectionEvent event;
  event.Set_Code(code);
  MoveEvent(event, point, trace.times[point], trace.intensities[point]);
  return event;
}

// Divides the signal of an event anew into baseline and height.
inline void SetBaselineOf(CDetectionEvent& event, double baseline) {
  event.Set_Intensity(event.Get_Signal() - baseline);
  event.Set_Baseline(baseline);
}

// The number of events at the point or before it.
inline std::int64_t CountEventsUpTo(const Events& events, std::int64_t point) {
  if (events.empty() || PointOf(events.back()) <= point) return std::ssize(events);
  return std::ranges::upper_bound(events, point, {}, PointOf) - events.begin();
}

// The position of the first event with the code from a position on, or the number of events.
inline std::int64_t FindEvent(const Events& events, EventCode code, std::int64_t from) {
  while (from < std::ssize(events) && events[from].Get_Code() != code) ++from;
  return from;
}

// The straight line through the signals of two events; level when both have the same time.
class EventLine {
 public:
  EventLine(const CDetectionEvent& from, const CDetectionEvent& to)
      : m_time(from.Get_RetentionTime()), m_signal(from.Get_Signal()) {
    const double duration = to.Get_RetentionTime() - m_time;
    m_slope = duration == 0.0 ? 0.0 : (to.Get_Signal() - m_signal) / duration;
  }

  double operator()(double time) const { return m_signal + m_slope * (time - m_time); }
  double HeightOf(const CDetectionEvent& event) const {
    return event.Get_Signal() - (*this)(event.Get_RetentionTime());
  }
  bool PassesAboveValley(const CDetectionEvent& event) const {
    return event.Get_Code() == CDetectionEvent::ID_PEAK_VALLEY && HeightOf(event) < 0.0;
  }

 private:
  double m_time, m_signal, m_slope;
};

}  // namespace ZELM::QTX::internal
