#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

template <class T>
class CRunningMedian;
template <class T>
struct CRMNode;
template <class T>
struct CRMSortnode;

// Working memory of the running median: a value with its neighbours in ascending order, and a value
// with its index in the data.
template <>
struct CRMNode<double> {
  double value;
  unsigned int prev;
  unsigned int next;
};
template <>
struct CRMSortnode<double> {
  double value;
  unsigned int index;
};

// The running quantile of a sequence: the value at a level of 0 (minimum) to 1 (maximum) among the
// values of a window that slides over the data; 0.5 gives the running median. In a window of even
// length it is the mean of the two values around the level, except for the minimum and the maximum.
// NaN counts as larger than all numbers.
//
// The data are sorted stretch by stretch. After that a step takes the same short time, whatever the
// length of the window.
template <>
class CRunningMedian<double> {
 public:
  // Without fullLength, `out` has a value for each of the n - blockSize + 1 windows of n points.
  // With it, `out` has a value for each point, that of the window around the point; the points near
  // the ends take the value of the first or the last window.
  //
  // maskZeros leaves out the points between -0.5 and 0.5 and shortens the window by their share.
  // `out` then has a value for each point, the points left out take that of the point before them,
  // and it is empty when all points are left out.
  //
  // data and out may be the same vector.
  CQTXError::ERRORCODES RunningMedian(const std::vector<double>& data, unsigned int blockSize,
                                      double level, std::vector<double>& out, bool fullLength,
                                      bool maskZeros) const;

  // The same in memory of the caller, without masking. The three working arrays have blockSize
  // entries each. windowValues has room for the value of each window; it is needed with
  // fullLength only.
  CQTXError::ERRORCODES RunningMedian(const double* data, unsigned int n, unsigned int blockSize,
                                      double level, double* out, CRMNode<double>* nodes,
                                      CRMSortnode<double>* sortNodes, unsigned int* places,
                                      bool fullLength, double* windowValues) const;

  // Order of two CRMSortnode<double> for qsort: ascending, and of equal values the later one first.
  static int SortCriterium(const void* a, const void* b);
};

}  // namespace ZELM::QTX
