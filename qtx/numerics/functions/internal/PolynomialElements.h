#pragma once

#include <cmath>
#include <vector>

#include "qtx/numerics/functions/internal/InverseSearch.h"

namespace ZELM::QTX {

namespace internal {

// Elements of a function that is a polynomial. y holds its coefficients, the constant first; x,
// where it matters, begins with the lower and the upper end of the range in which the polynomial
// holds. The elements differ in how the function goes on outside that range.

class Polynomial {
 public:
  // Without coefficients the polynomial is 0.
  explicit Polynomial(std::vector<double> coefficients);

  double Value(double x) const {
    double sum = m_coefficients.back();
    for (std::size_t k = m_coefficients.size() - 1; k-- > 0;) sum = sum * x + m_coefficients[k];
    return sum;
  }

  // The sum of (k + offset) c_k x^k.
  double WeightedValue(double x, double offset) const {
    double sum = 0.0;
    for (std::size_t k = m_coefficients.size(); k-- > 0;) {
      sum = sum * x + (static_cast<double>(k) + offset) * m_coefficients[k];
    }
    return sum;
  }

  double Derivative(double x) const {
    double sum = 0.0;
    for (std::size_t k = m_coefficients.size(); k-- > 1;) {
      sum = sum * x + static_cast<double>(k) * m_coefficients[k];
    }
    return sum;
  }

 private:
  std::vector<double> m_coefficients;  // at least one
};

// Ends that count within 1e-10. Unbounded unless given.
struct PolynomialRange {
  double low = -0x1p1023;
  double high = 0x1p1023;

  bool Contains(double x) const {
    constexpr double kMargin = 1e-10;
    return low - kMargin <= x && x <= high + kMargin;
  }
};

class PolynomialElement {
 public:
  // The first and the last entry of x.
  std::vector<double> GetXValues() const { return m_xValues; }

 protected:
  PolynomialElement(const std::vector<double>& x, const std::vector<double>& y);

  Polynomial m_polynomial;

 private:
  std::vector<double> m_xValues;
};

}  // namespace internal

// The polynomial for all x.
class CSpec1dIntPolynomElemXAll : public internal::PolynomialElement {
 public:
  CSpec1dIntPolynomElemXAll(const std::vector<double>& x, const std::vector<double>& y)
      : internal::PolynomialElement(x, y) {}

  double Value(double x) const { return m_polynomial.Value(x); }
  double Derivative(double x) const { return m_polynomial.Derivative(x); }
};

namespace internal {

// A polynomial with a range. In a row of inverses, those after the first are searched less closely
// and may lie a little outside the range of the search.
class ExtendedPolynomialElement : public PolynomialElement {
 public:
  static constexpr InverseRule kRuleOfOtherInverses{
      .relative = 1e-10, .leastTarget = 1.0, .maxNewtonSteps = 100, .mayLeaveRange = true};

 protected:
  ExtendedPolynomialElement(const std::vector<double>& x, const std::vector<double>& y);

  PolynomialRange m_range;  // unbounded when x has fewer than two entries
};

}  // namespace internal

// Outside the range f(x) = x: a correction that ends there.
class CSpec1dIntPolynomElemXCopyExt : public internal::ExtendedPolynomialElement {
 public:
  CSpec1dIntPolynomElemXCopyExt(const std::vector<double>& x, const std::vector<double>& y)
      : internal::ExtendedPolynomialElement(x, y) {}

  double Value(double x) const { return m_range.Contains(x) ? m_polynomial.Value(x) : x; }
  double Derivative(double x) const {
    return m_range.Contains(x) ? m_polynomial.Derivative(x) : 1.0;
  }
};

// A correction that fades out: outside the range, the shift f(end) - end of the nearer end shrinks
// with the distance from it as exp(-decay distance^2). The decay is the third entry of x, else 1.
class CSpec1dIntPolynomElemKWBExt : public internal::ExtendedPolynomialElement {
 public:
  CSpec1dIntPolynomElemKWBExt(const std::vector<double>& x, const std::vector<double>& y);

  double Value(double x) const {
    return m_range.Contains(x) ? m_polynomial.Value(x) : x + ShiftOutside(x);
  }
  double Derivative(double x) const {
    if (m_range.Contains(x)) return m_polynomial.Derivative(x);
    return 1.0 - 2.0 * m_decay * (x - NearerEnd(x)) * ShiftOutside(x);
  }

 private:
  double NearerEnd(double x) const { return x < m_range.low ? m_range.low : m_range.high; }
  double ShiftOutside(double x) const {
    const double distance = x - NearerEnd(x);
    return (x < m_range.low ? m_shiftAtLow : m_shiftAtHigh) *
           std::exp(-m_decay * distance * distance);
  }

  double m_decay;
  double m_shiftAtLow;
  double m_shiftAtHigh;
};

// A polynomial in a real power of x, f(x) = t^a (c0 + c1 t + c2 t^2 + ...) with t = x^b, continued
// outside the range along its tangents at the ends. The flags are the fractions a = flags[0] /
// flags[1] and b = flags[2] / flags[3]; without them a = 0 and b = 1. Powers need a range that is
// not negative: negative ends count as 0. Unless x has just two entries, the range is from 1e-10
// to 1.
class CSpec1dRealPolynomElemXDerivExt : public internal::ExtendedPolynomialElement {
 public:
  CSpec1dRealPolynomElemXDerivExt(const std::vector<double>& x, const std::vector<double>& y,
                                  const std::vector<int>& flags);

  double Value(double x) const {
    if (m_range.Contains(x)) return ValueInside(x);
    const Tangent& tangent = x < m_range.low ? m_atLow : m_atHigh;
    return tangent.value + tangent.slope * (x - tangent.x);
  }
  double Derivative(double x) const {
    if (m_range.Contains(x)) return SlopeInside(x);
    return x < m_range.low ? m_atLow.slope : m_atHigh.slope;
  }

 private:
  struct Tangent {
    double x, value, slope;
  };

  double ValueInside(double x) const;
  double SlopeInside(double x) const;
  Tangent TangentAt(double x) const { return {x, ValueInside(x), SlopeInside(x)}; }

  double m_a = 0.0;
  double m_b = 1.0;
  Tangent m_atLow;
  Tangent m_atHigh;
};

}  // namespace ZELM::QTX
