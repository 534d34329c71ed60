#pragma once

#include <vector>

#include "qtx/numerics/fits/DoubleFunctor.h"

namespace ZELM::QTX {

namespace internal {

// Whether a test can take the values: all are finite, also as CStatisticalFunctions counts.
bool IsTestable(const std::vector<double>& sample);

// The ranks of values, where equal ones share the mean of theirs.
struct MidRanks {
  explicit MidRanks(const std::vector<double>& values);

  bool AreAllTied() const {
    const double n = ranks.size();
    return ties == n * n * n - n;
  }

  std::vector<double> ranks;
  double ties = 0.0;  // the sum of t³ - t over the groups of t equal values
};

// The statistic of Wilcoxon, Mann and Whitney: in how many pairs x exceeds y, ties counting half.
struct RankSum {
  RankSum(const std::vector<double>& x, const std::vector<double>& y);

  // The statistic on the scale of the standard normal distribution, corrected for continuity if
  // wanted; 0 when all values are equal. The alternative is a CStatisticalTests::T_TEST_METHOD.
  double Standardised(int alternative, bool correct) const;

  double statistic;
  double mean;
  double sigma;  // 0 when all values are equal
  bool hasTies;
};

}  // namespace internal

// Shifts the values of a sample.
template <class T>
class SubtractValue {
 public:
  explicit SubtractValue(const T& subtrahend) : m_subtrahend(subtrahend) {}
  T operator()(const T& value) const { return value - m_subtrahend; }

 private:
  T m_subtrahend;
};

// How far the standardised rank sum lies above a quantile when the first sample is shifted down by
// the argument. Its zeros are the bounds of the confidence interval of the shift.
class CWDiff : public CDoubleFunctor {
 public:
  CWDiff(int alternative, double quantile, const std::vector<double>& x,
         const std::vector<double>& y, bool correct)
      : m_alternative(alternative), m_quantile(quantile), m_x(x), m_y(y), m_correct(correct) {}

  double operator()(double shift) const override;
  void operator()(const std::vector<double>& shifts, std::vector<double>& values) const override;

 private:
  int m_alternative;
  double m_quantile;
  std::vector<double> m_x;
  std::vector<double> m_y;
  bool m_correct;
};

}  // namespace ZELM::QTX
