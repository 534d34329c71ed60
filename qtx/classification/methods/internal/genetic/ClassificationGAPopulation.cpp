/*
 * Evolves a population of models, each of which stands for a selection of features, by tournament,
 * crossover and mutation. Initialize has to come first, as it creates the models and stores the
 * random generator that Iterate draws from. m_best is a copy apart from m_models, so that the best
 * model outlives its own replacement, and each generation puts it back among the others. Models
 * can also visit from other populations; those whose time is up move to m_returning, where they
 * wait to be collected.
 */
#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulation.h"

#include <algorithm>
#include <utility>

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

using namespace internal;

void CClassificationGAPopulation::Initialize(const SharedData& data, unsigned int numberOfModels,
                                             unsigned int minSize, unsigned int maxSize,
                                             const Model::Indices& fixed,
                                             const CClusteringParameter& parameter,
                                             const std::vector<double>& weightSums, CRandom& random,
                                             unsigned int id) {
  constexpr unsigned int kModelsPerResident = 100;
  *this = {};
  // The generator still belongs to the caller and has to outlive the use of this population.
  m_random = &random;
  m_id = id;
  ColumnRater rater(data, parameter);
  for (unsigned int i = 0; i < numberOfModels; ++i) {
    Model& model = m_models.emplace_back();
    model.FillPeakIndices(minSize, maxSize, fixed, rater, weightSums, random);
    model.Set_HomePopulationID(id);
    model.Set_ModelID(i);
    // Models 0, 100, 200 and so on are barred from migrating, so that 250 models include three
    // residents.
    model.Set_MigrationAbility(i % kModelsPerResident != 0);
    // The first model becomes the best without a comparison, as there is nothing meaningful to
    // compare it with yet.
    if (i == 0) m_best = model;
    Offer(model);
  }
}

bool CClassificationGAPopulation::Offer(const Model& model) {
  // The smaller model is the better one.
  const bool isBetter = model < m_best;
  if (isBetter) m_best = model;
  return isBetter;
}

bool CClassificationGAPopulation::Happens(double probability) {
  return m_random->GetRandom(0.0, 1.0) < probability;
}

// Needs at least one model, since the upper bound would wrap around for none. Iterate checks this
// before it draws.
unsigned int CClassificationGAPopulation::DrawModel() {
  return m_random->GetRandom(0u, Get_NumberOfModels() - 1);
}

CQTXError::ERRORCODES CClassificationGAPopulation::Iterate(
    const SharedData& data, double mutationRate, double crossOverRate,
    const CClusteringParameter& parameter, const std::vector<double>& weightSums,
    IProgressEvent* progress, IRequest* request) {
  // This rater lasts for one generation. The other overload lets a caller keep a rater over
  // several.
  ColumnRater rater(data, parameter);
  return Iterate(rater, mutationRate, crossOverRate, weightSums, progress, request);
}

CQTXError::ERRORCODES CClassificationGAPopulation::Iterate(ColumnRater& rater, double mutationRate,
                                                           double crossOverRate,
                                                           const std::vector<double>& weightSums,
                                                           IProgressEvent* progress,
                                                           IRequest* request) {
  const LongOperation operation(progress, request);
  if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  if (m_models.empty() || m_random == nullptr) return CQTXError::CCLASSIFICATION_INTERNAL;
  operation.Report(0.0);

  std::vector<Model> winners;
  winners.reserve(m_models.size());
  while (winners.size() < m_models.size()) {
    const Model& first = m_models[DrawModel()];
    const Model& second = m_models[DrawModel()];
    // Winners are copied, because a model can win several times. It can also be drawn against
    // itself, so that even a weak one may survive. Until the list is full m_models stays
    // untouched, and a stop changes nothing.
    winners.push_back(first < second ? first : second);
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  }
  m_models = std::move(winners);
  operation.Report(0.1);

  // Neighbours form the pairs, and with an odd number the last model stays without a partner: five
  // models give the pairs 0 and 1, 2 and 3.
  for (std::size_t i = 0; i + 1 < m_models.size(); i += 2) {
    if (Happens(crossOverRate)) {
      m_models[i].CrossOver(rater, m_models[i + 1], *m_random);
      // Offered right away, because a later mutation may spoil what the crossover has gained.
      Offer(m_models[i]);
      Offer(m_models[i + 1]);
    }
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  }
  operation.Report(0.3);

  for (Model& model : m_models) {
    if (Happens(mutationRate)) {
      model.Mutate(rater, weightSums, *m_random);
      Offer(model);
    }
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  }
  operation.Report(0.7);

  // The best replaces a random model, which keeps the size of the population.
  m_models[DrawModel()] = m_best;
  AgeVisitors();
  return operation.Continues() ? operation.Finish() : CQTXError::QTX_USER_ABORT;
}

