#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace ZELM::QTX {

// A model behind CParameterFunctor, which describes the operations.
class CParameterFunctorImp {
 public:
  virtual ~CParameterFunctorImp() = default;
  virtual CParameterFunctorImp* Clone() const = 0;

  virtual double Value(double x) const = 0;

  virtual void GetFreeParameters(std::vector<double>& parameters) const = 0;
  virtual int SetFreeParameters(const std::vector<double>& parameters) = 0;
  virtual void GetNonlinFreeParameters(std::vector<double>& parameters) const {
    GetFreeParameters(parameters);
  }
  virtual int SetNonlinFreeParameters(const std::vector<double>& parameters) {
    return SetFreeParameters(parameters);
  }

  void GetValidFlags(std::vector<int>& flags) const { flags = m_validFlags; }
  void SetValidFlags(const std::vector<int>& flags) { m_validFlags = flags; }

  // y has at least as many values as x.
  virtual int LinOptResiduum(const std::vector<double>& x, std::vector<double>& y, int mode);
  virtual int CalcDerivMat(const std::vector<double>& x, const std::vector<double>& y,
                           double* jacobian);

 protected:
  // Peaks without a flag take part.
  bool IsValid(std::size_t peak) const {
    return peak >= m_validFlags.size() || m_validFlags[peak] != 0;
  }

 private:
  std::vector<int> m_validFlags;
};

namespace internal {

// A model with a start value for each free parameter. The fit varies numbers that are relative to
// them, and only those of the parameters that are non-linear.
class RelativeParameterFunctorImp : public CParameterFunctorImp {
 public:
  void GetFreeParameters(std::vector<double>& parameters) const override {
    parameters = m_parameters;
  }
  int SetFreeParameters(const std::vector<double>& parameters) override;
  void GetNonlinFreeParameters(std::vector<double>& parameters) const override;
  int SetNonlinFreeParameters(const std::vector<double>& parameters) override;

 protected:
  // The relative values with which a fit starts, for all parameters.
  explicit RelativeParameterFunctorImp(std::vector<double> relativeStart)
      : m_relativeStart(std::move(relativeStart)) {}

  // Computes the parameters from their start and relative values.
  virtual void UpdateParameters() = 0;

  std::vector<std::size_t> m_nonlinear;  // indices of parameters, in the order of the fit

  // Empty until start values are set.
  std::vector<double> m_start;
  std::vector<double> m_relative;
  std::vector<double> m_parameters;

 private:
  std::vector<double> m_relativeStart;
};

}  // namespace internal

// Two known curves: model 1 is p^2 x^2, model 2 is a (exp(b x) - exp(c x)); any other is 0.
class CTestParameterFunctorImp : public CParameterFunctorImp {
 public:
  explicit CTestParameterFunctorImp(int model) : m_model(model) {}
  CParameterFunctorImp* Clone() const override { return new CTestParameterFunctorImp(*this); }

  double Value(double x) const override;
  void GetFreeParameters(std::vector<double>& parameters) const override {
    parameters = m_parameters;
  }
  int SetFreeParameters(const std::vector<double>& parameters) override;
  int CalcDerivMat(const std::vector<double>& x, const std::vector<double>& y,
                   double* jacobian) override;

 private:
  int m_model;
  std::vector<double> m_parameters;  // empty, or as many as the model needs at least
};

}  // namespace ZELM::QTX
