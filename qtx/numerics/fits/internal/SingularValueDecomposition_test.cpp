/*
 * Checks the decomposition against its defining properties on generated matrices, then the
 * functions on arrays with indices from 1 against small problems solved by hand. The matrices have
 * a known rank, so the product U * diag(w) * V^T, the orthonormal columns and the number of
 * nonzero singular values can be tested without stored results. For the fits, one object allocates
 * the arrays, runs svdfit() and then svdvar() on the v and w it leaves, and frees them when the
 * test ends.
 */
#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "qtx/numerics/internal/OneBasedArrays.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Adds up as many products of a random column and a random row as the rank asks for, so the rank
// must not exceed either dimension; rank 0 adds nothing and leaves the matrix as constructed. The
// seed depends on the dimensions alone, so a failing case can be repeated.
Matrix RandomMatrix(std::size_t rows, std::size_t columns, std::size_t rank) {
  std::mt19937 generator(static_cast<unsigned int>(100 * rows + columns));
  std::uniform_real_distribution<double> uniform(-1.0, 1.0);
  Matrix matrix(rows, columns);
  for (std::size_t k = 0; k < rank; ++k) {
    std::vector<double> left(rows);
    for (double& value : left) value = uniform(generator);
    for (std::size_t j = 0; j < columns; ++j) {
      const double right = uniform(generator);
      for (std::size_t i = 0; i < rows; ++i) matrix(i, j) += left[i] * right;
    }
  }
  return matrix;
}

double ProductOfColumns(const Matrix& matrix, std::size_t a, std::size_t b) {
  double sum = 0.0;
  for (std::size_t i = 0; i < matrix.Rows(); ++i) sum += matrix(i, a) * matrix(i, b);
  return sum;
}

TEST(SingularValueDecomposition, GivesTheMatrixBack) {
  struct Case {
    std::size_t rows, columns, rank;
    double scale;
  };
  // The 3 x 6 matrix has at least three singular values of 0, and the 4 x 3 one of rank 0 has no
  // others. At scale 1e-200 the squares of the entries underflow to 0; at 1e150 their fourth
  // powers overflow.
  const Case cases[] = {{1, 1, 1, 1.0}, {5, 5, 5, 1.0},    {40, 7, 7, 1.0},  {3, 6, 3, 1.0},
                        {9, 9, 4, 1.0}, {6, 4, 4, 1e-200}, {6, 4, 4, 1e150}, {4, 3, 0, 1.0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.rows << " x " << c.columns << ", scale " << c.scale);
    Matrix a = RandomMatrix(c.rows, c.columns, c.rank);
    for (double& value : a.Values()) value *= c.scale;
    SingularValueDecomposition svd;
    ASSERT_TRUE(svd.Decompose(a));

    std::size_t rank = 0;
    const double largest = *std::ranges::max_element(svd.w);
    for (std::size_t k = 0; k < c.columns; ++k) {
      EXPECT_GE(svd.w[k], 0.0);
      for (std::size_t l = 0; l < c.columns; ++l) {
        EXPECT_NEAR(ProductOfColumns(svd.v, k, l), k == l, 1e-13);
        // Columns of u that belong to a vanishing singular value are exempt: with 3 rows, no more
        // than three of the six columns can be orthonormal. For the zero matrix 0 > 0 fails, so
        // none is checked and the rank counts as 0.
        if (svd.w[k] > 1e-12 * largest && svd.w[l] > 1e-12 * largest) {
          EXPECT_NEAR(ProductOfColumns(svd.u, k, l), k == l, 1e-13);
        }
      }
      rank += svd.w[k] > 1e-12 * largest;
    }
    EXPECT_EQ(rank, c.rank);
    for (std::size_t i = 0; i < c.rows; ++i) {
      for (std::size_t j = 0; j < c.columns; ++j) {
        double sum = 0.0;
        for (std::size_t k = 0; k < c.columns; ++k) sum += svd.u(i, k) * svd.w[k] * svd.v(j, k);
        // Rounding errors grow with the entries, hence a tolerance relative to the scale.
        EXPECT_NEAR(sum, a(i, j), 1e-13 * c.scale);
      }
    }
  }
}

TEST(SingularValueDecomposition, RefusesValuesThatAreNotFinite) {
  for (double value : {std::numeric_limits<double>::quiet_NaN(), HUGE_VAL}) {
    Matrix a = RandomMatrix(4, 3, 3);
    a(2, 1) = value;
    EXPECT_FALSE(SingularValueDecomposition().Decompose(a));
  }
}

// Owns the arrays of a fit of ma coefficients to n points with the standard deviation 0.5.
struct Fit {
  explicit Fit(const std::vector<double>& abscissae, const std::vector<double>& ordinates, int ma,
               BasisFunctions basis)
      : n(static_cast<int>(abscissae.size())), ma(ma) {
    for (int i = 1; i <= n; ++i) {
      x[i] = abscissae[i - 1];
      y[i] = ordinates[i - 1];
      sig[i] = 0.5;
    }
    status = svdfit(x, y, sig, n, a, ma, u, v, w, &chisq, basis, 1e-8);
    // Has to follow svdfit(), whose v and w it reads, with the small singular values already set
    // to 0.
    svdvar(v, ma, w, covariances);
  }
  ~Fit() {
    for (double* vector : {x, y, sig, a, w}) free_dvector(vector, 1);
    free_dmatrix(u, 1, n, 1, ma);
    free_dmatrix(v, 1, ma, 1, ma);
    free_dmatrix(covariances, 1, ma, 1, ma);
  }

