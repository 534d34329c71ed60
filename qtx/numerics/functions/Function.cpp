/*
 * Gives one interface to all kinds of functions: Init turns the mode into a strategy object, and
 * the evaluating methods hand their work to it. Without a strategy they answer with zeros or an
 * empty vector. A new strategy is complete before it replaces the old one, so a failed building
 * changes only the error. The overloads without flags, start or spans fill in the missing part and
 * call the fuller ones.
 */
#include "qtx/numerics/functions/Function.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <stdexcept>

#include "qtx/foundation/QTXError.h"
#include "qtx/numerics/functions/internal/FixedElementFunction.h"
#include "qtx/numerics/functions/internal/FunctionImp.h"
#include "qtx/numerics/functions/internal/NodeElements.h"
#include "qtx/numerics/functions/internal/PolynomialElements.h"

namespace ZELM::QTX {
namespace {

// The caller names the element type and passes just the data that its constructor takes; the
// wrapper makes a CFunctionImp of it.
template <class Element, class... Data>
std::unique_ptr<CFunctionImp> MakeFunction(const Data&... data) {
  return std::make_unique<CSpec1dElementFunction<Element>>(Element(data...));
}

std::unique_ptr<CFunctionImp> MakeFixed(int elementType, const std::vector<double>& x,
                                        const std::vector<double>& y, int& error) {
  auto function = std::make_unique<CFixedElementFunction>(elementType);
  function->Init(x, y, error);
  return function;
}

std::unique_ptr<CFunctionImp> MakeStrategy(CFunction::E_FunctionMode mode,
                                           const std::vector<double>& x,
                                           const std::vector<double>& y,
                                           const std::vector<int>& flags, int& error) {
  switch (mode) {
    case CFunction::FM_CONSTANT:
      return MakeFunction<CSpec1dConstElem>(x, y);
    case CFunction::FM_CUBICSPLINE:
      return MakeFunction<CSpec1dCubicSplineElem>(x, y);
    case CFunction::FM_POLYNOM:
      return MakeFunction<CSpec1dIntPolynomElemXAll>(x, y);
    case CFunction::FM_POLYNOM_COPYEXT:
      return MakeFunction<CSpec1dIntPolynomElemXCopyExt>(x, y);
    case CFunction::FM_REALPOLYNOM_DERIVEXT:
      return MakeFunction<CSpec1dRealPolynomElemXDerivExt>(x, y, flags);
    case CFunction::FM_FIXED_LINEAR:
      return MakeFixed(CFixedElementFunction::LINEAR, x, y, error);
    case CFunction::FM_FIXED_HAAR:
      return MakeFixed(CFixedElementFunction::HAAR, x, y, error);
    case CFunction::FM_POLYNOM_KWBEXT:
      return MakeFunction<CSpec1dIntPolynomElemKWBExt>(x, y);
    case CFunction::FM_AKIMA:
      return MakeFunction<CSpec1dAkimaElem>(x, y);
    case CFunction::FM_AKIMA_POSCONSTRAINED:
      return MakeFunction<CSpec1dAkimaPosConstrainedElem>(x, y);
    // Numbers outside the enumeration match no case and arrive at the same return, so every
    // unknown mode gives straight lines.
    case CFunction::FM_LINEAR:
      break;
  }
  return MakeFunction<CSpec1dLinearElem>(x, y);
}

}  // namespace

// An object built this way has no strategy but counts as free of error.
CFunction::CFunction() : m_error(CQTXError::QTX_OK) {}
// The special members are defined here because the header only declares CFunctionImp, while this
// place knows the whole type that m_strategy has to copy and destroy.
CFunction::CFunction(const CFunction& other) = default;
CFunction::CFunction(CFunction&& other) noexcept = default;
CFunction::~CFunction() = default;
CFunction& CFunction::operator=(const CFunction& other) = default;
CFunction& CFunction::operator=(CFunction&& other) noexcept = default;

CFunction::CFunction(E_FunctionMode mode, const std::vector<double>& x,
                     const std::vector<double>& y, int& error)
    : CFunction(mode, x, y, {}, error) {}

// The default constructor runs first, so the members are valid before Init looks at m_strategy. If
// Init throws, the caller gets no object but can still read error.
CFunction::CFunction(E_FunctionMode mode, const std::vector<double>& x,
                     const std::vector<double>& y, const std::vector<int>& flags, int& error)
    : CFunction() {
  Init(mode, x, y, flags, error);
}

void CFunction::Init(E_FunctionMode mode, const std::vector<double>& x,
                     const std::vector<double>& y, int& error) {
  Init(mode, x, y, {}, error);
}

void CFunction::Init(E_FunctionMode mode, const std::vector<double>& x,
                     const std::vector<double>& y, const std::vector<int>& flags, int& error) {
  // The failure is noted before the work begins, so that an exception from any line below leaves
  // it standing; only the last line turns it into success.
  error = m_error = CQTXError::CFUNCTION_EXCEPTION;
  // The cast gives null for an empty m_strategy as well as for another kind of element, so a first
  // building always takes the second branch.
  auto* const lines = dynamic_cast<CSpec1dElementFunction<CSpec1dLinearElem>*>(m_strategy.get());
  if (lines != nullptr && mode == FM_LINEAR) {
    lines->GetElement().SetNodes(x, y);
  } else {
    m_strategy = MakeStrategy(mode, x, y, flags, error);
  }
  error = m_error = CQTXError::QTX_OK;
}

double CFunction::operator()(double x, int kind) const {
  return m_strategy ? m_strategy->Value(x, kind) : 0.0;
}

double CFunction::Derivative(double x, int kind) const {
  return m_strategy ? m_strategy->Derivative(x, kind) : 0.0;
}

void CFunction::operator()(const std::vector<double>& x, std::vector<double>& y) const {
  // After the resize the lengths agree, so the span overload cannot throw for them.
  y.resize(x.size());
  (*this)(std::span(x), std::span(y));
}

void CFunction::operator()(std::span<const double> x, std::span<double> y) const {
  // The lengths are checked before anything is written, and also when there is no strategy.
  if (y.size() != x.size()) throw std::invalid_argument("a function needs one y for each x");
  if (m_strategy) {
    m_strategy->Values(x, y);
  } else {
    std::ranges::fill(y, 0.0);
  }
}

void CFunction::Derivative(const std::vector<double>& x, std::vector<double>& y) const {
  y.resize(x.size());
  for (std::size_t i = 0; i < x.size(); ++i) y[i] = Derivative(x[i], 1);
}

double CFunction::Inverse(double y, double start, double lo, double hi, int& status,
                          double& deviation) const {
  // These are the answers without a strategy: x is then 0 even if 0 lies outside [lo, hi].
  double x = 0.0;
  status = 0;
  deviation = 0.0;
  if (m_strategy) {
    m_strategy->Inverse({&y, 1}, start, lo, hi, {{&x, 1}, {&status, 1}, {&deviation, 1}});
  }
  return x;
}

double CFunction::Inverse(double y, double lo, double hi, int& status, double& deviation) const {
  // std::midpoint does not overflow where lo + hi would, as with two ends near the largest double.
  return Inverse(y, std::midpoint(lo, hi), lo, hi, status, deviation);
}

void CFunction::Inverse(const std::vector<double>& y, std::vector<double>& x, double start,
                        double lo, double hi, std::vector<int>& status,
                        std::vector<double>& deviation) const {
  const std::size_t count = y.size();
  // With a strategy x is only resized, not cleared. If the caller passes one vector as both y and
  // x, its values are therefore still there when the strategy is called. The vectors for status
  // and deviation are cleared in either case and must be separate ones.
  if (!m_strategy) x.assign(count, 0.0);
  x.resize(count);
  status.assign(count, 0);
  deviation.assign(count, 0.0);
  if (m_strategy) m_strategy->Inverse(y, start, lo, hi, {x, status, deviation});
}

void CFunction::Inverse(const std::vector<double>& y, std::vector<double>& x, double lo, double hi,
                        std::vector<int>& status, std::vector<double>& deviation) const {
  Inverse(y, x, std::midpoint(lo, hi), lo, hi, status, deviation);
}

void CFunction::GetXValues(std::vector<double>& x) const {
  x = m_strategy ? m_strategy->GetXValues() : std::vector<double>();
}

}  // namespace ZELM::QTX
