#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/methods/ClassificationGAModel.h"
#include "qtx/classification/methods/internal/genetic/ColumnRater.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

// One island of the genetic algorithm. It breeds its models generation by generation, remembers the
// best one that it has seen, and hosts visitors from other islands for a while.
class CClassificationGAPopulation {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Model = CClassificationGAModel;
  using SharedData = CClustering::SharedData;

  // Draws the first generation, of which every hundredth model never leaves. The generator stays
  // the caller's, and serves all later draws too.
  void Initialize(const SharedData& data, unsigned int numberOfModels, unsigned int minSize,
                  unsigned int maxSize, const Model::Indices& fixed,
                  const CClusteringParameter& parameter, const std::vector<double>& weightSums,
                  CRandom& random, unsigned int id);

  // One generation: tournaments of two, crossover of neighbours, mutation, and the best model in a
  // random place. Visitors whose stay is over then wait for TakeReturningModels(). A stop leaves
  // the generation half done; an empty population gives CCLASSIFICATION_INTERNAL.
  ERRORCODES Iterate(const SharedData& data, double mutationRate, double crossOverRate,
                     const CClusteringParameter& parameter, const std::vector<double>& weightSums,
                     IProgressEvent* progress, IRequest* request);
  // The same with a rater that may know some clusterings already.
  ERRORCODES Iterate(internal::ColumnRater& rater, double mutationRate, double crossOverRate,
                     const std::vector<double>& weightSums, IProgressEvent* progress,
                     IRequest* request);

  // DUMMY, with nothing changed, unless the best model becomes better by it.
  ERRORCODES ReclusterBestModel(const CClusteringParameter& parameter, const SharedData& data,
                                CRandom* random);

  unsigned int Get_PopulationID() const { return m_id; }
  unsigned int Get_NumberOfModels() const { return m_models.size(); }
  const Model& Get_Model(unsigned int index) const { return m_models.at(index); }
  const Model& Get_BestModel() const { return m_best; }
  void PrintBestModel(std::ostream& stream) const { PrintModel(stream, m_best); }

  // How many sets of indices occur more than once, and more than a tenth as often as the commonest.
  unsigned int Get_NumberOfDominantCombinations() const;

  void AddVisitor(const Model& model);
  // The last model stays (CCLASSIFICATION_GA_MODEL_REMOVE_DENIED), and so does one that cannot
  // migrate (CCLASSIFICATION_INTERNAL, as for an index beyond the last).
  Model RemoveModel2Migrate(unsigned int index, ERRORCODES& error);
  // The same for all marked models in one pass; gives those that left.
  std::vector<Model> RemoveModels2Migrate(const std::vector<bool>& isMarked);
  std::vector<Model> TakeReturningModels();

 private:
  bool Offer(const Model& model);
  bool Happens(double probability);
  unsigned int DrawModel();
  void AgeVisitors();

  std::vector<Model> m_models;
  std::vector<Model> m_returning;
  Model m_best;
  CRandom* m_random = nullptr;
  unsigned int m_id = 0;
};

}  // namespace ZELM::QTX
