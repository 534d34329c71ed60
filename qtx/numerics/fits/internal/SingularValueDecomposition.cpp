/*
 * Decomposes a matrix into u * diag(w) * v^T and solves least-squares problems with the result.
 * Reflections first make the matrix bidiagonal, then QR steps remove the superdiagonal, one
 * singular value at a time from the last. DropValuesBelow() belongs between Decompose() and
 * Solve() or Covariances(), which skip directions whose value is 0. The functions at the end offer
 * the same for arrays that count from 1, copying them into matrices and back.
 */
#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/internal/VectorSums.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr int kMaxIterations = 30;

double WithSignOf(double magnitude, double sign) {
  return sign > 0.0 ? std::abs(magnitude) : -std::abs(magnitude);
}

// Makes x, scaled to a sum of 1, the vector of the reflection that maps it onto its first axis.
struct Reflection {
  double scale = 0.0;    // by which x was divided; 0 when x is zero and stays as it is
  double image = 0.0;    // the first component of the scaled image
  double divisor = 1.0;  // y + x * (x . y) / divisor is the image of y

  explicit Reflection(std::span<double> x) {
    for (double value : x) scale += std::abs(value);
    if (scale == 0.0) return;
    for (double& value : x) value /= scale;
    const double squares = Dot(x, x);
    // The sign opposite to x[0] makes the subtraction below add magnitudes, so nothing cancels and
    // divisor is below 0. For (3, 4) scale is 7, image -5/7 and divisor -40/49, which needs the
    // old x[0].
    image = -WithSignOf(std::sqrt(squares), x[0]);
    divisor = x[0] * image - squares;
    x[0] -= image;
  }
};

// The decomposition on its way: u * B * v^T with the bidiagonal matrix B of w and the
// superdiagonal.
class Diagonalisation {
 public:
  explicit Diagonalisation(SingularValueDecomposition& svd)
      : m_u(svd.u), m_w(svd.w), m_v(svd.v), m_superdiagonal(svd.w.size()) {}

  bool Run() {
    ReduceToBidiagonal();
    // The right reflections lie in m_u above the diagonal, where AccumulateLeftReflections()
    // overwrites them, so they are used first. Both run before Converge() changes the diagonals
    // they divide by.
    AccumulateRightReflections();
    AccumulateLeftReflections();
    for (std::size_t k = m_w.size(); k-- > 0;) {
      if (!Converge(k)) return false;
    }
    return AllFinite(m_w);
  }

 private:
  void ReduceToBidiagonal() {
    const std::size_t rows = m_u.Rows();
    const std::size_t columns = m_u.Columns();
    std::vector<double> row;
    std::vector<double> products;
    for (std::size_t i = 0; i < std::min(rows, columns); ++i) {
      const auto column = m_u.Column(i).subspan(i);
      const Reflection left(column);
      m_w[i] = left.scale * left.image;
      if (left.scale != 0.0) {
        for (std::size_t j = i + 1; j < columns; ++j) {
          const auto other = m_u.Column(j).subspan(i);
          AddMultiple(other, Dot(column, other) / left.divisor, column);
        }
        // Scaled back, column[0] * m_w[i] equals divisor times scale squared, which
        // AccumulateLeftReflections() divides by: for (3, 4) the column becomes (8, 4), m_w[i] is
        // -5 and the product -40.
        for (double& value : column) value *= left.scale;
      }

      if (i + 1 == columns) break;
      CopyRowBehindDiagonal(i, row);
      const Reflection right(row);
      m_superdiagonal[i + 1] = right.scale * right.image;
      if (right.scale == 0.0) continue;
      // Collects the products of the rows below i with the reflection, going by columns because
      // these are contiguous.
      products.assign(rows - i - 1, 0.0);
      for (std::size_t j = 0; j < row.size(); ++j) {
        AddMultiple(products, row[j], m_u.Column(i + 1 + j).subspan(i + 1));
      }
      for (std::size_t j = 0; j < row.size(); ++j) {
        AddMultiple(m_u.Column(i + 1 + j).subspan(i + 1), row[j] / right.divisor, products);
        // Kept for AccumulateRightReflections(), which reads the row from here.
        m_u(i, i + 1 + j) = row[j] * right.scale;
      }
    }
    for (std::size_t i = 0; i < columns; ++i) {
      m_norm = std::max(m_norm, std::abs(m_w[i]) + std::abs(m_superdiagonal[i]));
    }
  }

