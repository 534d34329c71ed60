/*
 * Sets up polynomial elements so that little is left to calculate outside their range. The
 * coefficients come from y and the range from x; the constructors then evaluate the polynomial at
 * both ends and store shifts or tangents, from which the function goes on. These stored numbers
 * are not updated later, so range and exponents must be final before they are calculated.
 */
#include "qtx/numerics/functions/internal/PolynomialElements.h"

#include <algorithm>
#include <utility>

namespace ZELM::QTX {

using namespace internal;

namespace {

// x to the power, without the general formula for the powers that calibrations use.
double Power(double x, double exponent) {
  if (exponent == 0.0) return 1.0;
  if (exponent == 0.5) return std::sqrt(x);
  if (exponent == 1.0) return x;
  return std::pow(x, exponent);
}

}  // namespace

Polynomial::Polynomial(std::vector<double> coefficients) : m_coefficients(std::move(coefficients)) {
  // Value starts from the last coefficient, so there has to be one.
  if (m_coefficients.empty()) m_coefficients = {0.0};
}

PolynomialElement::PolynomialElement(const std::vector<double>& x, const std::vector<double>& y)
    : m_polynomial(y) {
  if (!x.empty()) m_xValues = {x.front(), x.back()};
}

ExtendedPolynomialElement::ExtendedPolynomialElement(const std::vector<double>& x,
                                                     const std::vector<double>& y)
    : PolynomialElement(x, y) {
  if (x.size() >= 2) m_range = {x[0], x[1]};
}

// If the polynomial gives 103 at the upper end 100, the shift is 3; with decay 1, x = 101 gives
// 101 + 3 exp(-1), about 102.1.
CSpec1dIntPolynomElemKWBExt::CSpec1dIntPolynomElemKWBExt(const std::vector<double>& x,
                                                         const std::vector<double>& y)
    : ExtendedPolynomialElement(x, y),
      m_decay(x.size() >= 3 ? x[2] : 1.0),
      m_shiftAtLow(m_polynomial.Value(m_range.low) - m_range.low),
      m_shiftAtHigh(m_polynomial.Value(m_range.high) - m_range.high) {}

CSpec1dRealPolynomElemXDerivExt::CSpec1dRealPolynomElemXDerivExt(const std::vector<double>& x,
                                                                 const std::vector<double>& y,
                                                                 const std::vector<int>& flags)
    : ExtendedPolynomialElement(x, y) {
  if (flags.size() >= 4) {
    // The cast keeps 1 / 2 from becoming 0 in integer division. A denominator below 1 leaves the
    // default.
    if (flags[1] >= 1) m_a = static_cast<double>(flags[0]) / flags[1];
    if (flags[3] >= 1) m_b = static_cast<double>(flags[2]) / flags[3];
  }
  m_range = {1e-10, 1.0};
  if (x.size() == 2) {
    // The ends may come in either order: {4, -1} gives the range 0 to 4.
    const auto [low, high] = std::minmax(x[0], x[1]);
    m_range = {std::max(0.0, low), std::max(0.0, high)};
  }
  m_atLow = TangentAt(m_range.low);
  m_atHigh = TangentAt(m_range.high);
}

double CSpec1dRealPolynomElemXDerivExt::ValueInside(double x) const {
  // With a low end of 0, the margin of the range lets in x slightly below 0, where a real power
  // would be NaN.
  if (!(x > 0.0)) return m_polynomial.Value(0.0);
  const double t = Power(x, m_b);
  return Power(t, m_a) * m_polynomial.Value(t);
}

double CSpec1dRealPolynomElemXDerivExt::SlopeInside(double x) const {
  if (!(x > 0.0)) return m_b * m_polynomial.Derivative(0.0);
  const double t = Power(x, m_b);
  // Each term c_k x^(b (k + a)) has the slope b (k + a) c_k t^(k + a) / x. For 2 sqrt(x) at x = 4,
  // t is 2 and the slope 0.5 * 1 * 4 / 4 = 0.5.
  return m_b * Power(t, m_a) * m_polynomial.WeightedValue(t, m_a) / x;
}

}  // namespace ZELM::QTX
