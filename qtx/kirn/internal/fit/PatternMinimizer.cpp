/*
 * Finds the parameters with which a pattern model comes closest to the intensities by weighted
 * least squares, and how uncertain they are. The three drivers differ in the number of parameters
 * and in the Rules they hand to Descent, which does the work: Start takes a first damped step,
 * Iterate repeats such steps until enough signs of arrival are counted, and FindCovariances comes
 * last. The damping and the equations at the current parameters pass from step to step, so
 * StartStep must renew them whenever the parameters are changed by other means.
 */
#include "qtx/kirn/internal/fit/PatternMinimizer.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX::internal {
namespace {

template <std::size_t N>
using Square = std::array<std::array<double, N>, N>;

// Gauss-Jordan elimination. A matrix of normal equations needs no search for pivots. False when it
// is singular.
template <std::size_t N>
bool Invert(Square<N>& matrix) {
  for (std::size_t k = 0; k < N; ++k) {
    const double pivot = matrix[k][k];
    // A failure leaves the matrix half transformed, so the callers hand over a copy or a matrix
    // that they then give up.
    if (pivot == 0.0 || !std::isfinite(pivot)) return false;
    matrix[k][k] = 1.0;
    for (double& value : matrix[k]) value /= pivot;
    for (std::size_t row = 0; row < N; ++row) {
      if (row == k) continue;
      const double factor = matrix[row][k];
      matrix[row][k] = 0.0;
      for (std::size_t j = 0; j < N; ++j) matrix[row][j] -= factor * matrix[k][j];
    }
  }
  return true;
}

enum class Bounds { kNone, kSoft, kHard };

// How a fit starts and when it ends. It counts the signs that it has arrived, and ends when there
// are enough: every negligible gain is one, a refused step and a small damping raise the count.
struct Rules {
  Bounds bounds;
  double firstDamping;
  double dampingAfterStart = 0.0;  // 0 leaves it as the first step made it
  double dampingOfRestart;
  std::array<double, 3> settledChange;  // relative, of each parameter
  int countWhenSettled;
  double smallDamping;
  int countWhenDampingIsSmall;
  int countOfEveryIteration = 0;
  int countAtEnd;
};

// The strong damping keeps the first steps short. It falls tenfold with each gain, so it becomes
// small only after about ten gains. A settled fit has a count of at least 3, and two more signs
// end it. The third settledChange stays 0 and is not read with two parameters.
constexpr Rules kGaussianRules = {.bounds = Bounds::kSoft,
                                  .firstDamping = 1000.0,
                                  .dampingOfRestart = 1000.0,
                                  .settledChange = {1e-8, 1e-6},
                                  .countWhenSettled = 3,
                                  .smallDamping = 1e-7,
                                  .countWhenDampingIsSmall = 3,
                                  .countAtEnd = 5};
constexpr Rules kTailRules = {.bounds = Bounds::kHard,
                              .firstDamping = 0.1,
                              .dampingOfRestart = 0.1,
                              .settledChange = {1e-8, 1e-6, 1e-6},
                              .countWhenSettled = 4,
                              .smallDamping = 1e-16,
                              .countWhenDampingIsSmall = 8,
                              .countAtEnd = 10};
// Each iteration counts by itself, so the tenth ends the fit unless a losing restart has cleared
// the count. Settling or a small damping lifts the count to 9, and the same iteration adds the one
// still lacking.
constexpr Rules kIonTrapRules = {.bounds = Bounds::kSoft,
                                 .firstDamping = 0.01,
                                 .dampingAfterStart = 0.01,
                                 .dampingOfRestart = 0.001,
                                 .settledChange = {1e-6, 1e-4, 1e-6},
                                 .countWhenSettled = 9,
                                 .smallDamping = 1e-6,
                                 .countWhenDampingIsSmall = 9,
                                 .countOfEveryIteration = 1,
                                 .countAtEnd = 10};

// A gain is negligible when it is small both in squared counts and as a share of the chi-square.
// The share keeps spectra that were scaled to small numbers from ending early.
bool IsNegligible(double gain, double chi2) { return std::abs(gain) <= std::min(0.1, 1e-6 * chi2); }

// The descent of one fit over N parameters, of which the second is the width.
template <std::size_t N>
class Descent {
 public:
  Descent(CGaussPattern& model, std::span<const double> weights, BoundedFit& fit,
          std::vector<double>& values, std::vector<double>& slopes)
      : m_model(model), m_weights(weights), m_fit(fit), m_values(values), m_slopes(slopes) {
    values.resize(weights.size());
    slopes.resize(N * weights.size());
  }

  int Run(const Rules& rules) {
    const bool hasArrived =
        Start(rules) && Iterate(rules) && std::isfinite(m_at.chi2) && FindCovariances();
    // The huge kNoFit makes a failed fit lose when the least chi-square is sought among several.
    m_fit.chi2 = hasArrived ? m_at.chi2 : BoundedFit::kNoFit;
    return hasArrived ? CQTXError::QTX_OK : CQTXError::KIRN_MRQKIRN_NOCONVERGENCE;
  }

