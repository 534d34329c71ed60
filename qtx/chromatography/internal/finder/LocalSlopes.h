#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "qtx/chromatography/internal/finder/Chromatogram.h"

namespace ZELM::QTX::internal {

// The standard error that the slope of a least-squares line is expected to have over so many points
// at distances of 1, in Gaussian noise of standard deviation 1.
double ExpectedSlopeError(std::int64_t points);

// The slopes of least-squares lines through a window that moves along a trace, and their standard
// errors, both as changes from one point to the next. The cost does not grow with the window.
class LocalSlopes {
 public:
  // All slopes and errors become 0.
  void Restart(std::size_t pointCount);

  // Every point of the range gets those of the window around it, or of the nearest window that lies
  // within the range. Windows have three points or more.
  void Fit(std::span<const double> times, std::span<const double> values, PointRange range,
           std::int64_t length);

  std::vector<double> slopes;
  std::vector<double> errors;

 private:
  struct Sums {
    double x = 0.0, y = 0.0, xx = 0.0, xy = 0.0, yy = 0.0;

    static Sums OfPoint(double x, double y) { return {x, y, x * x, x * y, y * y}; }
    Sums operator+(const Sums& b) const {
      return {x + b.x, y + b.y, xx + b.xx, xy + b.xy, yy + b.yy};
    }
  };

  void Store(std::int64_t centre, const Sums& sums, double count, double spacing);

  std::vector<Sums> m_leftSums;
};

}  // namespace ZELM::QTX::internal
