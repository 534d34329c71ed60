#pragma once

#include <cmath>

namespace ZELM::QTX::internal {

// The raw values at which a spectrum was sampled: delay + index * interval.
struct SamplingGrid {
  double delay;
  double interval;

  double Raw(double index) const { return index * interval + delay; }
  double Index(double raw) const { return (raw - delay) / interval; }

  // The same grid, counted from its last point at or before a raw value.
  SamplingGrid From(double raw) const {
    constexpr double kTolerance = 1e-8;
    SamplingGrid grid = *this;
    const double steps = std::trunc(Index(raw));
    if (!std::isfinite(steps)) return grid;
    grid.delay += steps * interval;
    if (raw - kTolerance > grid.delay + interval) grid.delay += interval;
    if (raw + kTolerance < grid.delay) grid.delay -= interval;
    return grid;
  }
};

}  // namespace ZELM::QTX::internal
