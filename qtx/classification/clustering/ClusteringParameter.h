#pragma once

#include <iosfwd>
#include <limits>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CClassificationDataContainer;
class CCrossvalidationParameter;

// Most methods choose a few features and leave the decision to a clustering of the training vectors
// in these features. This is the base of the settings of the two clusterings.
class CClusteringParameter {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Matrix = std::vector<std::vector<double>>;

  // By the nearest centre of a cluster, or by a vote of the k nearest training vectors.
  enum E_KORVANT_CLUSTER_PARAMETER : int { PARAMETER_CENTROID = 0, PARAMETER_KNN = 1 };

  CClusteringParameter() = default;
  CClusteringParameter(const CClusteringParameter&) = default;
  CClusteringParameter& operator=(const CClusteringParameter&) = default;
  virtual ~CClusteringParameter() = default;

  virtual E_KORVANT_CLUSTER_PARAMETER GetClassID() const = 0;
  // The stream may be null.
  virtual void PrintParameters(std::ostream* const stream) const;
  // Compares the kinds and their own settings, but neither weighting nor penalties.
  virtual bool operator==(const CClusteringParameter& other) const;
  // A new object of the same kind, owned by the caller; null for a kind that is none of the two.
  CClusteringParameter* Copy() const;

  // How the fitness of the nearest neighbours counts a wrong decision. With weighting, which is off
  // by default, it is divided by the size of the true class. It is multiplied by the penalty [true
  // class][decided class], if there are penalties.
  void Set_Weighting(bool weighting) { m_weighting = weighting; }
  bool Get_Weighting() const { return m_weighting; }
  // Penalties above 1 scale the whole matrix down. A matrix that is empty or not square, or has a
  // negative element, leaves none and gives CCLASSIFICATION_INCORRECT_PARAMETER_SETTING.
  ERRORCODES Set_PenaltyMatrix(const Matrix& penalties);
  const Matrix& Get_PenaltyMatrix() const { return m_penalties; }

  // Cross-validates this clustering in the given features, always with the same folds, and gives
  // for each class the share that was recognised. The codes are those of
  // CClusteringCrossvalidation. The stream may be null.
  ERRORCODES ReducedCrossvalidation(const CClassificationDataContainer& data,
                                    const std::vector<unsigned int>& columns,
                                    const CCrossvalidationParameter& crossvalidation,
                                    std::vector<double>& correctRates,
                                    std::ostream* const stream) const;

 private:
  Matrix m_penalties;
  bool m_weighting = false;
};

// The settings of CClusteringCentroid.
class CClusteringParameterCentroid : public CClusteringParameter {
 public:
  // What makes a clustering good. Any other value counts as the first.
  enum FITNESS_TYPE : int {
    LARGE_CLEAN_CLUSTERS = 6,  // few clusters for each member of a pure one
    FEW_CLEAN_CLUSTERS = 7,    // few clusters for each member by which one class leads another
  };
  static constexpr double kAutomaticClusterSize = 0.0;
  static constexpr double kWholeScan = std::numeric_limits<double>::max();

  E_KORVANT_CLUSTER_PARAMETER GetClassID() const override { return PARAMETER_CENTROID; }
  void PrintParameters(std::ostream* const stream) const override;
  // One line to the standard output.
  void CoutParameter() const;

  // In how many random orders the vectors are clustered; 0, the default, for once in their own
  // order.
  void Set_NumberOfPermutations(unsigned int count) { m_permutations = count; }
  unsigned int Get_NumberOfPermutations() const { return m_permutations; }
  // The radius of a cluster for each feature: its square is size² times the number of features.
  // With 0, the default, the methods find the size by CalculateOptimalClusterSize().
  void Set_MaximalClusterSize(double size) { m_size = size; }
  const double& Get_MaximalClusterSize() const { return m_size; }
  // Whether centroids that lie close together worsen the fitness, as they do by default.
  void SetWithDistanceOptimization(bool with) { m_withDistances = with; }
  bool WithDistanceOptimization() const { return m_withDistances; }
  void Set_FitnessType(FITNESS_TYPE type) { m_fitnessType = type; }
  FITNESS_TYPE Get_FitnessType() const { return m_fitnessType; }

  // Cross-validates the sizes from 0.05 to 4 in steps of 0.05, which suit features of deviation 1,
  // and gives the middle of those at which the product of the classes' rates is largest. When all
  // miss a class, or the best ones lie at an end, it also tries that many deviations of the
  // features. The result is 0 when no size recognises two classes.
  //
  // Beyond 1.5 times the reference size, the first size that loses a whole class ends the scan, so
  // kWholeScan never does. Up to 50 vectors are left out one by one, of more a tenth is left out
  // ten times. The stream may be null.
  double CalculateOptimalClusterSize(const CClassificationDataContainer& data,
                                     const std::vector<unsigned int>& columns,
                                     std::ostream* const stream, double referenceSize) const;

 private:
  unsigned int m_permutations = 0;
  double m_size = kAutomaticClusterSize;
  bool m_withDistances = true;
  FITNESS_TYPE m_fitnessType = LARGE_CLEAN_CLUSTERS;
};

// The settings of CClusteringKNN.
class CClusteringParameterKNN : public CClusteringParameter {
 public:
  // All count the vectors that the others fail to classify. Any other value counts as the second.
  enum FITNESS_TYPE : int {
    CORRECT_WITH_DISTANCE = 1,    // and how close the nearest vectors of different classes come
    CORRECT_CLASSIFIED = 2,       // and nothing else
    BETWEEN_CLASS_DISTANCES = 3,  // and how close all vectors of different classes lie
  };

  E_KORVANT_CLUSTER_PARAMETER GetClassID() const override { return PARAMETER_KNN; }
  void PrintParameters(std::ostream* const stream) const override;

  // With the default of 0 nothing is classified.
  void Set_NumberOfNeighbors(unsigned int count) { m_neighbors = count; }
  unsigned int Get_NumberOfNeighbors() const { return m_neighbors; }
  // Whether all neighbours have to be of one class, as by default; otherwise the majority decides.
  void Set_StrictClassification(bool isStrict) { m_isStrict = isStrict; }
  bool Get_StrictClassification() const { return m_isStrict; }
  // Whether the facade gives its data a distance matrix; off by default. Results are the same
  // without one.
  void Set_CreateDistanceMatrix(bool create) { m_createsMatrix = create; }
  bool Get_CreateDistanceMatrix() const { return m_createsMatrix; }
  void Set_FitnessType(FITNESS_TYPE type) { m_fitnessType = type; }
  FITNESS_TYPE Get_FitnessType() const { return m_fitnessType; }

 private:
  unsigned int m_neighbors = 0;
  bool m_isStrict = true;
  bool m_createsMatrix = false;
  FITNESS_TYPE m_fitnessType = CORRECT_WITH_DISTANCE;
};

namespace internal {

// Settings that differ by less than a user would type are the same.
inline bool AreSameSetting(double a, double b) {
  return a == b || (a - b <= 1e-7 && b - a <= 1e-7);
}

// Null for no parameter, and for one of another kind.
const CClusteringParameterCentroid* AsCentroidParameter(const CClusteringParameter* parameter);
const CClusteringParameterKNN* AsKnnParameter(const CClusteringParameter* parameter);

}  // namespace internal

}  // namespace ZELM::QTX
