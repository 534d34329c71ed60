/*
 * Turns labelled samples into the quadratic program of a soft margin and reads the separating
 * plane back from its solution. Train checks the data, finds the class means, gives each sample a
 * cost, builds the matrices and starts CQuadraticLIP2 from a point that already meets the
 * constraints. The vector z holds w, the slacks and the bias in that order, so the constructor of
 * SoftMarginProgram, FeasiblePoint and the last lines of Train must agree on this layout.
 */
#include "qtx/classification/methods/internal/solvers/SVMLinearSolver.h"

#include <cmath>
#include <numeric>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"
#include "qtx/classification/methods/internal/solvers/QuadraticLIP2.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Eigen::Index;
using Rows = CSVMLinearSolver::Rows;
using Vector = CQuadraticLIP2::Vector;

// The objective takes half of it, which gives the 0.0005 per squared slack and squared bias.
constexpr double kCurvatureOfSlackAndBias = 0.001;
constexpr double kTolerance = 1e-5;
constexpr double kSmallestDistanceOfMeans = 1e-10;  // relative to the means

// A view, not a copy: the vector must outlive the map and keep its size.
Eigen::Map<const Vector> AsVector(const std::vector<double>& x) {
  return {x.data(), std::ssize(x)};
}

// Zero for a class without samples.
Vector ClassMean(const Rows& data, const std::vector<double>& labels, bool positive) {
  // Needs at least one row, so Train checks the data before it calls this.
  Vector sum = Vector::Zero(data.front().size());
  double count = 0.0;
  for (std::size_t i = 0; i < data.size(); ++i) {
    if ((labels[i] >= 0.0) != positive) continue;
    sum += AsVector(data[i]);
    ++count;
  }
  return sum / std::max(count, 1.0);
}

// The line through the two class means.
struct MeanAxis {
  // The direction must have length 1, or `along` would not be a length.
  Vector origin, direction;

  double SquaredDistanceOf(const std::vector<double>& x) const {
    const Vector offset = AsVector(x) - origin;
    const double along = offset.dot(direction);
    // Rounding can push the difference slightly below 0 for a sample on the axis.
    return std::max(offset.squaredNorm() - along * along, 0.0);
  }
};

// The variables are w, then the slacks, then the bias.
struct SoftMarginProgram {
  SoftMarginProgram(const Rows& data, const std::vector<double>& labels, const Vector& costs)
      : samples(data.size()),
        features(data.front().size()),
        c(Vector::Zero(features + samples + 1)),
        h(Vector::Constant(c.size(), kCurvatureOfSlackAndBias)),
        b(Vector::Zero(2 * samples)),
        A(CQuadraticLIP2::Matrix::Zero(b.size(), c.size())) {
    c.segment(features, samples) = costs;
    h.head(features).setOnes();
    b.head(samples).setOnes();
    // Row i says y_i (w·x_i + b) + ξ_i ≥ 1, and row samples + i says ξ_i ≥ 0. With 2 samples and 3
    // features, z has 6 entries and A has 4 rows; row 0 is y_0 x_0, 1, 0, y_0.
    for (Index i = 0; i < samples; ++i) {
      A.row(i).head(features) = labels[i] * AsVector(data[i]);
      A(i, features + i) = A(samples + i, features + i) = 1.0;
      A(i, features + samples) = labels[i];
    }
  }

  // The plane through the origin with that normal, and the least slacks that it needs.
  Vector FeasiblePoint(const Vector& normal) const {
    // The bias stays 0. A sample with y w·x = 0.4 gets a slack of 0.6, one with 1.7 gets 0, so
    // both kinds of constraint hold from the start.
    Vector z = Vector::Zero(c.size());
    z.head(features) = normal;
    const Vector missing = b - A * z;
    z.segment(features, samples) = missing.head(samples).cwiseMax(0.0);
    return z;
  }

  // The order of declaration matters: c takes its size from samples and features, h from c, and A
  // from b and c.
  Index samples, features;
  Vector c, h, b;
  CQuadraticLIP2::Matrix A;
};