void CClassificationGAPopulation::AgeVisitors() {
  std::vector<bool> isDue;
  for (Model& model : m_models) {
    const bool isVisitor = model.Get_HomePopulationID() != m_id;
    if (isVisitor) model.DecreaseRemainingVisitingDuration();
    // Each model needs an entry, visitor or not, since RemoveModels2Migrate reads the marks by
    // position. A visitor that is due still stays if it cannot migrate or would leave the
    // population empty.
    isDue.push_back(isVisitor && model.ModelHaveToReturn());
  }
  std::ranges::move(RemoveModels2Migrate(isDue), std::back_inserter(m_returning));
}

CQTXError::ERRORCODES CClassificationGAPopulation::ReclusterBestModel(
    const CClusteringParameter& parameter, const SharedData& data, CRandom* random) {
  // Works on a copy, so that a worse clustering leaves m_best alone; DUMMY then reports that
  // nothing improved. The models themselves get a better one only when the next Iterate puts the
  // best back.
  Model reclustered = m_best;
  reclustered.Reclustering(parameter, data, random);
  return Offer(reclustered) ? CQTXError::QTX_OK : CQTXError::DUMMY;
}

unsigned int CClassificationGAPopulation::Get_NumberOfDominantCombinations() const {
  constexpr std::size_t kRarestShare = 10;
  MapOfColumns<std::size_t> multiplicities;
  std::size_t largest = 0;
  Model::Indices sorted;
  for (const Model& model : m_models) {
    // Sorting makes models with the same features equal, in whatever order they hold them.
    model.Get_SortedModelIndices(sorted);
    largest = std::max(largest, ++multiplicities[sorted]);
  }
  return std::ranges::count_if(multiplicities, [&](const auto& entry) {
    // A combination counts if it occurs at least twice and more often than a tenth of the most
    // frequent one. Of 50, 6, 5 and 1 occurrences the first two count, since 10 * 5 does not
    // exceed 50.
    return entry.second > 1 && kRarestShare * entry.second > largest;
  });
}

void CClassificationGAPopulation::AddVisitor(const Model& model) {
  m_models.push_back(model);
  // The home number stays that of the other population, by which AgeVisitors recognizes a visitor.
  m_models.back().Set_RemainingVisitingDuration(Model::kVisitingDuration);
}

CClassificationGAModel CClassificationGAPopulation::RemoveModel2Migrate(unsigned int index,
                                                                        ERRORCODES& error) {
  // The error is set in advance and cleared only by a removal. A model that cannot migrate is
  // returned as well but stays in the population, so the caller has to look at the error first.
  error = m_models.size() < 2 ? CQTXError::CCLASSIFICATION_GA_MODEL_REMOVE_DENIED
                              : CQTXError::CCLASSIFICATION_INTERNAL;
  if (m_models.size() < 2 || index >= m_models.size()) return {};
  const Model model = m_models[index];
  if (model.CanMigrate()) {
    m_models.erase(m_models.begin() + index);
    error = CQTXError::QTX_OK;
  }
  return model;
}

std::vector<CClassificationGAModel> CClassificationGAPopulation::RemoveModels2Migrate(
    const std::vector<bool>& isMarked) {
  std::vector<Model> staying, leaving;
  staying.reserve(m_models.size());
  for (std::size_t i = 0; i < m_models.size(); ++i) {
    // m_models keeps its size during the loop, so that the last condition always holds one model
    // back: of three that are all marked and able to migrate, the first two leave.
    const bool leaves =
        isMarked.at(i) && m_models[i].CanMigrate() && leaving.size() + 1 < m_models.size();
    (leaves ? leaving : staying).push_back(std::move(m_models[i]));
  }
  m_models = std::move(staying);
  return leaving;
}

std::vector<CClassificationGAModel> CClassificationGAPopulation::TakeReturningModels() {
  // Empties the list as well, so that each returning model is handed out once.
  return std::exchange(m_returning, {});
}

}  // namespace ZELM::QTX
