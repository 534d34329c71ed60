#include "qtx/numerics/fits/PolynomFit.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// The x of a fit, scaled to magnitudes up to 1. On request, a range far from zero is moved there
// first, or its powers would hardly differ; unless the degree is so high that the coefficients of
// the powers of x could not hold the result, or the points so few that many polynomials pass
// through them.
class PowerAxis {
 public:
  PowerAxis(std::span<const double> x, std::size_t terms, bool movesToZero)
      : m_scale(ScaleForPowers(x)) {
    constexpr double kFar = 10.0, kMostLost = 1e12;
    const auto [low, high] = std::ranges::minmax(x);
    const double centre = 0.5 * low + 0.5 * high, halfRange = 0.5 * high - 0.5 * low;
    const double distance = std::abs(centre) / halfRange;
    if (movesToZero && x.size() >= terms && halfRange > 0.0 && distance > kFar &&
        std::pow(distance, terms - 1.0) < kMostLost) {
      m_centre = centre;
      m_scale = 1.0 / halfRange;
    }
  }

  double operator()(double x) const { return (x - m_centre) * m_scale; }

  // Turns the coefficients of the powers on this axis into those of the powers of x.
  void ToPowersOfX(std::span<double> coefficients) const {
    double power = 1.0;
    for (double& coefficient : coefficients) {
      coefficient *= power;
      power *= m_scale;
    }
    if (m_centre == 0.0) return;
    for (std::size_t first = 1; first < coefficients.size(); ++first) {
      for (std::size_t k = coefficients.size() - 1; k >= first; --k) {
        coefficients[k - 1] -= m_centre * coefficients[k];
      }
    }
  }

 private:
  double m_centre = 0.0;
  double m_scale;
};

}  // namespace

internal::PowerFit::PowerFit(std::span<const double> x, std::span<const double> y,
                             std::span<const double> sigma, std::size_t terms, bool movesToZero)
    : coefficients(terms), errors(terms) {
  if (x.empty()) return;
  const PowerAxis axis(x, terms, movesToZero);
  Matrix design(x.size(), terms);
  std::vector<double> values(x.size());
  for (std::size_t i = 0; i < x.size(); ++i) {
    values[i] = y[i] / sigma[i];
    double power = 1.0 / sigma[i];
    for (std::size_t k = 0; k < terms; ++k, power *= axis(x[i])) design(i, k) = power;
  }

  SingularValueDecomposition decomposition;
  if (!AllFinite(values) || !decomposition.DecomposeThin(design)) return;
  decomposition.DropValuesBelow(1e-8);
  decomposition.Solve(values, coefficients);
  axis.ToPowersOfX(coefficients);
  // The columns of V vary independently, each with the variance 1 / w^2.
  for (std::size_t k = 0; k < decomposition.w.size(); ++k) {
    if (decomposition.w[k] == 0.0) continue;
    const std::span<double> direction = decomposition.v.Column(k);
    axis.ToPowersOfX(direction);
    for (std::size_t j = 0; j < terms; ++j) {
      errors[j] = std::hypot(errors[j], direction[j] / decomposition.w[k]);
    }
  }
  isFitted = AllFinite(coefficients);
  if (!isFitted) coefficients = errors = std::vector<double>(terms);
}

void CPolynomFit::DoPolynomFit(const std::vector<double>& x, const std::vector<double>& y,
                               int degree, std::vector<double>& coefficients,
                               std::vector<double>& errors, int& status) {
  DoPolynomFitSigma(x, y, std::vector<double>(x.size(), 1.0), degree, coefficients, errors, status);
}

