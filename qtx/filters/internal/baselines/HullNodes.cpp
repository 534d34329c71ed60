#include "qtx/filters/internal/baselines/HullNodes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

// How the nodes are found:
//
//   1. The points of the lower convex hull are the first nodes. They are linked from right to left,
//      each to the next point of its own hull.
//   2. Between two nodes a flat parabola, the arch, rises over their chord. Where the signal is
//      below it, its deepest point is a node as well, and both halves are searched in turn. So the
//      baseline follows wide hollows, and passes below peaks, which stand above the arch.
//
// The height of the arch belongs to the method: it is in proportion to that of its ends, and so the
// same in any unit of intensity. The minima of blocks are there for speed alone: a block whose
// least value is above the hull, or less deep than a point that was found, is passed over.

namespace ZELM::QTX::internal {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// The place of the least value in every block of points. With it a search passes over most blocks.
class BlockMinima {
 public:
  static constexpr int kSize = 64;

  BlockMinima(std::span<const double> signal, std::vector<int>& memory)
      : m_signal(signal), m_places(memory) {
    const int size = static_cast<int>(signal.size());
    m_places.clear();
    m_places.reserve(size / kSize + 1);
    for (int first = 0; first < size; first += kSize) {
      const double* block = &signal[first];
      m_places.push_back(first + PlaceOfMinimum({block, block + std::min(kSize, size - first)}));
    }
  }

  int Count() const { return static_cast<int>(m_places.size()); }
  int Place(int block) const { return m_places[block]; }
  double Value(int block) const { return m_signal[m_places[block]]; }

 private:
  static int PlaceOfMinimum(std::span<const double> values) {
    double least = values[0];
    for (const double value : values) least = std::min(least, value);
    return static_cast<int>(std::ranges::find(values, least) - values.begin());
  }

  std::span<const double> m_signal;
  std::vector<int>& m_places;
};

// The lower convex hulls that begin at each point of a signal and end at its last one. Of several
// points on a line the nearest is the next.
//
// The hull behind a point is that of its right neighbour without the first few points, so that all
// of them together take linear time.
class LowerHulls {
 public:
  using Point = HullMemory::Point;

  LowerHulls(std::span<const double> signal, std::vector<Point>& memory)
      : m_signal(signal), m_points(memory) {
    m_points.assign(1, {static_cast<int>(signal.size()) - 1, 0});
  }

  // Points come from right to left. Those that are left out lie on no hull.
  void Add(int place) {
    const auto slopeTo = [&](const Point& point) {
      return (m_signal[point.place] - m_signal[place]) / (point.place - place);
    };
    int nearest = static_cast<int>(m_points.size()) - 1;
    double slope = slopeTo(m_points[nearest]);
    while (nearest > 0) {
      const int behind = m_points[nearest].next;
      const double slopeBehind = slopeTo(m_points[behind]);
      if (!(slopeBehind < slope)) break;
      nearest = behind;
      slope = slopeBehind;
    }
    m_current = static_cast<int>(m_points.size());
    m_points.push_back({place, nearest});
  }

  // The next point of the hull that begins at a place. The places of all calls ascend.
  int NextTo(int place) {
    while (m_points[m_current].place < place) --m_current;
    return m_points[m_points[m_current].next].place;
  }

