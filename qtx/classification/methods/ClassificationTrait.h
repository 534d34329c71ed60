#pragma once

#include <limits>
#include <utility>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// What the QuickClassifier has learned about one feature: where each class lies in it, and several
// measures of how well it tells the classes apart.
class CClassificationTrait {
 public:
  static constexpr unsigned int kNoIndex = std::numeric_limits<unsigned int>::max();

  static constexpr const char* s_XML_Traitdata = "TRAITDATA";
  static constexpr const char* s_XML_Index = "INDEX";
  static constexpr const char* s_XML_PValueTTA = "PVALUE_TTA";
  static constexpr const char* s_XML_PValueWKW = "PVALUE_WKW";
  static constexpr const char* s_XML_Categorize = "CATEGORIZE";
  static constexpr const char* s_XML_DeltaAvgArith = "DELTA_AVG_ARITH";
  static constexpr const char* s_XML_DeltaAvgGeom = "DELTA_AVG_GEOM";
  static constexpr const char* s_XML_AvgData = "AVG_DATA";
  static constexpr const char* s_XML_StdData = "STD_DATA";
  static constexpr const char* s_XML_Data = "DATA";

  CClassificationTrait() = default;
  CClassificationTrait(const int& index, const double& deltaAverageArithmetic,
                       const double& deltaAverageGeometric, std::vector<double> average,
                       std::vector<double> stdDev, double categorize, double pValueTTA,
                       double pValueWKW)
      : m_index(index),
        m_deltaArithmetic(deltaAverageArithmetic),
        m_deltaGeometric(deltaAverageGeometric),
        m_average(std::move(average)),
        m_stdDev(std::move(stdDev)),
        m_categorize(categorize),
        m_pValueTTA(pValueTTA),
        m_pValueWKW(pValueWKW) {}

  // The position of the feature in the vectors.
  void SetIndex(unsigned int index) { m_index = index; }
  unsigned int GetIndex() const { return m_index; }

  // One value for each class.
  void SetAverage(const std::vector<double>& average) { m_average = average; }
  std::vector<double> GetAverage() const { return m_average; }
  void SetStdDev(const std::vector<double>& stdDev) { m_stdDev = stdDev; }
  std::vector<double> GetStdDev() const { return m_stdDev; }

  // The largest class average minus the smallest.
  void SetDeltaAverageArithmetic(double delta) { m_deltaArithmetic = delta; }
  double GetDeltaAverageArithmetic() const { return m_deltaArithmetic; }
  // A spread that counts from 1 on. The training leaves it at 0.
  void SetDeltaAverageGeometric(double delta) { m_deltaGeometric = delta; }
  double GetDeltaAverageGeometric() const { return m_deltaGeometric; }
  // How many training vectors lie nearest to the average of their own class: 1 for all of them, 0
  // for as many as chance would give.
  void SetCategorize(double categorize) { m_categorize = categorize; }
  double GetCategorize() const { return m_categorize; }

  // The p-values of Welch's t-test or analysis of variance (TTA), and of the rank test of Wilcoxon
  // or of Kruskal and Wallis (WKW), corrected for the number of features after Benjamini and
  // Hochberg.
  void SetPValueTTA(double p) { m_pValueTTA = p; }
  double GetPValueTTA() const { return m_pValueTTA; }
  void SetPValueWKW(double p) { m_pValueWKW = p; }
  double GetPValueWKW() const { return m_pValueWKW; }

  // Adds a child to the current element, with 20 decimals or more.
  void GetAsXML(CMarkupSTL& document) const;
  // Reads the current element up to the first gap or empty list, which gives
  // CCLASSIFICATION_XML_ELEMENT_MISSING.
  CQTXError::ERRORCODES SetFromXML(CMarkupSTL& document);

 private:
  friend class CClassificationModelMethodQuickClassifier;  // reads the averages in place

  unsigned int m_index = kNoIndex;
  double m_deltaArithmetic = 0.0;
  double m_deltaGeometric = 0.0;
  std::vector<double> m_average;
  std::vector<double> m_stdDev;
  double m_categorize = 0.0;
  double m_pValueTTA = 0.0;
  double m_pValueWKW = 0.0;
};

}  // namespace ZELM::QTX
