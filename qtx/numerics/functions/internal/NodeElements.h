#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX {

namespace internal {

// Elements of a function that is given by values at nodes. Beyond the nodes they hold the end
// values, except that a spline continues its end pieces; without nodes they are 0. Their
// constructors throw std::invalid_argument when values are missing.

// Copies nodes and their values into x and y by ascending x. When it throws, x and y are as they
// were.
void CopyAscending(const std::vector<double>& nodes, const std::vector<double>& values,
                   std::vector<double>& x, std::vector<double>& y);

// Nodes by ascending x with a value each. The constructor sorts those that are not in order.
struct FunctionNodes {
  FunctionNodes(const std::vector<double>& nodes, const std::vector<double>& values) {
    CopyAscending(nodes, values, x, y);
  }

  std::vector<double> x, y;
};

}  // namespace internal

// A straight line between each two neighbouring nodes.
class CSpec1dLinearElem {
 public:
  CSpec1dLinearElem(const std::vector<double>& x, const std::vector<double>& y) : m_nodes(x, y) {}

  void SetNodes(const std::vector<double>& x, const std::vector<double>& y) {
    internal::CopyAscending(x, y, m_nodes.x, m_nodes.y);
  }

  double Value(double x, internal::CubicCursor& cursor) const {
    const auto& [nodes, values] = m_nodes;
    if (nodes.empty() || x != x) return 0.0;
    if (nodes.size() == 1 || x < nodes.front()) return values.front();
    if (x >= nodes.back()) return values.back();
    cursor.place = internal::EnclosingInterval(nodes, x, cursor.place);
    return internal::InterpolateInInterval(nodes, values, cursor.place, x);
  }

  double Derivative(double x, internal::CubicCursor& cursor) const {
    const auto& [nodes, values] = m_nodes;
    if (nodes.empty() || !(nodes.front() <= x && x < nodes.back())) return 0.0;
    cursor.place = internal::EnclosingInterval(nodes, x, cursor.place);
    const std::int64_t k = cursor.place;
    return (values[k + 1] - values[k]) / (nodes[k + 1] - nodes[k]);
  }

  std::vector<double> GetXValues() const { return m_nodes.x; }

 private:
  internal::FunctionNodes m_nodes;
};

// The value of the last node at or below x. Where nodes outnumber the values, the last value goes
// on, so that two far nodes and one value make a constant.
class CSpec1dConstElem {
 public:
  CSpec1dConstElem(const std::vector<double>& x, const std::vector<double>& y);

  double Value(double x, internal::CubicCursor& cursor) const {
    const auto& [nodes, values] = m_nodes;
    if (nodes.empty() || x != x) return 0.0;
    if (x >= nodes.back()) return values.back();
    cursor.place = internal::EnclosingInterval(nodes, x, cursor.place);
    return values[cursor.place];
  }

  double Derivative(double) const { return 0.0; }
  std::vector<double> GetXValues() const { return m_nodes.x; }

 private:
  internal::FunctionNodes m_nodes;
};

// A cubic spline. y holds the values of the nodes and then their second derivatives, as
// CSpline::xy_spline gives them.
class CSpec1dCubicSplineElem {
 public:
  CSpec1dCubicSplineElem(const std::vector<double>& x, const std::vector<double>& y);

  double Value(double x, internal::CubicCursor& cursor) const {
    return m_x.empty() ? 0.0 : Curve().Value(x, cursor);
  }
  double Derivative(double x, internal::CubicCursor& cursor) const {
    return m_x.empty() ? 0.0 : Curve().Slope(x, cursor);
  }

  std::vector<double> GetXValues() const { return m_x; }

 private:
  internal::SplineCurve Curve() const {
    const std::span y(m_y);
    return {m_x, y, y.subspan(m_x.size())};
  }

  std::vector<double> m_x, m_y;
};

// Akima interpolation. y holds the values of the nodes, then their slopes as
// CAkima::CalcAkimaDerivatives gives them, then optionally a floor below which the function never
// falls.
class CSpec1dAkimaElem {
 public:
  CSpec1dAkimaElem(const std::vector<double>& x, const std::vector<double>& y)
      : CSpec1dAkimaElem(x, y, internal::HermiteCurve::Bound::kNone) {}

  double Value(double x, internal::CubicCursor& cursor) const { return At(x, cursor).value; }
  // At a node the mean of the slopes on both sides, as the curve may end there or be held.
  double Derivative(double x, internal::CubicCursor& cursor) const;

  std::vector<double> GetXValues() const { return m_x; }

 protected:
  CSpec1dAkimaElem(const std::vector<double>& x, const std::vector<double>& y,
                   internal::HermiteCurve::Bound bound);

 private:
  internal::HermiteCurve::Point At(double x, internal::CubicCursor& cursor) const {
    const std::span y(m_y);
    const auto point = internal::HermiteCurve{m_x, y, y.subspan(m_x.size()), m_bound}.At(x, cursor);
    return point.value < m_floor ? internal::HermiteCurve::Point{m_floor, 0.0} : point;
  }
  double SlopeTowards(std::int64_t neighbour, std::int64_t node) const;

  std::vector<double> m_x, m_y;
  double m_floor;
  internal::HermiteCurve::Bound m_bound;
};

// Akima interpolation that never falls below the smaller of the two node values around x: positive
// values make a positive function.
class CSpec1dAkimaPosConstrainedElem : public CSpec1dAkimaElem {
 public:
  CSpec1dAkimaPosConstrainedElem(const std::vector<double>& x, const std::vector<double>& y)
      : CSpec1dAkimaElem(x, y, internal::HermiteCurve::Bound::kBelow) {}
};

}  // namespace ZELM::QTX