 private:
  using Parameters = decltype(BoundedFit::parameters);

  struct NormalEquations {
    Square<N> curvature{};
    std::array<double, N> gradient{};
    double chi2 = 0.0;
  };

  bool Start(const Rules& rules) {
    if (!StartStep(rules.firstDamping, rules.bounds)) {
      // The first step fails where the equations are singular or the chi-square is not finite. One
      // more try is made with four fifths of the width, so 2.0 becomes 1.6, and with two
      // parameters this step has no bounds.
      m_fit.parameters[1] *= 0.8;
      if (!StartStep(rules.firstDamping, N == 2 ? Bounds::kNone : rules.bounds)) return false;
    }
    if (rules.dampingAfterStart > 0.0) m_damping = rules.dampingAfterStart;
    return true;
  }

  bool Iterate(const Rules& rules) {
    int count = 0;
    for (int iteration = 0; iteration < PatternMinimizer::kMaxIterations; ++iteration) {
      const Parameters before = m_fit.parameters;
      const double chi2Before = m_at.chi2;
      const double dampingBefore = m_damping;
      if (!Step(rules.bounds)) {
        // Step may have failed after it moved the parameters, so the old ones come back before the
        // width is doubled. The wider peak can fit worse, which shows below as a negative gain.
        m_fit.parameters = before;
        m_fit.parameters[1] *= 2.0;
        if (!StartStep(rules.dampingOfRestart, rules.bounds)) return false;
      }

      // A refused step leaves the chi-square as it was, so its gain is exactly 0 and counts as
      // negligible.
      const double gain = chi2Before - m_at.chi2;
      if (gain < 0.0) {  // only a restart loses
        count = 0;
        if (m_damping < 1e-6) m_damping = 1e-3;
      } else if (IsNegligible(gain, m_at.chi2)) {
        ++count;
      }
      // After a refused step the damping is higher than before, a hint that nothing more is to be
      // gained nearby. With a tolerance of 0 this test never holds.
      if (std::abs(gain) < 0.001 * m_fit.tolerance && m_damping > dampingBefore &&
          HasSettled(before, rules)) {
        count = std::max(count, rules.countWhenSettled);
      }
      if (m_damping < rules.smallDamping)
        count = std::max(count + 1, rules.countWhenDampingIsSmall);
      count += rules.countOfEveryIteration;
      if (count >= rules.countAtEnd) return true;
    }
    return false;
  }

  bool HasSettled(const Parameters& before, const Rules& rules) const {
    for (std::size_t j = 0; j < N; ++j) {
      const double now = m_fit.parameters[j];
      // Negated so that NaN does not pass as settled. The comparison is strict, so a parameter
      // that is exactly 0 does not pass either.
      if (!(std::abs(now - before[j]) < rules.settledChange[j] * std::abs(now))) return false;
    }
    return true;
  }

  bool StartStep(double damping, Bounds bounds) {
    m_damping = damping;
    m_at = EquationsAt(m_fit.parameters);
    return Step(bounds);
  }

  // Tries one damped step and takes it if it gains. False when there is no direction to go.
  bool Step(Bounds bounds) {
    Square<N> inverse = m_at.curvature;
    // For a parameter that is not coupled to others, a damping of 1000 shortens the step to
    // 1/1001, while one near 0 leaves the full step. m_at keeps the undamped matrix for the next
    // try.
    for (std::size_t j = 0; j < N; ++j) inverse[j][j] *= 1.0 + m_damping;
    if (!Invert(inverse)) return false;

    Parameters trial = m_fit.parameters;
    for (std::size_t j = 0; j < N; ++j) {
      double step = 0.0;
      for (std::size_t k = 0; k < N; ++k) step += inverse[j][k] * m_at.gradient[k];
      trial[j] = Bounded(j, trial[j] + step, bounds);
    }
    const NormalEquations there = EquationsAt(trial);
    if (there.chi2 < m_at.chi2) {
      m_damping *= 0.1;
      m_at = there;
      m_fit.parameters = trial;
    } else {
      m_damping *= 10.0;
    }
    return std::isfinite(m_at.chi2) && AllFinite(m_fit.parameters);
  }

  double Bounded(std::size_t j, double value, Bounds bounds) const {
    // From 2.0, a step below a bound of 0 ends at 0.2 when the bound is soft, the next such step
    // at 0.02, so the bound is approached but not reached. A hard bound gives 0 at once.
    const auto towards = [&](double bound) {
      return bounds == Bounds::kHard ? bound : 0.1 * (9.0 * bound + m_fit.parameters[j]);
    };
    if (bounds == Bounds::kNone) return value;
    if (value < m_fit.low[j]) value = towards(m_fit.low[j]);
    return value > m_fit.high[j] ? towards(m_fit.high[j]) : value;
  }

  void Evaluate(Parameters& parameters) {
    tagPatternEval evaluation{parameters.data(), m_values.data(), m_slopes.data(), N};
    m_model.Evaluate(&evaluation);
  }

