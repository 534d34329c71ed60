#include "qtx/numerics/filters1d/internal/SlidingSumDerivative.h"

#include <algorithm>
#include <cstdint>

namespace ZELM::QTX::internal {
namespace {

// The sums may take up to half of the signal, and single points of a very short one.
std::int64_t LimitWidth(std::int64_t width, std::int64_t size) {
  return size < 7 ? 1 : std::min(width, (size - 2) / 2);
}

// The derivative at the points first to last. The signal goes on beyond its ends with its end
// values. The sum of all distances between points on either side makes it the slope of a line.
void Derive(std::span<const double> signal, std::int64_t width, std::int64_t first,
            std::int64_t last, std::span<double> derivative) {
  if (width == 0) {
    std::fill(derivative.begin() + first, derivative.begin() + last + 1, 0.0);
    return;
  }
  const std::int64_t end = std::ssize(signal) - 1;
  const auto before = [&](std::int64_t k) { return signal[std::max<std::int64_t>(k, 0)]; };
  const auto after = [&](std::int64_t k) { return signal[std::min(k, end)]; };
  const double distances = static_cast<double>(width) * static_cast<double>(width + 1);

  double difference = 0.0;
  for (std::int64_t j = 1; j <= width; ++j) difference += after(first + j) - before(first - j);
  derivative[first] = difference / distances;
  for (std::int64_t k = first + 1; k <= last; ++k) {
    difference += (after(k + width) - signal[k]) - (signal[k - 1] - before(k - 1 - width));
    derivative[k] = difference / distances;
  }
}

// Near the ends the sums are not complete: the first and last points take the nearest full value.
void FillStart(std::span<double> signal, std::int64_t width) {
  if (width < 2 * std::ssize(signal) - 1) std::fill_n(signal.begin(), width, signal[width]);
}
void FillEnd(std::span<double> signal, std::int64_t width) {
  if (width < 2 * std::ssize(signal) - 1) {
    std::fill_n(signal.rbegin(), width, signal[signal.size() - width - 1]);
  }
}

}  // namespace

void SlidingSumDerivative::Apply(std::vector<double>& signal, unsigned int width) {
  constexpr unsigned int kStart = 0;
  Apply(signal, {&kStart, 1}, {&width, 1});
}

// The last points of a segment, whose sums reach into the next one, belong to that one.
void SlidingSumDerivative::Apply(std::vector<double>& signal, std::span<const unsigned int> starts,
                                 std::span<const unsigned int> widths) {
  if (signal.empty()) return;
  const std::int64_t size = std::ssize(signal);
  const std::size_t segments = std::min(starts.size(), widths.size());
  m_derivative.resize(signal.size());

  std::int64_t first = 0;
  for (std::size_t i = 0; i < segments && first < size; ++i) {
    const std::int64_t width = LimitWidth(widths[i], size);
    std::int64_t last = size - 1;
    if (i + 1 < segments) {
      const std::int64_t next = starts[i + 1];
      last = std::min(last, next - 1 > width ? next - width : next - 1);
    }
    if (last < first) continue;
    Derive(signal, width, first, last, m_derivative);
    first = last + 1;
  }
  std::ranges::copy(m_derivative, signal.begin());
  FillStart(signal, LimitWidth(widths[0], size));
  FillEnd(signal, LimitWidth(widths[segments - 1], size));
}

}  // namespace ZELM::QTX::internal
