#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/MassTolerance.h"

namespace ZELM::QTX::internal {

// Merges lines that are closer than a width. A line that is added joins the nearest line so far if
// that is near enough, which moves to the weighted mean of their masses; otherwise it starts a line
// of its own. The lines that come first are therefore the seeds.
//
// Sums is what a line carries besides mass and weight, such as its intensity; it has an operator+=.
// Lines without weight, and those whose mass or weight is not finite, are left out.
//
//   LineMerger<double> merger(MassTolerance::Absolute(0.01));
//   for (const Peak& peak : peaks) merger.Add({peak.mass, peak.intensity, peak.intensity});
//   for (const auto& [mass, weight, intensity] : merger.Lines()) ...
template <class Sums>
class LineMerger {
 public:
  struct Line {
    double mass;
    double weight;
    Sums sums;
  };

  explicit LineMerger(MassTolerance width) : m_width(width) {}

  void Add(Line line) {
    if (!Counts(line)) return;
    const std::int64_t nearest = NearestIndex(m_masses, line.mass, Tie::kUpper);
    if (nearest >= 0 && TryToJoin(nearest, line)) return;
    const std::int64_t at = nearest < 0 ? 0 : nearest + (m_masses[nearest] < line.mass);
    m_masses.insert(m_masses.begin() + at, line.mass);
    m_order.insert(m_order.begin() + at, m_lines.size());
    m_lines.push_back(std::move(line));
  }

  // Adds the lines of one spectrum, in linear time when they ascend. They are compared with the
  // lines that were there before, not with one another; only the very first line is there at once.
  void AddSpectrum(std::vector<Line> lines) {
    std::erase_if(lines, [](const Line& line) { return !Counts(line); });
    std::span<Line> rest = lines;
    if (!rest.empty() && (m_lines.empty() || rest.size() == 1)) {
      Add(std::move(rest.front()));
      rest = rest.subspan(1);
    }
    if (rest.empty()) return;
    const std::vector<double> massesBefore = m_masses;
    std::int64_t nearest = kNoPlace;
    for (Line& line : rest) {
      nearest = NearestIndex(massesBefore, line.mass, Tie::kUpper, nearest);
      if (TryToJoin(nearest, line)) continue;
      m_order.push_back(m_lines.size());
      m_lines.push_back(std::move(line));
    }
    const auto massOf = [this](unsigned int number) { return m_lines[number].mass; };
    const auto firstNew = m_order.begin() + std::ssize(massesBefore);
    if (!std::ranges::is_sorted(firstNew, m_order.end(), {}, massOf)) {
      std::ranges::stable_sort(firstNew, m_order.end(), {}, massOf);
    }
    std::ranges::inplace_merge(m_order, firstNew, {}, massOf);
    m_masses.resize(m_order.size());
    std::ranges::transform(m_order, m_masses.begin(), massOf);
  }

  // The lines in ascending mass. Those that have come closer than the width are delivered as one:
  // each takes in up to kNeighbours of the lines above it.
  static constexpr std::size_t kNeighbours = 3;
  std::vector<Line> Lines() const {
    return JoinNeighbours(m_order.size(), [this](std::size_t i) { return &m_lines[m_order[i]]; });
  }
  // The same for any ascending lines. Where lineAt(i) is null there is a gap, which counts as one
  // of the neighbours.
  template <class LineAt>
  std::vector<Line> JoinNeighbours(std::size_t count, LineAt lineAt) const {
    std::vector<Line> lines;
    for (std::size_t i = 0; i < count; ++i) {
      if (lineAt(i) == nullptr) continue;
      Line& line = lines.emplace_back(*lineAt(i));
      const std::size_t end = std::min(i + 1 + kNeighbours, count);
      for (std::size_t next = i + 1; next < end; ++next) {
        if (lineAt(next) == nullptr) continue;
        if (!IsNear(line, *lineAt(next))) break;
        Join(line, *lineAt(next));
        i = next;
      }
    }
    return lines;
  }

 private:
  static bool Counts(const Line& line) {
    return std::isfinite(line.mass) && std::isfinite(line.weight) && line.weight > 0.0;
  }

  static void Join(Line& line, const Line& other) {
    line.weight += other.weight;
    line.mass += (other.mass - line.mass) * (other.weight / line.weight);
    line.sums += other.sums;
  }

  bool IsNear(const Line& line, const Line& other) const {
    return m_width.Distance(other.mass, line.mass) < m_width.Value();
  }

  bool TryToJoin(std::int64_t index, const Line& other) {
    Line& line = m_lines[m_order[index]];
    if (!IsNear(line, other)) return false;
    Join(line, other);
    m_masses[index] = line.mass;
    return true;
  }

  MassTolerance m_width;
  std::vector<Line> m_lines;          // as they were started
  std::vector<unsigned int> m_order;  // their numbers, in ascending mass
  std::vector<double> m_masses;       // in that order, for the search
};

}  // namespace ZELM::QTX::internal
