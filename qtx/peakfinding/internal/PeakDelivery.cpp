/*
 * Copies peaks into the list that a caller provides, whether it holds records or columns.
 * DeliverPeaks() picks the form by the class of the result and returns false, with the result
 * untouched, when it is neither. For a range of rows CopyPeaks() clamps the limits, clears the
 * target and fills it, taking over the noted order as well.
 */
#include "qtx/peakfinding/internal/PeakDelivery.h"

#include <algorithm>
#include <cstdint>
#include <ranges>

#include "qtx/peakfinding/internal/PeakValues.h"

namespace ZELM::QTX::internal {
namespace {

// Turns an inclusive range into a start and a count within the list. Of 10 peaks, rows 8 to 20
// give first 8 and count 2; a last row before the first gives 0.
struct RowRange {
  std::int64_t first;
  std::int64_t count;

  RowRange(const CSumPeakFinderResult& peaks, int firstRow, int lastRow) {
    const std::int64_t size = peaks.Size();
    first = std::clamp<std::int64_t>(firstRow, 0, size);
    // The sum is taken in 64 bits, so that the largest int as last row doesn't overflow.
    count = std::clamp<std::int64_t>(lastRow + std::int64_t{1}, first, size) - first;
  }
};

// A run of consecutive rows from a sorted list is still sorted, so the note stays true for a part.
void TakeOrder(const CBasePeakFinderResult& from, CBasePeakFinderResult& to) {
  to.SetSorted(from.IsSorted());
  to.SetSortCriteria(from.GetSortCriteria());
}

}  // namespace

void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last, CPeakFinderResult& records) {
  const RowRange rows(peaks, first, last);
  records.Clear();
  if (rows.count == 0) return;

  TakeOrder(peaks, records);
  std::vector<tagPeakFinderResult>& target = records.GetResultRef();
  target.resize(rows.count);
  for (std::int64_t k = 0; k < rows.count; ++k) {
    // The condition singles out -1, except for the intensity, where it counts as a number like
    // others.
    CopyRow(peaks, rows.first + k, target[k], [](const auto& value, auto number) {
      return number == -1 && !(value == PeakValues::kIntensity);
    });
  }
}

void CopyPeaks(const CSumPeakFinderResult& peaks, int first, int last,
               CSumPeakFinderResult& columns) {
  const RowRange rows(peaks, first, last);
  columns.Clear();
  columns.m_bPeakIndex = columns.m_bDoubleIndex = true;
  TakeOrder(peaks, columns);
  PeakValues::ForEach([&](const auto& value) {
    if (!value.IsPresent(peaks)) return;
    auto& column = value.Column(columns);
    // The fillers come first because a source column may be shorter than the list: the views stop
    // at its end, and the rows beyond keep the filler.
    column.assign(rows.count, value.Filler());
    std::ranges::copy(
        value.Column(peaks) | std::views::drop(rows.first) | std::views::take(rows.count),
        column.begin());
    value.SetPresent(columns, true);
  });
}

bool DeliverPeaks(const CSumPeakFinderResult& peaks, int first, int last, CResult& result) {
  // By identifier: lists that derive from these hold more than their peaks.
  switch (result.GetClassID()) {
    case CResult::PEAK_FINDER_RESULT:
      CopyPeaks(peaks, first, last, dynamic_cast<CPeakFinderResult&>(result));
      return true;
    case CResult::SUM_PEAK_FINDER_RESULT:
      CopyPeaks(peaks, first, last, dynamic_cast<CSumPeakFinderResult&>(result));
      return true;
    default:
      return false;
  }
}

// Takes the whole list, without a range; for columns the assignment converts the records.
bool DeliverPeaks(const CPeakFinderResult& peaks, CResult& result) {
  if (auto* records = AsExactly<CPeakFinderResult>(result)) {
    *records = peaks;
  } else if (auto* columns = AsExactly<CSumPeakFinderResult>(result)) {
    *columns = peaks;
  } else {
    return false;
  }
  return true;
}

}  // namespace ZELM::QTX::internal
