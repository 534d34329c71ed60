#include "qtx/numerics/Integration.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <utility>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {
namespace {

// The abscissae are an array, or these.
struct DataPoints {
  double operator[](std::size_t i) const { return static_cast<double>(i); }
};

// The integral of the parabola through three points, 0 when the middle one stands on another.
template <class Abscissae>
double UnderParabola(Abscissae x, const double* y) {
  const double h0 = x[1] - x[0];
  const double h1 = x[2] - x[1];
  if (h0 == 0.0 || h1 == 0.0) return 0.0;
  const double sum = h0 + h1;
  return sum / 6.0 *
         ((2.0 - h1 / h0) * y[0] + sum / h0 * (sum / h1) * y[1] + (2.0 - h0 / h1) * y[2]);
}

// The method of Gill and Miller over at least four points: each interval is integrated under the
// cubic through the two points on either side of it, the first and last ones under the cubic of
// their neighbour. The next term of Newton's formula follows from the fourth differences; it is
// added to the integral, and is the estimate of the error.
template <class Abscissae>
int UnderCubics(Abscissae x, const double* y, unsigned int n, double& integral, double& error) {
  integral = error = 0.0;
  const bool isAscending = x[1] > x[0];
  const auto isInOrder = [=](double width) { return isAscending ? width > 0.0 : width < 0.0; };

  // Widths h and divided differences d, e, t, q of rising order; the numbers count from the first
  // of three neighbouring intervals, whose middle one is being integrated.
  double h0 = x[1] - x[0];
  double h1 = x[2] - x[1];
  if (!isInOrder(h0) || !isInOrder(h1)) {
    return CQTXError::CINTEGRATION_POINTS_NOT_STRICTLY_MONOTONE;
  }
  double d1 = (y[2] - y[1]) / h1;
  const double d0 = (y[1] - y[0]) / h0;
  double e0 = (d1 - d0) / (h0 + h1);
  double t = 0.0;
  double q = 0.0;
  double sum = 0.0;
  double correction = 0.0;
  double weight = 0.0;  // of the next fourth difference, from the intervals before
  double widthBefore = 0.0;

  for (std::size_t k = 1; k + 2 < n; ++k) {
    const double h2 = x[k + 2] - x[k + 1];
    if (!isInOrder(h2)) return CQTXError::CINTEGRATION_POINTS_NOT_STRICTLY_MONOTONE;
    const double d2 = (y[k + 2] - y[k + 1]) / h2;
    const double e1 = (d2 - d1) / (h1 + h2);
    const double lastT = std::exchange(t, (e1 - e0) / (h0 + h1 + h2));
    if (k == 1) {
      sum = h0 * (y[0] + h0 * (d0 / 2.0 - h0 * (e0 / 6.0 - (h0 + 2.0 * h1) * t / 12.0)));
      weight = -h0 * h0 * h0 * (h0 * (3.0 * h0 + 5.0 * h2) + 10.0 * h1 * (h0 + h1 + h2)) / 60.0;
    } else {
      q = (t - lastT) / (widthBefore + h0 + h1 + h2);
    }

    sum += h1 * ((y[k] + y[k + 1]) / 2.0 - h1 * h1 * (e0 + e1 + (h0 - h2) * t) / 12.0);
    const double ownWeight =
        h1 * h1 * h1 * (2.0 * h1 * h1 + 5.0 * (h1 * (h0 + h2) + 2.0 * h0 * h2)) / 120.0;
    correction += (ownWeight + weight) * q;
    weight = k == 1 ? weight + 2.0 * ownWeight : ownWeight;

    widthBefore = std::exchange(h0, std::exchange(h1, h2));
    d1 = d2;
    e0 = e1;
  }

  // The last interval is h1 now, with h0 and widthBefore before it.
  sum += h1 * (y[n - 1] - h1 * (d1 / 2.0 + h1 * (e0 / 6.0 + (2.0 * h0 + h1) * t / 12.0)));
  correction -= h1 * h1 * h1 * q *
                (h1 * (3.0 * h1 + 5.0 * widthBefore) + 10.0 * h0 * (widthBefore + h0 + h1)) / 60.0;
  correction += weight * q;
  integral = sum + correction;
  error = correction;
  return CQTXError::QTX_OK;
}

template <class Abscissae>
int Integrate(Abscissae x, const double* y, unsigned int n, double& integral, double& error) {
  if (n >= 4) return UnderCubics(x, y, n, integral, error);
  integral = n == 3 ? UnderParabola(x, y) : n == 2 ? (x[1] - x[0]) * (y[0] + y[1]) / 2.0 : 0.0;
  error = 0.0;
  return CQTXError::QTX_OK;
}

}  // namespace

int CIntegration::DiscrIntegr(const std::vector<double>& x, const std::vector<double>& y,
                              unsigned int n, double& integral, double& error) const {
  if (n == 0) return CQTXError::UNKNOWN;
  return DiscrIntegrRange(x, y, 0, n - 1, integral, error);
}

int CIntegration::DiscrIntegrRange(const std::vector<double>& x, const std::vector<double>& y,
                                   unsigned int i1, unsigned int i2, double& integral,
                                   double& error) const {
  if (x.size() != y.size()) return CQTXError::CINTEGRATION_DIFFERENT_LENGTH;
  if (i1 >= x.size() || i2 >= x.size()) return CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE;
  const auto [first, last] = std::minmax(i1, i2);
  const int status =
      Integrate(x.data() + first, y.data() + first, last - first + 1, integral, error);
  if (i2 < i1) integral = -integral;
  return status;
}

int CIntegration::DiscrIntegrRange(const std::vector<double>& y, unsigned int i1, unsigned int i2,
                                   double& integral, double& error) const {
  if (i1 >= y.size() || i2 >= y.size()) return CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE;
  const auto [first, last] = std::minmax(i1, i2);
  const int status = Integrate(DataPoints(), y.data() + first, last - first + 1, integral, error);
  if (i2 < i1) integral = -integral;
  return status;
}

int CIntegration::DiscrIntegrFourPoint(const double* x, const double* y, unsigned int n,
                                       double& integral, double& error) const {
  integral = error = 0.0;
  if (x == nullptr || y == nullptr || n < 4) return CQTXError::CINTEGRATION_NOT_ENOUGH_POINTS;
  return UnderCubics(x, y, n, integral, error);
}

int CIntegration::TrapezIntegrOverIndex(const std::vector<double>& y, unsigned int i1,
                                        unsigned int i2, double& integral, double& error) const {
  if (i1 >= y.size() || i2 >= y.size()) return CQTXError::CINTEGRATION_INDICES_OUT_OF_RANGE;
  const bool isReversed = i2 < i1;
  if (isReversed) std::swap(i1, i2);
  integral = std::accumulate(y.begin() + i1, y.begin() + i2, 0.5 * (y[i2] - y[i1]));
  if (isReversed) integral = -integral;
  error = 0.0;
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
