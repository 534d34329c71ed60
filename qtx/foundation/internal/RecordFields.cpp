/*
 * Decides whether two values of a peak agree, and in which order rows come. The comparisons look
 * up an absolute and a relative tolerance by quantity, and a negative one switches its check off.
 * SortedRows gives row numbers and leaves the keys in place, so that one order can be applied to
 * any number of columns.
 */
#include "qtx/foundation/internal/RecordFields.h"

#include <numeric>

#include "qtx/foundation/CompareVectors.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kNotApplied = -1.0;

// The absolute and the relative tolerance of a quantity.
std::pair<double, double> TolerancesOf(const PeakTolerances& all, PeakQuantity quantity) {
  switch (quantity) {
    case PeakQuantity::kMass:
      return {all.absMass, all.relMass};
    case PeakQuantity::kIndex:
      return {all.absIndex, all.relIndex};
    case PeakQuantity::kIntensity:
      return {all.absIntensity, all.relIntensity};
    case PeakQuantity::kWidth:
      return {kNotApplied, all.relWidth};
    case PeakQuantity::kArea:
      return {kNotApplied, all.relArea};
    case PeakQuantity::kQuality:
      return {kNotApplied, all.relQuality};
    default:
      return {kNotApplied, kNotApplied};
  }
}

}  // namespace

bool PeakTolerances::Agree(PeakQuantity quantity, double a, double b) const {
  const auto [absolute, relative] = TolerancesOf(*this, quantity);
  // Both checks must pass where both apply. The negated form also skips a NaN tolerance, in line
  // with Compares.
  return (!(absolute >= 0.0) || CAbsoluteAccuracyPredicate<double>(absolute)(a, b)) &&
         (!(relative >= 0.0) || CMeanRelativeAccuracyPredicate<double>(relative)(a, b));
}

bool PeakTolerances::Agree(PeakQuantity quantity, const std::vector<double>& a,
                           const std::vector<double>& b) const {
  // Without this, vectors of different lengths would disagree even where no tolerance applies.
  if (!Compares(quantity)) return true;
  return std::ranges::equal(a, b, [&](double x, double y) { return Agree(quantity, x, y); });
}

bool PeakTolerances::Compares(PeakQuantity quantity) const {
  const auto [absolute, relative] = TolerancesOf(*this, quantity);
  return absolute >= 0.0 || relative >= 0.0;
}

std::vector<unsigned int> SortedRows(std::span<const double> keys, SortDirection direction,
                                     std::size_t count, std::span<const double> secondKeys) {
  const auto precedes = [&](double x, double y) {
    return direction == SortDirection::kAscending ? AscendingNaNLast()(x, y)
                                                  : DescendingNaNLast()(x, y);
  };
  // The row number breaks the last tie, so no two rows are equivalent. That keeps equal keys in
  // order although neither nth_element nor sort is stable. Second keys, when given, must be as
  // many as the keys.
  const auto isBefore = [&](unsigned int a, unsigned int b) {
    if (precedes(keys[a], keys[b])) return true;
    if (precedes(keys[b], keys[a])) return false;
    if (secondKeys.empty()) return a < b;
    return precedes(secondKeys[a], secondKeys[b]) ||
           (!precedes(secondKeys[b], secondKeys[a]) && a < b);
  };
  std::vector<unsigned int> rows(keys.size());
  std::iota(rows.begin(), rows.end(), 0u);
  // Moves the first rows to the front without sorting the others. Keys {3, 1, 2}, descending, with
  // a count of 2 leave rows 0 and 2, which are then sorted.
  if (count < rows.size()) {
    std::nth_element(rows.begin(), rows.begin() + count, rows.end(), isBefore);
    rows.resize(count);
  }
  std::sort(rows.begin(), rows.end(), isBefore);
  return rows;
}

}  // namespace ZELM::QTX::internal
