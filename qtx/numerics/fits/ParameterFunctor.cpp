/*
 * Puts one interface in front of several kinds of model curve. The constructors choose an
 * implementation by mode, and the methods pass their work on to it. What is checked here is that
 * the arrays of a call fit each other, before the model sees them.
 */
#include "qtx/numerics/fits/ParameterFunctor.h"

#include <algorithm>
#include <memory>

#include "qtx/numerics/fits/internal/EMGaussPatternFunctorImp.h"
#include "qtx/numerics/fits/internal/MultipleGaussParameterFunctorImp.h"

namespace ZELM::QTX {
namespace {

// Each model uses just some of the arguments: patterns ignore the count, Gaussian peaks the
// functors, and the test model the setting.
std::unique_ptr<CParameterFunctorImp> MakeModel(CParameterFunctor::E_ParameterFunctorMode mode,
                                                const std::vector<CDoubleFunctor*>& functors,
                                                int count, int setting) {
  switch (mode) {
    case CParameterFunctor::MULTIPLE_GAUSS:
      return std::make_unique<CMultipleGaussParameterFunctorImp>(count, setting);
    case CParameterFunctor::PATTERNS:
      return std::make_unique<CEMGaussPatternFunctorImp>(functors, setting);
    // Unknown modes end here too, so the result is never null and the methods need no check.
    default:
      return std::make_unique<CTestParameterFunctorImp>(count);
  }
}

}  // namespace

CParameterFunctor::CParameterFunctor(E_ParameterFunctorMode mode,
                                     const std::vector<CDoubleFunctor*>& functors, int setting)
    : m_mode(mode),
      m_model(MakeModel(mode, functors, static_cast<int>(functors.size()), setting)) {}

CParameterFunctor::CParameterFunctor(E_ParameterFunctorMode mode, int count, int setting)
    : m_mode(mode), m_model(MakeModel(mode, {}, count, setting)) {}

void CParameterFunctor::operator()(const std::vector<double>& x, std::vector<double>& y) const {
  y.resize(x.size());
  // This asks the model directly, so a derived class that overrides only the operator for a single
  // position doesn't change the curve computed here.
  std::ranges::transform(x, y.begin(), [&](double position) { return m_model->Value(position); });
}

int CParameterFunctor::LinOptResiduum(const std::vector<double>& x, std::vector<double>& y,
                                      int mode) {
  // Too few data give the same 0 as a model without linear parameters, and y stays as it is.
  return y.size() < x.size() ? 0 : m_model->LinOptResiduum(x, y, mode);
}

void CParameterFunctor::GetFreeParameters(std::vector<double>& parameters) const {
  m_model->GetFreeParameters(parameters);
}

int CParameterFunctor::SetFreeParameters(const std::vector<double>& parameters) {
  return m_model->SetFreeParameters(parameters);
}

void CParameterFunctor::GetNonlinFreeParameters(std::vector<double>& parameters) const {
  m_model->GetNonlinFreeParameters(parameters);
}

int CParameterFunctor::SetNonlinFreeParameters(const std::vector<double>& parameters) {
  return m_model->SetNonlinFreeParameters(parameters);
}

void CParameterFunctor::GetValidFlags(std::vector<int>& flags) const {
  m_model->GetValidFlags(flags);
}

void CParameterFunctor::SetValidFlags(const std::vector<int>& flags) {
  m_model->SetValidFlags(flags);
}

int CParameterFunctor::CalcDerivMat(const std::vector<double>& x, const std::vector<double>& y,
                                    double* jacobian) {
  // The size of jacobian can't be checked: the caller provides x.size() values for each non-linear
  // parameter.
  if (jacobian == nullptr || y.size() < x.size()) return 0;
  return m_model->CalcDerivMat(x, y, jacobian);
}

}  // namespace ZELM::QTX