  void AccumulateRightReflections() {
    const std::size_t columns = m_u.Columns();
    std::vector<double> row;
    // Backwards, because the part of m_v behind i is then finished and the rest is still zero.
    for (std::size_t i = columns; i-- > 0;) {
      m_v(i, i) = 1.0;
      if (i + 1 == columns || m_superdiagonal[i + 1] == 0.0) continue;
      CopyRowBehindDiagonal(i, row);
      for (std::size_t j = i + 1; j < columns; ++j) {
        const auto column = m_v.Column(j).subspan(i + 1);
        // Two divisions: the product of the divisors could underflow.
        AddMultiple(column, Dot(row, column) / row[0] / m_superdiagonal[i + 1], row);
      }
    }
  }

  void AccumulateLeftReflections() {
    for (std::size_t i = std::min(m_u.Rows(), m_u.Columns()); i-- > 0;) {
      const auto column = m_u.Column(i).subspan(i);
      for (std::size_t j = i + 1; j < m_u.Columns(); ++j) {
        const auto other = m_u.Column(j).subspan(i);
        // Removes what the right reflection stored here.
        other[0] = 0.0;
        if (m_w[i] != 0.0) AddMultiple(other, Dot(column, other) / column[0] / m_w[i], column);
      }
      // The reflection applied to the first unit vector: (8, 4) with m_w[i] = -5 gives (-0.6,
      // -0.8), which times -5 is the original (3, 4).
      for (double& value : column) value = m_w[i] != 0.0 ? value / m_w[i] : 0.0;
      column[0] += 1.0;
    }
  }

  bool Converge(std::size_t k) {
    for (int iteration = 1;; ++iteration) {
      const std::size_t first = StartOfBlock(k);
      if (first == k) break;
      // Reached after 29 QR steps; rterror() returns 0, so the result is false.
      if (iteration == kMaxIterations) {
        return rterror("no convergence in 30 svdcmp iterations") != 0;
      }
      StepQR(first, k);
    }
    if (m_w[k] < 0.0) {
      // Changing both signs leaves the product u * diag(w) * v^T as it was.
      m_w[k] = -m_w[k];
      for (double& value : m_v.Column(k)) value = -value;
    }
    return true;
  }

  // True when the value is lost in rounding beside the norm: for a norm of 1, 1e-17 is negligible
  // and 1e-15 is not.
  bool IsNegligible(double value) const { return std::abs(value) + m_norm == m_norm; }

  // The first index of the block that ends with k and is not coupled to what stands before it.
  std::size_t StartOfBlock(std::size_t k) {
    for (std::size_t i = k; i > 0; --i) {
      // For i = k this means that m_w[k] stands alone and is finished.
      if (IsNegligible(m_superdiagonal[i])) return i;
      if (IsNegligible(m_w[i - 1])) {
        Decouple(i, k);
        return i;
      }
    }
    return 0;
  }

  // Rotates the superdiagonal element before `first` away, whose diagonal element is zero.
  void Decouple(std::size_t first, std::size_t k) {
    // These values move the whole element into f in the first round and leave 0 in its place. A
    // rotation pushes what remains one column further, until it is negligible or the block ends.
    double cosine = 0.0;
    double sine = 1.0;
    for (std::size_t i = first; i <= k; ++i) {
      const double f = sine * m_superdiagonal[i];
      m_superdiagonal[i] *= cosine;
      if (IsNegligible(f)) return;
      const double length = pythag(f, m_w[i]);
      cosine = m_w[i] / length;
      sine = -f / length;
      m_w[i] = length;
      Rotate(m_u, first - 1, i, cosine, sine);
    }
  }

