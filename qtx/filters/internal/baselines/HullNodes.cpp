#include "qtx/filters/internal/baselines/HullNodes.h"

#include <algorithm>
#include <cmath>
#include <limits>

// How the nodes are found:
//
//   1. The points of the lower convex hull are the first nodes. They are found from the chord
//      between both ends: the point that lies deepest below a chord divides it, and so on until
//      nothing lies below.
//   2. Between two nodes a flat parabola, the arch, rises over their chord. Where the signal is
//      below it, its deepest point is a node as well, and both halves are searched in turn. So the
//      baseline follows wide hollows, and passes below peaks, which stand above the arch.
//
// The height of the arch belongs to the method: it is in proportion to how far its ends lie from
// zero, and so the same in any unit of intensity.

namespace ZELM::QTX::internal {
namespace {

class HullNodeSearch {
 public:
  HullNodeSearch(std::span<const double> signal, const HullNodeRules& rules, HullMemory& memory)
      : m_signal(signal), m_rules(rules), m_memory(memory) {}

  const std::vector<int>& Run() {
    // A first step this long leaves a node at the start; a last point that is this close to the
    // step before is left out.
    constexpr int kLongStep = 11;
    const int last = static_cast<int>(m_signal.size()) - 1;
    FindHull(0, last);
    auto next = m_hull.begin();
    m_nodes.clear();
    int before = last + 1;
    for (int place = 0; place < last;) {
      const int start = SkipZeros(place, last);
      // Behind zeros that are not the lowest values a hull of its own begins.
      bool isOnHull = start == place;
      while (*next <= start) isOnHull = *next++ == start;
      if (!isOnHull) {
        FindHull(start, last);
        next = m_hull.begin();
      }
      const int end = *next;
      if (m_nodes.empty() && end >= kLongStep) m_nodes.push_back(0);
      Divide({start, end});
      if (end < last || end - before >= kLongStep) m_nodes.push_back(end);
      before = place;
      place = end;
    }
    return m_nodes;
  }

 private:
  using Segment = HullMemory::Segment;
  struct Node {
    int place;
    double depth;
  };

  // The lower convex hull between two of its points, without the first. All points on a line belong
  // to it.
  void FindHull(int start, int end) {
    m_hull.clear();
    m_segments.push_back({start, end});
    while (!m_segments.empty()) {
      const auto [first, last] = m_segments.back();
      m_segments.pop_back();
      const double height = m_signal[first], rise = m_signal[last] - height;
      const double* const signal = m_signal.data();
      // Times the length, which keeps whole numbers exact.
      const auto depthAt = [=](int k) {
        return rise * (k - first) - (signal[k] - height) * (last - first);
      };
      const Node node = FindDeepest(first, last, depthAt);
      if (node.depth > 0.0) {
        m_segments.push_back({node.place, last});
        m_segments.push_back({first, node.place});
        continue;
      }
      for (int k = node.place; node.depth == 0.0 && k < last; ++k) {
        if (depthAt(k) == 0.0) m_hull.push_back(k);
      }
      m_hull.push_back(last);
    }
  }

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
    const double height = (std::abs(m_signal[start]) + std::abs(m_signal[end])) / kScale;
    return (height == 0.0 && m_rules.longestSegment ? kOfZeros : height) / (2 * m_rules.archWidth);
  }

