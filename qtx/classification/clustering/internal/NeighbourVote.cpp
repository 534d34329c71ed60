/*
 * Classifies a vector by a vote among its nearest training vectors. Decide() and
 * DecideByDistances() both fill m_distances and hand over to TakeVote(), which finds the voters
 * and chooses between the rules for a clear and a tied outer edge. Judge() builds on Decide() and
 * uses the votes it leaves behind to list the neighbours. The buffers are reused, so each decision
 * overwrites the distances and votes of the one before.
 */
#include "qtx/classification/clustering/internal/NeighbourVote.h"

#include <boost/make_shared.hpp>
#include <limits>

#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {
namespace {

constexpr double kInfinitelyFar = std::numeric_limits<double>::infinity();

// NaN fails the comparison and becomes infinite too; left as it is, it would upset the ordering in
// SmallestFew.
double FarIfUnknown(double distance) {
  return distance < kInfinitelyFar ? distance : kInfinitelyFar;
}

// With one left out, classes of 5 and 3 vectors cut a k of 4 down to 2. A k above 0 thus leaves at
// least k + self training vectors, which TakeVote() needs for its index. With none left out, an
// empty class brings k to 0.
std::size_t UsableNeighbours(std::size_t k, const SelectedFeatures& training, std::size_t self) {
  for (const std::size_t count : training.Counts()) {
    if (count < self || k <= count - self) continue;  // an empty class has no vector to leave out
    k = count - self;
    if (training.size() <= k) return 0;
  }
  return training.size() > 0 ? k : 0;
}

}  // namespace

// m_k is computed from m_self and relies on its being declared earlier.
NeighbourVote::NeighbourVote(const SelectedFeatures& training,
                             const CClusteringParameterKNN* parameter, bool leavesOneOut)
    : m_training(training),
      m_isStrict(parameter == nullptr || parameter->Get_StrictClassification()),
      m_self(leavesOneOut ? 1 : 0),
      m_k(UsableNeighbours(parameter ? parameter->Get_NumberOfNeighbors() : 0, training, m_self)),
      m_distances(training.size()) {}

std::span<const double> NeighbourVote::DistancesOfClass(unsigned int c) const {
  return Distances().subspan(m_training.Start(c), m_training.Counts()[c]);
}

std::optional<unsigned int> NeighbourVote::Decide(std::span<const double> vector) {
  for (std::size_t p = 0; p < m_distances.size(); ++p) {
    m_distances[p] = FarIfUnknown(SquaredFeatureDistance(m_training[p], vector));
  }
  return TakeVote();
}

std::optional<unsigned int> NeighbourVote::DecideByDistances(std::span<const double> distances) {
  for (std::size_t p = 0; p < m_distances.size(); ++p) {
    // Positions for which no distance was given count as infinitely far.
    m_distances[p] = p < distances.size() ? FarIfUnknown(distances[p]) : kInfinitelyFar;
  }
  return TakeVote();
}

std::optional<unsigned int> NeighbourVote::TakeVote() {
  m_votes.clear();
  // The votes stay empty here, so Judge() lists no neighbours.
  if (m_k == 0) return std::nullopt;

  const std::size_t voters = m_k + m_self;
  // One more than the voters is kept, to see whether the next vector is just as near as the last
  // voter.
  m_nearest.Restart(voters + 1);
  for (unsigned int p = 0; p < m_distances.size(); ++p) m_nearest.Offer({m_distances[p], p});
  const std::vector<Neighbour>& nearest = m_nearest.Ascending();
  const double reach = nearest[voters - 1].first;
  // Fewer vectors than the vote needs are at a finite distance.
  if (reach == kInfinitelyFar) return std::nullopt;

  m_votes.assign(m_training.Classes(), 0);
  m_handicaps.assign(m_training.Classes(), 0.0);
  // With 3 voters and distances 1, 2, 2, 2 the fourth equals the reach of 2, so picking three
  // would depend on position alone.
  const bool isTied = nearest.size() > voters && nearest[voters].first == reach;
  return isTied ? DecideTied(reach) : DecideUntied(nearest);
}

