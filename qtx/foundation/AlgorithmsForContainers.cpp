#include "qtx/foundation/AlgorithmsForContainers.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <new>
#include <optional>
#include <set>
#include <span>
#include <utility>

namespace ZELM::QTX {
namespace {

using Algorithms = CAlgorithmsForContainers<double, double>;

struct Terrain {
  std::span<const double> x;
  const double* y;
  const signed char* mask;

  std::int64_t Size() const { return std::ssize(x); }
  bool IsUsable(std::int64_t i) const { return mask == nullptr || mask[i] != 0; }

  // The highest point on one side of `from` and at most `width` away: `from` itself when nothing is
  // higher, the nearest of equals.
  std::int64_t Highest(std::int64_t from, int direction, double width) const {
    const double limit = x[from] + direction * width;
    std::int64_t highest = from;
    for (std::int64_t i = from + direction; i >= 0 && i < Size(); i += direction) {
      if (!(direction < 0 ? x[i] >= limit : x[i] <= limit)) break;
      if (IsUsable(i) && y[i] > y[highest]) highest = i;
    }
    return highest;
  }

  // The usable point nearest to the start, of two the upper one. Behind the shorter side of the
  // array the search goes on along the longer one, but not from the last point.
  std::optional<std::int64_t> NearestUsable(std::int64_t start) const {
    const std::int64_t end = Size();
    const std::int64_t reach = std::min(start, end - 1 - start);
    for (std::int64_t offset = 0; offset <= reach; ++offset) {
      if (IsUsable(start + offset)) return start + offset;
      if (IsUsable(start - offset)) return start - offset;
    }
    if (start == end - 1) return std::nullopt;
    const int direction = start < end - start ? 1 : -1;
    for (std::int64_t i = start + direction * (reach + 1); i >= 0 && i < end; i += direction) {
      if (IsUsable(i)) return i;
    }
    return std::nullopt;
  }
};

// Climbs in one direction. Where that ends it stands on a top, unless something higher lies within
// reach behind it.
struct Climber {
  int direction;
  double width;
  double widthBehind;
  std::int64_t at;
  bool hasArrived = false;
  bool isOnTop = false;

  void Climb(const Terrain& terrain) {
    const std::int64_t highest = terrain.Highest(at, direction, width);
    hasArrived = highest == at;
    isOnTop = hasArrived && terrain.Highest(at, -direction, widthBehind) == at;
    at = highest;
  }
};

// Steps through the combinations of m indices, in ascending order each, whose points lie about
// within the span of a pattern.
class Combinations {
 public:
  Combinations(std::span<const double> x, std::size_t m, double span)
      : m_x(x), m_span(span), m_indices(m, 0) {}

  const std::vector<int>& Indices() const { return m_indices; }

  // False when no combination is left. The one that repeats the last index throughout doesn't
  // count.
  bool Advance() {
    const int last = static_cast<int>(m_x.size()) - 1;
    const std::size_t m = m_indices.size();
    for (std::size_t k = 0; k < m; ++k) {
      const int next = m_indices[k] + 1;
      const bool isFree =
          k + 1 == m || next < m_indices[k + 1] || (next == m_indices[k + 1] && next == last);
      if (next > last || !isFree) continue;
      m_indices[k] = next;
      int lowest = next;
      while (lowest > 0 && !(m_x[next] - m_x[lowest] >= m_span)) --lowest;
      std::fill_n(m_indices.begin(), k, lowest);
      return m_indices.front() < last;
    }
    return false;
  }

