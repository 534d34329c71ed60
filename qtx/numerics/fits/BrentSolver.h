#pragma once

#include "qtx/numerics/fits/DoubleFunctor.h"

namespace ZELM::QTX {

// Brent's methods for a minimum and for a zero of a function on the interval between a and b, given
// in either order. `tolerance` is absolute; where it is finer than the spacing of doubles at the
// solution, that spacing takes its place.
//
// `error` is QTX_OK in all cases. Problems inside the function show in its own error code. An end
// that is not finite gives NaN without a call of the function.
class CBrentSolver {
 public:
  // Golden-section steps, and parabolic ones where they are shorter.
  void Minimize(double a, double b, const CDoubleFunctor& f, double tolerance, double& xmin,
                int& error) const;

  // Bisection, secants and inverse quadratic interpolation. The function should have opposite signs
  // at the ends; without a change of sign the result is a point of the interval, but no zero.
  void FindRoot(double a, double b, const CDoubleFunctor& f, double tolerance, double& root,
                int& error) const;
};

}  // namespace ZELM::QTX
