/*
 * Merges neighbouring lines and sorts parallel vectors, both by way of lists of row indices. The
 * two public merges go through MergeInPlace, which takes the vectors over, orders the finite
 * masses, cuts that order into windows and hands each to Merge. The windows come in ascending
 * mass, and their merged lines are appended in that order.
 */
#include "qtx/isotopes/internal/MergeLines.h"

#include <stdexcept>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/isotopes/internal/LineList.h"
#include "qtx/numerics/internal/LineMerger.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// Appends what becomes of the lines at these indices.
void Merge(double width, const LineList& lines, std::span<unsigned int> indices, LineList& merged) {
  // Stable, so that lines of equal intensity stay in the ascending mass order in which they
  // arrive. This reorders the caller's indices, but only within the window at hand, so the rest
  // can still be searched by mass.
  std::ranges::stable_sort(indices, DescendingNaNLast(),
                           [&](unsigned int i) { return lines.intensities[i]; });
  LineMerger<double> merger(MassTolerance::Absolute(width));
  for (const unsigned int i : indices) {
    merger.Add({lines.masses[i], std::abs(lines.intensities[i]), lines.intensities[i]});
  }
  for (const auto& line : merger.Lines()) merged.Add(line.mass, line.sums);
}

// Merges within windows of 1 Da, or over all lines.
void MergeInPlace(double width, bool inWindows, std::vector<double>& masses,
                  std::vector<double>& intensities) {
  if (masses.size() != intensities.size()) return;
  const LineList lines{std::move(masses), std::move(intensities)};
  std::vector<unsigned int> order = SortedRows(lines.masses, SortDirection::kAscending);
  std::erase_if(order, [&](unsigned int i) { return !std::isfinite(lines.masses[i]); });

  LineList merged;
  // Taken before Merge reorders the indices, after which the front need not be the lightest.
  const double lightest = order.empty() ? 0.0 : lines.masses[order.front()];
  const auto windowOf = [&](unsigned int i) {
    // Windows are centred on whole distances from the lightest line: with that at 0, 10.49 falls
    // into 10 and 10.51 into 11, and the two stay apart however large the width.
    return inWindows ? std::floor(lines.masses[i] - lightest + 0.5) : 0.0;
  };
  for (auto first = order.begin(); first != order.end();) {
    const auto end = std::ranges::upper_bound(first, order.end(), windowOf(*first), {}, windowOf);
    Merge(width, lines, {first, end}, merged);
    first = end;
  }
  masses = std::move(merged.masses);
  intensities = std::move(merged.intensities);
}

}  // namespace

void CSortOrder::SortByValueDescending(const std::vector<double>& values) {
  SortedRows(values, SortDirection::kDescending).swap(*this);
}

void CSortOrder::SortByValueAscending(const std::vector<double>& values) {
  SortedRows(values, SortDirection::kAscending).swap(*this);
}

void CSortOrder::SortSameOrder(std::vector<double>& values) const {
  if (values.size() != size()) {
    throw std::out_of_range("SortSameOrder(): Argument length differs from reference length");
  }
  // The indices refer to the rows as they stood when the order was made, so each parallel vector
  // may go through only once.
  TakeRows(values, *this);
}

void MergeLines(double width, std::vector<double>& masses, std::vector<double>& intensities) {
  MergeInPlace(width, false, masses, intensities);
}

void MergeLinesInMassWindows(double width, std::vector<double>& masses,
                             std::vector<double>& intensities) {
  constexpr std::size_t kFewestLinesForWindows = 200;
  // The count includes lines that are dropped later for their mass.
  MergeInPlace(width, masses.size() >= kFewestLinesForWindows, masses, intensities);
}

}  // namespace ZELM::QTX
