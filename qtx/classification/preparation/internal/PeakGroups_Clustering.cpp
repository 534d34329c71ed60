#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>
#include <span>
#include <tuple>

#include "qtx/classification/preparation/internal/PeakGroups.h"

// The masses of all peak lists are put in order, and each begins as a cluster of its own. Again and
// again the two nearest clusters become one, until the nearest are farther apart than the cut.
// Their distance is that of average linkage: the mean relative distance |b - a| / (b + a) over all
// pairs of a mass of the one and a mass of the other. On an axis only neighbours can be the
// nearest, so a cluster is always a run of the ordered masses, and a merge concerns two distances.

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

// Half the logarithm of b / a. The relative distance of positive masses is its hyperbolic tangent,
// but unlike that it adds up along the masses, so that its mean over all pairs needs no loop.
double LogDistance(double a, double b) { return 0.5 * std::log1p((b - a) / a); }

// Clusters are runs of the ascending masses, each named by the index of its first one.
//
// A merge changes the distances to two neighbours; all pairs wait in a heap. Since the distance of
// large clusters is dear, a pair enters with narrow bounds of it, and is measured only when these
// leave open whether it is the nearest or whether it reaches the cut.
class Clusters {
 public:
  explicit Clusters(std::vector<double> masses)
      : m_masses(std::move(masses)),
        m_end(m_masses.size()),
        m_previous(m_masses.size()),
        m_centre(m_masses.size()) {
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
      if (!(pair.least < cut)) return;
      if (pair.least < pair.most && !(pair.most < cut && IsSurelyNearest(pair))) {
        pair.least = pair.most = AverageLinkageDistance(MassesOf(pair.lower), MassesOf(pair.upper));
        m_pairs.push(pair);
        continue;
      }
      Merge(pair);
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
    double least, most;  // that its distance can be
    std::size_t lower, upper, end;

    // Of equal distances the one at the lower mass comes first.
    bool operator>(const Pair& other) const {
      return std::tie(least, lower) > std::tie(other.least, other.lower);
    }
  };

  bool IsSurelyNearest(const Pair& pair) const {
    return m_pairs.empty() || pair.most < m_pairs.top().least;
  }

  std::span<const double> MassesOf(std::size_t cluster) const {
    return std::span(m_masses).subspan(cluster, m_end[cluster] - cluster);
  }

  // The mean LogDistance over all pairs of their masses.
  double DistanceOfCentres(std::size_t lower, std::size_t upper) const {
    return LogDistance(m_masses[lower], m_masses[upper]) + m_centre[upper] - m_centre[lower];
  }

  // For u from 0 to the span of both clusters, tanh u lies between u (1 - span^2 / 3) and u.
  void OfferPair(std::size_t lower) {
    constexpr double kRounding = 1e-8;
    constexpr double kLeastMass = 1e-10;  // around 0 the sums in the distances vanish
    const std::size_t upper = m_end[lower];
    Pair pair{0.0, std::numeric_limits<double>::infinity(), lower, upper, m_end[upper]};
    const double span = LogDistance(m_masses[lower], m_masses[pair.end - 1]);
    if (m_masses[lower] > kLeastMass && span < 1.0) {
      const double distance = DistanceOfCentres(lower, upper);
      pair.least = distance * (1.0 - span * span / 3.0 - kRounding);
      pair.most = distance * (1.0 + kRounding);
    }
    m_pairs.push(pair);
  }

  void Merge(const Pair& pair) {
    const double shareOfUpper =
        static_cast<double>(pair.end - pair.upper) / (pair.end - pair.lower);
    m_centre[pair.lower] += shareOfUpper * DistanceOfCentres(pair.lower, pair.upper);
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
  std::vector<double> m_centre;  // the mean LogDistance of its masses from the first one
  std::priority_queue<Pair, std::vector<Pair>, std::greater<>> m_pairs;
};

}  // namespace

PeakGroups ClusterSinglePeaks(const std::vector<CSumPeakFinderResult>& peakLists, double cutPPM) {
  Clusters clusters(CollectSingleMasses(peakLists));
  clusters.MergeUpTo(cutPPM / 1e6);
  return clusters.Groups();
}

}  // namespace ZELM::QTX::internal
