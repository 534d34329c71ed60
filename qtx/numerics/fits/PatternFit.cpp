/*
 * Explains data as a weighted sum of given patterns, in two ways. PatternFit() solves damped
 * normal equations and raises the damping until no weight is clearly negative. PatternFit_V2_1()
 * starts from plain least squares and, where that isn't accepted, descends step by step with an
 * extra unexplained part for each position; PatternFit_V2() is a shorter way to call it. Both
 * bring patterns and data to a height of 1 first, so that steps and limits mean the same for any
 * input, and convert the weights back at the end.
 */
#include "qtx/numerics/fits/PatternFit.h"

#include <Eigen/Cholesky>
#include <Eigen/Core>
#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <stdexcept>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/internal/SingularValueDecomposition.h"
#include "qtx/numerics/internal/VectorSums.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;
using Patterns = std::vector<Values>;

double Largest(const Values& values) {
  return values.empty() ? 0.0 : *std::ranges::max_element(values);
}

Values Scaled(Values values, double factor) {
  for (double& value : values) value *= factor;
  return values;
}

Values WeightedSum(const Patterns& patterns, const Values& coefficients, std::size_t length) {
  Values sum(length);
  for (std::size_t i = 0; i < patterns.size(); ++i) {
    AddMultiple(sum, coefficients[i], patterns[i]);
  }
  return sum;
}

double LargestDeviation(const Values& model, const Values& data) {
  double largest = 0.0;
  // The model must be at least as long as the data.
  for (std::size_t j = 0; j < data.size(); ++j) {
    largest = std::max(largest, std::abs(model[j] - data[j]));
  }
  return largest;
}

// The coefficients above a limit, 0 in place of the others.
Values Above(double limit, Values coefficients) {
  // The negated comparison also replaces NaN, which c <= limit would let through. With a limit of
  // 0, the values -1, 0, 2 become 0, 0, 2.
  std::ranges::replace_if(
      coefficients, [limit](double c) { return !(c > limit); }, 0.0);
  return coefficients;
}

// Least squares with a damping on the diagonal of the normal equations, which draws the
// coefficients toward 0 and together.
class DampedFit {
 public:
  // Patterns and data are kept by reference and must outlive the fit. Their products are computed
  // once, since only the diagonal changes from trial to trial.
  DampedFit(const Patterns& patterns, const Values& data, double tolerance)
      : m_patterns(patterns),
        m_data(data),
        m_tolerance(tolerance),
        m_products(patterns.size(), patterns.size()) {
    for (std::size_t i = 0; i < patterns.size(); ++i) {
      for (std::size_t j = 0; j <= i; ++j) {
        m_products(i, j) = m_products(j, i) = Dot(patterns[i], patterns[j]);
      }
      m_projections.push_back(Dot(data, patterns[i]));
    }
  }

  // Looks for the damping in large steps, then in small ones from a little before it. Patterns and
  // data have a height of 1, which gives the steps their meaning.
  std::optional<Values> FindCoefficients() {
    double damping = 0.0;
    // The trials run from 0 to 9.9. Success without damping needs no refinement.
    auto coefficients = Search(damping, 0.1, 100);
    if (!coefficients || damping == 0.0) return coefficients;
    // When the deviation grew at 0.5, the best trial was 0.4 and the optimum can lie on either
    // side of it. Going back two steps to 0.3 and taking 21 small ones covers 0.3 to 0.5. The
    // coarse solution is dropped, so if the second search fails, the whole fit fails.
    damping = std::max(damping - 0.2, 0.0);
    return Search(damping, 0.01, 21);
  }

 private:
  // Ends at the first solution without negative coefficients, or before the deviation grows.
  // Leaves the damping at that of the last trial.
  std::optional<Values> Search(double& damping, double step, int maxTrials) {
    // Against infinity the first deviation can't be worse, so best is filled before it can be
    // returned.
    double bestDeviation = std::numeric_limits<double>::infinity();
    Values best;
    for (int trial = 0; trial < maxTrials; ++trial) {
      if (trial > 0) damping += step;
      auto coefficients = Solve(damping);
      if (!coefficients) return std::nullopt;
      if (std::ranges::all_of(*coefficients, [this](double c) { return c > -m_tolerance; })) {
        return coefficients;
      }
      // The deviation is taken with the clearly negative coefficients set to 0, but best keeps
      // them as they were solved.
      const double deviation = LargestDeviation(
          WeightedSum(m_patterns, Above(-m_tolerance, *coefficients), m_data.size()), m_data);
      if (deviation > bestDeviation) return best;
      bestDeviation = deviation;
      best = std::move(*coefficients);
    }
    return std::nullopt;
  }

