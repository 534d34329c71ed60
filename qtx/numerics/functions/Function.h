#pragma once

#include <span>
#include <vector>

#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX {

class CFunctionImp;

// A real function of one variable, given by nodes or by the coefficients of a polynomial. Noise
// levels and baselines are functions of the mass, calibration corrections are functions that turn
// one mass into another.
//
//   int error;
//   const CFunction noise(CFunction::FM_LINEAR, masses, levels, error);
//   const bool isPeak = intensity > 3.0 * noise(mass);
//
// Evaluating at ascending positions costs a small constant each, whatever the number of nodes. A
// function without content is 0 everywhere. Copies are independent. Threads may share a function
// that none of them changes.
class CFunction {
 public:
  // What x and y hold and how the function goes on outside. Nodes ascend. Any other number means
  // FM_LINEAR.
  enum E_FunctionMode : int {
    // Steps: the value of the last node at or below x. The end values go on; two far nodes and a
    // single value make a constant.
    FM_CONSTANT = 1,
    // Straight lines between the nodes; the end values go on.
    FM_LINEAR = 2,
    // y: node values, then the second derivatives that CSpline::xy_spline gives. The end pieces go
    // on.
    FM_CUBICSPLINE = 3,
    // y: coefficients, the constant first; x does not matter.
    FM_POLYNOM = 4,
    // The polynomial inside the range x = (low, high), f(x) = x outside.
    FM_POLYNOM_COPYEXT = 5,
    // A polynomial in a real power of x inside the range x = (low, high), its tangents outside.
    // With the flags (p, q, r, s), t = x^(r/s) and f(x) = t^(p/q) (y0 + y1 t + y2 t^2 + ...);
    // without them it is an ordinary polynomial.
    FM_REALPOLYNOM_DERIVEXT = 6,
    // As FM_LINEAR, but 0 outside the nodes.
    FM_FIXED_LINEAR = 7,
    // The Haar decomposition of the node values, 0 outside the nodes.
    FM_FIXED_HAAR = 8,
    // The polynomial inside the range x = (low, high, decay). Outside, its shift f(x) - x at the
    // nearer end fades as exp(-decay distance^2).
    FM_POLYNOM_KWBEXT = 9,
    // y: node values, then the slopes that CAkima::CalcAkimaDerivatives gives, then optionally a
    // floor for the whole function. The end values go on.
    FM_AKIMA = 10,
    // The same, and nowhere below the smaller of the two node values around x.
    FM_AKIMA_POSCONSTRAINED = 11,
  };

  CFunction();
  CFunction(const CFunction& other);
  CFunction(CFunction&& other) noexcept;
  virtual ~CFunction();
  CFunction& operator=(const CFunction& other);
  CFunction& operator=(CFunction&& other) noexcept;

  // Build the function. The error becomes 1, or CFUNCTION_EXCEPTION when building throws; the
  // exception then goes on to the caller, and a function that was there before stays. Missing
  // values throw std::invalid_argument. An FM_LINEAR function takes the memory of one that it
  // replaces.
  CFunction(E_FunctionMode mode, const std::vector<double>& x, const std::vector<double>& y,
            int& error);
  CFunction(E_FunctionMode mode, const std::vector<double>& x, const std::vector<double>& y,
            const std::vector<int>& flags, int& error);
  void Init(E_FunctionMode mode, const std::vector<double>& x, const std::vector<double>& y,
            int& error);
  void Init(E_FunctionMode mode, const std::vector<double>& x, const std::vector<double>& y,
            const std::vector<int>& flags, int& error);

  // The error of the last building.
  int Get_Error() const { return m_error; }

  // The value and the first derivative at x. FM_FIXED_HAAR alone knows another kind, 2, which adds
  // up the blocks under the wavelets.
  double operator()(double x, int kind = 1) const;
  double Derivative(double x, int kind = 1) const;

  // The same at every x; y takes the length of x.
  void operator()(const std::vector<double>& x, std::vector<double>& y) const;
  // Into memory that is there, one y for each x; std::invalid_argument otherwise.
  void operator()(std::span<const double> x, std::span<double> y) const;
  void Derivative(const std::vector<double>& x, std::vector<double>& y) const;

  // An x in [lo, hi] with f(x) = y, searched from start or from the middle. The status is 1 when
  // it was found; the deviation is f(x) - y. When f(lo) and f(hi) lie on the same side of y, start
  // comes back with status 0.
  double Inverse(double y, double start, double lo, double hi, int& status,
                 double& deviation) const;
  double Inverse(double y, double lo, double hi, int& status, double& deviation) const;

  // The same for every y. Each search begins at the solution before it: neighbouring y are fast.
  void Inverse(const std::vector<double>& y, std::vector<double>& x, double start, double lo,
               double hi, std::vector<int>& status, std::vector<double>& deviation) const;
  void Inverse(const std::vector<double>& y, std::vector<double>& x, double lo, double hi,
               std::vector<int>& status, std::vector<double>& deviation) const;

  // The nodes, or the first and the last x of a polynomial.
  void GetXValues(std::vector<double>& x) const;

 private:
  int m_error;
  internal::ClonePtr<CFunctionImp> m_strategy;
};

}  // namespace ZELM::QTX
