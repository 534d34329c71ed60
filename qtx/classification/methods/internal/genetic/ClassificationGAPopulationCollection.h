#pragma once

#include <vector>

#include "qtx/classification/methods/internal/genetic/ClassificationGAPopulation.h"

namespace ZELM::QTX {

// The islands of the genetic algorithm, on a square grid. Models visit other islands, the more
// rarely the farther these are and the longer the search has run, and then return home.
class CClassificationGAPopulationCollection {
 public:
  using Population = CClassificationGAPopulation;

  struct tPopulationPosition {
    unsigned int id, row, column;
  };

  // The number of populations is rounded down to a square, and is at least 1. The larger the
  // migration factor, the rarer the first migrations are. The generator stays the caller's.
  CClassificationGAPopulationCollection(const CClustering::SharedData& data,
                                        unsigned int numberOfPopulations, double migrationFactor,
                                        unsigned int modelsPerPopulation, unsigned int minSize,
                                        unsigned int maxSize,
                                        const std::vector<unsigned int>& fixed,
                                        const CClusteringParameter& parameter,
                                        const std::vector<double>& weightSums, CRandom& random);

  std::size_t size() const { return m_populations.size(); }
  auto begin() { return m_populations.begin(); }
  auto end() { return m_populations.end(); }
  // The first of those with the best model.
  Population& Get_BestPopulation();

  // One exchange between all pairs of islands. A stop loses the models that are on their way home.
  CQTXError::ERRORCODES Migrate(IProgressEvent* progress, IRequest* request);
  // That a model of one island goes to the other in the migration with that number.
  double Get_MigrationProbability(unsigned int a, unsigned int b, unsigned int migration) const;
  // In steps along the grid.
  double Get_Distance(unsigned int a, unsigned int b) const;

 private:
  tPopulationPosition PositionOf(unsigned int id) const { return {id, id / m_side, id % m_side}; }

  unsigned int m_side;
  std::vector<Population> m_populations;
  double m_migrationFactor;
  unsigned int m_migrations = 0;
  CRandom& m_random;
};

}  // namespace ZELM::QTX
