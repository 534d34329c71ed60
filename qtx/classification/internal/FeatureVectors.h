#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <span>
#include <vector>

#include "qtx/numerics/internal/VectorSums.h"

namespace ZELM::QTX::internal {

// The geometry of feature vectors. Of two vectors the shorter one tells how far a sum goes.

inline double FeatureProduct(std::span<const double> a, std::span<const double> b) {
  const std::size_t length = std::min(a.size(), b.size());
  return std::transform_reduce(a.data(), a.data() + length, b.data(), 0.0);
}

inline double FeatureNorm(std::span<const double> a) { return std::sqrt(FeatureProduct(a, a)); }

// Summed in the order of the features, so that equal distances are equal wherever they are taken.
inline double SquaredFeatureDistance(std::span<const double> a, std::span<const double> b) {
  double sum = 0.0;
  for (std::size_t f = 0, length = std::min(a.size(), b.size()); f < length; ++f) {
    sum += (a[f] - b[f]) * (a[f] - b[f]);
  }
  return sum;
}

inline bool AreAllOfLength(std::span<const std::vector<double>> vectors, std::size_t length) {
  return std::ranges::all_of(vectors, [=](const auto& vector) { return vector.size() == length; });
}

// The length that all vectors have; none when they differ or there are no vectors.
inline std::optional<std::size_t> CommonFeatureCount(std::span<const std::vector<double>> vectors) {
  if (vectors.empty() || !AreAllOfLength(vectors, vectors.front().size())) return std::nullopt;
  return vectors.front().size();
}

}  // namespace ZELM::QTX::internal
