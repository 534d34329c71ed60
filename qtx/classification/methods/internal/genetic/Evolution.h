#pragma once

#include <optional>
#include <vector>

#include "qtx/classification/internal/Report.h"
#include "qtx/classification/methods/ClassificationMethodParameterGA.h"
#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulationCollection.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX::internal {

// One run of the genetic algorithm, from the first populations through the generations. It reports
// the progress from 0.2 to 1.
class Evolution {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // The settings have been checked, and `clustering` has a cluster size. Everything else stays the
  // caller's.
  Evolution(const CClassificationMethodParameterGA& settings, const CClustering::SharedData& data,
            const CClusteringParameter& clustering, const std::vector<double>& weightSums,
            CRandom& random, Report report, LongOperation operation);

  ERRORCODES Run();
  // None after a failure, and after a stop in the middle of a generation.
  const std::optional<CClassificationGAModel>& Winner() const { return m_winner; }

 private:
  using Populations = CClassificationGAPopulationCollection;

  Populations CreatePopulations();
  ERRORCODES Breed(Populations& populations, unsigned int generation);
  void AdaptClusterSize(CClassificationGAPopulation& population);
  void PrintBest(const CClassificationGAModel& best) const;
  bool HasReachedLimit(double fitness);
  bool HasConverged() const;

  const CClassificationMethodParameterGA& m_settings;
  const CClustering::SharedData& m_data;
  ClonePtr<CClusteringParameter> m_clustering;
  ColumnRater m_rater;
  const std::vector<double>& m_weightSums;
  CRandom& m_random;
  const Report m_report;
  const LongOperation m_operation;
  unsigned int m_uniformPopulations = 0;  // summed over the generations
  unsigned int m_generationsAtLimit = 0;
  std::optional<CClassificationGAModel> m_winner;
};

// Null unless the parameter asks for centroids and leaves their size open.
const CClusteringParameterCentroid* WithAutomaticSize(const CClusteringParameter* parameter);

}  // namespace ZELM::QTX::internal
