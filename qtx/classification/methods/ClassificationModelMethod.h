#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// Base of the trained models: what a method has learned about the feature vectors of each class.
// A model that was trained in the outlier mode also knows where the training vectors lie.
class CClassificationModelMethod {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // The method that trained the model; CClassificationMethodParameter explains them.
  enum E_KORVANT_METHOD_MODEL : int {
    MODEL_GA = 0,
    MODEL_SVM_LINEAR = 1,
    MODEL_SVM_KERNELIZED = 2,
    MODEL_SBFS = 3,
    MODEL_QUICKCLASSIFIER = 4,
  };

  // The elements of the five models in a stored document, and those of the part that they share.
  static constexpr const char* s_XML_GA = "METHOD_GENETIC_ALGORITHM";
  static constexpr const char* s_XML_SVMLinear = "METHOD_SVM_LINEAR";
  static constexpr const char* s_XML_SVMKernelized = "METHOD_SVM_KERNELIZED";
  static constexpr const char* s_XML_SBFS = "METHOD_SBFS";
  static constexpr const char* s_XML_QUICKCLASSIFIER = "METHOD_QUICKCLASSIFIER";
  static constexpr const char* s_XML_GENERIC_MODEL_METHOD = "GENERIC_MODEL";
  static constexpr const char* s_XML_CENTROID = "CENTROID_VECTOR";
  static constexpr const char* s_XML_STATISTICS = "STATISTICS_VECTOR";
  static constexpr const char* s_XML_Data = "DATA";

  CClassificationModelMethod() = default;
  CClassificationModelMethod(const CClassificationModelMethod&) = default;
  CClassificationModelMethod& operator=(const CClassificationModelMethod&) = default;
  virtual ~CClassificationModelMethod() = default;

  virtual E_KORVANT_METHOD_MODEL GetClassID() const = 0;

  // A model adds its element to the current one of the document. The base writes and reads the
  // outlier statistic inside that element. A document may lack the statistic; one with other than
  // three distances gives CCLASSIFICATION_XML_ELEMENT_MISSING.
  virtual void GetAsXML(CMarkupSTL& document) const;
  ERRORCODES SetFromXML(CMarkupSTL& document);

  // The features that the model decides by, and a weight for each.
  virtual const std::vector<unsigned int>& Get_BestColumns() const = 0;
  virtual const std::vector<double>& Get_BestColumnsWeights() const = 0;

  // Whether the Euclidean distance from the centroid reaches the threshold. A vector of another
  // length, or one with a NaN, is an outlier too.
  virtual bool DetermineOutlier(const std::vector<double>& vector,
                                const std::vector<double>& centroid, const double& threshold) const;

  // The mean of the training vectors, and the distances between pairs of them. The maximal distance
  // is the threshold for outliers.
  bool GetHasOutlierStatistic() const { return !m_centroid.empty(); }
  void SetOutlierStatistic(const std::vector<double>& centroid, const double& meanDistance,
                           const double& maximalDistance, const double& minimalDistance);
  void GetOutlierStatistic(std::vector<double>& centroid, double& meanDistance,
                           double& maximalDistance, double& minimalDistance) const;

  // DetermineOutlier() by the model's own statistic; false without one.
  bool IsOutlier(const std::vector<double>& vector) const {
    return GetHasOutlierStatistic() && DetermineOutlier(vector, m_centroid, m_maximalDistance);
  }

 protected:
  // Sorts the columns and takes their weights along. Columns without weights always ascend. Lists
  // of different lengths stay as they are and give RANKING_ARRAY.
  static ERRORCODES SortColsAndWeights(std::vector<unsigned int>& columns,
                                       std::vector<double>& weights, bool ascending);

 private:
  std::vector<double> m_centroid;
  double m_meanDistance = 0.0;
  double m_minimalDistance = 0.0;
  double m_maximalDistance = 0.0;
};

}  // namespace ZELM::QTX