  std::optional<Values> Solve(double damping) {
    // The damping goes onto a copy, or it would add up over the trials.
    Matrix damped = m_products;
    for (std::size_t i = 0; i < damped.Rows(); ++i) damped(i, i) += damping;
    if (!m_decomposition.Decompose(damped)) return std::nullopt;

    // Directions in which the patterns hardly differ would bring in large weights of both signs.
    Values& w = m_decomposition.w;
    const double least = w.empty() ? 0.0 : w.front() / 100.0;
    std::ranges::replace_if(
        w, [least](double value) { return value < least; }, 0.0);
    Values coefficients(w.size());
    m_decomposition.Solve(m_projections, coefficients);
    if (!AllFinite(coefficients)) return std::nullopt;
    return coefficients;
  }

  const Patterns& m_patterns;
  const Values& m_data;
  // In units of the scaled data, as are the coefficients compared with it.
  double m_tolerance;
  Matrix m_products;
  Values m_projections;
  SingularValueDecomposition m_decomposition;
};

using Eigen::ArrayXd;
using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;

// Bounds the descent when the tolerance is never reached.
constexpr int kMaxSteps = 1000;

// Added to the squared norm of every pattern, as a share of it: equal patterns can be told apart.
constexpr double kRidge = 1e-6;

// The patterns as the columns of a matrix, cut to the length of the data, each with a maximum of 1.
struct PatternMatrix {
  // Patterns shorter than the data are filled up with 0.
  MatrixXd values;
  VectorXd scales;             // by which the patterns were multiplied; 0 for a maximum of 0
  std::vector<Index> maximum;  // the position of the maximum, or the last one if it is not there

  PatternMatrix(const Patterns& patterns, Index length)
      : values(MatrixXd::Zero(length, std::ssize(patterns))), scales(std::ssize(patterns)) {
    for (Index i = 0; i < std::ssize(patterns); ++i) {
      const double largest = Largest(patterns[i]);
      // A scale of 0 also makes the final weight 0, whatever height was found for such a pattern.
      scales[i] = largest != 0.0 ? 1.0 / largest : 0.0;
      const Values scaled = Scaled(patterns[i], largest != 0.0 ? scales[i] : 1.0);
      std::copy_n(scaled.begin(), std::min(length, std::ssize(scaled)), values.col(i).begin());
      // Takes the first value above 0.99 rather than comparing with exactly 1, which rounding may
      // miss.
      const auto top = std::ranges::find_if(scaled, [](double value) { return value > 0.99; });
      // If the data have 3 positions and the maximum is at index 5, the index becomes 2. This
      // needs a length of at least 1.
      maximum.push_back(std::min<Index>(top - scaled.begin(), length - 1));
    }
  }
};

// A model of data as patterns * heights + rest.
struct Model {
  VectorXd heights;
  VectorXd rest;  // what the patterns don't explain, a value for each position
  bool isIterated = false;
  // True from the start, since a direct solution has no steps that could fail to converge.
  bool isConverged = true;
};

VectorXd SolveLeastSquares(const MatrixXd& patterns, const VectorXd& data) {
  MatrixXd products = patterns.transpose() * patterns;
  // Two equal patterns of squared norm 1 give the rows 1.000001, 1 and 1, 1.000001, which can just
  // be solved and share the height evenly. The ridge is a share of the norm, so a column of zeros
  // gains nothing from it and ends in the exception below.
  products.diagonal() *= 1.0 + kRidge;
  const Eigen::LLT<MatrixXd> factors(products);
  VectorXd heights = factors.solve(patterns.transpose() * data);
  if (factors.info() != Eigen::Success || !heights.allFinite()) {
    throw std::runtime_error("Inverse matrix: Matrix singular");
  }
  return heights;
}