 private:
  std::span<const double> m_signal;
  std::vector<Point>& m_points;
  int m_current = 0;
};

// Whether points of a block can lie on the lower hull of the whole signal: not when all are above
// the hull of the minima.
const std::vector<bool>& FindBlocksOnHull(std::span<const double> signal, const BlockMinima& minima,
                                          HullMemory& memory) {
  const int last = static_cast<int>(signal.size()) - 1;
  LowerHulls hulls(signal, memory.points);
  for (int block = minima.Count() - 1; block >= 0; --block) {
    if (minima.Place(block) < last) hulls.Add(minima.Place(block));
  }
  if (minima.Place(0) > 0) hulls.Add(0);

  int left = 0, right = hulls.NextTo(0);
  const auto heightAt = [&](int place) {
    while (right < place) {
      left = right;
      right = hulls.NextTo(left);
    }
    return signal[left] + (signal[right] - signal[left]) / (right - left) * (place - left);
  };
  std::vector<bool>& isOnHull = memory.isBlockOnHull;
  isOnHull.resize(minima.Count());
  double before = signal[0];
  for (int block = 0; block < minima.Count(); ++block) {
    constexpr double kRounding = 1e-9;
    const double behind = heightAt(std::min((block + 1) * BlockMinima::kSize, last));
    const double highest = std::max(before, behind);
    isOnHull[block] = !(minima.Value(block) > highest + kRounding * std::abs(highest));
    before = behind;
  }
  isOnHull.front() = isOnHull.back() = true;
  return isOnHull;
}

LowerHulls FindLowerHulls(std::span<const double> signal, const BlockMinima& minima,
                          HullMemory& memory) {
  const std::vector<bool>& isOnHull = FindBlocksOnHull(signal, minima, memory);
  // Behind zeros that are skipped a hull of its own begins, unless nothing lies below them.
  bool hasNegative = false;
  for (int block = 0; block < minima.Count(); ++block) hasNegative |= minima.Value(block) < 0.0;

  LowerHulls hulls(signal, memory.points);
  int end = static_cast<int>(signal.size()) - 1;
  for (int block = minima.Count() - 1; block >= 0; --block) {
    const int first = block * BlockMinima::kSize;
    if (isOnHull[block] || hasNegative) {
      for (int place = end - 1; place >= first; --place) hulls.Add(place);
    }
    end = first;
  }
  return hulls;
}

// The line between two points of a signal, bent upwards.
struct Arch {
  int start, end;
  double height;  // at the start
  double slope, curvature;

  double HeightAt(int place) const {
    return Height(slope * (place - start), static_cast<double>(place - start) * (end - place));
  }
  // No point from first to last is higher.
  double HighestIn(int first, int last) const {
    const int top = std::clamp(start + (end - start) / 2, first, last);
    const double rise = std::max(slope * (first - start), slope * (last - start));
    return Height(rise, curvature > 0.0 ? static_cast<double>(top - start) * (end - top) : 0.0);
  }

 private:
  double Height(double rise, double bend) const { return height + rise + curvature * bend; }
};

class HullNodeSearch {
 public:
  HullNodeSearch(std::span<const double> signal, const HullNodeRules& rules, HullMemory& memory)
      : m_signal(signal), m_rules(rules), m_memory(memory), m_minima(signal, memory.blockMinima) {}

