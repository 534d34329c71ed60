#include "qtx/numerics/fits/LevMarFit.h"

#include <Eigen/Core>
#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <optional>
#include <utility>

// The method of Levenberg and Marquardt as J. J. Moré made it robust. Around the parameters the
// residuals f are taken as linear, f + J p, and the step p is the one that makes them smallest
// within a region where that can be trusted. Its radius counts in units in which all parameters
// have a similar influence on the residuals.
//
//   1. J is reduced to a triangle, which holds all that steps depend on.
//   2. The undamped step is taken when it ends inside the region. Otherwise Newton's method finds
//      the damping that brings its length to the radius.
//   3. Where the residuals fall about as much as predicted, the region grows, and else it shrinks.
//      A step that gains next to nothing is not taken.
//
// The shares in TryStep() that rule the radius belong to the method.

namespace ZELM::QTX {
namespace {

using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;
using Settings = CLevMarFit::Settings;

constexpr double kPrecision = 1.2e-16;                // of the sum of squares and the parameters
constexpr double kDifference = 3.162277660168379e-8;  // of a parameter, for its derivatives
constexpr double kFirstRadius = 0.1;  // of the trust region, in norms of the start values
constexpr double kRadiusTolerance = 0.1;
constexpr double kSmallestDamping = 1e-38;
constexpr double kLeastRatio = 1e-4;  // of the actual to the predicted reduction for a good step
// Each at least halves the radius: so many in a row cover the whole range of doubles.
constexpr int kMostRejectedSteps = 2100;

constexpr int kTraceSteps = 2;
constexpr int kTraceParts = 9;
constexpr int kTraceDerivatives = 10;

[[gnu::format(printf, 3, 4)]] void Trace(const Settings& settings, int level, const char* format,
                                         ...) {
  if (settings.traceLevel < level) return;
  std::va_list values;
  va_start(values, format);
  std::vprintf(format, values);
  va_end(values);
}

// The model on its data, as a function of the parameters that the fit varies.
class ModelOnData {
 public:
  ModelOnData(const std::vector<double>& x, const std::vector<double>& y, CParameterFunctor& model)
      : m_x(x), m_y(y), m_model(model) {
    model.GetNonlinFreeParameters(m_parameters);
  }

  Index CountPoints() const { return static_cast<Index>(m_x.size()); }
  VectorXd Parameters() const {
    return VectorXd::Map(m_parameters.data(), static_cast<Index>(m_parameters.size()));
  }

  void Residuals(const VectorXd& parameters, VectorXd& residuals) {
    MoveTo(parameters);
    m_work = m_y;
    m_model.LinOptResiduum(m_x, m_work, -1);
    residuals = VectorXd::Map(m_work.data(), CountPoints());
  }

  // From the model, else by differences to the residuals at the parameters.
  void Derivatives(VectorXd parameters, const VectorXd& residuals, MatrixXd& jacobian) {
    MoveTo(parameters);
    jacobian.setZero();  // a model writes the columns of the parameters that it knows
    if (m_model.CalcDerivMat(m_x, m_y, jacobian.data()) >= 1) return;
    for (Index j = 0; j < parameters.size(); ++j) {
      const double value = parameters[j];
      const double difference = value == 0.0 ? kDifference : kDifference * std::abs(value);
      parameters[j] = value + difference;
      Residuals(parameters, m_moved);
      parameters[j] = value;
      jacobian.col(j) = (m_moved - residuals) / difference;
    }
  }

 private:
  void MoveTo(const VectorXd& parameters) {
    m_parameters.assign(parameters.begin(), parameters.end());
    m_model.SetNonlinFreeParameters(m_parameters);
  }

  const std::vector<double>& m_x;
  const std::vector<double>& m_y;
  CParameterFunctor& m_model;
  std::vector<double> m_parameters;
  std::vector<double> m_work;
  VectorXd m_moved;
};

// The triangle R of J = Q R, together with Q^T f, made from the rows of J and f, some at a time.
// Where the values of a row stand close together and move to the right from row to row, as in a
// chain of peaks, R is a narrow band, and the work grows with its width.
class Triangle {
 public:
  explicit Triangle(Index size) : m_rows(size, size), m_right(size), m_ends(size) {}

