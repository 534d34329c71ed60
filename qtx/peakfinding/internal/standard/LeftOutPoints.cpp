#include "qtx/peakfinding/internal/standard/LeftOutPoints.h"

#include <algorithm>
#include <cmath>

#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX::internal {
namespace {

struct Gap {
  std::size_t next;  // the point behind it
  double spacing;    // of the points around it
};

// A gap is wide beside one of the intervals next to it. Between single points, whose intervals are
// all gaps, the last spacing that was seen tells, and at the start that of close points. Masses
// that were rounded until some coincide tell nothing.
std::vector<Gap> FindGaps(const std::vector<double>& x) {
  constexpr double kGap = 2.5, kGapAmongGaps = 10.0;  // spacings
  std::vector<Gap> gaps;
  const auto width = [&](std::size_t i) { return x[i] - x[i - 1]; };
  std::vector<double> widths, scratch;
  for (std::size_t i = 1; i < x.size(); ++i) widths.push_back(width(i));
  double spacing = Quantile(widths, 0.1, scratch);
  for (std::size_t i = 1; i < x.size(); ++i) {
    if (!(width(i) > 0.0)) return {};
    const double closest =
        std::min(width(std::max<std::size_t>(i - 1, 1)), width(std::min(i + 1, x.size() - 1)));
    if (width(i) > std::min(kGap * closest, kGapAmongGaps * spacing)) {
      gaps.push_back({i, std::min(closest, spacing)});
    } else {
      spacing = width(i);
    }
  }
  return gaps;
}

}  // namespace

std::vector<int> FillGapsWithZeros(std::vector<double>& x, std::vector<double>& y) {
  constexpr std::size_t kPointsForEachGap = 100;  // and fewer, where zeros were left out
  constexpr double kMostInGap = 1000.0, kMostInAll = 1e7;
  const std::vector<Gap> gaps = FindGaps(x);
  if (gaps.empty() || kPointsForEachGap * gaps.size() < x.size()) return {};

  const double most = std::min(kMostInGap, kMostInAll / static_cast<double>(gaps.size()));
  std::vector<double> allX, allY;
  std::vector<int> places;
  const auto add = [&](double position, double intensity, std::size_t place) {
    allX.push_back(position);
    allY.push_back(intensity);
    places.push_back(static_cast<int>(place));
  };
  auto gap = gaps.begin();
  for (std::size_t i = 0; i < x.size(); ++i) {
    if (gap != gaps.end() && gap->next == i) {
      const double width = x[i] - x[i - 1];
      const double missing = std::round(width / gap->spacing) - 1.0;
      const double spacing = missing > most ? gap->spacing : width / (missing + 1.0);
      const int half = static_cast<int>(std::min(missing, most) / 2.0);
      const int rest = static_cast<int>(std::min(missing, most)) - half;
      for (int k = 1; k <= half; ++k) add(x[i - 1] + k * spacing, 0.0, i - 1);
      for (int k = rest; k > 0; --k) add(x[i] - k * spacing, 0.0, i);
      ++gap;
    }
    add(x[i], y[i], i);
  }
  x = std::move(allX);
  y = std::move(allY);
  return places;
}

}  // namespace ZELM::QTX::internal
