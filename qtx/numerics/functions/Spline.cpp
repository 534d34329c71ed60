/*
 * Computes the second derivatives of a cubic spline and evaluates the spline from them. The caller
 * first runs xy_spline on ascending nodes, keeps its y2 and passes it to xy_splint with the same
 * nodes. Failures come back as error codes, not as exceptions.
 */
#include "qtx/numerics/functions/Spline.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// An end slope above this limit means that none is given; the second derivative at that end is
// then 0.
constexpr double kLargestSlope = 9.9e9;

}  // namespace

// Needs at least two nodes, with no two equal, and room for one number per node in curvature and
// u.
void internal::SplineSecondDerivatives(std::span<const double> x, std::span<const double> y,
                                       double firstSlope, double lastSlope,
                                       std::span<double> curvature, std::span<double> u) {
  const std::size_t n = x.size();
  const auto chord = [&](std::size_t i) { return (y[i + 1] - y[i]) / (x[i + 1] - x[i]); };
  double highest = 0.0;
  for (const double value : y) {
    // An infinite value would raise the threshold below to infinity and flatten the whole spline.
    if (std::isfinite(value)) highest = std::max(highest, std::abs(value));
  }
  // Sets bends to 0 that are too small to tell from rounding, and those that are not finite. With
  // a highest value of 1000 and a span of 2, anything up to 1e-9 / 4 = 2.5e-10 vanishes.
  const auto withoutRounding = [&](double secondDerivative, std::size_t i) {
    constexpr double kRounding = 1e-12;  // of the highest value, over the span around the node
    const double span = x[std::min(i + 1, n - 1)] - x[std::max<std::size_t>(i, 1) - 1];
    const double bend = std::abs(secondDerivative) * span * span;
    return std::isfinite(bend) && bend > kRounding * highest ? secondDerivative : 0.0;
  };

  // The tridiagonal system, solved by elimination (factors in curvature, right side in u) and
  // back-substitution.
  curvature[0] = u[0] = 0.0;
  if (!(firstSlope > kLargestSlope)) {
    curvature[0] = -0.5;
    u[0] = 3.0 / (x[1] - x[0]) * (chord(0) - firstSlope);
  }
  for (std::size_t i = 1; i + 1 < n; ++i) {
    const double span = x[i + 1] - x[i - 1];
    const double share = (x[i] - x[i - 1]) / span;
    // With ascending nodes the factors stay between -1 and 0, so the pivot is above 1 and no rows
    // need to be exchanged.
    const double pivot = share * curvature[i - 1] + 2.0;
    curvature[i] = (share - 1.0) / pivot;
    // For the values 0, 1, 0 at 0, 1, 2 with free ends, the share is 0.5, the pivot 2 and the
    // factor -0.25, and u becomes 6 * (-2) / 2 / 2 = -3. Back-substitution then leaves 0, -3, 0.
    u[i] = withoutRounding((6.0 * (chord(i) - chord(i - 1)) / span - share * u[i - 1]) / pivot, i);
  }
  double qn = 0.0;
  double un = 0.0;
  if (!(lastSlope > kLargestSlope)) {
    qn = 0.5;
    un = 3.0 / (x[n - 1] - x[n - 2]) * (lastSlope - chord(n - 2));
  }
  curvature[n - 1] = (un - qn * u[n - 2]) / (qn * curvature[n - 2] + 1.0);
  // Must run downwards: curvature[k] still holds its factor, while curvature[k + 1] is already a
  // second derivative.
  for (std::size_t k = n - 1; k-- > 0;) {
    curvature[k] = withoutRounding(curvature[k] * curvature[k + 1] + u[k], k);
  }
}

int CSpline::xy_spline(const std::vector<double>& x, const std::vector<double>& y, double yp1,
                       double ypn, std::vector<double>& y2) const {
  const std::size_t n = x.size();
  if (n == 0 || y.size() < n) {
    y2.clear();
    return CQTXError::CSPLINE_NODES_MISSING;
  }
  // The result is built apart from y2, so y2 may be the same vector as x or y. A single node gets
  // 0.
  std::vector<double> curvature(n, 0.0);
  if (n > 1) {
    std::vector<double> scratch(n);
    SplineSecondDerivatives(x, y, yp1, ypn, curvature, scratch);
  }
  y2 = std::move(curvature);
  return CQTXError::QTX_OK;
}

int CSpline::xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                       const std::vector<double>& y2a, double x, double* y) const {
  *y = 0.0;
  // The lengths must be equal here, while the overload for many positions also accepts longer ya
  // and y2a.
  if (ya.size() != xa.size() || y2a.size() != xa.size()) {
    return CQTXError::CSPLINE_COEFFICIENTS_MISSING;
  }
  if (xa.empty()) return CQTXError::CSPLINE_NODES_MISSING;
  CubicCursor cursor;
  *y = SplineCurve{xa, ya, y2a}.Value(x, cursor);
  return CQTXError::QTX_OK;
}

int CSpline::xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                       const std::vector<double>& y2a, const std::vector<double>& x,
                       std::vector<double>& y) const {
  // An empty y counts as missing too, so the caller has to give it some length beforehand. A y
  // longer than x keeps its surplus values.
  const bool isMissing = x.empty() || y.empty() || xa.empty() || ya.empty() || y2a.empty();
  if (isMissing || ya.size() < xa.size() || y2a.size() < xa.size()) {
    y.assign(x.size(), 0.0);
    return isMissing ? CQTXError::CSPLINE_NODES_MISSING : CQTXError::CSPLINE_COEFFICIENTS_MISSING;
  }
  if (y.size() < x.size()) y.resize(x.size());
  return xy_splint(xa, ya, y2a, x.data(), y.data(), x.size());
}

int CSpline::xy_splint(const std::vector<double>& xa, const std::vector<double>& ya,
                       const std::vector<double>& y2a, const double* x, double* y,
                       std::size_t count) const {
  if (xa.empty() || ya.size() < xa.size() || y2a.size() < xa.size()) return CQTXError::QTX_OK;
  const SplineCurve curve{xa, ya, y2a};
  // One cursor serves all positions, so it can carry what it found from one to the next.
  CubicCursor cursor;
  for (std::size_t i = 0; i < count; ++i) y[i] = curve.Value(x[i], cursor);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