  void Clear() {
    m_rows.setZero();
    m_right.setZero();
    m_ends.setZero();
  }

  // Adds rows of J, of which the columns from `first` on are given, and their elements of f.
  template <class Block, class Right>
  void Add(Index first, const Block& rows, const Right& right);
  void AddRowOf(const Triangle& other, Index k) {
    const Index count = std::max(other.m_ends[k] - k, Index{0});
    Add(k, other.m_rows.row(k).segment(k, count), other.m_right.segment(k, 1));
  }

  // How many columns have an influence of their own.
  Index Rank() const { return (m_rows.diagonal().array() != 0.0).count(); }

  // The p with R p = Q^T f; 0 for columns without influence.
  VectorXd Solve() const;
  VectorXd SolveTransposed(const VectorXd& v) const {
    return m_rows.transpose().triangularView<Eigen::Lower>().solve(v);
  }
  VectorXd Times(const VectorXd& v) const { return m_rows * v; }
  VectorXd Gradient() const { return m_rows.transpose() * m_right; }  // J^T f

 private:
  Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor> m_rows;
  VectorXd m_right;
  Eigen::Matrix<Index, Eigen::Dynamic, 1> m_ends;  // behind the last value of each row

  MatrixXd m_added;
  VectorXd m_addedRight;
};

template <class Block, class Right>
void Triangle::Add(Index first, const Block& rows, const Right& right) {
  m_added.setZero(rows.rows(), m_rows.cols());
  m_added.middleCols(first, rows.cols()) = rows;
  m_addedRight = right;
  Index end = first + rows.cols();
  for (Index k = first; k < end; ++k) {
    auto column = m_added.col(k);
    const double squares = column.squaredNorm();
    if (squares == 0.0) continue;
    end = m_ends[k] = std::max(end, m_ends[k]);

    // A reflection turns the column into the diagonal.
    double& diagonal = m_rows(k, k);
    const double reflected = -std::copysign(std::sqrt(diagonal * diagonal + squares), diagonal);
    const double factor = diagonal / reflected - 1.0;
    column /= diagonal - reflected;
    diagonal = reflected;
    const auto reflect = [&](double& own, auto added) {
      const double share = factor * (own + column.dot(added));
      own += share;
      added += share * column;
    };
    for (Index j = k + 1; j < end; ++j) reflect(m_rows(k, j), m_added.col(j));
    reflect(m_right[k], m_addedRight.col(0));
  }
}

VectorXd Triangle::Solve() const {
  VectorXd p = VectorXd::Zero(m_right.size());
  for (Index k = p.size() - 1; k >= 0; --k) {
    if (m_rows(k, k) != 0.0) p[k] = (m_right[k] - m_rows.row(k).dot(p)) / m_rows(k, k);
  }
  return p;
}

// The residuals f taken as linear around a point, f + J p, and the steps p that reduce their norm
// most within a trust region: |D p| stays below its radius, D being the scales of the parameters.
class LinearProblem {
 public:
  explicit LinearProblem(Index parameters) : m_triangle(parameters), m_damped(parameters) {}

  void Set(const MatrixXd& jacobian, const VectorXd& residuals);

  // Starts from the damping of the last step, and leaves that of this one: 0 when the undamped step
  // lies within the region.
  VectorXd Step(const VectorXd& scales, double radius, double& damping, const Settings& settings);

  // |J p|
  double Change(const VectorXd& step) const { return m_triangle.Times(step).norm(); }

 private:
  // Minimises |f + J p|^2 + damping |D p|^2.
  void SolveDamped(const VectorXd& scales, double damping) {
    const VectorXd dampedScales = std::sqrt(damping) * scales;
    m_damped.Clear();
    for (Index k = 0; k < scales.size(); ++k) {
      m_damped.AddRowOf(m_triangle, k);
      m_damped.Add(k, dampedScales.segment(k, 1), VectorXd::Zero(1));
    }
    m_step = m_damped.Solve();
  }

