#pragma once

#include <algorithm>
#include <boost/shared_ptr.hpp>
#include <optional>
#include <span>
#include <vector>

#include "qtx/classification/ClassificationResult.h"
#include "qtx/classification/clustering/ClusteringParameter.h"
#include "qtx/classification/clustering/internal/SelectedFeatures.h"

namespace ZELM::QTX::internal {

// Keeps the smallest of the values that it is offered.
template <class T>
class SmallestFew {
 public:
  void Restart(std::size_t count) {
    m_count = count;
    m_heap.clear();
  }

  void Offer(const T& value) {
    if (m_heap.size() == m_count) {
      if (m_count == 0 || !(value < m_heap.front())) return;
      std::ranges::pop_heap(m_heap);
      m_heap.pop_back();
    }
    m_heap.push_back(value);
    std::ranges::push_heap(m_heap);
  }

  // Ends the offers.
  const std::vector<T>& Ascending() {
    std::ranges::sort(m_heap);
    return m_heap;
  }

 private:
  std::size_t m_count = 0;
  std::vector<T> m_heap;
};

// The decision of the k nearest training vectors about one vector after the other. k is cut down to
// what the smallest class can offer. Training vectors that are not finite are infinitely far.
class NeighbourVote {
 public:
  // The training vectors belong to the caller. A training vector that is judged itself is its own
  // nearest neighbour: with `leavesOneOut` it votes besides k others. Without a parameter nothing
  // is classified.
  NeighbourVote(const SelectedFeatures& training, const CClusteringParameterKNN* parameter,
                bool leavesOneOut);

  // The vector has at least the features of the training vectors.
  std::optional<unsigned int> Decide(std::span<const double> vector);
  // The same from its squared distances to all training vectors.
  std::optional<unsigned int> DecideByDistances(std::span<const double> distances);
  // Those of the last vector from all training vectors.
  std::span<const double> Distances() const { return m_distances; }

  // The decision with the neighbours that took part in it.
  boost::shared_ptr<CClassificationResult> Judge(std::span<const double> vector);

 private:
  using Neighbour = std::pair<double, unsigned int>;  // distance and position

  std::optional<unsigned int> TakeVote();
  std::span<const double> DistancesOfClass(unsigned int c) const;
  std::optional<unsigned int> DecideUntied(std::span<const Neighbour> nearest);
  std::optional<unsigned int> DecideTied(double reach);
  unsigned int Winner() const;

  const SelectedFeatures& m_training;
  const bool m_isStrict;
  const std::size_t m_self;  // 1 when the vector itself is among the neighbours
  const std::size_t m_k;
  std::vector<double> m_distances;
  SmallestFew<Neighbour> m_nearest;
  std::vector<unsigned int> m_votes;  // of each class; none when no vote was taken
  std::vector<double> m_handicaps;    // of equal votes the smaller one wins
};

}  // namespace ZELM::QTX::internal