  // The point that divides a segment, if one does.
  std::optional<int> FindNode(int start, int end) const {
    const bool isLong = m_rules.longestSegment && end - start > *m_rules.longestSegment;
    // Where the noise was cut to zero, what stands between two zeros is a peak. An arch without a
    // height to speak of lets the zeros in alone, first the one next to the middle. What is too
    // wide for a peak has a baseline of its own.
    const bool isBetweenZeros =
        m_rules.longestSegment && !isLong && m_signal[start] == 0.0 && m_signal[end] == 0.0;
    const double slope = (m_signal[end] - m_signal[start]) / (end - start);
    const double curvature =
        isBetweenZeros ? std::numeric_limits<double>::min() : Curvature(start, end);
    const double height = m_signal[start];
    const double* const signal = m_signal.data();
    const auto depthAt = [=](int k) {
      return height + slope * (k - start) +
             curvature * (static_cast<double>(k - start) * (end - k)) - signal[k];
    };
    Node node = FindDeepest(start, end, depthAt);
    if (m_rules.longestSegment && !isBetweenZeros) {
      if (node.place == start + 1) {
        node = MoveOn(node, 1, end, depthAt);
      } else if (node.place == end - 1) {
        // Here the arch is that of the point itself, with its summit still in the middle.
        node = MoveOn(node, -1, start, [&](int k) {
          return Curvature(start, k) * (static_cast<double>(k - start) * (end - k));
        });
      }
    }
    return node.depth >= 0.0 || isLong ? std::optional(node.place) : std::nullopt;
  }

  // The first of the deepest points between two others.
  template <class Depth>
  static Node FindDeepest(int start, int end, const Depth& depthAt) {
    Node node{start + 1, -std::numeric_limits<double>::infinity()};
    for (int k = start + 1; k < end; ++k) {
      if (const double depth = depthAt(k); depth > node.depth) node = {k, depth};
    }
    return node;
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
  HullMemory& m_memory;
  std::vector<int>& m_hull = m_memory.hull;
  std::vector<int>& m_nodes = m_memory.nodes;
  std::vector<Segment>& m_segments = m_memory.segments;  // still to be divided, the next one last
};

}  // namespace

int HullNodeRules::ArchWidth(double flatness) {
  return static_cast<int>(1200.0 * std::pow(flatness, 7) + 3.5);
}

const std::vector<int>& FindHullNodes(std::span<const double> signal, const HullNodeRules& rules,
                                      HullMemory& memory) {
  return HullNodeSearch(signal, rules, memory).Run();
}

// The narrowest gap comes first from a queue. A gap whose nodes have moved since it was queued is
// passed over; it was queued once more then.
void JoinCloseNodes(std::vector<double>& x, std::vector<double>& y, double distance,
                    bool ignoresRounding, HullMemory& memory) {
  using Gap = HullMemory::Gap;
  const auto isWider = [](const Gap& a, const Gap& b) {
    return a.width > b.width || (a.width == b.width && a.left > b.left);
  };
  const auto rounded = [=](double width) {
    return ignoresRounding ? static_cast<float>(width) : width;
  };
  const auto widthOf = [&](int left, int right) { return rounded(x[right] - x[left]); };
  const int size = static_cast<int>(x.size());
  std::vector<int>&previous = memory.previous, &next = memory.next;
  previous.resize(size);
  next.resize(size);
  for (int i = 0; i < size; ++i) {
    previous[i] = i - 1;
    next[i] = i + 1;
  }
  std::vector<Gap>& gaps = memory.gaps;  // a heap
  gaps.clear();
  const auto queue = [&](int left) {
    const int right = next[left];
    if (right == size || !(widthOf(left, right) < rounded(distance))) return;
    gaps.push_back({widthOf(left, right), left, right});
    std::ranges::push_heap(gaps, isWider);
  };
  for (int i = 0; i < size; ++i) queue(i);
  while (!gaps.empty()) {
    std::ranges::pop_heap(gaps, isWider);
    const auto [width, left, right] = gaps.back();
    gaps.pop_back();
    if (next[left] != right || widthOf(left, right) != width) continue;
    x[left] = 0.5 * (x[left] + x[right]);
    y[left] = 0.5 * (y[left] + y[right]);
    next[left] = next[right];
    if (next[left] < size) previous[next[left]] = left;
    next[right] = size;
    queue(left);
    if (previous[left] >= 0) queue(previous[left]);
  }

  int count = 0;
  for (int i = 0; i < size; i = next[i]) {
    x[count] = x[i];
    y[count++] = y[i];
  }
  x.resize(count);
  y.resize(count);
}

}  // namespace ZELM::QTX::internal
