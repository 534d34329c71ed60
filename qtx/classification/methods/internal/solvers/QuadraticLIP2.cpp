#include "qtx/classification/methods/internal/solvers/QuadraticLIP2.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <iostream>
#include <vector>

#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {
namespace {

using Eigen::Index;
using Vector = CQuadraticLIP2::Vector;
using Matrix = CQuadraticLIP2::Matrix;

constexpr Index kIterationsPerConstraint = 5;

// The active constraints, with the Cholesky factor of their block of the symmetric matrix P.
class ActiveSet {
 public:
  explicit ActiveSet(const Eigen::MatrixXd& P) : m_P(P), m_factor(P.rows(), P.rows()) {}

  const std::vector<Index>& Members() const { return m_members; }

  // False when the constraint is a combination of the active ones.
  bool Add(Index constraint) {
    constexpr double kRounding = 1e-14;
    const Index k = std::ssize(m_members);
    Vector row = m_P(m_members, constraint);
    Factor().solveInPlace(row);
    const double pivot = m_P(constraint, constraint) - row.squaredNorm();
    if (!(pivot > kRounding * m_P(constraint, constraint))) return false;
    m_factor.row(k).head(k) = row;
    m_factor(k, k) = std::sqrt(pivot);
    m_members.push_back(constraint);
    return true;
  }

  // The rows below move up, and rotations clear what then stands above the diagonal.
  void RemoveAt(Index position) {
    m_members.erase(m_members.begin() + position);
    const Index k = std::ssize(m_members);
    for (Index j = 0; j <= k; ++j) {
      double* column = &m_factor(0, j);
      const Index first = std::max(j, position + 1);
      std::copy(column + first, column + k + 1, column + first - 1);
    }
    for (Index j = position; j < k; ++j) {
      double *left = &m_factor(0, j), *right = &m_factor(0, j + 1);
      const double length = std::hypot(left[j], right[j]);
      const double cosine = left[j] / length, sine = right[j] / length;
      for (Index i = j; i < k; ++i) {
        const double rotated = cosine * left[i] + sine * right[i];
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
  using Triangle = Eigen::TriangularView<const Eigen::Block<const Eigen::MatrixXd>, Eigen::Lower>;
  Triangle Factor() const {
    const Index k = std::ssize(m_members);
    return m_factor.topLeftCorner(k, k).triangularView<Eigen::Lower>();
  }

  const Eigen::MatrixXd& m_P;
  Eigen::MatrixXd m_factor;
  std::vector<Index> m_members;
};

Eigen::MatrixXd ConstraintProducts(const Matrix& A, const Vector& h) {
  const Matrix scaled = A * h.cwiseSqrt().cwiseInverse().asDiagonal();
  Eigen::MatrixXd P = Eigen::MatrixXd::Zero(A.rows(), A.rows());
  if (scaled.size() > 0) P.selfadjointView<Eigen::Lower>().rankUpdate(scaled);
  return P.selfadjointView<Eigen::Lower>();
}

// Every point on the way is free + share (start - free) + H⁻¹Aᵀ weights, where `free` is the
// minimum without constraints. The search moves share and weights, and follows Az along.
class ActiveSetSearch {
 public:
  ActiveSetSearch(const Vector& c, const Vector& h, const Vector& b, const Matrix& A,
                  const Vector& start, double epsilon)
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

  // False at the minimum.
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

  bool HasImpliedConstraints() const { return !m_implied.empty(); }

  Vector Point() const {
    Vector point = m_free + m_share * (m_start - m_free) + Shift(m_weights);
    // Far from the free minimum that sum cancels: put the point back onto the active constraints.
    Vector correction = Vector::Zero(m_b.size());
    correction(m_active.Members()) = m_active.Multipliers(m_sides - m_A * point);
    return point + Shift(correction);
  }

 private:
  Vector Shift(const Vector& weights) const {
    return (m_A.transpose() * weights).cwiseQuotient(m_h);
  }

  // How much of the way to the goal is free, and the first constraint that ends it.
  std::pair<double, std::optional<Index>> ComputeStepLength(const Vector& goal) const {
    double length = 1.0;
    std::optional<Index> blocking;
    for (Index i = 0; i < goal.size(); ++i) {
      if (!(goal[i] < m_b[i] - m_epsilon && goal[i] < m_sides[i])) continue;
      const double ratio = std::max(m_sides[i] - m_b[i], 0.0) / (m_sides[i] - goal[i]);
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
  const double m_epsilon;
  const Eigen::MatrixXd m_P;  // A H⁻¹ Aᵀ
  ActiveSet m_active;
  // Combinations of active constraints. They cannot change, and seemed to block only by rounding.
  std::vector<Index> m_implied;
  const Vector m_free;
  const Vector m_sidesOfFree;
  Vector m_sides;  // Az
  Vector m_weights;
  double m_share = 1.0;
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

    ActiveSetSearch search(m_c, m_h, m_b, m_A, *m_start, m_epsilon);
    const Index limit = kIterationsPerConstraint * m_b.size();
    bool goesOn = search.Iterate();
    for (Index done = 1; goesOn && done < limit; ++done) {
      if (!operation.Proceed(done + 1, limit)) return CQTXError::QTX_USER_ABORT;
      goesOn = search.Iterate();
    }
    result = search.Point();
    if (goesOn) return operation.Finish(CQTXError::CQUADRATICLIP_NO_DECREASE);
    if (CheckFeasibility(result)) return operation.Finish();
    return operation.Finish(search.HasImpliedConstraints()
                                ? CQTXError::CQUADRATICLIP_MATRIX_INVERSION
                                : CQTXError::CQUADRATICLIP_FEASIBILITY);
  }();
}

bool CQuadraticLIP2::CheckFeasibility(const Vector& point) const {
  constexpr int kDigits = 15;
  const Vector sides = m_A * point;
  for (Index i = 0; i < sides.size(); ++i) {
    if (sides[i] >= m_b[i] - m_epsilon) continue;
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