// Follows the steepest descent of the squared deviations, and after every step sets what lies below
// its floor to 0. The ridge counts for heights and rest alike. Ends when all deviations are below
// the tolerance.
void Descend(const MatrixXd& patterns, const VectorXd& data, const ArrayXd& floorOfHeights,
             const ArrayXd& floorOfRest, double tolerance, Model& model) {
  const VectorXd ridge = kRidge * patterns.colwise().squaredNorm().transpose();
  VectorXd& heights = model.heights;
  VectorXd& rest = model.rest;
  VectorXd deviations, heightsDown, restDown, change;
  model.isIterated = true;
  model.isConverged = false;
  for (int step = 0; step < kMaxSteps && !model.isConverged; ++step) {
    // Recomputed from scratch in each step, because the floors at the end of the last one may have
    // changed heights and rest.
    deviations = data - rest;
    deviations.noalias() -= patterns * heights;
    // The comparison is strict: with a tolerance of 0 the loop runs through all its steps.
    model.isConverged = deviations.lpNorm<Eigen::Infinity>() < tolerance;
    if (!model.isConverged) {
      heightsDown = -ridge.cwiseProduct(heights);
      heightsDown.noalias() += patterns.transpose() * deviations;
      restDown = deviations - kRidge * rest;
      // How the modelled data change for a step of length 1 along both directions.
      change = restDown;
      change.noalias() += patterns * heightsDown;
      const double curvature = change.squaredNorm() + kRidge * restDown.squaredNorm() +
                               ridge.dot(heightsDown.cwiseAbs2());
      const double slope = heightsDown.squaredNorm() + restDown.squaredNorm();
      // The length that minimizes the squared deviations along this direction. Leaving out the
      // ridge, for one position with data 1 and pattern 1, starting from 0, both directions are 1,
      // the slope is 2 and the curvature 4. The length 0.5 gives height and rest 0.5 each, and the
      // deviation is gone. Where both directions are 0, the check avoids 0 / 0.
      const double length = curvature > 0.0 ? slope / curvature : 0.0;
      heights += length * heightsDown;
      rest += length * restDown;
    }
    heights = (heights.array() >= floorOfHeights).select(heights, 0.0);
    rest = (rest.array() >= floorOfRest).select(rest, 0.0);
  }
}

}  // namespace

int CPatternFit::PatternFit(double tolerance, const Patterns& patterns, const Values& data,
                            Values& coefficients, Values& positiveCoefficients, double& deviation,
                            double& positiveDeviation) const {
  const double largest = Largest(data);
  // Data without a positive value keep their scale, which avoids a division by 0.
  const double unit = largest > 0.0 ? largest : 1.0;
  Patterns scaledPatterns;
  Values scales;
  for (const Values& pattern : patterns) {
    const double height = Largest(pattern);
    scales.push_back(height > 0.0 ? 1.0 / height : 1.0);
    scaledPatterns.push_back(Scaled(pattern, scales.back()));
  }
  const Values scaledData = Scaled(data, 1.0 / unit);

  std::optional<Values> heights;
  if (!data.empty()) {
    // The tolerance is given in units of the data: for data up to 200, a tolerance of 10 becomes
    // 0.05.
    DampedFit fit(scaledPatterns, scaledData, std::max(0.0, tolerance) / unit);
    heights = fit.FindCoefficients();
  }
  if (!heights) {
    // A failed fit returns zeros of the right length, and as both deviations the largest data
    // value, or 1 if none is positive.
    coefficients.assign(patterns.size(), 0.0);
    positiveCoefficients = coefficients;
    deviation = positiveDeviation = unit;
    return 0;
  }

  // Undoes both scalings. For data up to 200 and a pattern with maximum 4, a height of 0.5 becomes
  // 0.5 * 200 / 4 = 25.
  coefficients = Scaled(*heights, unit);
  std::ranges::transform(coefficients, scales, coefficients.begin(), std::multiplies());
  positiveCoefficients = Above(0.0, coefficients);
  // Uses the patterns and data as they were given, so both deviations are in the caller's units.
  deviation = LargestDeviation(WeightedSum(patterns, coefficients, data.size()), data);
  positiveDeviation =
      LargestDeviation(WeightedSum(patterns, positiveCoefficients, data.size()), data);
  return 1;
}