  // Newton's correction of the damping that brings the scaled norm of the step to the radius. The
  // step was solved with the triangle.
  double Correction(const Triangle& triangle, const VectorXd& scales, double norm,
                    double radius) const {
    const VectorXd direction = scales.cwiseProduct(scales.cwiseProduct(m_step) / norm);
    const double slope = triangle.SolveTransposed(direction).norm();
    return (norm - radius) / radius / slope / slope;
  }

  Triangle m_triangle;
  Triangle m_damped;
  VectorXd m_step;  // pointing the other way: it is subtracted from the parameters
};

void LinearProblem::Set(const MatrixXd& jacobian, const VectorXd& residuals) {
  const Index rows = jacobian.rows();
  std::vector<Index> firsts(rows, jacobian.cols());  // the first column with a value in each row
  std::vector<Index> ends(rows, jacobian.cols());    // and the one behind the last
  for (Index j = 0; j < jacobian.cols(); ++j) {
    const double* const column = jacobian.col(j).data();
    Index top = 0;
    Index bottom = rows;
    while (top < bottom && column[top] == 0.0) ++top;
    while (top < bottom && column[bottom - 1] == 0.0) --bottom;
    for (Index i = top; i < bottom; ++i) {
      firsts[i] = std::min(firsts[i], j);
      ends[i] = j + 1;
    }
  }

  // Rows that begin at one column are added together.
  m_triangle.Clear();
  for (Index i = 0, next = 0; i < rows; i = next) {
    Index end = 0;
    for (; next < rows && firsts[next] == firsts[i]; ++next) end = std::max(end, ends[next]);
    m_triangle.Add(firsts[i], jacobian.block(i, firsts[i], next - i, end - firsts[i]),
                   residuals.segment(i, next - i));
  }
}

VectorXd LinearProblem::Step(const VectorXd& scales, double radius, double& damping,
                             const Settings& settings) {
  m_step = m_triangle.Solve();
  double norm = scales.cwiseProduct(m_step).norm();
  double excess = norm - radius;
  const Index rank = m_triangle.Rank();
  Trace(settings, kTraceParts, "lmpar\nnsing %d ", static_cast<int>(rank));
  if (excess <= kRadiusTolerance * radius) {
    Trace(settings, kTraceParts, "going to L220\n");
    damping = 0.0;
    return -m_step;
  }

  double lower = 0.0;
  if (rank == scales.size() && std::isfinite(norm)) {
    lower = Correction(m_triangle, scales, norm, radius);
  }
  const double gradient = m_triangle.Gradient().cwiseQuotient(scales).norm();
  double upper = gradient / radius;
  if (upper == 0.0) upper = kSmallestDamping / std::min(radius, 0.1);
  damping = std::min(std::max(damping, lower), upper);
  if (damping == 0.0) damping = gradient / norm;
  Trace(settings, kTraceParts, "parl %.4e  par %.4e  paru %.4e\n", lower, damping, upper);

  constexpr int kMaxCorrections = 10;
  for (int i = 1;; ++i) {
    if (damping == 0.0) damping = std::max(kSmallestDamping, 0.001 * upper);
    Trace(settings, kTraceParts, "qrsolv\n");
    SolveDamped(scales, damping);
    norm = scales.cwiseProduct(m_step).norm();
    const double previousExcess = std::exchange(excess, norm - radius);
    const bool cannotGrow = lower == 0.0 && excess <= previousExcess && previousExcess < 0.0;
    if (std::abs(excess) <= kRadiusTolerance * radius || cannotGrow || i == kMaxCorrections) break;
    if (excess > 0.0) lower = std::max(lower, damping);
    if (excess < 0.0) upper = std::min(upper, damping);
    damping = std::max(lower, damping + Correction(m_damped, scales, norm, radius));
  }
  return -m_step;
}

// One fit, from the parameters that the model holds to the best ones that it finds.
class Minimisation {
 public:
  Minimisation(const Settings& settings, ModelOnData& model)
      : m_settings(settings),
        m_model(model),
        m_parameters(model.Parameters()),
        m_linear(m_parameters.size()) {}

