#pragma once

namespace ZELM::QTX::internal {

// How a smooth curve follows a series of values and yet passes beneath its peaks. The curve stands
// at `course`, and the series has come from one value over a second to the `next`. The curve goes
// on somewhere between its course and the next value: it keeps its course where the series now
// leaps away, and follows where the leap lies behind. As leaps count with their fourth power, the
// larger of the two decides nearly alone.
//
// Values may be numbers or vectors of the compiler. Without any leap the result is not a number.
template <class Value>
[[gnu::always_inline]] inline Value Leap(Value from, Value to) {
  const Value step = to - from;
  return (step * step) * (step * step);
}
template <class Value>
[[gnu::always_inline]] inline Value GoOn(Value course, Value next, Value leapBefore,
                                         Value leapAfter) {
  return (next * leapBefore + course * leapAfter) / (leapBefore + leapAfter);
}

// A curve that would rise to more than this many times its course goes half as high.
inline constexpr double kSteepRise = 10.0;

}  // namespace ZELM::QTX::internal
