#include "qtx/numerics/functions/Akima.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/functions/internal/PiecewiseCubic.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

struct Node {
  double x, y;
};

constexpr int kBeyond = 3;  // nodes added at either end

// Continues three nodes, given from the end inwards, along the parabola through them. Writes the
// new nodes from the end outwards.
void ContinueParabola(const Node& end, const Node& second, const Node& third, Node* out) {
  const double a = second.x - end.x;
  const double b = third.x - end.x;
  const double slopeToSecond = (second.y - end.y) / a;
  const double bend = ((third.y - end.y) / b - slopeToSecond) / (b - a);
  for (const double distance : {-a, -b, -2.0 * b}) {
    const double rise = distance * (slopeToSecond + (distance - a) * bend);
    *out++ = {end.x + distance, end.y + rise};
  }
}

struct Estimate {
  double slope;
  double weight;
};

// The slope at a node of the cubic through it and three others. It weighs less the stronger the
// cubic bends and the farther the others lie.
Estimate SlopeThrough(const Node& node, const Node& first, const Node& second, const Node& third) {
  const double a = first.x - node.x;
  const double b = second.x - node.x;
  const double c = third.x - node.x;
  // With u the distance from the node, (P(u) - P(0)) / u is a parabola q0 + q1 u + q2 u^2 through
  // the chords.
  const double chordA = (first.y - node.y) / a;
  const double chordB = (second.y - node.y) / b;
  const double chordC = (third.y - node.y) / c;
  const double riseAB = (chordB - chordA) / (b - a);
  const double q2 = ((chordC - chordB) / (c - b) - riseAB) / (c - a);
  const double q1 = riseAB - q2 * (a + b);
  const double q0 = chordA - a * (riseAB - q2 * b);

  const double bendLeft = 2.0 * q1 + 6.0 * q2 * std::min(a, 0.0);
  const double bendRight = 2.0 * q1 + 6.0 * q2 * std::max(c, 0.0);
  constexpr double kStraight = 1e-200;  // keeps the weight of a straight line finite
  const double bending = std::max(bendLeft * bendLeft, bendRight * bendRight) + kStraight;
  const double distance = a * a + b * b + c * c;
  return {q0, 1.0 / bending / distance};
}

// After H. Akima: the weighted mean of six cubics through the node and some of the three
// neighbours on either side. Next to a step or an outlier the cubics that stay clear of it bend
// least and decide.
double SlopeAt(const Node* node) {
  constexpr int kStencils[][3] = {{-3, -2, -1}, {-3, -1, 1}, {-2, -1, 1},
                                  {-1, 1, 2},   {-1, 1, 3},  {1, 2, 3}};
  Estimate estimates[std::size(kStencils)];
  double largestWeight = 0.0;
  for (std::size_t s = 0; s < std::size(kStencils); ++s) {
    const auto& [a, b, c] = kStencils[s];
    estimates[s] = SlopeThrough(*node, node[a], node[b], node[c]);
    largestWeight = std::max(largestWeight, estimates[s].weight);
  }
  // Weights reach 1e200: relative ones keep the sums in range.
  double sum = 0.0;
  double sumOfWeights = 0.0;
  for (const Estimate& estimate : estimates) {
    const double weight = estimate.weight / largestWeight;
    sum += weight * estimate.slope;
    sumOfWeights += weight;
  }
  return sum / sumOfWeights;
}

// The curve, unless the nodes do not match.
std::optional<HermiteCurve> MakeCurve(const std::vector<double>& xn, const std::vector<double>& yn,
                                      const std::vector<double>& dn, int mode, int& status) {
  using Bound = HermiteCurve::Bound;
  const bool isMatching = yn.size() == xn.size() && (xn.size() < 2 || dn.size() >= xn.size());
  status = isMatching ? CQTXError::QTX_OK : CQTXError::CAKIMA_NODES_ARRAYSIZE_MISMATCH;
  if (!isMatching) return std::nullopt;
  const Bound bound = mode == 0 ? Bound::kNone : mode < 0 ? Bound::kAbove : Bound::kBelow;
  return HermiteCurve{xn, yn, dn, bound};
}

}  // namespace

void internal::AkimaSlopes(std::span<const double> x, std::span<const double> y,
                           std::span<double> slopes) {
  const std::int64_t n = std::ssize(x);
  if (n < 3) {
    std::ranges::fill(slopes, n == 2 ? (y[1] - y[0]) / (x[1] - x[0]) : 0.0);
    return;
  }
  const auto given = [&](std::int64_t i) { return Node{x[i], y[i]}; };
  Node before[kBeyond], behind[kBeyond];
  ContinueParabola(given(0), given(1), given(2), before);
  ContinueParabola(given(n - 1), given(n - 2), given(n - 3), behind);
  for (std::int64_t i = 0; i < n; ++i) {
    Node around[2 * kBeyond + 1];
    for (std::int64_t k = i - kBeyond; Node & node : around) {
      node = k < 0 ? before[-1 - k] : k < n ? given(k) : behind[k - n];
      ++k;
    }
    slopes[i] = SlopeAt(around + kBeyond);
  }
}

void CAkima::CalcAkimaDerivatives(const std::vector<double>& x, const std::vector<double>& y,
                                  std::vector<double>& d, int& status) const {
  const std::size_t n = x.size();
  std::vector<double> slopes(n, 0.0);
  status = CQTXError::QTX_OK;
  if (n >= 2 && (y.size() < n || (n >= 3 && y.size() != n))) {
    status = CQTXError::CAKIMA_NODES_ARRAYSIZE_MISMATCH;
  } else {
    AkimaSlopes(x, y, slopes);
  }
  d = std::move(slopes);
}

void CAkima::CalcAkimaInterpolation(double x, double& y, double& dy, const std::vector<double>& xn,
                                    const std::vector<double>& yn, const std::vector<double>& dn,
                                    int& status, int mode) const {
  const auto curve = MakeCurve(xn, yn, dn, mode, status);
  if (!curve) return;
  CubicCursor cursor;
  const auto point = curve->At(x, cursor);
  y = point.value;
  dy = point.slope;
}

void CAkima::CalcAkimaInterpolation(const std::vector<double>& x, std::vector<double>& y,
                                    std::vector<double>& dy, const std::vector<double>& xn,
                                    const std::vector<double>& yn, const std::vector<double>& dn,
                                    int& status, int mode) const {
  const auto curve = MakeCurve(xn, yn, dn, mode, status);
  if (!curve) return;
  y.resize(x.size());
  dy.resize(x.size());
  CubicCursor cursor;
  for (std::size_t i = 0; i < x.size(); ++i) {
    const auto point = curve->At(x[i], cursor);
    y[i] = point.value;
    dy[i] = point.slope;
  }
}

}  // namespace ZELM::QTX
