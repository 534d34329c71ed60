#pragma once

#include <span>
#include <utility>
#include <vector>

#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/numerics/functions/internal/InverseSearch.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX {

// What stands behind a CFunction: one kind of curve with its data.
class CFunctionImp {
 public:
  virtual ~CFunctionImp() = default;
  virtual CFunctionImp* Clone() const = 0;

  // Only curves of Haar elements read the kind: 2 asks for their block shape.
  virtual double Value(double x, int kind) const = 0;
  virtual double Derivative(double x, int kind) const = 0;

  // The outputs are as long as the inputs.
  virtual void Values(std::span<const double> x, std::span<double> y) const = 0;
  virtual void Inverse(std::span<const double> y, double start, double low, double high,
                       const internal::InverseOutputs& out) const = 0;

  // The abscissae that the curve was built on.
  virtual std::vector<double> GetXValues() const = 0;
};

// A curve that one element describes for all x. An element is a value that has
//
//   double Value(double x) const;       or, when it looks up a piece first,
//   double Value(double x, CubicCursor& cursor) const;
//   double Derivative(...) const;       likewise; without it the slope is a central difference
//   std::vector<double> GetXValues() const;
//   static constexpr InverseRule kRuleOfOtherInverses;   optional, for targets after the first
template <class Element>
class CSpec1dElementFunction final : public CFunctionImp {
 public:
  explicit CSpec1dElementFunction(Element element) : m_element(std::move(element)) {}

  CFunctionImp* Clone() const override { return new CSpec1dElementFunction(*this); }

  Element& GetElement() { return m_element; }

  double Value(double x, int) const override {
    internal::CubicCursor cursor{.place = m_place.Get()};
    const double value = ValueAt(x, cursor);
    m_place.Set(cursor.place);
    return value;
  }

  double Derivative(double x, int) const override {
    internal::CubicCursor cursor{.place = m_place.Get()};
    const double slope = SlopeAt(x, cursor);
    m_place.Set(cursor.place);
    return slope;
  }

  void Values(std::span<const double> x, std::span<double> y) const override {
    internal::CubicCursor cursor;
    for (std::size_t i = 0; i < x.size(); ++i) y[i] = ValueAt(x[i], cursor);
  }

  void Inverse(std::span<const double> y, double start, double low, double high,
               const internal::InverseOutputs& out) const override {
    constexpr internal::InverseRule kRule{1e-13, 1.0};
    internal::InverseRule ruleOfOthers = kRule;
    if constexpr (requires { Element::kRuleOfOtherInverses; }) {
      ruleOfOthers = Element::kRuleOfOtherInverses;
    }
    internal::CubicCursor cursor;
    internal::FindInverses([&](double x) { return ValueAt(x, cursor); },
                           [&](double x) { return SlopeAt(x, cursor); }, y, start, low, high, kRule,
                           ruleOfOthers, out);
  }

  std::vector<double> GetXValues() const override { return m_element.GetXValues(); }

 private:
  double ValueAt(double x, internal::CubicCursor& cursor) const {
    if constexpr (requires { m_element.Value(x, cursor); }) {
      return m_element.Value(x, cursor);
    } else {
      return m_element.Value(x);
    }
  }

  double SlopeAt(double x, internal::CubicCursor& cursor) const {
    if constexpr (requires { m_element.Derivative(x, cursor); }) {
      return m_element.Derivative(x, cursor);
    } else {
      return m_element.Derivative(x);
    }
  }

  Element m_element;
  internal::RememberedPlace m_place;
};

}  // namespace ZELM::QTX
