/*
 * Sets up the elements of a function given by values at nodes, and finds the slope of the Akima
 * curve where two of its pieces meet. The constant element gets its nodes through CopyAscending,
 * which sorts them if needed. The spline and Akima elements keep x and y in the order given, so
 * their nodes must ascend already, and check only that y has room for two numbers per node.
 */
#include "qtx/numerics/functions/internal/NodeElements.h"

#include <algorithm>
#include <stdexcept>

#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/foundation/internal/Vectorized.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

void RequireValues(const std::vector<double>& values, std::size_t count) {
  if (values.size() < count) throw std::invalid_argument("a function has fewer values than nodes");
}

// Not with NaN among them.
QTX_VECTORIZED bool Ascend(std::span<const double> nodes) {
  std::size_t outOfOrder = 0;
  for (std::size_t i = 1; i < nodes.size(); ++i) outOfOrder += nodes[i - 1] <= nodes[i] ? 0 : 1;
  return outOfOrder == 0;
}

// As many values as nodes; the last one stands for those that are missing.
std::vector<double> Padded(std::vector<double> values, std::size_t count) {
  RequireValues(values, std::min<std::size_t>(count, 1));
  // Surplus values are cut off too: for 3 nodes {5, 7} becomes {5, 7, 7}, and {5, 7, 8, 9} becomes
  // {5, 7, 8}.
  values.resize(count, values.empty() ? 0.0 : values.back());
  return values;
}

}  // namespace

void internal::CopyAscending(const std::vector<double>& nodes, const std::vector<double>& values,
                             std::vector<double>& x, std::vector<double>& y) {
  const std::size_t n = nodes.size();
  RequireValues(values, n);
  // Both are reserved before either is written, so no allocation can fail with x new and y still
  // old.
  x.reserve(n);
  y.reserve(n);
  if (Ascend(nodes)) {
    x.assign(nodes.begin(), nodes.end());
    y.assign(values.begin(), values.begin() + n);
    return;
  }

  const std::vector<unsigned int> order = SortedRows(nodes, SortDirection::kAscending);
  x.resize(n);
  y.resize(n);
  for (std::size_t i = 0; i < n; ++i) {
    x[i] = nodes[order[i]];
    y[i] = values[order[i]];
  }
}

// Values are padded before the nodes are sorted, so a missing one is filled by its place in the
// input.
CSpec1dConstElem::CSpec1dConstElem(const std::vector<double>& x, const std::vector<double>& y)
    : m_nodes(x, Padded(y, x.size())) {}

CSpec1dCubicSplineElem::CSpec1dCubicSplineElem(const std::vector<double>& x,
                                               const std::vector<double>& y)
    : m_x(x), m_y(y) {
  RequireValues(y, 2 * x.size());
}

CSpec1dAkimaElem::CSpec1dAkimaElem(const std::vector<double>& x, const std::vector<double>& y,
                                   HermiteCurve::Bound bound)
    : m_x(x), m_y(y), m_bound(bound) {
  constexpr double kNoFloor = -0x1p1023;
  RequireValues(y, 2 * x.size());
  // With 3 nodes, y[0] to y[2] are values, y[3] to y[5] slopes and y[6] the floor.
  m_floor = y.size() > 2 * x.size() ? y[2 * x.size()] : kNoFloor;
}

double CSpec1dAkimaElem::Derivative(double x, CubicCursor& cursor) const {
  const std::int64_t node = NearestIndex(m_x, x, Tie::kLower, cursor.place);
  // The size is tested first, so m_x[node] is not read without nodes.
  if (m_x.size() < 3 || m_x[node] != x) return At(x, cursor).slope;
  return 0.5 * (SlopeTowards(node - 1, node) + SlopeTowards(node + 1, node));
}

// 0 beyond the last node, and where the curve would fall from the node to below where it is held.
double CSpec1dAkimaElem::SlopeTowards(std::int64_t neighbour, std::int64_t node) const {
  const std::int64_t size = std::ssize(m_x);
  if (neighbour < 0 || neighbour == size) return 0.0;
  const double slope = m_y[size + node], height = m_y[node];
  const double lowest = m_bound == HermiteCurve::Bound::kBelow
                            ? std::max(m_floor, std::min(height, m_y[neighbour]))
                            : m_floor;
  // Seen from the node, a positive slope falls to the left and a negative one to the right. With
  // kBelow, height 2, right neighbour 5 and slope -1, the curve would dip below 2; At holds it
  // there, so that side counts as 0.
  const bool falls = neighbour < node ? slope > 0.0 : slope < 0.0;
  return height < lowest || (height == lowest && falls) ? 0.0 : slope;
}

}  // namespace ZELM::QTX