int CPatternFit::PatternFit_V2(double relativeFloor, double floor, const Patterns& patterns,
                               const Values& data, bool acceptLinear, Values& coefficients,
                               Values& unexplained, Values& residual,
                               double& largestResidual) const {
  double unexplainedScale = 0.0;
  bool iterated, converged, allNonNegative;
  const int status = PatternFit_V2_1(relativeFloor, floor, patterns, data, false, acceptLinear,
                                     coefficients, unexplained, unexplainedScale, iterated,
                                     converged, allNonNegative, residual, largestResidual);
  // The unexplained part arrives as shares of its maximum, and this restores the units of the
  // data.
  unexplained = Scaled(std::move(unexplained), unexplainedScale);
  return status;
}

int CPatternFit::PatternFit_V2_1(double relativeFloor, double floor, const Patterns& patterns,
                                 const Values& data, bool linearOnly, bool acceptLinear,
                                 Values& coefficients, Values& unexplained,
                                 double& unexplainedScale, bool& iterated, bool& converged,
                                 bool& allNonNegative, Values& residual,
                                 double& largestResidual) const {
  coefficients.clear();
  unexplained.clear();
  residual.clear();
  largestResidual = 0.0;
  allNonNegative = true;
  if (data.empty()) return CQTXError::CENTRALSERVICES_PATTERNFIT_NODATA;

  VectorXd scaledData = VectorXd::Map(data.data(), std::ssize(data));
  // Negative, infinite and NaN values take part in the fit as 0. The residuals further down are
  // still taken from the data as given.
  for (double& value : scaledData) value = value > 0.0 && std::isfinite(value) ? value : 0.0;
  const double unit = scaledData.maxCoeff();
  // Without a positive value there is nothing to fit: zeros are the answer, and the status is
  // good.
  if (unit == 0.0) {
    coefficients.assign(patterns.size(), 0.0);
    residual.assign(data.size(), 0.0);
    return CQTXError::QTX_OK;
  }
  scaledData /= unit;

  const PatternMatrix scaled(patterns, scaledData.size());
  const VectorXd linear = SolveLeastSquares(scaled.values, scaledData);
  const bool isLinearNonNegative = (linear.array() >= 0.0).all();
  const Model linearModel{linear, VectorXd::Zero(scaledData.size())};
  Model model = linearModel;
  // linearOnly takes the direct solution even with negative heights, acceptLinear only without
  // them.
  if (!linearOnly && !(acceptLinear && isLinearNonNegative)) {
    const double tolerance = std::max(0.0, floor) / unit;
    // With a relative floor of 0.05, a floor of 2 and data up to 100, the tolerance is 0.02. A
    // data value of 100 then has the floor 0.05, while a value of 20 would have 0.01 and gets
    // 0.02.
    const ArrayXd floors = (std::max(0.0, relativeFloor) * scaledData.array()).max(tolerance);
    model.heights = linear.cwiseMax(0.0);
    // A height is held to the floor at its pattern's maximum. The pattern is 1 there, so height
    // and data value compare directly.
    Descend(scaled.values, scaledData, floors(scaled.maximum), floors, tolerance, model);
    // Falling back on the direct solution also resets the flags, so the result counts as converged
    // and not iterated.
    if (!model.isConverged && isLinearNonNegative) model = linearModel;
  }
  iterated = model.isIterated;
  converged = model.isConverged;

  const VectorXd weights = unit * model.heights.cwiseProduct(scaled.scales);
  coefficients.assign(weights.begin(), weights.end());
  allNonNegative = (weights.array() >= 0.0).all();
  const Values sum = WeightedSum(patterns, coefficients, data.size());
  unexplainedScale = unit * model.rest.maxCoeff();
  for (std::size_t j = 0; j < data.size(); ++j) {
    residual.push_back(data[j] - sum[j] - unit * model.rest[static_cast<Index>(j)]);
    largestResidual = std::max(largestResidual, std::abs(residual.back()));
  }
  // If nothing is left unexplained, the vector stays empty instead of holding zeros, and there is
  // no division by 0.
  if (unexplainedScale > 0.0) {
    const VectorXd shares = model.rest / model.rest.maxCoeff();
    unexplained.assign(shares.begin(), shares.end());
  }
  return converged ? CQTXError::QTX_OK : CQTXError::CENTRALSERVICES_PATTERNFIT_NOCONVERGENCE;
}

}  // namespace ZELM::QTX
