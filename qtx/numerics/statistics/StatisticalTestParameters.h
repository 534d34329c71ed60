#pragma once

#include "qtx/numerics/statistics/StatisticalTests.h"

namespace ZELM::QTX {

// The choice of a hypothesis test and its settings, which CStatisticalTests explains. By default
// tests are two-sided, ask whether there is any difference, do not take samples for paired or their
// variances for equal, and give intervals of 95 % confidence.
class CStatisticalTestParameters {
 public:
  virtual ~CStatisticalTestParameters() = default;
  CStatisticalTests::TEST_TYPE GetTestType() const { return m_testType; }

 protected:
  void SetTestType(const CStatisticalTests::TEST_TYPE& testType) { m_testType = testType; }

 private:
  CStatisticalTests::TEST_TYPE m_testType = CStatisticalTests::NOT_SET;
};

namespace internal {

// Settings that several tests share.

class AlternativeSettings {
 public:
  void SetTestMethod(const CStatisticalTests::T_TEST_METHOD& method) { m_method = method; }
  CStatisticalTests::T_TEST_METHOD GetTestMethod() const { return m_method; }
  void SetConfidenceLevel(const double& level) { m_confidenceLevel = level; }
  double GetConfidenceLevel() const { return m_confidenceLevel; }

 private:
  CStatisticalTests::T_TEST_METHOD m_method = CStatisticalTests::TWO_SIDED;
  double m_confidenceLevel = 0.95;
};

class TwoSampleSettings {
 public:
  void SetDifferenceOfMeans(const double& difference) { m_difference = difference; }
  double GetDifferenceOfMeans() const { return m_difference; }
  void SetPaired(const bool& paired) { m_paired = paired; }
  bool GetPaired() const { return m_paired; }

 private:
  double m_difference = 0.0;
  bool m_paired = false;
};

class VarianceSettings {
 public:
  void SetEqualVariances(const bool& equalVariances) { m_equalVariances = equalVariances; }
  bool GetEqualVariances() const { return m_equalVariances; }

 private:
  bool m_equalVariances = false;
};

class ExactSettings {
 public:
  explicit ExactSettings(bool exact) : m_exact(exact) {}
  void SetExact(const bool& exact) { m_exact = exact; }
  bool GetExact() const { return m_exact; }

 private:
  bool m_exact;
};

}  // namespace internal

// The settings of each test.

class CStatisticalTestParametersTTest : public CStatisticalTestParameters,
                                        public internal::AlternativeSettings,
                                        public internal::TwoSampleSettings,
                                        public internal::VarianceSettings {
 public:
  CStatisticalTestParametersTTest() { SetTestType(CStatisticalTests::T_TEST); }

  // Whether the only sample is compared with a given mean, which is off by default; and that mean,
  // 0 by default.
  void SetOneSampleTest(const bool& oneSampleTest) { m_oneSampleTest = oneSampleTest; }
  bool GetOneSampleTest() const { return m_oneSampleTest; }
  void SetMean(const double& mean) { m_mean = mean; }
  double GetMean() const { return m_mean; }

 private:
  double m_mean = 0.0;
  bool m_oneSampleTest = false;
};

class CStatisticalTestParametersAnova : public CStatisticalTestParameters,
                                        public internal::VarianceSettings {
 public:
  CStatisticalTestParametersAnova() { SetTestType(CStatisticalTests::ANOVA); }
};

class CStatisticalTestParametersPearson : public CStatisticalTestParameters,
                                          public internal::AlternativeSettings {
 public:
  CStatisticalTestParametersPearson() { SetTestType(CStatisticalTests::PEARSON); }
};

class CStatisticalTestParametersWilcoxon : public CStatisticalTestParameters,
                                           public internal::AlternativeSettings,
                                           public internal::TwoSampleSettings,
                                           public internal::ExactSettings {
 public:
  CStatisticalTestParametersWilcoxon() : internal::ExactSettings(true) {
    SetTestType(CStatisticalTests::WILCOXON);
  }

  // The normal approximation with a correction for continuity, and the interval of the shift. Both
  // are on by default, as is the exact distribution.
  void SetCorrect(const bool& correct) { m_correct = correct; }
  bool GetCorrect() const { return m_correct; }
  void SetConfidenceIntervals(const bool& intervals) { m_confidenceIntervals = intervals; }
  bool GetConfidenceIntervals() const { return m_confidenceIntervals; }

 private:
  bool m_correct = true;
  bool m_confidenceIntervals = true;
};

class CStatisticalTestParametersKruskal : public CStatisticalTestParameters {
 public:
  CStatisticalTestParametersKruskal() { SetTestType(CStatisticalTests::KRUSKAL_WALLIS); }
};

// The exact distribution is off by default.
class CStatisticalTestParametersKendall : public CStatisticalTestParameters,
                                          public internal::AlternativeSettings,
                                          public internal::ExactSettings {
 public:
  CStatisticalTestParametersKendall() : internal::ExactSettings(false) {
    SetTestType(CStatisticalTests::KENDALL);
  }
};

}  // namespace ZELM::QTX
