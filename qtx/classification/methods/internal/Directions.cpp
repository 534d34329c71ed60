/*
 * Turns feature vectors into coordinates along the directions of separating planes, and checks
 * such directions for orthogonality. A Projection collects its axes when it is built and then
 * takes one coordinate after another, removing each axis from the vector before the next. It holds
 * views of the directions and no copies, so these must outlive it and stay in place.
 */
#include "qtx/classification/methods/internal/Directions.h"

#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {

// Takes the first direction of each plane, then the second of each, and so on. Planes with
// directions a1, a2 and b1 give the axes a1, b1, a2.
Projection::Projection(const Directions& directions) {
  std::size_t steps = 0;
  for (const auto& ofPlane : directions) steps = std::max(steps, ofPlane.size());
  for (std::size_t step = 0; step < steps; ++step) {
    for (const auto& ofPlane : directions) {
      if (step < ofPlane.size()) Add(ofPlane[step]);
    }
  }
}

Projection::Projection(const std::vector<std::vector<double>>& normals) {
  for (const std::vector<double>& normal : normals) Add(normal);
}

void Projection::Add(std::span<const double> direction) {
  m_axes.push_back({direction, FeatureProduct(direction, direction)});
}

void Projection::CalcCoordinatesAndModifyData(std::span<double> vector,
                                              std::vector<double>& coordinates) const {
  for (const auto& [direction, squaredLength] : m_axes) {
    const double coordinate =
        squaredLength == 0.0 ? 0.0 : FeatureProduct(vector, direction) / squaredLength;
    coordinates.push_back(coordinate);
    // The next axis sees only what is left. The vector (3, 4) on the axis (2, 0) gives 6 / 4 = 1.5
    // and leaves (0, 4).
    AddMultiple(vector, -coordinate, direction);
  }
}

bool AreOrthogonal(const Directions& directions, double tolerance) {
  for (const auto& ofPlane : directions) {
    for (std::size_t i = 0; i < ofPlane.size(); ++i) {
      // Compares each pair once, and only within one plane. Directions of different planes may be
      // oblique to each other.
      for (std::size_t j = 0; j < i; ++j) {
        if (std::abs(FeatureProduct(ofPlane[i], ofPlane[j])) > tolerance) return false;
      }
    }
  }
  return true;
}

bool IsLastOrthogonal(const Directions& directions, double tolerance, unsigned int& index,
                      double& product) {
  // On this return index and product keep the values the caller gave them.
  if (directions.empty() || directions.front().size() < 2) return true;
  for (const auto& ofPlane : directions) {
    // Adding 1 to the index, rather than subtracting 1 from the size, keeps an empty plane from
    // wrapping around and reaching back().
    for (index = 0; index + 1 < ofPlane.size(); ++index) {
      product = FeatureProduct(ofPlane.back(), ofPlane[index]);
      if (product > tolerance) return false;
    }
  }
  return true;
}

// The error is overwritten on success as well. The pointer leads into the caller's coordinates and
// is valid only as long as they are unchanged.
const std::vector<std::vector<double>>* CoordinatesOfClass(
    const std::vector<std::vector<std::vector<double>>>& coordinates, unsigned int classIndex,
    CQTXError::ERRORCODES& error) {
  const bool exists = classIndex < coordinates.size();
  error = exists ? CQTXError::QTX_OK : CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
  return exists ? &coordinates[classIndex] : nullptr;
}

}  // namespace ZELM::QTX::internal
