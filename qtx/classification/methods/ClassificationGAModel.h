#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/classification/clustering/internal/SharedClustering.h"

namespace ZELM::QTX {

namespace internal {
class ColumnRater;
}

// One individual of the genetic algorithm: a list of features, called indices, and the clustering
// of the training vectors in them, whose fitness rates it. Copies are cheap and independent.
//
// New features are drawn by `weightSums`, the running sums of a weight for each feature of the
// data, or evenly when that list is empty.
class CClassificationGAModel {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Indices = std::vector<unsigned int>;
  using SharedData = CClustering::SharedData;

  static constexpr unsigned int kVisitingDuration = 5;  // in generations

  static constexpr const char* s_XML_Model = "MODEL";
  static constexpr const char* s_XML_Indices = "LIST_OF_INDICES";
  static constexpr const char* s_XML_IndicesWeights = "LIST_OF_INDICES_WEIGHTS";
  static constexpr const char* s_XML_Index = "INDEX";

  CClassificationGAModel() = default;
  explicit CClassificationGAModel(const Indices& indices) : m_indices(indices) {}
  CClassificationGAModel(const Indices& indices, const CClustering& clustering)
      : m_indices(indices), m_clustering(clustering) {}
  // Clusters the data. The generator serves permutations and may be null.
  CClassificationGAModel(const Indices& indices, const SharedData& data,
                         const CClusteringParameter& parameter, CRandom* random);
  // A random individual of a random size. It starts with the fixed indices, which never change.
  CClassificationGAModel(unsigned int minSize, unsigned int maxSize, const Indices& fixed,
                         const SharedData& data, const CClusteringParameter& parameter,
                         const std::vector<double>& weightSums, CRandom& random);
  // Reads the current element; the error is written only for a gap.
  CClassificationGAModel(CMarkupSTL& document, ERRORCODES& error);
  // Adds its element to the current one.
  void GetAsXML(CMarkupSTL& document) const;

  const Indices& Get_ModelIndices() const { return m_indices; }
  unsigned int Get_NumberOfIndices() const { return m_indices.size(); }
  void Get_SortedModelIndices(Indices& sorted) const;
  // In whatever order.
  bool Has_SameIndices(const CClassificationGAModel& other) const;
  // The weights are kept in any case; unless there is one for each index, the code is
  // CCLASSIFICATION_PARAMETER_WRONG_OBJECT.
  ERRORCODES SetWeightsForPeakIndices(const std::vector<double>& weights);
  const std::vector<double>& Get_ModelIndicesWeights() const { return m_weights; }

  // Without a clustering: null, the largest double, and 0.
  const CClustering* Get_Clustering() const { return m_clustering.get(); }
  double Get_Fitness() const { return m_clustering.Fitness(); }
  double Get_AtanFitness() const { return m_clustering.AtanFitness(); }
  // Clusters anew; a parameter of an unknown kind changes nothing.
  void Set_ClusteringParameter(const SharedData& data, CRandom* random,
                               const CClusteringParameter& parameter);

  // These change nothing in a model without a clustering. A mutation replaces one index by a new
  // one. In a crossover both models keep their sizes and the indices that they share, and the
  // others are dealt out anew.
  void Reclustering(const CClusteringParameter& parameter, const SharedData& data, CRandom* random);
  void Mutate(const SharedData& data, const CClusteringParameter& parameter,
              const std::vector<double>& weightSums, CRandom& random);
  void CrossOver(const SharedData& data, CClassificationGAModel& other,
                 const CClusteringParameter& parameter, CRandom& random);

  // Both give CCLASSIFICATION_MODEL_NOT_INITIALIZED without a clustering. The first tells whether
  // the vector got a class; the second counts as the clustering's Classify() for all rows does.
  bool Classify(const std::vector<double>& features, CClustering::Result& result,
                ERRORCODES& error) const {
    return m_clustering.Classify(features, m_indices, result, error);
  }
  ERRORCODES Classify(const CClassificationDataContainer& data, CClustering::Counts& correct,
                      CClustering::Counts& wrong, CClustering::Counts& unclassified,
                      CClustering::ResultLists& results) const;

  void CoutCluster(const std::vector<std::string>& names) const;
  void CoutCluster(const CClustering::Description& names) const;
  void PrintCluster(std::ostream& stream, const CClustering::Description& names) const;

  // Its life among the populations.
  unsigned int Get_ModelID() const { return m_id; }
  void Set_ModelID(unsigned int id) { m_id = id; }
  unsigned int Get_HomePopulationID() const { return m_home; }
  void Set_HomePopulationID(unsigned int id) { m_home = id; }
  bool CanMigrate() const { return m_canMigrate; }
  void Set_MigrationAbility(bool canMigrate) { m_canMigrate = canMigrate; }
  unsigned int Get_RemainingVisitingDuration() const { return m_remainingVisit; }
  void Set_RemainingVisitingDuration(unsigned int generations) { m_remainingVisit = generations; }
  void DecreaseRemainingVisitingDuration() { m_remainingVisit -= m_remainingVisit > 0; }
  bool ModelHaveToReturn() const { return m_remainingVisit == 0; }

 private:
  // A population rates all its models through one rater.
  friend class CClassificationGAPopulation;
  using Rater = internal::ColumnRater;

  void FillPeakIndices(unsigned int minSize, unsigned int maxSize, const Indices& fixed,
                       Rater& rater, const std::vector<double>& weightSums, CRandom& random);
  void Mutate(Rater& rater, const std::vector<double>& weightSums, CRandom& random);
  void CrossOver(Rater& rater, CClassificationGAModel& other, CRandom& random);
  void Merge(Indices& a, Indices& b, CRandom& random) const;
  bool IsAllFixed() const { return m_indices.size() <= m_fixedCount; }

  std::vector<double> m_weights;
  Indices m_indices;
  unsigned int m_fixedCount = 0;
  internal::SharedClustering m_clustering;
  unsigned int m_id = 0;
  unsigned int m_home = 0;
  unsigned int m_remainingVisit = kVisitingDuration;
  bool m_canMigrate = true;
};

// The better model is the smaller one: by fitness, with NaN as the worst, and then by the number of
// indices. The other comparisons look at the fitness alone.
bool operator<(const CClassificationGAModel& a, const CClassificationGAModel& b);
inline bool operator>(const CClassificationGAModel& a, const CClassificationGAModel& b) {
  return b < a;
}
inline bool operator==(const CClassificationGAModel& a, const CClassificationGAModel& b) {
  return a.Get_Fitness() == b.Get_Fitness();
}
inline bool operator<=(const CClassificationGAModel& a, const CClassificationGAModel& b) {
  return a.Get_Fitness() <= b.Get_Fitness();
}
inline bool operator>=(const CClassificationGAModel& a, const CClassificationGAModel& b) {
  return b <= a;
}

// The fitness and the sorted indices; nothing for a model without a clustering.
void PrintModel(std::ostream& stream, const CClassificationGAModel& model);

}  // namespace ZELM::QTX
