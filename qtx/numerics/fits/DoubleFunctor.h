#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// A real function of one real variable, with a range and an error code that travel with it. What
// the range means is up to the derived class and its users: nothing here checks an argument
// against it. Users reset the error code before a series of calls and read it afterwards.
class CDoubleFunctor {
 public:
  virtual ~CDoubleFunctor() = default;
  CDoubleFunctor& operator=(const CDoubleFunctor&) = default;

  virtual double operator()(double x) const = 0;
  virtual void operator()(const std::vector<double>& x, std::vector<double>& y) const = 0;

  virtual void SetXMin(double xMin) { m_xMin = xMin; }
  virtual void SetXMax(double xMax) { m_xMax = xMax; }
  virtual double GetXMin() const { return m_xMin; }
  virtual double GetXMax() const { return m_xMax; }

  virtual int GetErrorCode() const { return m_errorCode; }
  virtual void SetErrorCode(int errorCode) const { m_errorCode = errorCode; }

 protected:
  CDoubleFunctor() = default;
  CDoubleFunctor(const CDoubleFunctor&) = default;

 private:
  double m_xMin = 0.0;
  double m_xMax = 0.0;
  mutable int m_errorCode = CQTXError::QTX_OK;
};

namespace internal {

// A functor made of any callable that takes and returns a double:
//
//   CBrentSolver().FindRoot(0.0, 2.0, FunctorOf([](double x) { return x * x - 2.0; }), 1e-9, root,
//                           error);
template <class Function>
class FunctorOf : public CDoubleFunctor {
 public:
  explicit FunctorOf(Function function) : m_function(std::move(function)) {}

  double operator()(double x) const override { return m_function(x); }
  void operator()(const std::vector<double>& x, std::vector<double>& y) const override {
    y.resize(x.size());
    std::transform(x.begin(), x.end(), y.begin(), m_function);
  }

 private:
  Function m_function;
};

}  // namespace internal

}  // namespace ZELM::QTX
