#pragma once

#include <cstdint>
#include <iosfwd>

namespace ZELM::QTX {

// Adds up the time between Start() and Stop(), over as many pairs as follow each other.
class CTimer {
 public:
  enum TIMER_TYPE : int {
    TIMER_CLOCK = 0,   // seconds of elapsed time, in steps of a millisecond
    TIMER_CYCLES = 1,  // counts of the processor's cycle counter, nanoseconds where it has none
  };

  // A timer of any other type measures nothing.
  explicit CTimer(TIMER_TYPE type = TIMER_CLOCK) : m_type(type) {}

  TIMER_TYPE Type() const { return m_type; }

  void Reset() { m_elapsed = 0; }
  void Start() { m_start = Now(); }
  void Stop() { m_elapsed += Now() - m_start; }

  // The three are the same; the time is not divided between the program and the system.
  double Total() const;
  double Usr() const { return Total(); }
  double Sys() const { return Total(); }

 private:
  std::int64_t Now() const;

  TIMER_TYPE m_type;
  std::int64_t m_start = 0;
  std::int64_t m_elapsed = 0;
};

// Writes the total with 10 decimals, followed by "s" when it is in seconds. Leaves the stream with
// its default format of floating-point numbers.
std::ostream& operator<<(std::ostream& stream, const CTimer& timer);

}  // namespace ZELM::QTX
