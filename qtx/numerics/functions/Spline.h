#pragma once

#include <cstddef>
#include <vector>

namespace ZELM::QTX {

// The interpolating cubic spline through nodes with strictly ascending x.
//
//   const CSpline spline;
//   std::vector<double> y2, values(positions.size());
//   spline.xy_spline(x, y, CSpline::kNaturalEnd, CSpline::kNaturalEnd, y2);
//   spline.xy_splint(x, y, y2, positions, values);
//
// Beyond the nodes the spline continues its end pieces; through a single node it is constant.
class CSpline {
 public:
  // As the slope at an end: the end is a natural one, where the second derivative is 0 and the
  // slope follows from the nodes. Every slope above 9.9e9 means the same.
  static constexpr double kNaturalEnd = 1e100;

  // The second derivative y2 of the spline at every node, for the slopes yp1 at the first and ypn
  // at the last node. Second derivatives that are not finite, or no more than rounding leaves of a
  // straight line, count as 0. Returns 1, or CSPLINE_NODES_MISSING without nodes or with fewer y
  // than x.
  int xy_spline(const std::vector<double>& x, const std::vector<double>& y, double yp1, double ypn,
                std::vector<double>& y2) const;

  // The spline at one position. Returns 1, CSPLINE_COEFFICIENTS_MISSING when the three tables
  // differ in length or CSPLINE_NODES_MISSING when they are empty; *y is 0 then.
  int xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                const std::vector<double>& y2a, double x, double* y) const;

  // The spline at many positions, fastest when they ascend. y must not be empty. Returns 1, or with
  // zeros in y CSPLINE_NODES_MISSING when one of the vectors is empty and
  // CSPLINE_COEFFICIENTS_MISSING when ya or y2a is shorter than xa.
  int xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                const std::vector<double>& y2a, const std::vector<double>& x,
                std::vector<double>& y) const;

  // The same over plain arrays of `count` entries. Returns 1 always, and writes nothing when a
  // table is missing or short.
  int xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                const std::vector<double>& y2a, const double* x, double* y,
                std::size_t count) const;
};

}  // namespace ZELM::QTX
