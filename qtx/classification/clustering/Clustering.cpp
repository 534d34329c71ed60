#include "qtx/classification/clustering/Clustering.h"

#include <cmath>
#include <numbers>

#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/clustering/ClusteringKNN.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

CClustering* CClustering::Copy() const {
  const auto* centroid = dynamic_cast<const CClusteringCentroid*>(this);
  if (centroid && GetClassID() == CLUSTERING_CENTROID) return new CClusteringCentroid(*centroid);
  const auto* neighbours = dynamic_cast<const CClusteringKNN*>(this);
  if (neighbours && GetClassID() == CLUSTERING_KNN) return new CClusteringKNN(*neighbours);
  return nullptr;
}

double CClustering::Get_AtanFitness() const {
  return 1.0 - 2.0 * std::atan(m_dFitness) / std::numbers::pi;
}

void CClustering::GeneratePermutation(std::vector<unsigned int>& entries, CRandom& random) {
  const unsigned int count = entries.size();
  for (unsigned int swaps = 0; swaps < count; ++swaps) {
    const unsigned int i = random.GetRandom(0u, count - 1);
    const unsigned int j = random.GetRandom(0u, count - 1);
    std::swap(entries[i], entries[j]);
  }
}

}  // namespace ZELM::QTX
