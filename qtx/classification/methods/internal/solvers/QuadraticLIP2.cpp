#include "qtx/classification/methods/internal/solvers/QuadraticLIP2.h"

#include <algorithm>
#include <boost/multiprecision/cpp_bin_float.hpp>
#include <boost/multiprecision/eigen.hpp>
#include <cmath>
#include <iomanip>
#include <iostream>
#include <limits>
#include <vector>

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {
namespace {

using Eigen::Index;
using ERRORCODES = CQTXError::ERRORCODES;
using std::sqrt;
using Quadruple = boost::multiprecision::cpp_bin_float_quad;

constexpr Index kIterationsPerConstraint = 5;
constexpr int kRoundingsOfPivot = 45;  // a pivot up to that many is taken for 0

// The active constraints, with the Cholesky factor of their block of the symmetric matrix P.
template <class Real>
class ActiveSet {
 public:
  using Vector = Eigen::VectorX<Real>;
  using Square = Eigen::MatrixX<Real>;

  explicit ActiveSet(const Square& P) : m_P(P), m_factor(P.rows(), P.rows()) {}

  const std::vector<Index>& Members() const { return m_members; }

  // False when the constraint is a combination of the active ones.
  bool Add(Index constraint) {
    const Real rounding = kRoundingsOfPivot * std::numeric_limits<Real>::epsilon();
    const Index k = std::ssize(m_members);
    Vector row = m_P(m_members, constraint);
    Factor().solveInPlace(row);
    const Real pivot = m_P(constraint, constraint) - row.squaredNorm();
    if (!(pivot > rounding * m_P(constraint, constraint))) return false;
    m_factor.row(k).head(k) = row;
    m_factor(k, k) = sqrt(pivot);
    m_members.push_back(constraint);
    return true;
  }

  // The rows below move up, and rotations clear what then stands above the diagonal.
  void RemoveAt(Index position) {
    m_members.erase(m_members.begin() + position);
    const Index k = std::ssize(m_members);
    for (Index j = 0; j <= k; ++j) {
      Real* column = &m_factor(0, j);
      const Index first = std::max(j, position + 1);
      std::copy(column + first, column + k + 1, column + first - 1);
    }
    for (Index j = position; j < k; ++j) {
      Real *left = &m_factor(0, j), *right = &m_factor(0, j + 1);
      const Real length = sqrt(left[j] * left[j] + right[j] * right[j]);
      const Real cosine = left[j] / length, sine = right[j] / length;
      for (Index i = j; i < k; ++i) {
        const Real rotated = cosine * left[i] + sine * right[i];
        right[i] = cosine * right[i] - sine * left[i];
        left[i] = rotated;
      }
    }
  }

  // The multipliers that change the active constraints by their entries of `change`.
  Vector Multipliers(const Vector& change) const {
    Vector multipliers = change(m_members);
    const auto factor = Factor();
    factor.solveInPlace(multipliers);
    factor.transpose().solveInPlace(multipliers);
    return multipliers;
  }

 private:
  using Triangle = Eigen::TriangularView<const Eigen::Block<const Square>, Eigen::Lower>;
  Triangle Factor() const {
    const Index k = std::ssize(m_members);
    return m_factor.topLeftCorner(k, k).template triangularView<Eigen::Lower>();
  }

  const Square& m_P;
  Square m_factor;
  std::vector<Index> m_members;
};

template <class Matrix, class Vector>
auto ConstraintProducts(const Matrix& A, const Vector& h) {
  using Square = Eigen::MatrixX<typename Matrix::Scalar>;
  const Matrix scaled = A * h.cwiseSqrt().cwiseInverse().asDiagonal();
  Square P = Square::Zero(A.rows(), A.rows());
  if (scaled.size() > 0) P.template selfadjointView<Eigen::Lower>().rankUpdate(scaled);
  return Square(P.template selfadjointView<Eigen::Lower>());
}

// Every point on the way is free + share (start - free) + H⁻¹Aᵀ weights, where `free` is the
// minimum without constraints. The search moves share and weights, and follows Az along.
template <class Real>
class ActiveSetSearch {
 public:
  using Vector = Eigen::VectorX<Real>;
  using Matrix = Eigen::Matrix<Real, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

  // All but c belongs to the caller.
  ActiveSetSearch(const Vector& c, const Vector& h, const Vector& b, const Matrix& A,
                  const Vector& start, Real epsilon)
      : m_h(h),
        m_b(b),
        m_A(A),
        m_start(start),
        m_epsilon(epsilon),
        m_P(ConstraintProducts(A, h)),
        m_active(m_P),
        m_free(-c.cwiseQuotient(h)),
        m_sidesOfFree(A * m_free),
        m_sides(A * start),
        m_weights(Vector::Zero(b.size())) {
    for (Index i = 0; i < b.size(); ++i) {
      if (b[i] <= m_sides[i] && m_sides[i] <= b[i] + epsilon) m_active.Add(i);
    }
  }

  // Leaves the last point reached, unless proceed(iterations, limit) stops it by answering false.
  template <class Proceed>
  ERRORCODES Run(Eigen::VectorXd& point, Proceed proceed) {
    const Index limit = kIterationsPerConstraint * m_b.size();
    bool goesOn = Iterate();
    for (Index done = 1; goesOn && done < limit; ++done) {
      if (!proceed(done + 1, limit)) return CQTXError::QTX_USER_ABORT;
      goesOn = Iterate();
    }
    const Vector reached = Point();
    point = reached.template cast<double>();
    if (goesOn) return CQTXError::CQUADRATICLIP_NO_DECREASE;
    const Vector sides = m_A * reached;
    if ((sides.array() >= m_b.array() - m_epsilon).all()) return CQTXError::QTX_OK;
    return m_implied.empty() ? CQTXError::CQUADRATICLIP_FEASIBILITY
                             : CQTXError::CQUADRATICLIP_MATRIX_INVERSION;
  }

 private:
  // Moves towards the minimum at which the active constraints keep their values. A negative
  // multiplier tells there that its constraint holds the point back. False at the minimum of all.
  bool Iterate() {
    const std::vector<Index>& active = m_active.Members();
    const Vector multipliers = m_active.Multipliers(m_sides - m_sidesOfFree);
    Vector goal = m_sidesOfFree;
    for (Index j = 0; j < multipliers.size(); ++j) goal += multipliers[j] * m_P.col(active[j]);
    for (const Index i : active) goal[i] = m_sides[i];
    for (const Index i : m_implied) goal[i] = m_sides[i];

    const auto [length, blocking] = ComputeStepLength(goal);
    m_sides += length * (goal - m_sides);
    m_share *= 1.0 - length;
    m_weights *= 1.0 - length;
    m_weights(active) += length * multipliers;
    if (blocking) {
      if (!m_active.Add(*blocking)) m_implied.push_back(*blocking);
      return true;
    }

    Index weakest = 0;
    if (active.empty() || multipliers.minCoeff(&weakest) >= 0.0) return false;
    m_active.RemoveAt(weakest);
    m_implied.clear();
    return true;
  }

  Vector Point() const {
    Vector point = m_free + m_share * (m_start - m_free) + Shift(m_weights);
    // Far from the free minimum that sum cancels: put the point back onto the active constraints.
    Vector correction = Vector::Zero(m_b.size());
    correction(m_active.Members()) = m_active.Multipliers(m_sides - m_A * point);
    return point + Shift(correction);
  }

  Vector Shift(const Vector& weights) const {
    return (m_A.transpose() * weights).cwiseQuotient(m_h);
  }

  // How much of the way to the goal is free, and the first constraint that ends it.
  std::pair<Real, std::optional<Index>> ComputeStepLength(const Vector& goal) const {
    Real length = 1.0;
    std::optional<Index> blocking;
    for (Index i = 0; i < goal.size(); ++i) {
      if (!(goal[i] < m_b[i] - m_epsilon && goal[i] < m_sides[i])) continue;
      const Real ratio = std::max<Real>(m_sides[i] - m_b[i], 0.0) / (m_sides[i] - goal[i]);
      if (!blocking || ratio < length) {
        length = ratio;
        blocking = i;
      }
    }
    return {length, blocking};
  }

  const Vector& m_h;
  const Vector& m_b;
  const Matrix& m_A;
  const Vector& m_start;
  const Real m_epsilon;
  const Eigen::MatrixX<Real> m_P;  // A H⁻¹ Aᵀ
  ActiveSet<Real> m_active;
  // Combinations of active constraints. They cannot change, and seemed to block only by rounding.
  std::vector<Index> m_implied;
  const Vector m_free;
  const Vector m_sidesOfFree;
  Vector m_sides;  // Az
  Vector m_weights;
  Real m_share = 1.0;
};

}  // namespace

void CQuadraticLIP2::Solve(Vector& result, ERRORCODES& error, IProgressEvent* progress,
                           IRequest* request) const {
  const internal::LongOperation operation(progress, request);
  error = [&] {
    if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
    if (!m_start || m_start->size() != m_A.cols()) return CQTXError::CQUADRATICLIP_INITIAL_SOLUTION;
    if (m_c.size() != m_A.cols() || m_h.size() != m_A.cols() || m_b.size() != m_A.rows()) {
      return CQTXError::CQUADRATICLIP_DIMENSION;
    }
    if (!CheckFeasibility(*m_start)) return CQTXError::CQUADRATICLIP_INITIAL_SOLUTION;
    const bool isConvex = (m_h.array() > 0.0).all();
    if (!isConvex || m_b.size() == 0) {
      result = *m_start;
      return operation.Finish(isConvex ? CQTXError::QTX_OK
                                       : CQTXError::CQUADRATICLIP_MATRIX_INVERSION);
    }

    Vector point;
    ERRORCODES outcome =
        ActiveSetSearch<double>(m_c, m_h, m_b, m_A, *m_start, m_epsilon)
            .Run(point, [&](Index done, Index limit) { return operation.Proceed(done, limit); });
    if (outcome != CQTXError::QTX_OK && outcome != CQTXError::QTX_USER_ABORT) {
      // A H⁻¹ Aᵀ squares the entries of A, and raw intensities then use up the digits of a double.
      outcome = ActiveSetSearch<Quadruple>(m_c.cast<Quadruple>(), m_h.cast<Quadruple>(),
                                           m_b.cast<Quadruple>(), m_A.cast<Quadruple>(),
                                           m_start->cast<Quadruple>(), m_epsilon)
                    .Run(point, [&](Index, Index) { return operation.Continues(); });
    }
    if (outcome == CQTXError::QTX_USER_ABORT) return outcome;
    result = point;
    if (outcome != CQTXError::QTX_OK) CheckFeasibility(result);
    return operation.Finish(outcome);
  }();
}

bool CQuadraticLIP2::CheckFeasibility(const Vector& point) const {
  constexpr int kDigits = 15;
  const Vector sides = m_A * point;
  for (Index i = 0; i < sides.size(); ++i) {
    if (sides[i] >= m_b[i] - m_epsilon) continue;
    const internal::PlainNumbers plain(std::cout);
    std::cout << "Error: solution is not feasible:\n"
              << std::setprecision(kDigits) << "i= " << i << "  " << sides[i] << " < " << m_b[i]
              << "\ntemp solution:\n"
              << point << "\nleft side:\n"
              << sides << "\nright side:\n"
              << m_b << std::endl;
    return false;
  }
  return true;
}

}  // namespace ZELM::QTX
