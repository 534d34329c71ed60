/*
 * Keeps the islands of a genetic search on a square grid and exchanges models between them. The
 * constructor numbers the islands by their index, and Migrate() relies on this to send models
 * home. In each exchange every ordered pair of different islands gets a probability from its grid
 * distance and the count of exchanges so far. Setup and migration draw from one shared generator,
 * so another order of the loops gives another result.
 */
#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulationCollection.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

// The root is cut to a whole number: 10 populations give a side of 3 and thus 9 islands. m_side
// has to be declared before m_populations, whose size is computed from it.
CClassificationGAPopulationCollection::CClassificationGAPopulationCollection(
    const CClustering::SharedData& data, unsigned int numberOfPopulations, double migrationFactor,
    unsigned int modelsPerPopulation, unsigned int minSize, unsigned int maxSize,
    const std::vector<unsigned int>& fixed, const CClusteringParameter& parameter,
    const std::vector<double>& weightSums, CRandom& random)
    : m_side(static_cast<unsigned int>(std::sqrt(std::max(numberOfPopulations, 1u)))),
      m_populations(m_side * m_side),
      m_migrationFactor(migrationFactor),
      m_random(random) {
  for (unsigned int id = 0; id < m_populations.size(); ++id) {
    m_populations[id].Initialize(data, modelsPerPopulation, minSize, maxSize, fixed, parameter,
                                 weightSums, random, id);
  }
}

CClassificationGAPopulation& CClassificationGAPopulationCollection::Get_BestPopulation() {
  return *std::ranges::min_element(m_populations, std::less(), &Population::Get_BestModel);
}

double CClassificationGAPopulationCollection::Get_Distance(unsigned int a, unsigned int b) const {
  const tPopulationPosition from = PositionOf(a), to = PositionOf(b);
  // The cast comes before the subtraction, as unsigned numbers would wrap below 0. With a side of
  // 3, islands 0 and 5 lie at (0, 0) and (1, 2), 3 steps apart.
  return std::abs(static_cast<double>(from.row) - to.row) +
         std::abs(static_cast<double>(from.column) - to.column);
}

// It falls off with the distance, the more steeply the more migrations there have been: sigma
// shrinks with their logarithm. A hundredth always remains.
double CClassificationGAPopulationCollection::Get_MigrationProbability(
    unsigned int a, unsigned int b, unsigned int migration) const {
  constexpr double kSmallestFactor = 1.01, kSmallestProbability = 0.01;
  const double factor = m_migrationFactor > 1.0 ? m_migrationFactor : kSmallestFactor;
  // The sum exceeds 2, so the logarithm is positive and sigma finite. With a factor of 2.5 and
  // distance 1, the first migration gives about 0.86 and the hundredth about 0.14.
  const double sigma = 1.0 / std::log10(factor + std::max(migration, 1u));
  return kSmallestProbability +
         (1.0 - kSmallestProbability) * std::exp(-Get_Distance(a, b) / (2.0 * sigma * sigma));
}

CQTXError::ERRORCODES CClassificationGAPopulationCollection::Migrate(IProgressEvent*,
                                                                     IRequest* request) {
  const internal::LongOperation operation(nullptr, request);
  ++m_migrations;
  // Models on their way home wait here until all pairs are done, so that this exchange cannot send
  // them off again.
  std::vector<CClassificationGAModel> homeward;
  for (Population& target : m_populations) {
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    for (Population& source : m_populations) {
      if (&source == &target) continue;
      std::ranges::move(source.TakeReturningModels(), std::back_inserter(homeward));
      const double probability = Get_MigrationProbability(target.Get_PopulationID(),
                                                          source.Get_PopulationID(), m_migrations);
      std::vector<bool> isMarked;
      // One draw per model, made before any leaves, so that the marks match the indices.
      while (isMarked.size() < source.Get_NumberOfModels()) {
        isMarked.push_back(m_random.GetRandom(0.0, 1.0) < probability);
      }
      for (const auto& model : source.RemoveModels2Migrate(isMarked)) target.AddVisitor(model);
      if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
    }
  }
  for (const auto& model : homeward)
    m_populations.at(model.Get_HomePopulationID()).AddVisitor(model);
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
