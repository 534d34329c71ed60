#pragma once

#include <span>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX::internal {

// For each plane of a support vector machine, its normal in every step of the training.
using Directions = std::vector<std::vector<std::vector<double>>>;

// Turns vectors into their coordinates along directions, which belong to the caller. The normals of
// different planes are not orthogonal, so that the order counts: training and classification have
// to take the same.
class Projection {
 public:
  // Step after step, and within a step plane after plane.
  explicit Projection(const Directions& directions);
  // The planes of one step.
  explicit Projection(const std::vector<std::vector<double>>& normals);

  std::size_t size() const { return m_axes.size(); }

  // Appends the coordinate along each direction, and takes that component out of the vector before
  // it turns to the next. A direction of length 0 gives 0.
  void CalcCoordinatesAndModifyData(std::span<double> vector,
                                    std::vector<double>& coordinates) const;

 private:
  struct Axis {
    std::span<const double> direction;
    double squaredLength;
  };
  void Add(std::span<const double> direction);

  std::vector<Axis> m_axes;
};

// Whether no two directions of one plane have an inner product beyond ±tolerance.
bool AreOrthogonal(const Directions& directions, double tolerance);

// Whether no plane's last direction has an inner product above +tolerance with an earlier one. If
// it has, `index` names that one and `product` tells how much.
bool IsLastOrthogonal(const Directions& directions, double tolerance, unsigned int& index,
                      double& product);

// Null and INTERNAL_OUT_OF_BOUND_EXCEPTION for a class that is not there.
const std::vector<std::vector<double>>* CoordinatesOfClass(
    const std::vector<std::vector<std::vector<double>>>& coordinates, unsigned int classIndex,
    CQTXError::ERRORCODES& error);

}  // namespace ZELM::QTX::internal
