#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"

namespace ZELM::QTX::internal {

// The linear part of a model that is a sum of profiles: a non-linear fit varies their positions and
// widths, and this finds the amplitudes with which their sum comes closest to the data.
//
// Profiles stay between calls. Only those that were set anew cost new products with the others.
class LinearAmplitudes {
 public:
  explicit LinearAmplitudes(std::size_t count)
      : m_profiles(count), m_products(count, count), m_amplitudes(count) {}

  // The values of a profile at the data points from `first` on; it is 0 elsewhere. Values up to
  // 1e-12 of its full height, which may lie outside the data, do not influence the amplitudes.
  void SetProfile(std::size_t profile, std::size_t first, std::span<const double> values,
                  double height);

  // Solves for the amplitudes and turns the data into residuals, model minus data. All profiles lie
  // within the data. False when there is no solution: nothing has changed then.
  bool Fit(std::span<double> data);

  // Profiles without values have the amplitude 0, equal profiles have equal amplitudes.
  const std::vector<double>& Amplitudes() const { return m_amplitudes; }

 private:
  struct Profile {
    std::size_t first = 0;
    std::vector<double> values;
    double negligible = 0.0;
    bool isNew = true;

    bool Counts(std::size_t i) const { return values[i] > negligible; }
  };

  static double Product(const Profile& a, const Profile& b);
  void UpdateProducts();

  std::vector<Profile> m_profiles;
  Matrix m_products;
  std::vector<double> m_amplitudes;
  SingularValueDecomposition m_decomposition;
};

}  // namespace ZELM::QTX::internal
