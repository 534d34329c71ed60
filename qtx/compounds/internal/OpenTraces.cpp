/*
 * Finds the trace for each new point and sorts out the finished ones. Add moves the finger to the
 * mass of the point, chooses one of the two neighbours, and puts the extended or new trace back
 * where its mass belongs. Close gathers all traces before the finger and deals them out: back to
 * the open ones, into the map, or as noise into the spare ones that Add uses again. It leaves the
 * finger at the start.
 */
#include "qtx/compounds/internal/OpenTraces.h"

#include <algorithm>
#include <boost/make_shared.hpp>
#include <cmath>

namespace ZELM::QTX::internal {

void OpenTraces::StepBack() {
  if (m_next == 0) {  // traces have been added since the finger left the start
    m_next = m_passed.size();
    // Room is made for all passed traces at once, so the next steps back only move entries. With
    // five passed traces, five blank places arise and m_next becomes 5. There must be at least
    // one.
    m_ahead.insert(m_ahead.begin(), m_next, {});
  }
  m_ahead[--m_next] = std::move(m_passed.back());
  m_passed.pop_back();
}

// Afterwards the traces before the finger are those below the mass.
void OpenTraces::MoveFingerTo(double mass) {
  while (HasAhead() && m_ahead[m_next].mass < mass) StepForward();
  while (!m_passed.empty() && m_passed.back().mass >= mass) StepBack();
}

// Behind the traces of the same mass.
void OpenTraces::Insert(Entry entry) {
  while (!m_passed.empty() && m_passed.back().mass > entry.mass) StepBack();
  while (HasAhead() && m_ahead[m_next].mass <= entry.mass) StepForward();
  m_passed.push_back(std::move(entry));
}

bool OpenTraces::PrefersTraceAhead(const TracePoint& point) const {
  if (!HasAhead() || m_passed.empty()) return HasAhead();
  const Entry &lower = m_passed.back(), &upper = m_ahead[m_next];
  const double below = point.mass - lower.mass, above = upper.mass - point.mass;
  // An exact match ahead skips this rule and wins below with distance zero. At equal length the
  // lower trace is preferred.
  if (above > 0.0 && point.tolerance >= std::max(below, above)) {
    return upper.trace->Get_NumberOfPoints() > lower.trace->Get_NumberOfPoints();
  }
  return above < below;
}

void OpenTraces::Add(const TracePoint& point, unsigned int spectrum) {
  MoveFingerTo(point.mass);
  if (PrefersTraceAhead(point)) StepForward();

  if (!m_passed.empty() && std::abs(m_passed.back().mass - point.mass) < point.tolerance) {
    // The new point shifts the mean mass of the trace, possibly beyond a neighbour, so the entry
    // is taken out and inserted anew.
    Entry entry = std::move(m_passed.back());
    m_passed.pop_back();
    entry.trace->Add_Point(point.mass, point.intensity, point.snRatio, spectrum);
    entry.mass = entry.trace->Get_Mass();
    entry.lastSpectrum = spectrum;
    return Insert(std::move(entry));
  }
  if (!m_passed.empty() && m_passed.back().mass == point.mass) return;  // without any tolerance

  if (m_spare.empty()) m_spare.push_back(boost::make_shared<CCompoundCluster>());
  m_spare.back()->Restart(point.mass, point.intensity, point.snRatioAsFirst, spectrum);
  Insert({point.mass, spectrum, spectrum, std::move(m_spare.back())});
  m_spare.pop_back();
}

void OpenTraces::Close(std::int64_t end, unsigned int minSpectra, TraceMap& closed,
                       std::vector<double>& noise) {
  while (HasAhead()) StepForward();
  // Stepping forward leaves moved-from entries behind, which must go before the vector is filled
  // again.
  m_ahead.clear();
  m_next = 0;
  for (Entry& entry : m_passed) {
    // The passed traces are in ascending mass, so those that stay open keep that order without
    // sorting.
    if (entry.lastSpectrum >= end) {
      m_ahead.push_back(std::move(entry));
    } else if (entry.lastSpectrum - entry.firstSpectrum + 1 < minSpectra) {
      entry.trace->Get_IsolatedIntensities(noise);
      m_spare.push_back(std::move(entry.trace));
    } else {
      closed.emplace(entry.mass, std::move(entry.trace));
    }
  }
  m_passed.clear();
}

}  // namespace ZELM::QTX::internal
