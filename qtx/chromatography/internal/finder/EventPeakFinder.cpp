/*
 * Finds peaks in a trace that may arrive in pieces. New points are checked, appended, filtered and
 * used to update the noise, before the detector searches them for events. Detect then closes the
 * open events, settles the final noise and builds peaks with their borders. The parameters must be
 * set before points are taken, and Initialize starts a new trace.
 */
#include "qtx/chromatography/internal/finder/EventPeakFinder.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/AscendingAxis.h"

namespace ZELM::QTX::internal {

void EventPeakFinder::SetParameter(const CParameter& parameter, Code& error) {
  const auto* own = AsExactly<CChromPeakFinderParameter>(parameter);
  error = own != nullptr ? CQTXError::QTX_OK : CQTXError::CHROMPEAKFINDER_WRONG_PARAMETERCLASS;
  if (own == nullptr) return;
  m_settings = FinderSettings(m_settings.rules, *own);
  m_trace.SetBoundaries(own->Get_Segments_Ref());
  // A trace that has points keeps the filters it began with; a new smoothing width reaches them at
  // the next Initialize.
  if (m_trace.Size() == 0) m_trace.Restart(m_settings.smoothingWidth);
  m_noise.Configure(m_settings, m_trace);
}

void EventPeakFinder::Initialize(Code& error) {
  error = CQTXError::QTX_OK;
  m_trace.Restart(m_settings.smoothingWidth);
  m_noise.Restart(m_settings);
  m_detector.Restart();
  m_result.ClearResult();
  m_isBuilt = false;
  m_eventsBefore = 0;
}

void EventPeakFinder::DetectEvents(const float* x, const float* y, unsigned int count,
                                   Code& error) {
  // Counted before the checks, so that a call that fails or brings no points reports no new event.
  m_eventsBefore = CurrentEvents().size();
  error = x == nullptr || y == nullptr || count == 0
              ? CQTXError::CHROMPEAKFINDER_ARRAY
              : TakePoints(std::span(x, count), std::span(y, count));
}

void EventPeakFinder::DetectEvents(const Values* x, const Values* y, Code& error) {
  m_eventsBefore = CurrentEvents().size();
  // Unlike a float array with a count of 0, two empty vectors are accepted and add nothing.
  error = x == nullptr || y == nullptr || x->size() != y->size()
              ? CQTXError::CHROMPEAKFINDER_ARRAY
              : TakePoints(std::span(*x), std::span(*y));
}

template <class T>
CQTXError::ERRORCODES EventPeakFinder::TakePoints(std::span<const T> x, std::span<const T> y) {
  // The caller passes the whole trace each time, and only what lies beyond the stored points is
  // taken. With 100 points stored, a call with 120 appends the last 20.
  const std::int64_t firstNew = m_trace.Size(), size = std::ssize(x);
  if (size <= firstNew) return CQTXError::QTX_OK;
  if (!m_settings.isGiven) return CQTXError::CHROMPEAKFINDER_NOTINIT;
  // Below a negative threshold every point would rise and fall at once.
  if (!(m_settings.slopeThreshold.value_or(0.0) >= 0.0)) return CQTXError::CHROMPEAKFINDER_NOISE;
  for (std::int64_t i = firstNew; i < size; ++i) {
    // All new points are checked before the first is appended, so a refused call leaves the trace
    // as it was.
    if (!std::isfinite(x[i]) || !std::isfinite(y[i])) return CQTXError::CHROMPEAKFINDER_ARRAY;
  }
  // The negated comparison also refuses a mean that is NaN.
  if (m_settings.noise && !(MeanOverTime(*m_settings.noise, x.front(), x.back()) >= 0.0)) {
    return CQTXError::CHROMPEAKFINDER_NOISE;
  }
  m_isBuilt = false;
  // Counted again because the list of current events may change once the built result no longer
  // holds.
  m_eventsBefore = CurrentEvents().size();

  const bool isIterative = m_settings.parameter.Get_Iterative();
  for (std::int64_t i = firstNew; i < size; ++i) {
    m_trace.Append(x[i], y[i]);
    // Point by point, each search knows only the points up to its own. Otherwise the whole block
    // is appended and filtered first, and searched once.
    if (isIterative) ProcessPoints(i);
  }
  if (!isIterative) ProcessPoints(firstNew);
  return CQTXError::QTX_OK;
}

void EventPeakFinder::ProcessPoints(std::int64_t firstNew) {
  // Residuals are needed only to estimate noise, so smoothing is left out when the noise or the
  // slope threshold is given.
  m_trace.Filter(firstNew, !m_settings.noise && !m_settings.slopeThreshold);
  // Nothing is searched until at least one slope is final and the noise has been updated.
  if (m_trace.LastFinal() < 0 || !m_noise.Update(m_settings, m_trace, firstNew)) return;
  const PointRange range = SearchedPoints();
  // A time window may begin behind the last final point, which leaves an empty range.
  if (range.Count() > 0) m_detector.Advance(m_settings, m_trace, m_noise, range);
}

PointRange EventPeakFinder::SearchedPoints() const {
  PointRange range{0, m_trace.LastFinal()};
  if (m_settings.rules.timeWindow != FinderRules::TimeWindow::kOfPoints) return range;
  double time;
  if (m_settings.parameter.Get_StartTime(time)) range.first = NearestIndex(m_trace.times, time);
  if (m_settings.parameter.Get_EndTime(time)) {
    // The end time can only shorten the range, since slopes behind the last final point may still
    // change.
    range.last = std::min(range.last, NearestIndex(m_trace.times, time));
  }
  return range;
}

bool EventPeakFinder::Has_NewEvent(bool& isStart, bool& isEnd, bool& isApex, double& time) {
  const Events& events = CurrentEvents();
  const bool isNew = events.size() > m_eventsBefore;
  // Only the newest event is described, even if the last call added several.
  isStart = isNew && events.back().Is_PeakStart();
  isEnd = isNew && events.back().Is_PeakEnd();
  isApex = isNew && events.back().Is_PeakMax();
  time = isNew ? events.back().Get_RetentionTime() : 0.0;
  return isNew;
}

void EventPeakFinder::Detect(const float* x, const float* y, unsigned int count, Code& error) {
  DetectEvents(x, y, count, error);
  if (error == CQTXError::QTX_OK) error = BuildPeaks(0);
}

void EventPeakFinder::Detect(const Values* x, const Values* y, Code& error) {
  DetectEvents(x, y, error);
  if (error != CQTXError::QTX_OK) return;
  const bool isKept = m_settings.rules.finalNoise == FinderRules::FinalNoise::kByTypeForArraysOnly;
  const auto least = m_noise.LeastIfGuessed();
  // If the noise was not guessed, all segments keep theirs. If it was, all but the last do: with
  // three segments, two are kept and the third is estimated again, but not below the least value.
  error = isKept ? BuildPeaks(m_trace.LastSegment() + (least ? 0 : 1), least.value_or(0.0))
                 : BuildPeaks(0);
}

// So many segments keep the noise of the detection. That of the last one is at least `leastAtEnd`.
CQTXError::ERRORCODES EventPeakFinder::BuildPeaks(std::size_t keepingNoise, double leastAtEnd) {
  if (m_trace.Size() == 0) return CQTXError::QTX_OK;
  // Events are closed in a copy, so that the detector can go on with its open peak when more
  // points arrive.
  m_closedEvents = m_detector.Found();
  m_detector.TerminateEvents(m_settings, m_trace, m_noise.SlopeThreshold(m_trace.LastSegment()),
                             m_trace.Size() - 1, m_closedEvents);

  m_finalNoise = m_noise.OfSegments();
  // A new estimate is skipped when all segments keep their noise, the noise is given, or there are
  // no events to build peaks from.
  if (keepingNoise <= m_trace.LastSegment() && !m_settings.noise && !m_closedEvents.empty()) {
    const int error = m_finalEstimator.Estimate(m_settings, m_trace, m_finalNoise);
    if (error != CQTXError::QTX_OK) return static_cast<Code>(error);
    // The estimate covers the kept segments too, so their values from the detection are put back
    // over it.
    std::copy_n(m_noise.OfSegments().begin(), keepingNoise, m_finalNoise.begin());
    double& last = m_finalNoise[m_trace.LastSegment()];
    last = std::max(last, leastAtEnd);
  }
  if (m_settings.rules.hasHull) {
    // Borders are settled before the builder runs, because it takes the closed events as they then
    // stand.
    PeakBorders(m_settings, m_trace, m_noise, m_closedEvents, m_borderBuffers).Place();
  } else {
    SplitAtBaseline(m_trace, m_closedEvents);
  }

  m_result.ClearResult();
  m_isBuilt = PeakBuilder(m_settings, m_trace, m_finalNoise, m_result.m_peaks, m_builderBuffers)
                  .Build(m_closedEvents, m_result.m_events);
  if (!m_isBuilt) return CQTXError::CHROMPEAKFINDER_INTERNAL;

  ApplyThresholds(m_settings, m_result.m_peaks);
  CChromPeakFinderParameter::ENUM_SORTCRITERIA order;
  unsigned int count;
  if (m_settings.parameter.Get_MaxNumberOfPeaksCriteria(order) &&
      m_settings.parameter.Get_MaxNumberOfPeaks(count)) {
    // The list is cut after the thresholds have been applied, and only if both a criterion and a
    // number are set.
    m_result.PartialSortResize(order, count);
  }
  return CQTXError::QTX_OK;
}

void EventPeakFinder::GetResult(CResult& result, Code& error) {
  auto* own = AsExactly<CChromPeakFinderResult>(result);
  error = own != nullptr ? CQTXError::QTX_OK : CQTXError::CHROMPEAKFINDER_WRONG_RESULTCLASS;
  if (own == nullptr) return;
  *own = m_result;
  // Until peaks are built, the caller gets the events found so far, in which the last peak may
  // still be open.
  if (!m_isBuilt) own->m_events = m_detector.Found();
}

}  // namespace ZELM::QTX::internal
