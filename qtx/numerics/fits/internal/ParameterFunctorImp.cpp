/*
 * Holds what the models share: residuals as model minus data, and the translation between the
 * parameters of a model and the relative values a fit varies. SetFreeParameters() has to come
 * first, since it fills the vectors that SetNonlinFreeParameters() changes and UpdateParameters()
 * works on. Two test curves with exact derivatives follow.
 */
#include "qtx/numerics/fits/internal/ParameterFunctorImp.h"

#include <cmath>

namespace ZELM::QTX {

using namespace internal;

int CParameterFunctorImp::LinOptResiduum(const std::vector<double>& x, std::vector<double>& y,
                                         int) {
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = Value(x[i]) - y[i];
  return 0;
}

int CParameterFunctorImp::CalcDerivMat(const std::vector<double>&, const std::vector<double>&,
                                       double*) {
  // Tells the caller that no derivatives were written.
  return 0;
}

int RelativeParameterFunctorImp::SetFreeParameters(const std::vector<double>& parameters) {
  const std::size_t count = m_relativeStart.size();
  if (parameters.size() < count) return 0;
  m_start.assign(parameters.begin(), parameters.begin() + count);
  m_relative = m_relativeStart;
  // Gives m_parameters its size, which UpdateParameters() relies on when it writes by index.
  m_parameters = m_start;
  UpdateParameters();
  return static_cast<int>(parameters.size());
}

void RelativeParameterFunctorImp::GetNonlinFreeParameters(std::vector<double>& parameters) const {
  parameters.clear();
  if (m_relative.empty()) return;
  for (const std::size_t index : m_nonlinear) parameters.push_back(m_relative[index]);
}

int RelativeParameterFunctorImp::SetNonlinFreeParameters(const std::vector<double>& parameters) {
  if (m_relative.empty() || parameters.size() < m_nonlinear.size()) return 0;
  // With the indices 1, 0, 3, the values 1.1, 2, -1 go to m_relative[1], [0] and [3]; the others
  // keep theirs.
  for (std::size_t j = 0; j < m_nonlinear.size(); ++j) m_relative[m_nonlinear[j]] = parameters[j];
  UpdateParameters();
  return static_cast<int>(parameters.size());
}

int CTestParameterFunctorImp::SetFreeParameters(const std::vector<double>& parameters) {
  // Model 1 needs one value and model 2 three; other models accept any number.
  const std::size_t needed = m_model == 1 ? 1 : m_model == 2 ? 3 : 0;
  if (parameters.size() < needed) return 0;
  m_parameters = parameters;
  return static_cast<int>(parameters.size());
}

double CTestParameterFunctorImp::Value(double x) const {
  if (m_parameters.empty()) return 0.0;
  const auto& p = m_parameters;
  if (m_model == 1) return p[0] * p[0] * x * x;
  if (m_model == 2) return p[0] * (std::exp(p[1] * x) - std::exp(p[2] * x));
  return 0.0;
}

int CTestParameterFunctorImp::CalcDerivMat(const std::vector<double>& x, const std::vector<double>&,
                                           double* jacobian) {
  if (m_parameters.empty() || (m_model != 1 && m_model != 2)) return 0;
  const auto& p = m_parameters;
  const std::size_t m = x.size();
  for (std::size_t i = 0; i < m; ++i) {
    if (m_model == 1) {
      // For p = 3 and x = 2 the curve is 36 and this is 24.
      jacobian[i] = 2.0 * p[0] * x[i] * x[i];
    } else {
      jacobian[i] = std::exp(p[1] * x[i]) - std::exp(p[2] * x[i]);
      // There is one block of m values per parameter: with 10 points, the derivatives by p[1] take
      // the indices 10 to 19.
      jacobian[m + i] = p[0] * x[i] * std::exp(p[1] * x[i]);
      jacobian[2 * m + i] = -p[0] * x[i] * std::exp(p[2] * x[i]);
    }
  }
  return static_cast<int>(m_model == 1 ? m : 3 * m);
}

}  // namespace ZELM::QTX
