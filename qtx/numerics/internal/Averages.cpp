#include "qtx/numerics/internal/Averages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numeric>
#include <optional>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

// From this number of values on, looking at a sample of them first takes less time.
constexpr std::size_t kManyValues = 1000;

// The value with a rank, counted from 1. Reorders the values.
double ValueOfRank(std::span<double> values, std::size_t rank) {
  const auto place = values.begin() + (rank - 1);
  std::nth_element(values.begin(), place, values.end(), AscendingNaNLast());
  return *place;
}

// The same for many values. A sample of them gives two bounds between which the wanted value almost
// certainly lies, and only the few values between the bounds are looked at more closely. Nothing
// when the value lies outside after all.
std::optional<double> FindBetweenBounds(std::span<const double> values, std::size_t rank,
                                        std::vector<double>& scratch) {
  constexpr std::size_t kStride = 19;  // in step with no likely period of a signal
  const std::size_t sampleSize = values.size() / kStride;
  scratch.resize(values.size() + sampleSize);
  const std::span<double> sample = std::span(scratch).last(sampleSize);
  for (std::size_t i = 0; i < sampleSize; ++i) sample[i] = values[i * kStride];

  // Three standard deviations of a rank in the sample; those of the median are the largest.
  const auto margin = SaturatingCast<std::size_t>(1.5 * std::sqrt(sampleSize)) + 1;
  const std::size_t place = rank / kStride;
  double low = -std::numeric_limits<double>::infinity();
  double high = std::numeric_limits<double>::infinity();
  auto begin = sample.begin();
  if (place >= margin) {
    begin += place - margin;
    std::nth_element(sample.begin(), begin, sample.end(), AscendingNaNLast());
    low = *begin;
  }
  if (place + margin < sampleSize) {
    const auto end = sample.begin() + (place + margin);
    std::nth_element(begin, end, sample.end(), AscendingNaNLast());
    high = *end;
  }

  std::size_t below = 0, between = 0;
  for (const double value : values) {
    const bool isBelow = value < low;
    scratch[between] = value;
    between += !isBelow & (value <= high);  // without branches
    below += isBelow;
  }
  if (rank <= below || rank > below + between) return std::nullopt;
  return ValueOfRank(std::span(scratch).first(between), rank - below);
}

}  // namespace

double Mean(std::span<const double> values) {
  if (values.empty()) return 0.0;
  // Relative to the first value, so that equal values leave no rounding error. Several sums grow
  // side by side; one would have to wait for each of its terms.
  std::array<double, 8> sums{};
  std::size_t i = 0;
  for (; i + sums.size() <= values.size(); i += sums.size()) {
    for (std::size_t k = 0; k < sums.size(); ++k) sums[k] += values[i + k] - values[0];
  }
  double sum = std::accumulate(sums.begin(), sums.end(), 0.0);
  for (const double value : values.subspan(i)) sum += value - values[0];
  return values[0] + sum / static_cast<double>(values.size());
}

double Quantile(std::span<const double> values, double level, std::vector<double>& scratch) {
  if (values.empty()) return 0.0;
  const std::size_t count = values.size();
  const double place = level * static_cast<double>(count) + 0.5;
  const std::size_t rank = std::clamp(SaturatingCast<std::size_t>(place), std::size_t{1}, count);
  if (count >= kManyValues) {
    if (const auto found = FindBetweenBounds(values, rank, scratch)) return *found;
  }
  scratch.assign(values.begin(), values.end());
  return ValueOfRank(scratch, rank);
}

double MeanAbsoluteDeviation(std::span<const double> values, double centre) {
  if (values.empty()) return 0.0;
  double sum = 0.0;
  for (double value : values) sum += std::abs(value - centre);
  return sum / static_cast<double>(values.size());
}

}  // namespace ZELM::QTX::internal
