#include "qtx/classification/methods/internal/solvers/SMOSolver.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"
#include "qtx/classification/methods/internal/solvers/KernelRows.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/foundation/internal/Numbers.h"

// The error of a sample is what the plane gives for it, without the bias, minus its label. The
// multipliers are the best ones when a threshold, the bias, parts these errors: those of free
// multipliers lie on it, and those of multipliers at 0 or at their bound lie on one side of it,
// which depends on the label.
//
//   1. The two samples that break this order most make a pair. Their multipliers move together, so
//      that Σ α y stays 0. Along that line the objective is a parabola: its top, cut to the bounds,
//      is the best step.
//   2. A step adds multiples of two rows of the kernel matrix to all errors. The thresholds are
//      then renewed from the pair and the free samples alone.
//   3. When that leaves no such pair, a pass over all samples finds those that still break the
//      order. A pass without any ends the training.
//
// Tolerance and margin belong to the method. The budget only ends a training that never settles.

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;

constexpr double kTolerance = 1e-4;  // of the optimality conditions
constexpr double kMargin = 1e-8;     // against rounding
constexpr double kSmallestScaledBound = 0.1;
constexpr double kDiagonalPerBound = 4.0;

// The multipliers of one training, and the steps that improve them.
class PairOptimizer {
 public:
  PairOptimizer(KernelRows& kernel, const std::vector<double>& labels,
                const std::vector<double>& bounds)
      : m_kernel(kernel), m_y(labels), m_bounds(bounds), m_alphas(labels.size()) {
    m_unit = std::min(
        {1.0, std::ranges::min(bounds), 1.0 / std::abs(std::ranges::max(kernel.Diagonal()))});
    for (std::size_t i = 0; i < m_y.size(); ++i) {
      m_errors.push_back(-m_y[i]);
      m_roles.push_back(RoleOf(i));
      NoteThresholds(i, 0.0);
      (m_y[i] > 0.0 ? m_up : m_low).sample = i;
    }
  }

  // Passes over all samples alternate with runs of steps on the worst pair.
  ERRORCODES Optimize(const LongOperation& operation) {
    constexpr std::size_t kSmallestBudget = 5000, kBudgetPerSample = 5, kStepsPerSample = 10;
    const std::size_t n = m_y.size();
    std::size_t budget = std::max(kSmallestBudget, kBudgetPerSample * n);
    while (budget > 0) {
      if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
      bool hasChanged = false;
      for (std::size_t i = 0; i < n; ++i) hasChanged |= ExamineExample(i);
      if (!hasChanged) return CQTXError::QTX_OK;
      --budget;

      for (std::size_t steps = 1; budget > 0 && m_up.error <= m_low.error - kTolerance &&
                                  TakeStep(m_up.sample, m_low.sample);
           ++steps) {
        if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
        if (steps % (kStepsPerSample * n) == 0) --budget;
      }
      if (budget > 0) --budget;
    }
    return CQTXError::CSMOSOLVER_CONVERGENCE_FAILED;
  }

  bool IsFinite() const { return m_isKernelFinite && AllFinite(m_errors); }
  double Alpha(std::size_t i) const { return m_alphas[i]; }
  bool IsSupportVector(std::size_t i) const { return m_alphas[i] >= kMargin * m_unit; }

  double MiddleOfThresholds() {
    for (std::size_t i = 0; i < m_y.size(); ++i) NoteThresholds(i, 0.0);
    return 0.5 * (m_up.error + m_low.error);
  }

 private:
  // At the optimum the error of a sample lies at the threshold, above it, or below it.
  enum class Role : char { kFree, kAbove, kBelow };

  struct Threshold {
    double error;
    std::size_t sample = 0;
  };
  static constexpr double kFar = std::numeric_limits<double>::max() / 2.0;

