#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace ZELM::QTX {

// What a classifier decided about one spectrum. It may decline to decide, as with an outlier or a
// tie; the class then means nothing. GetClassID() tells whether the object is of one of the two
// classes below, which know more about the decision.
class CClassificationResult {
 public:
  // Which class an object is of; RESULT_PLAIN is this one.
  enum E_KORVANT_RESULT : int { RESULT_CENTROID = 0, RESULT_KNN = 1, RESULT_PLAIN = 2 };
  static constexpr double kNoWeight = -1.0;

  CClassificationResult() = default;
  CClassificationResult(unsigned int classIndex, bool isClassified)
      : m_class(classIndex), m_isClassified(isClassified) {}
  CClassificationResult(unsigned int classIndex, bool isClassified, unsigned int protoTypeVector,
                        unsigned int protoTypeClass)
      : m_class(classIndex),
        m_isClassified(isClassified),
        m_protoTypeVector(protoTypeVector),
        m_protoTypeClass(protoTypeClass) {}
  CClassificationResult(const CClassificationResult&) = default;
  CClassificationResult& operator=(const CClassificationResult&) = default;

  virtual E_KORVANT_RESULT GetClassID() const { return RESULT_PLAIN; }
  virtual ~CClassificationResult() = default;

  // Setting a class makes the spectrum classified.
  unsigned int Get_Class() const { return m_class; }
  void Set_Class(unsigned int classIndex) {
    m_class = classIndex;
    m_isClassified = true;
  }
  bool Get_IsClassified() const { return m_isClassified; }
  void Set_IsClassified(bool isClassified) { m_isClassified = isClassified; }

  // The training vector or prototype that decided, and its class.
  unsigned int Get_ProtoTypeVector() const { return m_protoTypeVector; }
  void Set_ProtoTypeVector(unsigned int index) { m_protoTypeVector = index; }
  unsigned int Get_ProtoTypeClass() const { return m_protoTypeClass; }
  void Set_ProtoTypeClass(unsigned int classIndex) { m_protoTypeClass = classIndex; }

  // The confidence in the decision, and in each class, from methods that have such a measure.
  double Get_ClassificationWeight() const { return m_weight; }
  void Set_ClassificationWeight(const double& weight) { m_weight = weight; }
  std::vector<double> Get_ClassificationWeightsPerClass() const { return m_weightsPerClass; }
  void Set_ClassificationWeightsPerClass(const std::vector<double>& weights) {
    m_weightsPerClass = weights;
  }

 private:
  unsigned int m_class = 0;
  bool m_isClassified = false;
  unsigned int m_protoTypeVector = 0;
  unsigned int m_protoTypeClass = 0;
  double m_weight = kNoWeight;
  std::vector<double> m_weightsPerClass;
};

// A decision by the centroids of clusters.
class CClassificationResultCentroid : public CClassificationResult {
 public:
  CClassificationResultCentroid() = default;
  CClassificationResultCentroid(unsigned int classIndex, bool isClassified)
      : CClassificationResult(classIndex, isClassified) {}

  E_KORVANT_RESULT GetClassID() const override { return RESULT_CENTROID; }

  // One distance for each cluster.
  const std::vector<double>& Get_DistancesToCentroids() const { return m_distances; }
  void Set_DistancesToCentroids(const std::vector<double>& distances) { m_distances = distances; }

  // The first of the nearest clusters; -1 without distances.
  int Get_NearestCluster() const {
    if (m_distances.empty()) return -1;
    return static_cast<int>(std::ranges::min_element(m_distances) - m_distances.begin());
  }

 private:
  std::vector<double> m_distances;
};

// A decision by the nearest training vectors.
class CClassificationResultKNN : public CClassificationResult {
 public:
  // For every class the index and the distance of each neighbour.
  using Neighbors = std::vector<std::vector<std::pair<unsigned int, double>>>;

  CClassificationResultKNN() = default;
  CClassificationResultKNN(unsigned int classIndex, bool isClassified)
      : CClassificationResult(classIndex, isClassified) {}

  E_KORVANT_RESULT GetClassID() const override { return RESULT_KNN; }

  const Neighbors& Get_NearestNeighbors() const { return m_neighbors; }
  void Set_NearestNeighbors(const Neighbors& neighbors) { m_neighbors = neighbors; }

 private:
  Neighbors m_neighbors;
};

}  // namespace ZELM::QTX
