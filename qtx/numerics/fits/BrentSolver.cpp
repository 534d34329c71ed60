#include "qtx/numerics/fits/BrentSolver.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace ZELM::QTX {
namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// No shorter step moves x.
double Spacing(double x) {
  const double magnitude = std::abs(x);
  return std::nextafter(magnitude, std::numeric_limits<double>::infinity()) - magnitude;
}

// The step, or one of the least useful length in its direction.
double AtLeast(double leastStep, double step) {
  if (std::abs(step) >= leastStep) return step;
  return step > 0.0 ? leastStep : -leastStep;
}

struct Point {
  double x;
  double f;
};

// The step from the best point x to the vertex of the parabola through three points, as a fraction.
struct ParabolicStep {
  double numerator;
  double denominator;  // not negative

  ParabolicStep(Point x, Point w, Point v) {
    const double r = (x.x - w.x) * (x.f - v.f);
    const double q = (x.x - v.x) * (x.f - w.f);
    const double p = (x.x - v.x) * q - (x.x - w.x) * r;
    numerator = q > r ? -p : p;
    denominator = 2.0 * std::abs(q - r);
  }
};

// The step from b to the estimated zero, as a fraction whose numerator is not negative: by a secant
// through a and b, or by inverse quadratic interpolation where c is a third point.
struct InterpolatedStep {
  double numerator;
  double denominator;

  InterpolatedStep(Point a, Point b, Point c) {
    const double toC = c.x - b.x;
    const double ba = b.f / a.f;
    double p, q;
    if (a.x == c.x) {
      p = toC * ba;
      q = 1.0 - ba;
    } else {
      const double ac = a.f / c.f;
      const double bc = b.f / c.f;
      p = ba * (toC * ac * (ac - bc) - (b.x - a.x) * (bc - 1.0));
      q = (ac - 1.0) * (bc - 1.0) * (ba - 1.0);
    }
    numerator = std::abs(p);
    denominator = p > 0.0 ? -q : q;
  }
};

}  // namespace

void CBrentSolver::Minimize(double a, double b, const CDoubleFunctor& f, double tolerance,
                            double& xmin, int& error) const {
  error = CQTXError::QTX_OK;
  xmin = kNaN;
  if (!std::isfinite(b - a)) return;
  xmin = a;
  if (a == b) return;
  if (b < a) std::swap(a, b);

  // The interval from a to b closes in on the minimum. Near it the parabola through the best three
  // points leads there fast. Where it leads outside, or farther than a golden section of the larger
  // part would, that section is taken: it shrinks the interval whatever the function does.
  const double goldenSection = (3.0 - std::sqrt(5.0)) / 2.0;
  const double start = a + goldenSection * (b - a);
  Point x{start, f(start)};  // the best point so far,
  Point w = x;               // the second best
  Point v = x;               // and the one that w replaced
  for (;;) {
    const double leastStep = std::max(Spacing(x.x), tolerance / 3.0);
    const double margin = 2.0 * leastStep;
    const double middle = std::midpoint(a, b);
    if (std::abs(x.x - middle) + (b - a) / 2.0 <= margin) break;

    double step = goldenSection * (x.x < middle ? b - x.x : a - x.x);
    if (std::abs(x.x - w.x) >= leastStep) {
      const ParabolicStep parabola(x, w, v);
      const double p = parabola.numerator;
      const double q = parabola.denominator;
      if (std::abs(p) < std::abs(q * step) && p > (a - x.x + margin) * q &&
          p < (b - x.x - margin) * q) {
        step = p / q;
      }
    }
    const double next = x.x + AtLeast(leastStep, step);
    const Point u{next, f(next)};

    if (u.f <= x.f) {
      (u.x >= x.x ? a : b) = x.x;
      v = std::exchange(w, std::exchange(x, u));
    } else {
      (u.x < x.x ? a : b) = u.x;
      if (u.f <= w.f || w.x == x.x) {
        v = std::exchange(w, u);
      } else if (u.f <= v.f || v.x == x.x || v.x == w.x) {
        v = u;
      }
    }
  }
  xmin = x.x;
}

void CBrentSolver::FindRoot(double from, double to, const CDoubleFunctor& f, double tolerance,
                            double& root, int& error) const {
  error = CQTXError::QTX_OK;
  root = kNaN;
  if (!std::isfinite(to - from)) return;

  // The zero lies between b and c. An interpolated step towards it counts when it stays within
  // three quarters of the way to c and is less than half as long as the step before. Otherwise the
  // interval is halved, so that slow progress cannot last.
  Point a{from, f(from)};  // the previous best point,
  Point b{to, f(to)};      // the best one
  Point c = a;             // and the other end of the interval that holds the zero
  for (;;) {
    const double previousStep = b.x - a.x;
    if (std::abs(c.f) < std::abs(b.f)) {
      a = b;
      b = c;
      c = a;
    }
    const double leastStep = std::max(Spacing(b.x), tolerance / 2.0);
    double step = (c.x - b.x) / 2.0;
    if (std::abs(step) <= leastStep || b.f == 0.0) break;

    if (std::abs(previousStep) >= leastStep && std::abs(a.f) > std::abs(b.f)) {
      const InterpolatedStep interpolated(a, b, c);
      const double p = interpolated.numerator;
      const double q = interpolated.denominator;
      if (p < 0.75 * (c.x - b.x) * q - std::abs(leastStep * q) / 2.0 &&
          p < std::abs(previousStep * q / 2.0)) {
        step = p / q;
      }
    }
    a = b;
    b.x += AtLeast(leastStep, step);
    b.f = f(b.x);
    if ((b.f > 0.0 && c.f > 0.0) || (b.f < 0.0 && c.f < 0.0)) c = a;
  }
  root = b.x;
}

}  // namespace ZELM::QTX