  Role RoleOf(std::size_t i) const {
    const bool isPositive = m_y[i] > 0.0;
    if (m_alphas[i] <= kTolerance * m_unit) return isPositive ? Role::kAbove : Role::kBelow;
    if (std::abs(m_alphas[i] - m_bounds[i]) < kMargin * std::min(m_bounds[i], 1.0)) {
      return isPositive ? Role::kBelow : Role::kAbove;
    }
    return Role::kFree;
  }

  void NoteThresholds(std::size_t i, double margin) {
    if (m_roles[i] != Role::kBelow && m_errors[i] + margin < m_up.error) m_up = {m_errors[i], i};
    if (m_roles[i] != Role::kAbove && m_errors[i] - margin > m_low.error) m_low = {m_errors[i], i};
  }

  // Pairs a sample that breaks the optimality conditions with its worst opponent.
  bool ExamineExample(std::size_t i) {
    if (m_roles[i] != Role::kFree) NoteThresholds(i, 0.0);
    const double tooLow = m_roles[i] != Role::kBelow ? m_low.error - m_errors[i] : 0.0;
    const double tooHigh = m_roles[i] != Role::kAbove ? m_errors[i] - m_up.error : 0.0;
    if (!(tooLow > kTolerance || tooHigh > kTolerance)) return false;
    return TakeStep(tooLow > tooHigh ? m_low.sample : m_up.sample, i);
  }

  // The best α of the second sample, when the first one's keeps Σ α y.
  double BestSecondAlpha(std::size_t first, std::size_t second) {
    const double alpha = m_alphas[second], other = m_alphas[first];
    const bool isSameClass = m_y[first] == m_y[second];
    const double low = std::max(0.0, isSameClass ? alpha + other - m_bounds[first] : alpha - other);
    const double high =
        std::min(m_bounds[second], isSameClass ? alpha + other : m_bounds[first] + alpha - other);
    if (low >= high) return alpha;

    const double curvature = 2.0 * m_kernel.Row(first)[second] - m_kernel.Diagonal()[first] -
                             m_kernel.Diagonal()[second];
    m_isKernelFinite &= std::isfinite(curvature);
    const double slope = m_y[second] * (m_errors[first] - m_errors[second]);
    if (curvature < 0.0) return std::clamp(alpha - slope / curvature, low, high);
    const auto objective = [&](double a) { return a * (curvature * (0.5 * a - alpha) + slope); };
    const double gain = objective(high) - objective(low);
    return gain > kMargin * m_unit ? high : gain < -kMargin * m_unit ? low : alpha;
  }

  bool TakeStep(std::size_t first, std::size_t second) {
    if (first == second) return false;
    const double before = m_alphas[second], sign = m_y[first] * m_y[second];
    const double after = BestSecondAlpha(first, second);
    if (!(std::abs(after - before) > kMargin * (after + before + kMargin * m_unit))) return false;

    SetAlpha(first, std::clamp(m_alphas[first] + sign * (before - after), 0.0, m_bounds[first]));
    SetAlpha(second, after);
    m_up = {kFar};
    m_low = {-kFar};
    for (std::size_t i = 0; i < m_y.size(); ++i) {
      if (m_roles[i] == Role::kFree) NoteThresholds(i, kMargin);
    }
    NoteThresholds(first, kMargin);
    NoteThresholds(second, kMargin);
    return true;
  }

  void SetAlpha(std::size_t i, double alpha) {
    AddMultiple(m_errors, m_y[i] * (alpha - m_alphas[i]), m_kernel.Row(i));
    m_alphas[i] = alpha;
    m_roles[i] = RoleOf(i);
  }

  KernelRows& m_kernel;
  const std::vector<double>& m_y;
  const std::vector<double>& m_bounds;
  // Small bounds and long vectors make all multipliers small: what counts as 0 shrinks with them.
  double m_unit;
  std::vector<double> m_alphas;
  std::vector<double> m_errors;  // Σ_j α_j y_j K(x_j, x_i) - y_i
  std::vector<Role> m_roles;
  bool m_isKernelFinite = true;
  Threshold m_up{kFar};    // the smallest error that must not lie below the threshold
  Threshold m_low{-kFar};  // the largest one that must not lie above it
};

