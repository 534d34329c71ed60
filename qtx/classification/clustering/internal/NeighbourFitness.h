#pragma once

#include <span>
#include <vector>

#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/NeighbourVote.h"
#include "qtx/classification/clustering/internal/SelectedFeatures.h"

namespace ZELM::QTX::internal {

// How many vectors of each true class were given each other class.
using Confusion = std::vector<std::vector<unsigned int>>;

// What the mistakes cost, given the number of vectors in each class.
double PenaltyOfMistakes(const Confusion& confusion, std::span<const unsigned int> classSizes,
                         const CClusteringParameterKNN& parameter);

// How badly the training vectors classify each other. It is told the distances of one vector at a
// time, and gathers the terms that the parameter's type of fitness needs.
class NeighbourFitness {
 public:
  // Both belong to the caller.
  NeighbourFitness(const SelectedFeatures& training, const CClusteringParameterKNN& parameter);

  // The squared distances from the training vector at position p to all of them.
  void Add(std::size_t p, std::span<const double> distances);
  // Adds every training vector, and never holds more distances than those of one.
  void AddAll();

  // From 0 to 1; 1 without vectors.
  double Value();

  const std::vector<unsigned int>& Correct() const { return m_correct; }
  const Confusion& Mistakes() const { return m_mistakes; }
  // Of CORRECT_WITH_DISTANCE: how close the borders of the classes come, from 0.5 to 1. Value() has
  // a measure of its own, since this one is 0.5 or 1 for all but features of about 1.
  double Closeness();
  // Of BETWEEN_CLASS_DISTANCES: how much the classes overlap, from 0 to 1.
  double Similarity() const;

 private:
  // The smallest distances between the classes against those within, from 0 to 1 in any unit.
  double NearnessOfBorders();
  void Note(std::size_t p, std::optional<unsigned int> decided);

  const SelectedFeatures& m_training;
  const CClusteringParameterKNN& m_parameter;
  NeighbourVote m_vote;
  std::vector<unsigned int> m_correct;
  Confusion m_mistakes;
  double m_wrong = 0.0, m_unclassified = 0.0, m_similarities = 0.0;
  double m_spreads = 0.0, m_pairs = 0.0;    // the distances within the classes
  std::vector<SmallestFew<double>> m_gaps;  // between each class and all others
};

}  // namespace ZELM::QTX::internal
