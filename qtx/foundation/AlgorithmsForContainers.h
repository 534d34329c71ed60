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
  // Which of the n ascending values lie in a range: the indices of the first one with
  // low < value < high and of the last one with low < value <= high, each -1 when there is none.
  // The search walks from the index `start`, so it is short when that is near the range.
  void BorderElementsForRange(const double* data, unsigned int n, double low, double high,
                              int start, int& first, int& last) const;

  // Copies the values outside [low, high] to `out`, in their order; count is their number.
  // indexMap[i] is the index in `out` of data[i] or, where data[i] was left out, of the last value
  // copied before it, 0 if there is none. When all values lie inside, count is 0 and nothing else
  // is written.
  void DataMasking(const double* data, unsigned int n, double* out, unsigned int& count,
                   unsigned int* indexMap, double low, double high) const;

  // The same for vectors; both outputs are empty when all values lie inside.
  CQTXError::ERRORCODES DataMasking(const std::vector<double>& data, std::vector<double>& out,
                                    std::vector<unsigned int>& indexMap, double low,
                                    double high) const;

  // Finds a local maximum near the point `start`: a point that is the highest from widthDown below
  // it to widthUp above it. One search climbs down the axis and one up, each to the highest point
  // within its width at a time. The one that is nearer to the start moves next, and the first to
  // reach a maximum wins. Points whose mask is 0 are ignored; the mask may be null. False, with
  // `index` unchanged, when there is no such point.
  bool MaximumWithinRange(const double* x, const double* y, const signed char* mask, unsigned int n,
                          double widthDown, double widthUp, int start, int& index) const;

  // Finds the places where the m positions of the pattern, shifted as a whole, meet the n positions
  // x within the tolerance. Each result holds for every position of the pattern the index of its
  // point, or -1. At least minMatches positions beside the one that fixes the shift have a point of
  // minIntensity or more; without y all points are strong enough. Results contained in others are
  // left out.
  //
  // Tries all combinations of m points that the pattern could span, for patterns of a few positions
  // over a few points. Where there are fewer than m, a partial match needs one position more.
  void MatchPattern(const double* x, const double* y, unsigned int n, const double* pattern,
                    unsigned int m, double minIntensity, double tolerance, unsigned int minMatches,
                    std::vector<std::vector<int>>& result) const;
};

}  // namespace ZELM::QTX
