/*
 * Solves the weighted normal equations for the free coefficients of a polynomial, after taking the
 * part of the fixed ones off the values. Points come in first, then coefficients, flags and
 * weights; Fit() builds the equations, solves them and stores the curve with its residuals.
 * RobustFit() runs Fit() in rounds and turns the residuals of one round into the weights of the
 * next. The error estimates solve the stored equations of the last fit again with another
 * right-hand side, so they depend on the matrix, scales, weights and residuals still belonging
 * together, which m_isValid stands for.
 */
#include "qtx/numerics/fits/RobustPolynomFit.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <utility>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/PolynomFit.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"
#include "qtx/numerics/internal/Averages.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Pivots and slopes up to about this size count as 0. It is an absolute limit, which works for
// pivots because positions and weights are scaled beforehand.
constexpr double kSingular = 1e-16;
constexpr std::size_t kMostForElimination = 3;

// Elimination that multiplies crosswise instead of dividing, so that every pivot is a determinant.
bool Eliminate(Matrix a, std::vector<double> b, std::vector<double>& solution) {
  const std::size_t count = b.size();
  for (std::size_t k = 0; k < count; ++k) {
    const double pivot = a(k, k);
    // Written as a negation so that a pivot that is not a number is refused too.
    if (!(std::abs(pivot) > kSingular)) return false;
    for (std::size_t i = k + 1; i < count; ++i) {
      // Read before the inner loop, whose first step overwrites a(i, k).
      const double factor = a(i, k);
      for (std::size_t j = k; j < count; ++j) a(i, j) = pivot * a(i, j) - factor * a(k, j);
      b[i] = pivot * b[i] - factor * b[k];
    }
  }
  for (std::size_t k = count; k-- > 0;) {
    for (std::size_t j = k + 1; j < count; ++j) b[k] -= a(k, j) * solution[j];
    solution[k] = b[k] / a(k, k);
  }
  return true;
}

}  // namespace

int CRobustPolynomFit::Init(const std::vector<double>& x, const std::vector<double>& y,
                            int degree) {
  if (x.empty() || x.size() != y.size() || degree < 0 || !AllFinite(x) || !AllFinite(y)) {
    SetOrder(0);
    return CQTXError::CDISTRIBUTIONS_ARRAY;
  }
  SetOrder(degree);
  // SetOrder() returns early when the degree is the same, so the old curve has to be dropped here.
  m_isValid = false;
  m_x = x;
  m_y = y;
  m_weights.assign(x.size(), 1.0);
  m_xScale = ScaleForPowers(x);
  return m_status = CQTXError::QTX_OK;
}

void CRobustPolynomFit::SetOrder(int degree) {
  // There is at least the constant term, which keeps the vectors of coefficients and flags from
  // being empty.
  const std::size_t terms = static_cast<std::size_t>(std::max(degree, 0)) + 1;
  if (terms == m_coefficients.size()) return;
  m_isValid = false;
  m_coefficients.assign(terms, 0.0);
  m_flags.assign(terms, 1);
}

bool CRobustPolynomFit::SetCoefficients(const std::vector<double>& coefficients) {
  if (coefficients.size() != m_coefficients.size()) return false;
  m_coefficients = coefficients;
  m_isValid = false;
  return true;
}

bool CRobustPolynomFit::SetCoefficient(double value, unsigned int i) {
  if (i >= m_coefficients.size()) return false;
  m_coefficients[i] = value;
  return true;
}

bool CRobustPolynomFit::SetCoefficientFlags(const std::vector<int>& flags) {
  if (flags.size() != m_flags.size()) return false;
  m_flags = flags;
  m_isValid = false;
  return true;
}

bool CRobustPolynomFit::SetCoefficientFlag(int flag, unsigned int i) {
  if (i >= m_flags.size()) return false;
  m_flags[i] = flag;
  return true;
}

int CRobustPolynomFit::GetCoefficients(std::vector<double>& coefficients) const {
  coefficients = m_coefficients;
  return m_status;
}

void CRobustPolynomFit::SetWeights(const std::vector<double>& weights) {
  // The number is not checked here; Fit() refuses weights that don't match the points.
  m_weights = weights;
  m_isValid = false;
}

int CRobustPolynomFit::GetWeights(std::vector<double>& weights) const {
  weights = m_weights;
  return m_status;
}

int CRobustPolynomFit::GetIterations(int& iterations) const {
  iterations = m_iterations;
  return m_status;
}

