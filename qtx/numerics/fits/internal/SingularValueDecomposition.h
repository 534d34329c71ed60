#pragma once

#include <span>
#include <vector>

#include "qtx/numerics/fits/internal/Matrix.h"

namespace ZELM::QTX {

namespace internal {

// The singular value decomposition A = U * diag(w) * V^T of a matrix with m rows and n columns, by
// Householder reduction to bidiagonal form and implicitly shifted QR steps. It solves linear
// systems and least-squares problems, singular ones included:
//
//   SingularValueDecomposition svd;
//   if (!svd.Decompose(normalMatrix)) return false;
//   svd.DropValuesBelow(1e-8);
//   svd.Solve(rightHandSide, amplitudes);
//
// An object that is used again keeps its storage.
struct SingularValueDecomposition {
  Matrix u;               // m x n
  std::vector<double> w;  // n singular values, none negative, in the order in which they come out
  Matrix v;               // n x n, V itself rather than its transpose

  // False when a value of the matrix is not finite or a singular value does not converge; the
  // members are then no decomposition.
  bool Decompose(const Matrix& a);

  // The same with no more singular values than rows: for a matrix with few rows and many columns, u
  // is m x m and v is n x m. Covariances() needs the full form.
  bool DecomposeThin(const Matrix& a);

  // Sets the singular values below the given fraction of the largest one to 0.
  void DropValuesBelow(double fraction);

  // The x of smallest norm among those that come closest to A * x = b. Singular values of 0
  // contribute nothing. b has m values, x has n.
  void Solve(std::span<const double> b, std::span<double> x) const;

  // The covariances of the solution when the values of b have unit variance, n x n.
  Matrix Covariances() const;
};

}  // namespace internal

// The same on matrices of row pointers and on vectors, all with indices from 1 as dvector() and
// dmatrix() of OneBasedArrays.h allocate them. The results are 1 on success and 0 on failure.

// Replaces the m x n matrix a by U.
int svdcmp(double** a, int m, int n, double* w, double** v);

void svbksb(double** u, const double* w, double** v, int m, int n, const double* b, double* x);

namespace internal {

// Writes the values of the np basis functions at x into p[1..np].
using BasisFunctions = void (*)(double x, double* p, int np);

}  // namespace internal

// Fits y(x) = a[1] * X_1(x) + ... + a[ma] * X_ma(x) to ndata points with the standard deviations
// sig. Singular values below tol times the largest are set to 0. u (ndata x ma), v (ma x ma) and
// w[1..ma] receive the decomposition, chisq the sum of the squared weighted residuals.
int svdfit(const double* x, const double* y, const double* sig, int ndata, double* a, int ma,
           double** u, double** v, double* w, double* chisq, internal::BasisFunctions funcs,
           double tol);

// The covariances cvm[1..ma][1..ma] of the coefficients of a fit, from its v and w.
void svdvar(double** v, int ma, const double* w, double** cvm);

// sqrt(a^2 + b^2) without overflow or underflow on the way.
double pythag(double a, double b);

// Takes the text of a failure, which is not recorded. Always 0.
int rterror(const char* message);

}  // namespace ZELM::QTX
