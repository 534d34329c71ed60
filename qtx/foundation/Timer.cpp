/*
 * Reads the time source that a timer's type selects, and turns the sum of differences into a total
 * and its printed form. Start() and Stop() in the header keep whole ticks from Now(); Total()
 * alone converts them, and the output operator prints what it gives.
 */
#include "qtx/foundation/Timer.h"

#include <chrono>
#include <ostream>

#include "qtx/foundation/internal/NumberText.h"

#ifdef __x86_64__
#include <x86intrin.h>
#endif

namespace ZELM::QTX {

using namespace internal;

namespace {

template <class Unit>
std::int64_t TicksOf() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration_cast<Unit>(now).count();
}

std::int64_t CycleCount() {
#ifdef __x86_64__
  return static_cast<std::int64_t>(__rdtsc());
#else
  return TicksOf<std::chrono::nanoseconds>();
#endif
}

}  // namespace

std::int64_t CTimer::Now() const {
  // A type outside the enumeration reads 0 at both ends of a run, so its sum stays 0.
  switch (m_type) {
    case TIMER_CLOCK:
      return TicksOf<std::chrono::milliseconds>();
    case TIMER_CYCLES:
      return CycleCount();
  }
  return 0;
}

double CTimer::Total() const {
  const double elapsed = static_cast<double>(m_elapsed);
  return m_type == TIMER_CLOCK ? elapsed / 1000.0 : elapsed;
}

std::ostream& operator<<(std::ostream& stream, const CTimer& timer) {
  const bool isClock = timer.Type() == CTimer::TIMER_CLOCK;
  if (!isClock && timer.Type() != CTimer::TIMER_CYCLES) return stream;
  stream << FormatFixed(timer.Total(), 10) << (isClock ? "s" : "");
  // A precision that the caller had set gives way to the default of 6 as well.
  stream.unsetf(std::ios::fixed);
  stream.precision(6);
  return stream;
}

}  // namespace ZELM::QTX
