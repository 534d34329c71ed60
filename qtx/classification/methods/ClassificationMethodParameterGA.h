#pragma once

#include <algorithm>
#include <vector>

#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/methods/internal/MethodParameterKind.h"

namespace ZELM::QTX {

// The settings of the genetic algorithm, whose individuals, called models, are choices of a few
// features. Sizes, generations and rates start at 0 and have to be set; the training checks them.
class CClassificationMethodParameterGA
    : public internal::MethodParameterKind<CClassificationMethodParameterGA,
                                           CClassificationMethodParameter::PARAMETER_GA> {
 public:
  // How a new feature is drawn.
  enum WEIGHT_METHOD : int {
    WEIGHT_NONE = 1,      // all are equally likely
    WEIGHT_CENTROID = 4,  // by the distances of the class means over the spread within the classes
  };
  static constexpr unsigned int kAutomaticNumberOfModels = 0;

  using MethodParameterKind::operator=;
  // The outlier mode is not compared.
  virtual bool operator==(const CClassificationMethodParameterGA& other) const;
  virtual bool operator!=(const CClassificationMethodParameterGA& other) const {
    return !(*this == other);
  }
  void PrintParameters(std::ostream* const stream) const override;

  // How many features a model has, the fixed ones included.
  void Set_MinimalModelSize(unsigned int size) { m_minimalModelSize = size; }
  unsigned int Get_MinimalModelSize() const { return m_minimalModelSize; }
  void Set_MaximalModelSize(unsigned int size) { m_maximalModelSize = size; }
  unsigned int Get_MaximalModelSize() const { return m_maximalModelSize; }
  // The features that every model has. They are kept in ascending order.
  void Set_FixedIndices(const std::vector<unsigned int>& columns);
  const std::vector<unsigned int>& Get_FixedIndices() const { return m_fixedIndices; }

  // The models of each population. The automatic number is 100, and ten more for each feature of
  // the data per feature of a model.
  void Set_NumberOfModels(unsigned int count) { m_numberOfModels = count; }
  unsigned int Get_NumberOfModels() const { return m_numberOfModels; }
  // 1 by default, and at least one. Populations lie on a square grid: the training rounds down to
  // 1, 4, 9 and so on.
  void Set_NumberOfPopulations(unsigned int count) { m_numberOfPopulations = std::max(count, 1u); }
  unsigned int Get_NumberOfPopulations() const { return m_numberOfPopulations; }

  // The search ends after these generations, when the populations have become uniform, when the
  // best fitness falls below the limit, or when it has stood at the limit for 20 generations.
  void Set_NumberOfGenerations(unsigned int count) { m_numberOfGenerations = count; }
  unsigned int Get_NumberOfGenerations() const { return m_numberOfGenerations; }
  void Set_FitnessLimit(double limit) { m_fitnessLimit = limit; }
  double Get_FitnessLimit() const { return m_fitnessLimit; }

  // The probabilities that in one generation a model replaces a feature, and a pair mixes theirs.
  void Set_MutationRate(double rate) { m_mutationRate = rate; }
  double Get_MutationRate() const { return m_mutationRate; }
  void Set_CrossOverRate(double rate) { m_crossOverRate = rate; }
  double Get_CrossOverRate() const { return m_crossOverRate; }
  // WEIGHT_NONE by default.
  void Set_MutationWeightMethod(WEIGHT_METHOD method) { m_weightMethod = method; }
  WEIGHT_METHOD Get_MutationWeightMethod() const { return m_weightMethod; }

  // What rates a model; at first centroids of automatic size, which need WEIGHT_CENTROID.
  void Set_ClusteringParameter(const CClusteringParameter& parameter) {
    m_clustering = internal::ClonePtr(parameter);
  }
  const CClusteringParameter* Get_ClusteringParameter() const override {
    return m_clustering.get();
  }

 private:
  unsigned int m_minimalModelSize = 0;
  unsigned int m_maximalModelSize = 0;
  unsigned int m_numberOfModels = kAutomaticNumberOfModels;
  unsigned int m_numberOfGenerations = 0;
  unsigned int m_numberOfPopulations = 1;
  double m_fitnessLimit = 0.0;
  double m_mutationRate = 0.0;
  double m_crossOverRate = 0.0;
  WEIGHT_METHOD m_weightMethod = WEIGHT_NONE;
  std::vector<unsigned int> m_fixedIndices;
  internal::ClonePtr<CClusteringParameter> m_clustering{CClusteringParameterCentroid()};
};

}  // namespace ZELM::QTX
