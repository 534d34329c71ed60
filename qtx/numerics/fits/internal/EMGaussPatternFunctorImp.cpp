/*
 * Fits a sum of the caller's patterns to data, with a position and an amplitude for each. Start
 * values pass through the base class into UpdateParameters(), which computes the model's
 * parameters and moves the patterns, so evaluation must follow it. LinOptResiduum() then either
 * forms residuals from the present amplitudes or hands a window of every pattern to m_amplitudes,
 * which solves for them. Clones hold the same pattern pointers and therefore move the same
 * patterns.
 */
#include "qtx/numerics/fits/internal/EMGaussPatternFunctorImp.h"

#include <algorithm>
#include <cstdint>

#include "qtx/foundation/internal/Numbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kPositionUnit = 0.1;  // of a position's offset, in x units

std::vector<double> RelativeStart(std::size_t count) {
  std::vector<double> relative;
  for (std::size_t k = 0; k < count; ++k) relative.insert(relative.end(), {0.0, 1.2});
  return relative;
}

}  // namespace

CEMGaussPatternFunctorImp::CEMGaussPatternFunctorImp(const std::vector<CDoubleFunctor*>& functors,
                                                     int mode)
    : RelativeParameterFunctorImp(RelativeStart(functors.size())),
      m_mode(mode),
      m_amplitudes(functors.size()) {
  for (CDoubleFunctor* functor : functors) {
    // The cast gives null for a functor of another type. It stays in the list, where
    // SetFreeParameters() finds it and refuses the start values.
    m_patterns.push_back(dynamic_cast<CPatternFunctor*>(functor));
  }
  for (std::size_t first = 0; first < kValues * functors.size(); first += kValues) {
    // For two patterns, mode 1 lists the indices 0, 1, 2, 3, while modes 2 and 3 list 0, 2.
    if (1 <= mode && mode <= 3) m_nonlinear.push_back(first + POSITION);
    if (mode == 1) m_nonlinear.push_back(first + AMPLITUDE);
  }
}

void CEMGaussPatternFunctorImp::UpdateParameters() {
  for (std::size_t k = 0; k < m_patterns.size(); ++k) {
    const std::size_t position = kValues * k + POSITION;
    const std::size_t amplitude = kValues * k + AMPLITUDE;
    m_parameters[position] = m_start[position] + kPositionUnit * m_relative[position];
    m_parameters[amplitude] = m_start[amplitude] * m_relative[amplitude];
    m_patterns[k]->SetPosition(m_parameters[position]);
  }
}

int CEMGaussPatternFunctorImp::SetFreeParameters(const std::vector<double>& parameters) {
  // UpdateParameters() dereferences every pattern, so a null one must stop the call here. The
  // parameters then stay empty and Value() gives 0.
  const bool arePatterns = std::ranges::find(m_patterns, nullptr) == m_patterns.end();
  return arePatterns ? RelativeParameterFunctorImp::SetFreeParameters(parameters) : 0;
}

int CEMGaussPatternFunctorImp::SetNonlinFreeParameters(const std::vector<double>& parameters) {
  if (m_mode != 3) return RelativeParameterFunctorImp::SetNonlinFreeParameters(parameters);
  // Mode 3 ignores the values passed, but still puts the patterns back to the positions of this
  // model.
  if (!m_parameters.empty()) UpdateParameters();
  return static_cast<int>(parameters.size());
}

double CEMGaussPatternFunctorImp::Value(double x) const {
  if (m_parameters.empty()) return 0.0;
  double sum = 0.0;
  for (std::size_t k = 0; k < m_patterns.size(); ++k) {
    sum += m_parameters[kValues * k + AMPLITUDE] * (*m_patterns[k])(x);
  }
  return sum;
}

void CEMGaussPatternFunctorImp::SetProfile(const std::vector<double>& x, std::size_t pattern) {
  const CPatternFunctor& functor = *m_patterns[pattern];
  const std::int64_t first = RoundedIndex(functor.GetXMin());
  const std::int64_t last = std::max<std::int64_t>(first, RoundedIndex(functor.GetXMax()));
  const std::int64_t points = static_cast<std::int64_t>(x.size());
  // The rounded range serves as indices into x, and clamping keeps it inside. With 100 points, a
  // range of 95 to 105 gives begin 95 and end 100; a range beyond the data gives an empty window.
  const std::int64_t begin = std::clamp<std::int64_t>(first, 0, points);
  const std::int64_t end = std::clamp(last + 1, begin, points);

  m_windowX.assign(x.begin() + begin, x.begin() + end);
  functor(m_windowX, m_windowY);
  // Scaled by the start amplitude, so that the solved amplitude is directly the factor that
  // m_relative holds.
  const double amplitude = m_start[kValues * pattern + AMPLITUDE];
  for (double& value : m_windowY) value *= amplitude;
  m_amplitudes.SetProfile(pattern, begin, m_windowY, amplitude);
}

int CEMGaussPatternFunctorImp::LinOptResiduum(const std::vector<double>& x, std::vector<double>& y,
                                              int mode) {
  if (m_parameters.empty()) return 0;
  if ((mode < 1 ? m_mode : mode) == 1) {
    for (std::size_t i = 0; i < x.size(); ++i) y[i] = -y[i];
    for (std::size_t k = 0; k < m_patterns.size(); ++k) {
      (*m_patterns[k])(x, m_windowY);
      const double amplitude = m_parameters[kValues * k + AMPLITUDE];
      for (std::size_t i = 0; i < x.size(); ++i) y[i] += amplitude * m_windowY[i];
    }
    return 1;
  }
  for (std::size_t k = 0; k < m_patterns.size(); ++k) SetProfile(x, k);
  if (!m_amplitudes.Fit(std::span(y).first(x.size()))) return 0;
  for (std::size_t k = 0; k < m_patterns.size(); ++k) {
    m_relative[kValues * k + AMPLITUDE] = m_amplitudes.Amplitudes()[k];
  }
  UpdateParameters();
  return 1;
}

}  // namespace ZELM::QTX