  // One QR step on the block first..k, shifted by the lower right 2 x 2 minor. The rotations chase
  // the element outside the two diagonals down and out of the matrix.
  void StepQR(std::size_t first, std::size_t k) {
    double x = m_w[first];
    double f = Shift(x, k);
    double cosine = 1.0;
    double sine = 1.0;
    const auto aim = [&](double along, double across) {
      const double length = pythag(along, across);
      // A zero vector has no direction; the last rotation stays in use.
      if (length != 0.0) {
        cosine = along / length;
        sine = across / length;
      }
      return length;
    };
    for (std::size_t i = first; i < k; ++i) {
      const double coupling = cosine * m_superdiagonal[i + 1];
      m_superdiagonal[i] = aim(f, sine * m_superdiagonal[i + 1]);
      f = x * cosine + coupling * sine;
      const double g = coupling * cosine - x * sine;
      const double y = m_w[i + 1] * cosine;
      const double bulge = m_w[i + 1] * sine;
      // The right rotation goes to m_v before aim() replaces cosine and sine by the left one,
      // which goes to m_u.
      Rotate(m_v, i, i + 1, cosine, sine);
      m_w[i] = aim(f, bulge);
      f = cosine * g + sine * y;
      x = cosine * y - sine * g;
      Rotate(m_u, i, i + 1, cosine, sine);
    }
    // The first round stored the length of the shift vector here, but the block has no coupling to
    // what precedes it.
    m_superdiagonal[first] = 0.0;
    m_superdiagonal[k] = f;
    m_w[k] = x;
  }

  // Divides by h, y and x. None of them is negligible, as StartOfBlock() would have split the
  // block there.
  double Shift(double x, std::size_t k) const {
    const double y = m_w[k - 1];
    const double z = m_w[k];
    const double g = m_superdiagonal[k - 1];
    const double h = m_superdiagonal[k];
    // Quotients before products: small and large matrices stay inside the range of a double.
    const double f = 0.5 * ((y - z) / h * ((y + z) / y) + (g - h) / h * ((g + h) / y));
    return (x - z) * ((x + z) / x) + h / x * (y / (f + WithSignOf(pythag(f, 1.0), f)) - h);
  }

  static void Rotate(Matrix& matrix, std::size_t a, std::size_t b, double cosine, double sine) {
    const auto first = matrix.Column(a);
    const auto second = matrix.Column(b);
    for (std::size_t i = 0; i < first.size(); ++i) {
      const double y = first[i];
      const double z = second[i];
      first[i] = y * cosine + z * sine;
      second[i] = z * cosine - y * sine;
    }
  }

  void CopyRowBehindDiagonal(std::size_t i, std::vector<double>& row) const {
    row.clear();
    for (std::size_t j = i + 1; j < m_u.Columns(); ++j) row.push_back(m_u(i, j));
  }

  Matrix& m_u;
  std::vector<double>& m_w;
  Matrix& m_v;
  std::vector<double> m_superdiagonal;  // element i couples i - 1 and i; element 0 is 0
  double m_norm = 0.0;
};

Matrix FromRows(const double* const* rows, int rowCount, int columnCount) {
  Matrix matrix(rowCount, columnCount);
  for (int i = 0; i < rowCount; ++i) {
    for (int j = 0; j < columnCount; ++j) matrix(i, j) = rows[i + 1][j + 1];
  }
  return matrix;
}

void ToRows(const Matrix& matrix, double** rows) {
  for (std::size_t i = 0; i < matrix.Rows(); ++i) {
    for (std::size_t j = 0; j < matrix.Columns(); ++j) rows[i + 1][j + 1] = matrix(i, j);
  }
}

void Export(const SingularValueDecomposition& svd, double** u, double* w, double** v) {
  ToRows(svd.u, u);
  std::ranges::copy(svd.w, w + 1);
  ToRows(svd.v, v);
}

}  // namespace

bool SingularValueDecomposition::Decompose(const Matrix& a) {
  u = a;
  w.assign(a.Columns(), 0.0);
  // AccumulateRightReflections() sets the diagonal and relies on zeros elsewhere.
  v = Matrix(a.Columns(), a.Columns());
  return AllFinite(a.Values()) && Diagonalisation(*this).Run();
}