int CRobustPolynomFit::Fit() {
  m_isValid = false;
  if (m_x.empty() || m_weights.size() != m_x.size()) {
    return m_status = CQTXError::CDISTRIBUTIONS_ARRAY;
  }
  m_freePowers.clear();
  for (std::size_t k = 0; k < m_flags.size(); ++k) {
    // Powers are collected in ascending order: the flags 0, 1, 1 give 1 and 2. Matrix rows and
    // solutions follow this order.
    if (m_flags[k] >= 1) m_freePowers.push_back(static_cast<int>(k));
  }
  if (m_freePowers.empty()) return m_status;
  if (m_freePowers.size() > m_x.size()) return m_status = CQTXError::CDISTRIBUTIONS_ARRAY;
  if (!SolveFreeCoefficients()) return m_status = CQTXError::UNKNOWN;

  m_function.Init(CFunction::FM_POLYNOM, {m_x.front(), m_x.back()}, m_coefficients, m_status);
  m_function(m_x, m_residuals);
  // m_residuals first holds the values of the curve and is then replaced in place by y minus
  // curve.
  std::ranges::transform(m_y, m_residuals, m_residuals.begin(), std::minus());
  m_isValid = true;
  return m_status;
}

bool CRobustPolynomFit::SolveFreeCoefficients() {
  // With the free ones at 0, m_coefficients describes the fixed part alone, which MomentsOfRest()
  // relies on. It also leaves them at 0 when solving fails.
  for (int power : m_freePowers) m_coefficients[power] = 0.0;
  std::vector<double> solution;
  if (!PrepareNormalEquations() || !SolveNormalEquations(MomentsOfRest(), solution)) {
    return false;
  }
  for (std::size_t i = 0; i < solution.size(); ++i) {
    // The solution belongs to powers of x * m_xScale. With a scale of 0.01, a solution of 3 for
    // the square means 3 * 0.01^2 = 3e-4 for x^2.
    m_coefficients[m_freePowers[i]] = solution[i] * std::pow(m_xScale, m_freePowers[i]);
  }
  return true;
}

bool CRobustPolynomFit::PrepareNormalEquations() {
  double sumOfWeights = 0.0;
  for (double weight : m_weights) sumOfWeights += std::abs(weight);
  // Raises small weights to a mean magnitude of 1 and leaves larger ones alone: 3e-9, 1e-9 and
  // 1e-9 get the factor 6e8 and become 1.8, 0.6 and 0.6. If all are 0 the factor is infinite, but
  // HasWeightedPositions() then ends the fit before the sums are used.
  m_weightScale = std::max(1.0, static_cast<double>(m_x.size()) / sumOfWeights);

  // The sums run from power 0 to twice the degree, the highest that a product of two terms can
  // reach.
  std::vector<double> powerSums(2 * m_coefficients.size() - 1);
  for (std::size_t i = 0; i < m_x.size(); ++i) {
    double weightedPower = m_weights[i] * m_weightScale;
    for (double& sum : powerSums) {
      sum += weightedPower;
      weightedPower *= m_x[i] * m_xScale;
    }
  }
  // Rounding can hide from the solvers that there are too few positions.
  const std::size_t free = m_freePowers.size();
  if (!HasWeightedPositions(free)) return false;
  m_normalMatrix = Matrix(free, free);
  for (std::size_t i = 0; i < free; ++i) {
    for (std::size_t j = 0; j < free; ++j) {
      // For the free powers 0 and 2 the rows are (S0, S2) and (S2, S4), where Sk is the weighted
      // sum of the k-th powers.
      m_normalMatrix(i, j) = powerSums[m_freePowers[i] + m_freePowers[j]];
    }
  }
  return free <= kMostForElimination || m_decomposition.Decompose(m_normalMatrix);
}

// The right-hand side of the normal equations, for what the fixed coefficients leave unexplained.
std::vector<double> CRobustPolynomFit::MomentsOfRest() const {
  const Polynomial fixed(m_coefficients);
  std::vector<double> sums(m_coefficients.size());
  for (std::size_t i = 0; i < m_x.size(); ++i) {
    // The factor m_weightScale must be the same as in the matrix, so that it cancels in the
    // solution.
    double moment = m_weights[i] * m_weightScale * (m_y[i] - fixed.Value(m_x[i]));
    for (double& sum : sums) {
      sum += moment;
      moment *= m_x[i] * m_xScale;
    }
  }
  std::vector<double> moments;
  for (int power : m_freePowers) moments.push_back(sums[power]);
  return moments;
}

bool CRobustPolynomFit::SolveNormalEquations(std::vector<double> b,
                                             std::vector<double>& solution) const {
  solution.assign(b.size(), 0.0);
  // The size of b picks the same way as PrepareNormalEquations() did, which has run the
  // decomposition for more than three equations.
  if (b.size() > kMostForElimination) {
    m_decomposition.Solve(b, solution);
  } else if (!Eliminate(m_normalMatrix, std::move(b), solution)) {
    return false;
  }
  return AllFinite(solution);
}

bool CRobustPolynomFit::HasWeightedPositions(std::size_t count) const {
  std::vector<double> positions;
  for (std::size_t i = 0; i < m_x.size() && positions.size() < count; ++i) {
    // Positions are compared exactly. One that has the weight 0 can still count through another
    // point at the same place.
    const bool isNew = std::ranges::find(positions, m_x[i]) == positions.end();
    if (isNew && m_weights[i] != 0.0) positions.push_back(m_x[i]);
  }
  return positions.size() == count;
}

