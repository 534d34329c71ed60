#pragma once

#include <iosfwd>
#include <memory>

#include "qtx/classification/clustering/Clustering.h"

namespace ZELM::QTX::internal {

// The clustering that a model decides with, or none. It never changes once it is built, so that
// copies of the model share it.
class SharedClustering {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Columns = CClustering::Columns;

  SharedClustering() = default;
  explicit SharedClustering(const CClustering& original) : m_clustering(original.Copy()) {}

  // The clustering of the parameter's kind; none for an unknown kind. The generator may be null.
  static SharedClustering Train(const CClustering::SharedData& data, const Columns& columns,
                                const CClusteringParameter& parameter, CRandom* random = nullptr);
  // The same, but clusters get the size that CalculateOptimalClusterSize() finds. Without a
  // clustering the error tells why: CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING when no size
  // tells the classes apart, or CCLASSIFICATION_UNSUPPORTED_CLUSTERING_PARAMETER.
  static SharedClustering TrainWithOptimalSize(const CClustering::SharedData& data,
                                               const Columns& columns,
                                               const CClusteringParameter& parameter,
                                               std::ostream* stream, ERRORCODES& error,
                                               CRandom* random = nullptr);

  // From a further child of the current element; none, and no error, without such a child.
  static SharedClustering Read(CMarkupSTL& document, ERRORCODES& error);
  // Into the current child.
  void Write(CMarkupSTL& document) const {
    if (m_clustering) m_clustering->GetAsXML(document);
  }

  const CClustering* get() const { return m_clustering.get(); }
  const CClustering* operator->() const { return m_clustering.get(); }
  explicit operator bool() const { return m_clustering != nullptr; }
  bool IsSoleOwner() const { return m_clustering.use_count() == 1; }

  double Fitness() const { return *this ? get()->Get_Fitness() : CClustering::kWorstFitness; }
  double AtanFitness() const { return *this ? get()->Get_AtanFitness() : 0.0; }

  // Whether the vector got a class. Without a clustering the error is
  // CCLASSIFICATION_MODEL_NOT_INITIALIZED and the result stays as it is.
  bool Classify(const std::vector<double>& vector, const Columns& columns,
                CClustering::Result& result, ERRORCODES& error) const;

 private:
  template <class Clustering, class... Arguments>
  static SharedClustering Make(Arguments&&... arguments);

  std::shared_ptr<const CClustering> m_clustering;
};

}  // namespace ZELM::QTX::internal
