#pragma once

#include <vector>

#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/numerics/fits/DoubleFunctor.h"
#include "qtx/numerics/fits/internal/ParameterFunctorImp.h"

namespace ZELM::QTX {

// A model curve with parameters, which a non-linear least-squares fit varies. Set the start values
// with SetFreeParameters(), fit, and read the result with GetFreeParameters().
//
// A model may split its parameters. The fit varies the non-linear ones alone, and the model solves
// for the linear ones, such as peak heights, whenever it computes residuals.
//
// A model of a caller's own is a derived class. It overrides GetNonlinFreeParameters(),
// SetNonlinFreeParameters() and LinOptResiduum(), which CLevMarFit calls, and CalcDerivMat() when
// it knows its derivatives.
class CParameterFunctor : public CDoubleFunctor {
 public:
  // Any other value selects the test model.
  enum E_ParameterFunctorMode : int {
    TEST_MODEL = 1,      // known curves; `count` is the number of the curve
    MULTIPLE_GAUSS = 2,  // a sum of `count` Gaussian peaks
    PATTERNS = 3,        // a sum of peak patterns, the functors
  };

  // `setting` tells the models of peaks and of patterns which of their parameters are non-linear;
  // see CMultipleGaussParameterFunctorImp and CEMGaussPatternFunctorImp. The functors stay with the
  // caller and outlive the model.
  CParameterFunctor(E_ParameterFunctorMode mode, const std::vector<CDoubleFunctor*>& functors,
                    int setting);
  CParameterFunctor(E_ParameterFunctorMode mode, int count, int setting);

  E_ParameterFunctorMode GetStrategyID() const { return m_mode; }
  int Get_Error() const { return CQTXError::QTX_OK; }

  double operator()(double x) const override { return m_model->Value(x); }
  void operator()(const std::vector<double>& x, std::vector<double>& y) const override;

  // Turns the data y at the positions x into residuals, model minus data, after solving for the
  // linear parameters. A mode above 0 takes the place of the model's own setting. The result is 1
  // when linear parameters were solved for, else 0. Without a solution y stays as it is.
  virtual int LinOptResiduum(const std::vector<double>& x, std::vector<double>& y, int mode);

  // The parameters in the model's own terms, for instance centre, width and height of every peak.
  // Setting returns the number of values taken, or 0 when there are too few.
  virtual void GetFreeParameters(std::vector<double>& parameters) const;
  virtual int SetFreeParameters(const std::vector<double>& parameters);

  // The values that the fit varies, often relative to the start values.
  virtual void GetNonlinFreeParameters(std::vector<double>& parameters) const;
  virtual int SetNonlinFreeParameters(const std::vector<double>& parameters);

  // One flag for each peak: a peak whose flag is 0 takes no part in the model.
  virtual void GetValidFlags(std::vector<int>& flags) const;
  virtual void SetValidFlags(const std::vector<int>& flags);

  // Writes the derivatives of the residuals by the non-linear parameters, a column of x.size()
  // values for each. Returns the number of values, or 0 when the model has no derivatives to offer.
  virtual int CalcDerivMat(const std::vector<double>& x, const std::vector<double>& y,
                           double* jacobian);

 private:
  E_ParameterFunctorMode m_mode;
  internal::ClonePtr<CParameterFunctorImp> m_model;
};

}  // namespace ZELM::QTX
