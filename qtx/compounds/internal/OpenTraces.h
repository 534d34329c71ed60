#pragma once

#include <boost/shared_ptr.hpp>
#include <map>
#include <span>
#include <vector>

#include "qtx/compounds/internal/CompoundCluster.h"

namespace ZELM::QTX::internal {

// The closed traces of a run, by the mass that they had when they were closed.
using TraceMap = std::multimap<double, boost::shared_ptr<CCompoundCluster>>;

// A point of a spectrum on its way into a trace.
struct TracePoint {
  double mass, intensity;
  double tolerance;
  double snRatio;         // in a trace that goes on
  double snRatioAsFirst;  // in a new one
};

// The traces that may still get points, in ascending mass. A finger moves along them with the
// masses of a spectrum, so a point costs no search, and a new trace no shifting of the others.
class OpenTraces {
 public:
  // What is needed of a trace at every spectrum, without a look into it.
  struct Entry {
    double mass;
    unsigned int firstSpectrum, lastSpectrum;
    boost::shared_ptr<CCompoundCluster> trace;
  };

  // The point joins the nearer of the traces on either side, or the longer if both are within its
  // tolerance. When that one is not, it begins a new trace.
  void Add(const TracePoint& point, unsigned int spectrum);

  // Closes the traces whose last point lies in a spectrum before `end`. Those that span fewer than
  // minSpectra are noise, and give their isolated intensities; the others go to the map.
  void Close(std::int64_t end, unsigned int minSpectra, TraceMap& closed,
             std::vector<double>& noise);

  // All of them, between Close and the next Add.
  std::span<const Entry> All() const { return m_ahead; }

 private:
  void MoveFingerTo(double mass);
  void StepForward() { m_passed.push_back(std::move(m_ahead[m_next++])); }
  void StepBack();
  bool HasAhead() const { return m_next < m_ahead.size(); }
  bool PrefersTraceAhead(const TracePoint& point) const;
  void Insert(Entry entry);

  std::vector<Entry> m_passed;  // before the finger
  std::vector<Entry> m_ahead;   // behind it, from m_next on
  std::size_t m_next = 0;
  std::vector<boost::shared_ptr<CCompoundCluster>>
      m_spare;  // most traces are noise and short-lived
};

}  // namespace ZELM::QTX::internal
