/*
 * Picks between the centroid and the KNN clustering, by the kind of the parameter when training
 * and by the element found when reading, and holds the outcome through a shared pointer to const.
 * Both ways build the object through Make(). An empty SharedClustering means that no kind fitted
 * or no cluster size was found, so callers test for it before they use the pointer.
 */
#include "qtx/classification/clustering/internal/SharedClustering.h"

#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX::internal {

template <class Clustering, class... Arguments>
SharedClustering SharedClustering::Make(Arguments&&... arguments) {
  SharedClustering made;
  // The arguments go on as lvalues, so a constructor that takes the document or the error by
  // reference works on the caller's own object.
  made.m_clustering = std::make_shared<const Clustering>(arguments...);
  return made;
}

SharedClustering SharedClustering::Train(const CClustering::SharedData& data,
                                         const Columns& columns,
                                         const CClusteringParameter& parameter, CRandom* random) {
  // The generator plays no part for KNN; only the centroid clustering receives it.
  if (AsKnnParameter(&parameter)) return Make<CClusteringKNN>(data, columns, parameter);
  if (!AsCentroidParameter(&parameter)) return {};
  return Make<CClusteringCentroid>(data, columns, parameter, random);
}

SharedClustering SharedClustering::TrainWithOptimalSize(const CClustering::SharedData& data,
                                                        const Columns& columns,
                                                        const CClusteringParameter& parameter,
                                                        std::ostream* stream, ERRORCODES& error,
                                                        CRandom* random) {
  const CClusteringParameterCentroid* centroid = AsCentroidParameter(&parameter);
  if (centroid == nullptr) {
    // Without a centroid parameter there is no size to look for, so Train() gets the parameter as
    // it is, and an empty result means that its kind is unknown.
    const SharedClustering trained = Train(data, columns, parameter, random);
    error =
        trained ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_UNSUPPORTED_CLUSTERING_PARAMETER;
    return trained;
  }
  // The caller's parameter is const, so the size that is found goes into a copy, which keeps the
  // other settings.
  CClusteringParameterCentroid sized = *centroid;
  sized.Set_MaximalClusterSize(
      centroid->CalculateOptimalClusterSize(*data, columns, stream, centroid->kWholeScan));
  // A size of zero or less counts as none found, and then nothing is trained.
  const bool hasSize = sized.Get_MaximalClusterSize() > 0.0;
  error = hasSize ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_PARAMETER_CLUSTER_SIZE_MISSING;
  return hasSize ? Train(data, columns, sized, random) : SharedClustering();
}

SharedClustering SharedClustering::Read(CMarkupSTL& document, ERRORCODES& error) {
  const XmlReader xml(document, error);
  SharedClustering read;
  xml.OptionalElement(CClustering::s_XML_Clustering_Centroid,
                      [&] { read = Make<CClusteringCentroid>(document, error); });
  // The KNN element is looked for only when no centroid was read. Make() returns a clustering
  // whatever its constructor leaves in error, so a caller has to check both.
  if (read) return read;
  xml.OptionalElement(CClustering::s_XML_Clustering_KNN,
                      [&] { read = Make<CClusteringKNN>(document, error); });
  return read;
}

bool SharedClustering::Classify(const std::vector<double>& vector, const Columns& columns,
                                CClustering::Result& result, ERRORCODES& error) const {
  error = m_clustering ? m_clustering->ClassifySingleVector(vector, columns, result)
                       : CQTXError::CCLASSIFICATION_MODEL_NOT_INITIALIZED;
  // The result is looked into only after a call without error. False together with QTX_OK means
  // that the vector was processed but got no class.
  return error == CQTXError::QTX_OK && result->Get_IsClassified();
}

}  // namespace ZELM::QTX::internal
