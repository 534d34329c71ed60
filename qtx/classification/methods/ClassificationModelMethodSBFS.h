#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/clustering/internal/SharedClustering.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

// What the floating search leaves behind: the features that it chose, and a clustering of the
// training vectors in them. It has no outlier statistic, and neither copies nor stores one.
class CClassificationModelMethodSBFS : public CClassificationModelMethod {
 public:
  static constexpr const char* s_XML_BEST_COLUMNS = "BEST_COLUMNS";
  static constexpr const char* s_XML_INDEX = "COLUMN";
  static constexpr const char* s_XML_VALUE = "VALUE";

  CClassificationModelMethodSBFS() = default;
  // Reads the current element; the error is written only for a gap.
  CClassificationModelMethodSBFS(CMarkupSTL& document, ERRORCODES& error);
  CClassificationModelMethodSBFS(const CClassificationModelMethodSBFS& other)
      : CClassificationModelMethod() {
    *this = other;
  }
  CClassificationModelMethodSBFS& operator=(const CClassificationModelMethodSBFS& other);

  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_SBFS; }
  void GetAsXML(CMarkupSTL& document) const override;

  // All weights are 0. New columns need a new DoClustering().
  void Set_BestColumns(const std::vector<unsigned int>& columns);
  const std::vector<unsigned int>& Get_BestColumns() const override { return m_vBestColumns; }
  const std::vector<double>& Get_BestColumnsWeights() const override {
    return m_vBestColumnsWeights;
  }

  // Clusters the data in the best columns; centroids get their optimal size. Without columns, or
  // without vectors in the first two classes, no clustering is left and the code is
  // CCLASSIFICATION_INCORRECT_PARAMETER_SETTING; when no size tells two classes apart, it is
  // CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING. The number means nothing; the stream may be
  // null.
  ERRORCODES DoClustering(unsigned int, const CClustering::SharedData& data,
                          const CClusteringParameter& parameter, std::ostream* const stream);
  // Without a clustering: null, the largest double, and 0.
  const CClustering* Get_Clustering() const { return m_cClustering.get(); }
  double Get_Fitness() const { return m_cClustering.Fitness(); }
  double Get_AtanFitness() const { return m_cClustering.AtanFitness(); }

  // Both give CCLASSIFICATION_MODEL_NOT_INITIALIZED without a clustering. The first tells whether
  // the vector got a class. The second counts for each true class, and can be stopped only before
  // it starts.
  bool ClassifySingleVector(const std::vector<double>& vector, CClustering::Result& result,
                            ERRORCODES& error) const {
    return m_cClustering.Classify(vector, m_vBestColumns, result, error);
  }
  ERRORCODES Classify(const CClassificationDataContainer& data, CClustering::Counts& correct,
                      CClustering::Counts& wrong, CClustering::Counts& unclassified,
                      CClustering::ResultLists& results, IProgressEvent* progress,
                      IRequest* request) const;

 private:
  std::vector<unsigned int> m_vBestColumns;
  std::vector<double> m_vBestColumnsWeights;
  internal::SharedClustering m_cClustering;
};

}  // namespace ZELM::QTX
