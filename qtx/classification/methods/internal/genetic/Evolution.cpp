#include "qtx/classification/methods/internal/genetic/Evolution.h"

#include "qtx/classification/methods/internal/TrainingData.h"

// A model is a choice of a few features. Its fitness is that of a clustering of the training
// vectors in them: a cost, the lower the better.
//
//   1. Every island draws its first models at random, features by their weights.
//   2. In each generation the winners of tournaments of two take the place of all. Neighbours then
//      exchange features, single features are replaced by new ones, and the best model so far comes
//      back, so that nothing good is lost.
//   3. Some models visit other islands: often at first, to spread what was found, and ever more
//      rarely, so that each island goes on searching in its own way.
//   4. An automatic cluster size follows the best models, since it depends on their features.
//
// All numbers but the share of the progress belong to the method: with others the same generator
// finds another model.

namespace ZELM::QTX::internal {
namespace {

constexpr double kProgressOfStart = 0.2;
constexpr double kMigrationFactor = 2.5;
constexpr unsigned int kGenerationsPerSizeSearch = 5;
constexpr unsigned int kUniformPopulationsToConverge = 10;
constexpr unsigned int kMostGenerationsAtLimit = 20;
constexpr const char* kStars = "**********************************************";

}  // namespace

const CClusteringParameterCentroid* WithAutomaticSize(const CClusteringParameter* parameter) {
  const CClusteringParameterCentroid* centroid = AsCentroidParameter(parameter);
  return centroid && centroid->Get_MaximalClusterSize() == centroid->kAutomaticClusterSize
             ? centroid
             : nullptr;
}

Evolution::Evolution(const CClassificationMethodParameterGA& settings,
                     const CClustering::SharedData& data, const CClusteringParameter& clustering,
                     const std::vector<double>& weightSums, CRandom& random, Report report,
                     LongOperation operation)
    : m_settings(settings),
      m_data(data),
      m_clustering(clustering),
      m_rater(data, clustering),
      m_weightSums(weightSums),
      m_random(random),
      m_report(report),
      m_operation(operation) {}

Evolution::Populations Evolution::CreatePopulations() {
  const unsigned int minSize = m_settings.Get_MinimalModelSize();
  const unsigned int maxSize = m_settings.Get_MaximalModelSize();
  const std::size_t columns = m_rater.NumberOfColumns();
  unsigned int models = m_settings.Get_NumberOfModels();
  if (models == m_settings.kAutomaticNumberOfModels) {
    // A feature then occurs in ten of them on average, and in more where there are few features.
    models = 20 * columns / (minSize + maxSize) + 100;
  }
  m_report << kStars << "\nGenerating start population ..." << std::endl;
  Populations populations(m_data, m_settings.Get_NumberOfPopulations(), kMigrationFactor, models,
                          minSize, maxSize, m_settings.Get_FixedIndices(), *m_clustering,
                          m_weightSums, m_random);
  m_operation.Report(kProgressOfStart);
  m_report << "Start populations generated with " << models << " models (" << columns << " columns)"
           << std::endl;
  return populations;
}

CQTXError::ERRORCODES Evolution::Run() {
  Populations populations = CreatePopulations();
  ERRORCODES outcome = CQTXError::QTX_OK;
  for (unsigned int g = 0; g < m_settings.Get_NumberOfGenerations() && !HasConverged(); ++g) {
    if (const ERRORCODES error = Breed(populations, g); error != CQTXError::QTX_OK) return error;
    for (CClassificationGAPopulation& population : populations) {
      if ((g + 1) % kGenerationsPerSizeSearch == 0) AdaptClusterSize(population);
      if (!m_operation.Continues()) return CQTXError::QTX_USER_ABORT;
    }
    const CClassificationGAModel& best = populations.Get_BestPopulation().Get_BestModel();
    if (m_report) {
      PrintBest(best);
      if (!m_operation.Continues()) return CQTXError::QTX_USER_ABORT;
    }
    if (HasReachedLimit(best.Get_Fitness())) break;
    if (!m_operation.Continues()) {
      outcome = CQTXError::QTX_USER_ABORT;
      break;
    }
    outcome = populations.Migrate(nullptr, m_operation.Request());
    m_rater.ForgetUnused();
  }
  m_winner = populations.Get_BestPopulation().Get_BestModel();
  return outcome;
}

CQTXError::ERRORCODES Evolution::Breed(Populations& populations, unsigned int generation) {
  const unsigned int generations = m_settings.Get_NumberOfGenerations();
  const auto progressAt = [&](double island) {
    const double done = (generation + island / populations.size()) / generations;
    return kProgressOfStart + (1.0 - kProgressOfStart) * done;
  };
  m_operation.Report(progressAt(0.0));
  for (CClassificationGAPopulation& population : populations) {
    m_uniformPopulations += population.Get_NumberOfDominantCombinations() == 1;
    if (HasConverged()) break;
    m_report << kStars << "\nGeneration = " << generation + 1 << " of " << generations << "  ";
    if (const CClusteringParameterCentroid* centroid = AsCentroidParameter(m_clustering.get())) {
      m_report << "ClusterSize = " << centroid->Get_MaximalClusterSize() << std::endl;
    }
    const double island = population.Get_PopulationID();
    CProgressEvent part = m_operation.Part(progressAt(island), progressAt(island + 1.0));
    const ERRORCODES error =
        population.Iterate(m_rater, m_settings.Get_MutationRate(), m_settings.Get_CrossOverRate(),
                           m_weightSums, &part, m_operation.Request());
    if (error != CQTXError::QTX_OK) return error;
  }
  return CQTXError::QTX_OK;
}

// The optimal size for the best model of an island holds for all, if that model gains by it.
void Evolution::AdaptClusterSize(CClassificationGAPopulation& population) {
  if (WithAutomaticSize(m_settings.Get_ClusteringParameter()) == nullptr) return;
  CClusteringParameterCentroid trial = *AsCentroidParameter(m_clustering.get());
  const double size =
      trial.CalculateOptimalClusterSize(*m_data, population.Get_BestModel().Get_ModelIndices(),
                                        m_report.Stream(), trial.Get_MaximalClusterSize());
  if (size > 0.0) trial.Set_MaximalClusterSize(size);
  if (population.ReclusterBestModel(trial, m_data, &m_random) != CQTXError::QTX_OK) return;
  m_clustering = ClonePtr<CClusteringParameter>(trial);
  m_rater = ColumnRater(m_data, trial);
}

void Evolution::PrintBest(const CClassificationGAModel& best) const {
  PrintModel(*m_report.Stream(), best);
  Verdicts verdicts(m_data->size());
  best.Classify(*m_data, verdicts.correct, verdicts.wrong, verdicts.unclassified, verdicts.results);
  PrintConfusion(m_report, verdicts, " || False classification in detail: ", " ||");
  best.PrintCluster(*m_report.Stream(), m_data->GetSubClassDescription());
}

bool Evolution::HasReachedLimit(double fitness) {
  const double limit = m_settings.Get_FitnessLimit();
  m_generationsAtLimit = limit < fitness ? 0 : m_generationsAtLimit + 1;
  return (fitness < limit && limit != 0.0) || m_generationsAtLimit >= kMostGenerationsAtLimit;
}

bool Evolution::HasConverged() const {
  return m_uniformPopulations >= kUniformPopulationsToConverge;
}

}  // namespace ZELM::QTX::internal