void CPolynomFit::DoPolynomFitSigma(const std::vector<double>& x, const std::vector<double>& y,
                                    const std::vector<double>& sigma, int degree,
                                    std::vector<double>& coefficients, std::vector<double>& errors,
                                    int& status) {
  const std::size_t points = std::min(x.size(), y.size());
  const std::size_t terms = degree < 0 ? 0 : static_cast<std::size_t>(degree) + 1;
  coefficients.assign(terms, 0.0);
  status = CQTXError::CDISTRIBUTIONS_ARRAY;
  if (points == 0 || sigma.size() < points || terms == 0) return;

  const PowerFit fit({x.data(), points}, y, sigma, terms, true);
  coefficients = fit.coefficients;
  errors = fit.errors;
  status = fit.isFitted ? CQTXError::QTX_OK : CQTXError::UNKNOWN;
  int functionStatus;
  m_function.Init(CFunction::FM_POLYNOM, {x[0], x[points - 1]}, coefficients, functionStatus);
}

// The standard deviation of a point grows with its distance from the curve: from 1 on the curve to
// 3 where the square of the distance is twice the median of all, and beyond in proportion to it.
// The fit is repeated with them until they settle.
void CPolynomFit::DoRobustPolynomFit(const std::vector<double>& x, const std::vector<double>& y,
                                     std::vector<double>& sigma, int degree,
                                     std::vector<double>& coefficients, std::vector<double>& errors,
                                     int& status) {
  constexpr int kMaxIterations = 200;
  constexpr double kConvergedChange = 1e-6;  // mean relative change of a standard deviation

  const std::size_t points = x.size();
  status = CQTXError::CDISTRIBUTIONS_ARRAY;
  if (points == 0 || y.size() != points || sigma.size() != points) return;

  const ResidualLimits limits(y);
  std::vector<double> deviations = sigma;
  const auto fit = [&] {
    double sum = 0.0;
    for (double deviation : deviations) sum += 1.0 / deviation;
    for (double& deviation : deviations) deviation *= sum;
    DoPolynomFitSigma(x, y, deviations, degree, coefficients, errors, status);
    return status == CQTXError::QTX_OK;
  };

  std::vector<double> squares, scratch;
  for (int iteration = 0; iteration < kMaxIterations; ++iteration) {
    const std::vector<double> before = deviations;
    if (!fit()) return;

    Eval(x, squares);
    double chiSquare = 0.0;
    for (std::size_t i = 0; i < points; ++i) {
      squares[i] = (y[i] - squares[i]) * (y[i] - squares[i]);
      chiSquare += squares[i] / (deviations[i] * deviations[i]);
    }
    chiSquare /= static_cast<double>(points);
    if (chiSquare <= limits.exactFit) break;

    // More than half of the points may lie exactly on the curve.
    const double median = std::max(Quantile(squares, 0.5, scratch), DBL_MIN);
    double change = 0.0;
    for (std::size_t i = 0; i < points; ++i) {
      const bool isOutlier = squares[i] >= std::max(2.0 * median, limits.leastOutlier);
      deviations[i] = isOutlier ? std::sqrt(squares[i] / chiSquare)
                                : 1.0 + std::sqrt(2.0 * squares[i] / median);
      change += std::abs(deviations[i] / before[i] - 1.0);
    }
    if (change <= kConvergedChange * static_cast<double>(points)) break;
  }
  if (!fit()) return;
  std::ranges::transform(deviations, sigma.begin(), [](double d) { return 1.0 / d; });
}

internal::ResidualLimits::ResidualLimits(std::span<const double> y) {
  constexpr double kExactFit = 1e-16, kLeastOutlier = 1e-6;
  double largest = 0.0;
  for (const double value : y) largest = std::max(largest, std::abs(value));
  const double unit = largest < 1.0 ? 1e-5 * largest : 1.0;
  exactFit = kExactFit * unit * unit;
  leastOutlier = kLeastOutlier * unit * unit;
}

double internal::ScaleForPowers(std::span<const double> x) {
  double largest = 0.0;
  for (double value : x) largest = std::max(largest, std::abs(value));
  return largest > 0.0 ? 1.0 / largest : 1.0;
}

}  // namespace ZELM::QTX
