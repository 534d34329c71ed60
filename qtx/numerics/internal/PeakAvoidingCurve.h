#pragma once

namespace ZELM::QTX::internal {

// How a smooth curve follows a series of values and yet passes beneath its peaks. The curve stands
// at `course`, and the series has come from one value over a second to the `next`. The curve goes
// on somewhere between its course and the next value: it keeps its course where the series now
// leaps away, and follows where the leap lies behind. As leaps count with their fourth power, the
// larger of the two decides nearly alone.
// Without any leap the result is not a number.
inline double Leap(double from, double to) {
  const double step = to - from;
  return (step * step) * (step * step);
}
inline double GoOn(double course, double next, double leapBefore, double leapAfter) {
  return (next * leapBefore + course * leapAfter) / (leapBefore + leapAfter);
}

// A curve that would rise to more than this many times its course goes half as high.
inline constexpr double kSteepRise = 10.0;

}  // namespace ZELM::QTX::internal
