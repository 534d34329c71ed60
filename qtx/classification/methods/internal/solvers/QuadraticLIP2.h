#pragma once

#include <Eigen/Core>
#include <optional>

#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Minimises ½ zᵀHz + cᵀz subject to Az ≥ b, for a diagonal H with positive entries h, by the primal
// active-set method: from a feasible point it walks towards the minimum on the constraints that are
// active, takes in a constraint that blocks the way, and at that minimum lets go of the one with
// the most negative multiplier.
//
// After A H⁻¹ Aᵀ has been formed, an iteration costs the square of the number of constraints,
// however many variables there are. A search that rounding leads astray is made again in quadruple
// precision, which takes far longer.
class CQuadraticLIP2 {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Vector = Eigen::VectorXd;
  using Matrix = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

  // The problem belongs to the caller, and must outlive Solve().
  CQuadraticLIP2(const Vector& c, const Vector& h, const Vector& b, const Matrix& A)
      : m_c(c), m_h(h), m_b(b), m_A(A) {}

  void SetInitialSolution(const Vector& start) { m_start = start; }
  // By how much a constraint may be missed.
  void SetEpsilon(double epsilon) { m_epsilon = epsilon; }

  // The result stays untouched after a stop, and with
  //   CQUADRATICLIP_INITIAL_SOLUTION  no start, or one that is not feasible,
  //   CQUADRATICLIP_DIMENSION         the sizes of the problem do not match.
  // It is the last point reached, but not the minimum, with
  //   CQUADRATICLIP_MATRIX_INVERSION  H, or the active constraints, are singular,
  //   CQUADRATICLIP_NO_DECREASE       five iterations for each constraint did not suffice,
  //   CQUADRATICLIP_FEASIBILITY       rounding has led out of the feasible region.
  // A point that is not feasible is printed to the standard output.
  void Solve(Vector& result, ERRORCODES& error, IProgressEvent* progress, IRequest* request) const;

 private:
  bool CheckFeasibility(const Vector& point) const;

  const Vector& m_c;
  const Vector& m_h;
  const Vector& m_b;
  const Matrix& m_A;
  std::optional<Vector> m_start;
  double m_epsilon = 0.0;
};

}  // namespace ZELM::QTX
