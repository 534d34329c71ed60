#include "qtx/numerics/fits/MedFit.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Guarded.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/internal/LeastSquaresLine.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

std::span<const double> FirstOf(const std::vector<double>& values, int n) {
  return {values.data(), std::min(values.size(), static_cast<std::size_t>(std::max(n, 0)))};
}

// The line of a given slope through the median of the points.
class LineThroughMedian {
 public:
  LineThroughMedian(std::span<const double> x, std::span<const double> y)
      : m_x(x), m_y(y), m_points(x.size()) {}

  // Puts the line at the slope. Gives the rate at which the sum of absolute deviations falls with
  // the slope: half the points lie above the line and half below, so it is the sum of x above less
  // that below. Points on the line complete the halves; whichever way they are split, the result
  // has the sign that leads to the best slope.
  double Set(double slope) {
    m_slope = slope;
    for (std::size_t i = 0; i < m_points.size(); ++i) {
      m_points[i] = {m_y[i] - slope * m_x[i], m_x[i] - m_x[0]};
    }
    const auto byResidual = [](const Point& p, const Point& q) {
      return AscendingNaNLast()(p.residual, q.residual);
    };
    const auto middle = m_points.begin() + m_points.size() / 2;
    std::nth_element(m_points.begin(), middle, m_points.end(), byResidual);
    const bool hasMiddlePoint = m_points.size() % 2 == 1;
    m_intercept = middle->residual;
    if (!hasMiddlePoint) {
      const auto below = std::max_element(m_points.begin(), middle, byResidual);
      m_intercept = 0.5 * (m_intercept + below->residual);
    }

    double balance = 0.0;
    m_deviation = 0.0;
    for (auto p = m_points.begin(); p != middle; ++p) {
      balance -= p->x;
      m_deviation += m_intercept - p->residual;
    }
    for (auto p = middle + hasMiddlePoint; p != m_points.end(); ++p) {
      balance += p->x;
      m_deviation += p->residual - m_intercept;
    }
    return balance;
  }

  double Slope() const { return m_slope; }
  double Intercept() const { return m_intercept; }
  double MeanDeviation() const { return m_deviation / static_cast<double>(m_points.size()); }

 private:
  struct Point {
    double residual;
    double x;
  };
  std::span<const double> m_x;
  std::span<const double> m_y;
  std::vector<Point> m_points;
  double m_slope = 0.0;
  double m_intercept = 0.0;
  double m_deviation = 0.0;
};

// Leaves the line at the slope of the smallest deviation, or within the tolerance of it.
void FindBestSlope(LineThroughMedian& line, double slope, double standardError) {
  const double fall = line.Set(slope);
  double step = std::copysign(3.0 * standardError, fall);
  if (fall == 0.0 || slope + step == slope) return;

  // Points far from all others can put the best slope very many steps away: the step grows.
  double next = slope + step;
  while (line.Set(next) * fall > 0.0) {
    step *= 2.0;
    if (!std::isfinite(next + step)) return;
    slope = next;
    next += step;
  }
  while (std::abs(next - slope) > 0.01 * standardError) {
    const double middle = std::midpoint(slope, next);
    if (middle == slope || middle == next) return;
    const double fallAtMiddle = line.Set(middle);
    if (fallAtMiddle == 0.0) return;
    (fallAtMiddle * fall > 0.0 ? slope : next) = middle;
  }
}

}  // namespace

double CMedFit::select(unsigned int k, unsigned int n, double* arr) const {
  if (n == 0 || arr == nullptr) return 0.0;
  double* const selected = arr + std::clamp(k, 1u, n) - 1;
  std::nth_element(arr, selected, arr + n, AscendingNaNLast());
  return *selected;
}

int CMedFit::medfit(const std::vector<double>& v, int n, double* quantile, double* meanAbsDev,
                    double level) const {
  if (meanAbsDev == nullptr) return CQTXError::CDISTRIBUTIONS_ARRAY;
  const int status = medfit(v, n, quantile, level);
  if (status == CQTXError::QTX_OK) *meanAbsDev = MeanAbsoluteDeviation(FirstOf(v, n), *quantile);
  return status;
}

int CMedFit::medfit(const std::vector<double>& v, int n, double* quantile, double level) const {
  if (quantile == nullptr) return CQTXError::CDISTRIBUTIONS_ARRAY;
  if (!(level >= 0.0 && level <= 1.0)) return CQTXError::CENTRALSERVICES_MEDIANLEVEL;
  int status = CQTXError::QTX_OK;
  Guarded(status, CQTXError::CENTRALSERVICES_ALLOC, [&] {
    std::vector<double> scratch;
    *quantile = Quantile(FirstOf(v, n), level, scratch);
  });
  return status;
}

int CMedFit::medfit(const std::vector<double>& x, const std::vector<double>& y, int n, double* a,
                    double* b, double* absDev) const {
  if (a == nullptr || b == nullptr || absDev == nullptr || x.size() != y.size() || n < 1 ||
      static_cast<std::size_t>(n) > x.size()) {
    return CQTXError::CDISTRIBUTIONS_ARRAY;
  }
  int status = CQTXError::QTX_OK;
  Guarded(status, CQTXError::CENTRALSERVICES_ALLOC, [&] {
    LineThroughMedian line(FirstOf(x, n), FirstOf(y, n));
    const LeastSquaresLine start(FirstOf(x, n), FirstOf(y, n));
    const double standardError = std::sqrt(start.residuals / (n * start.sxx));
    if (std::isfinite(standardError)) {
      FindBestSlope(line, start.Slope(), standardError);
    } else {
      line.Set(0.0);
      status = CQTXError::CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED;
    }
    *a = line.Intercept();
    *b = line.Slope();
    *absDev = line.MeanDeviation();
  });
  return status;
}

}  // namespace ZELM::QTX