 private:
  std::span<const double> m_x;
  double m_span;
  std::vector<int> m_indices;
};

// Removes the matches that another one completes, that is, repeats with further points.
void RemoveContained(std::vector<std::vector<int>>& matches) {
  const auto isPartOf = [](const std::vector<int>& part, const std::vector<int>& whole) {
    return part != whole && std::ranges::equal(part, whole, [](int ofPart, int ofWhole) {
             return ofPart == ofWhole || ofPart == -1;
           });
  };
  // All matches that put a point at a position of the pattern. What completes a match is among
  // those that share its first point.
  std::map<std::pair<std::size_t, int>, std::vector<std::size_t>> matchesWith;
  for (std::size_t i = 0; i < matches.size(); ++i) {
    for (std::size_t k = 0; k < matches[i].size(); ++k) {
      if (matches[i][k] != -1) matchesWith[{k, matches[i][k]}].push_back(i);
    }
  }
  std::vector<std::vector<int>> kept;
  for (const std::vector<int>& match : matches) {
    const auto first = std::ranges::find_if(match, [](int index) { return index != -1; });
    const std::size_t position = first - match.begin();
    const bool isContained =
        std::ranges::any_of(matchesWith[{position, *first}],
                            [&](std::size_t other) { return isPartOf(match, matches[other]); });
    if (!isContained) kept.push_back(match);
  }
  matches = std::move(kept);
}

}  // namespace

void Algorithms::BorderElementsForRange(const double* data, unsigned int n, double low, double high,
                                        int start, int& first, int& last) const {
  first = last = -1;
  const std::int64_t end = n;
  if (end == 0) return;
  std::int64_t i = std::clamp<std::int64_t>(start, 0, end - 1);
  while (i > 0 && !(data[i] < low)) --i;
  while (i < end && !(data[i] > low)) ++i;
  if (i == end) return;
  if (data[i] < high) first = static_cast<int>(i);
  for (; i < end && !(data[i] > high); ++i) last = static_cast<int>(i);
}

void Algorithms::DataMasking(const double* data, unsigned int n, double* out, unsigned int& count,
                             unsigned int* indexMap, double low, double high) const {
  const auto isInside = [=](double value) { return low <= value && value <= high; };
  count = 0;
  if (std::all_of(data, data + n, isInside)) return;
  for (unsigned int i = 0; i < n; ++i) {
    if (!isInside(data[i])) out[count++] = data[i];
    indexMap[i] = count > 0 ? count - 1 : 0;
  }
}

CQTXError::ERRORCODES Algorithms::DataMasking(const std::vector<double>& data,
                                              std::vector<double>& out,
                                              std::vector<unsigned int>& indexMap, double low,
                                              double high) const {
  try {
    out.resize(data.size());
    indexMap.resize(data.size());
  } catch (const std::bad_alloc&) {
    return CQTXError::QTX_ALLOC;
  }
  unsigned int count = 0;
  DataMasking(data.data(), static_cast<unsigned int>(data.size()), out.data(), count,
              indexMap.data(), low, high);
  out.resize(count);
  if (count == 0) indexMap.clear();
  return CQTXError::QTX_OK;
}

bool Algorithms::MaximumWithinRange(const double* x, const double* y, const signed char* mask,
                                    unsigned int n, double widthDown, double widthUp, int start,
                                    int& index) const {
  if (!(widthDown >= 0.0 && widthUp >= 0.0) || start < 0 || start >= std::int64_t{n}) return false;
  const Terrain terrain{{x, n}, y, mask};
  const std::optional<std::int64_t> usable = terrain.NearestUsable(start);
  if (!usable) return false;
  Climber down{-1, widthDown, widthUp, *usable};
  Climber up{+1, widthUp, widthDown, *usable};
  down.Climb(terrain);
  up.Climb(terrain);
  while (!down.isOnTop && !up.isOnTop) {
    if (down.hasArrived && up.hasArrived) return false;  // only when x does not ascend
    const bool isDownNearer = x[start] - x[down.at] < x[up.at] - x[start];
    Climber& next = down.hasArrived ? up : up.hasArrived || isDownNearer ? down : up;
    next.Climb(terrain);
  }
  index = static_cast<int>(down.isOnTop ? down.at : up.at);
  return true;
}

// Each position of the pattern in turn is the anchor that fixes the shift of a combination. The
// match is that of the anchor with which most of the others fit.
void Algorithms::MatchPattern(const double* x, const double* y, unsigned int n,
                              const double* pattern, unsigned int m, double minIntensity,
                              double tolerance, unsigned int minMatches,
                              std::vector<std::vector<int>>& result) const {
  result.clear();
  if (n == 0 || m == 0 || !(tolerance >= 0.0) || minMatches > m) return;
  const auto isStrong = [&](int i) { return y == nullptr || y[i] >= minIntensity; };
  // How often the combination repeats its first or else its last index: each time costs one match.
  const auto repetitions = [&](const std::vector<int>& indices) {
    const auto count = [&](int index) {
      return isStrong(index) ? std::ranges::count(indices, index) - 1 : 0;
    };
    const std::int64_t ofFirst = count(indices.front());
    return ofFirst > 0 ? ofFirst : count(indices.back());
  };

  constexpr double kTolerancesBeyond = 2.5;  // both ends may be off by one, and some room
  std::set<std::vector<int>> known;
  std::vector<int> match(m), best(m);
  Combinations combinations({x, n}, m, pattern[m - 1] - pattern[0] + kTolerancesBeyond * tolerance);
  do {
    const std::vector<int>& indices = combinations.Indices();
    const std::int64_t penalty = repetitions(indices);
    const std::int64_t required = std::max<std::int64_t>(minMatches, 1);
    std::int64_t bestCount = required - 1;
    for (unsigned int anchor = 0; anchor < m; ++anchor) {
      const double shift = pattern[anchor] - x[indices[anchor]];
      std::int64_t count = -penalty;
      for (unsigned int k = 0; k < m; ++k) {
        const bool fits = k == anchor || std::abs(x[indices[k]] + shift - pattern[k]) < tolerance;
        match[k] = fits ? indices[k] : -1;
        if (k != anchor && fits && isStrong(indices[k])) ++count;
      }
      if (count > bestCount) {
        bestCount = count;
        best.swap(match);
      }
    }
    if (bestCount >= required && known.insert(best).second) result.push_back(best);
  } while (combinations.Advance());
  RemoveContained(result);
}

}  // namespace ZELM::QTX
