#include "qtx/filters/HullNodes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <memory>

namespace ZELM::QTX {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// For every point the next one of the lower convex hull that begins there, the nearest where
// several lie on a line. The last point has none.
//
// The hull behind a point is that of its right neighbour without the first few points, so that all
// of them together take linear time.
std::unique_ptr<int[]> NextHullPoints(std::span<const double> signal) {
  const int last = static_cast<int>(signal.size()) - 1;
  auto next = std::make_unique_for_overwrite<int[]>(signal.size());
  for (int i = last - 1; i >= 0; --i) {
    const auto slopeTo = [&](int j) { return (signal[j] - signal[i]) / (j - i); };
    int nearest = i + 1;
    double slope = slopeTo(nearest);
    while (nearest < last) {
      const double slopeBehind = slopeTo(next[nearest]);
      if (!(slopeBehind < slope)) break;
      nearest = next[nearest];
      slope = slopeBehind;
    }
    next[i] = nearest;
  }
  return next;
}

class HullNodeSearch {
 public:
  HullNodeSearch(std::span<const double> signal, const HullNodeRules& rules)
      : m_signal(signal), m_rules(rules) {}

  std::vector<int> Run() {
    // A first step this long leaves a node at the start; a last point that is this close to the
    // step before is left out.
    constexpr int kLongStep = 11;
    const int last = static_cast<int>(m_signal.size()) - 1;
    const auto next = NextHullPoints(m_signal);
    int before = last + 1;
    for (int place = 0; place < last;) {
      const int start = SkipZeros(place, last);
      const int end = next[start];
      if (m_nodes.empty() && end >= kLongStep) m_nodes.push_back(0);
      Divide({start, end});
      if (end < last || end - before >= kLongStep) m_nodes.push_back(end);
      before = place;
      place = end;
    }
    return std::move(m_nodes);
  }

 private:
  struct Segment {
    int start, end;
  };
  struct Node {
    int place;
    double depth;
  };

  // The last point before the limit of the run of zeros that begins at the place.
  int SkipZeros(int place, int limit) const {
    if (m_signal[place] != 0.0) return place;
    while (place + 1 < limit && m_signal[place + 1] == 0.0) ++place;
    return place;
  }

  void Divide(Segment whole) {
    m_segments.push_back(whole);
    while (!m_segments.empty()) {
      const auto [place, end] = m_segments.back();
      m_segments.pop_back();
      const int start = SkipZeros(place, end);
      if (end - start < 2) continue;
      const std::optional<int> node = FindNode(start, end);
      if (!node) continue;
      m_nodes.push_back(*node);
      m_segments.push_back({*node, end});
      m_segments.push_back({start, *node});
    }
  }

  // An arch over two points rises by this much times the product of the distances from both.
  double Curvature(int start, int end) const {
    constexpr double kScale = 4000.0;
    constexpr double kOfZeros = 1e5;
    const double height = (m_signal[start] + m_signal[end]) / kScale;
    return (height == 0.0 && m_rules.longestSegment ? kOfZeros : height) / (2 * m_rules.archWidth);
  }

  // The point that divides a segment, if one does.
  std::optional<int> FindNode(int start, int end) const {
    const double slope = (m_signal[end] - m_signal[start]) / (end - start);
    const double curvature = Curvature(start, end);
    const auto depthBelowArch = [&](int k) {
      const double left = k - start, right = end - k;
      return m_signal[start] + left * slope + curvature * (left * right) - m_signal[k];
    };
    Node node{start + 1, -kInfinity};
    for (int k = start + 1; k < end; ++k) {
      const double depth = depthBelowArch(k);
      if (depth > node.depth) node = {k, depth};
    }

    const bool isLong = m_rules.longestSegment && end - start > *m_rules.longestSegment;
    if (m_rules.longestSegment) {
      if (node.place == start + 1) {
        node = MoveOn(node, 1, end, depthBelowArch);
      } else if (node.place == end - 1) {
        // Here the arch is that of the point itself, with its summit still in the middle.
        node = MoveOn(node, -1, start, [&](int k) {
          return Curvature(start, k) * (static_cast<double>(k - start) * (end - k));
        });
      }
    }
    return node.depth >= 0.0 || isLong ? std::optional(node.place) : std::nullopt;
  }

