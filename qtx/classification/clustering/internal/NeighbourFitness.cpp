/*
 * Scores training vectors by letting the others classify each one through NeighbourVote. Add() and
 * AddAll() pass each decision to Note(), which books it and gathers the distance terms of the
 * chosen fitness type; Value() then turns the sums into one number. Value() and Closeness() may
 * sort the collected gaps, which ends the offers, so they belong after the last vector has been
 * added.
 */
#include "qtx/classification/clustering/internal/NeighbourFitness.h"

#include <cmath>

#include "qtx/classification/clustering/internal/ClosenessTerm.h"

namespace ZELM::QTX::internal {
namespace {

using Parameter = CClusteringParameterKNN;

// Vectors lie grouped by class, so leaving out c means visiting the stretches before and after it.
// With classes of 3, 2 and 4 vectors and c = 1, these are positions 0 to 2 and 5 to 8.
template <class Visit>
void ForOtherClasses(std::span<const double> distances, const SelectedFeatures& training,
                     unsigned int c, Visit visit) {
  std::ranges::for_each(distances.first(training.Start(c)), visit);
  std::ranges::for_each(distances.subspan(training.Start(c) + training.Counts()[c]), visit);
}

// How near the vectors of other classes lie, measured by the farthest vector of all.
double SumOfSimilarities(std::span<const double> distances, const SelectedFeatures& training,
                         unsigned int c) {
  double farthest = 0.0, sum = 0.0;
  for (const double distance : distances) {
    // An infinite maximum would turn every finite share into 0.
    if (distance > farthest && std::isfinite(distance)) farthest = distance;
  }
  ForOtherClasses(distances, training, c, [&](double distance) {
    const double share = farthest > 0.0 ? distance / farthest : 0.0;
    // With 4 as the farthest, a distance of 2 adds 1 - 0.25 = 0.75, and an infinite one adds
    // nothing.
    if (share <= 1.0) sum += 1.0 - share * share;
  });
  return sum;
}

}  // namespace

double PenaltyOfMistakes(const Confusion& confusion, std::span<const unsigned int> classSizes,
                         const Parameter& parameter) {
  const Parameter::Matrix& penalties = parameter.Get_PenaltyMatrix();
  std::size_t classes = std::min(confusion.size(), classSizes.size());
  if (!penalties.empty()) classes = std::min(classes, penalties.size());
  double sum = 0.0;
  for (std::size_t c = 0; c < classes; ++c) {
    // Skipped before the division by the class size below.
    if (classSizes[c] == 0) continue;
    // A row of the wrong length is ignored, and each mistake of that class then costs 1.
    const bool hasPenalties = !penalties.empty() && penalties[c].size() == confusion[c].size();
    double ofClass = 0.0;
    for (std::size_t decided = 0; decided < confusion[c].size(); ++decided) {
      const double penalty = hasPenalties ? penalties[c][decided] : 1.0;
      if (!std::isnan(penalty)) ofClass += confusion[c][decided] * penalty;
    }
    // With weighting, 2 mistakes of penalty 1 in a class of 10 add 0.2 instead of 2.
    sum += parameter.Get_Weighting() ? ofClass / classSizes[c] : ofClass;
  }
  return sum;
}

// m_correct is still all zeros when it is copied as the row of m_mistakes, which relies on its
// being declared first. The gaps use the number of neighbours as given, not the k that
// NeighbourVote cuts down.
NeighbourFitness::NeighbourFitness(const SelectedFeatures& training, const Parameter& parameter)
    : m_training(training),
      m_parameter(parameter),
      m_vote(training, &parameter, true),
      m_correct(training.Classes()),
      m_mistakes(training.Classes(), m_correct),
      m_gaps(training.Classes()) {
  for (SmallestFew<double>& gaps : m_gaps) gaps.Restart(parameter.Get_NumberOfNeighbors());
}

void NeighbourFitness::Add(std::size_t p, std::span<const double> distances) {
  Note(p, m_vote.DecideByDistances(distances));
}

void NeighbourFitness::AddAll() {
  for (std::size_t p = 0; p < m_training.size(); ++p) Note(p, m_vote.Decide(m_training[p]));
}

// The vote on p must be the latest one, since m_vote.Distances() is read here as the distances of
// p.
void NeighbourFitness::Note(std::size_t p, std::optional<unsigned int> decided) {
  const unsigned int c = m_training.ClassOf(p);
  if (!decided) {
    ++m_unclassified;
  } else if (*decided == c) {
    ++m_correct[c];
  } else {
    ++m_mistakes[c][*decided];
    ++m_wrong;
  }
  if (m_parameter.Get_FitnessType() == Parameter::CORRECT_WITH_DISTANCE) {
    for (const double spread :
         m_vote.Distances().subspan(m_training.Start(c), m_training.Counts()[c])) {
      if (std::isfinite(spread)) m_spreads += spread;
    }
    // The distance of the vector to itself adds 0 to the spreads, so it does not count as a pair.
    m_pairs += m_training.Counts()[c] - 1.0;
    SmallestFew<double>& gaps = m_gaps[c];
    ForOtherClasses(m_vote.Distances(), m_training, c, [&](double gap) { gaps.Offer(gap); });
  } else if (m_parameter.Get_FitnessType() == Parameter::BETWEEN_CLASS_DISTANCES) {
    m_similarities += SumOfSimilarities(m_vote.Distances(), m_training, c);
  }
}

// Gaps of 2 and 0.5 have the product 1 and give atan(1) / π + 0.5 = 0.75. One infinite gap gives
// 0.5, unless another is 0.
double NeighbourFitness::Closeness() {
  ClosenessTerm closeness;
  for (SmallestFew<double>& gaps : m_gaps) {
    const bool isLastClass = &gaps == &m_gaps.back();
    for (const double gap : gaps.Ascending()) {
      if (gap > 0.0 || !isLastClass) closeness.Add(gap);
    }
  }
  return closeness.Value();
}

double NeighbourFitness::NearnessOfBorders() {
  double sum = 0.0, count = 0.0;
  for (SmallestFew<double>& gaps : m_gaps) {
    for (const double gap : gaps.Ascending()) {
      sum += gap;
      ++count;
    }
  }
  const double gap = sum / std::max(count, 1.0), spread = m_spreads / std::max(m_pairs, 1.0);
  // Both means are in the same unit, which cancels out: a spread of 1 and a gap of 3 give 0.25.
  // Without any gaps the result is 1.
  return gap > 0.0 ? spread / (spread + gap) : 1.0;
}

double NeighbourFitness::Similarity() const {
  const double n = m_training.size();
  // Note() adds at most 1 for each ordered pair of vectors, hence n * (n - 1). The lower limit
  // avoids a division by 0 for a single vector.
  return m_similarities / std::max(n * (n - 1.0), 1.0);
}

// The share of the vectors that are not recognised. The nearness of the classes adds a part of the
// rest, so that it counts most where all are recognised, and the sum never exceeds 1. The nearness
// of their borders weighs less than a single vector: it only decides between equal shares.
double NeighbourFitness::Value() {
  if (m_training.size() == 0) return 1.0;
  const Parameter::FITNESS_TYPE type = m_parameter.Get_FitnessType();
  const double penalty = type == Parameter::BETWEEN_CLASS_DISTANCES
                             ? m_wrong
                             : PenaltyOfMistakes(m_mistakes, m_training.Counts(), m_parameter);
  const double share = (m_unclassified + penalty) / m_training.size();
  // For types other than these two, Note() gathers no similarities, so the nearness is 0 and the
  // share stands alone.
  const double nearness = type == Parameter::CORRECT_WITH_DISTANCE
                              ? 0.5 + 0.5 * NearnessOfBorders() / m_training.size()
                              : Similarity();
  // For CORRECT_WITH_DISTANCE with 2 of 10 vectors wrong at penalty 1 and borders of nearness
  // 0.25, this is 0.2 + 0.8 * 0.5125 = 0.61.
  return share + (1.0 - share) * nearness;
}

}  // namespace ZELM::QTX::internal
