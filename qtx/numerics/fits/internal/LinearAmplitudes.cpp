/*
 * Solves a linear least-squares problem by normal equations. SetProfile() stores a profile trimmed
 * and marks it new; Fit() refreshes the scalar products that involve new ones, solves for the
 * amplitudes through a singular value decomposition and then replaces the data by the residuals.
 */
#include "qtx/numerics/fits/internal/LinearAmplitudes.h"

#include <algorithm>
#include <cmath>

namespace ZELM::QTX::internal {
namespace {

// Below this share of the largest singular value, a direction is made of rounding errors.
constexpr double kRoundingShare = 1e-14;

}  // namespace

void LinearAmplitudes::SetProfile(std::size_t profile, std::size_t first,
                                  std::span<const double> values, double height) {
  constexpr double kNegligible = 1e-12;
  const auto isZero = [](double value) { return value == 0.0; };
  const auto begin = std::ranges::find_if_not(values, isZero);
  // Zeros at both ends are cut off, which shortens the sums in Product(): 0, 0, 3, 5, 0 from index
  // 10 on become 3, 5 from index 12 on. Nothing but zeros leaves no values.
  const auto end = std::find_if_not(values.rbegin(), std::reverse_iterator(begin), isZero).base();

  Profile& target = m_profiles[profile];
  target.first = first + (begin - values.begin());
  target.values.assign(begin, end);
  target.negligible = kNegligible * std::abs(height);
  target.isNew = true;
}

double LinearAmplitudes::Product(const Profile& a, const Profile& b) {
  const std::size_t first = std::max(a.first, b.first);
  const std::size_t end = std::min(a.first + a.values.size(), b.first + b.values.size());
  double sum = 0.0;
  // Profiles that do not overlap give 0: for 0..4 and 10..14, first is 10 and end is 5.
  for (std::size_t i = first; i < end; ++i) {
    const std::size_t u = i - a.first, v = i - b.first;
    if (a.Counts(u) && b.Counts(v)) sum += a.values[u] * b.values[v];
  }
  return sum;
}

void LinearAmplitudes::UpdateProducts() {
  for (std::size_t k = 0; k < m_profiles.size(); ++k) {
    for (std::size_t j = 0; j <= k; ++j) {
      if (!m_profiles[k].isNew && !m_profiles[j].isNew) continue;
      m_products(k, j) = m_products(j, k) = Product(m_profiles[k], m_profiles[j]);
    }
  }
  // Cleared after the loops, because a flag decides about pairs in several rows.
  for (Profile& profile : m_profiles) profile.isNew = false;
}

bool LinearAmplitudes::Fit(std::span<double> data) {
  UpdateProducts();

  // Normal equations for profiles of unit norm, so that a small peak beside a large one is not
  // taken for a rounding error.
  const std::size_t count = m_profiles.size();
  std::vector<double> scale(count), projections(count), solution(count);
  for (std::size_t k = 0; k < count; ++k) {
    const Profile& profile = m_profiles[k];
    // Values 3 and 4 have the product 25 and the scale 0.2. A profile without weight gets the
    // scale 0, so its row and column vanish and its amplitude becomes 0.
    scale[k] = m_products(k, k) > 0.0 ? 1.0 / std::sqrt(m_products(k, k)) : 0.0;
    for (std::size_t i = 0; i < profile.values.size(); ++i) {
      if (profile.Counts(i)) projections[k] += profile.values[i] * data[profile.first + i];
    }
    projections[k] *= scale[k];
    if (!std::isfinite(projections[k])) return false;
  }
  Matrix normal(count, count);
  for (std::size_t k = 0; k < count; ++k) {
    for (std::size_t j = 0; j < count; ++j) {
      normal(j, k) = scale[j] * scale[k] * m_products(j, k);
    }
  }
  if (!m_decomposition.Decompose(normal)) return false;
  m_decomposition.DropValuesBelow(kRoundingShare);
  m_decomposition.Solve(projections, solution);

  // The data change from here on, after the last return that reports failure.
  for (double& value : data) value = -value;
  for (std::size_t k = 0; k < count; ++k) {
    m_amplitudes[k] = scale[k] * solution[k];
    const Profile& profile = m_profiles[k];
    for (std::size_t i = 0; i < profile.values.size(); ++i) {
      // Values too small to count in the products still belong to the model.
      data[profile.first + i] += m_amplitudes[k] * profile.values[i];
    }
  }
  return true;
}

}  // namespace ZELM::QTX::internal
