#pragma once

#include <vector>

namespace ZELM::QTX {

// Order statistics, and the straight line that outliers hardly move. NaN counts as the largest
// value.
//
// Status codes: 1, CENTRALSERVICES_MEDIANLEVEL for a level outside 0 to 1, CENTRALSERVICES_ALLOC
// when memory runs out, CDISTRIBUTIONS_ARRAY for vectors that don't fit each other or n, and for
// missing outputs.
class CMedFit {
 public:
  // The k-th smallest of arr[0..n-1], counted from 1; 0 when n is 0. Reorders arr.
  double select(unsigned int k, unsigned int n, double* arr) const;

  // The value at a level between 0 (smallest) and 1 (largest) among the first n values, and the
  // mean absolute deviation from it. Both are 0 when there are no values.
  int medfit(const std::vector<double>& v, int n, double* quantile, double* meanAbsDev,
             double level) const;
  int medfit(const std::vector<double>& v, int n, double* quantile, double level) const;

  // The line y = a + b * x with the smallest sum of absolute deviations from the first n points,
  // and their mean absolute deviation. The slope is found within a hundredth of the standard error
  // that it has in a least-squares fit. When no slope is defined, all x being equal for instance,
  // the line is the median of y and the status CDISTRIBUTIONS_COEFFICIENTS_ILLDEFINED.
  int medfit(const std::vector<double>& x, const std::vector<double>& y, int n, double* a,
             double* b, double* absDev) const;
};

}  // namespace ZELM::QTX