// Both classes weigh the same in sum: else a small one would be given up for a wider margin.
std::vector<double> AutomaticCosts(const Rows& data, const std::vector<double>& labels) {
  const double n = data.size(), cost = AutomaticCost(data);
  const double positives = std::ranges::count_if(labels, [](double y) { return y >= 0.0; });
  std::vector<double> costs;
  for (const double y : labels) {
    // With 2 positives among 10 samples, a positive one gets 2.5 times the cost and a negative one
    // 0.625 times, so each class sums to 5 times the cost. An empty class causes no division by 0,
    // as no label selects it.
    costs.push_back(cost * n / (2.0 * (y >= 0.0 ? positives : n - positives)));
  }
  return costs;
}

// Lowers the costs of samples that lie far from the axis. Where all do, as large features make
// them, the mean of their squared distances takes the place of sigma².
void WeightByDistance(std::vector<double>& costs, const Rows& data, const MeanAxis& axis,
                      double sigma) {
  std::vector<double> distances;
  for (const std::vector<double>& x : data) distances.push_back(axis.SquaredDistanceOf(x));
  const double mean = std::accumulate(distances.begin(), distances.end(), 0.0) / data.size();
  // For squared distances of 1 and 9 and a sigma of 2, the mean 5 exceeds 4, and the factors are
  // exp(-0.2) and exp(-1.8).
  const double reach = std::max(sigma * sigma, mean);
  for (std::size_t i = 0; i < costs.size(); ++i) costs[i] *= std::exp(-distances[i] / reach);
}

}  // namespace

void CSVMLinearSolver::Train(const Rows& data, const std::vector<double>& labels, double& bias,
                             std::vector<double>& w, std::vector<double>& unitNormal,
                             double& margin, CQTXError::ERRORCODES& error,
                             bool useDataPointWeighting, IProgressEvent* progress,
                             IRequest* request) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) {
    error = CQTXError::QTX_USER_ABORT;
    return;
  }
  // The order counts: all later steps rely on rows of one length above 0 and on one label per row.
  if (CommonFeatureCount(data).value_or(0) == 0 || labels.size() != data.size() ||
      !AllFinite(labels) || !std::ranges::all_of(data, AllFinite)) {
    error = CQTXError::CSVM_SPECTRA_DATA;
    return;
  }
  const Vector negativeMean = ClassMean(data, labels, false);
  const Vector positiveMean = ClassMean(data, labels, true);
  const Vector difference = positiveMean - negativeMean;
  // Written as a negation so that a NaN from overflowing means is refused too. Two means of 0 also
  // end here, since 0 is not above 0.
  if (!(difference.norm() >
        kSmallestDistanceOfMeans * std::max(positiveMean.norm(), negativeMean.norm()))) {
    error = CQTXError::CSVM_SAME_MEANS;
    return;
  }
  const MeanAxis axis{negativeMean, difference.normalized()};

  std::vector<double> costs(data.size(), 1.0);
  if (m_constantSigma != 0.0) {
    costs =
        m_constantK > 0.0 ? std::vector(data.size(), m_constantK) : AutomaticCosts(data, labels);
    if (useDataPointWeighting) WeightByDistance(costs, data, axis, m_constantSigma);
  }

  const SoftMarginProgram program(data, labels, AsVector(costs));
  CQuadraticLIP2 solver(program.c, program.h, program.b, program.A);
  solver.SetInitialSolution(program.FeasiblePoint(axis.direction));
  solver.SetEpsilon(kTolerance);
  Vector z;
  solver.Solve(z, error, progress, request);
  // Cleared before the error is tested, while w and bias keep the caller's values on failure.
  // Train does not set QTX_OK itself, so the test sees what Solve left in `error`.
  unitNormal.clear();
  margin = 0.0;
  if (error != CQTXError::QTX_OK) return;

  w.assign(z.data(), z.data() + program.features);
  bias = z[z.size() - 1];
  const double norm = FeatureNorm(w);
  for (const double weight : w) unitNormal.push_back(norm != 0.0 ? weight / norm : weight);
  margin = 2.0 / norm;
  operation.Finish();
}

}  // namespace ZELM::QTX