bool AreLabelsOfTwoClasses(const std::vector<double>& labels) {
  const auto positives = std::ranges::count(labels, 1.0);
  const auto negatives = std::ranges::count(labels, -1.0);
  return positives > 0 && negatives > 0 && positives + negatives == std::ssize(labels);
}

}  // namespace

void CSMOSolver::SetC(double bound) {
  m_boundOfNegatives = m_boundOfPositives = bound;
  m_isScaled = false;
}

void CSMOSolver::SetScaledC(const double& boundPlus, const double& boundMinus) {
  m_boundOfNegatives = boundPlus > kSmallestScaledBound ? boundPlus : kSmallestScaledBound;
  m_boundOfPositives = boundMinus > kSmallestScaledBound ? boundMinus : kSmallestScaledBound;
  m_isScaled = true;
}

std::vector<double> CSMOSolver::ComputeSampleBounds(
    const Rows& data, const std::vector<double>& labels,
    const CClassificationKernelParameter& kernel) const {
  if (!(m_boundOfPositives > kMargin)) {
    return std::vector<double>(data.size(), AutomaticCost(data, kernel));
  }
  std::vector<double> bounds;
  for (const double y : labels) bounds.push_back(y > 0.0 ? m_boundOfPositives : m_boundOfNegatives);
  return bounds;
}

void CSMOSolver::Train(const Rows& data, const std::vector<double>& labels,
                       CClassificationKernelParameter& kernel, double& bias, Rows& supportVectors,
                       std::vector<double>& coefficients, ERRORCODES& error,
                       IProgressEvent* progress, IRequest* request) const {
  const LongOperation operation(progress, request);
  const std::size_t n = data.size();
  if (labels.size() != n || !AreLabelsOfTwoClasses(labels) || !CommonFeatureCount(data)) {
    error = CQTXError::CCLASSIFICATION_SPECTRA_DATA;
    return;
  }
  std::vector<double> selfProducts;
  for (const std::vector<double>& x : data) selfProducts.push_back(FeatureProduct(x, x));
  kernel.SetPrecomputedSelfInnerProducts(selfProducts);
  error = !operation.Start()                                 ? CQTXError::QTX_USER_ABORT
          : data.front().empty() || !AllFinite(selfProducts) ? CQTXError::CSVM_SPECTRA_DATA
                                                             : CQTXError::QTX_OK;
  if (error != CQTXError::QTX_OK) return;

  const std::vector<double> bounds = ComputeSampleBounds(data, labels, kernel);
  std::vector<double> addends(n);
  if (m_isScaled) AddMultiple(addends, kDiagonalPerBound, bounds);
  KernelRows rows(data, kernel, selfProducts, addends);
  PairOptimizer optimizer(rows, labels, bounds);
  error = optimizer.Optimize(operation);
  if (!optimizer.IsFinite()) error = CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  operation.Report(0.8);

  if (error == CQTXError::QTX_OK || error == CQTXError::CSMOSOLVER_CONVERGENCE_FAILED) {
    supportVectors.clear();
    coefficients.clear();
    for (const bool takesAny : {false, true}) {
      for (std::size_t i = 0; i < n; ++i) {
        if (takesAny ? optimizer.Alpha(i) == 0.0 : !optimizer.IsSupportVector(i)) continue;
        supportVectors.push_back(data[i]);
        coefficients.push_back(optimizer.Alpha(i) * labels[i]);
      }
      if (!coefficients.empty()) break;
    }
    // The mean label moves the plane away from the smaller side.
    bias = optimizer.MiddleOfThresholds() + std::accumulate(labels.begin(), labels.end(), 0.0) / n;
  }
  operation.Finish();
}

}  // namespace ZELM::QTX
