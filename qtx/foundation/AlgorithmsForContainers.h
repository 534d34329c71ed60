#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Searches in the arrays of a spectrum or peak list: positions x in ascending order and, where
// heights matter, their values y.
template <class X, class Y>
class CAlgorithmsForContainers;

template <>
class CAlgorithmsForContainers<double, double> {
 public:
  // The first and last index of the n ascending values inside the interval, -1 for none. A value
  // counts as first when it lies strictly inside, as last also when it equals `high`. The search
  // walks from the index `start`, so it is short when that is near the interval.
  void BorderElementsForRange(const double* data, unsigned int n, double low, double high,
                              int start, int& first, int& last) const;

  // Copies the values outside [low, high], in their order. indexMap tells for each value the place
  // in `out` of the last value copied up to there. When all values lie inside, count is 0 and
  // nothing else is written.
  void DataMasking(const double* data, unsigned int n, double* out, unsigned int& count,
                   unsigned int* indexMap, double low, double high) const;

  // The same for vectors; both outputs are empty when all values lie inside.
  CQTXError::ERRORCODES DataMasking(const std::vector<double>& data, std::vector<double>& out,
                                    std::vector<unsigned int>& indexMap, double low,
                                    double high) const;

  // Climbs from the point `start` to a point that is the highest from widthDown below it to widthUp
  // above it. One climber goes down the axis, one up, each to the highest point of its window at a
  // time, and the one nearer to the start moves next; the first to arrive wins. Points whose mask
  // is 0 don't exist; there may be no mask. False, with `index` unchanged, when there is no such
  // point.
  bool MaximumWithinRange(const double* x, const double* y, const signed char* mask, unsigned int n,
                          double widthDown, double widthUp, int start, int& index) const;

  // Finds the places where the m positions of the pattern, shifted as a whole, meet the n positions
  // x within the tolerance. Each result holds for every position of the pattern the index of its
  // point, or -1. At least minMatches positions beside the one that fixes the shift have a point of
  // minIntensity or more; without y all points are strong enough. Results contained in others are
  // left out.
  //
  // Tries all combinations of m points that the pattern could span: meant for patterns of a few
  // positions that span a few points.
  void MatchPattern(const double* x, const double* y, unsigned int n, const double* pattern,
                    unsigned int m, double minIntensity, double tolerance, unsigned int minMatches,
                    std::vector<std::vector<int>>& result) const;
};

}  // namespace ZELM::QTX