  CLevMarFit::Info Run(int& iterations);
  const VectorXd& Parameters() const { return m_parameters; }

 private:
  // The reduction of the sum of squares by a step, as a share of that sum.
  struct Reduction {
    double actual;
    double predicted;
    double ratio;

    bool IsWithin(double tolerance) const {
      return std::abs(actual) <= tolerance && predicted <= tolerance && ratio <= 2.0;
    }
  };

  // The largest cosine between the residuals and their derivatives by a parameter.
  double GradientCosine(const MatrixXd& jacobian, const VectorXd& columnNorms) const;
  Reduction TryStep(int& iterations);
  // Nothing while the fit goes on.
  std::optional<CLevMarFit::Info> Outcome(const Reduction& reduction, int iterations) const;

  const Settings& m_settings;
  ModelOnData& m_model;

  VectorXd m_parameters;
  VectorXd m_residuals;
  double m_norm = 0.0;           // of the residuals
  double m_referenceNorm = 0.0;  // that after the first step

  LinearProblem m_linear;
  VectorXd m_scales;
  double m_scaledNorm = 0.0;  // of the parameters
  double m_radius = 0.0;
  double m_damping = 0.0;
  double m_gradient = 0.0;

  VectorXd m_trial;
  VectorXd m_trialResiduals;
};

CLevMarFit::Info Minimisation::Run(int& iterations) {
  Trace(m_settings, kTraceParts, "lmdif\n");
  m_model.Residuals(m_parameters, m_residuals);
  m_norm = m_residuals.norm();
  if (!std::isfinite(m_norm) || !m_parameters.allFinite()) return CLevMarFit::IMPROPER_INPUT;
  iterations = 1;

  MatrixXd jacobian(m_residuals.size(), m_parameters.size());
  for (;;) {
    Trace(m_settings, kTraceParts, "fdjac2\n");
    m_model.Derivatives(m_parameters, m_residuals, jacobian);
    if (m_settings.traceLevel >= kTraceDerivatives) {
      for (Index i = 0; i < jacobian.size(); ++i) {
        std::printf("%.5e %s", jacobian.data()[i], (i + 1) % jacobian.cols() == 0 ? "\n" : "");
      }
    }
    const VectorXd columnNorms = jacobian.colwise().norm();
    if (!columnNorms.allFinite()) return CLevMarFit::IMPROPER_INPUT;
    if (iterations == 1) {
      m_scales = (columnNorms.array() == 0.0).select(1.0, columnNorms);
      m_scaledNorm = m_scales.cwiseProduct(m_parameters).norm();
      m_radius = kFirstRadius * (m_scaledNorm == 0.0 ? 1.0 : m_scaledNorm);
    }
    m_gradient = GradientCosine(jacobian, columnNorms);
    if (m_gradient <= m_settings.gradientTolerance) return CLevMarFit::GRADIENT_VANISHED;
    m_scales = m_scales.cwiseMax(columnNorms);

    Trace(m_settings, kTraceParts, "qrfac\n");
    m_linear.Set(jacobian, m_residuals);
    for (int rejected = 0;; ++rejected) {
      if (rejected == kMostRejectedSteps) return CLevMarFit::TOO_MANY_ITERATIONS;
      const Reduction reduction = TryStep(iterations);
      if (!std::isfinite(reduction.predicted)) return CLevMarFit::IMPROPER_INPUT;
      if (const auto info = Outcome(reduction, iterations)) return *info;
      if (!(reduction.ratio < kLeastRatio)) break;
    }
  }
}

double Minimisation::GradientCosine(const MatrixXd& jacobian, const VectorXd& columnNorms) const {
  if (m_norm == 0.0) return 0.0;
  const VectorXd projections = (jacobian.transpose() * m_residuals).cwiseAbs() / m_norm;
  return (columnNorms.array() == 0.0)
      .select(0.0, projections.cwiseQuotient(columnNorms))
      .maxCoeff();
}

Minimisation::Reduction Minimisation::TryStep(int& iterations) {
  const bool isFirst = iterations == 1;
  const VectorXd step = m_linear.Step(m_scales, m_radius, m_damping, m_settings);
  const double stepNorm = m_scales.cwiseProduct(step).norm();
  if (isFirst) m_radius = std::min(m_radius, stepNorm);

  m_trial = m_parameters + step;
  m_model.Residuals(m_trial, m_trialResiduals);
  const double trialNorm = m_trialResiduals.norm();
  if (isFirst) m_referenceNorm = trialNorm;
  const auto parameter = [&](Index j) { return j < m_parameters.size() ? m_parameters[j] : 0.0; };
  Trace(m_settings, kTraceSteps, "pnorm %.10e  fnorm1 %.10e  x  %.10e  %.10e  %.10e\n", stepNorm,
        trialNorm, parameter(0), parameter(1), parameter(2));

  // A trial whose residuals are not finite counts as a bad one.
  Reduction reduction;
  reduction.actual = 0.1 * trialNorm < m_norm ? 1.0 - std::pow(trialNorm / m_norm, 2) : -1.0;
  const double linear = std::pow(m_linear.Change(step) / m_norm, 2);
  const double damped = m_damping * std::pow(stepNorm / m_norm, 2);
  reduction.predicted = linear + 2.0 * damped;
  reduction.ratio = reduction.predicted == 0.0 ? 0.0 : reduction.actual / reduction.predicted;

  if (reduction.ratio <= 0.25) {
    const double slope = -(linear + damped);
    double shrinkage =
        reduction.actual >= 0.0 ? 0.5 : 0.5 * slope / (slope + 0.5 * reduction.actual);
    if (0.1 * trialNorm >= m_norm || shrinkage < 0.1) shrinkage = 0.1;
    m_radius = shrinkage * std::min(m_radius, 10.0 * stepNorm);
    m_damping /= shrinkage;
  } else if (m_damping == 0.0 || reduction.ratio >= 0.75) {
    m_radius = 2.0 * stepNorm;
    m_damping *= 0.5;
  }

  if (reduction.ratio >= kLeastRatio) {
    m_parameters.swap(m_trial);
    m_residuals.swap(m_trialResiduals);
    m_norm = trialNorm;
    m_scaledNorm = m_scales.cwiseProduct(m_parameters).norm();
    ++iterations;
  }
  return reduction;
}

std::optional<CLevMarFit::Info> Minimisation::Outcome(const Reduction& reduction,
                                                      int iterations) const {
  using enum CLevMarFit::Info;
  const bool converged = reduction.IsWithin(m_settings.sumOfSquaresTolerance);
  if (m_radius <= m_settings.parameterTolerance * m_scaledNorm) {
    return converged ? BOTH_CONVERGED : PARAMETERS_CONVERGED;
  }
  if (iterations >= m_settings.maxIterations) return TOO_MANY_ITERATIONS;
  if (m_settings.relativeTolerance * m_referenceNorm > m_norm) return RELATIVE_TOLERANCE_REACHED;
  if (converged) return SUM_OF_SQUARES_CONVERGED;

  if (m_gradient <= kPrecision) return GRADIENT_AT_PRECISION;
  if (m_radius <= kPrecision * m_scaledNorm) return PARAMETERS_AT_PRECISION;
  if (reduction.IsWithin(kPrecision)) return SUM_OF_SQUARES_AT_PRECISION;
  return std::nullopt;
}

}  // namespace

int CLevMarFit::Fit(const std::vector<double>& x, const std::vector<double>& y,
                    CParameterFunctor& model) {
  m_info = IMPROPER_INPUT;
  if (y.size() < x.size()) return 1;

  ModelOnData data(x, y, model);
  Minimisation minimisation(settings, data);
  const Index count = minimisation.Parameters().size();
  if (1 <= count && count <= data.CountPoints()) m_info = minimisation.Run(m_iterations);

  VectorXd residuals;
  data.Residuals(minimisation.Parameters(), residuals);
  return 1;
}

}  // namespace ZELM::QTX