  // These two stand before the arrays because members are initialized in the order of declaration
  // and the allocations read them.
  int n, ma;
  double *x = dvector(1, n), *y = dvector(1, n), *sig = dvector(1, n);
  double *a = dvector(1, ma), *w = dvector(1, ma);
  double **u = dmatrix(1, n, 1, ma), **v = dmatrix(1, ma, 1, ma);
  double** covariances = dmatrix(1, ma, 1, ma);
  // A finished fit cannot yield -1 here, as chisq is a sum of squares, so a -1 afterwards shows
  // that nothing was written.
  double chisq = -1.0;
  int status = -1;
};

void Line(double x, double* p, int) {
  p[1] = 1.0;
  p[2] = x;
}

void SameFunctionTwice(double x, double* p, int) { p[1] = p[2] = x; }

TEST(svdfit, FitsALineWithTheErrorsOfItsCoefficients) {
  // The sums of x, y, x^2 and xy are 6, 12, 14 and 25: the slope is (4 * 25 - 6 * 12) / 20 = 1.4,
  // the intercept (12 - 1.4 * 6) / 4 = 0.9. The residuals 0.1, -0.3, 0.3 and -0.1 have squares
  // that add up to 0.2, which is then divided by 0.5^2.
  const Fit fit({0.0, 1.0, 2.0, 3.0}, {1.0, 2.0, 4.0, 5.0}, 2, Line);
  ASSERT_EQ(fit.status, 1);
  EXPECT_NEAR(fit.a[1], 0.9, 1e-14);
  EXPECT_NEAR(fit.a[2], 1.4, 1e-14);
  EXPECT_NEAR(fit.chisq, 0.2 / 0.25, 1e-13);
  // sigma^2 * (sum of x^2, -sum of x, n) / (n * sum of x^2 - (sum of x)^2)
  EXPECT_NEAR(fit.covariances[1][1], 0.25 * 14.0 / 20.0, 1e-14);
  EXPECT_NEAR(fit.covariances[1][2], 0.25 * -6.0 / 20.0, 1e-14);
  EXPECT_NEAR(fit.covariances[2][2], 0.25 * 4.0 / 20.0, 1e-14);
}

TEST(svdfit, SharesACoefficientBetweenEqualFunctions) {
  // The points lie on y = 4x, which fixes just the sum of the two coefficients; of all pairs that
  // add up to 4, (2, 2) has the smallest norm.
  const Fit fit({1.0, 2.0, 3.0}, {4.0, 8.0, 12.0}, 2, SameFunctionTwice);
  ASSERT_EQ(fit.status, 1);
  // The singular values come in no fixed order, hence the minimum. It is exactly 0 because the
  // tolerance cuts off what rounding leaves.
  EXPECT_EQ(std::min(fit.w[1], fit.w[2]), 0.0);
  EXPECT_NEAR(fit.a[1], 2.0, 1e-14);
  EXPECT_NEAR(fit.a[2], 2.0, 1e-14);
  EXPECT_NEAR(fit.covariances[1][1], fit.covariances[1][2], 1e-14);
}

TEST(svdfit, LeavesTheCoefficientsWhenTheDecompositionFails) {
  // The infinite abscissa enters the matrix through p[2] = x, and the decomposition refuses it.
  const Fit fit({1.0, HUGE_VAL, 3.0}, {1.0, 2.0, 3.0}, 2, Line);
  EXPECT_EQ(fit.status, 0);
  EXPECT_EQ(fit.a[1], 0.0);
  EXPECT_EQ(fit.chisq, -1.0);
}

TEST(svdcmp, SolvesTogetherWithSvbksb) {
  double **a = dmatrix(1, 2, 1, 2), **v = dmatrix(1, 2, 1, 2);
  a[1][1] = 2.0;
  a[1][2] = a[2][1] = 1.0;
  a[2][2] = 3.0;
  double w[3], x[3];
  const double b[] = {0.0, 4.0, 7.0};
  EXPECT_EQ(svdcmp(a, 2, 2, w, v), 1);
  // By now a holds U, so it is passed as u. The solution (1, 2) satisfies 2 * 1 + 1 * 2 = 4 and 1
  // * 1 + 3 * 2 = 7.
  svbksb(a, w, v, 2, 2, b, x);
  EXPECT_NEAR(x[1], 1.0, 1e-14);
  EXPECT_NEAR(x[2], 2.0, 1e-14);
  free_dmatrix(a, 1, 2, 1, 2);
  free_dmatrix(v, 1, 2, 1, 2);
}

}  // namespace
}  // namespace ZELM::QTX
