#pragma once

namespace ZELM::QTX {

// What the hypothesis tests deliver. Before a test, and after one that refused its data, the
// p-value is 1 and everything else 0. One-sided confidence intervals end at the largest double.

// What every test delivers.
class CTestResult {
 public:
  double Get_PValue() const { return m_pValue; }
  double Get_TestStatistic() const { return m_testStatistic; }
  void Set_Values(double pValue, double testStatistic) {
    m_pValue = pValue;
    m_testStatistic = testStatistic;
  }
  void Reset() { *this = {}; }

 private:
  double m_pValue = 1.0;
  double m_testStatistic = 0.0;
};

namespace internal {

// Base of the results with a confidence interval.
class ConfidenceTestResult : public CTestResult {
 public:
  double Get_ConfInt1() const { return m_lower; }
  double Get_ConfInt2() const { return m_upper; }
  void Set_ConfInt(double lower, double upper) {
    m_lower = lower;
    m_upper = upper;
  }

 private:
  double m_lower = 0.0;
  double m_upper = 0.0;
};

}  // namespace internal

// The interval is that of the difference of the means, or of the mean of a single sample.
class CTTestResult : public internal::ConfidenceTestResult {
 public:
  double Get_Average1() const { return m_average1; }
  double Get_Average2() const { return m_average2; }
  double Get_StdDev1() const { return m_stdDev1; }
  double Get_StdDev2() const { return m_stdDev2; }
  void Set_Average1(double average) { m_average1 = average; }
  void Set_Average2(double average) { m_average2 = average; }
  void Set_StdDev1(double stdDev) { m_stdDev1 = stdDev; }
  void Set_StdDev2(double stdDev) { m_stdDev2 = stdDev; }
  void Set_Average(double average1, double average2) {
    m_average1 = average1;
    m_average2 = average2;
  }
  void Set_StdDev(double stdDev1, double stdDev2) {
    m_stdDev1 = stdDev1;
    m_stdDev2 = stdDev2;
  }
  void Reset() { *this = {}; }

 private:
  double m_average1 = 0.0;
  double m_average2 = 0.0;
  double m_stdDev1 = 0.0;
  double m_stdDev2 = 0.0;
};

// The estimate and its interval are those of the shift between the samples.
class CWilcoxonTestResult : public internal::ConfidenceTestResult {
 public:
  double Get_Estimate() const { return m_estimate; }
  void Set_Estimate(double estimate) { m_estimate = estimate; }
  void Reset() { *this = {}; }

 private:
  double m_estimate = 0.0;
};

class CKendallsTauCorrTestResult : public CTestResult {
 public:
  double Get_KendallsTau() const { return m_tau; }
  void Set_KendallsTau(double tau) { m_tau = tau; }
  void Reset() { *this = {}; }

 private:
  double m_tau = 0.0;
};

// The interval is that of the correlation.
class CPearsonCorrTestResult : public internal::ConfidenceTestResult {
 public:
  double Get_Correlation() const { return m_correlation; }
  double Get_DegreesOfFreedom() const { return m_degreesOfFreedom; }
  void Set_Correlation(double correlation) { m_correlation = correlation; }
  void Set_DegreesOfFreedom(double degreesOfFreedom) { m_degreesOfFreedom = degreesOfFreedom; }
  void Reset() { *this = {}; }

 private:
  double m_correlation = 0.0;
  double m_degreesOfFreedom = 0.0;
};

}  // namespace ZELM::QTX