void CRobustPolynomFit::NormaliseWeights() {
  const double sum = std::accumulate(m_weights.begin(), m_weights.end(), 0.0);
  for (double& weight : m_weights) weight /= sum;
}

int CRobustPolynomFit::RobustFit() {
  constexpr double kConvergedChange = 1e-6;  // mean relative change of a weight
  const ResidualLimits limits(m_y);

  // Weights that leave too few points give way to those of the fit before.
  std::vector<double> lastValid;
  // False ends the rounds even when the earlier weights have been restored and fitted again;
  // m_status then tells how that last fit went.
  const auto fit = [&] {
    NormaliseWeights();
    Fit();
    if (m_isValid) {
      lastValid = m_weights;
      return true;
    }
    if (!lastValid.empty()) {
      m_weights = lastValid;
      Fit();
    }
    return false;
  };

  m_iterations = 0;
  std::vector<double> squares, scratch;
  while (m_iterations < m_maxIterations) {
    ++m_iterations;
    // Copied before fit() divides by the sum, so that from the second round on tapers are compared
    // with tapers.
    const std::vector<double> before = m_weights;
    if (!fit()) return m_status;

    squares = m_residuals;
    for (double& value : squares) value *= value;
    const double limit = m_rejectionFactor * Quantile(squares, 0.5, scratch);
    // Residuals of mere rounding would give a median without meaning and throw out good points.
    if (Mean(squares) <= limits.exactFit) break;

    double change = 0.0;
    for (std::size_t i = 0; i < squares.size(); ++i) {
      // With a limit of 4, a distance of 1 gets the weight 1 - sqrt(1 / 4) = 0.5 and a distance of
      // 2 gets 0. Adding exactFit covers a median of 0.
      const double taper = 1.0 - std::sqrt(squares[i] / (std::abs(limit) + limits.exactFit));
      const bool isOutlier = squares[i] >= limit && squares[i] >= limits.leastOutlier;
      m_weights[i] = isOutlier ? 0.0 : std::max(taper, 0.0);
      // Weights that were about 0 are skipped, since their relative change would be huge or
      // undefined.
      if (std::abs(before[i]) > 1e-6) change += std::abs(m_weights[i] / before[i] - 1.0);
    }
    if (change <= kConvergedChange * static_cast<double>(squares.size())) break;
  }
  // The last tapers may not have been fitted yet. This brings curve, residuals and weights
  // together and makes the weights sum to 1.
  fit();
  return m_status;
}

int CRobustPolynomFit::FitAndGetCoefficients(std::vector<double>& coefficients) {
  if (Fit() == CQTXError::QTX_OK) coefficients = m_coefficients;
  return m_status;
}

int CRobustPolynomFit::InitFitAndGetCoefficients(const std::vector<double>& x,
                                                 const std::vector<double>& y, int degree,
                                                 std::vector<double>& coefficients) {
  const int status = Init(x, y, degree);
  return status == CQTXError::QTX_OK ? FitAndGetCoefficients(coefficients) : status;
}

double CRobustPolynomFit::Eval(double x) const { return m_isValid ? m_function(x, 1) : 0.0; }

void CRobustPolynomFit::Eval(const std::vector<double>& x, std::vector<double>& y) const {
  if (m_isValid) {
    m_function(x, y);
  } else {
    y.assign(x.size(), 0.0);
  }
}

double CRobustPolynomFit::GetPredictionError(double x, double t) const {
  const std::size_t free = m_freePowers.size();
  // Without a surplus of points the variance below would be divided by 0.
  if (!m_isValid || m_x.size() <= free) return -1.0;

  std::vector<double> powers(free);
  std::vector<double> solution;
  for (std::size_t i = 0; i < free; ++i) powers[i] = std::pow(x * m_xScale, m_freePowers[i]);
  if (!SolveNormalEquations(powers, solution)) return -1.0;
  // The matrix holds weights times m_weightScale, so its inverse is too small by that factor;
  // multiplying restores it. For a constant through four points of weight 1 the leverage is 1 / 4.
  const double leverage =
      m_weightScale * std::inner_product(powers.begin(), powers.end(), solution.begin(), 0.0);

  double variance = 0.0;
  for (std::size_t i = 0; i < m_x.size(); ++i) {
    variance += m_weights[i] * m_residuals[i] * m_residuals[i];
  }
  variance /= static_cast<double>(m_x.size() - free);
  return t * std::sqrt(variance) * std::sqrt(1.0 + leverage);
}

double CRobustPolynomFit::GetAbscissaError(int flag, double x, double t) const {
  if (!m_isValid || flag == 0) return -1.0;
  const double slope = std::abs(m_function.Derivative(x, 1));
  const double error = GetPredictionError(x, t);
  // A vertical distance becomes a horizontal one by dividing by the slope: an error of 1.8 at a
  // slope of 0.6 gives 3.
  return slope < kSingular || error < 0.0 ? -1.0 : error / slope;
}

}  // namespace ZELM::QTX