// Equal votes go to the class with the smaller sum of distances among the k + 1 nearest.
std::optional<unsigned int> NeighbourVote::DecideUntied(std::span<const Neighbour> nearest) {
  const std::size_t voters = m_k + m_self;
  // With none left out, the last of these does not vote but still adds to its class's sum. For k =
  // 2 and distances A 1, B 1.5, A 3 the votes are equal, the sums are 4 and 1.5, and B wins.
  for (std::size_t i = 0; i < std::min(m_k + 1, nearest.size()); ++i) {
    const unsigned int c = m_training.ClassOf(nearest[i].second);
    m_handicaps[c] += nearest[i].first;
    if (i < voters) ++m_votes[c];
  }
  const unsigned int winner = Winner();
  // Strict means unanimous. The votes are kept, so Judge() still lists the neighbours without
  // setting a class.
  if (m_isStrict && m_votes[winner] < voters) return std::nullopt;
  return winner;
}

// Everybody within reach votes. Equal votes go to the class with more voters strictly inside.
std::optional<unsigned int> NeighbourVote::DecideTied(double reach) {
  for (unsigned int c = 0; c < m_votes.size(); ++c) {
    int within = 0, inside = 0, coinciding = 0;
    for (const double distance : DistancesOfClass(c)) {
      within += distance <= reach;
      inside += distance < reach;
      coinciding += distance == 0.0;
    }
    // The judged vector is at distance 0 from itself, so with one left out a class holding such a
    // vector counts one voter fewer.
    const int self = coinciding > 0 ? m_self : 0;
    m_votes[c] = within - self;
    // Negative because Winner() prefers the smaller handicap. The limit matters at a reach of 0,
    // where nobody is strictly inside.
    m_handicaps[c] = -std::max(inside - self, 0);
  }
  if (!m_isStrict) return Winner();

  // The lowest class with at least k votes wins, even if others voted too; their votes are then
  // cleared, so Judge() lists only the winner's neighbours.
  const auto first = std::ranges::find_if(m_votes, [&](std::size_t votes) { return votes >= m_k; });
  if (first == m_votes.end()) {
    m_votes.clear();
    return std::nullopt;
  }
  std::fill(m_votes.begin(), first, 0);
  std::fill(first + 1, m_votes.end(), 0);
  return first - m_votes.begin();
}

// The lowest class stays when votes and handicaps are both equal. There must be at least one
// class.
unsigned int NeighbourVote::Winner() const {
  unsigned int winner = 0;
  for (unsigned int c = 1; c < m_votes.size(); ++c) {
    if (m_votes[c] > m_votes[winner] ||
        (m_votes[c] == m_votes[winner] && m_handicaps[c] < m_handicaps[winner])) {
      winner = c;
    }
  }
  return winner;
}

boost::shared_ptr<CClassificationResult> NeighbourVote::Judge(std::span<const double> vector) {
  const auto result = boost::make_shared<CClassificationResultKNN>();
  if (const std::optional<unsigned int> decided = Decide(vector)) result->Set_Class(*decided);
  CClassificationResultKNN::Neighbors lists(m_votes.size());
  for (unsigned int c = 0; c < lists.size(); ++c) {
    const std::span<const double> distances = DistancesOfClass(c);
    // Each class lists as many of its nearest vectors as it had votes. The index i counts from the
    // start of the class, not of the whole training set, and the distances are squared.
    m_nearest.Restart(m_votes[c]);
    for (unsigned int i = 0; i < distances.size(); ++i) m_nearest.Offer({distances[i], i});
    for (const auto& [distance, i] : m_nearest.Ascending()) lists[c].emplace_back(i, distance);
  }
  result->Set_NearestNeighbors(lists);
  return result;
}

}  // namespace ZELM::QTX::internal
