/*
 * Checks the active-set solver against an exhaustive search on small random programs, and its
 * error codes on a larger one. The search takes every subset of the constraints as equations,
 * solves for the minimum on them, and keeps the lowest objective among the feasible points. The
 * solver starts from the origin, which the random programs are built to allow, and must reach the
 * same objective.
 */
#include "qtx/classification/methods/internal/solvers/QuadraticLIP2.h"

#include <gmock/gmock.h>

#include <random>

#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Vector = CQuadraticLIP2::Vector;

// A random program whose origin is feasible, and lies on some of its constraints.
struct Program {
  Program(int variables, int constraints, std::mt19937& random)
      : c(variables), h(variables), b(constraints), A(constraints, variables) {
    std::normal_distribution<double> normal;
    for (int j = 0; j < variables; ++j) {
      c[j] = 3.0 * normal(random);
      h[j] = 0.2 + std::abs(normal(random));
      for (int i = 0; i < constraints; ++i) A(i, j) = normal(random);
    }
    for (int i = 0; i < constraints; ++i) b[i] = i % 4 == 0 ? 0.0 : -std::abs(normal(random));
  }

  double Objective(const Vector& z) const { return 0.5 * z.dot(h.cwiseProduct(z)) + c.dot(z); }

  CQTXError::ERRORCODES Solve(Vector& z, TrainingHost* host = nullptr) const {
    CQuadraticLIP2 solver(c, h, b, A);
    solver.SetInitialSolution(Vector::Zero(c.size()));
    solver.SetEpsilon(1e-9);
    CQTXError::ERRORCODES error;
    solver.Solve(z, error, host, host);
    return error;
  }

  // The minimum with the constraints of the mask as equations.
  Vector MinimumOn(unsigned int mask) const {
    // Starts at the minimum without constraints and moves onto one equation after another. Each
    // normal is H⁻¹ times its row, made orthogonal to the earlier ones, so a later move keeps the
    // equations already met.
    Vector z = -c.cwiseQuotient(h);
    std::vector<Vector> normals;  // orthonormal in the metric of H
    for (int i = 0; i < b.size(); ++i) {
      if ((mask >> i & 1) == 0) continue;
      const Vector row = A.row(i);
      Vector normal = row.cwiseQuotient(h);
      for (const Vector& earlier : normals) normal -= row.dot(earlier) * earlier;
      const double square = normal.dot(h.cwiseProduct(normal));
      // The row depends on earlier ones and gives no new direction. Its equation may stay unmet,
      // so the caller has to test feasibility.
      if (square < 1e-12) continue;
      z += (b[i] - row.dot(z)) / square * normal;
      normals.push_back(normal / std::sqrt(square));
    }
    return z;
  }

  Vector c, h, b;
  CQuadraticLIP2::Matrix A;
};

TEST(QuadraticLIP2, FindsTheBestOfAllActiveSets) {
  std::mt19937 random;
  for (int trial = 0; trial < 60; ++trial) {
    Program program(2 + trial % 7, 1 + trial % 6, random);
    // Such a trial has 1 + 4 = 5 constraints, so row 4 exists, and b[0] and b[4] are both 0.
    if (trial % 6 == 4) program.A.row(4) = program.A.row(0);  // both are active at the start
    double best = 0.0;
    for (unsigned int mask = 0; mask < 1u << program.b.size(); ++mask) {
      const Vector z = program.MinimumOn(mask);
      bool isFeasible = true;
      for (int i = 0; i < program.b.size(); ++i) {
        isFeasible &= program.A.row(i).dot(z) >= program.b[i] - 1e-9;
      }
      if (isFeasible) best = std::min(best, program.Objective(z));
    }
    Vector z;
    ASSERT_EQ(program.Solve(z), CQTXError::QTX_OK) << trial;
    EXPECT_NEAR(program.Objective(z), best, 1e-7) << trial;
  }
}

TEST(QuadraticLIP2, LeavesTheResultAloneWhenItCannotStartOrIsStopped) {
  std::mt19937 random;
  Program program(10, 20, random);
  Vector z;
  TrainingHost host(2);
  EXPECT_EQ(program.Solve(z, &host), CQTXError::QTX_USER_ABORT);

  program.b[3] = 0.5;
  testing::internal::CaptureStdout();
  EXPECT_EQ(program.Solve(z), CQTXError::CQUADRATICLIP_INITIAL_SOLUTION);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::StartsWith("Error: solution is not feasible:\ni= 3  0 < 0.5\n"));
  program.b.resize(2);
  EXPECT_EQ(program.Solve(z), CQTXError::CQUADRATICLIP_DIMENSION);
  // All three calls were given the same z, so one check at the end covers the abort, the
  // infeasible start and the wrong size.
  EXPECT_EQ(z.size(), 0);
}

}  // namespace
}  // namespace ZELM::QTX