bool SingularValueDecomposition::DecomposeThin(const Matrix& a) {
  if (a.Rows() >= a.Columns()) return Decompose(a);
  Matrix transposed(a.Columns(), a.Rows());
  for (std::size_t i = 0; i < a.Rows(); ++i) {
    for (std::size_t j = 0; j < a.Columns(); ++j) transposed(j, i) = a(i, j);
  }
  const bool isDecomposed = Decompose(transposed);
  // a^T = u * w * v^T means a = v * w * u^T. A 2 x 5 matrix thus gets two singular values instead
  // of five.
  std::swap(u, v);
  return isDecomposed;
}

void SingularValueDecomposition::DropValuesBelow(double fraction) {
  const double largest = w.empty() ? 0.0 : *std::ranges::max_element(w);
  for (double& value : w) {
    // With a fraction of 1e-14 and a largest value of 10, 1e-15 becomes 0 and 1e-12 stays.
    if (value < fraction * largest) value = 0.0;
  }
}

void SingularValueDecomposition::Solve(std::span<const double> b, std::span<double> x) const {
  std::ranges::fill(x, 0.0);
  for (std::size_t k = 0; k < w.size(); ++k) {
    // Leaving out directions of value 0 gives the shortest of the best solutions.
    if (w[k] != 0.0) AddMultiple(x, Dot(u.Column(k), b) / w[k], v.Column(k));
  }
}

Matrix SingularValueDecomposition::Covariances() const {
  Matrix covariances(w.size(), w.size());
  for (std::size_t k = 0; k < w.size(); ++k) {
    if (w[k] == 0.0) continue;
    for (std::size_t j = 0; j < w.size(); ++j) {
      // Adds up v * diag(1 / w^2) * v^T. This does without u, so svdvar() passes an empty one.
      AddMultiple(covariances.Column(j), v(j, k) / (w[k] * w[k]), v.Column(k));
    }
  }
  return covariances;
}

int svdcmp(double** a, int m, int n, double* w, double** v) {
  SingularValueDecomposition svd;
  const bool isDecomposed = svd.Decompose(FromRows(a, m, n));
  // The arrays are written even after a failure, so a is overwritten in either case.
  Export(svd, a, w, v);
  return isDecomposed;
}

void svbksb(double** u, const double* w, double** v, int m, int n, const double* b, double* x) {
  const SingularValueDecomposition svd{FromRows(u, m, n), {w + 1, w + 1 + n}, FromRows(v, n, n)};
  svd.Solve({b + 1, b + 1 + m}, {x + 1, x + 1 + n});
}

int svdfit(const double* x, const double* y, const double* sig, int ndata, double* a, int ma,
           double** u, double** v, double* w, double* chisq, BasisFunctions funcs, double tol) {
  Matrix design(ndata, ma);
  std::vector<double> residuals(ndata);
  std::vector<double> basis(ma + 1);
  for (int i = 0; i < ndata; ++i) {
    funcs(x[i + 1], basis.data(), ma);
    // Dividing both the basis values and the data by sig makes the squared residuals add up to chi
    // squared.
    for (int j = 0; j < ma; ++j) design(i, j) = basis[j + 1] / sig[i + 1];
    residuals[i] = y[i + 1] / sig[i + 1];
  }

  SingularValueDecomposition svd;
  const bool isDecomposed = svd.Decompose(design);
  if (isDecomposed) svd.DropValuesBelow(tol);
  // Exported after dropping, so that svdvar() with this w skips the same directions.
  Export(svd, u, w, v);
  if (!isDecomposed) return 0;

  svd.Solve(residuals, {a + 1, a + 1 + ma});
  // Decompose() worked on a copy, so design still holds the weighted basis values.
  for (int j = 0; j < ma; ++j) AddMultiple(residuals, -a[j + 1], design.Column(j));
  *chisq = Dot(residuals, residuals);
  return 1;
}

void svdvar(double** v, int ma, const double* w, double** cvm) {
  const SingularValueDecomposition svd{{}, {w + 1, w + 1 + ma}, FromRows(v, ma, ma)};
  ToRows(svd.Covariances(), cvm);
}

double pythag(double a, double b) { return std::hypot(a, b); }

int rterror(const char*) { return 0; }

}  // namespace ZELM::QTX
