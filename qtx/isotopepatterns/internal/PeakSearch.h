#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "qtx/foundation/internal/AscendingAxis.h"
#include "qtx/foundation/internal/MassConstants.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {

// A charge that follows from a quotient. NaN and negative values give 0, which is no charge.
constexpr unsigned int RoundedCharge(double charge) {
  return SaturatingCast<unsigned int>(charge + 0.5);
}

// A peak belongs to an isotope position of a charge only within a quarter of the spacing.
inline double ToleranceAtCharge(double tolerance, unsigned int charge) {
  return std::min(tolerance, 0.25 / charge);
}

// Searches among peaks by ascending m/z. They cost the logarithm of the distance from `first`.

// The first peak from `first` on that does not lie below the limit; the number of peaks if none.
inline std::int64_t FirstPeakFrom(std::span<const double> mz, std::int64_t first, double limit) {
  return first + CountBefore(mz.subspan(first), 0, [=](double at) { return at < limit; });
}

// Walks down from `start` to the first peak below the limit, or to the first of all.
inline std::int64_t LastPeakBelow(std::span<const double> mz, std::int64_t start, double limit) {
  const auto isBelow = [=](double at) { return at < limit; };
  return std::max<std::int64_t>(CountBefore(mz.first(start + 1), start, isBelow) - 1, 0);
}

// The peak from `first` on that is nearest to the target, the first of equally near ones. It has to
// be nearer than the tolerance; otherwise -1.
inline std::int64_t NearestPeak(std::span<const double> mz, std::int64_t first, double target,
                                double tolerance) {
  std::int64_t nearest = -1;
  for (std::int64_t i = FirstPeakFrom(mz, first, target - tolerance); i < std::ssize(mz); ++i) {
    if (const double distance = std::abs(mz[i] - target); distance < tolerance) {
      tolerance = distance;
      nearest = i;
    }
    if (mz[i] >= target) break;
  }
  return nearest;
}

// Mean and standard deviation of weighted values around 0, such as deviations of m/z.
class WeightedSpread {
 public:
  void Add(double value, double weight = 1.0) {
    m_weights += weight;
    m_sum += weight * value;
    m_squares += weight * value * value;
  }

  double Weights() const { return m_weights; }
  double Mean() const { return m_sum / m_weights; }
  double StdDev() const { return std::sqrt(VarianceFromMeans(m_squares / m_weights, Mean())); }

 private:
  double m_weights = 0.0;
  double m_sum = 0.0;
  double m_squares = 0.0;
};

}  // namespace ZELM::QTX::internal
