#pragma once

#include <algorithm>
#include <vector>

#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX::internal {

// The laws of fragment ions are power series that were determined for one parent mass, and serve
// for another when both their axes are stretched.

// Masses and voltages below this are missing.
inline constexpr double kSmallestQuantity = 1e-12;

// The coefficients of valueScale * p(x / argumentScale), from those of p.
inline std::vector<double> Stretched(std::vector<double> coefficients, double valueScale,
                                     double argumentScale) {
  double factor = valueScale;
  for (double& coefficient : coefficients) {
    coefficient *= factor;
    factor /= argumentScale;
  }
  return coefficients;
}

// A power series in x, or in the root of x, which goes on along its tangents outside a range.
inline CFunction PowerSeries(const std::vector<double>& coefficients, double low, double high) {
  int status = 0;
  return CFunction(CFunction::FM_REALPOLYNOM_DERIVEXT, {low, high}, coefficients, status);
}
inline CFunction RootSeries(const std::vector<double>& coefficients, double low, double high) {
  int status = 0;
  return CFunction(CFunction::FM_REALPOLYNOM_DERIVEXT, {low, high}, coefficients, {0, 1, 1, 2},
                   status);
}

// Where the inverse of a rising function is looked for.
struct SearchInterval {
  double low = 0.0;
  double high = 0.0;

  // Doubles the upper end or halves the lower one until the function reaches the value, as long as
  // it keeps rising. An upper end of 1 or less first takes a step, from 0 if it is negative.
  void WidenFor(const CFunction& function, double value, double firstStep, double limit) {
    while (value > function(high) && high < limit) {
      const double wider = high > 1.0 ? 2.0 * high : std::max(high, 0.0) + firstStep;
      if (!(function(wider) > function(high))) break;
      high = wider;
    }
    while (value < function(low) && low > 0.0) {
      const double wider = low > 1.0 ? 0.5 * low : 0.0;
      if (!(function(wider) < function(low))) break;
      low = wider;
    }
  }

  // The argument at which the function has the value, or `otherwise`.
  double Inverse(const CFunction& function, double value, double otherwise) const {
    int status = 0;
    double deviation = 0.0;
    const double x = function.Inverse(value, low, high, status, deviation);
    return status == 1 ? x : otherwise;
  }
  // The same for many: take(i, x) is called for every value that is found.
  template <class Take>
  void Inverses(const CFunction& function, const std::vector<double>& values, Take take) const {
    std::vector<double> x, deviations;
    std::vector<int> statuses;
    function.Inverse(values, x, low, high, statuses, deviations);
    for (std::size_t i = 0; i < values.size(); ++i) {
      if (statuses[i] == 1) take(i, x[i]);
    }
  }
};

}  // namespace ZELM::QTX::internal