  const std::vector<int>& Run() {
    // A first step this long leaves a node at the start; a last point that is this close to the
    // step before is left out.
    constexpr int kLongStep = 11;
    const int last = static_cast<int>(m_signal.size()) - 1;
    LowerHulls hulls = FindLowerHulls(m_signal, m_minima, m_memory);
    m_nodes.clear();
    int before = last + 1;
    for (int place = 0; place < last;) {
      const int start = SkipZeros(place, last);
      const int end = hulls.NextTo(start);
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
    return (m_signal[start] + m_signal[end]) / kScale / (2 * m_rules.archWidth);
  }

  // The point that divides a segment, if one does.
  std::optional<int> FindNode(int start, int end) const {
    if (m_rules.longestSegment && m_signal[start] == 0.0 && m_signal[end] == 0.0) {
      return FindNodeBetweenZeros(start, end);
    }
    const Arch arch = {start, end, m_signal[start],
                       (m_signal[end] - m_signal[start]) / (end - start), Curvature(start, end)};
    Node node = FindDeepest(arch);
    const bool isLong = m_rules.longestSegment && end - start > *m_rules.longestSegment;
    if (m_rules.longestSegment) {
      if (node.place == start + 1) {
        node = MoveOn(node, 1, end, [&](int k) { return DepthBelow(arch, k); });
      } else if (node.place == end - 1) {
        // Here the arch is that of the point itself, with its summit still in the middle.
        node = MoveOn(node, -1, start, [&](int k) {
          return Curvature(start, k) * (static_cast<double>(k - start) * (end - k));
        });
      }
    }
    return node.depth >= 0.0 || isLong ? std::optional(node.place) : std::nullopt;
  }

  // Where the noise was cut to zero, all that is not zero belongs to peaks. An arch without a
  // height to speak of lets the zeros in alone, first the one next to the middle.
  std::optional<int> FindNodeBetweenZeros(int start, int end) const {
    const Node node = FindDeepest({start, end, 0.0, 0.0, std::numeric_limits<double>::min()});
    return node.depth >= 0.0 ? std::optional(node.place) : std::nullopt;
  }

  double DepthBelow(const Arch& arch, int place) const {
    return arch.HeightAt(place) - m_signal[place];
  }

  // The first of the deepest points. Depths below 0 may be missed where they do not count.
  Node FindDeepest(const Arch& arch) const {
    const int start = arch.start + 1, end = arch.end;
    const int firstBlock = start / BlockMinima::kSize, lastBlock = (end - 1) / BlockMinima::kSize;
    double reached = m_rules.longestSegment ? -kInfinity : 0.0;
    for (int block = firstBlock + 1; block < lastBlock; ++block) {
      reached = std::max(reached, DepthBelow(arch, m_minima.Place(block)));
    }
    Node node{start, -kInfinity};
    for (int block = firstBlock; block <= lastBlock; ++block) {
      const int first = std::max(block * BlockMinima::kSize, start);
      const int last = std::min((block + 1) * BlockMinima::kSize, end) - 1;
      if (arch.HighestIn(first, last) - m_minima.Value(block) < reached) continue;
      for (int k = first; k <= last; ++k) {
        const double depth = DepthBelow(arch, k);
        if (depth > node.depth) node = {k, depth};
      }
      reached = std::max(reached, node.depth);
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
  BlockMinima m_minima;
  std::vector<int>& m_nodes = m_memory.nodes;
  std::vector<Segment>& m_segments = m_memory.segments;  // still to be divided, the next one last
};

// Values that change, with a fast search for the first one below a limit.
class SearchableValues {
 public:
  template <class ValueAt>
  SearchableValues(std::size_t size, const ValueAt& valueAt, std::vector<double>& memory)
      : m_leaves(std::bit_ceil(size + 1)), m_minima(memory) {
    m_minima.assign(2 * m_leaves, kInfinity);
    for (std::size_t i = 0; i < size; ++i) m_minima[m_leaves + i] = valueAt(i);
    for (std::size_t i = m_leaves - 1; i > 0; --i) {
      m_minima[i] = std::min(m_minima[2 * i], m_minima[2 * i + 1]);
    }
  }

  double operator[](std::size_t i) const { return m_minima[m_leaves + i]; }

  void Set(std::size_t i, double value) {
    i += m_leaves;
    m_minima[i] = value;
    for (; i > 1; i /= 2) m_minima[i / 2] = value = std::min(value, m_minima[i ^ 1]);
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
  std::vector<double>& m_minima;  // a binary tree: the children of i are 2 i and 2 i + 1
};

}  // namespace

int HullNodeRules::ArchWidth(double flatness) {
  return static_cast<int>(1200.0 * std::pow(flatness, 7) + 3.5);
}

const std::vector<int>& FindHullNodes(std::span<const double> signal, const HullNodeRules& rules,
                                      HullMemory& memory) {
  return HullNodeSearch(signal, rules, memory).Run();
}

void JoinCloseNodes(std::vector<double>& x, std::vector<double>& y, double distance,
                    double tolerance, HullMemory& memory) {
  if (x.size() < 2) return;
  // The distance of every node from the next one, which is not its neighbour in x and y once those
  // between have been joined to it.
  const std::size_t size = x.size();
  std::vector<std::size_t>& previous = memory.previous;
  std::vector<std::size_t>& next = memory.next;
  previous.resize(size);
  next.resize(size);
  for (std::size_t i = 0; i < size; ++i) {
    previous[i] = i == 0 ? 0 : i - 1;
    next[i] = i + 1;
  }
  const auto distanceAt = [&](std::size_t i) {
    const double toNext = next[i] < size ? x[next[i]] - x[i] : kInfinity;
    return std::isnan(toNext) ? kInfinity : toNext;
  };
  SearchableValues distances(size, distanceAt, memory.distances);

  // A walk from the left, each time with the nodes whose distance was the least so far. Joining two
  // nodes changes nothing before them, so that the walk goes on from there.
  std::vector<std::size_t>& closest = memory.closest;  // empty between calls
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
    distances.Set(node, distanceAt(node));
    from = previous[node];
    distances.Set(from, distanceAt(from));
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

}  // namespace ZELM::QTX::internal