  // Takes a node from the end of a segment to where the depth stops falling, if it does.
  template <class Depth>
  static Node MoveOn(const Node& node, int step, int stop, const Depth& depthAt) {
    double before = node.depth;
    for (int k = node.place + step; k != stop; k += step) {
      const double depth = depthAt(k);
      if (!(depth < before)) return {k, depth};
      before = depth;
    }
    return node;
  }

  std::span<const double> m_signal;
  const HullNodeRules& m_rules;
  std::vector<int> m_nodes;
  std::vector<Segment> m_segments;  // still to be divided, the next one at the back
};

// Values that change, with a fast search for the first one below a limit.
class SearchableValues {
 public:
  explicit SearchableValues(std::size_t size)
      : m_leaves(std::bit_ceil(size + 1)), m_minima(2 * m_leaves, kInfinity) {}

  double operator[](std::size_t i) const { return m_minima[m_leaves + i]; }

  void Set(std::size_t i, double value) {
    i += m_leaves;
    m_minima[i] = value;
    for (i /= 2; i > 0; i /= 2) m_minima[i] = std::min(m_minima[2 * i], m_minima[2 * i + 1]);
  }

  // From the place `from` on; nothing when there is none.
  std::optional<std::size_t> FirstBelow(double limit, std::size_t from) const {
    std::size_t node = m_leaves + from;
    while (!(m_minima[node] < limit)) {
      while (node % 2 == 1) node /= 2;
      if (node == 0) return std::nullopt;
      ++node;
    }
    while (node < m_leaves) node = 2 * node + (m_minima[2 * node] < limit ? 0 : 1);
    return node - m_leaves;
  }

 private:
  std::size_t m_leaves;
  std::vector<double> m_minima;  // a binary tree: the children of i are 2 i and 2 i + 1
};

}  // namespace

int HullNodeRules::ArchWidth(double flatness) {
  return static_cast<int>(1200.0 * std::pow(flatness, 7) + 3.5);
}

std::vector<int> FindHullNodes(std::span<const double> signal, const HullNodeRules& rules) {
  return HullNodeSearch(signal, rules).Run();
}

void JoinCloseNodes(std::vector<double>& x, std::vector<double>& y, double distance,
                    double tolerance) {
  if (x.size() < 2) return;
  // The distance of every node from the next one, which is not its neighbour in x and y once those
  // between have been joined to it.
  const std::size_t size = x.size();
  std::vector<std::size_t> previous(size), next(size);
  SearchableValues distances(size);
  for (std::size_t i = 0; i < size; ++i) {
    previous[i] = i == 0 ? 0 : i - 1;
    next[i] = i + 1;
  }
  const auto measure = [&](std::size_t i) {
    const double toNext = next[i] < size ? x[next[i]] - x[i] : kInfinity;
    distances.Set(i, std::isnan(toNext) ? kInfinity : toNext);
  };
  for (std::size_t i = 0; i < size; ++i) measure(i);

  // A walk from the left, each time with the nodes whose distance was the least so far. Joining two
  // nodes changes nothing before them, so that the walk goes on from there.
  std::vector<std::size_t> closest;
  for (std::size_t from = 0;;) {
    const double least = closest.empty() ? distance : distances[closest.back()];
    if (const auto closer = distances.FirstBelow(tolerance * least, from)) {
      closest.push_back(*closer);
      from = *closer + 1;
      continue;
    }
    if (closest.empty()) break;

    const std::size_t node = closest.back(), joined = next[node];
    x[node] = 0.5 * (x[node] + x[joined]);
    y[node] = 0.5 * (y[node] + y[joined]);
    next[node] = next[joined];
    if (next[node] < size) previous[next[node]] = node;
    distances.Set(joined, kInfinity);
    measure(node);
    from = previous[node];
    measure(from);
    while (!closest.empty() && closest.back() >= from) closest.pop_back();
  }

  std::size_t count = 0;
  for (std::size_t i = 0; i < size; i = next[i]) {
    x[count] = x[i];
    y[count++] = y[i];
  }
  x.resize(count);
  y.resize(count);
}

}  // namespace ZELM::QTX
