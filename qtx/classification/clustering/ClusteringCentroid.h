#pragma once

#include <vector>

#include "qtx/classification/clustering/Cluster.h"
#include "qtx/classification/clustering/Clustering.h"

namespace ZELM::QTX {

namespace internal {
class SelectedFeatures;
}

// Covers the training vectors with spheres of one radius. One vector after the other joins the
// nearest cluster, which moves to the mean of its members, or founds a new one when it lies outside
// of all; in the end all are assigned again to the finished clusters. A new vector gets the class
// of the nearest cluster, unless it lies outside that too.
//
// With permutations and a generator the vectors are clustered in several random orders: the
// clusters are then those of the best order, and the fitness is the mean of all.
//
// Without a CClusteringParameterCentroid, as after reading a document, it only classifies.
class CClusteringCentroid : public CClustering {
 public:
  static constexpr const char* s_XML_MaxDist = "MAX_DIST";
  static constexpr const char* s_XML_Cluster = "LIST_OF_CLUSTERS";

  CClusteringCentroid() = default;
  CClusteringCentroid(double fitness, const std::vector<CCluster>& clusters, double maxSquareDist)
      : CClustering(fitness), m_clusters(clusters), m_squaredRadius(maxSquareDist) {}
  // Train on all vectors, or on chosen rows; no rows at all stand for all. The generator may be
  // null.
  CClusteringCentroid(const SharedData& data, const CClusteringParameter& parameter,
                      const Columns& columns, CRandom* random)
      : CClusteringCentroid(data, IndexLists(), columns, parameter, random) {}
  CClusteringCentroid(const SharedData& data, const Columns& columns,
                      const CClusteringParameter& parameter, CRandom* random)
      : CClusteringCentroid(data, IndexLists(), columns, parameter, random) {}
  CClusteringCentroid(const SharedData& data, const IndexLists& rows, const Columns& columns,
                      const CClusteringParameter& parameter, CRandom* random);
  // Reads the current element; the error is written only for a gap.
  CClusteringCentroid(CMarkupSTL& document, ERRORCODES& error);

  E_KORVANT_CLUSTERING_PARAMETER GetClassID() const override { return CLUSTERING_CENTROID; }
  void Initialize(const SharedData& data, const Columns& columns, CRandom* random) override;
  void Reclustering(const SharedData& data, const Columns& columns) override;
  void Reclustering(const SharedData& data, const IndexLists& rows,
                    const Columns& columns) override;

  // The counts are added to; the lists are replaced. Results are CClassificationResultCentroid.
  ERRORCODES Classify(const CClassificationDataContainer& data, const IndexLists& rows,
                      const Columns& columns, IndexLists& wrongRows, IndexLists& unclassifiedRows,
                      Counts& correct, Counts& wrong, Counts& unclassified,
                      ResultLists& results) override;
  ERRORCODES Classify(const CClassificationDataContainer& data, const Columns& columns,
                      IndexLists& wrongRows, IndexLists& unclassifiedRows, Counts& correct,
                      Counts& wrong, Counts& unclassified, ResultLists& results) override;
  ERRORCODES ClassifySingleVector(const std::vector<double>& vector, const Columns& columns,
                                  Result& result) const override;

  const std::vector<CCluster>& Get_Clusters() const { return m_clusters; }
  unsigned int Get_NumberOfClusters() const { return m_clusters.size(); }
  unsigned int Get_DimensionOfClusters() const;
  // The square of the radius, and the radius for each feature.
  double Get_MaxSquareDist() const { return m_squaredRadius; }
  double Get_MaximalDistance() const;

  void GetAsXML(CMarkupSTL& document) const override;
  void PrintSolution(std::ostream& stream) const override;
  void PrintCluster(std::ostream& stream, const Description& names) const override;
  void CoutSolution() const override;
  void CoutCluster(const Description& names) const override;
  void CoutCluster(const std::vector<std::string>& names) const override;
  // The library's log keeps nothing.
  void LogSolution(int /*level*/) const {}
  void LogCluster(int /*level*/, const Description&) const {}

 private:
  using Order = std::vector<unsigned int>;

  void DoMultipleClustering(const SharedData& data, const IndexLists& rows, const Columns& columns,
                            CRandom* random);
  void DoClustering(const internal::SelectedFeatures& vectors, const Order& order);
  void Reassign(const internal::SelectedFeatures& vectors, const Order& order);
  void Discard();
  double CalcCombinedFitness() const;
  Result Decide(const std::vector<double>& features) const;

  std::vector<CCluster> m_clusters;
  double m_squaredRadius = 0.0;
  unsigned int m_numberOfClasses = 0;
};

}  // namespace ZELM::QTX
