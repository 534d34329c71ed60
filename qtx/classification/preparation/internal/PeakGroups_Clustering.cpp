#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>
#include <span>
#include <tuple>

#include "qtx/classification/preparation/internal/PeakGroups.h"

namespace ZELM::QTX::internal {
namespace {

std::vector<double> CollectSingleMasses(const std::vector<CSumPeakFinderResult>& peakLists) {
  std::vector<double> masses;
  for (const CSumPeakFinderResult& list : peakLists) {
    masses.insert(masses.end(), list.m_dMass.begin(), list.m_dMass.end());
  }
  std::erase_if(masses, [](double mass) { return !std::isfinite(mass); });
  std::ranges::sort(masses);
  return masses;
}

double RelativeDistance(double a, double b) {
  using Limits = std::numeric_limits<double>;
  return std::abs(b + a) > Limits::epsilon() ? std::abs(b - a) / std::abs(b + a) : Limits::max();
}

double AverageLinkageDistance(std::span<const double> lower, std::span<const double> upper) {
  double sum = 0.0;
  for (const double a : lower) {
    for (const double b : upper) sum += RelativeDistance(a, b);
  }
  return sum / static_cast<double>(lower.size() * upper.size());
}

// Clusters are runs of the ascending masses, each named by the index of its first one.
//
// A merge changes the distances to two neighbours; all pairs wait in a heap. Since the distance of
// large clusters is dear, a pair enters with the distance of its innermost masses, which is never
// larger, and is measured only when it comes to the top.
class Clusters {
 public:
  explicit Clusters(std::vector<double> masses)
      : m_masses(std::move(masses)), m_end(m_masses.size()), m_previous(m_masses.size()) {
    for (std::size_t i = 0; i < m_masses.size(); ++i) m_end[i] = i + 1;
    for (std::size_t i = 1; i < m_masses.size(); ++i) {
      m_previous[i] = i - 1;
      OfferPair(i - 1);
    }
  }

  void MergeUpTo(double cut) {
    while (!m_pairs.empty()) {
      Pair pair = m_pairs.top();
      m_pairs.pop();
      if (m_end[pair.lower] != pair.upper || m_end[pair.upper] != pair.end) continue;  // outdated
      if (!pair.isMeasured) {
        pair.distance = AverageLinkageDistance(MassesOf(pair.lower), MassesOf(pair.upper));
        pair.isMeasured = true;
        m_pairs.push(pair);
        continue;
      }
      Merge(pair);
      if (pair.distance >= cut) return;
    }
  }

  PeakGroups Groups() const {
    PeakGroups groups;
    for (std::size_t first = 0; first < m_masses.size(); first = m_end[first]) {
      groups.lowerMasses.push_back(MassesOf(first).front());
      groups.upperMasses.push_back(MassesOf(first).back());
    }
    return groups;
  }

 private:
  static constexpr std::size_t kMerged = 0;  // as the end of a cluster that is gone

  struct Pair {
    double distance;
    std::size_t lower, upper, end;
    bool isMeasured;

    // Of equal distances the one at the lower mass comes first.
    bool operator>(const Pair& other) const {
      return std::tie(distance, lower) > std::tie(other.distance, other.lower);
    }
  };

  std::span<const double> MassesOf(std::size_t cluster) const {
    return std::span(m_masses).subspan(cluster, m_end[cluster] - cluster);
  }

  void OfferPair(std::size_t lower) {
    constexpr double kBelowRounding = 1.0 - 1e-6;
    const std::size_t upper = m_end[lower];
    const double gap = RelativeDistance(m_masses[upper - 1], m_masses[upper]);
    const bool isBound = m_masses[lower] > 1e-10;  // around 0 the sums in the distances vanish
    m_pairs.push({isBound ? gap * kBelowRounding : 0.0, lower, upper, m_end[upper], false});
  }

  void Merge(const Pair& pair) {
    m_end[pair.lower] = pair.end;
    m_end[pair.upper] = kMerged;
    if (pair.lower > 0) OfferPair(m_previous[pair.lower]);
    if (pair.end < m_masses.size()) {
      m_previous[pair.end] = pair.lower;
      OfferPair(pair.lower);
    }
  }

  std::vector<double> m_masses;
  std::vector<std::size_t> m_end, m_previous;  // of each cluster
  std::priority_queue<Pair, std::vector<Pair>, std::greater<>> m_pairs;
};

}  // namespace

PeakGroups ClusterSinglePeaks(const std::vector<CSumPeakFinderResult>& peakLists, double cutPPM) {
  Clusters clusters(CollectSingleMasses(peakLists));
  if (cutPPM > 0.0) clusters.MergeUpTo(cutPPM / 1e6);
  return clusters.Groups();
}

}  // namespace ZELM::QTX::internal
