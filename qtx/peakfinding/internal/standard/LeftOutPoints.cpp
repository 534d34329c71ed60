/*
 * Copies the points into new arrays, with zeros added inside the gaps and repeated masses joined,
 * and then moves these into the caller's vectors. Without gaps and with strictly ascending
 * positions it returns before copying. Even if the gaps are to be kept, the pass still runs, as
 * masses may repeat.
 */
#include "qtx/peakfinding/internal/standard/LeftOutPoints.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "qtx/numerics/internal/Averages.h"
#include "qtx/numerics/internal/AxisGaps.h"

namespace ZELM::QTX::internal {

std::vector<int> FillGapsWithZeros(std::vector<double>& x, std::vector<double>& y) {
  constexpr double kMostAtEnd = 128.0;     // points, the widest smoothing
  constexpr double kMostBehindGaps = 0.4;  // of the strong points
  std::vector<AxisGap> gaps = FindGaps(x);
  const bool ascends = std::ranges::adjacent_find(x, std::greater_equal()) == x.end();
  if (gaps.empty() && ascends) return {};
  // In front of its strong points a profile has the rise of a peak, a list of lines often a gap.
  const auto isStrong = [mean = Mean(y)](double intensity) { return intensity > mean; };
  const auto strongBehindGaps =
      std::ranges::count_if(gaps, isStrong, [&](const AxisGap& gap) { return y[gap.next]; });
  // Of 10 strong points, 4 behind gaps are enough. Where no point exceeds the mean, 0 >= 0 holds
  // and the gaps stay too.
  if (strongBehindGaps >= kMostBehindGaps * std::ranges::count_if(y, isStrong)) gaps.clear();

  std::vector<double> allX, allY;
  std::vector<int> places;
  const auto add = [&](double position, double intensity, std::size_t place) {
    const std::size_t size = allX.size();
    // The earlier point keeps its position and its place, so the three vectors stay equally long.
    if (size > 1 && position <= allX[size - 1] && position > allX[size - 2]) {
      allY.back() = std::max(allY.back(), intensity);
      return;
    }
    allX.push_back(position);
    allY.push_back(intensity);
    places.push_back(static_cast<int>(place));
  };
  auto gap = gaps.begin();
  for (std::size_t i = 0; i < x.size(); ++i) {
    if (gap != gaps.end() && gap->next == i) {
      const double width = x[i] - x[i - 1];
      const double missing = std::round(width / gap->spacing) - 1.0;
      // A gap of 1.0 at a spacing of 0.1 lacks 9 points: 4 go before its middle and 5 behind. If
      // more than 256 are missing, the middle stays empty.
      const int before = std::min(std::floor(missing / 2.0), kMostAtEnd);
      const int behind = std::min(std::ceil(missing / 2.0), kMostAtEnd);
      const double spacing = missing > before + behind ? gap->spacing : width / (missing + 1.0);
      for (int k = 1; k <= before; ++k) add(x[i - 1] + k * spacing, 0.0, i - 1);
      for (int k = behind; k > 0; --k) add(x[i] - k * spacing, 0.0, i);
      ++gap;
    }
    add(x[i], y[i], i);
  }
  x = std::move(allX);
  y = std::move(allY);
  return places;
}

}  // namespace ZELM::QTX::internal
