#pragma once

#include <algorithm>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "qtx/classification/clustering/internal/SelectedFeatures.h"
#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {

inline double SquaredClusterRadius(double size, std::size_t features) {
  return size * size * features;
}

// Makes the mean of that many members the mean of these and one more.
inline void MoveCentroid(std::span<double> centroid, double members,
                         std::span<const double> vector) {
  for (std::size_t f = 0; f < centroid.size(); ++f) {
    centroid[f] = (centroid[f] * members + vector[f]) / (members + 1.0);
  }
}

// None for fewer than two classes, and when the two largest are equal.
inline std::optional<unsigned int> MajorityClass(std::span<const unsigned int> members) {
  const auto largest = std::ranges::max_element(members);
  if (members.size() < 2 || std::ranges::count(members, *largest) > 1) return std::nullopt;
  return largest - members.begin();
}

struct NearestCluster {
  std::size_t index = 0;
  double squaredDistance = std::numeric_limits<double>::infinity();  // of none, too

  // Of equally near clusters the first one stays.
  void Offer(std::size_t other, double distance) {
    if (distance < squaredDistance) *this = {other, distance};
  }

  // A training vector on the edge of the cluster is no member, but a new one there gets its class.
  bool TakesMember(double squaredRadius) const { return squaredDistance < squaredRadius; }
  bool GivesClass(double squaredRadius) const {
    return squaredDistance <= squaredRadius && squaredDistance < std::numeric_limits<double>::max();
  }
};

// The centroids that the leader rule finds: one vector after the other joins the nearest cluster if
// it lies inside its radius, and founds a new one if not. Vectors that are not finite do neither.
class LeaderClusters {
 public:
  void Found(const SelectedFeatures& vectors, std::span<const unsigned int> order,
             double squaredRadius) {
    m_width = vectors.Width();
    m_centroids.resize(order.size() * m_width);
    m_members.clear();
    for (const unsigned int p : order) {
      if (!vectors.IsFinite(p)) continue;
      const NearestCluster nearest = Nearest(vectors[p]);
      if (nearest.TakesMember(squaredRadius)) {
        const std::size_t k = nearest.index;
        MoveCentroid({m_centroids.data() + k * m_width, m_width}, m_members[k]++, vectors[p]);
      } else {
        std::ranges::copy(vectors[p], m_centroids.begin() + size() * m_width);
        m_members.push_back(1);
      }
    }
  }

  std::size_t size() const { return m_members.size(); }
  std::span<const double> Centroid(std::size_t k) const {
    return {m_centroids.data() + k * m_width, m_width};
  }

  NearestCluster Nearest(std::span<const double> vector) const {
    NearestCluster nearest;
    for (std::size_t k = 0; k < size(); ++k) {
      nearest.Offer(k, SquaredFeatureDistance(vector, Centroid(k)));
    }
    return nearest;
  }

 private:
  std::size_t m_width = 0;
  std::vector<double> m_centroids;
  std::vector<unsigned int> m_members;
};

}  // namespace ZELM::QTX::internal
