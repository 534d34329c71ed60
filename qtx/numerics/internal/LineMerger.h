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
    m_lines.insert(m_lines.begin() + at, std::move(line));
  }

  // Adds the lines of one spectrum, in linear time when they ascend. They are compared with the
  // lines that were there before, not with one another; only the very first line is there at once.
  void AddSpectrum(std::vector<Line> lines) {
    std::erase_if(lines, [](const Line& line) { return !Counts(line); });
    std::span<Line> rest = lines;
    if (m_lines.empty() && !rest.empty()) {
      Add(std::move(rest.front()));
      rest = rest.subspan(1);
    }
    const std::vector<double> massesBefore = m_masses;
    std::int64_t nearest = kNoPlace;
    for (Line& line : rest) {
      nearest = NearestIndex(massesBefore, line.mass, Tie::kUpper, nearest);
      if (!TryToJoin(nearest, line)) m_lines.push_back(std::move(line));
    }
    const auto firstNew = m_lines.begin() + std::ssize(massesBefore);
    if (!std::ranges::is_sorted(firstNew, m_lines.end(), {}, &Line::mass)) {
      std::ranges::stable_sort(firstNew, m_lines.end(), {}, &Line::mass);
    }
    std::ranges::inplace_merge(m_lines, firstNew, {}, &Line::mass);
    m_masses.resize(m_lines.size());
    std::ranges::transform(m_lines, m_masses.begin(), &Line::mass);
  }

  // The lines in ascending mass. Those that have come closer than the width are delivered as one:
  // each takes in up to kNeighbours of the lines above it.
  static constexpr std::size_t kNeighbours = 3;
  std::vector<Line> Lines() const {
    std::vector<Line> lines;
    for (std::size_t next = 0; next < m_lines.size();) {
      Line& line = lines.emplace_back(m_lines[next++]);
      const std::size_t end = std::min(next + kNeighbours, m_lines.size());
      while (next < end && IsNear(line, m_lines[next])) Join(line, m_lines[next++]);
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
    if (!IsNear(m_lines[index], other)) return false;
    Join(m_lines[index], other);
    m_masses[index] = m_lines[index].mass;
    return true;
  }

  MassTolerance m_width;
  std::vector<Line> m_lines;     // ascending
  std::vector<double> m_masses;  // theirs, for the search
};

}  // namespace ZELM::QTX::internal