  NormalEquations EquationsAt(Parameters& parameters) {
    Evaluate(parameters);
    const std::span<const double> intensities = m_model.Intensities();
    NormalEquations equations;
    for (std::size_t i = 0; i < m_weights.size(); ++i) {
      const double residual = intensities[i] - m_values[i];
      equations.chi2 += m_weights[i] * residual * residual;
      // Gradient, which points downhill, and curvature are half the derivatives of the chi-square,
      // without the second derivatives of the model. The halves cancel in the step.
      for (std::size_t j = 0; j < N; ++j) {
        const double slope = m_weights[i] * m_slopes[N * i + j];
        equations.gradient[j] += slope * residual;
        for (std::size_t k = 0; k < N; ++k)
          equations.curvature[j][k] += slope * m_slopes[N * i + k];
      }
    }
    HoldIdleParameters(equations.curvature);
    return equations;
  }

  template <std::size_t M>
  void HoldIdleParameters(Square<M>& curvature) const {
    for (std::size_t j = 0; j < N; ++j) {
      // A parameter without influence has slopes of 0, and the 0 they leave on the diagonal would
      // make Invert fail for the others too.
      if (!m_model.Depends(static_cast<int>(j))) curvature[j][j] = 1.0;
    }
  }

  // The weights stress some points, but all points are equally noisy. So the covariances are not
  // the inverse curvature: the noise of each point is followed into the parameters. The amplitude
  // is uncertain too, and joins them as one more.
  bool FindCovariances() {
    // The last trial may have been refused, and then the buffers hold its values and not those of
    // the final parameters.
    Evaluate(m_fit.parameters);
    const auto slopesAt = [&](std::size_t i) {
      std::array<double, N + 1> slopes;
      std::copy_n(&m_slopes[N * i], N, slopes.begin());
      // The curve is proportional to its amplitude, so its slope for a relative change of the
      // amplitude is the curve itself.
      slopes[N] = m_values[i];
      return slopes;
    };
    Square<N + 1> inverse{};
    for (std::size_t i = 0; i < m_weights.size(); ++i) {
      const auto slopes = slopesAt(i);
      for (std::size_t j = 0; j <= N; ++j) {
        for (std::size_t k = 0; k <= N; ++k) inverse[j][k] += m_weights[i] * slopes[j] * slopes[k];
      }
    }
    HoldIdleParameters(inverse);
    if (!Invert(inverse)) return false;

    m_fit.covariances = {};
    for (std::size_t i = 0; i < m_weights.size(); ++i) {
      const auto slopes = slopesAt(i);
      std::array<double, N> influence{};
      // The influence is how far a unit of noise at this point moves parameter j. Its products,
      // summed over the points, are the covariances. The amplitude takes part in the sum over k,
      // but gets no covariance of its own.
      for (std::size_t j = 0; j < N; ++j) {
        for (std::size_t k = 0; k <= N; ++k)
          influence[j] += inverse[j][k] * m_weights[i] * slopes[k];
        for (std::size_t k = 0; k <= j; ++k)
          m_fit.covariances[k][j] = m_fit.covariances[j][k] += influence[j] * influence[k];
      }
    }
    return true;
  }

  CGaussPattern& m_model;
  std::span<const double> m_weights;
  BoundedFit& m_fit;
  std::vector<double>& m_values;
  std::vector<double>& m_slopes;
  NormalEquations m_at;  // at the parameters of the fit
  double m_damping = 0.0;
};

}  // namespace

// Slopes of {2, 0, 0} give twice the deviation of the first parameter. The result is for a noise
// of 1 and has to be multiplied by the real one. Rounding can push a tiny variance below 0, which
// the square root must not see.
double BoundedFit::DeviationOf(const std::array<double, 3>& slopes) const {
  double variance = 0.0;
  for (std::size_t j = 0; j < slopes.size(); ++j) {
    for (std::size_t k = 0; k < slopes.size(); ++k)
      variance += slopes[j] * covariances[j][k] * slopes[k];
  }
  return std::sqrt(std::max(variance, 0.0));
}

int PatternMinimizer::NLFit2(CGaussPattern& model, std::span<const double> weights,
                             BoundedFit& fit) {
  Rules rules = kGaussianRules;
  // Soft bounds with empty ranges would draw both parameters to a fixed point. A fit whose low and
  // high keep their default of 0 therefore runs without bounds.
  if (fit.low[0] == fit.high[0] && fit.low[1] == fit.high[1]) rules.bounds = Bounds::kNone;
  return Descent<2>(model, weights, fit, m_ymod, m_dyda).Run(rules);
}

int PatternMinimizer::NLFit3HalvornGaussian(CGaussPattern& model, std::span<const double> weights,
                                            BoundedFit& fit) {
  return Descent<3>(model, weights, fit, m_ymod, m_dyda).Run(kIonTrapRules);
}

int PatternMinimizer::NLFit3ExpModGaussian(CGaussPattern& model, std::span<const double> weights,
                                           BoundedFit& fit) {
  return Descent<3>(model, weights, fit, m_ymod, m_dyda).Run(kTailRules);
}

}  // namespace ZELM::QTX::internal
